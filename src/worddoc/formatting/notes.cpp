/*
 * Gathers the places of note references so that a reference character met in the text can be told
 * to belong to a footnote or an endnote. wordReadNotes() fills the document's two sets with the
 * reader for its version, and wordGetNoteKind() later consults them. Stored positions count
 * characters, so they pass through wordMainCharacterToFile() first and are compared as file
 * offsets.
 */
#include "worddoc/formatting/notes.h"

#include "worddoc/storage/word_source.h"
#include "worddoc/word_document.h"

namespace {

using References = std::set<uint32_t>;

constexpr uint32_t kFootnotesField2 = 100;
constexpr uint32_t kFootnotesField6 = 0x68;
constexpr uint32_t kFootnotesField8 = 0xAA;
constexpr uint32_t kEndnotesField6 = 0x1D2;
constexpr uint32_t kEndnotesField8 = 0x20A;
constexpr uint32_t kReferenceEntrySize = 2;

References readReferences(WordDocument& document, const WordSource& source, uint32_t field)
{
    const std::vector<uint8_t> bytes = source.tableAt(field);
    const WordPositionTable table(bytes, kReferenceEntrySize);
    References references;
    for (uint32_t i = 0; i < table.count(); ++i)
        references.insert(wordMainCharacterToFile(document, table.position(i)));
    return references;
}

// A page with a count, and from its fifth byte on pairs of positions: reference and text. The last pair only ends.
References readDosFootnotes(WordDocument& document, const WordSource& source)
{
    constexpr uint32_t kPageSize = 128;
    constexpr uint32_t kFootnotePageField = 20;
    constexpr uint32_t kPageAfterFootnotesField = 22;
    constexpr uint32_t kPairSize = 8;
    References references;
    const uint32_t page = source.header.u16(kFootnotePageField);
    const auto count = source.document.readTable(page * kPageSize, 2);
    // Equal page numbers mean that the footnotes take up no page.
    if (page == source.header.u16(kPageAfterFootnotesField) || !count)
        return references;
    // With a count of 3, 24 bytes are read and the first two references are kept.
    if (const auto pairs = source.document.readTable(page * kPageSize + 4, WordBytes(*count).u16(0) * kPairSize))
        for (WordBytes pair = *pairs; pair.size() > kPairSize; pair = pair.from(kPairSize))
            references.insert(wordMainCharacterToFile(document, pair.u32(0)));
    return references;
}

} // namespace

void wordReadNotes(WordDocument& document, const WordSource& source)
{
    // These names bind by position, and both members have the same type: reordering WordNotes
    // would still compile.
    auto& [footnotes, endnotes] = document.notes;
    if (source.version == WordMac4 || source.version == WordMac5)
        return;
    if (source.version == WordDos)
        footnotes = readDosFootnotes(document, source);
    else
        footnotes = readReferences(document, source, source.pick(kFootnotesField2, kFootnotesField6, kFootnotesField8));
    if (source.version >= Word6)
        endnotes = readReferences(document, source, source.version == Word97 ? kEndnotesField8 : kEndnotesField6);
}

// The offset matters only when the document has notes of both kinds. With one kind, any offset
// gets that kind, so ask only about reference characters. An offset in both sets counts as a
// footnote.
WordNoteKind wordGetNoteKind(const WordNotes& notes, uint32_t fileOffset)
{
    const auto& [footnotes, endnotes] = notes;
    if (footnotes.empty())
        return endnotes.empty() ? WordNoteKind::Neither : WordNoteKind::Endnote;
    if (endnotes.empty() || footnotes.contains(fileOffset))
        return WordNoteKind::Footnote;
    return endnotes.contains(fileOffset) ? WordNoteKind::Endnote : WordNoteKind::Neither;
}
