// ZRQvDictionaryMenu: neighbouring entries of the dictionary, one on a row, which the dictionary's view shows in place
// of an article. It holds only the page that is shown, and is never on the stack: the view draws and operates it.
#pragma once

#include "device/dictionary/article.h"
#include "gui/menu/menu.h"

class DeviceDictionary;
class ZRQvDictionaryView;

class ZRQvDictionaryMenuItem : public ZRMenuItem {
public:
    ZRQvDictionaryMenuItem(ZRMenu* menu, int id, DictionaryEntry entry);

    const DictionaryEntry& entry() const { return _entry; }
    void drawItem(LVDrawBuf& buffer, const Rect& rect, ZRRectSkin& skin, ZRRectSkin* valueSkin, bool hovered) override;

private:
    const DictionaryEntry _entry;
    const String32 _wordText;
    const String32 _preview;
};

class ZRQvDictionaryMenu : public ZRMenu {
public:
    ZRQvDictionaryMenu(ZRGUIWindowManager* windowManager, ZRQvDictionaryView& view, const DeviceDictionary& dictionary);

    void fillFrom(DictionaryEntry entry); // by value: it may be a row's
    bool nextPage();                      // selects the first row
    bool prevPage();                      // selects the last
    void selectItem(int index) override;  // one beyond the page turns it

    const DictionaryEntry* selectedEntry() const { return entryAt(_hoverIndex); } // null when there is no such row
    const DictionaryEntry* entryAtPoint(Point point);

    void reconfigure(int changes) override;
    Rect getRect() override { return _rect; }
    Point getMaxItemSize() override;

protected:
    void drawTitleBar() override;

private:
    const DictionaryEntry* entryAt(int index) const;
    void insertEntry(int index, DictionaryEntry entry);
    int fittingRows();

    ZRQvDictionaryView& _view;
    const DeviceDictionary& _dictionary;
};
