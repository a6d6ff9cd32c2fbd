// A document while it is being converted: what its set-up found out, and how far its text and its pictures have been
// read. wordConvertDocument owns it, so that nothing of one document reaches into the next.
#pragma once

#include "worddoc/formatting/font_table.h"
#include "worddoc/formatting/format_records.h"
#include "worddoc/formatting/list_tables.h"
#include "worddoc/formatting/notes.h"
#include "worddoc/formatting/style_sheet.h"
#include "worddoc/storage/data_blocks.h"
#include "worddoc/storage/piece_table.h"
#include "worddoc/storage/text_blocks.h"

// Several places of a file may name the same modifiers, which are read for each of them. Beyond what any real document
// has of them they are left out.
class WordModifierBudget {
public:
    bool take(size_t bytes)
    {
        _left -= std::min(_left, bytes);
        return _left > 0;
    }

private:
    size_t _left = 16 << 20;
};

struct WordDocument {
    WordFile& file;
    const WordReaderOptions options;
    WordOrigin origin{};

    WordText text{};
    WordPieceChanges pieceChanges{};
    WordData data{};
    std::vector<WordFont> fonts{};
    WordStyleSheet styles{};
    WordLists lists{};
    WordFormatRecords records{};
    WordNotes notes{};
    WordModifierBudget budget{};
};
