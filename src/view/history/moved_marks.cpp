#include "view/history/moved_marks.h"

#include <optional>

#include "dom/document.h"
#include "dom/place/letter_count.h"
#include "dom/place/range.h"
#include "view/history/file_history.h"
#include "view/history/position_texts.h"

namespace {

constexpr int kTellingLength = 48; // of a text, in letters
constexpr int kEllipsisLength = 3;

// The text of a bookmark within a paragraph begins with an ellipsis.
String32 firstLettersOf(const ZRHistoryBookmark& mark)
{
    const bool isExcerpt = mark.kind == BookmarkKind::Position && mark.selectionText.startsWithAscii("...");
    return countedLetters(mark.selectionText).substr(isExcerpt ? kEllipsisLength : 0, kTellingLength);
}

class MarkFinder {
public:
    explicit MarkFinder(const ldomDocument& document) : _document(document) {}

    void follow(ZRHistoryBookmark& mark)
    {
        const String32 letters = firstLettersOf(mark);
        if (letters.isEmpty())
            return;
        const ldomXPointerBase place = _document.positionFromString(mark.startText);
        const ldomXPointerBase start = mark.kind == BookmarkKind::Position ? excerptStart(place) : place;
        if (mark.isNote() ? !isWhole(mark, start) : !beginsWith(start, letters))
            search(mark, letters, start);
    }

private:
    static bool beginsWith(const ldomXPointerBase& start, const String32& letters)
    {
        const String32 there = lettersFrom(start, letters.length() + kEllipsisLength);
        return there.view().find(letters.view()) != there.view().npos;
    }

    bool isWhole(const ZRHistoryBookmark& note, const ldomXPointerBase& start) const
    {
        const ldomXRange range(start, _document.positionFromString(note.endText));
        return range.isSorted() && countedLetters(range.collectText()) == countedLetters(note.selectionText);
    }

    void search(ZRHistoryBookmark& mark, const String32& letters, const ldomXPointerBase& start)
    {
        if (!_count)
            _count.emplace(_document);
        const int near =
            start.isSet() ? _count->before(start) : int(int64_t(_count->total()) * mark.percent / kWholeBook);
        const int reach = 100 * letters.length() * letters.length(); // a short text stands in many places
        std::optional<int> found = _count->find(letters, near + _shift, reach);
        if (!found && _shift != 0)
            found = _count->find(letters, near, reach);
        if (!found)
            return;
        if (letters.length() == kTellingLength)
            _shift = *found - near;
        mark.startText = _count->positionAfter(*found).toStoredPathString();
        if (mark.isNote())
            mark.endText = _count->endOf(*found + countedLetters(mark.selectionText).length()).toStoredPathString();
    }

    const ldomDocument& _document;
    std::optional<LetterCount> _count; // most books don't need it
    int _shift = 0;                    // of the mark before: a new preface moves all that follow it
};

} // namespace

void findMovedMarks(ZRHistoryEntry& book, const ldomDocument& document)
{
    MarkFinder finder(document);
    finder.follow(book.lastPosition);
    for (ZRHistoryBookmark* mark : book.bookmarks)
        finder.follow(*mark);
}
