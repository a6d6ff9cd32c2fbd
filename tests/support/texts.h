// Between the texts that tests write and compare, and the engine's strings, streams and files.
#pragma once

#include <string>
#include <string_view>

#include "core/text/string_classes.h"
#include "stream/stream.h"

std::string utf8(const String32& text);
String32 text32(std::string_view utf8Text);

// A stream on a copy of the bytes.
LVStreamRef streamOf(std::string_view bytes, const Char32* name = nullptr);

std::string readFile(const std::string& path); // empty when it is missing
void writeFile(const std::string& path, std::string_view bytes);
