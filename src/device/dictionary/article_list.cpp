/*
 * Shows a page of neighbouring dictionary entries, a row holding its entry together with the word
 * and preview made from it. No more than the page is in memory: turning it asks the dictionary for
 * the entries beside the first or last row and rebuilds or shifts the rows. The number of rows
 * follows from the window's height, so a new layout may refill the list from its first entry.
 */
#include "device/dictionary/article_list.h"

#include "core/text/string_convert.h"
#include "device/dictionary/device_dictionary.h"
#include "device/dictionary/view.h"

// The word and preview are read from _entry, as the parameter has been moved from by then; _entry
// must therefore stay declared before them.
ZRQvDictionaryMenuItem::ZRQvDictionaryMenuItem(ZRMenu* menu, int id, DictionaryEntry entry)
    : ZRMenuItem(menu, id, {}), _entry(std::move(entry)), _wordText(utf8String8ToString32(_entry.word)),
      _preview(articlePreview(_entry.article))
{
}

void ZRQvDictionaryMenuItem::drawItem(LVDrawBuf& buffer, const Rect& rect, ZRRectSkin& skin, ZRRectSkin* valueSkin,
                                      bool hovered)
{
    const Rect row = drawRowGround(buffer, rect, skin);
    // The space is measured but not drawn, and leaves a gap before the preview. A word wider than
    // the row is held to the row, and then no preview is drawn.
    const int wordEnd = std::min(row.left + skin.measureTextItem(_wordText + U" ").x, row.right);
    skin.drawText(buffer, {row.left, row.top, wordEnd, row.bottom}, _wordText);
    if (valueSkin && wordEnd < row.right)
        valueSkin->drawText(buffer, {wordEnd + 1, row.top, row.right, row.bottom}, _preview);
    if (hovered)
        buffer.invertRectangle(rect);
}

ZRQvDictionaryMenu::ZRQvDictionaryMenu(ZRGUIWindowManager* windowManager, ZRQvDictionaryView& view,
                                       const DeviceDictionary& dictionary)
    : ZRMenu(windowManager, nullptr, 0, {}), _view(view), _dictionary(dictionary)
{
    setSkinName(U"#dict-list");
}

// -- rows -------------------------------------------------------------------------------------------------------------

const DictionaryEntry* ZRQvDictionaryMenu::entryAt(int index) const
{
    const auto* row = static_cast<const ZRQvDictionaryMenuItem*>(itemAt(index));
    return row ? &row->entry() : nullptr;
}

const DictionaryEntry* ZRQvDictionaryMenu::entryAtPoint(Point point)
{
    // Only the height counts: a point above the first row gives the first, and one below the last
    // gives null.
    for (int index = 0; index < itemCount(); ++index) {
        if (point.y < getRowRect(index).bottom)
            return entryAt(index);
    }
    return nullptr;
}

void ZRQvDictionaryMenu::insertEntry(int index, DictionaryEntry entry)
{
    insertItem(index, std::make_unique<ZRQvDictionaryMenuItem>(this, itemCount(), std::move(entry)));
}

void ZRQvDictionaryMenu::fillFrom(DictionaryEntry entry)
{
    clearItems();
    // Copied, not moved, since the next line still needs the entry to find its followers. With a
    // page of 10 rows it asks for 9.
    insertEntry(0, entry);
    for (DictionaryEntry& next : _dictionary.entriesAfter(entry, _pageSize - 1))
        insertEntry(itemCount(), std::move(next));
    _hoverIndex = 0;
}

bool ZRQvDictionaryMenu::nextPage()
{
    if (itemCount() == 0)
        return false;
    const std::vector<DictionaryEntry> next = _dictionary.entriesAfter(*entryAt(itemCount() - 1), 1);
    if (!next.empty())
        fillFrom(next.front());
    return !next.empty();
}

bool ZRQvDictionaryMenu::prevPage()
{
    if (itemCount() == 0)
        return false;
    // The nearest comes first, so putting each at the top restores the dictionary's order: with 3
    // rows D E F, the entries C, B, A make A B C D E F, and the loop below cuts that to A B C.
    for (DictionaryEntry& earlier : _dictionary.entriesBefore(*entryAt(0), _pageSize))
        insertEntry(0, std::move(earlier));
    while (itemCount() > _pageSize)
        removeItem(itemCount() - 1);
    _hoverIndex = itemCount() - 1;
    return true;
}

void ZRQvDictionaryMenu::selectItem(int index)
{
    if (index < 0)
        prevPage();
    else if (index >= itemCount())
        nextPage();
    else
        ZRMenu::selectItem(index);
}

// -- place and drawing ------------------------------------------------------------------------------------------------

void ZRQvDictionaryMenu::reconfigure(int changes)
{
    // Back to the default before measuring; otherwise the minimum below could shrink the page but
    // never let it grow again.
    const int formerPageSize = std::exchange(_pageSize, kDefaultPageSize);
    ZRMenu::reconfigure(changes);
    setPageSize(std::min(_pageSize, fittingRows()));
    if (itemCount() > 0 && _pageSize != formerPageSize)
        fillFrom(*entryAt(0));
}

int ZRQvDictionaryMenu::fittingRows()
{
    Rect client;
    getClientRect(client);
    const int gap = getSeparatorHeight();
    // The last row needs no gap below it, hence the gap added to the height. With height 500, rows
    // of 48 and gaps of 2, 502 / 50 gives 10 rows, which take 498.
    return (client.height() + gap) / std::max(getMaxItemSize().y + gap, 1);
}

Point ZRQvDictionaryMenu::getMaxItemSize()
{
    const Point size = ZRMenu::getMaxItemSize();
    return {size.x, size.y * 3 / 4};
}

void ZRQvDictionaryMenu::drawTitleBar()
{
    _view.drawTitleBar();
}
