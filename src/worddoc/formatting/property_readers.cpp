/*
 * Chooses by version how the formatting is read: not at all for WordMac4 and WordMac5, by three
 * readers of its own for WordDos, and otherwise in one fixed order from fonts to characters.
 */
#include "worddoc/formatting/property_readers.h"

void wordReadProperties(WordDocument& document, const WordSource& source)
{
    if (source.version == WordMac4 || source.version == WordMac5)
        return;
    if (source.version == WordDos) {
        wordReadSectionsDos(document, source);
        wordReadParagraphsDos(document, source);
        wordReadCharactersDos(document, source);
        return;
    }

    document.fonts = wordReadFonts(source); // symbols among the styles refer to them
    if (source.version == Word97)
        wordReadLists8(document.lists, source); // styles refer to them
    // Word 97 takes this branch too.
    if (source.version >= Word6)
        wordReadStyleSheet6(document, source);
    else
        wordReadStyleSheet2(document, source);
    wordReadSections(document, source);
    wordReadParagraphs(document, source);
    wordReadCharacters(document, source);
}
