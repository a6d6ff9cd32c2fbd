// A row of a menu: a command, whose id is posted when it is chosen, or one value of the property that its menu edits.
// Its menu owns it. Subclasses draw rows of their own, or act themselves when they are chosen.
#pragma once

#include "core/text/string_classes.h"
#include "graphics/fonts/font.h"
#include "graphics/images/image_source.h"
#include "gui/skin/rect_skin.h"

class ZRMenu;

class ZRMenuItem {
public:
    // What follows a tab in the label stands at the right. Without a font the skin's serves.
    ZRMenuItem(ZRMenu* menu, int id, String32 label, ImageSourceRef image = {}, FontRef font = {},
               String32 propValue = {});
    virtual ~ZRMenuItem() = default;
    ZRMenuItem(const ZRMenuItem&) = delete;
    ZRMenuItem& operator=(const ZRMenuItem&) = delete;

    // -- what it stands for -------------------------------------------------------------------------------------------

    ZRMenu* getMenu() const { return _menu; } // of a menu: its parent
    int getId() const { return _id; }
    const String32& getLabel() const { return _label; }
    void setLabel(const String32& label) { _label = label; }
    const String32& getPropValue() const { return _propValue; } // empty for commands and menus
    virtual String32 getValueText() { return {}; }

    virtual ZRMenu* asSubMenu() { return nullptr; }
    bool isSubMenu() { return asSubMenu() != nullptr; }
    virtual bool isPreview() const { return false; } // only shows the current settings, and takes no touches
    virtual bool onSelect() { return false; }        // true: the item has dealt with the choice itself

    // -- drawing ------------------------------------------------------------------------------------------------------

    virtual FontRef getFont() { return _font; }
    ImageSourceRef getItemImage();
    void setItemImage(const ImageSourceRef& image) { _image = image; }
    virtual Point getItemSize(ZRRectSkin& skin);

    // The skin is that of the row's state; the menu may have no value skin. The menu makes the row clean afterwards.
    virtual void drawItem(LVDrawBuf& buffer, const Rect& rect, ZRRectSkin& skin, ZRRectSkin* valueSkin, bool hovered);
    int drawImage(LVDrawBuf& buffer, const Rect& rect, const Rect& borders); // the room that it took at the left

    bool isDirty() const { return _rowDirty; }
    void setDirty() { _rowDirty = true; }
    void markDrawn() { _rowDirty = false; }
    void onEnter();
    void onLeave();

protected:
    // Draws background and icon, and gives what is left of the row for its texts.
    Rect drawRowGround(LVDrawBuf& buffer, const Rect& rect, ZRRectSkin& skin);

    ZRMenu* _menu;
    int _id;
    String32 _label;
    ImageSourceRef _image;
    String32 _imageName; // in the skin; loaded when it is first asked for
    FontRef _font;
    String32 _propValue;
    bool _rowDirty = true;
};
