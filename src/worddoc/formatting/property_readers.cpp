#include "worddoc/formatting/property_readers.h"

#include "worddoc/formatting/list_tables.h"
#include "worddoc/storage/piece_table.h"
#include "worddoc/storage/text_blocks.h"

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

uint32_t wordRecordPosition(uint32_t streamOffset)
{
    const WordTextPlace place = wordStreamToFileAndKind(streamOffset);
    const bool isRead = place.kind == WordTextKind::Main || place.kind >= WordTextKind::Endnotes;
    return isRead ? place.fileOffset : kWordNoOffset;
}

std::vector<uint32_t> WordRunStarts::positionsOf(uint32_t streamStart, uint32_t streamEnd)
{
    std::vector<uint32_t> positions = {wordRecordPosition(streamStart)};
    for (; _paragraph && _paragraph->streamOffset < streamEnd; _paragraph = wordNextParagraph(_paragraph))
        if (_paragraph->streamOffset > streamStart)
            positions.push_back(_paragraph->position);
    return positions;
}
