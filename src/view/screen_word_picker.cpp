#include "view/screen_word_picker.h"

#include "view/doc_view.h"

namespace {

// Nearness is measured to the middles of words, and the ends of a long one are nearer to those of its neighbours.
const ldomPageWord* wordAround(const ldomPageWordList& words, Point point)
{
    const auto place = [](Point corner) { return std::pair(corner.y, corner.x); };
    for (int index = 0; index < words.count(); ++index) {
        const ldomHighlightSpan& span = words.wordAt(index)->span();
        const bool isOnItsLines = point.y == span.start.y || point.y == span.end.y;
        if (isOnItsLines && span.start.y >= 0 && place(span.start) <= place(point) && place(point) <= place(span.end))
            return words.wordAt(index);
    }
    return nullptr;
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

void ScreenWordPicker::pickWordAt(int x, int y)
{
    const ldomPageWord* word = wordAround(_words, {x, y});
    _words.setSelection(word ? word : _words.findNearest(x, y, WordMoveDirection::Any), WordMoveDirection::Any);
    updateSelectionMark();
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
