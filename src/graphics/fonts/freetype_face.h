// LVFreeTypeFace: a face of a font file at one pixel size. Every font of the reader is one.
// It renders each glyph once and keeps all widths in plain arrays, makes bold and slanted styles from a regular face,
// and hands characters that the face lacks to the next font of the fallback chain. FreeType's types appear by their
// struct names, so that this header needs none of FreeType's.
#pragma once

#include <array>

#include "graphics/fonts/font.h"
#include "graphics/fonts/font_definition.h"
#include "graphics/fonts/glyph_cache.h"
#include "graphics/fonts/math_metrics.h"
#include "graphics/fonts/width_pages.h"

class LVFontManager;
struct FT_Glyph_Metrics_;
struct FT_LibraryRec_;

// The whole pixel nearest to a measure of FreeType, which counts 1/64 pixels.
constexpr int roundedPixels(long value64)
{
    return int((value64 + 32) >> 6);
}

class LVFreeTypeFace : public LVFont {
public:
    // -- freetype_face.cpp: loading, modes, fallback chain ------------------------------------------------------------

    struct LoadOptions {
        int faceIndex = 0;
        int size = 0; // in pixels
        GenericFontFamily family = GenericFontFamily::SansSerif;
        bool monochrome = false;
        bool slanted = false; // slant the face when it is upright
        int weight = 0;       // below 1: what the face says
    };

    // The manager gives the hinting and antialias modes and the fallback fonts. Library, manager and glyph cache are
    // not touched after unload().
    LVFreeTypeFace(FT_LibraryRec_* library, LVFontManager& manager, GlobalGlyphCache& glyphCache);
    ~LVFreeTypeFace() override;

    // Once, right after construction. False leaves a font without a face, of no use.
    [[nodiscard]] bool loadFace(const String8& fileName, const LoadOptions& options);
    [[nodiscard]] bool loadFaceFromMemory(const FontBytesRef& bytes, const String8& name, const LoadOptions& options);
    // Makes the glyphs heavier or lighter than the face's own weight.
    void setSyntheticWeight(int weight);

    int fontSize() const override { return _size; }
    int fontHeight() const override { return _height; }
    int fontBaseline() const override { return _baseline; }
    int fontWeight() const override { return _syntheticWeight > 0 ? _syntheticWeight : _weight; }
    int fontItalic() const override { return _italic; }
    GenericFontFamily fontFamily() const override { return _family; }
    String8 typefaceName() const override { return _faceName; }
    void applyTypefaceName(const String8& name) override;

    bool bitmapMode() const override { return _monochrome; }
    void applyBitmapMode(bool monochrome) override;
    AntialiasMode antialiasMode() const override { return _antialiasMode; }
    void applyAntialiasMode(AntialiasMode mode) override;
    KerningMode kerningMode() const override { return _kerningMode; }
    void applyKerningMode(KerningMode mode) override;
    bool kerningActive() const override;
    ShapingMode shapingMode() const override { return _shapingMode; }
    void applyShapingMode(ShapingMode mode) override;
    HintingMode hintingMode() const override { return _hintingMode; }
    void applyHintingMode(HintingMode mode) override;
    int extraOption() const override { return _extraOption; }
    void applyExtraOption(int features) override;

    LVFont* getFallbackFont(uint32_t passMask) override;
    uint32_t fallbackPassMask() const override { return _fallbackMask; }
    void applyFallbackPassMask(uint32_t mask) override { _fallbackMask = mask; }
    void attachFallbackFont(const FontRef& font) override;
    LVFont* attachedFallbackFont() const override { return _fallback.get(); }

    void clearCaches() override;
    void unload() override;
    bool hasNoFace() const override { return !_face; }
    FT_FaceRec_* faceHandle() const override { return _face; }

    // -- freetype_face_glyphs.cpp: finding and rendering glyphs -------------------------------------------------------

    bool glyphMetrics(Char32 code, GlyphMetrics& metrics, Char32 defaultChar, uint32_t fallbackPassMask) override;
    bool lookupGlyph(int kind, Char32 code, int& value, Char32 defaultChar, uint32_t fallbackPassMask) override;
    const GlyphBitmap* renderGlyph(Char32 code, Char32 defaultChar, uint32_t fallbackPassMask) override;

    // -- freetype_face_metrics.cpp ------------------------------------------------------------------------------------

    int fontMetricByIndex(int index, bool wholePixels) override;

    // -- freetype_face_text.cpp: measuring and drawing text -----------------------------------------------------------

    int measureChars(const Char32* text, int length, uint16_t* ends, uint8_t* flags, int maxWidth, Char32 defaultChar,
                     const TextMeasuring& options) override;
    int drawText(LVDrawBuf& buffer, int x, int y, const Char32* text, int length, Char32 defaultChar,
                 const TextDrawing& options) override;
    int charWidth(Char32 code, Char32 defaultChar) override;
    int leftBearing(Char32 code, bool negativeOnly, bool italicOnly) override;
    int rightBearing(Char32 code, bool negativeOnly, bool italicOnly) override;
    int hyphenWidth() override;

private:
    static constexpr uint32_t kSmallCapital = 1u << 31; // beside a glyph index
    static constexpr int kSmallCapitalPercent = 80;     // of the size

    // -- freetype_face.cpp --------------------------------------------------------------------------------------------

    // All of loading that follows the opening of _face; on failure the face is closed.
    bool setUpFace(const LoadOptions& options);
    // The pixel size, or the nearest one that a face of fixed sizes has; sets _scaleNum and _scaleDen.
    bool chooseSize(int size);

    // Of the fallback list, for a font that isn't in it: a face without serifs comes to the first without them.
    int firstFallbackIndex() const;

    // -- freetype_face_glyphs.cpp -------------------------------------------------------------------------------------

    // The face's glyph for a character; 0: it has none. A small capital is the capital's glyph with kSmallCapital.
    uint32_t ownGlyphIndex(Char32 code)
    {
        const uint16_t known = _glyphIndexes.find(code);
        return known != WidthPages::kUnknown ? known : lookUpGlyphIndex(code);
    }
    uint32_t lookUpGlyphIndex(Char32 code); // asks FreeType and keeps its answer
    uint32_t glyphIndexInFile(Char32 code) const;
    bool isDrawnHere(Char32 code) const;
    bool isIntact(uint32_t glyphIndex, Char32 code);
    bool drawsSmallCapitals() const;
    Char32 smallCapitalFor(Char32 code) const; // 0 when the character is drawn as it is

    // What shows a character. When no font has it, and a default character is given, that is a character that looks
    // alike, or else the default character.
    struct GlyphChoice {
        uint32_t glyph = 0;         // of this face; 0: nothing to draw
        Char32 code = 0;            // the character shown
        LVFont* fallback = nullptr; // to be asked for it instead, unless null
    };
    GlyphChoice chooseGlyph(Char32 code, Char32 defaultChar, uint32_t passMask);

    enum class GlyphForm {
        Outline,      // for its metrics
        Bitmap,       // rendered in the font's modes
        FittedBitmap, // rendered without colours and sub-pixels
        FittedOutline // what that is rendered from
    };
    // Loads a glyph into the face's slot, hinted, emboldened and slanted as this font wants it; false when it can't be.
    bool loadGlyph(uint32_t glyphIndex, GlyphForm form);
    // False for a glyph that would take hours.
    bool isLoadable(uint32_t glyphIndex) const;
    void synthesizeStyle(); // of the outline in the slot
    struct MeasuredGlyph {
        uint32_t index = 0; // 0: nothing measured
        GlyphMetrics metrics;
        bool isEmpty = false; // an outline without points
    };
    const MeasuredGlyph* measureGlyph(uint32_t glyphIndex); // null when it can't be loaded
    GlyphPixels loadedBitmap() const;                       // in the slot: good until the next glyph is loaded
    GlyphPixels loadedBitmapSize() const;                   // of an outline in the slot, as if it were rendered
    GlyphBitmap* copyLoadedBitmap(Char32 code) const;       // null when it is too large or memory is refused

    // -- freetype_face_metrics.cpp ------------------------------------------------------------------------------------

    int layoutMetric(MathMetric metric); // in 1/64 pixel, computed once
    int computeLayoutMetric(MathMetric metric);
    // As the face itself has it, not in the modes and the style of this font; null when it has no such glyph.
    const FT_Glyph_Metrics_* plainGlyphMetrics(Char32 code);

    // -- freetype_face_text.cpp ---------------------------------------------------------------------------------------

    // The advance from _advances; asks glyphMetrics once and keeps its answer. False when there is no glyph.
    bool advanceOf(Char32 code, Char32 defaultChar, uint32_t fallbackPassMask, int& advance);
    bool lookUpAdvance(Char32 code, Char32 defaultChar, uint32_t fallbackPassMask, int& advance);
    uint16_t computeAdvance(Char32 code, Char32 defaultChar, uint32_t fallbackPassMask);
    // In whole pixels, from _kerning after the first time; 0 when either glyph is 0.
    int kerningBetween(uint32_t leftGlyph, uint32_t rightGlyph);
    int lookUpKerning(uint32_t leftGlyph, uint32_t rightGlyph);
    // What is added to each advance: letter spacing, and the weight put on the glyph.
    int extraAdvance(int letterSpacing) const;
    // The glyphs of drawText, side by side or each stretched into its part of the box. Both return the pen's new x.
    int drawPlainText(LVDrawBuf& buffer, int x, int y, const Char32* text, int length, Char32 defaultChar,
                      const TextDrawing& options);
    int drawFittedText(LVDrawBuf& buffer, int x, int y, const Char32* text, int length, Char32 defaultChar,
                       const TextDrawing& options);
    void drawGlyphFitted(LVDrawBuf& buffer, uint32_t glyphIndex, int x, int y, int width, int height,
                         const Color32* color);

    // -- the face -----------------------------------------------------------------------------------------------------

    FT_LibraryRec_* _library;
    LVFontManager& _manager;
    FT_FaceRec_* _face = nullptr; // null before loading and after unload(); tested first by all that use it
    FontBytesRef _fontBytes;      // what a face from memory reads from: released after the face is closed
    String8 _fileName;
    String8 _faceName;
    GenericFontFamily _family = GenericFontFamily::SansSerif;
    int _size = 0;
    int _height = 0;
    int _baseline = 0;
    int _weight = kRegularWeight;
    int _italic = 0;   // 1 an italic face, kSlanted an upright one that is slanted
    int _scaleNum = 1; // glyphs of a colour strike larger than the size are drawn at _scaleNum / _scaleDen
    int _scaleDen = 1;

    // -- how it is drawn ----------------------------------------------------------------------------------------------

    bool _monochrome = false;
    AntialiasMode _antialiasMode;
    HintingMode _hintingMode;
    KerningMode _kerningMode = KerningOff;
    ShapingMode _shapingMode = ShapingSimple; // only tells fonts apart
    int _extraOption = 0;                     // of it, small capitals are drawn
    int _syntheticWeight = 0;                 // 0: the face's own
    int _syntheticStrength = 0;               // by how much outlines grow, in 1/64 pixel; below 0 they shrink

    // -- the fallback chain -------------------------------------------------------------------------------------------

    FontRef _fallback;
    bool _fallbackKnown = false; // the manager was asked; _fallback may be empty all the same
    uint32_t _fallbackMask = 0;

    // -- caches, emptied by clearCaches() -----------------------------------------------------------------------------

    FaceGlyphCache _glyphCache;
    WidthPages _advances;
    WidthPages _substituteAdvances; // of what no font has, while the default character is _substitutedBy
    Char32 _substitutedBy = 0;
    WidthPages _leftBearings;
    WidthPages _rightBearings;
    WidthPages _glyphIndexes; // 0: the face has no glyph
    KerningTable _kerning;
    // Each at its index modulo their number: formulas measure and stretch the same few over and over.
    std::array<MeasuredGlyph, 64> _measuredGlyphs = {};

    // -- kept by clearCaches() ----------------------------------------------------------------------------------------

    static constexpr int kUnknownMetric = 0x7FFF;

    std::array<int, MathMetricCount> _layoutMetrics;
};
