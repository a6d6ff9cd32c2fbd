/*
 * Opens one face of a font file, or of bytes in memory, with FreeType, sets it to a pixel size and
 * keeps its modes and its place in a chain of fallback fonts. Both ways of loading take
 * fontInstanceMutex, drop the former face and end in setUpFace(), which reads the heights from the
 * size that chooseSize() settled on. Changes to how glyphs are drawn empty the cached glyphs and
 * widths. A fallback is asked of the manager when first needed and kept until the face is unloaded
 * or another one is attached.
 */
#include "graphics/fonts/freetype_face.h"

#include <ft2build.h>
#include FT_FREETYPE_H

#include <bit>
#include <cstdlib>
#include <span>

#include "core/concurrency.h"
#include "core/files.h"
#include "core/log.h"
#include "graphics/fonts/face_description.h"
#include "graphics/fonts/font_file.h"
#include "graphics/fonts/font_manager.h"

namespace {

// The kerning and the widths of a Type 1 font stand in a file of their own beside it.
void attachMetricsFile(FT_Face face, const String8& fileName)
{
    if (!fileName.endsWithChars(".pfb") && !fileName.endsWithChars(".pfa"))
        return;
    // The first that exists is taken and the other is not tried. For "a/foo.pfb" these are
    // "a/foo.afm" and then "a/foo.pfm".
    for (const char* extension : {".afm", ".pfm"}) {
        const String8 metricsFile = fileName.substr(0, fileName.length() - 4) + extension;
        if (LVIsExistingFileUtf8(metricsFile)) {
            attachFontFile(face, metricsFile.data());
            return;
        }
    }
}

} // namespace

// -- loading ----------------------------------------------------------------------------------------------------------

LVFreeTypeFace::LVFreeTypeFace(FT_LibraryRec_* library, LVFontManager& manager, GlobalGlyphCache& glyphCache)
    : _library(library), _manager(manager), _antialiasMode(manager.antialiasMode()),
      _hintingMode(manager.hintingMode()), _glyphCache(glyphCache)
{
    _layoutMetrics.fill(kUnknownMetric);
}

LVFreeTypeFace::~LVFreeTypeFace()
{
    LVFreeTypeFace::unload();
}

bool LVFreeTypeFace::loadFace(const String8& fileName, const LoadOptions& options)
{
    const EngineMutexLock lock(fontInstanceMutex);
    // The old face goes first, so after a failed load there is none, rather than the former one
    // under a new name.
    unload();
    _fileName = fileName;
    if (fileName.isEmpty() || openFontFile(_library, fileName.data(), options.faceIndex, &_face) != 0)
        return false;
    attachMetricsFile(_face, fileName);
    return setUpFace(options);
}

bool LVFreeTypeFace::loadFaceFromMemory(const FontBytesRef& bytes, const String8& name, const LoadOptions& options)
{
    const EngineMutexLock lock(fontInstanceMutex);
    unload();
    _fileName = name;
    if (!bytes || FT_New_Memory_Face(_library, bytes->data(), FT_Long(bytes->size()), options.faceIndex, &_face) != 0)
        return false;
    // FreeType reads from this buffer for as long as the face is open, so the face must hold on to
    // it.
    _fontBytes = bytes;
    return setUpFace(options);
}

bool LVFreeTypeFace::setUpFace(const LoadOptions& options)
{
    _faceName = typefaceNameFromFace(_face);
    ZRLog::writeDebug("Loaded font %s [%d]: faceName=%s, ", _fileName.data(), options.faceIndex, _faceName.data());
    // Comes before the metrics are read, since they belong to the chosen size.
    if (!chooseSize(options.size)) {
        unload();
        return false;
    }

    const FT_Size_Metrics& metrics = _face->size->metrics;
    _size = options.size;
    _height = roundedPixels(metrics.height);
    // The descender is negative below the baseline: a height of 28 and a descender of -6 put the
    // baseline at 22.
    _baseline = _height + roundedPixels(metrics.descender);
    // Applies to a bitmap strike that is drawn smaller: at 32/128 a height of 150 becomes 37, the
    // fraction being dropped.
    _height = _height * _scaleNum / _scaleDen;
    _baseline = _baseline * _scaleNum / _scaleDen;

    _family = options.family;
    _monochrome = options.monochrome;
    _weight = options.weight >= 1 ? options.weight : weightFromFaceStyle(_face);
    _italic = italicFromFace(_face);
    // Only an upright face is slanted; one that is italic by itself keeps its own value.
    if (!_italic && options.slanted)
        _italic = kSlanted;

    // Symbol fonts may have no Unicode map. A face with neither map is still accepted.
    if (FT_Select_Charmap(_face, FT_ENCODING_UNICODE) != 0)
        FT_Select_Charmap(_face, FT_ENCODING_MS_SYMBOL);
    return true;
}

bool LVFreeTypeFace::chooseSize(int size)
{
    const FT_Error error = FT_Set_Pixel_Sizes(_face, 0, FT_UInt(size));
    // Only this error leads on to the fixed sizes; any other one fails the load.
    if (error != FT_Err_Invalid_Pixel_Size)
        return error == 0;

    ZRLog::writeWarn("fixed size font, can't be scaled by FreeType...");
    const std::span strikes(_face->available_sizes, size_t(_face->num_fixed_sizes));
    if (strikes.empty())
        return false;
    const auto distance = [&](size_t index) { return std::abs(strikes[index].height - size); };
    size_t nearest = 0;
    // Stops at the first strike that is no nearer, which finds the nearest if the heights rise or
    // fall steadily. For 17 among 12, 16 and 24 the distances are 5, 1 and 7, so 16 is taken; of
    // two equally near the earlier stays.
    while (nearest + 1 < strikes.size() && distance(nearest + 1) < distance(nearest))
        ++nearest;
    if (FT_Select_Size(_face, FT_Int(nearest)) != 0)
        return false;

    // Only a colour strike that is too large is scaled, as 128 to 32 by 32/128. Smaller ones and
    // those without colour keep their own size.
    if (FT_HAS_COLOR(_face) && size < strikes[nearest].height) {
        _scaleNum = size;
        _scaleDen = strikes[nearest].height;
    }
    return true;
}

void LVFreeTypeFace::unload()
{
    // The face must be closed before its bytes are let go, as FreeType still uses them until then.
    // _fallbackMask is left alone, so the font keeps its place in the chain over a reload.
    clearCaches();
    if (_face)
        FT_Done_Face(_face);
    _face = nullptr;
    _fontBytes.clear();
    _fallback.clear();
    _fallbackKnown = false;
    _layoutMetrics.fill(kUnknownMetric);
}

void LVFreeTypeFace::clearCaches()
{
    _glyphCache.clear();
    _advances.clear();
    _substituteAdvances.clear();
    _leftBearings.clear();
    _rightBearings.clear();
    _glyphIndexes.clear();
    _kerning.clear();
    _measuredGlyphs = {};
}

// -- modes ------------------------------------------------------------------------------------------------------------

void LVFreeTypeFace::setSyntheticWeight(int weight)
{
    if (!_face)
        return;
    if (weight == _weight) {
        _syntheticWeight = 0;
        _syntheticStrength = 0;
    } else {
        constexpr FT_Long kWeightPerEm = 6400; // that grows the outline by a whole em
        // The em in 1/64 pixel. At 16 pixels it is 1024, so going from 400 to 700 gives 1024 * 300
        // / 6400 = 48, or three quarters of a pixel. A lighter weight than the face's own gives a
        // negative strength.
        const FT_Long em = FT_MulFix(_face->units_per_EM, _face->size->metrics.y_scale);
        _syntheticWeight = weight;
        _syntheticStrength = int(FT_MulDiv(em, weight - _weight, kWeightPerEm));
    }
    _hash = 0;
    clearCaches();
}

void LVFreeTypeFace::applyTypefaceName(const String8& name)
{
    _faceName = name;
    _hash = 0;
}

void LVFreeTypeFace::applyBitmapMode(bool monochrome)
{
    if (monochrome == _monochrome)
        return;
    _monochrome = monochrome;
    _hash = 0;
    clearCaches();
}

void LVFreeTypeFace::applyAntialiasMode(AntialiasMode mode)
{
    _antialiasMode = mode;
    clearCaches();
}

void LVFreeTypeFace::applyHintingMode(HintingMode mode)
{
    if (mode == _hintingMode)
        return;
    _hintingMode = mode;
    _hash = 0;
    clearCaches();
}

void LVFreeTypeFace::applyKerningMode(KerningMode mode)
{
    _kerningMode = mode;
    _hash = 0;
}

bool LVFreeTypeFace::kerningActive() const
{
    // An attached metrics file can supply the pairs that FreeType looks for here.
    return _kerningMode != KerningOff && _face && FT_HAS_KERNING(_face);
}

void LVFreeTypeFace::applyShapingMode(ShapingMode mode)
{
    _shapingMode = mode;
    _hash = 0;
}

void LVFreeTypeFace::applyExtraOption(int features)
{
    _extraOption = features;
    _hash = 0;
    clearCaches();
}

// -- fallback chain ---------------------------------------------------------------------------------------------------

LVFont* LVFreeTypeFace::getFallbackFont(uint32_t passMask)
{
    if (!_face)
        return nullptr;
    const int faceCount = _manager.fallbackFaceCount();
    // Has one bit for each fallback face: three faces give binary 111. The shift is done in 64
    // bits because with 32 faces it would be as wide as the type.
    const uint32_t allFaces = uint32_t((uint64_t(1) << faceCount) - 1);
    if ((allFaces & ~(_fallbackMask | passMask)) == 0)
        return nullptr;

    if (!_fallbackKnown) {
        // A fallback font goes on behind its own place: mask binary 010 is index 1, so 2 is next,
        // and behind the last face it starts again at 0. A font without a mask picks its start by
        // its serifs.
        const int next = _fallbackMask ? std::countr_zero(_fallbackMask) + 1 : firstFallbackIndex();
        _fallback =
            _manager.fallbackFontForStyle(next < faceCount ? next : 0, _size, fontWeight(), _italic != 0, _extraOption);
        // Set even if the manager had none, so that it isn't asked again each time.
        _fallbackKnown = true;
    }
    if (!_fallback || (passMask & _fallback->fallbackPassMask()) == 0)
        return _fallback.get();

    // It was asked before: the one behind it is next, unless the chain has come round.
    if (passMask & _fallbackMask) {
        ZRLog::writeError(
            "getFallbackFont(): invalid fallback pass mask: fallbackPassMask=0x%04X, _fallback_mask=0x%04X",
            unsigned(passMask), unsigned(_fallbackMask));
        return nullptr;
    }
    // Its own bit goes along, so that the next font counts this one as asked.
    return _fallback->getFallbackFont(passMask | _fallbackMask);
}

int LVFreeTypeFace::firstFallbackIndex() const
{
    // Needs an open face, which getFallbackFont() has made sure of. Only a sans-serif face looks
    // for a fallback of its kind; others, and those that find none, begin with the first.
    if (serifsOfFace(_face) != GenericFontFamily::SansSerif)
        return 0;
    for (int index = 0; index < _manager.fallbackFaceCount(); ++index) {
        const FontRef font = _manager.fallbackFontForStyle(index, _size, fontWeight(), _italic != 0, _extraOption);
        if (font && font->faceHandle() && serifsOfFace(font->faceHandle()) == GenericFontFamily::SansSerif)
            return index;
    }
    return 0;
}

void LVFreeTypeFace::attachFallbackFont(const FontRef& font)
{
    _fallback = font;
    // With a null font the choice goes back to the manager at the next request.
    _fallbackKnown = bool(font);
    clearCaches();
}
