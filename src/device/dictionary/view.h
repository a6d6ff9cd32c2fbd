// ZRQvDictionaryView: the band in which the device's dictionary tells about a word, with an article or with a list of
// the entries near it. Its title holds the dictionary's name and a toolbar.
// Its dialog places and draws it, and hands it commands and touches while it has the focus.
#pragma once

#include "app/view_dialog.h"
#include "device/dictionary/article_list.h"
#include "device/dictionary/device_dictionary.h"

class ZRQvDictionaryDialog;

// From left to right: the dictionary's name, then the equal parts of the toolbar's picture.
enum DictionaryTool : int {
    QV_DICT_SELECT,
    QV_DICT_EXIT,
    QV_DICT_WEB_SEARCH,
    QV_DICT_ENCYCLOPEDIA,
    QV_DICT_ARTICLE_LIST,
    QV_DICT_DEACTIVATE,
    QV_DICT_SEARCH,
    QV_DICT_TOOL_COUNT,
};

class ZRQvDictionaryView : public ZRViewDialog {
public:
    ZRQvDictionaryView(ZRGUIWindowManager* windowManager, ZRQvDictionaryDialog& dialog);

    // -- what it shows (view.cpp) -------------------------------------------------------------------------------------

    void translate(const String32& word);              // nothing, when that word is shown already
    void resetLastWord() { _isLastWordShown = false; } // the next word is looked up, whichever it is
    void showHint(const String32& hint, const String32& selectedWord);
    void showEmptyPage();

    int dictionaryViewHeight();
    void setRect(const Rect& rect) override;
    void reconfigure(int changes) override;

    // -- input and drawing (view_toolbar.cpp) -------------------------------------------------------------------------

    void setToolbarActive(bool active);
    bool onCommand(int command, int param) override;
    bool onTouchEvent(int x, int y, int action) override;

    bool isDirty() override;
    void draw() override;
    void drawTitleBar() override;

private:
    // view.cpp
    void openFirstDictionary();
    void selectDictionary();
    void onDictionarySelect();
    void openSearchKeyboard();
    void showResult(const DeviceDictionary::Result& result);
    void translateLocally(const String32& word);
    void showText(const String32& text);
    void showFragment(const String8& fragment); // without an entry of the device's dictionary behind it
    void showArticle(const String8& fragment);
    bool showsArticleList() const { return _selectedIndex == QV_DICT_ARTICLE_LIST && _hasEntries; }

    // view_toolbar.cpp
    void setCurItem(int index); // goes round at the ends
    void onItemSelect();
    bool onListCommand(int command, int param);
    void onTitleTap(Point point);
    void onListTap(Point point, const Rect& client);
    ImageSourceRef toolsImage() const;
    Rect toolRect(int index);

    ZRQvDictionaryDialog& _dialog;
    DeviceDictionary _dictionary;
    ZRQvDictionaryMenu _articleList;

    String32 _lastWord;
    bool _isLastWordShown = false;
    bool _hasEntries = false;                   // the word was found, or its neighbours were
    std::optional<DictionaryEntry> _foundEntry; // where the list begins when it is next opened
    bool _toolbarActive = false;
    int _selectedIndex = QV_DICT_SELECT;
};
