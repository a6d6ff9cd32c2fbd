// The book that the Word reader's hooks are building: every WordDiagram that they get is one of these.
#pragma once

#include <map>
#include <string>

#include "stream/plain_text/tag_writer.h"
#include "worddoc/formatting/format_records.h"
#include "worddoc/word_output.h"

struct WordBook : WordDiagram {
    // What the next text follows in its paragraph or item. A space that follows another is dropped.
    enum class BeforeText { Nothing, Text, Space };

    // Text of one look, which is written when something else follows it.
    struct Run {
        std::u32string text;
        int sizePercent = 0;
        bool isBold = false;
        bool isItalic = false;
    };

    explicit WordBook(LVXMLParserCallback& receiver) : receiver(receiver), tags(receiver) {}

    LVXMLParserCallback& receiver;
    TagWriter tags;

    WordParagraphInfo style; // of the next paragraph
    bool paragraphOpen = false;
    BeforeText before = BeforeText::Nothing;
    Run run;
    const Char32* openList = nullptr; // its element
    bool hasLabels = false;           // that list
    bool itemOpen = false;
    size_t tableColumns = 0;               // 0: no table is open
    std::map<uint32_t, String32> pictures; // the names of those that are stored, by data offset
};
