#include "graphics/fonts/font_cache.h"

#include <algorithm>
#include <cstdint>
#include <limits>

#include "core/text/string_list.h"
#include "graphics/fonts/font_weight.h"
#include "stream/encoding/ascii_chars.h"
#include "style/css/font_family_list.h"

namespace {

constexpr int kAny = -1;

// What each likeness is worth. The typeface asked for outweighs all but the features; weight and slant together count
// less than the size, in which only live fonts differ. Monospace stands apart: other families are worth nothing in its
// place, nor is it in theirs.
constexpr int kSameTypeface = 256000;
constexpr int kSameFeatures = 256000;
constexpr int kSameSize = 25600;
constexpr int kSameFamily = 25600;
constexpr int kOtherFamily = 6400;
constexpr int kSameStyle = 256; // of the weight, and of the slant
constexpr int kLikeStyle = 128;
constexpr int kStyleFactor = 5;

int sizeScore(int a, int b)
{
    if (a == b || a == kAny || b == kAny)
        return kSameSize;
    return std::min(a, b) * 256 / std::max({a, b, 1}) * 100;
}

int weightScore(int candidate, int request)
{
    constexpr int kFarthest = 800;
    const int distance = std::min(std::abs(request - candidate), kFarthest);
    const bool any = candidate == kAny || request == kAny;
    const int likeness = any ? kSameStyle : kSameStyle - distance * kSameStyle / kFarthest;
    return likeness + (request > candidate ? 1 : 0); // of two that are equally far the lighter one
}

int italicScore(int candidate, int request)
{
    if (candidate == request)
        return candidate == kSlanted ? kLikeStyle : kSameStyle;
    if (candidate == kAny || request == kAny)
        return kSameStyle;
    return candidate >= 1 && request >= 1 ? kLikeStyle : 0;
}

int familyScore(GenericFontFamily a, GenericFontFamily b)
{
    if (a == b || a == GenericFontFamily::Any || b == GenericFontFamily::Any)
        return kSameFamily;
    return a == GenericFontFamily::Monospace || b == GenericFontFamily::Monospace ? 0 : kOtherFamily;
}

int styleScore(const FontDefinition& candidate, const FontDefinition& request)
{
    // A font that was emboldened or thinned serves for its own weight and slant only.
    if (!candidate.realWeight) {
        const bool sameSlant = request.italic >= 1 ? candidate.italic != 0 : candidate.italic < 1;
        if (!sameSlant || !weightsLookAlike(candidate.weight, request.weight))
            return 0;
    }
    return kStyleFactor *
           (weightScore(candidate.weight, request.weight) + italicScore(candidate.italic, request.italic));
}

int scoreOf(const FontDefinition& candidate, const FontDefinition& request, bool sameTypeface, bool withBias)
{
    if (candidate.documentId != -1 && candidate.documentId != request.documentId)
        return 0;
    const bool sameFeatures =
        candidate.features == request.features || candidate.features == kAny || request.features == kAny;
    return sizeScore(candidate.size, request.size) + styleScore(candidate, request) +
           familyScore(candidate.family, request.family) + (sameFeatures ? kSameFeatures : 0) +
           (sameTypeface ? kSameTypeface : 0) + (withBias ? candidate.bias : 0);
}

struct Choice {
    const FontCacheItem* item = nullptr;
    int64_t score = std::numeric_limits<int64_t>::min();
};

// The first of the best.
template <class Score>
Choice bestOf(const std::vector<FontCacheItem>& items, Score score)
{
    Choice best;
    for (const FontCacheItem& item : items) {
        const int64_t itsScore = score(item.definition);
        if (itsScore > best.score)
            best = {&item, itsScore};
    }
    return best;
}

} // namespace

int fontDefinitionScore(const FontDefinition& candidate, const FontDefinition& request, bool withBias)
{
    return scoreOf(candidate, request, equalIgnoringCase(candidate.typeface.view(), request.typeface.view()), withBias);
}

const FontCacheItem* LVFontCache::find(const FontDefinition& request, bool withBias) const
{
    String8List names;
    splitFontFamilyList(request.typeface.data(), names);

    // Stylesheets write names in any case. Between equal scores the earlier name decides. A font that has none of the
    // names counts as if asked by the first.
    const auto score = [&](const FontDefinition& candidate) {
        const auto isItsName = [&](const String8& name) {
            return equalIgnoringCase(name.view(), candidate.typeface.view());
        };
        const String8* name = std::find_if(names.begin(), names.end(), isItsName);
        const bool listed = name != names.end();
        const bool named = listed || isItsName(request.typeface); // its name has an apostrophe or a comma
        const int64_t namesBehind = listed ? names.end() - name : names.count();
        return scoreOf(candidate, request, named, withBias) * (int64_t(1) << 32) + namesBehind;
    };
    const Choice registered = bestOf(_registered, score);
    const Choice live = bestOf(_instances, score);
    return !registered.item || registered.score > live.score ? registered.item : live.item;
}

int typefaceSizeScore(const FontDefinition& candidate, const String8& typeface, int size)
{
    if (candidate.documentId != -1 || !(candidate.typeface == typeface))
        return 0;
    const bool sameSize = candidate.size == size || candidate.size == kAny || size == kAny;
    const int lightness = candidate.weight == kAny ? kSameStyle : kSameStyle - candidate.weight * kSameStyle / 800;
    return (sameSize ? kSameSize : 0) + kStyleFactor * lightness +
           (candidate.italic == 0 ? kStyleFactor * kSameStyle : 0) +
           (candidate.features == kAny || candidate.features == 0 ? kSameFeatures : 0);
}

const FontCacheItem* LVFontCache::findByTypefaceAndSize(const String8& typeface, int size) const
{
    const auto score = [&](const FontDefinition& candidate) { return typefaceSizeScore(candidate, typeface, size); };
    const Choice registered = bestOf(_registered, score);
    const Choice live = bestOf(_instances, score);
    if (registered.score <= 0)
        return nullptr;
    return registered.score > live.score ? registered.item : live.item;
}
