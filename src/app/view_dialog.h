// ZRViewDialog: a window of pages to read, turn and search. As it stands it shows a text that the reader has written
// itself: help, information, an article. The book's window and the device's dictionary are made from it.
#pragma once

#include "gui/doc_view_window.h"

class ZRViewDialog : public ZRDocViewWindow {
public:
    // Where a search begins, as seen in its direction.
    enum SearchOrigin : int {
        SearchWrapped = -1, // at the far end of the book, and up to the screen
        SearchFromScreen = 0,
        SearchPastScreen = 1,
    };

    // `text` is an FB2 document, see wrapTextAsFb2. An empty rectangle stands for the screen's. A skinned dialog has
    // the frame "#dialog".
    ZRViewDialog(ZRGUIWindowManager* windowManager, const String32& title, const String8& text, const Rect& rect,
                 bool skinned);

    bool onCommand(int command, int parameter) override;
    void setRect(const Rect& rect) override;
    void draw() override { drawPageAt(0); }
    virtual void drawPageAt(int offset); // -1 and 1 are the screens next to the current one
    Rect pageArea();                     // where the page stands on the screen

    // -- searching (view_dialog_search.cpp): forward for a direction of 1, backward for -1 ----------------------------

    // Marks the hits that follow one another within the height of a screen. The view stays where it is.
    bool findText(const String32& pattern, int origin, int direction);
    // Goes to the nearest screen with a hit and marks its hits. Gives its first page, or -1 and changes nothing.
    int findPagesText(const String32& pattern, int origin, int direction);

    // -- the windows that it opens (view_dialog_openers.cpp) ----------------------------------------------------------

    void showSearchDialog();
    void showDictionaryKeyboard();
    void showTocDialog();
    void showGoToPercentDialog();
    bool showLinksDialog(bool toolbarFirst); // false when there is neither a link nor a way back or forward
    void showKeyHelp();
    bool checkLocalDictionaries(); // when there is none, shows where they go
    bool showDictionaryArticle(const String32& word);

protected:
    void takeLookFromSkin(); // colours, font and margins of its client area

    // Opens a framed dialog over the whole screen on an FB2 document, and gives its view.
    LVDocView& showTextPage(const String32& title, const String8& text);

    // Goes to the first hit from this screen on, round the end of the book, and lets the reader step through the rest.
    bool startSearch(const String32& pattern);

    String32 _searchPattern; // the keyboards write here what is to be searched or looked up

private:
    void setUpView();
    void fitViewToPageArea();
    void drawFrame();
    bool onToolBarButton(int button);
    void showKeyboard(int resultCommand, const String32& title);

    const bool _skinned;
};
