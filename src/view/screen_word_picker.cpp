/*
 * Keeps a list of the words on screen with one of them selected, and mirrors that selection as a
 * mark in the view. The constructor fills the list before it picks the central word. Each later
 * move changes the list first and then calls updateSelectionMark(), without which the view would
 * go on showing the old word. Touches are resolved from a window point to a text position, then to
 * a character, then to a word.
 */
#include "view/screen_word_picker.h"

#include "dom/page/hit_test.h"
#include "view/doc_view.h"

namespace {

// The one that holds the character, or else the last before it in its text, or the first there. Null in other texts.
const ldomPageWord* wordAt(const ldomPageWordList& words, const ldomXPointerBase& position)
{
    const ldomPageWord* found = nullptr;
    for (int index = 0; index < words.count(); ++index) {
        const ldomPageWord* word = words.wordAt(index);
        // Relies on the words of a node coming in text order. With words at 4-8 and 10-15, offset
        // 9 gives the first, 12 the second, and 2 the first again.
        if (word->word().node == position.node() && (!found || word->word().start <= position.offset()))
            found = word;
    }
    return found;
}

bool isInWord(const ldomPageWordList& words, const ldomXPointerBase& position)
{
    const ldomPageWord* word = wordAt(words, position);
    // wordAt() also returns words merely near the place, so both ends are checked; the end is
    // exclusive.
    return word && word->word().start <= position.offset() && position.offset() < word->word().end;
}

// Hit testing looks for a place between characters, and on the right half of one that is behind it.
ldomXPointerBase charUnder(Point point, const ldomXPointerBase& place)
{
    const ldomXPointerBase before = lastCharBefore(place);
    Rect caret, rect;
    const auto isOnRowsOf = [&](const Rect& line) { return point.y >= line.top && point.y < line.bottom; };
    // For a character from x 100 to 110, a touch at 107 gives a caret at 110, so the character
    // before is meant. The row test covers a caret that has wrapped to the next line.
    const bool liesBehind = place.computeRect(caret, true) && isOnRowsOf(caret) && point.x >= caret.left;
    return !liesBehind && before.computeRect(rect, true) && isOnRowsOf(rect) ? before : place;
}

} // namespace

ScreenWordPicker::ScreenWordPicker(LVDocView& view) : _view(view)
{
    for (const ldomXRange& range : view.rangesOnScreen())
        _words.fillFromRange(range);
    _words.selectCentralWord();
    updateSelectionMark();
}

ScreenWordPicker::~ScreenWordPicker()
{
    _view.unmarkAll();
}

void ScreenWordPicker::stepSelection(WordMoveDirection direction, int count)
{
    _words.moveSelection(direction, count);
    updateSelectionMark();
}

void ScreenWordPicker::pickWordNear(Point point)
{
    _words.setSelection(_words.findNearest(point.x, point.y, WordMoveDirection::Any));
    updateSelectionMark();
}

void ScreenWordPicker::pickWordAt(const ldomXPointerBase& position)
{
    const ldomPageWord* word = wordAt(_words, position);
    // No word shares the text node, so distance on the page decides; pickWordNear() updates the
    // mark itself.
    if (!word)
        return pickWordNear(position.screenPoint());
    _words.setSelection(word);
    updateSelectionMark();
}

bool ScreenWordPicker::pickWordUnder(Point finger)
{
    const ldomXPointerBase place = _view.positionAtPoint(finger);
    // positionAtPoint() needs the window point, so it runs before windowToDocPoint() converts
    // finger in place for charUnder().
    if (!place.isSet() || !_view.windowToDocPoint(finger))
        return false;
    const ldomXPointerBase touched = charUnder(finger, place);
    pickWordAt(isInWord(_words, touched) ? touched : place); // between two words it means the nearer one
    return true;
}

bool ScreenWordPicker::narrowByPrefix(const String32& letters)
{
    const bool isFound = _words.narrowByPrefix(letters);
    updateSelectionMark();
    return isFound;
}

bool ScreenWordPicker::widenPrefix()
{
    const bool isWidened = _words.widenPrefix();
    updateSelectionMark();
    return isWidened;
}

void ScreenWordPicker::updateSelectionMark()
{
    if (const ldomPageWord* word = selectedWord())
        _view.markWordList(std::array{word->word()});
    else
        _view.unmarkAll();
}
