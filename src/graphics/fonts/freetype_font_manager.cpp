/*
 * Finds, makes and keeps the live FreeType fonts. A request goes to the font cache, which answers
 * with a live font that can be shared or with a definition from which createFont loads a new face;
 * slant and weight that the face lacks are made up and recorded for later requests. Fallback faces
 * are an ordered list in which the place of a face is its bit in a mask, and mode changes are
 * passed on to the live fonts. fontManagerMutex has to be recursive, as locked methods call each
 * other.
 */
#include "graphics/fonts/freetype_font_manager.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_LCD_FILTER_H

#include <algorithm>
#include <iterator>

#include "core/concurrency.h"
#include "core/log.h"
#include "graphics/fonts/font_weight.h"
#include "graphics/fonts/freetype_face.h"
#include "graphics/fonts/language_coverage.h"

namespace {

constexpr int kSmallestWithGrays = 20; // pixels, in the antialias mode that leaves small fonts without

// Where the three colours of a pixel lie, in 1/64 pixel from its middle.
struct LcdGeometry {
    AntialiasMode antialiasMode;
    // Red, green and blue in the order FreeType expects; a stripe a third of a pixel away is at 64
    // / 3 = 21.
    FT_Vector colors[3];
};
constexpr LcdGeometry kLcdGeometries[] = {
    {AntialiasLcdRgb, {{-21, 0}, {0, 0}, {21, 0}}},
    {AntialiasLcdBgr, {{21, 0}, {0, 0}, {-21, 0}}},
    {AntialiasLcdPentile, {{-11, 16}, {-11, -16}, {22, 0}}},
    {AntialiasLcdPentileMirrored, {{-22, 0}, {11, 16}, {11, -16}}},
    {AntialiasLcdVerticalRgb, {{-21, 0}, {0, 0}, {21, 0}}},
    {AntialiasLcdVerticalBgr, {{21, 0}, {0, 0}, {-21, 0}}},
    {AntialiasLcdVerticalPentile, {{16, -11}, {-16, -11}, {0, 22}}},
    {AntialiasLcdVerticalPentileMirrored, {{22, 0}, {-11, -16}, {-11, 16}}},
};

void applyLcdGeometry(FT_Library library, AntialiasMode antialiasMode)
{
    FT_Vector colors[3] = {};
    for (const LcdGeometry& geometry : kLcdGeometries) {
        if (geometry.antialiasMode == antialiasMode)
            std::copy(std::begin(geometry.colors), std::end(geometry.colors), colors);
    }
    // A FreeType built with its filtered subpixel rendering has no geometry to set and answers
    // with an error, so this is only logged.
    if (const FT_Error error = FT_Library_SetLcdGeometry(library, colors))
        ZRLog::writeDebug("FT_Library_SetLcdGeometry() failed, error=%d", error);
}

// Few sizes of the fallback faces serve all sizes of text.
int fallbackSizeFor(int size)
{
    // Rounds down, in wider steps for larger text: 19 gives 18, 30 gives 28, 45 gives 40, and up
    // to 16 nothing changes.
    const int step = size > 40 ? 8 : size > 28 ? 4 : size > 16 ? 2 : 1;
    return size - size % step;
}

uint32_t fallbackBit(int index)
{
    // The mask has 32 bits, so index must stay below 32; kMaxFallbackFaces may not be raised past
    // that.
    return uint32_t(1) << index;
}

} // namespace

LVFreeTypeFontManager::LVFreeTypeFontManager()
{
    if (FT_Init_FreeType(&_library) != 0) {
        _library = nullptr;
        ZRLog::writeError("Error while initializing freetype library");
    }
}

LVFreeTypeFontManager::~LVFreeTypeFontManager()
{
    const EngineMutexLock lock(fontManagerMutex);
    // Fonts may outlive the manager in other hands. They give up their faces first, because
    // FT_Done_FreeType frees the faces of the library too and would leave them with dead handles.
    for (const FontCacheItem& item : _cache.instances())
        item.font->unload();
    FT_Done_FreeType(_library);
}

bool LVFreeTypeFontManager::initWithDataDir(const String8& directory)
{
    _fontDirectory = directory;
    return _library != nullptr;
}

// -- fonts to use -----------------------------------------------------------------------------------------------------

FontRef LVFreeTypeFontManager::findOrCreateFont(int size, int weight, bool italic, GenericFontFamily family,
                                                const String8& typefaces, int features, int documentId, bool withBias)
{
    const EngineMutexLock lock(fontManagerMutex);
    FontDefinition request;
    request.size = std::max(size, 1); // -1 would suit every live font
    request.weight = weight;
    request.italic = italic;
    request.features = features;
    request.family = family;
    request.typeface = typefaces;
    request.documentId = documentId;
    const FontCacheItem* item = _cache.find(request, withBias);
    if (!item) {
        ZRLog::writeError("_cache.find() return NULL: size=%d, weight=%d, italic=%d, family=%d, typeface=%s", size,
                          weight, int(italic), int(family), typefaces.data());
        ZRLog::writeError("possible font cache cleared!");
        return {};
    }
    // A face of pictures is registered upright only. Its live font must know the slant all the same, to pass it on to
    // the fallback faces behind it.
    const FontDefinition& found = item->definition;
    // A live font is shared only if features, weight and slant suit. An italic font does for an
    // upright request, but an upright one doesn't for italic: that leads to createFont and a
    // slanted copy.
    if (item->font && found.features == features && weightsLookAlike(found.weight, weight) && (found.italic || !italic))
        return item->font;
    return createFont(found, request);
}

FontRef LVFreeTypeFontManager::createFont(const FontDefinition& definition, const FontDefinition& request)
{
    const LVGuardedRef<LVFreeTypeFace> font(new LVFreeTypeFace(_library, *this, _glyphCache));
    // An upright face is slanted for an italic request; 1 marks a face that is italic already.
    const bool slanted = request.italic && definition.italic != 1;
    const LVFreeTypeFace::LoadOptions options{.faceIndex = definition.faceIndex,
                                              .size = request.size,
                                              .family = definition.family,
                                              .monochrome = bitmapModeForSize(request.size),
                                              .slanted = slanted,
                                              .weight = definition.weight};
    const bool loaded = definition.fontData
                            ? font->loadFaceFromMemory(definition.fontData, definition.fileName, options)
                            : font->loadFace(resolveFontPath(definition.fileName), options);
    if (!loaded)
        return {};

    // made describes the font as it is now, not as the file has it: with kSlanted and the
    // requested weight written here, findOrCreateFont can share it with the next such request
    // instead of making another.
    FontDefinition made = definition;
    made.size = request.size;
    made.features = request.features;
    if (slanted)
        made.italic = kSlanted;
    if (!weightsLookAlike(request.weight, definition.weight)) {
        font->setSyntheticWeight(request.weight);
        made.weight = request.weight;
        made.realWeight = false;
    }
    font->applyExtraOption(request.features);
    font->applyKerningMode(_kerningMode);
    font->applyShapingMode(_shapingMode);
    font->applyTypefaceName(definition.typeface);
    if (definition.documentId == -1)
        font->applyFallbackPassMask(fallbackMaskOf(definition.typeface));
    // Nothing may read definition after this: it can refer to an item of the cache that is being
    // changed.
    _cache.update(made, font.get());
    return font.get();
}

void LVFreeTypeFontManager::collectGarbage()
{
    const EngineMutexLock lock(fontManagerMutex);
    _cache.gc();
}

void LVFreeTypeFontManager::flushGlyphCache()
{
    const EngineMutexLock lock(fontManagerMutex);
    _glyphCache.clear();
}

// -- what there is ----------------------------------------------------------------------------------------------------

int LVFreeTypeFontManager::registeredFontCount() const
{
    return int(_cache.registeredFaces().size());
}

void LVFreeTypeFontManager::typefaceNameList(String32List& names) const
{
    const EngineMutexLock lock(fontManagerMutex);
    _cache.typefaceNames(names);
}

void LVFreeTypeFontManager::fontFileList(String32List& files) const
{
    const EngineMutexLock lock(fontManagerMutex);
    _cache.fontFileNames(files);
}

std::vector<int> LVFreeTypeFontManager::availableWeights(const String8& typeface) const
{
    const EngineMutexLock lock(fontManagerMutex);
    return _cache.availableWeights(typeface);
}

uint32_t LVFreeTypeFontManager::fontListHash(int /*documentId*/) const
{
    const EngineMutexLock lock(fontManagerMutex);
    return _fallbackFaces.hashCode();
}

LanguageSupport LVFreeTypeFontManager::checkFontLangCompat(const String8& typeface, const String8& languageTag)
{
    const LanguageTag tag(languageTag);
    if (!tag.valid) {
        ZRLog::writeWarn("checkFontLangCompat(): invalid langTag: %s", languageTag.data());
        return LANGUAGE_TAG_INVALID;
    }
    // Answers are kept by typeface, since the languages a face covers don't depend on the size;
    // hence any size, here 10, will do below. LANGUAGE_SUPPORT_UNKNOWN isn't kept, so a later call
    // tries again.
    LVRef<FontLanguageSupport> support = _languageSupport.get(typeface);
    if (!support) {
        const FontRef font =
            findOrCreateFont(10, kRegularWeight, false, GenericFontFamily::Any, typeface, 0, -1, false);
        if (!font || font->hasNoFace())
            return LANGUAGE_SUPPORT_UNKNOWN;
        support = LVRef(new FontLanguageSupport(getSupportedLangs(font->faceHandle())));
        _languageSupport.set(typeface, support);
    }
    return support->supportOf(tag);
}

// -- fallback faces ---------------------------------------------------------------------------------------------------

bool LVFreeTypeFontManager::setFallbackFaceList(const String8& text)
{
    String8List names;
    names.splitByString(text, ";");
    // false comes back both for an unchanged list, which keeps the caches, and for one in which no
    // name was found.
    if (names.equals(_fallbackFaces))
        return false;

    const EngineMutexLock lock(fontManagerMutex);
    _fallbackFaces.clear();
    for (String8 name : names) {
        name.trim();
        ZRLog::writeTrace("Looking for fallback font %s", name.data());
        // A size of -1 suits any live font, so only the name counts. Unknown names are skipped,
        // and so are repeated ones, for which fallbackMaskOf is no longer 0.
        if (!_cache.findByTypefaceAndSize(name, -1) || fallbackMaskOf(name))
            continue;
        if (_fallbackFaces.count() == kMaxFallbackFaces) {
            ZRLog::writeWarn("Too many fallback fonts specified, skipping.");
            break;
        }
        _fallbackFaces.add(name);
    }
    // Bits follow the places in the new list, so live fonts get theirs again; a face that dropped
    // out gets 0.
    for (const FontCacheItem& item : _cache.instances()) {
        if (item.definition.documentId == -1)
            item.font->applyFallbackPassMask(fallbackMaskOf(item.definition.typeface));
    }
    // Masks and fallbacks are renewed before the garbage is collected, and kept glyphs go last, as
    // they may come from faces of the old list.
    _cache.resetFallbacks();
    collectGarbage();
    flushGlyphCache();
    return !_fallbackFaces.isEmpty();
}

uint32_t LVFreeTypeFontManager::fallbackMaskOf(const String8& typeface) const
{
    const String8* face = std::find(_fallbackFaces.begin(), _fallbackFaces.end(), typeface);
    // The third face of the list gives 1 << 2 = 4; a typeface outside the list gives 0.
    return face == _fallbackFaces.end() ? 0 : fallbackBit(int(face - _fallbackFaces.begin()));
}

String8 LVFreeTypeFontManager::fallbackFaceListText() const
{
    String8 text;
    for (const String8& face : _fallbackFaces) {
        if (!text.isEmpty())
            text += "; ";
        text += face;
    }
    return text;
}

String8 LVFreeTypeFontManager::fallbackFaceAt(int index) const
{
    return index >= 0 && index < _fallbackFaces.count() ? _fallbackFaces[index] : String8();
}

FontRef LVFreeTypeFontManager::fallbackFontForSize(int index, int size)
{
    const EngineMutexLock lock(fontManagerMutex);
    if (index < 0 || index >= _fallbackFaces.count())
        return {};
    // A live font of this face and size will do; the style isn't compared. If there is none yet, a
    // regular upright one is asked for.
    const FontCacheItem* item = _cache.findByTypefaceAndSize(_fallbackFaces[index], fallbackSizeFor(size));
    if (item && item->font)
        return item->font;
    return fallbackFontForStyle(index, size, kRegularWeight, false);
}

FontRef LVFreeTypeFontManager::fallbackFontForStyle(int index, int size, int weight, bool italic, int features)
{
    const EngineMutexLock lock(fontManagerMutex);
    if (index < 0 || index >= _fallbackFaces.count())
        return {};
    const FontRef font = findOrCreateFont(fallbackSizeFor(size), weight, italic, GenericFontFamily::SansSerif,
                                          _fallbackFaces[index], features, -1, false);
    // The bit comes from the index, so it fits the place in the list even if the cache answered
    // with a face of another name.
    if (font)
        font->applyFallbackPassMask(fallbackBit(index));
    return font;
}

// -- modes ------------------------------------------------------------------------------------------------------------

bool LVFreeTypeFontManager::bitmapModeForSize(int size) const
{
    return _antialiasMode == AntialiasNone || (_antialiasMode == AntialiasLargeOnly && size < kSmallestWithGrays);
}

void LVFreeTypeFontManager::changeAntialiasMode(AntialiasMode mode)
{
    applyLcdGeometry(_library, mode);
    LVFontManager::changeAntialiasMode(mode);
    forEachFont(&LVFont::applyAntialiasMode, mode);
    // The bitmap mode depends on each font's size, so forEachFont can't pass it on.
    // bitmapModeForSize reads _antialiasMode, so the base class must have taken the new mode
    // before.
    for (const FontCacheItem& item : _cache.instances())
        item.font->applyBitmapMode(bitmapModeForSize(item.font->fontSize()));
}

void LVFreeTypeFontManager::changeKerningMode(KerningMode mode)
{
    ZRLog::writeDebug("Kerning mode is changed: %d", mode);
    LVFontManager::changeKerningMode(mode);
    forEachFont(&LVFont::applyKerningMode, mode);
}

void LVFreeTypeFontManager::changeShapingMode(ShapingMode mode)
{
    ZRLog::writeDebug("Shaping mode is changed: %d", mode);
    LVFontManager::changeShapingMode(mode);
    forEachFont(&LVFont::applyShapingMode, mode);
}

void LVFreeTypeFontManager::changeHintingMode(HintingMode mode)
{
    ZRLog::writeDebug("Hinting mode is changed: %d", mode);
    LVFontManager::changeHintingMode(mode);
    forEachFont(&LVFont::applyHintingMode, mode);
}

template <class Mode>
void LVFreeTypeFontManager::forEachFont(void (LVFont::*apply)(Mode), Mode mode)
{
    const EngineMutexLock lock(fontManagerMutex);
    // The pointer to member calls the override of the font's own class where the method is
    // virtual, so one loop serves each kind of mode. Every instance in the cache must have a font.
    for (const FontCacheItem& item : _cache.instances())
        (item.font.get()->*apply)(mode);
}
