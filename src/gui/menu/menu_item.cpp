/*
 * Measures and paints a plain row for its menu, which asks for the size during layout and passes
 * rectangle and skins when it draws. In a settings screen the painting is handed on; elsewhere
 * ground and icon come first, and the texts get the room to their right. Hovering paints nothing
 * here: it marks the row dirty, for a later draw of the menu to repaint.
 */
#include "gui/menu/menu_item.h"

#include "core/log.h"
#include "graphics/draw_buf.h"
#include "gui/menu/menu.h"
#include "gui/menu/settings_row.h"

namespace {

constexpr int kLabelPadding = 16;
constexpr int kGapAfterIcon = 8;

} // namespace

ZRMenuItem::ZRMenuItem(ZRMenu* menu, int id, String32 label, ImageSourceRef image, FontRef font, String32 propValue)
    : _menu(menu), _id(id), _label(std::move(label)), _image(std::move(image)), _font(std::move(font)),
      _propValue(std::move(propValue))
{
}

ImageSourceRef ZRMenuItem::getItemImage()
{
    // An image set beforehand wins over the skin's, and one that was found is kept. With neither
    // image nor name the skin is asked at each call, and an empty name gives nothing.
    if (!_image && _menu)
        _image = _menu->getSkinImage(_imageName);
    return _image;
}

Point ZRMenuItem::getItemSize(ZRRectSkin& skin)
{
    // Not getFont: measuring a menu of typefaces would open every one of them.
    const FontRef font = _font ? _font : skin.getFont();
    Point size;
    if (font)
        size = {font->textWidth(_label) + kLabelPadding, font->fontHeight() * 7 / 4};

    if (const ImageSourceRef icon = getItemImage(); icon && size.y < icon->imageHeight()) {
        // Only an icon taller than the text counts: one of 56 makes the row 64 high and 64 wider.
        size.y = icon->imageHeight() * 8 / 7;
        size.x += size.y;
    }
    return skin.withBorders({std::max(size.x, skin.getMinSize().x), std::max(size.y, skin.getMinSize().y)});
}

void ZRMenuItem::drawItem(LVDrawBuf& buffer, const Rect& rect, ZRRectSkin& skin, ZRRectSkin* valueSkin, bool hovered)
{
    if (_menu && _menu->getRootPropsMenu()) {
        drawTouchSettingsItem(*_menu, *this, buffer, rect, hovered);
        return;
    }

    const Rect textRect = drawRowGround(buffer, rect, skin);
    String32 label = _label;
    String32 shortcut;
    _label.splitPair(U"\t", label, shortcut);
    skin.drawText(buffer, textRect, label, getFont());
    // Without a value skin the text after the tab is not drawn.
    if (valueSkin && !shortcut.isEmpty())
        valueSkin->drawText(buffer, textRect, shortcut);
}

Rect ZRMenuItem::drawRowGround(LVDrawBuf& buffer, const Rect& rect, ZRRectSkin& skin)
{
    skin.draw(buffer, rect);
    buffer.setForeground(skin.getTextColor());
    buffer.setBackground(skin.getBackgroundColor());
    return {rect.left + drawImage(buffer, rect, skin.getBorderWidths()), rect.top, rect.right, rect.bottom};
}

int ZRMenuItem::drawImage(LVDrawBuf& buffer, const Rect& rect, const Rect& borders)
{
    const ImageSourceRef icon = getItemImage();
    if (!icon)
        return 0;

    const int room = rect.height() - borders.top - borders.bottom;
    // A low icon is centred, so 24 in a room of 40 starts 8 below the border.
    const int height = std::min(room, icon->imageHeight());
    buffer.drawImageDefault(icon, rect.left + borders.left, rect.top + borders.top + (room - height) / 2,
                            icon->imageWidth(), height);
    return icon->imageWidth() + kGapAfterIcon;
}

void ZRMenuItem::onEnter()
{
    ZRLog::writeTrace("Menu item %d enter", _id);
    setDirty();
}

void ZRMenuItem::onLeave()
{
    ZRLog::writeTrace("Menu item %d leave", _id);
    setDirty();
}
