/*
 * Tells which pieces of a file of notes the reader itself has written, and renews those while the
 * others stay. Pieces are compared by fingerprints, which learn collects. A text about to be
 * written must be learned before isOfThisBook and updated are called, as both ask that collection.
 */
#include "view/history/exported_notes.h"

#include <algorithm>
#include <vector>

#include "core/fingerprint.h"
#include "core/text/char_classes.h"

namespace {

// The pieces are views into the text and together cover all of it: "a\r\n\r\nb\r\n" gives
// "a\r\n\r\n" and "b\r\n".
std::vector<std::string_view> piecesOf(std::string_view text)
{
    std::vector<std::string_view> pieces;
    size_t start = 0;
    bool isBehindEmptyLine = false;
    for (size_t line = 0; line < text.size();) {
        // In a last line without a line end, npos is cut to the last byte, so that next becomes
        // the size and the loop ends.
        const size_t next = std::min(text.find('\n', line), text.size() - 1) + 1;
        const bool isEmpty = text.substr(line, next - line).find_first_not_of("\r\n") == text.npos;
        if (isBehindEmptyLine && !isEmpty) {
            pieces.push_back(text.substr(start, line - start));
            start = line;
        }
        isBehindEmptyLine = isEmpty;
        line = next;
    }
    if (start < text.size())
        pieces.push_back(text.substr(start));
    return pieces;
}

// The same for a piece that an editor has saved with other line ends.
uint64_t fingerprintOf(std::string_view piece)
{
    if (piece.starts_with(kUtf8ByteOrderMark))
        piece.remove_prefix(kUtf8ByteOrderMark.size());
    Fingerprint fingerprint;
    for (const char c : piece.substr(0, piece.find_last_not_of("\r\n") + 1)) {
        if (c != '\r')
            fingerprint.add(uint8_t(c));
    }
    return fingerprint.bits;
}

std::unordered_set<uint64_t> fingerprintsOf(const std::vector<std::string_view>& pieces)
{
    std::unordered_set<uint64_t> fingerprints;
    for (const std::string_view piece : pieces)
        fingerprints.insert(fingerprintOf(piece));
    return fingerprints;
}

// Without an empty line between them, piecesOf would later read both as one piece with another
// fingerprint.
void addPiece(std::string& text, std::string_view piece)
{
    if (!text.empty() && !text.ends_with('\n'))
        text += "\r\n";
    if (!text.empty() && !text.ends_with("\n\r\n") && !text.ends_with("\n\n"))
        text += "\r\n";
    text += piece;
}

} // namespace

void ExportedNotes::learn(std::string_view text)
{
    _written.merge(fingerprintsOf(piecesOf(text)));
}

bool ExportedNotes::isOfThisBook(std::string_view file) const
{
    const std::vector<std::string_view> pieces = piecesOf(file);
    return !pieces.empty() && _written.contains(fingerprintOf(pieces[0]));
}

// If the reader wrote the head and A, somebody else X, and the notes are now head and B, the
// result is head, X, B. A piece that somebody has edited counts as X, so the reader's own wording,
// if still wanted, is added behind it.
std::string ExportedNotes::updated(std::string_view file, std::string_view notes) const
{
    const std::vector<std::string_view> old = piecesOf(file);
    const auto isWritten = [&](std::string_view piece) { return _written.contains(fingerprintOf(piece)); };
    // This holds for an empty file, too, which has no pieces.
    if (std::ranges::all_of(old, isWritten))
        return std::string(notes);

    const std::vector<std::string_view> now = piecesOf(notes);
    const std::unordered_set<uint64_t> there = fingerprintsOf(old);
    const std::unordered_set<uint64_t> wanted = fingerprintsOf(now);
    const bool isBookRenamed = !now.empty() && !there.contains(fingerprintOf(now[0]));
    std::string text(isBookRenamed ? now[0] : old[0]);
    for (size_t i = 1; i < old.size(); ++i) {
        if (!isWritten(old[i]) || wanted.contains(fingerprintOf(old[i])))
            addPiece(text, old[i]);
    }
    for (size_t i = 1; i < now.size(); ++i) {
        if (!there.contains(fingerprintOf(now[i])))
            addPiece(text, now[i]);
    }
    return text;
}
