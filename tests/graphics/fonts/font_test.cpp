/*
 * Checks what LVFont works out by itself from the few answers a subclass gives: the width of a
 * line, widths and bearings of single characters, and whether two fonts look the same. PlainFont
 * gives those answers from public fields, which the tests change directly, and its metrics are
 * simple enough to work out in the head. The comparison tests also depend on the hash that a font
 * keeps after it was first asked for.
 */
#include "graphics/fonts/font.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>

namespace {

// A font that says what the test wants. Every character is as wide as its code, in pixels.
class PlainFont : public LVFont {
public:
    int fontSize() const override { return size; }
    int fontHeight() const override { return size; }
    int fontBaseline() const override { return baseline; }
    int fontWeight() const override { return weight; }
    int fontItalic() const override { return italic; }
    String8 typefaceName() const override { return name; }
    KerningMode kerningMode() const override { return kerning; }
    int extraOption() const override { return features; }
    Char32 hyphenChar() const override { return hyphen; }

    // Returns how many characters fit and fills the arrays just that far; the ends add up from the
    // start of the text. Three characters 10 wide with a maximum of 25 give 2 and the ends 10 and
    // 20.
    int measureChars(const Char32* text, int length, uint16_t* ends, uint8_t* flags, int maxWidth, Char32,
                     const TextMeasuring&) override
    {
        int position = 0;
        for (int i = 0; i < length; ++i) {
            position += int(text[i]);
            if (position > maxWidth)
                return i;
            ends[i] = uint16_t(position);
            flags[i] = 0;
        }
        return length;
    }
    int drawText(LVDrawBuf&, int, int, const Char32*, int, Char32, const TextDrawing&) override { return 0; }
    bool glyphMetrics(Char32 code, GlyphMetrics& metrics, Char32, uint32_t) override
    {
        metrics.advance = uint16_t(code);
        metrics.originX = -2;
        metrics.rightBearing = 3;
        // Character 0 stands for a missing glyph, so that the tests can see what the base class
        // answers then.
        return code != 0;
    }

    using LVFont::_hash;

    int size = 20;
    int baseline = 15;
    int weight = 400;
    int italic = 0;
    KerningMode kerning = KerningOff;
    int features = 0;
    Char32 hyphen = kSoftHyphen;
    String8 name = "Plain";
};

} // namespace

TEST(Font, MeasuresTheWidthOfOneLine)
{
    PlainFont font;
    const std::u32string thin(3000, U'\1');
    EXPECT_EQ(font.textWidth(thin.data(), 3000), 2048); // no longer text counts
    EXPECT_EQ(font.textWidth(thin.data(), 7), 7);
    EXPECT_EQ(font.textWidth(thin.data(), 0), 0);
    // Each character is 1000 wide, so a third would bring the line to 3000. The limit is at least
    // 2048, as the thin text above filled that much.
    const std::u32string wide(3000, U'\x3E8');
    EXPECT_EQ(font.textWidth(wide.data(), 3000), 2000); // the part that fits
}

TEST(Font, AnswersForFontsThatOnlyKnowTheirGlyphs)
{
    PlainFont font;
    EXPECT_EQ(font.charWidth('a'), 'a');
    EXPECT_EQ(font.charWidth(0), 0);
    EXPECT_EQ(font.hyphenWidth(), int(kSoftHyphen));
    EXPECT_EQ(font.leftBearing('a'), -2);
    EXPECT_EQ(font.leftBearing('a', true), -2);
    EXPECT_EQ(font.rightBearing('a'), 3);
    // With the second argument a bearing counts only where the glyph sticks out of its cell: 3
    // becomes 0, while the -2 above stays.
    EXPECT_EQ(font.rightBearing('a', true), 0);
    EXPECT_EQ(font.leftBearing('a', false, true), 0); // upright
    font.italic = 2;
    EXPECT_EQ(font.leftBearing('a', false, true), -2);

    // The fullwidth comma's code, because in this font a width is a code. A font without a hyphen
    // gets 0.
    EXPECT_EQ(font.alignmentWidth(), 0xFF0C);
    PlainFont withoutHyphens;
    withoutHyphens.hyphen = 0;
    EXPECT_EQ(withoutHyphens.alignmentWidth(), 0);
}

TEST(Font, TellsLooksApart)
{
    // An empty reference has a fixed hash and equals another empty one, so neither function needs
    // a font.
    EXPECT_EQ(hashFontRef({}), 14321u);
    EXPECT_TRUE(fontRefsEqual({}, {}));

    const FontRef font = new PlainFont;
    // The reference below owns the font. The plain pointer is kept to change its fields later.
    auto* samePlain = new PlainFont;
    const FontRef same = samePlain;
    EXPECT_TRUE(fontRefsEqual(font, same));
    EXPECT_FALSE(fontRefsEqual(font, {}));
    EXPECT_EQ(hashFontRef(font), hashFontRef(same));

    // Takes a new font for each change and makes the change before the first hash, since a hash
    // once worked out would hide it.
    const auto expectDifferent = [&](auto change) {
        auto* plain = new PlainFont;
        const FontRef other = plain;
        change(*plain);
        EXPECT_FALSE(fontRefsEqual(font, other));
        EXPECT_NE(hashFontRef(font), hashFontRef(other));
    };
    expectDifferent([](PlainFont& other) { other.size = 21; });
    expectDifferent([](PlainFont& other) { other.weight = 700; });
    expectDifferent([](PlainFont& other) { other.italic = 1; });
    expectDifferent([](PlainFont& other) { other.kerning = KerningOn; });
    expectDifferent([](PlainFont& other) { other.name = "Other"; });

    samePlain->size = 21; // the hash is kept until the font puts it back
    EXPECT_EQ(hashFontRef(font), hashFontRef(same));
    // Zero means that the hash isn't known yet, so the next call works it out from the new size.
    samePlain->_hash = 0;
    EXPECT_NE(hashFontRef(font), hashFontRef(same));
}
