// The installed key map once more, for a device where its files are damaged. Made by tools/make_built_in_keys.py.
#pragma once

#include <string_view>

extern const std::string_view builtInKeyDefinitions;
extern const std::string_view builtInKeyMap;
