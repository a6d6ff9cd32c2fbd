/*
 * Paints the two kinds of settings buttons: a framed arrow for paging and a framed label. The
 * arrow button takes its whole state from the flags of each drawing, while the label button has
 * selected and enabled fixed at construction and reads only the pressed flag. Both show a press by
 * swapping ink and ground.
 */
#include "gui/settings_buttons.h"

#include <algorithm>
#include <cstdlib>

#include "gui/ellipsized_text.h"
#include "gui/frames.h"

namespace {

constexpr Color32 kDisabledArrowColor = 0x999999;
constexpr Color32 kDisabledLabelColor = 0x888888;

// Half as high as the rectangle, in its middle.
void drawChevron(LVDrawBuf& buffer, const Rect& rect, bool pointsRight, Color32 color)
{
    // A height of 60 gives a reach of 15 and a stroke of 5, so the chevron takes 31 lines. The
    // width to be centred is reach and stroke together.
    const int reach = rect.height() / 4;
    const int thickness = std::max(rect.height() / 12, 2);
    const int left = rect.left + (rect.width() - reach - thickness) / 2;
    const int middle = rect.top + rect.height() / 2;
    for (int row = -reach; row <= reach; ++row) {
        // The shift is largest in the middle line for a chevron to the right and at both ends for
        // one to the left.
        const int x = left + (pointsRight ? reach - std::abs(row) : std::abs(row));
        buffer.fillRectangle({x, middle + row, x + thickness, middle + row + 1}, color);
    }
}

} // namespace

ZRSettingsNavigationButtonSkin::ZRSettingsNavigationButtonSkin(LVCountedRef<ZRRectSkin> baseSkin, bool forward)
    : _baseSkin(std::move(baseSkin)), _forward(forward)
{
}

void ZRSettingsNavigationButtonSkin::drawButton(LVDrawBuf& buffer, const Rect& rect, int flags)
{
    if (!_baseSkin)
        return;
    _baseSkin->draw(buffer, rect);
    Color32 color = _baseSkin->getTextColor();
    // Disabled is tested first, so a press does not invert a button that cannot act.
    if (!(flags & kButtonEnabled)) {
        color = kDisabledArrowColor;
    } else if (flags & kButtonPressed) {
        buffer.fillRectangle(rect, color);
        // Flipping the colour bits sets frame and arrow apart from the fill, which has just taken
        // the text colour.
        color ^= kRgbBits;
    }
    // The frame moves in by a twelfth of the height, 5 for 60, but never by less than 4.
    const int margin = std::max(rect.height() / 12, 4);
    drawFrame(buffer, inset(rect, margin, margin), 2, color);
    drawChevron(buffer, rect, _forward, color);
}

ZRSettingsTextButtonSkin::ZRSettingsTextButtonSkin(FontRef labelFont, String32 label, Color32 foreColor,
                                                   Color32 backColor, bool selected, bool enabled)
    : _labelFont(std::move(labelFont)), _label(std::move(label)), _foreColor(foreColor), _backColor(backColor),
      _selected(selected), _enabled(enabled)
{
}

void ZRSettingsTextButtonSkin::drawButton(LVDrawBuf& buffer, const Rect& rect, int flags)
{
    // Selected and pressed look alike, so pressing a selected button changes nothing visible.
    const bool filled = _selected || (flags & kButtonPressed);
    const Color32 color = _enabled ? _foreColor : kDisabledLabelColor;
    const Rect box = inset(rect, 3, 3);
    // When filled, the label below takes the ground colour, as ink on ink could not be read.
    buffer.fillRectangle(box, filled ? color : _backColor);
    drawFrame(buffer, box, 1, color);
    drawEllipsizedText(buffer, inset(box, 8, 2), _label, _labelFont, filled ? _backColor : color, true);
}
