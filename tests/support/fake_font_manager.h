// A font manager for tests of single fonts: it opens faces from files, and its fallback list is a list of files.
#pragma once

#include <gtest/gtest.h>

#include <ft2build.h>
#include FT_FREETYPE_H

#include <string>
#include <utility>
#include <vector>

#include "graphics/fonts/font_manager.h"
#include "graphics/fonts/freetype_face.h"

// The path of a font of the packages that the tests install: systemFont("DejaVuSans.ttf").
inline String8 systemFont(const char* name)
{
    return String8("/usr/share/fonts/truetype/dejavu/") + name;
}

class FakeFontManager : public LVFontManager {
public:
    using FaceRef = LVGuardedRef<LVFreeTypeFace>;

    explicit FakeFontManager(std::vector<String8> fallbackFiles = {}) : _fallbackFiles(std::move(fallbackFiles))
    {
        FT_Init_FreeType(&_library);
    }
    // The fonts must be gone before, or unloaded.
    ~FakeFontManager() override { FT_Done_FreeType(_library); }

    // Without a face; for tests that load one themselves.
    FaceRef newFont() { return new LVFreeTypeFace(_library, *this, glyphCache); }

    FaceRef openFont(const String8& fileName, const LVFreeTypeFace::LoadOptions& options)
    {
        FaceRef font = newFont();
        if (!font->loadFace(fileName, options))
            ADD_FAILURE() << "can't load " << fileName.data();
        return font;
    }
    FaceRef openFont(const String8& fileName, int size) { return openFont(fileName, {.size = size}); }

    // For the fonts that are made afterwards.
    void setModes(int antialias, int hinting)
    {
        _antialiasMode = AntialiasMode(antialias);
        _hintingMode = HintingMode(hinting);
    }

    FontRef findOrCreateFont(int, int, bool, GenericFontFamily, const String8&, int, int, bool) override { return {}; }
    void collectGarbage() override {}
    int fallbackFaceCount() const override { return int(_fallbackFiles.size()); }
    FontRef fallbackFontForStyle(int index, int size, int /*weight*/, bool /*italic*/, int features) override
    {
        ++fallbackRequests;
        const FaceRef font = openFont(_fallbackFiles[size_t(index)], size);
        font->applyExtraOption(features);
        font->applyFallbackPassMask(1u << index);
        return font.get();
    }

    GlobalGlyphCache glyphCache{0x80000};
    int fallbackRequests = 0;

private:
    std::vector<String8> _fallbackFiles;
    FT_Library _library = nullptr;
};
