// The formats of books. The numbers are kept in cache files and in the document property "doc.file.format.id".
#pragma once

#include <iterator>

#include "core/basic_types.h"

enum DocFormat : int {
    DocFormatNone = 0,
    DocFormatFb2 = 1,
    DocFormatFb3 = 2,
    DocFormatText = 3,
    DocFormatRtf = 4,
    DocFormatEpub = 5,
    DocFormatHtml = 6,
    DocFormatBookmarks = 7, // as the view exports them
    DocFormatChm = 8,
    DocFormatDoc = 9,
    DocFormatDocx = 10,
    DocFormatUnknown = 11,
    DocFormatOdt = 12,
    DocFormatEnd, // one more than the last
};

constexpr const Char32* docFormatName(int format)
{
    constexpr const Char32* kNames[] = {
        U"Unknown format",
        U"FictionBook (FB2)",
        U"FictionBook (FB3)",
        U"Plain text (TXT)",
        U"Rich text (RTF)",
        U"EPUB",
        U"HTML",
        U"ZRQ TXT Bookmark",
        U"CHM",
        U"DOC",
        U"DOCX",
        U"Unknown format",
        U"OpenDocument (ODT)",
    };
    static_assert(std::size(kNames) == DocFormatEnd);
    return kNames[format >= DocFormatNone && format < DocFormatEnd ? format : DocFormatUnknown];
}
