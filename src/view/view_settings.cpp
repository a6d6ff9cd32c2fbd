// What each setting does. Settings are applied in groups, each from all its stored values, so that their order in a
// file never matters; and a value that has not changed costs no new layout.
#include "view/doc_view.h"

#include <cmath>
#include <cstdio>

#include "core/setting_keys.h"
#include "core/text/string_convert.h"
#include "dom/cache/cache_file.h"
#include "dom/document.h"
#include "graphics/fonts/font_manager.h"
#include "style/language/hyph_dictionary.h"
#include "style/language/hyphenation_manager.h"
#include "style/language/text_language.h"
#include "style/style_metrics.h"

using namespace Setting;

namespace {

constexpr int kMaxSpaceWidthPercent = 500;

String8 utf8Setting(const ZRPropAccessor& settings, const Char8* name)
{
    return string32ToUtf8(settings.textOr(name, ""));
}

int baseWeightOf(const ZRPropAccessor& settings)
{
    double embolden = 0;
    if (settings.textOr(kEmbolden, "").parseDouble(embolden))
        return kRegularWeight + int(std::lround(kWeightToBold * std::clamp(embolden, -2.0, 2.0)));
    return settings.valueOf(kBaseWeight);
}

TextSpacing textSpacingOf(const ZRPropAccessor& settings)
{
    // Two percentages multiplied, in 64 bits so that large settings cannot overflow: 80 and 150
    // make 12000, which is 120 percent after the division. The result is then held between 0 and
    // kMaxSpaceWidthPercent.
    const int64_t spaceWidth = int64_t(settings.valueOf(kSpaceWidthScale)) * settings.valueOf(kSpaceExpanding);
    return {.spaceWidthScalePercent = int(std::clamp<int64_t>(spaceWidth / 100, 0, kMaxSpaceWidthPercent)),
            .spaceCondensingPercent = settings.valueOf(kSpaceCondensing),
            .unusedSpaceThresholdPercent = settings.valueOf(kUnusedSpaceThreshold),
            .maxAddedLetterSpacingPercent = settings.valueOf(kMaxAddedLetterSpacing)};
}

// Choosing a dictionary sets the other switches too, so they follow it, and only where they depart from it.
void applyHyphenation(const ZRPropAccessor& settings)
{
    String32 text;
    // A missing or empty language leaves the present one in force.
    if (settings.lookupText(kMainLanguage, text) && !text.isEmpty())
        TextLanguageManager::setMainLanguage(text);
    // Comes before the switches below, or activating the dictionary would overwrite them.
    if (settings.lookupText(kHyphenationDictionary, text) && HyphenationManager::dictionaryList())
        HyphenationManager::dictionaryList()->activate(text);
    if (!settings.valueOf(kHyphenationEnabled))
        TextLanguageManager::setHyphenationEnabled(false);
    if (settings.valueOf(kSoftHyphensOnly))
        TextLanguageManager::setSoftHyphensOnly(true);
    if (settings.valueOf(kForceAlgorithm))
        TextLanguageManager::setAlgorithmForced(true);
    // From here on the values are handed over as they are, on or off.
    TextLanguageManager::setEmbeddedLanguagesEnabled(settings.valueOf(kEmbeddedLanguages));

    HyphenationManager::setLeftMinimum(settings.valueOf(kHyphenLeftMinimum));
    HyphenationManager::setRightMinimum(settings.valueOf(kHyphenRightMinimum));
    HyphenationManager::setHonourSoftHyphens(settings.valueOf(kTrustSoftHyphens));
}

// A name that ends with a dot stands for all that begin with it.
bool isKeyAmong(std::string_view key, const std::vector<const Char8*>& names)
{
    // "window.status." takes in every key that begins so, while a name without the final dot has
    // to match in full.
    return std::ranges::any_of(
        names, [=](std::string_view name) { return name.ends_with('.') ? key.starts_with(name) : key == name; });
}

} // namespace

// Stores all the given settings, then runs each group that one of them belongs to. The result
// holds those that no group knows; they are stored as well, so the caller may handle them or
// ignore them.
PropsHandle LVDocView::propsApply(const PropsHandle& changed)
{
    struct Group {
        void (LVDocView::*apply)();
        std::vector<const Char8*> keys;
    };
    // The order of the rows is the order of work. The resolution stands before the fonts, so a new
    // font size is already scaled by the new value. A key belongs to the first row that names it.
    static const Group kGroups[] = {
        {&LVDocView::applyFontModes,
         {kAntialiasing, kHinting, kShaping, kKerning, kGamma, kFallbackFace, kFallbackFaces}},
        {&LVDocView::applyResolution, {kRenderDpi, kScaleFontWithDpi}},
        {&LVDocView::applyFonts,
         {kFontFace, kFontSize, kBaseWeight, kEmbolden, kHeaderFontFace, kHeaderFontSize, kHeaderEmbolden}},
        {&LVDocView::applyColors, {kTextColor, kBackgroundColor, kHeaderColor, kInverse}},
        {&LVDocView::applyStatusLine, {"window.status.", kChapterMarks, kRoundedCorners}},
        {&LVDocView::applyPageGeometry, {"zrengine.page.margin.", kLandscapePages, kViewMode, kInterlineSpace}},
        {&LVDocView::applyDocumentOptions,
         {"zrengine.doc.", "zrengine.style.", "zrengine.image.scaling.", kFootnotes, kPreformattedText,
          kBlockRenderingFlags, kRequestedDomVersion}},
        {&LVDocView::applyLanguage, {"zrengine.hyphenation.", "zrengine.textlang."}},
        {&LVDocView::applyHighlights, {"zrengine.highlight."}},
        {&LVDocView::applyStyles, {kStylesPrefix}},
        {&LVDocView::applyCacheChecks, {kCacheValidation}},
    };

    const PropsHandle given = changed->cloneAll(); // it may be the view's own store
    const PropsHandle unhandled = createEmptyProps();
    // One flag for each group, so a group runs once however many of its keys were given.
    bool isTouched[std::size(kGroups)] = {};
    for (int i = 0; i < given->entryCount(); ++i) {
        const Char8* key = given->nameAt(i);
        // Everything is stored before the first group runs, since a group reads all its values
        // from the store and not only the changed ones.
        _props->putText(key, given->valueAt(i));
        const Group* group = std::ranges::find_if(kGroups, [=](const Group& g) { return isKeyAmong(key, g.keys); });
        if (group == std::end(kGroups))
            unhandled->putText(key, given->valueAt(i));
        else
            isTouched[group - kGroups] = true;
    }
    // The format is kept under a second key too. It goes straight into the store, so it neither
    // wakes a group nor appears in the result.
    if (String32 format; given->lookupText(kClockFormat, format))
        _props->putText(kClock12Hours, format);

    for (size_t i = 0; i < std::size(kGroups); ++i) {
        const auto apply = kGroups[i].apply; // with the index inside the call, g++ 12's sanitizer reads it too early
        if (isTouched[i])
            (this->*apply)();
    }
    return unhandled;
}

// True if a group has taken the setting. An unknown one is stored all the same and gives false.
bool LVDocView::applyOneProp(const Char8* name, const String32& value)
{
    const PropsHandle changed = createEmptyProps();
    changed->putText(name, value);
    return propsApply(changed)->entryCount() == 0;
}

bool LVDocView::applyIntProp(const Char8* name, int value)
{
    return applyOneProp(name, String32::fromInt(value));
}

// Both keys are written: the window saves them, and the one that wins must not bring the old weight back.
bool LVDocView::applyBaseWeight(int weight)
{
    char embolden[32];
    // The inverse of baseWeightOf(): a weight halfway from regular to bold is written as 0.5. The
    // cast keeps the fraction. Weights more than two such steps away from regular are cut when
    // they are read back.
    snprintf(embolden, sizeof embolden, "%.4g", (double(weight) - kRegularWeight) / kWeightToBold);
    // Stored before applyIntProp(), which runs applyFonts() at once and would otherwise still find
    // the old emboldening there.
    _props->putCharsText(kEmbolden, embolden);
    return applyIntProp(kBaseWeight, weight);
}

// -- the groups -------------------------------------------------------------------------------------------------------

void LVDocView::applyFontModes()
{
    // The values are in the store by now, but without a font manager there is nothing to set.
    if (!globalFontManager)
        return;
    LVFontManager& fonts = *globalFontManager;
    const auto update = [&]<class Mode>(const Char8* key, Mode now, void (LVFontManager::*change)(Mode)) {
        // A setting that is not stored falls back to the mode in force, which counts as no change.
        const auto wanted = Mode(_props->intOr(key, now));
        if (wanted == now)
            return;
        (fonts.*change)(wanted);
        requestRender();
    };
    update(kAntialiasing, fonts.antialiasMode(), &LVFontManager::changeAntialiasMode);
    update(kHinting, fonts.hintingMode(), &LVFontManager::changeHintingMode);
    update(kShaping, fonts.shapingMode(), &LVFontManager::changeShapingMode);
    update(kKerning, fonts.kerningMode(), &LVFontManager::changeKerningMode);

    // The lists are compared as the font manager reports them, before and after, so a different
    // spelling that leads to the same list costs no layout.
    const String8 oldFallbacks = fonts.fallbackFaceListText();
    fonts.setFallbackFaceList(utf8Setting(*_props, kFallbackFace) + ";" + utf8Setting(*_props, kFallbackFaces));
    if (!(fonts.fallbackFaceListText() == oldFallbacks))
        requestRender();

    // Gamma changes how dark the glyphs are drawn and not their widths, so new images are enough.
    // Text that is not a number changes nothing.
    if (double gamma = 1; _props->valueOf(kGamma).parseDouble(gamma)) {
        fonts.changeGammaValue(gamma);
        dropPageImageCache();
    }
}

void LVDocView::applyResolution()
{
    // Set before updateFontSize(), which scales the requested size by it. Negative values become
    // 0.
    renderDpi = std::max(_props->valueOf(kRenderDpi), 0);
    updateFontSize();
    requestRender();
}

void LVDocView::applyFonts()
{
    setBaseFontWeight(baseWeightOf(*_props));
    setMainFontFace(utf8Setting(*_props, kFontFace));
    // Without a stored size the present one is asked for again, which returns at once.
    requestFontSize(_props->intOr(kFontSize, _requestedFontSize));
    _header.setStatusFontFace(utf8Setting(*_props, kHeaderFontFace));
    _header.setHeaderFontSize(_props->valueOf(kHeaderFontSize));
    requestRender(); // the document notices when it comes to the same fonts, and keeps its pages
}

void LVDocView::applyColors()
{
    Color32 text = _props->valueOf(kTextColor);
    Color32 background = _props->valueOf(kBackgroundColor);
    // Swapped before setColors(), so that a header without its own colour takes the inverted text
    // colour.
    if (_props->valueOf(kInverse))
        std::swap(text, background);
    setColors(text, background, _props->valueOf(kHeaderColor));
}

void LVDocView::applyStatusLine()
{
    _header.setStatusMode({.line = _props->valueOf(kStatusLine),
                           .clock = _props->valueOf(kShowClock),
                           .title = _props->valueOf(kShowTitle),
                           .battery = _props->valueOf(kShowBattery),
                           .chapterMarks = _props->valueOf(kChapterMarks),
                           .percent = _props->valueOf(kShowPercent),
                           .pageNumber = _props->valueOf(kShowPageNumber),
                           .pageCount = _props->valueOf(kShowPageCount)});
    // The status settings can alter several parts of the header at once, so the images are made
    // anew instead of only marked.
    dropPageImageCache();
}

// Each setter compares with its present value, so a group woken by one key does not lay out the
// book for the others. A changed interline space leads on to applyDocumentOptions().
void LVDocView::applyPageGeometry()
{
    applyPageMarginProps();
    setPagesPerScreen(_props->valueOf(kLandscapePages));
    setViewMode(_props->valueOf(kViewMode) ? ViewMode::Pages : ViewMode::Scroll);
    setInterlineSpace(_props->valueOf(kInterlineSpace));
}

// The reloads must come before setDocumentOptions(). That call writes the flag for the book's own
// styles into the document, and after it the comparison here would find no difference and the tree
// would keep its old shape.
void LVDocView::applyDocumentOptions()
{
    const bool isPreformatted = _props->valueOf(kPreformattedText);
    // Only plain text is split into paragraphs by this option, so other formats need no reload for
    // it.
    if (_docFormat == DocFormatText && _document->docFlag(DOC_FLAG_PREFORMATTED_TEXT) != isPreformatted)
        reloadText();
    const bool wantsBookStyles = _props->valueOf(kEmbeddedStyles);
    // They have shaped the tree: it has lost the spaces between what they make blocks.
    if (hasOpenDocument() && _document->docFlag(DOC_FLAG_ENABLE_INTERNAL_STYLES) != wantsBookStyles)
        reloadBook();
    // Without a document the options wait in the store, and the render request is still made.
    if (_document)
        setDocumentOptions();
    requestRender();
}

// Its lines become other paragraphs, so no path of the way back leads to the same text any more.
void LVDocView::reloadText()
{
    reloadBook();
    _navigation = {};
}

// All but those that shape the tree: these act when a book is loaded.
void LVDocView::setDocumentOptions()
{
    _document->setDocFlag(DOC_FLAG_ENABLE_INTERNAL_STYLES, _props->valueOf(kEmbeddedStyles));
    _document->setDocFlag(DOC_FLAG_ENABLE_FOOTNOTES, _props->valueOf(kFootnotes));
    _document->setDocFlag(DOC_FLAG_ENABLE_DOC_FONTS, _props->valueOf(kEmbeddedFonts));
    _document->setDocFlag(DOC_FLAG_NONLINEAR_PAGEBREAK, _props->valueOf(kNonLinearPageBreak));
    _document->setTextSpacing(textSpacingOf(*_props));
    _document->setFloatingPunctuation(_props->valueOf(kFloatingPunctuation));
    _document->setBlockRenderingFlags(uint32_t(_props->valueOf(kBlockRenderingFlags)));
    // Multiplied before it is divided, so the fraction survives: 150 percent gives one and a half
    // units.
    _document->setInterlineScale(_interlineSpace * kInterlineScaleUnit / 100);
}

void LVDocView::applyLanguage()
{
    applyHyphenation(*_props);
    requestRender();
}

void LVDocView::applyHighlights()
{
    _highlightsBookmarks = _props->valueOf(kHighlightBookmarks) != 0;
    requestRender(); // hands the colours to the document and marks the bookmarks anew; the pages stay
}

// Also the last step of setStyleSheetText(). The flag goes up before the layout is requested, so
// that the request already finds it.
void LVDocView::applyStyles()
{
    _stylesChanged = true;
    requestRender();
}

// Affects only how cache files are checked, so neither images nor layout are touched.
void LVDocView::applyCacheChecks()
{
    setCacheFileChecksEnabled(_props->valueOf(kCacheValidation));
}
