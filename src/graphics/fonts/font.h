// LVFont: a typeface at one pixel size, which measures text and draws it into a draw buffer.
// Fonts come from the font manager and are shared in FontRef handles, which may be empty: then no font could be made.
// An implementation supplies measuring, drawing and the few values without a default; the rest answers neutrally.
#pragma once

#include <cstdint>

#include "core/basic_types.h"
#include "core/ref.h"
#include "core/text/char_classes.h"
#include "core/text/string_classes.h"
#include "graphics/fonts/char_flags.h"
#include "graphics/fonts/font_family.h"
#include "graphics/fonts/font_modes.h"
#include "graphics/fonts/font_weight.h"

class GlyphBitmap;
class LVDrawBuf;
class LVFont;
class TextLanguageConfig;
struct FT_FaceRec_;

using FontRef = LVGuardedRef<LVFont>;

// One glyph in whole pixels, seen from the pen on the baseline.
struct GlyphMetrics {
    uint16_t width = 0; // of its box
    uint16_t height = 0;
    int16_t originX = 0; // the left side bearing
    int16_t originY = 0; // the box's top above the baseline
    uint16_t advance = 0;
    int16_t rightBearing = 0;
};

struct TextMeasuring {
    TextLanguageConfig* language = nullptr; // null: the main language
    int letterSpacing = 0;
    bool hyphenate = false;        // mark where the last word that fits may be hyphenated
    uint32_t fallbackPassMask = 0; // for calls between fonts
};

// Flags of TextDrawing. The low four bits are free for marks of the text's place in its paragraph; no font uses them.
constexpr uint32_t kTextFitted = 0x0100; // each character is stretched into its part of the fitted box
constexpr uint32_t kTextUnderline = 0x1000;
constexpr uint32_t kTextOverline = 0x2000;
constexpr uint32_t kTextLineThrough = 0x4000;

struct TextDrawing {
    const Color32* glyphColor = nullptr; // null: the buffer's text colour
    bool addHyphen = false;
    TextLanguageConfig* language = nullptr;
    uint32_t flags = 0;
    int letterSpacing = 0;
    int decorationWidth = -1; // of the lines; below 0 they are as long as the text
    int decorationBack = 0;   // how far to the left of the text they begin
    int fittedWidth = 0;
    int fittedHeight = 0;
    uint32_t fallbackPassMask = 0; // for calls between fonts
};

class LVFont : public LVRefCounter {
public:
    // -- what it is ---------------------------------------------------------------------------------------------------

    virtual int fontSize() const = 0;
    virtual int fontHeight() const = 0;   // of a line
    virtual int fontBaseline() const = 0; // below the top of the line
    virtual int fontWeight() const { return kRegularWeight; }
    virtual int fontItalic() const { return 0; } // 1 an italic face, 2 an upright one that is slanted
    virtual GenericFontFamily fontFamily() const { return GenericFontFamily::SansSerif; }
    virtual String8 typefaceName() const { return {}; }
    virtual void applyTypefaceName(const String8& /*name*/) {}

    // -- text ---------------------------------------------------------------------------------------------------------
    // A character that no font of the chain can draw is shown as defaultChar; without one it takes no room.

    // Writes for each character the position of its right edge, counted from the start of the text, and its CharFlags.
    // Returns how many characters fit into maxWidth. Those behind the first that doesn't are not measured: their flags
    // are written, and its end, above maxWidth, for all of them.
    virtual int measureChars(const Char32* text, int length, uint16_t* ends, uint8_t* flags, int maxWidth,
                             Char32 defaultChar, const TextMeasuring& options = {}) = 0;

    // The width of a text on one line, of which 2048 characters and 2048 pixels count.
    int textWidth(const Char32* text, int length, TextLanguageConfig* language = nullptr);
    int textWidth(const String32& text) { return textWidth(text.data(), text.length()); }

    // x, y is the top left corner of the line. Returns the distance that the pen moved.
    virtual int drawText(LVDrawBuf& buffer, int x, int y, const Char32* text, int length, Char32 defaultChar,
                         const TextDrawing& options = {}) = 0;

    // -- single characters --------------------------------------------------------------------------------------------

    virtual bool glyphMetrics(Char32 code, GlyphMetrics& metrics, Char32 defaultChar = 0,
                              uint32_t fallbackPassMask = 0) = 0; // false when there is nothing to draw
    virtual int charWidth(Char32 code, Char32 defaultChar = 0);
    // The room left and right of the glyph's ink, below 0 where it reaches out.
    virtual int leftBearing(Char32 code, bool negativeOnly = false, bool italicOnly = false);
    virtual int rightBearing(Char32 code, bool negativeOnly = false, bool italicOnly = false);
    // Null when there is nothing to draw. Good until the next glyph is asked for.
    virtual const GlyphBitmap* renderGlyph(Char32, Char32 /*defaultChar*/ = 0, uint32_t /*fallbackPassMask*/ = 0)
    {
        return nullptr;
    }

    virtual Char32 hyphenChar() const { return kSoftHyphen; }
    virtual int hyphenWidth() { return charWidth(hyphenChar()); }
    int alignmentWidth(); // the widest of the punctuation marks that may hang into the margin

    // -- mathematics --------------------------------------------------------------------------------------------------

    // The layout constants of mathematics by their number (math_metrics.h), in 1/64 pixel or whole pixels.
    virtual int fontMetricByIndex(int /*index*/, bool /*wholePixels*/) { return 0; }
    // Kind 0: whether there is a glyph; kind 1: its italic correction. False when the font can't tell.
    virtual bool lookupGlyph(int /*kind*/, Char32 /*code*/, int& /*value*/, Char32 /*defaultChar*/ = 0,
                             uint32_t /*fallbackPassMask*/ = 0)
    {
        return false;
    }
    virtual bool hasOpenTypeMath() const { return false; }

    // -- modes, pushed by the font manager ----------------------------------------------------------------------------

    virtual bool bitmapMode() const { return false; } // glyphs without grays
    virtual void applyBitmapMode(bool /*monochrome*/) {}
    virtual AntialiasMode antialiasMode() const { return AntialiasGray; }
    virtual void applyAntialiasMode(AntialiasMode /*mode*/) {}
    virtual KerningMode kerningMode() const { return KerningOff; }
    virtual void applyKerningMode(KerningMode /*mode*/) {}
    virtual bool kerningActive() const { return false; } // the mode is on and the face has kerning
    virtual ShapingMode shapingMode() const { return ShapingSimple; }
    virtual void applyShapingMode(ShapingMode /*mode*/) {}
    virtual HintingMode hintingMode() const { return HintingAutomatic; }
    virtual void applyHintingMode(HintingMode /*mode*/) {}
    virtual int extraOption() const { return 0; } // the features of the style that asked for the font
    virtual void applyExtraOption(int /*features*/) {}

    // -- fallback chain -----------------------------------------------------------------------------------------------
    // Each font of the fallback list has a bit, its place in the list; other fonts have none. A pass mask collects the
    // bits of the fonts that were asked for a character.

    // The next font to ask; null when all were. Good while this font keeps it.
    virtual LVFont* getFallbackFont(uint32_t /*passMask*/) { return nullptr; }
    virtual uint32_t fallbackPassMask() const { return 0; }
    virtual void applyFallbackPassMask(uint32_t /*mask*/) {}
    // An empty handle: the font manager is asked again when a fallback is needed.
    virtual void attachFallbackFont(const FontRef& /*font*/) {}
    virtual LVFont* attachedFallbackFont() const { return nullptr; } // as it is, without asking for one

    // -- resources ----------------------------------------------------------------------------------------------------

    virtual void clearCaches() {}
    virtual void unload() {} // gives the face back for good; the font answers 0 from then on
    virtual bool hasNoFace() const { return false; }
    virtual FT_FaceRec_* faceHandle() const { return nullptr; }

protected:
    // Of all that hashFontRef looks at; 0 until it was asked. Whoever changes one of these puts it back to 0.
    uint32_t _hash = 0;

private:
    friend uint32_t hashFontRef(const FontRef& font);

    int _alignmentWidth = -1; // until it was asked
};

// Whether two handles stand for the same look: the same font, or fonts of equal size, weight, typeface and modes.
bool fontRefsEqual(const FontRef& a, const FontRef& b);
uint32_t hashFontRef(const FontRef& font);
