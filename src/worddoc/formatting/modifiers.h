// What a group of modifiers does to a record, from Word 1 to Word 97.
#pragma once

#include "worddoc/formatting/format_records.h"

struct WordDocument;

// What a paragraph's modifiers say about its place in a table.
enum class WordRowKind { Unknown, InTable, NotInTable, RowEnd, NotRowEnd };

void wordApplyParagraphModifiers(const WordDocument& document, WordVersion version, WordBytes group,
                                 WordParagraphInfo& paragraph);
WordRowKind wordApplyRowModifiers(WordVersion version, WordBytes group, WordRowInfo& row);
void wordApplySectionModifiers(WordVersion version, WordBytes group, WordSectionInfo& section);

// Before Word 6 the bytes are no modifiers, but the beginning of a structure of differences.
void wordApplyCharacterModifiers(const WordDocument& document, WordVersion version, uint16_t plainStyle,
                                 WordBytes group, WordCharacterInfo& character);
// The data position of the picture that a run stands for, or kWordNoOffset.
uint32_t wordPictureLocation(WordVersion version, WordBytes group);
