// Moves a mark from word to word of the screen, for the dictionary. It shows the word as the view's selection, and
// clears that when it ends. It must not outlive the screen that it was made for.
#pragma once

#include "dom/page/page_words.h"

class LVDocView;

class ScreenWordPicker {
public:
    explicit ScreenWordPicker(LVDocView& view); // selects the word in the middle
    ~ScreenWordPicker();
    ScreenWordPicker(const ScreenWordPicker&) = delete;
    ScreenWordPicker& operator=(const ScreenWordPicker&) = delete;

    const ldomPageWord* selectedWord() const { return _words.getSelectedWord(); } // null on a screen without words

    void stepSelection(WordMoveDirection direction, int count = 1);
    void pickWordNear(Point point); // in document coordinates, by the middles of the words
    void pickWordAt(const ldomXPointerBase& position);
    bool pickWordUnder(Point finger); // in the window; false outside the text

    // One more letter of the word, which may be any of the given ones; and the last letter taken back.
    // Nothing in the reader calls them.
    bool narrowByPrefix(const String32& letters);
    bool widenPrefix();

private:
    void updateSelectionMark();

    LVDocView& _view;
    ldomPageWordList _words;
};
