/*
 * Checks which battery icon is drawn for a charge and where the charge is written, on buffers of
 * 20 x 20 pixels. Each icon has one plain colour, so a pixel tells which was drawn, and a font
 * that draws nothing notes text, place and colour instead.
 */
#include "graphics/battery_state.h"

#include <gtest/gtest.h>

#include <string>

#include "graphics/color_draw_buf.h"
#include "graphics/fonts/font.h"
#include "support/synthetic_image.h"

namespace {

struct DrawnText {
    std::string text;
    int x;
    int y;
    Color32 color;
    bool operator==(const DrawnText&) const = default;
};

// Every character is 4 pixels wide; it only notes what it's asked to draw.
class NotingFont : public LVFont {
public:
    int fontSize() const override { return 8; }
    int fontHeight() const override { return 10; }
    int fontBaseline() const override { return 8; }
    int measureChars(const Char32*, int length, uint16_t* ends, uint8_t* flags, int, Char32,
                     const TextMeasuring&) override
    {
        for (int i = 0; i < length; ++i) {
            ends[i] = uint16_t(4 * (i + 1));
            flags[i] = 0;
        }
        return length;
    }
    int drawText(LVDrawBuf& buffer, int x, int y, const Char32* text, int length, Char32, const TextDrawing&) override
    {
        // The colour is read during the call, because the halo and the text differ by what the
        // buffer holds at that moment.
        drawn.push_back({std::string(text, text + length), x, y, buffer.textColor()});
        return 4 * length;
    }
    bool glyphMetrics(Char32, GlyphMetrics&, Char32, uint32_t) override { return false; }

    std::vector<DrawnText> drawn;
};

// Icons of 7 x 5 pixels, each in a colour of its own: 1 for icon 0.
ImageSourceRefArray makeIcons(int count)
{
    ImageSourceRefArray icons;
    // Counting colours from 1 leaves 0 for untouched pixels, so an expected icon of -1 fits the
    // same comparison.
    for (uint32_t i = 0; i < uint32_t(count); ++i)
        icons.emplace_back(new SyntheticImage(7, 5, [i](int, int) { return i + 1; }));
    return icons;
}

TEST(BatteryState, ChoosesTheIcon)
{
    // Icon 0 is for charging, the others are levels, rounded to the nearest: of 6 icons, 12 %
    // gives 1 + 0.48, icon 1, and 13 % gives 1 + 0.52, icon 2. Charges outside 0 to 100 take the
    // nearest end, and fewer than two icons draw none.
    struct {
        int iconCount;
        int percent;
        bool charging;
        int icon; // -1: none
    } const cases[] = {
        {6, 0, false, 1},   {6, 12, false, 1}, {6, 13, false, 2}, {6, 50, false, 3},  {6, 100, false, 5},
        {6, 255, false, 5}, {6, -1, false, 1}, {6, 100, true, 0}, {3, 49, false, 1},  {3, 50, false, 2},
        {2, 0, false, 1},   {2, 99, false, 1}, {2, 0, true, 0},   {1, 50, false, -1}, {0, 50, true, -1},
    };
    for (const auto& c : cases) {
        LVColorDrawBuf buffer(20, 20, 32);
        drawBatteryState(buffer, {2, 3, 14, 18}, c.percent, c.charging, makeIcons(c.iconCount), nullptr);
        for (int y = 0; y < 20; ++y) {
            for (int x = 0; x < 20; ++x) {
                const bool isIcon = x >= 4 && x < 11 && y >= 8 && y < 13; // in the middle of the area
                ASSERT_EQ(buffer.pixelAt(x, y), isIcon ? uint32_t(c.icon + 1) : 0u)
                    << c.iconCount << " icons, " << c.percent << " %, pixel " << x << ", " << y;
            }
        }
    }
}

TEST(BatteryState, WritesTheChargeWithAHalo)
{
    struct {
        int iconCount;
        int percent;
        bool charging;
        const char* text; // null: none
        int x;
        int y;
    } const cases[] = {
        {6, 50, false, "50", 5, 5}, // on the icon without its pole
        {6, 50, true, nullptr, 0, 0},
        {0, 100, false, "100", 2, 5}, // in the whole area
        {1, 100, true, "+++", 2, 5},
    };
    for (const auto& c : cases) {
        LVColorDrawBuf buffer(20, 20, 32);
        buffer.setForeground(0x111111);
        buffer.setBackground(0xEEEEEE);
        NotingFont font;
        drawBatteryState(buffer, {2, 3, 14, 18}, c.percent, c.charging, makeIcons(c.iconCount), &font);
        std::vector<DrawnText> expected;
        // The halo is four copies in the background colour, and the text must come last to lie on
        // top. In the whole area "100" is 12 wide and 10 high, so x is (2 + 14 - 12) / 2 = 2 and y
        // is (3 + 18 - 10) / 2 = 5, with the text itself one lower.
        if (c.text) {
            expected = {{c.text, c.x - 1, c.y + 1, 0xEEEEEE},
                        {c.text, c.x + 1, c.y + 1, 0xEEEEEE},
                        {c.text, c.x, c.y, 0xEEEEEE},
                        {c.text, c.x, c.y + 2, 0xEEEEEE},
                        {c.text, c.x, c.y + 1, 0x111111}};
        }
        EXPECT_TRUE(font.drawn == expected) << c.iconCount << " icons, " << c.percent << " %";
        EXPECT_EQ(buffer.textColor(), 0x111111u);
        EXPECT_EQ(buffer.backgroundColor(), 0xEEEEEEu);
    }
}

TEST(BatteryState, StandsMissingIcons)
{
    LVColorDrawBuf buffer(20, 20, 32);
    NotingFont font;
    // Null images must not keep the charge from being written: four copies for the halo and the
    // text make 5.
    drawBatteryState(buffer, {2, 3, 14, 18}, 50, false, ImageSourceRefArray(3), &font);
    EXPECT_EQ(font.drawn.size(), 5u);
}

} // namespace
