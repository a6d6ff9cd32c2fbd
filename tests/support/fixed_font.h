// A font whose every measure can be told by heart, and a font manager that gives it: for exact tests of layout.
// Of size s: every character is s / 2 wide (soft hyphens and combining accents 0), a line s high, the baseline at
// s * 4 / 5. So size 20 has characters of 10 x 20 with the baseline at 16. Bold and italic measure the same.
#pragma once

#include <map>
#include <string>
#include <tuple>
#include <vector>

#include "graphics/fonts/font_manager.h"

// One call of drawText.
struct DrawnText {
    std::string text; // UTF-8, with "-" for an added hyphen
    int x = 0;
    int y = 0;
    Color32 color = 0;
    TextDrawing options;
};

class FixedFont : public LVFont {
public:
    explicit FixedFont(int size = 20, int weight = 400, bool italic = false,
                       GenericFontFamily family = GenericFontFamily::SansSerif)
        : _size(size), _weight(weight), _italic(italic), _family(family)
    {
    }

    int fontSize() const override { return _size; }
    int fontHeight() const override { return _size; }
    int fontBaseline() const override { return _size * 4 / 5; }
    int fontWeight() const override { return _weight; }
    int fontItalic() const override { return _italic; }
    GenericFontFamily fontFamily() const override { return _family; }
    String8 typefaceName() const override { return String8("Fixed"); }

    int measureChars(const Char32* text, int length, uint16_t* ends, uint8_t* flags, int maxWidth, Char32 defaultChar,
                     const TextMeasuring& options = {}) override;
    // Every character but a space is a filled box, as wide as its advance, from the line's top to the baseline.
    int drawText(LVDrawBuf& buffer, int x, int y, const Char32* text, int length, Char32 defaultChar,
                 const TextDrawing& options = {}) override;
    bool glyphMetrics(Char32 code, GlyphMetrics& metrics, Char32 defaultChar = 0,
                      uint32_t fallbackPassMask = 0) override;

    // What all fixed fonts drew since the last call.
    static std::vector<DrawnText> takeDrawnTexts();

    int overhang = 0; // how far the ink of every glyph is said to reach out on both sides

private:
    int advanceOf(Char32 code) const;

    int _size;
    int _weight;
    bool _italic;
    GenericFontFamily _family;
};

// Is the global font manager while it lives.
class FixedFontManager : public LVFontManager {
public:
    FixedFontManager();
    ~FixedFontManager() override;

    FontRef findOrCreateFont(int size, int weight, bool italic, GenericFontFamily family, const String8& typefaces,
                             int features = 0, int documentId = -1, bool withBias = false) override;
    void collectGarbage() override {}
    int registeredFontCount() const override { return 1; }

    FontRef font(int size = 20) { return findOrCreateFont(size, 400, false, GenericFontFamily::SansSerif, {}); }

private:
    std::map<std::tuple<int, int, bool, GenericFontFamily>, FontRef> _fonts;
    LVFontManager* _replaced;
};
