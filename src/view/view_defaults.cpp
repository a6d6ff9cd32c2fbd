// What a settings file holds once the reader has read it: the defaults of what it lacks, and allowed values only.
#include "view/doc_view.h"

#include <numeric>

#include "core/setting_keys.h"
#include "core/text/string_list.h"
#include "graphics/fonts/font_manager.h"
#include "style/language/hyph_dictionary.h"
#include "style/language/hyphenation_manager.h"

using namespace Setting;

namespace {

// Whatever is stored stays.
constexpr TextSetting kTexts[] = {
    kHeaderFontFace,
    kFallbackFaces,
    kGamma,
    {"zrengine.cache.forced.filesize.min", "65536"},
    {"zrengine.progress.show.first.page", "1"},

    {"styles.def.align", "text-align: justify"},
    {"styles.def.text-indent", "text-indent: 1.2em"},
    {"styles.def.margin-top", "margin-top: 0em"},
    {"styles.def.margin-bottom", "margin-bottom: 0em"},
    {"styles.def.margin-left", "margin-left: 0em"},
    {"styles.def.margin-right", "margin-right: 0em"},
    {"styles.title.align", "text-align: center"},
    {"styles.title.text-indent", "text-indent: 0em"},
    {"styles.title.margin-top", "margin-top: 0.3em"},
    {"styles.title.margin-bottom", "margin-bottom: 0.3em"},
    {"styles.title.margin-left", "margin-left: 0em"},
    {"styles.title.margin-right", "margin-right: 0em"},
    {"styles.title.font-size", "font-size: 110%"},
    {"styles.title.font-weight", "font-weight: bolder"},
    {"styles.subtitle.align", "text-align: center"},
    {"styles.subtitle.text-indent", "text-indent: 0em"},
    {"styles.subtitle.margin-top", "margin-top: 0.2em"},
    {"styles.subtitle.margin-bottom", "margin-bottom: 0.2em"},
    {"styles.subtitle.font-style", "font-style: italic"},
    {"styles.cite.align", "text-align: justify"},
    {"styles.cite.text-indent", "text-indent: 1.2em"},
    {"styles.cite.margin-top", "margin-top: 0.3em"},
    {"styles.cite.margin-bottom", "margin-bottom: 0.3em"},
    {"styles.cite.margin-left", "margin-left: 1em"},
    {"styles.cite.margin-right", "margin-right: 1em"},
    {"styles.cite.font-style", "font-style: italic"},
    {"styles.epigraph.align", "text-align: left"},
    {"styles.epigraph.text-indent", "text-indent: 1.2em"},
    {"styles.epigraph.margin-top", "margin-top: 0.3em"},
    {"styles.epigraph.margin-bottom", "margin-bottom: 0.3em"},
    {"styles.epigraph.margin-left", "margin-left: 15%"},
    {"styles.epigraph.margin-right", "margin-right: 1em"},
    {"styles.epigraph.font-style", "font-style: italic"},
    {"styles.pre.align", "text-align: left"},
    {"styles.pre.text-indent", "text-indent: 0em"},
    {"styles.pre.margin-top", "margin-top: 0em"},
    {"styles.pre.margin-bottom", "margin-bottom: 0em"},
    {"styles.pre.margin-left", "margin-left: 0em"},
    {"styles.pre.margin-right", "margin-right: 0em"},
    {"styles.pre.font-face", "font-family: \"Courier New\", \"Courier\", monospace"},
    {"styles.poem.align", "text-align: left"},
    {"styles.poem.text-indent", "text-indent: 0em"},
    {"styles.poem.margin-top", "margin-top: 0.3em"},
    {"styles.poem.margin-bottom", "margin-bottom: 0.3em"},
    {"styles.poem.margin-left", "margin-left: 15%"},
    {"styles.poem.margin-right", "margin-right: 1em"},
    {"styles.poem.font-style", "font-style: italic"},
    {"styles.text-author.font-style", "font-style: italic"},
    {"styles.text-author.font-weight", "font-weight: bolder"},
    {"styles.text-author.margin-left", "margin-left: 1em"},
    {"styles.link.text-decoration", "text-decoration: underline"},
    {"styles.footnote-link.font-size", "font-size: 70%"},
    {"styles.footnote-link.vertical-align", "vertical-align: super"},
    {"styles.annotation.font-size", "font-size: 90%"},
    {"styles.annotation.margin-left", "margin-left: 1em"},
    {"styles.annotation.margin-right", "margin-right: 1em"},
    {"styles.annotation.font-style", "font-style: italic"},
    {"styles.annotation.align", "text-align: justify"},
    {"styles.annotation.text-indent", "text-indent: 1.2em"},
    {"styles.footnote", "font-size: 70%"},
    {"styles.footnote-title", "font-size: 110%"},
};

// These numbers are only filled in where they are missing. One that needs limits belongs in
// kRanges or fillChoices(), or else a stored value far outside them would stay.
constexpr NumberSetting kNumbers[] = {
    kMinSizeToCache,  kBlockShrinkScale,    kInlineShrinkScale, kBlockZoomScale,
    kInlineZoomScale, kBlockShrinkMode,     kInlineShrinkMode,  kBlockZoomMode,
    kInlineZoomMode,  kBlockRenderingFlags, kFilePropsFontSize, kRenderDpi,
};

// Each switch brings its own default, and a stored choice is left as it is.
constexpr SwitchSetting kSwitches[] = {
    kAutosaveBookmarks,
    kScaleFontWithDpi,
    kEmbeddedStyles,
    kEmbeddedFonts,
    kPreformattedText,
    kViewMode,
    kFootnotes,
    kInverse,
    {"zrengine.bookmarks.icons", false},
    kKerning,
    kFloatingPunctuation,
    kShowClock,
    kShowTitle,
    kClock12Hours,
    kShowBattery,
    kBatteryPercent,
    kShowFrontLight,
    kShowBrightness,
    kShowTemperature,
    kShowPageCount,
    kShowPageNumber,
    kShowPercent,
    kChapterMarks,
    kTurboUpdate,
    kEmbeddedLanguages,
    kHyphenationEnabled,
};

// Kept apart from the list below because they are written with putColorIfAbsent() and not in the
// hexadecimal form. Moving a colour between the lists would change how it is stored.
constexpr ColorSetting kColors[] = {kSelectionColor, kCommentColor, kCorrectionColor};
// These have always been stored as "0x00FFFFFF".
constexpr ColorSetting kHexColors[] = {kTextColor, kBackgroundColor, kHeaderColor};

// A setting together with the bounds that its number must keep. The default is part of the setting
// and should lie between the two.
struct Range {
    NumberSetting setting;
    int least;
    int most;
};

// For settings where each whole number between the bounds makes sense. Where only certain steps
// are allowed, the list is in fillChoices() instead.
constexpr Range kRanges[] = {
    {kHinting, 0, 3},
    {kShaping, 0, 2},
    {kLandscapePages, 1, 2},
    {kHighlightBookmarks, 0, 2},
    {kStatusLine, 0, 2},
    {kMarginTop, 0, 300},
    {kMarginBottom, 0, 300},
    {kMarginLeft, 0, 300},
    {kMarginRight, 0, 300},
    {kHeaderFontSize, 8, 255},
    {kSpaceWidthScale, 10, 500},
    {kSpaceCondensing, 25, 100},
    {kUnusedSpaceThreshold, 0, 20},
    {kMaxAddedLetterSpacing, 0, 20},
};

// restrictToInts() takes the default as an index into the list, not as a value, so the value is
// looked up first. For the default 100 in the interline spaces 70, 75, 80, 81 and so on, the index
// is 22. A value that is not in the list would give an index one past its end, so each default
// must be one of the allowed numbers.
void restrictTo(ZRPropAccessor& settings, const Char8* key, int value, const std::vector<int>& allowed)
{
    settings.restrictToInts(key, allowed.data(), int(allowed.size()),
                            int(std::ranges::find(allowed, value) - allowed.begin()));
}

// Gives 59 percentages in rising order: 70, 75 and 80, then each one up to 120, then steps of 5 up
// to 200. The fine steps lie around 100, where small changes are wanted most often.
std::vector<int> interlineSpaces()
{
    std::vector<int> percents;
    // The step depends on the value that is being left: 80 is followed by 81, but 120 by 125.
    for (int percent = 70; percent <= 200; percent += percent >= 80 && percent < 120 ? 1 : 5)
        percents.push_back(percent);
    return percents;
}

// For settings whose default is fixed. The font size uses the other overload, since its default
// depends on the sizes that are offered.
void restrictTo(ZRPropAccessor& settings, const NumberSetting& setting, const std::vector<int>& allowed)
{
    restrictTo(settings, setting, setting.byDefault, allowed);
}

// These lists have gaps, so bounds alone would not do: for the rounded corners 130 lies between
// 120 and 140 but is not a choice. A new default in one of these settings must also appear in its
// list.
void fillChoices(ZRPropAccessor& settings)
{
    restrictTo(settings, kAntialiasing, {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11});
    restrictTo(settings, kInterlineSpace, interlineSpaces());
    restrictTo(settings, kBaseWeight,
               {100, 200, 300, 400, 425, 450, 475, 500, 525, 550, 600, 625, 650, 700, 775, 800, 850, 900, 925, 950});
    restrictTo(settings, kRoundedCorners, {0, 5, 10, 15, 20, 30, 40, 50, 60, 70, 80, 90, 100, 120, 140, 160});
    restrictTo(settings, kFullUpdateInterval, {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 14, 20, 25, 30, 35, 40, 45, 50});
}

// A face that is not installed any more gives way to one that is.
void fillFontFace(ZRPropAccessor& settings)
{
    // In order of preference. The search runs through this list and not through the installed
    // faces, so with Arial and Noto Sans installed it finds Noto Sans.
    constexpr const Char32* kPreferred[] = {U"DejaVu Sans",     U"FreeSans", U"Noto Sans",
                                            U"Liberation Sans", U"Arial",    U"Verdana"};
    // Stays empty without a font manager. Then no preferred face is found, and a face that is
    // already stored is kept, as nothing can tell whether it is there.
    String32List installed;
    if (globalFontManager)
        globalFontManager->typefaceNameList(installed);
    const auto* preferred =
        std::ranges::find_if(kPreferred, [&](const Char32* face) { return installed.contains(face); });
    // Must come before the check below, which reads the setting back and would otherwise find no
    // default in it.
    settings.putTextIfAbsent(kFontFace, preferred != std::end(kPreferred) ? *preferred : U"");
    // The list is tested for being empty first, because installed[0] needs at least one face.
    if (!installed.isEmpty() && !installed.contains(settings.valueOf(kFontFace)))
        settings.putText(kFontFace, installed[0]);
}

// Without a list of dictionaries nothing is written, so the setting stays open for a later call. A
// dictionary that is already stored is not compared with the list.
void fillHyphenation(ZRPropAccessor& settings)
{
    constexpr Char32 kEnglish[] = U"hyph-en-us.pattern";
    // The English patterns are chosen only when the list has them, and otherwise the algorithm,
    // which is named by an id in the same setting.
    if (const HyphDictionaryList* dictionaries = HyphenationManager::dictionaryList())
        settings.putTextIfAbsent(kHyphenationDictionary, dictionaries->findById(kEnglish) ? kEnglish : U"@algorithm");
}

} // namespace

// Works on the properties that are passed in and changes nothing in the view, from which it takes
// only the list of font sizes. Plain defaults are filled in first, then come the settings whose
// stored values are also checked.
void LVDocView::fillDefaultProps(const PropsHandle& props) const
{
    for (const TextSetting& setting : kTexts)
        props->putTextIfAbsent8(setting, setting.byDefault);
    for (const NumberSetting& setting : kNumbers)
        props->putIntIfAbsent(setting, setting.byDefault);
    for (const SwitchSetting& setting : kSwitches)
        props->putBoolIfAbsent(setting, setting.byDefault);
    for (const ColorSetting& setting : kColors)
        props->putColorIfAbsent(setting, setting.byDefault);
    for (const ColorSetting& setting : kHexColors)
        props->putHexIfAbsent(setting, int(setting.byDefault));
    // Unlike the loops above, this one can also change a number that is already stored.
    for (const Range& range : kRanges)
        props->clampInt(range.setting, range.least, range.most, range.setting.byDefault);
    fillChoices(*props);
    // The default is the size two thirds up the list: of 10 sizes it is index 6, the seventh. The
    // index stays inside any list that isn't empty, and an empty one has no element to take, hence
    // the test. As the default comes from the list itself, restrictTo() is sure to find it.
    if (!_fontSizes.empty())
        restrictTo(*props, kFontSize, _fontSizes[2 * _fontSizes.size() / 3], _fontSizes);
    fillFontFace(*props);
    fillHyphenation(*props);
}
