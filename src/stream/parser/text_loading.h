// Whole texts in one string, whatever their encoding: stylesheets and other small text files are read this way.
#pragma once

#include "core/ref.h"
#include "core/text/string_classes.h"
#include "stream/stream.h"

// The lines joined by line feeds, empty ones at the start left out. Empty when there is no stream or no text.
String32 loadStreamText(LVStreamRef stream);
String32 loadFileText(const String32& path);
