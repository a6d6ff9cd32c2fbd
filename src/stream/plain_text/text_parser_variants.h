// Two relatives of the plain-text parser: the last resort for files that nothing else opens, and the reader of exported
// bookmarks (".bmk.txt").
#pragma once

#include "stream/plain_text/text_parser.h"

// Accepts every stream.
class LVTextRobustParser : public LVTextParser {
public:
    using LVTextParser::LVTextParser;

    bool detectFormat() override;
};

class LVTextBookmarkParser : public LVTextParser {
public:
    LVTextBookmarkParser(LVStreamRef stream, LVXMLParserCallback* callback)
        : LVTextParser(std::move(stream), callback, false)
    {
    }

    bool detectFormat() override;
    bool parseDocument() override;

private:
    void writeBookmarks();
    void writeBookmarkParagraph(const String32& label, const String32& text);
};
