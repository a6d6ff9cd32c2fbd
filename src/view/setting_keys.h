// The names of the settings that the view reads. Their defaults stand in view_defaults.cpp, their effects in
// view_settings.cpp.
#pragma once

namespace Setting {

// -- fonts ------------------------------------------------------------------------------------------------------------

constexpr char kFontFace[] = "font.face.default";
// A setting is found by the quoted text, not by the constant's name. Renaming the constant is a
// matter for the code alone, but changing the text makes the view look for another setting, and a
// value saved under the old text is no longer found.
constexpr char kFontSize[] = "zrengine.font.size";
constexpr char kBaseWeight[] = "font.face.base.weight";
constexpr char kEmbolden[] = "font.face.weight.embolden";       // the same as a share of the way to bold; it wins
constexpr char kFallbackFace[] = "zrengine.font.fallback.face"; // asked before those of the list
// Differs from the key above by its last letter only, and that key is a prefix of this one.
// Compare keys whole, or a test for the single face will also match the list.
constexpr char kFallbackFaces[] = "zrengine.font.fallback.faces";
constexpr char kAntialiasing[] = "font.antialiasing.mode";
constexpr char kHinting[] = "font.hinting.mode";
constexpr char kShaping[] = "font.shaping.mode";
constexpr char kKerning[] = "font.kerning.enabled";
// These are arrays, so sizeof counts the closing zero: 11 here for 10 characters. Compare them by
// content, since comparing the arrays themselves would compare addresses.
constexpr char kGamma[] = "font.gamma";

// -- colours ----------------------------------------------------------------------------------------------------------

constexpr char kTextColor[] = "font.color.default";
constexpr char kBackgroundColor[] = "background.color.default";
// Shares its stem with the header's font keys further down, though it is listed with the colours.
constexpr char kHeaderColor[] = "zrengine.page.header.font.color";
constexpr char kInverse[] = "zrengine.display.inverse";
constexpr char kHighlightBookmarks[] = "zrengine.highlight.bookmarks";
// Lies beside the bookmark keys, not below them: a search by the text of kHighlightBookmarks finds
// the comment and correction colours, but not this one.
constexpr char kSelectionColor[] = "zrengine.highlight.selection.color";
constexpr char kCommentColor[] = "zrengine.highlight.bookmarks.color.comment";
constexpr char kCorrectionColor[] = "zrengine.highlight.bookmarks.color.correction";

// -- the page ---------------------------------------------------------------------------------------------------------

constexpr char kViewMode[] = "zrengine.page.view.mode";
// The groups go by subject, not by prefix, so a "window." key can stand among those of
// "zrengine.page.".
constexpr char kLandscapePages[] = "window.landscape.pages";
constexpr char kMarginLeft[] = "zrengine.page.margin.left";
constexpr char kMarginTop[] = "zrengine.page.margin.top";
constexpr char kMarginRight[] = "zrengine.page.margin.right";
constexpr char kMarginBottom[] = "zrengine.page.margin.bottom";
constexpr char kRoundedCorners[] = "zrengine.rounded.corners.margin";
constexpr char kInterlineSpace[] = "zrengine.interline.space";
constexpr char kRenderDpi[] = "zrengine.render.dpi";
// The stem "zrengine.render." isn't confined to this group; the block rendering flags and the DOM
// version use it too.
constexpr char kScaleFontWithDpi[] = "zrengine.render.scale.font.with.dpi";

// -- the header -------------------------------------------------------------------------------------------------------

constexpr char kHeaderFontFace[] = "zrengine.page.header.font.face";
constexpr char kHeaderFontSize[] = "zrengine.page.header.font.size";
// Separate from kEmbolden despite the same last part; the header's font has keys of its own.
constexpr char kHeaderEmbolden[] = "zrengine.page.header.font.embolden";
constexpr char kChapterMarks[] = "zrengine.page.header.chapter.marks";
// Not the parent of the keys below. They share "window.status." with it, but none begins with its
// full text.
constexpr char kStatusLine[] = "window.status.line";
constexpr char kShowTitle[] = "window.status.title";
// Here the key is a prefix of others: "window.status.clock" also begins the two clock format keys.
// The battery and front light keys are built the same way.
constexpr char kShowClock[] = "window.status.clock";
// The same choice can arrive under kClockFormat, so code that changes how one is handled has to
// consider the other.
constexpr char kClock12Hours[] = "window.status.clock.12hours";
constexpr char kClockFormat[] = "window.status.clock.format"; // the settings menu's name for the same
constexpr char kShowBattery[] = "window.status.battery";
constexpr char kBatteryPercent[] = "window.status.battery.percent";
constexpr char kShowFrontLight[] = "window.status.frontlight";
constexpr char kShowBrightness[] = "window.status.frontlight.brightness";
constexpr char kShowTemperature[] = "window.status.frontlight.temperature";
constexpr char kShowPageNumber[] = "window.status.pos.page.number";
constexpr char kShowPageCount[] = "window.status.pos.page.count";
constexpr char kShowPercent[] = "window.status.pos.percent";
constexpr char kShowChapterRemains[] = "window.status.pos.chapter.page.remains";

// -- the document -----------------------------------------------------------------------------------------------------

constexpr char kEmbeddedStyles[] = "zrengine.doc.embedded.styles.enabled";
constexpr char kEmbeddedFonts[] = "zrengine.doc.embedded.fonts.enabled";
constexpr char kNonLinearPageBreak[] = "zrengine.doc.nonlinear.pagebreak.force";
// This header fixes names only, not the types of values. Endings such as ".enabled" aren't used
// throughout, so look at the default before reading a value.
constexpr char kFootnotes[] = "zrengine.footnotes";
constexpr char kPreformattedText[] = "zrengine.file.txt.preformatted";
constexpr char kFloatingPunctuation[] = "zrengine.style.floating.punctuation.enabled";
// From here to kMaxAddedLetterSpacing the keys end in "percent", a unit that the constants' names
// leave out. The key of kTracking names no unit.
constexpr char kSpaceWidthScale[] = "zrengine.style.space.width.scale.percent";
constexpr char kSpaceExpanding[] = "zrengine.style.space.expanding.percent";
constexpr char kSpaceCondensing[] = "zrengine.style.space.condensing.percent";
constexpr char kUnusedSpaceThreshold[] = "zrengine.style.unused.space.threshold.percent";
constexpr char kMaxAddedLetterSpacing[] = "zrengine.style.max.added.letter.spacing.percent";
constexpr char kTracking[] = "zrengine.style.tracking";
constexpr char kBlockRenderingFlags[] = "zrengine.render.block.rendering.flags";
// The underscores belong to the last part: split at the dots, the key has three parts, not five.
constexpr char kRequestedDomVersion[] = "zrengine.render.requested_dom_version";
// Only the start of a key, with its dot included; the rest must be appended before a lookup,
// without a second dot.
constexpr char kStylesPrefix[] = "styles.";
constexpr char kMinSizeToCache[] = "zrengine.cache.filesize.min";
constexpr char kCacheValidation[] = "zrengine.cache.validation.enabled";

// -- language ---------------------------------------------------------------------------------------------------------

constexpr char kHyphenationDictionary[] = "zrengine.hyphenation.directory";
constexpr char kHyphenLeftMinimum[] = "zrengine.hyphenation.left.hyphen.min";
constexpr char kHyphenRightMinimum[] = "zrengine.hyphenation.right.hyphen.min";
constexpr char kTrustSoftHyphens[] = "zrengine.hyphenation.trust.soft.hyphens";
constexpr char kMainLanguage[] = "zrengine.textlang.main.lang";
constexpr char kEmbeddedLanguages[] = "zrengine.textlang.embedded.langs.enabled";
// The stem "zrengine.textlang.hyphenation." is distinct from "zrengine.hyphenation." above. Soft
// hyphens have a setting under each, kTrustSoftHyphens there and kSoftHyphensOnly here, and they
// are easily mixed up.
constexpr char kHyphenationEnabled[] = "zrengine.textlang.hyphenation.enabled";
constexpr char kSoftHyphensOnly[] = "zrengine.textlang.hyphenation.soft.hyphens.only";
constexpr char kForceAlgorithm[] = "zrengine.textlang.hyphenation.force.algorithmic";

// -- only given their defaults here -----------------------------------------------------------------------------------

constexpr char kAutosaveBookmarks[] = "zrengine.autosave.bookmarks";
constexpr char kFullUpdateInterval[] = "zrengine.display.full.update.interval";
constexpr char kTurboUpdate[] = "zrengine.display.turbo.update";
// Begins with "zrq.", so a search for "zrengine." misses it.
constexpr char kFilePropsFontSize[] = "zrq.file.props.font.size";

} // namespace Setting
