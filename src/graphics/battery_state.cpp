/*
 * Draws a battery icon centred in an area and, unless it shows charging, the charge as text on
 * top. The icon comes first because its rectangle, less the pole, becomes the area in which the
 * text is centred. Without a usable icon the text is centred in the whole area.
 */
#include "graphics/battery_state.h"

#include <algorithm>

#include "graphics/draw_buf.h"
#include "graphics/fonts/font.h"

namespace {

int iconIndex(int iconCount, int percent, bool charging)
{
    if (charging)
        return 0;
    // A single charge icon leaves no steps to divide by.
    if (iconCount == 2)
        return 1;
    // Five icons give steps of 3333: 50 percent becomes (5000 + 1666) / 3333 + 1 = 3. The clamp
    // keeps a percentage outside 0 to 100 on a charge icon.
    const int step = 10000 / (iconCount - 2); // in 1/100 percent
    return std::clamp((percent * 100 + step / 2) / step + 1, 1, iconCount - 1);
}

// Centres the icon in the area; returns where it is.
Rect drawIcon(LVDrawBuf& buffer, const Rect& area, const ImageSourceRef& icon)
{
    const int width = icon->imageWidth();
    const int height = icon->imageHeight();
    const int x = area.left + (area.width() - width) / 2;
    const int y = area.top + (area.height() - height) / 2;
    buffer.drawImage(icon, x, y, width, height, false);
    return {x, y, x + width, y + height};
}

// Centres the text, in the background colour around it so that it can be read on an icon.
void drawTextWithHalo(LVDrawBuf& buffer, const Rect& area, const String32& text, LVFont& font)
{
    const int x = (area.left + area.right - font.textWidth(text)) / 2;
    const int y = (area.top + area.bottom - font.fontHeight()) / 2;
    const auto drawAt = [&](int textX, int textY) {
        font.drawText(buffer, textX, textY, text.data(), text.length(), U'?');
    };
    {
        const DrawBufStateSaver saver(buffer);
        const Color32 textColor = buffer.textColor();
        buffer.setForeground(buffer.backgroundColor());
        buffer.setBackground(textColor);
        // These are the four direct neighbours of (0, 1), where the text itself goes once the
        // saver's block has ended.
        for (const Point& shift : {Point{-1, 1}, Point{1, 1}, Point{0, 0}, Point{0, 2}})
            drawAt(x + shift.x, y + shift.y);
    }
    drawAt(x, y + 1);
}

} // namespace

void drawBatteryState(LVDrawBuf& buffer, const Rect& area, int percent, bool charging, const ImageSourceRefArray& icons,
                      LVFont* font)
{
    const int iconCount = int(icons.size());
    const bool hasIcons = iconCount >= 2;
    Rect textArea = area;
    if (hasIcons) {
        const ImageSourceRef& icon = icons[size_t(iconIndex(iconCount, percent, charging))];
        if (icon) {
            constexpr int kPoleWidth = 3; // at the left end of the battery
            textArea = drawIcon(buffer, area, icon);
            textArea.left += kPoleWidth;
        }
    }
    // Icon 0 already tells of charging; the text "+++" is for when there are no icons.
    if (!font || (hasIcons && charging))
        return;
    drawTextWithHalo(buffer, textArea, charging ? String32(U"+++") : String32::fromInt(percent), *font);
}
