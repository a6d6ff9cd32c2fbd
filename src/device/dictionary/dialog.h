// ZRQvDictionaryDialog: picks a word on the book's page, by keys or by touch, and has the dictionary's view show it
// in a band over the other half of the screen. Either the page or that view has the focus.
// The book's window owns it and keeps it between runs. It is never on the stack itself: see proxy_window.h.
#pragma once

#include <memory>

#include "gui/window_base.h"

class LVDocView;
class ScreenWordPicker;
class ZRQuorvelDocView;
class ZRQvDictionaryView;
enum class WordMoveDirection : int32_t;

inline constexpr char kDictionaryStyleSheetName[] = "dict.css"; // beside the books' sheets

class ZRQvDictionaryDialog : public ZRGUIWindowBase {
public:
    // The sheet is that of the articles, and may be empty.
    ZRQvDictionaryDialog(ZRGUIWindowManager* windowManager, ZRQuorvelDocView* docWindow, const String8& styleSheet);
    ~ZRQvDictionaryDialog() override;

    // -- a run --------------------------------------------------------------------------------------------------------

    void beginRun(ZRGUIWindow& proxy); // ends the one before
    void endRun();
    void startWordSelection(); // at the word of the last run, when that was on this page
    void startWordSelectionUnder(Point finger);

    bool onCommand(int command, int param) override;
    bool onTouchEvent(int x, int y, int action) override;

    // -- for the dictionary's view ------------------------------------------------------------------------------------

    ZRQuorvelDocView& docWindow() const { return _docWindow; }
    void setDictActive(bool active); // moves the focus to the view, or back to the page

    // -- drawing ------------------------------------------------------------------------------------------------------

    void setPageDirty() { _pageDirty = true; }
    void redraw(); // at once

    void reconfigure(int changes) override;
    bool isDirty() override;
    void markForFullRedraw() override;
    void draw() override;

private:
    void makeKeyTable();
    void startWordSelectionNear(Point point); // in document coordinates
    void pickWordAnew();
    void endWordSelection();
    void resumeWordSelection();
    bool takeSelectedWord();
    void onWordSelection();
    void announceWord(bool isFirstWord);
    void translateSelection();
    void showHint();
    void placeViewAwayFrom(const Rect& word);

    bool onPageCommand(int command, int param);
    bool moveSelection(WordMoveDirection direction);
    bool onPageTouch(Point point, int action);
    void drawPage();
    void hideLinesCutBy(const Rect& band, const Rect& besideBand);

    ZRQuorvelDocView& _docWindow;
    LVDocView& _docView;
    ZRGUIWindow* _proxy = nullptr;                 // null between runs
    std::unique_ptr<ScreenWordPicker> _wordPicker; // null too while the page may be changing
    std::unique_ptr<ZRQvDictionaryView> _dictView;

    bool _dictActive = false;
    bool _autoTranslate = true;       // without waiting for OK
    bool _translateRequested = false; // since the hint was last shown
    bool _pageDirty = true;
    String32 _selText;
    String32 _selPosition; // as a text, which outlasts a new layout and even the book
    int _curPage = -1;     // where the selection last started
    Point _lastWordPoint;
};
