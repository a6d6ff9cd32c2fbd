/*
 * Turns the picture settings into resolved modes and factors, and sums up the state of the process
 * in hashes. An update reads one pair of settings, replaces the stored pair and reports a
 * difference. The hashes mix fonts, resolution and program version, and on request language and
 * hyphenation, so that a change in one of them can be noticed by comparing numbers.
 */
#include "dom/render_settings.h"

#include "core/hash.h"
#include "core/setting_keys.h"
#include "core/version.h"
#include "graphics/fonts/font_manager.h"
#include "style/language/hyphenation_manager.h"
#include "style/language/text_language.h"
#include "style/style_metrics.h"

namespace {

constexpr int kAutomaticScale = 0;

// Large type means a screen of many pixels, on which a picture in its own size is tiny.
int automaticScaleFor(int fontSize)
{
    // A font size of 31 still gives 1, 32 gives 2 and 50 gives 3.
    return fontSize > 49 ? 3 : fontSize > 31 ? 2 : 1;
}

uint32_t fontSettingsHash(const LVFontManager& fonts, int documentId)
{
    uint32_t hash = uint32_t(fonts.shapingMode()) + 1209;
    if (fonts.kerningMode() != KerningOff)
        hash = 75 * hash + 1761;
    return mixHash(hash, fonts.fontListHash(documentId), fonts.hintingMode(), getBaseFontWeight(),
                   fonts.fallbackFaceListText().hashCode());
}

// After an update of the program, lines may break otherwise than those that the cached pages were cut for.
uint32_t programVersionHash()
{
    return (String8(kEngineVersion) + kApplicationVersion).hashCode();
}

} // namespace

bool ImageScalingOptions::update(ZRPropAccessor& properties, int fontSize, bool zoomIn, bool isInline)
{
    using namespace Setting;
    ImageScalingOptions wanted;
    properties.lookupInt(zoomIn ? (isInline ? kInlineZoomMode : kBlockZoomMode)
                                : (isInline ? kInlineShrinkMode : kBlockShrinkMode),
                         wanted.mode);
    properties.lookupInt(zoomIn ? (isInline ? kInlineZoomScale : kBlockZoomScale)
                                : (isInline ? kInlineShrinkScale : kBlockShrinkScale),
                         wanted.scale);
    if (wanted.scale == kAutomaticScale)
        wanted.scale = automaticScaleFor(fontSize);
    // Must follow the automatic scale, which can also come out as 1. With that factor the modes
    // make no difference, so they are stored as one and don't count as a change.
    if (wanted.scale == 1)
        wanted.mode = kModeNone;
    // Stores the new pair and compares the old one with it.
    return std::exchange(*this, wanted) != wanted;
}

uint32_t DocumentImageScaling::hash() const
{
    // The order counts: the same options swapped between two kinds of picture generally give
    // another hash.
    uint32_t hash = 0;
    for (const ImageScalingOptions& options : {zoomInInline, zoomInBlock, zoomOutInline, zoomOutBlock})
        hash = hash * 33 + (uint32_t(options.mode) * 33 + uint32_t(options.scale));
    return hash;
}

uint32_t renderSettingsHash(int documentId, bool withTextSettings)
{
    // Works without a font manager too; zero then stands in for the fonts.
    const uint32_t hash = mixHash(globalFontManager ? fontSettingsHash(*globalFontManager, documentId) : 0, renderDpi,
                                  programVersionHash());
    if (!withTextSettings)
        return hash;
    return mixHash(hash, TextLanguageManager::settingsHash(), HyphenationManager::leftMinimum(),
                   HyphenationManager::rightMinimum(), HyphenationManager::trustSoftHyphens());
}
