// What keys are called in hints and in the key help: UTF-8, in the reader's language.
#pragma once

#include "core/text/string_classes.h"

String8 getKeyName(int key); // "?" for one that has no name
String8 getKeyNameWithLong(int key, bool longPress);
