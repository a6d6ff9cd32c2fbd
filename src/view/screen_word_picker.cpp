#include "view/screen_word_picker.h"

#include "view/doc_view.h"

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
    _words.setSelection(_words.findNearest(x, y, WordMoveDirection::Any), WordMoveDirection::Any);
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
