// LVFontCache: the font manager's two lists, the registered faces and the live fonts, and the search for the one that
// suits a request best. The manager holds its lock around every call.
#pragma once

#include <vector>

#include "graphics/fonts/font.h"
#include "graphics/fonts/font_definition.h"

class String32List;

struct FontCacheItem {
    FontDefinition definition;
    FontRef font; // empty in a registered face
};

class LVFontCache {
public:
    // -- font_cache.cpp: the lists ------------------------------------------------------------------------------------

    LVFontCache() = default;
    ~LVFontCache(); // detaches all fallback fonts first: they may hold each other
    LVFontCache(const LVFontCache&) = delete;
    LVFontCache& operator=(const LVFontCache&) = delete;

    const std::vector<FontCacheItem>& registeredFaces() const { return _registered; }
    const std::vector<FontCacheItem>& instances() const { return _instances; }

    // Registers a face unless the list has it; records a live font, in the place of one with the same definition.
    void update(const FontDefinition& definition, const FontRef& font);
    void addInstance(const FontDefinition& definition, const FontRef& font);

    // The first registered face that offers the same, or the first of this document and file; null when there is none.
    const FontDefinition* findDuplicate(const FontDefinition& definition) const;
    const FontDefinition* findDocumentFontFile(int documentId, const String8& fileName) const;

    void gc(); // drops the live fonts that only the cache holds, and those that only such fonts hold as a fallback
    void dropDocumentFonts(int documentId);
    void resetFallbacks(); // every live font looks for its fallback font again
    bool setTypefaceBias(const String8& typeface, int bias, bool clearOthers);

    // Of the system's fonts, sorted, each once.
    void typefaceNames(String32List& names) const;
    void fontFileNames(String32List& files) const;
    std::vector<int> availableWeights(const String8& typeface) const;

    // -- font_matching.cpp: the search --------------------------------------------------------------------------------
    // Both give a live font when it suits as well as the best registered face. The item stays good until the lists
    // change.

    const FontCacheItem* find(const FontDefinition& request, bool withBias) const; // null when nothing is registered
    const FontCacheItem* findByTypefaceAndSize(const String8& typeface, int size) const;

private:
    std::vector<FontCacheItem> _registered;
    std::vector<FontCacheItem> _instances;
};

// font_matching.cpp. The higher, the better; 0 for the font of another document or typeface.
int fontDefinitionScore(const FontDefinition& candidate, const FontDefinition& request, bool withBias);
int typefaceSizeScore(const FontDefinition& candidate, const String8& typeface, int size);
