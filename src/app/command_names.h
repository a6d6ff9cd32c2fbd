// What commands are called in menus, in the key help and in the log: UTF-8, in the reader's language.
#pragma once

#include "core/text/string_classes.h"

String8 getCommandNameById(int command); // "Unknown command" for one that has no name

// The pair's own name, "Next Chapter"; else the command's, with a parameter other than 0 in brackets.
String8 getCommandName(int command, int parameter);
