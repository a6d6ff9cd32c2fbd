// The names that HTML gives to characters, as in "&eacute;". Only text_references.cpp looks them up.
#pragma once

#include <string_view>

#include "core/basic_types.h"

struct NamedReference {
    std::string_view name; // without "&" and ";"
    Char32 first;
    Char32 second; // 0 for nearly all
};

constexpr int kNamedReferenceCount = 2125;
extern const NamedReference kNamedReferences[kNamedReferenceCount]; // sorted by name
