/*
 * Carries marks from one tree of a plain text to the other. What both trees share is their
 * letters: a path is resolved in the tree where it was set, the letters before it are counted, and
 * the other tree gives the place after as many. The caller can ask hasMarksOfOtherForm first, and
 * build the second tree only when it is needed.
 */
#include "view/history/text_forms.h"

#include <algorithm>

#include "dom/document.h"
#include "dom/place/letter_count.h"
#include "view/history/file_history.h"

namespace {

constexpr Char32 kLinePath[] = U"/FictionBook/body/pre"; // only texts whose lines stay have it

class MarkMover {
public:
    MarkMover(const ldomDocument& from, const ldomDocument& to) : _from(from), _lettersFrom(from), _lettersTo(to) {}

    void move(ZRHistoryBookmark& mark) const
    {
        // Start and end need different searches, since the same count fits both the end of one
        // paragraph and the beginning of the next.
        mark.startText = moved(mark.startText, &LetterCount::positionAfter);
        mark.endText = moved(mark.endText, &LetterCount::endOf);
    }

private:
    // A path that isn't found stays as it is.
    String32 moved(const String32& path, decltype(&LetterCount::endOf) find) const
    {
        const ldomXPointerBase place = path.isEmpty() ? ldomXPointerBase() : _from.positionFromString(path);
        if (!place.isSet())
            return path;
        const ldomXPointerBase target = (_lettersTo.*find)(_lettersFrom.before(place));
        return target.isSet() ? target.toStoredPathString() : path;
    }

    const ldomDocument& _from;
    const LetterCount _lettersFrom;
    const LetterCount _lettersTo;
};

bool isOfOtherForm(const ZRHistoryBookmark& mark, const ldomDocument& document)
{
    // A path that begins with kLinePath belongs to a tree with lines, any other to one without.
    // Only a path of the wrong sort that also leads nowhere here is moved.
    const bool hasLines = document.positionFromString(kLinePath).isSet();
    return !mark.startText.isEmpty() && mark.startText.startsWithChars(kLinePath) != hasLines &&
           !document.positionFromString(mark.startText).isSet();
}

} // namespace

bool hasMarksOfOtherForm(const ZRHistoryEntry& book, const ldomDocument& document)
{
    const auto isOther = [&](const ZRHistoryBookmark* mark) { return isOfOtherForm(*mark, document); };
    return isOther(&book.lastPosition) || std::ranges::any_of(book.bookmarks, isOther);
}

void moveMarksOfOtherForm(ZRHistoryEntry& book, const ldomDocument& other, const ldomDocument& document)
{
    const MarkMover mover(other, document);
    if (isOfOtherForm(book.lastPosition, document))
        mover.move(book.lastPosition);
    for (ZRHistoryBookmark* mark : book.bookmarks) {
        if (isOfOtherForm(*mark, document))
            mover.move(*mark);
    }
    book.dropDoubleMarks(); // another reader may have moved them, too
}
