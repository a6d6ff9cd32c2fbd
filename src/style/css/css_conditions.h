// The conditions of "-zr-only-if", with which a stylesheet adapts to the book's format and to the features of layout
// that are switched on.
#pragma once

#include <cstdint>

#include "core/basic_types.h"

class ldomDocument;

// All of a document that the parsing of CSS depends on, besides its names.
struct CssEnvironment {
    uint32_t domVersion = 0;
    uint32_t blockRenderingFlags = 0;
    int formatId = 0;

    static CssEnvironment of(const ldomDocument& document);
    bool operator==(const CssEnvironment&) const = default;
};

// Reads conditions, each negated by a "-", up to a ";". True when all of them hold; an unknown one never does.
bool parseOnlyIfConditions(const Char8*& cursor, const ldomDocument* document);
