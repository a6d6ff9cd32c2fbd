/*
 * Checks whether each mark of a book still stands at its own text, and searches for those that
 * don't. One MarkFinder goes through the last position and then the bookmarks, comparing letters
 * only, and rewrites the paths in the entry itself. How far one mark has moved is kept as a guess
 * for the next, so the order of the marks decides where a search begins.
 */
#include "view/history/moved_marks.h"

#include "core/fingerprint.h"
#include "dom/document.h"
#include "dom/place/range.h"
#include "view/history/book_letters.h"
#include "view/history/file_history.h"
#include "view/history/position_texts.h"

namespace {

uint32_t fingerprintOf(std::string_view letters)
{
    Fingerprint fingerprint;
    for (const char letter : letters)
        fingerprint.add(uint8_t(letter));
    return uint32_t(fingerprint.bits);
}

class MarkFinder {
public:
    MarkFinder(const ldomDocument& document, BookLetters& letters) : _document(document), _letters(letters) {}

    void follow(ZRHistoryBookmark& mark)
    {
        // Without letters there is nothing to compare or to search for, and the mark keeps its
        // paths.
        const std::string own = lettersOf(mark.selectionText);
        if (own.empty())
            return;
        const std::string there = lettersAt(mark, own);
        if (isOwnText(mark, own, there) || fingerprintOf(there) == mark.correctedFingerprint)
            return;
        search(mark, own);
        // Set whether or not the search found anything. At the next opening the comparison above
        // matches, and no second search is made.
        mark.correctedFingerprint = fingerprintOf(lettersAt(mark, own));
    }

private:
    // The text of a position bookmark was taken from excerptStart on, so it must be compared from
    // there. That of the last position begins at the position itself.
    ldomXPointerBase startOf(const ZRHistoryBookmark& mark) const
    {
        const ldomXPointerBase place = _document.positionFromString(mark.startText);
        return mark.kind == BookmarkKind::Position ? excerptStart(place) : place;
    }

    // A note is compared over its whole range, other marks only by their first letters; isOwnText
    // cuts `own` in the same way. Ends in the wrong order give no letters, and so no match.
    std::string lettersAt(const ZRHistoryBookmark& mark, const std::string& own) const
    {
        if (!mark.isNote())
            return lettersFrom(startOf(mark), std::min(int(own.size()), kTellingLetters));
        const ldomXRange range(startOf(mark), _document.positionFromString(mark.endText));
        return range.isSorted() ? lettersOf(range.collectText()) : std::string();
    }

    static bool isOwnText(const ZRHistoryBookmark& mark, std::string_view own, std::string_view there)
    {
        return there == (mark.isNote() ? own : own.substr(0, kTellingLetters));
    }

    void search(ZRHistoryBookmark& mark, std::string_view own)
    {
        const ldomXPointerBase start = startOf(mark);
        // Where the path leads nowhere, the stored share must do: with 400000 letters, a percent
        // of 2500 gives 100000.
        const int near =
            start.isSet() ? _letters.before(start) : int(int64_t(_letters.count()) * mark.percent / kWholeBook);
        const std::string_view opening = own.substr(0, kTellingLetters);
        // The reach grows with the square of the length: 5 letters are sought within 2500, 10
        // within 10000.
        const int reach = 100 * int(opening.size() * opening.size()); // a short text stands in many places
        const std::string_view passage = own.substr(0, 2 * kTellingLetters);
        std::optional<int> found = _letters.find(passage, near + _shift, reach);
        if (!found && _shift != 0)
            found = _letters.find(passage, near, reach);
        if (!found)
            return;
        // If a mark expected at 5000 is found at 5300, the next one, expected at 8000, is first
        // sought around 8300. A shorter opening may have matched by chance and mustn't lead the
        // others astray.
        if (opening.size() == kTellingLetters)
            _shift = *found - near;
        const ldomXPointerBase place =
            _letters.startAt(*found, mark.isNote() ? signsBeforeLetters(mark.selectionText) : 0);
        const bool isCorrected = lettersFrom(place, int(opening.size())) != opening; // so it may be a few letters off
        // An inexact find close to the old start leaves that path alone, as it may be the better
        // one.
        if (!isCorrected || !start.isSet() || std::abs(*found - near) > kTellingLetters)
            mark.startText = place.toStoredPathString();
        if (mark.isNote())
            mark.endText = endOf(own, *found, signsBehindLetters(mark.selectionText)).toStoredPathString();
    }

    // Corrections may have made the passage longer, and may stand near its end. So few letters are looked for there.
    ldomXPointerBase endOf(std::string_view passage, int start, int signs)
    {
        constexpr size_t kTailLetters = 16;
        const std::string_view tail = passage.substr(passage.size() - std::min(passage.size(), kTailLetters));
        // For a passage of 100 letters found at 5000, the last 16 are expected at 5084. Found at
        // 5090, they end with letter 5105; if they aren't found, the end is 5099, as if the length
        // were unchanged.
        const int expected = start + int(passage.size() - tail.size());
        const int last = _letters.find(tail, expected, int(passage.size())).value_or(expected) + int(tail.size()) - 1;
        return _letters.endBehind(last, signs);
    }

    const ldomDocument& _document;
    BookLetters& _letters;
    int _shift = 0; // of the mark before: a new preface moves all that follow it
};

} // namespace

void findMovedMarks(ZRHistoryEntry& book, const ldomDocument& document, BookLetters& letters)
{
    MarkFinder finder(document, letters);
    finder.follow(book.lastPosition);
    for (ZRHistoryBookmark* mark : book.bookmarks)
        finder.follow(*mark);
}
