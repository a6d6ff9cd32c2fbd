// The book that the Word reader's hooks are building: every WordDiagram that they get is one of these.
#pragma once

#include <map>

#include "stream/plain_text/tag_writer.h"
#include "worddoc/formatting/format_records.h"
#include "worddoc/word_output.h"

struct WordBook : WordDiagram {
    explicit WordBook(LVXMLParserCallback& receiver) : receiver(receiver), tags(receiver) {}

    LVXMLParserCallback& receiver;
    TagWriter tags;

    WordParagraphInfo style; // of the next paragraph
    bool paragraphOpen = false;
    bool endsWithSpace = false;
    bool blockHasText = false;
    bool spaceIsDue = false;          // between two lines of the file: the next text begins with it, in its own size
    const Char32* openList = nullptr; // its element
    bool itemOpen = false;
    size_t tableColumns = 0;               // 0: no table is open
    std::map<uint32_t, String32> pictures; // the names of those that are stored, by data offset
};
