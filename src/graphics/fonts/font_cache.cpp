/*
 * Keeps two lists of the same item type: registered faces, whose font handle is empty, and live
 * fonts. update() sends a definition to one or the other, depending on whether a font comes with
 * it. The list owns one handle to each live font, and fonts own handles to their fallbacks, so
 * whether a font is still needed is worked out from reference counts less these known handles.
 * gc() does this for the whole list at once, while dropDocumentFonts() first takes a document's
 * fonts out of reach and then drops those with no other holder.
 */
#include "graphics/fonts/font_cache.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "core/log.h"
#include "core/text/string_list.h"

namespace {

// Put in the place of the documentId in the fonts of a closed document. No request has it.
constexpr int kClosedDocument = -2;

// Whether the list has what is added: the very same face of the same file, for the same use.
bool isListedAs(const FontDefinition& listed, const FontDefinition& added)
{
    // -1 on either side agrees with any value: a face listed with size -1 covers an added size of
    // 24, but weights 400 and 700 differ.
    const auto sameOrAny = [](int a, int b) { return a == b || a == -1 || b == -1; };
    // The last condition isn't symmetric. With a face index, a face listed for the system (-1)
    // also covers the same one added for document 3, but one listed for document 3 doesn't cover
    // it for the system. An added index of -1 skips both the index and the document.
    return sameOrAny(listed.size, added.size) && sameOrAny(listed.weight, added.weight) &&
           sameOrAny(listed.italic, added.italic) && listed.realWeight == added.realWeight &&
           listed.features == added.features && listed.family == added.family && listed.typeface == added.typeface &&
           listed.fileName == added.fileName &&
           (added.faceIndex == -1 || (listed.faceIndex == added.faceIndex &&
                                      (listed.documentId == -1 || listed.documentId == added.documentId)));
}

FontCacheItem* findListed(std::vector<FontCacheItem>& items, const FontDefinition& definition)
{
    // The result points into the vector, so it must be used before anything is added or erased.
    const auto found = std::find_if(items.begin(), items.end(),
                                    [&](const FontCacheItem& item) { return isListedAs(item.definition, definition); });
    return found == items.end() ? nullptr : &*found;
}

// The live fonts that somebody outside the list holds, and those that they hold as a fallback. Unused fonts can hold
// each other in a ring, so the count of handles alone doesn't tell.
std::unordered_set<const LVFont*> fontsInUse(const std::vector<FontCacheItem>& instances)
{
    // Two unused fonts that are each other's fallback have a count of 2 each: less the list's
    // handle that is 1, less the other font's handle it is 0. Had an element held the first one
    // too, 1 would be left.
    std::unordered_map<const LVFont*, int> outsideHandles;
    for (const FontCacheItem& item : instances)
        outsideHandles[item.font.get()] += item.font->refCount - 1;
    // A font without a fallback lowers the entry of the null pointer, which is never looked up.
    for (const FontCacheItem& item : instances)
        --outsideHandles[item.font->attachedFallbackFont()];

    std::unordered_set<const LVFont*> used;
    for (const FontCacheItem& item : instances) {
        const LVFont* font = outsideHandles[item.font.get()] > 0 ? item.font.get() : nullptr;
        // Everything down the chain from a used font is used too. The walk ends at a font that is
        // already in the set, since its own chain was followed then; this also ends it in a ring.
        while (font && used.insert(font).second)
            font = font->attachedFallbackFont();
    }
    return used;
}

void collectSystemTexts(const std::vector<FontCacheItem>& faces, String8 FontDefinition::*text, String32List& texts)
{
    texts.clear();
    for (const FontCacheItem& item : faces) {
        const String32 value((item.definition.*text).data());
        // Several faces can share a typeface or a file, such as a regular and a bold one, so a
        // text is added once.
        if (item.definition.documentId == -1 && !texts.contains(value))
            texts.add(value);
    }
    texts.sort();
}

} // namespace

LVFontCache::~LVFontCache()
{
    // The vectors would release just their own handles. Fonts in a ring would then keep each
    // other's count above zero and never be deleted.
    resetFallbacks();
}

// -- adding and finding -----------------------------------------------------------------------------------------------

void LVFontCache::update(const FontDefinition& definition, const FontRef& font)
{
    if (!font) {
        // A second registration of the same face leaves the first entry as it is, with its bias.
        if (!findListed(_registered, definition))
            _registered.push_back({definition, {}});
    } else if (FontCacheItem* item = findListed(_instances, definition)) {
        // The definition in the list stays, and so does its bias; the list's handle to the former
        // font is released.
        item->font = font;
    } else {
        addInstance(definition, font);
    }
}

void LVFontCache::addInstance(const FontDefinition& definition, const FontRef& font)
{
    // There is no search for an equal definition here, unlike in update(). Null is refused because
    // the rest of the class uses the fonts in this list without a check.
    if (font)
        _instances.push_back({definition, font});
    else
        ZRLog::writeError("Adding null font instance!");
}

const FontDefinition* LVFontCache::findDuplicate(const FontDefinition& definition) const
{
    for (const FontCacheItem& item : _registered) {
        // The order of the arguments matters: an added face without a document matches those of
        // every document, but not the other way round.
        if (fontDefinitionMatches(item.definition, definition))
            return &item.definition;
    }
    return nullptr;
}

const FontDefinition* LVFontCache::findDocumentFontFile(int documentId, const String8& fileName) const
{
    for (const FontCacheItem& item : _registered) {
        if (item.definition.documentId == documentId && item.definition.fileName == fileName)
            return &item.definition;
    }
    return nullptr;
}

// -- dropping ---------------------------------------------------------------------------------------------------------

void LVFontCache::gc()
{
    // The set must be complete before the first font goes, as detaching fallbacks below changes
    // the counts it is computed from.
    const std::unordered_set<const LVFont*> used = fontsInUse(_instances);
    const size_t dropped = std::erase_if(_instances, [&used](const FontCacheItem& item) {
        if (used.contains(item.font.get()))
            return false;
        ZRLog::writeTrace("dropping font instance %s[%d] by gc()", item.definition.typeface.data(),
                          item.definition.size);
        // Erasing the item gives up just the list's handle; this breaks the rings among dropped
        // fonts. A fallback that is still used has its own item and stays.
        item.font->attachFallbackFont({});
        return true;
    });
    ZRLog::writeDebug("LVFontCache::gc() : %d fonts still used, %d fonts dropped", int(_instances.size()),
                      int(dropped));
}

void LVFontCache::dropDocumentFonts(int documentId)
{
    // -1 marks the system's fonts, which outlive every document.
    if (documentId == -1)
        return;
    std::erase_if(_registered,
                  [documentId](const FontCacheItem& item) { return item.definition.documentId == documentId; });

    // What elements of the document still hold stays listed, out of reach of requests: new modes and the end of the
    // font manager concern every living font.
    for (FontCacheItem& item : _instances) {
        if (item.definition.documentId == documentId)
            item.definition.documentId = kClosedDocument;
    }
    // A count of 1 is the list's own handle. Fonts of documents closed earlier are looked at again
    // too, and go now if they were released meanwhile. One that another font holds as its fallback
    // has a higher count and is left to gc().
    std::erase_if(_instances, [](const FontCacheItem& item) {
        return item.definition.documentId == kClosedDocument && item.font->refCount == 1;
    });
}

void LVFontCache::resetFallbacks()
{
    // No font dies of this, even one held solely as a fallback, because the list still has its
    // handle.
    for (const FontCacheItem& item : _instances)
        item.font->attachFallbackFont({});
}

bool LVFontCache::setTypefaceBias(const String8& typeface, int bias, bool clearOthers)
{
    bool found = false;
    // Both lists get the bias, so that a live font and the face it was made from don't score
    // differently for it.
    for (std::vector<FontCacheItem>* items : {&_instances, &_registered}) {
        for (FontCacheItem& item : *items) {
            if (item.definition.typeface == typeface) {
                item.definition.bias = bias;
                found = true;
            } else if (clearOthers) {
                // This happens even if no typeface has the given name: the result is then false,
                // but the other biases are gone.
                item.definition.bias = 0;
            }
        }
    }
    return found;
}

// -- what there is ----------------------------------------------------------------------------------------------------

void LVFontCache::typefaceNames(String32List& names) const
{
    collectSystemTexts(_registered, &FontDefinition::typeface, names);
}

void LVFontCache::fontFileNames(String32List& files) const
{
    collectSystemTexts(_registered, &FontDefinition::fileName, files);
}

std::vector<int> LVFontCache::availableWeights(const String8& typeface) const
{
    std::vector<int> weights;
    for (const FontCacheItem& item : _registered) {
        if (item.definition.typeface == typeface && item.definition.realWeight)
            weights.push_back(item.definition.weight);
    }
    std::sort(weights.begin(), weights.end());
    // std::unique removes equal neighbours only, hence the sort before: 700, 400, 400 becomes 400,
    // 400, 700 and then 400, 700.
    weights.erase(std::unique(weights.begin(), weights.end()), weights.end());
    return weights;
}
