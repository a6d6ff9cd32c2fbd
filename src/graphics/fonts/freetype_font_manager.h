// The one font manager there is, over the FreeType library.
#pragma once

#include "core/bucket_map.h"
#include "core/text/string_list.h"
#include "graphics/fonts/font_cache.h"
#include "graphics/fonts/font_manager.h"
#include "graphics/fonts/font_metadata_cache.h"
#include "graphics/fonts/glyph_cache.h"

class FontLanguageSupport;
struct FT_LibraryRec_;

class LVFreeTypeFontManager : public LVFontManager {
public:
    // -- freetype_font_manager.cpp: fonts to use, fallback faces, modes -----------------------------------------------

    LVFreeTypeFontManager();
    ~LVFreeTypeFontManager() override; // unloads every live font before the library and the glyph cache go

    bool initWithDataDir(const String8& directory) override;

    FontRef findOrCreateFont(int size, int weight, bool italic, GenericFontFamily family, const String8& typefaces,
                             int features, int documentId, bool withBias) override;
    void collectGarbage() override;
    void flushGlyphCache() override;

    int registeredFontCount() const override;
    void typefaceNameList(String32List& names) const override;
    void fontFileList(String32List& files) const override;
    std::vector<int> availableWeights(const String8& typeface) const override;
    uint32_t fontListHash(int documentId) const override;
    LanguageSupport checkFontLangCompat(const String8& typeface, const String8& languageTag) override;

    bool setFallbackFaceList(const String8& names) override;
    String8 fallbackFaceListText() const override;
    int fallbackFaceCount() const override { return _fallbackFaces.count(); }
    String8 fallbackFaceAt(int index) const override;
    FontRef fallbackFontForSize(int index, int size) override;
    FontRef fallbackFontForStyle(int index, int size, int weight, bool italic, int features = 0) override;

    void changeAntialiasMode(AntialiasMode mode) override;
    void changeKerningMode(KerningMode mode) override;
    void changeShapingMode(ShapingMode mode) override;
    void changeHintingMode(HintingMode mode) override;

    // -- font_registration.cpp ----------------------------------------------------------------------------------------

    bool addFontFileCached(const String8& fileName) override;
    bool RegisterExternalFont(int documentId, const String32& path, const String8& face, bool bold,
                              bool italic) override;
    bool RegisterDocumentFont(int documentId, LVContainer* container, const String32& path, const String8& face,
                              bool bold, bool italic) override;
    bool registerAlias(const String8& alias, const String8& face, int documentId, bool bold, bool italic) override;
    void dropDocumentFonts(int documentId) override;
    bool setTypefaceBias(const String8& typeface, int bias, bool clearOthers) override;
    void setMetadataCacheDir(const String8& filePath) override;
    bool syncMetadataCache() override;
    int metadataCacheHits() const override { return _metadataCache.hits(); }

private:
    // -- freetype_font_manager.cpp ------------------------------------------------------------------------------------

    // Opens the definition's face as a font of the requested size, weight and slant, and records it; empty on failure.
    FontRef createFont(const FontDefinition& definition, const FontDefinition& request);
    bool bitmapModeForSize(int size) const; // whether the antialias mode leaves fonts of this size without grays
    uint32_t fallbackMaskOf(const String8& typeface) const; // the bit of its place in the fallback list, or 0
    template <class Mode>
    void forEachFont(void (LVFont::*apply)(Mode), Mode mode);

    // -- font_registration.cpp ----------------------------------------------------------------------------------------

    // Where a registered file is opened: relative names lie in the font directory.
    String8 resolveFontPath(const String8& fileName) const;

    static constexpr int kMaxFallbackFaces = 32; // a bit each
    static constexpr uint32_t kGlyphCacheBytes = 0x80000;

    FT_LibraryRec_* _library = nullptr; // null when FreeType could not be started: no face can be opened then
    String8 _fontDirectory;
    String8List _fallbackFaces;
    GlobalGlyphCache _glyphCache{kGlyphCacheBytes};
    LVFontCache _cache;
    FontMetadataCache _metadataCache;
    LVBucketMap<String8, LVRef<FontLanguageSupport>> _languageSupport; // by typeface, computed when first asked
};
