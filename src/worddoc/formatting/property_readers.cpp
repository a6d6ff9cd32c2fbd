#include "worddoc/formatting/property_readers.h"

#include "worddoc/formatting/list_tables.h"
#include "worddoc/storage/piece_table.h"

void wordReadProperties(const WordSource& source)
{
    if (source.version == WordMac4 || source.version == WordMac5)
        return;
    if (source.version == WordDos) {
        wordReadSectionsDos(source);
        wordReadParagraphsDos(source);
        wordReadCharactersDos(source);
        return;
    }

    if (source.version == Word97)
        wordReadLists8(source); // styles refer to them
    if (source.version >= Word6)
        wordReadStyleSheet6(source);
    else
        wordReadStyleSheet2(source);
    wordReadSections(source);
    wordReadParagraphs(source);
    wordReadCharacters(source);
}

WordRowKind wordRowKindOfModifier(uint16_t modifier, WordVersion version)
{
    WordRowInfo scratch;
    return wordApplyRowModifiers(version, wordGetModifierList(modifier), scratch);
}
