// The settings: the name under which each is stored, and what holds while the settings don't say.
// view/view_defaults.cpp tells which values are allowed, view/view_settings.cpp what those of the view do.
// Elsewhere stand only the names of the many text styles (view/view_defaults.cpp) and tap zones (app/tap_actions.h).
#pragma once

#include "core/properties/properties.h"

namespace Setting {

// -- fonts ------------------------------------------------------------------------------------------------------------

constexpr TextSetting kFontFace{"font.face.default", "DejaVu Sans"};
// The constants without a type of their own hold just a name, so whoever reads such a setting has
// to bring the value for the case that nothing is stored. In all of them the quoted name is what
// ties a constant to what users have already saved: the constant may be renamed freely, but with a
// changed string the old stored value is no longer found and the default takes over without a
// word.
constexpr char kFontSize[] = "zrengine.font.size";
// 400 is the regular weight on the usual scale of font weights, on which 700 is bold. This setting
// holds a weight itself, kEmbolden a share, so the two numbers can't be exchanged.
constexpr NumberSetting kBaseWeight{"font.face.base.weight", 400};
constexpr char kEmbolden[] = "font.face.weight.embolden";       // the same as a share of the way to bold; it wins
constexpr char kFallbackFace[] = "zrengine.font.fallback.face"; // asked before those of the list
// The compiler joins the three literals into one text. That's why each of the first two ends in a
// semicolon and a space: without them the last face of one line and the first of the next would
// run together into a name that no font has.
constexpr TextSetting kFallbackFaces{
    "zrengine.font.fallback.faces",
    "DejaVu Sans; TeX Gyre Termes Math; Noto Color Emoji; Droid Sans Fallback; Noto Sans CJK SC; Noto Sans Arabic UI; "
    "Noto Sans Devanagari UI; FreeSans; FreeSerif; Noto Serif; Noto Sans; Arial Unicode MS"};
constexpr NumberSetting kAntialiasing{"font.antialiasing.mode", 2}; // for letters of all sizes
constexpr NumberSetting kHinting{"font.hinting.mode", 0};
constexpr NumberSetting kShaping{"font.shaping.mode", 1};
constexpr SwitchSetting kKerning{"font.kerning.enabled", false};
// Kept as text because it's a fraction, so its reader has to parse it. As an exponent 1.0 changes
// nothing.
constexpr TextSetting kGamma{"font.gamma", "1.0"};

// -- colours ----------------------------------------------------------------------------------------------------------

constexpr ColorSetting kTextColor{"font.color.default", 0x000000};
constexpr ColorSetting kBackgroundColor{"background.color.default", 0xFFFFFF};
// The one colour here whose top byte is set. Its lower 24 bits are the same black as kTextColor's,
// yet 0xFF000000 and 0x000000 are different numbers, so the two defaults don't compare equal.
constexpr ColorSetting kHeaderColor{"zrengine.page.header.font.color", 0xFF000000};
constexpr SwitchSetting kInverse{"zrengine.display.inverse", false};
constexpr NumberSetting kHighlightBookmarks{"zrengine.highlight.bookmarks", 2};
// Three equal parts of 0xC0 make a light grey, whichever order the parts are read in.
constexpr ColorSetting kSelectionColor{"zrengine.highlight.selection.color", 0xC0C0C0};
constexpr ColorSetting kCommentColor{"zrengine.highlight.bookmarks.color.comment", 0xA08020};
constexpr ColorSetting kCorrectionColor{"zrengine.highlight.bookmarks.color.correction", 0xA04040};

// -- the page ---------------------------------------------------------------------------------------------------------

constexpr SwitchSetting kViewMode{"zrengine.page.view.mode", true};
constexpr NumberSetting kLandscapePages{"window.landscape.pages", 2};
// The four sides are stored apart and share nothing but the number 8. Whoever changes the default
// margin has to change it four times, or the page sits off centre.
constexpr NumberSetting kMarginLeft{"zrengine.page.margin.left", 8};
constexpr NumberSetting kMarginTop{"zrengine.page.margin.top", 8};
constexpr NumberSetting kMarginRight{"zrengine.page.margin.right", 8};
constexpr NumberSetting kMarginBottom{"zrengine.page.margin.bottom", 8};
constexpr NumberSetting kRoundedCorners{"zrengine.rounded.corners.margin", 0};
constexpr NumberSetting kInterlineSpace{"zrengine.interline.space", 100};
// 96 to the inch is the density on which CSS bases its pixel: a length of 12 points, a sixth of an
// inch, comes to 16 pixels.
constexpr NumberSetting kRenderDpi{"zrengine.render.dpi", 96};
constexpr SwitchSetting kScaleFontWithDpi{"zrengine.render.scale.font.with.dpi", false};

// -- the header -------------------------------------------------------------------------------------------------------

constexpr TextSetting kHeaderFontFace{"zrengine.page.header.font.face", "Arial Narrow, Arial, DejaVu Sans"};
constexpr NumberSetting kHeaderFontSize{"zrengine.page.header.font.size", 22};
constexpr SwitchSetting kHeaderEmbolden{"zrengine.page.header.font.embolden", false};
constexpr SwitchSetting kChapterMarks{"zrengine.page.header.chapter.marks", true};
// A number, unlike the switches that follow it, so it can tell more than two cases apart.
constexpr NumberSetting kStatusLine{"window.status.line", 0};
constexpr SwitchSetting kShowTitle{"window.status.title", true};
constexpr SwitchSetting kShowClock{"window.status.clock", true};
// The same choice is also stored under kClockFormat. Code that changes one of the two has to think
// of the other, or the menu and the clock may disagree.
constexpr SwitchSetting kClock12Hours{"window.status.clock.12hours", false};
constexpr char kClockFormat[] = "window.status.clock.format"; // the settings menu's name for the same
constexpr SwitchSetting kShowBattery{"window.status.battery", true};
// The dots in the stored names suggest a tree, but nothing here links this switch to kShowBattery:
// either can be on while the other is off. The same goes for kShowBrightness and kShowTemperature
// beside kShowFrontLight.
constexpr SwitchSetting kBatteryPercent{"window.status.battery.percent", false};
constexpr SwitchSetting kShowFrontLight{"window.status.frontlight", false};
constexpr SwitchSetting kShowBrightness{"window.status.frontlight.brightness", false};
constexpr SwitchSetting kShowTemperature{"window.status.frontlight.temperature", false};
constexpr SwitchSetting kShowPageNumber{"window.status.pos.page.number", true};
constexpr SwitchSetting kShowPageCount{"window.status.pos.page.count", true};
constexpr SwitchSetting kShowPercent{"window.status.pos.percent", false};
constexpr SwitchSetting kShowChapterRemains{"window.status.pos.chapter.page.remains", false};

// -- the document -----------------------------------------------------------------------------------------------------

constexpr SwitchSetting kEmbeddedStyles{"zrengine.doc.embedded.styles.enabled", true};
constexpr SwitchSetting kEmbeddedFonts{"zrengine.doc.embedded.fonts.enabled", true};
constexpr SwitchSetting kNonLinearPageBreak{"zrengine.doc.nonlinear.pagebreak.force", false};
constexpr SwitchSetting kFootnotes{"zrengine.footnotes", true};
constexpr SwitchSetting kPreformattedText{"zrengine.file.txt.preformatted", false};
constexpr SwitchSetting kFloatingPunctuation{"zrengine.style.floating.punctuation.enabled", true};
// A percentage, as the stored name says, so 100 stands for a factor of one and has to be divided
// by 100 before it multiplies a width.
constexpr NumberSetting kSpaceWidthScale{"zrengine.style.space.width.scale.percent", 100};
constexpr NumberSetting kSpaceExpanding{"zrengine.style.space.expanding.percent", 100};
constexpr NumberSetting kSpaceCondensing{"zrengine.style.space.condensing.percent", 50};
constexpr NumberSetting kUnusedSpaceThreshold{"zrengine.style.unused.space.threshold.percent", 5};
constexpr NumberSetting kMaxAddedLetterSpacing{"zrengine.style.max.added.letter.spacing.percent", 0};
// The settings above it have percent in their stored names; this one doesn't, so it shouldn't be
// taken for a percentage on the strength of its neighbours.
constexpr NumberSetting kTracking{"zrengine.style.tracking", 0};
// The 31 lower bits are all set and the top one is clear, which is the largest signed 32-bit
// number. A flag newly given to one of these bits is therefore on by default.
constexpr NumberSetting kBlockRenderingFlags{"zrengine.render.block.rendering.flags", 0x7FFFFFFF};
constexpr char kRequestedDomVersion[] = "zrengine.render.requested_dom_version";
// The beginning of many names, not a name itself. The dot belongs to it, so the rest is added
// without another. It has 7 characters, but sizeof gives 8, as it counts the ending 0.
constexpr char kStylesPrefix[] = "styles.";
constexpr NumberSetting kMinSizeToCache{"zrengine.cache.filesize.min", 300000};
constexpr SwitchSetting kCacheValidation{"zrengine.cache.validation.enabled", true};

// -- pictures: how far they are scaled, each to fit and to fill
// ---------------------------------------------------------

constexpr NumberSetting kBlockShrinkMode{"zrengine.image.scaling.zoomout.block.mode", 2};
constexpr NumberSetting kBlockShrinkScale{"zrengine.image.scaling.zoomout.block.scale", 2};
constexpr NumberSetting kInlineShrinkMode{"zrengine.image.scaling.zoomout.inline.mode", 2};
constexpr NumberSetting kInlineShrinkScale{"zrengine.image.scaling.zoomout.inline.scale", 0};
constexpr NumberSetting kBlockZoomMode{"zrengine.image.scaling.zoomin.block.mode", 2};
constexpr NumberSetting kBlockZoomScale{"zrengine.image.scaling.zoomin.block.scale", 2};
constexpr NumberSetting kInlineZoomMode{"zrengine.image.scaling.zoomin.inline.mode", 2};
constexpr NumberSetting kInlineZoomScale{"zrengine.image.scaling.zoomin.inline.scale", 0};

// -- language ---------------------------------------------------------------------------------------------------------

constexpr char kHyphenationDictionary[] = "zrengine.hyphenation.directory";
constexpr NumberSetting kHyphenLeftMinimum{"zrengine.hyphenation.left.hyphen.min", 0};
constexpr NumberSetting kHyphenRightMinimum{"zrengine.hyphenation.right.hyphen.min", 0};
// Not to be confused with kSoftHyphensOnly, whose stored name lies under textlang: both concern
// soft hyphens, but they are two settings with two values.
constexpr SwitchSetting kTrustSoftHyphens{"zrengine.hyphenation.trust.soft.hyphens", false};
constexpr char kMainLanguage[] = "zrengine.textlang.main.lang";
constexpr SwitchSetting kEmbeddedLanguages{"zrengine.textlang.embedded.langs.enabled", false};
constexpr SwitchSetting kHyphenationEnabled{"zrengine.textlang.hyphenation.enabled", true};
// This switch and kForceAlgorithm are stored independently, so both can be on at once, and also
// while kHyphenationEnabled is off. The code that reads them has to decide which goes first.
constexpr SwitchSetting kSoftHyphensOnly{"zrengine.textlang.hyphenation.soft.hyphens.only", false};
constexpr SwitchSetting kForceAlgorithm{"zrengine.textlang.hyphenation.force.algorithmic", false};

// -- the application -----------------------------------------------------------------------------------

constexpr SwitchSetting kAutosaveBookmarks{"zrengine.autosave.bookmarks", true};
constexpr NumberSetting kFullUpdateInterval{"zrengine.display.full.update.interval", 1};
constexpr SwitchSetting kTurboUpdate{"zrengine.display.turbo.update", false};
constexpr NumberSetting kFilePropsFontSize{"zrq.file.props.font.size", 22};

// -- start-up ---------------------------------------------------------------------------------------------------------

constexpr char kKeyMapFile[] = "app.keymap.file";
constexpr char kSkinFile[] = "app.skin.file";
// The name asks for bits per pixel, and 0 is no depth that a buffer can have, so the default
// mustn't go into a calculation of sizes.
constexpr NumberSetting kBufferDepth{"zrq.quorvel.buffer.bpp", 0};
// This name begins with quorvel, not with zrq.quorvel like its neighbours, so a search by that
// prefix misses it.
constexpr NumberSetting kCustomTheme{"quorvel.system.custom_theme", 0};

// -- the screen and the sensor ----------------------------------------------------------------------------------------

constexpr char kOrientation[] = "zrq.quorvel.orientation"; // in quarter turns
constexpr NumberSetting kRotateMode{"zrq.quorvel.rotate_mode", 1};
constexpr NumberSetting kRotateAngle{"zrq.quorvel.rotate_angle", 2};
// The unit stands in the constant's name alone, not in the stored one. A timer that counts
// milliseconds needs 5 * 60 * 1000 = 300000.
constexpr NumberSetting kStandbyMinutes{"zrengine.display.standby", 5};

// -- tap zones --------

// In percent of the window; the last column and row take the rest.
constexpr NumberSetting kTapZoneLeftWidth{"app.tapzone.width.1", 33};
constexpr NumberSetting kTapZoneMiddleWidth{"app.tapzone.width.2", 33};
// The same for the rows: a height of 800 gives 264, 264 and 272.
constexpr NumberSetting kTapZoneUpperHeight{"app.tapzone.height.1", 33};
constexpr NumberSetting kTapZoneMiddleHeight{"app.tapzone.height.2", 33};

// -- gestures ---------------------------------------------------------------------------------------------------------

constexpr NumberSetting kSwipeTurnsPage{"window.swipes.pageturn", 1};
constexpr NumberSetting kSwipeChangesLight{"window.swipes.frontlight", 2};
constexpr NumberSetting kPinchZooms{"window.pinch.zoom", 1};

// -- the device's dictionaries ----------------------------------------------------------------------------------------

constexpr char kDictionary[] = "zrq.quorvel.dictionary";
// The stored names say dict here and dictionary above, so the settings of this group have no
// longer prefix in common than zrq.quorvel.dict without a dot.
constexpr NumberSetting kDictionaryPages{"zrq.quorvel.dict.pages", 1};
constexpr SwitchSetting kAutoTranslate{"zrq.quorvel.dict.auto", true};

// -- updates ----------------------------------------------------------------------------------------------------------

constexpr NumberSetting kOtaAutoCheck{"zrq.ota.auto.check", 1};

} // namespace Setting
