// The quotation marks of languages, for TextLanguageConfig.
#pragma once

#include <string_view>

#include "core/basic_types.h"

struct QuoteMarks {
    Char32 open;
    Char32 close;
    Char32 nestedOpen;
    Char32 nestedClose;
};

// Of the longest known name that the tag, in lower case, begins with; the English marks when there is none.
QuoteMarks quoteMarksOf(std::u32string_view tag);
