// A window that shows rows a page at a time, of which one is chosen by key, digit or touch. It is a row too, so that
// it can stand in another menu; menus linked so are a chain, and the one without a parent is its root.
// The manager owns the root, and a menu its rows. A sub-menu that closes only hides, and goes when its parent goes.
// A chain whose root has had attachProperties is a settings screen: it has its own rows, title and navigation bar.
#pragma once

#include <memory>
#include <vector>

#include "core/properties/properties.h"
#include "gui/menu/menu_item.h"
#include "gui/skin/menu_skin.h"
#include "gui/window_base.h"

// What else a menu may be given when it is made.
struct MenuOptions {
    static constexpr int kDefaultPageSize = 8;

    const Char8* imageName = nullptr;
    ImageSourceRef image{};
    FontRef font{};
    FontRef valueFont{};
    PropsHandle props{};
    const Char8* propName = nullptr;
    int pageSize = kDefaultPageSize;
};

class ZRMenu : public ZRGUIWindowBase, public ZRMenuItem {
public:
    static constexpr int kDefaultPageSize = MenuOptions::kDefaultPageSize;
    static constexpr int kDesignFontScale = 300;

    // A menu with properties and a key stores the value of the chosen row there. Call `reconfigure` once it has its
    // skin name and rows: that settles the page size, and whether it fills the screen.
    ZRMenu(ZRGUIWindowManager* wm, ZRMenu* parent, int id, String32 label, MenuOptions options = {});
    ~ZRMenu() override;

    // The window's; the flag of its row is reached through a ZRMenuItem.
    using ZRGUIWindowBase::isDirty;
    using ZRGUIWindowBase::setDirty;

    // -- rows; every change keeps page and hover on rows that exist, and has the menu drawn anew ----------------------

    template <class Item>
    Item* addItem(std::unique_ptr<Item> item)
    {
        Item* added = item.get();
        insertItem(itemCount(), std::move(item));
        return added;
    }
    void insertItem(int index, std::unique_ptr<ZRMenuItem> item);
    void removeItem(int index); // deletes it
    void clearItems();
    int itemCount() const { return int(_items.size()); }
    ZRMenuItem* itemAt(int index) const;           // null when there is no such row
    int indexOfItem(const ZRMenuItem* item) const; // -1 when it is none of this menu's

    // -- pages and the hover ------------------------------------------------------------------------------------------

    int getPageSize() const { return _pageSize; }
    void setPageSize(int pageSize);
    int pageCountOfItems() const { return (itemCount() + _pageSize - 1) / _pageSize; }
    int currentPageIndex() const { return (_topItem + _pageSize - 1) / _pageSize; }
    int getTopItem() const { return _topItem; }
    int getPageEndIndex() const { return std::min(_topItem + _pageSize, itemCount()); }
    bool setCurPage(int page); // the nearest that exists; false when that is the one shown
    bool canScroll(bool forward) override;

    int getHoverIndex() const { return _hoverIndex; } // -1: none
    virtual void selectItem(int index);               // wraps round within the page, and shows the move at once
    void highlightItem(int id);                       // shows that row as the chosen one, at once

    // -- choosing and closing: after any of these the menu may be gone ------------------------------------------------

    bool onKeyPressed(int key, int flags) override;
    bool onTouchEvent(int x, int y, int action) override;
    bool onCommand(int command, int param) override;
    virtual bool onItemSelect(int index, int param);

    // A root posts the command, unless it is 0, and is deleted with its chain; a sub-menu hides, and posts nothing.
    void closeMenu(int command, int param = 0);
    void selectAndClose(int command, bool highlight, int param);
    void closeRootMenu(int command, int param = 0); // from any menu of the chain

    bool isTopLevel() const { return !_menu; }
    ZRMenu* asSubMenu() override { return this; }
    bool followsParentMenu() const override;

    // -- properties (menu_properties.cpp) -----------------------------------------------------------------------------

    const PropsHandle& getProps() const { return _props; }
    void setProps(const PropsHandle& props) { _props = props; }
    const String8& getPropName() const { return _propName; }
    void setPropName(const String8& name) { _propName = name; }
    virtual String32 currentValue() const; // empty when there is none
    String32 getValueText() override;      // the label of the row that stands for it
    void cycleValue();

    void attachProperties(const PropsHandle& props, const String32& rootName, int fontScale = kDesignFontScale);
    ZRMenu* getRootPropsMenu(); // null unless the chain is a settings screen
    void snapshotProperties();
    bool propertiesChangedSinceSnapshot();
    FontRef getMenuFont(bool valueFont); // of a settings screen; otherwise empty

    // In a settings screen the row of a menu may have two buttons: its two choices, or minus and plus.
    void setStepInPlace(bool numeric) { _stepInPlace = numeric; }
    bool stepsInPlace() const { return _stepInPlace; }
    bool canStepInPlace();
    ZRMenuItem* nearestValue(bool above) const; // the row with the next whole number on that side; null at the end

    // -- layout (menu_layout.cpp) -------------------------------------------------------------------------------------

    ZRMenuSkinRef getSkin(); // null when the manager has no skin
    String8 getItemFontFace();
    ImageSourceRef getSkinImage(const String32& name) const;

    void reconfigure(int changes) override;
    Rect getRect() override;
    bool getTitleRect(Rect& rect) override;
    bool getStatusRect(Rect& rect) override;
    bool getScrollRect(Rect& rect) override;
    bool isTouchSettings() override;

    virtual Point getMenuSize();
    virtual Point getMaxItemSize();
    int getItemHeight();
    int getSeparatorHeight();
    Rect getRowRect(int index); // where a row of the current page stands

    // -- drawing (menu_drawing.cpp), and life on the stack ------------------------------------------------------------

    void draw() override;
    void drawItem(LVDrawBuf& buffer, const Rect& rect, ZRRectSkin& skin, ZRRectSkin* valueSkin, bool hovered) override;
    void markForFullRedraw() override;
    void invalidateLayout(); // all is drawn anew, with new controls

    void broughtToTop() override;
    void activated() override { _fullRedraw = true; }
    void deactivated() override { _fullRedraw = true; }
    void closing() override;

protected:
    // The row to hover when the menu comes to the top, whose page is shown; with -1 the default serves.
    virtual int findItemToHighlight();
    virtual int defaultHoverIndex();

    bool isValidSelection(int index) const; // logs when it is not
    void storeValueAndClose(const String32& value);

    void drawTitleBar() override;
    void drawClient() override;
    void createControls(const LVCountedRef<ZRScrollSkin>& skin, const Rect& rect, bool vertical, int firstIndex,
                        int count, int pageSize) override;

    PropsHandle _props;
    String8 _propName;
    int _topItem = 0;
    int _pageSize; // 1 at least
    int _hoverIndex = -1;
    bool _fullRedraw = true; // otherwise a draw repaints only the dirty rows

private:
    ZRMenu& root();
    std::vector<ZRMenu*> subMenus() const;
    std::unique_ptr<ZRMenuItem> takeItem(int index);
    void keepPlaceOnRows();
    void showHoverOn(int index);

    template <class Test>
    int findItem(Test test) const
    {
        for (int index = 0; index < itemCount(); ++index) {
            if (test(*itemAt(index)))
                return index;
        }
        return -1;
    }

    bool onSettingsCommand(int command, int param);
    bool onPagingCommand(int command, int param);
    bool navigate(int button);
    int pagesSwipedTo(Point up) const;
    void turnPageWithHover(int page, int hoverShift);
    void turnPageBack(int param);
    void chooseSubMenu(ZRMenu& subMenu);
    bool hideWithSubMenus();

    bool hasProperty() const { return _props && !_propName.isEmpty(); }
    int indexOfCurrentValue() const;
    void stepSubMenuValue(int index, int button, bool numeric);

    ZRRectSkinRef itemSkin();
    bool hasSettingsBars();
    int menuFontHeight(bool valueFont);
    int settingsPageSize();
    int skinPageSize();
    int skinSeparatorHeight();
    Point getSubMenuItemSize(ZRRectSkin& skin);

    void clearRow(ZRMenuSkin& skin, const Rect& client, const Rect& row);
    void drawRow(ZRMenuSkin& skin, int index, const Rect& row);
    void drawSeparator(ZRMenuSkin& skin, const Rect& row);
    void drawValueBelowLabel(LVDrawBuf& buffer, const Rect& rect, ZRRectSkin& skin, const String32& value);
    void addRowControl(ZRMenuItem& item, int index, Rect row);
    void drawSettingsTitleBar(ZRRectSkin& titleSkin, const Rect& rect);
    void drawPageButtons(const ZRRectSkinRef& titleSkin, const Rect& rect, int buttonWidth);

    std::vector<std::unique_ptr<ZRMenuItem>> _items;
    FontRef _valueFont; // for a skin without a style of values
    ZRMenuSkinRef _menuSkin;
    String32 _menuSkinName; // under which it was found
    Point _downPoint;
    bool _stepInPlace = false;

    // Of the root of a settings screen.
    bool _editsProperties = false;
    int _fontScale = kDesignFontScale;
    String32 _propsRootName;
    PropsHandle _snapshot;
    FontRef _settingsLabelFont;
    FontRef _settingsValueFont;
};
