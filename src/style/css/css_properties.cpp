/*
 * Holds the vocabulary of CSS properties and looks words up in it. matchPropertyName finds the row
 * for the name at the cursor; the row says which grammar reads the value, which field it sets, and
 * which keywords, length options or font feature bits the grammar is given. In the keyword lists
 * the order is data, as places are matched with enum values and bits. Words that do not fit such a
 * list stand in tables of word and value pairs, behind the three other matchers.
 */
#include "style/css/css_properties.h"

#include <algorithm>

#include "graphics/fonts/font_modes.h"

namespace {

using Field = ImportanceBit;
using Grammar = ValueGrammar;
using Keyword = std::string_view;

// clang-format off
constexpr Keyword kDisplay[] = {
    "inherit", "ruby", "run-in", "inline", "block", "-zr-list-item-final", "list-item", "inline-block", "inline-table",
    "table", "table-row-group", "table-header-group", "table-footer-group", "table-row", "table-column-group",
    "table-column", "table-cell", "table-caption", "none"};
constexpr Keyword kWhiteSpace[] = {"inherit", "normal", "nowrap", "pre-line", "pre", "pre-wrap", "break-spaces"};
constexpr Keyword kTextAlignLast[] = {
    "inherit", "left", "right", "center", "justify", "start", "end", "auto", "-zr-left-if-not-first",
    "-zr-right-if-not-first", "-zr-center-if-not-first", "-zr-justify-if-not-first", "-zr-start-if-not-first",
    "-zr-end-if-not-first"};
// TextAlign::Auto serves as an index here: with "auto" at place 7, text-align keeps the seven
// words from "inherit" to "end". A word put in before "auto" needs the same step in the enum.
constexpr KeywordList kTextAlign = KeywordList(kTextAlignLast).first(size_t(TextAlign::Auto));
constexpr Keyword kTextDecoration[] = {"inherit", "none", "underline", "overline", "line-through", "blink"};
constexpr Keyword kTextTransform[] = {"inherit", "none", "uppercase", "lowercase", "capitalize", "full-width"};
constexpr Keyword kVerticalAlign[] = {
    "inherit", "baseline", "sub", "super", "top", "text-top", "middle", "bottom", "text-bottom"};
constexpr Keyword kFontFamily[] = {"inherit", "serif", "sans-serif", "cursive", "fantasy", "monospace"};
constexpr Keyword kFontStyle[] = {"inherit", "normal", "italic", "oblique"};
// A word's place is not its weight: "100" is at place 5 and "900" at 13, because "inherit" and
// four named weights come before.
constexpr Keyword kFontWeight[] = {
    "inherit", "normal", "bold", "bolder", "lighter", "100", "200", "300", "400", "500", "600", "700", "800", "900"};
constexpr Keyword kPageBreak[] = {"inherit", "auto", "avoid", "always", "left", "right", "page", "recto", "verso"};
// Cut before "always", which leaves "inherit", "auto" and "avoid": a break inside can be avoided
// but not forced.
constexpr KeywordList kPageBreakInside = KeywordList(kPageBreak).first(size_t(PageBreak::Always));
constexpr Keyword kListStyleType[] = {
    "inherit", "disc", "circle", "square", "decimal", "lower-roman", "upper-roman", "lower-alpha", "upper-alpha",
    "none"};
constexpr Keyword kListStylePosition[] = {"inherit", "inside", "outside"};
// Place 0 is "solid" here, not "inherit", which this list lacks; "none" comes last.
constexpr Keyword kBorderStyle[] = {
    "solid", "dotted", "dashed", "double", "groove", "ridge", "inset", "outset", "none"};
// "initial" and "inherit" come last, so place 0 is "repeat", the initial value in CSS.
constexpr Keyword kBackgroundRepeat[] = {"repeat", "repeat-x", "repeat-y", "no-repeat", "initial", "inherit"};
constexpr Keyword kBorderCollapse[] = {"separate", "collapse", "initial", "inherit"};
// With "inherit" at place 0, each number stands at the place of its own value: "3" is at place 3.
// Ten lines or more have no keyword.
constexpr Keyword kLineCount[] = {"inherit", "1", "2", "3", "4", "5", "6", "7", "8", "9"};
constexpr Keyword kFloat[] = {"inherit", "none", "left", "right"};
constexpr Keyword kClear[] = {"inherit", "none", "left", "right", "both"};
constexpr Keyword kDirection[] = {"inherit", "unset", "ltr", "rtl"};
constexpr Keyword kVisibility[] = {"inherit", "visible", "hidden", "collapse"};
constexpr Keyword kLineBreak[] = {"inherit", "auto", "normal", "loose", "strict", "anywhere"};
constexpr Keyword kWordBreak[] = {"inherit", "normal", "break-word", "break-all", "keep-all"};

// By their bits, a byte to a line.
constexpr Keyword kFontVariant[] = {
    "no-common-ligatures", "no-contextual", "discretionary-ligatures", "no-discretionary-ligatures",
        "historical-ligatures", "no-historical-ligatures", "historical-forms", "ruby",
    "small-caps", "all-small-caps", "petite-caps", "all-petite-caps", "unicase", "titling-caps", "super", "sub",
    "lining-nums", "oldstyle-nums", "proportional-nums", "tabular-nums", "slashed-zero", "ordinal",
        "diagonal-fractions", "stacked-fractions",
    "simplified", "traditional", "full-width", "proportional-width", "jis78", "jis83", "jis04"};
// The empty entries only hold places, eight to a line: "toc-level1" is at 8,
// "text-selection-inline" at 16, "noteref" at 24. Removing one moves all later words to other
// places; a new word can fill one.
constexpr Keyword kHints[] = {
    "none", "strut-confined", "fit-glyphs", "", "", "", "", "",
    "toc-level1", "toc-level2", "toc-level3", "toc-level4", "toc-level5", "toc-level6", "toc-ignore", "",
    "text-selection-inline", "text-selection-block", "text-selection-skip", "footnote-inpage", "", "", "", "",
    "noteref", "noteref-ignore", "footnote", "footnote-ignore"};
// clang-format on

constexpr int fontFeatureNamed(std::string_view keyword)
{
    // The place in kFontVariant is the bit: "small-caps" at place 8 gives 1 << 8 = 0x100. A word
    // not in the list gives bit 31, one past the 31 words, and so equals no feature.
    return 1 << (std::ranges::find(kFontVariant, keyword) - kFontVariant);
}
// Petite caps are treated as small caps: 0x100 | 0x400 = 0x500. If a word of kFontVariant moves
// without the constant, the build stops here.
static_assert(kFeatureSmallCaps == (fontFeatureNamed("small-caps") | fontFeatureNamed("petite-caps")));
static_assert(kFeatureAllSmallCaps == (fontFeatureNamed("all-small-caps") | fontFeatureNamed("all-petite-caps")));

// Each mask holds the bits of the words that one group of font-variant properties may use. Here
// they are places 0 to 5, from "no-common-ligatures" to "no-historical-ligatures". The six masks
// share no bit and together cover all 31 words, so a new word needs a bit in one of them.
constexpr uint32_t kLigatureVariants = 0x0000003F;
constexpr uint32_t kAlternateVariants = 0x00000040;
constexpr uint32_t kCapsVariants = 0x00003F00;
constexpr uint32_t kPositionVariants = 0x0000C000;
constexpr uint32_t kNumericVariants = 0x00FF0000;
// Places 24 to 30, and also 0x80 for "ruby", which sits at place 7 in the first byte.
constexpr uint32_t kEastAsianVariants = 0x7F000080;

// Padding takes percentages but, unlike kOffset and kMargin, does not ask for negative values.
constexpr LengthOptions kPadding = {.allowPercent = true};
constexpr LengthOptions kOffset = {.allowPercent = true, .allowNegative = true};
constexpr LengthOptions kMargin = {.allowPercent = true, .allowNegative = true, .allowAuto = true};
constexpr LengthOptions kSize = {.allowPercent = true, .allowAuto = true};
constexpr LengthOptions kSizeLimit = {.allowPercent = true, .allowAuto = true, .allowNone = true};
// For line-height and letter-spacing, which both know "normal".
constexpr LengthOptions kSpacing = {.allowPercent = true, .allowNormal = true};
constexpr LengthOptions kFontSize = {.allowPercent = true, .allowFontSizeKeywords = true};
constexpr LengthOptions kImageSize = {.allowPercent = true, .allowAuto = true, .allowContainCover = true};

// The columns are name, grammar, field, keywords, length options and feature mask; a {} skips one
// that the grammar does not need. Properties with the same meaning, such as "hyphens" and
// "adobe-hyphenate", are rows with the same field. A shorthand names one field, as "margin" does
// with MarginLeft, or none, as "border" does. The font-variant rows share a field and a keyword
// list and are told apart by the mask. The order of rows is free as long as no name occurs twice.
constexpr StyleProperty kProperties[] = {
    {"display", Grammar::display, Field::Display, kDisplay},
    {"visibility", Grammar::keyword, Field::Visibility, kVisibility},
    {"float", Grammar::keyword, Field::FloatSide, kFloat},
    {"clear", Grammar::keyword, Field::Clear, kClear},
    {"content", Grammar::content, Field::Content},

    {"color", Grammar::color, Field::Color},
    {"direction", Grammar::keyword, Field::Direction, kDirection},
    {"white-space", Grammar::keyword, Field::WhiteSpace, kWhiteSpace},
    {"text-align", Grammar::textAlign, Field::TextAlign, kTextAlign},
    {"text-align-last", Grammar::keyword, Field::TextAlignLast, kTextAlignLast},
    {"-epub-text-align-last", Grammar::keyword, Field::TextAlignLast, kTextAlignLast},
    {"text-decoration", Grammar::keyword, Field::TextDecoration, kTextDecoration},
    {"-epub-text-decoration", Grammar::keyword, Field::TextDecoration, kTextDecoration},
    {"text-transform", Grammar::keyword, Field::TextTransform, kTextTransform},
    {"text-indent", Grammar::textIndent, Field::TextIndent, {}, kOffset},
    {"vertical-align", Grammar::verticalAlign, Field::VerticalAlign, kVerticalAlign, kOffset},
    {"line-height", Grammar::length, Field::LineHeight, {}, kSpacing},
    {"letter-spacing", Grammar::length, Field::LetterSpacing, {}, kSpacing},

    {"hyphens", Grammar::hyphens, Field::Hyphenate},
    {"hyphenate", Grammar::hyphens, Field::Hyphenate},
    {"-webkit-hyphens", Grammar::hyphens, Field::Hyphenate},
    {"-epub-hyphens", Grammar::hyphens, Field::Hyphenate},
    {"adobe-hyphenate", Grammar::hyphens, Field::Hyphenate},
    {"adobe-text-layout", Grammar::hyphens, Field::Hyphenate},
    {"line-break", Grammar::keyword, Field::LineBreak, kLineBreak},
    {"-epub-line-break", Grammar::keyword, Field::LineBreak, kLineBreak},
    {"-webkit-line-break", Grammar::keyword, Field::LineBreak, kLineBreak},
    {"word-break", Grammar::keyword, Field::WordBreak, kWordBreak},

    {"font-family", Grammar::fontFamily, Field::FontFamily, kFontFamily},
    {"font-size", Grammar::length, Field::FontSize, {}, kFontSize},
    {"font-style", Grammar::keyword, Field::FontStyle, kFontStyle},
    {"font-weight", Grammar::keyword, Field::FontWeight, kFontWeight},
    {"font-variant", Grammar::fontVariant, Field::FontFeatures, kFontVariant},
    {"font-variant-ligatures", Grammar::fontVariant, Field::FontFeatures, kFontVariant, {}, kLigatureVariants},
    {"-webkit-font-variant-ligatures", Grammar::fontVariant, Field::FontFeatures, kFontVariant, {}, kLigatureVariants},
    {"font-variant-caps", Grammar::fontVariant, Field::FontFeatures, kFontVariant, {}, kCapsVariants},
    {"font-variant-position", Grammar::fontVariant, Field::FontFeatures, kFontVariant, {}, kPositionVariants},
    {"font-variant-numeric", Grammar::fontVariant, Field::FontFeatures, kFontVariant, {}, kNumericVariants},
    {"font-variant-east-asian", Grammar::fontVariant, Field::FontFeatures, kFontVariant, {}, kEastAsianVariants},
    {"font-variant-alternates", Grammar::fontVariant, Field::FontFeatures, kFontVariant, {}, kAlternateVariants},

    {"width", Grammar::length, Field::Width, {}, kSize},
    {"height", Grammar::length, Field::Height, {}, kSize},
    {"min-width", Grammar::length, Field::MinWidth, {}, kSizeLimit},
    {"min-height", Grammar::length, Field::MinHeight, {}, kSizeLimit},
    {"max-width", Grammar::length, Field::MaxWidth, {}, kSizeLimit},
    {"max-height", Grammar::length, Field::MaxHeight, {}, kSizeLimit},
    {"margin", Grammar::boxLengths, Field::MarginLeft, {}, kMargin},
    {"margin-left", Grammar::length, Field::MarginLeft, {}, kMargin},
    {"margin-right", Grammar::length, Field::MarginRight, {}, kMargin},
    {"margin-top", Grammar::length, Field::MarginTop, {}, kMargin},
    {"margin-bottom", Grammar::length, Field::MarginBottom, {}, kMargin},
    {"padding", Grammar::boxLengths, Field::PaddingLeft, {}, kPadding},
    {"padding-left", Grammar::length, Field::PaddingLeft, {}, kPadding},
    {"padding-right", Grammar::length, Field::PaddingRight, {}, kPadding},
    {"padding-top", Grammar::length, Field::PaddingTop, {}, kPadding},
    {"padding-bottom", Grammar::length, Field::PaddingBottom, {}, kPadding},

    {"page-break-before", Grammar::keyword, Field::PageBreakBefore, kPageBreak},
    {"page-break-after", Grammar::keyword, Field::PageBreakAfter, kPageBreak},
    {"page-break-inside", Grammar::keyword, Field::PageBreakInside, kPageBreakInside},
    {"break-before", Grammar::keyword, Field::PageBreakBefore, kPageBreak},
    {"break-after", Grammar::keyword, Field::PageBreakAfter, kPageBreak},
    {"break-inside", Grammar::keyword, Field::PageBreakInside, kPageBreakInside},
    {"orphans", Grammar::keyword, Field::Orphans, kLineCount},
    {"widows", Grammar::keyword, Field::Widows, kLineCount},

    {"list-style", Grammar::listStyle},
    {"list-style-type", Grammar::keyword, Field::ListStyleType, kListStyleType},
    {"list-style-position", Grammar::keyword, Field::ListStylePosition, kListStylePosition},

    {"border", Grammar::border},
    {"border-top", Grammar::borderSide, Field::BorderWidthTop},
    {"border-right", Grammar::borderSide, Field::BorderWidthRight},
    {"border-bottom", Grammar::borderSide, Field::BorderWidthBottom},
    {"border-left", Grammar::borderSide, Field::BorderWidthLeft},
    {"border-style", Grammar::borderStyles},
    {"border-top-style", Grammar::keyword, Field::BorderStyleTop, kBorderStyle},
    {"border-right-style", Grammar::keyword, Field::BorderStyleRight, kBorderStyle},
    {"border-bottom-style", Grammar::keyword, Field::BorderStyleBottom, kBorderStyle},
    {"border-left-style", Grammar::keyword, Field::BorderStyleLeft, kBorderStyle},
    {"border-width", Grammar::borderWidths},
    {"border-top-width", Grammar::borderWidth, Field::BorderWidthTop},
    {"border-right-width", Grammar::borderWidth, Field::BorderWidthRight},
    {"border-bottom-width", Grammar::borderWidth, Field::BorderWidthBottom},
    {"border-left-width", Grammar::borderWidth, Field::BorderWidthLeft},
    {"border-color", Grammar::borderColors},
    {"border-top-color", Grammar::color, Field::BorderColorTop},
    {"border-right-color", Grammar::color, Field::BorderColorRight},
    {"border-bottom-color", Grammar::color, Field::BorderColorBottom},
    {"border-left-color", Grammar::color, Field::BorderColorLeft},
    {"border-collapse", Grammar::keyword, Field::BorderCollapse, kBorderCollapse},
    {"border-spacing", Grammar::borderSpacing},

    {"background", Grammar::background},
    {"background-color", Grammar::color, Field::BackgroundColor},
    {"background-image", Grammar::backgroundImage},
    {"background-repeat", Grammar::keyword, Field::BackgroundRepeat, kBackgroundRepeat},
    {"background-position", Grammar::backgroundPosition},
    {"background-size", Grammar::backgroundSize, Field::BackgroundSizeHorizontal, {}, kImageSize},
    {"-webkit-background-size", Grammar::backgroundSize, Field::BackgroundSizeHorizontal, {}, kImageSize},

    {"-zr-hint", Grammar::hints, Field::ZrHint, kHints},
    {"-zr-only-if", Grammar::onlyIf},
    {"-zr-ignore-if-dom-version-greater-or-equal", Grammar::ignoreFromDomVersion},
};

// For words that a list by place can't express: several words may share one value, and the values
// may be lengths.
template <class Value>
struct Spelling {
    Keyword name;
    Value value;
};

// The rows with Grammar::hyphens carry no keywords of their own; the words stand here. Several end
// in one value: "explicit" and "optimizequality" mean Auto, "optimizespeed" means None.
constexpr Spelling<Hyphens> kHyphens[] = {
    {"inherit", Hyphens::Inherit},    {"none", Hyphens::None},     {"auto", Hyphens::Auto},
    {"optimizespeed", Hyphens::None}, {"explicit", Hyphens::Auto}, {"optimizequality", Hyphens::Auto},
};

// The pairs stand before the single words, which would match their first half.
using Position = BackgroundPosition;
// A word alone centres the other axis: "top" gives CenterTop. Both orders of a pair need a row, as
// the text is compared as written.
constexpr Spelling<Position> kBackgroundPositions[] = {
    {"left top", Position::LeftTop},
    {"top left", Position::LeftTop},
    {"left center", Position::LeftCenter},
    {"center left", Position::LeftCenter},
    {"left bottom", Position::LeftBottom},
    {"bottom left", Position::LeftBottom},
    {"right top", Position::RightTop},
    {"top right", Position::RightTop},
    {"right center", Position::RightCenter},
    {"center right", Position::RightCenter},
    {"right bottom", Position::RightBottom},
    {"bottom right", Position::RightBottom},
    {"center top", Position::CenterTop},
    {"top center", Position::CenterTop},
    {"center center", Position::CenterCenter},
    {"center bottom", Position::CenterBottom},
    {"bottom center", Position::CenterBottom},
    {"center", Position::CenterCenter},
    {"left", Position::LeftCenter},
    {"right", Position::RightCenter},
    {"top", Position::CenterTop},
    {"bottom", Position::CenterBottom},
    {"initial", Position::LeftTop},
    {"inherit", Position::LeftTop},
};

// kOne is one whole unit of a StyleLength, so "thin" is 1px and "thick" 5px. "inherit" yields a
// default StyleLength, which still counts as a match.
constexpr Spelling<StyleLength> kBorderWidths[] = {
    {"thin", {StyleLengthUnit::px, StyleLength::kOne}},
    {"medium", kMediumBorderWidth},
    {"thick", {StyleLengthUnit::px, 5 * StyleLength::kOne}},
    {"initial", kMediumBorderWidth},
    {"inherit", {}},
};

// The first match wins, so order in a table matters where one spelling begins another. The loop
// counts on a failed comparison leaving the cursor where it was; a match moves it past the word.
template <class Value, size_t count>
std::optional<Value> matchSpelling(const Spelling<Value> (&spellings)[count], const Char8*& cursor)
{
    for (const Spelling<Value>& spelling : spellings) {
        if (matchKeywordIgnoreCase(spelling.name, cursor))
            return spelling.value;
    }
    return std::nullopt;
}

} // namespace

constexpr KeywordList kBorderStyleKeywords = kBorderStyle;
constexpr KeywordList kListStyleTypeKeywords = kListStyleType;
constexpr KeywordList kListStylePositionKeywords = kListStylePosition;
constexpr KeywordList kBackgroundRepeatKeywords = kBackgroundRepeat;

// Gives a row of the static table, which the caller does not own, or null for an unknown name; the
// cursor passes the name only on a match.
const StyleProperty* matchPropertyName(const Char8*& cursor)
{
    const Char8* end = cursor;
    const size_t length = parseIdentifier(end).size();
    for (const StyleProperty& property : kProperties) {
        // Only whole names count: "margin-left" has 11 characters, so the row "margin" with 6 is
        // refused before its letters are compared. This also spares the text comparison for rows
        // of other lengths.
        if (property.name.size() == length && matchKeywordIgnoreCase(property.name, cursor))
            return &property;
    }
    return nullptr;
}

// Case makes no difference, so "optimizeSpeed" is found as "optimizespeed".
std::optional<Hyphens> matchHyphensKeyword(const Char8*& cursor)
{
    return matchSpelling(kHyphens, cursor);
}

// At "left top" the pair is tried first and both words are consumed; at "left" alone all pairs
// fail, and the single word gives LeftCenter.
std::optional<BackgroundPosition> matchBackgroundPositionKeyword(const Char8*& cursor)
{
    return matchSpelling(kBackgroundPositions, cursor);
}

// An empty result means that no keyword stood there; a width in digits, such as 2px, also ends so
// and leaves the cursor in place.
std::optional<StyleLength> matchBorderWidthKeyword(const Char8*& cursor)
{
    return matchSpelling(kBorderWidths, cursor);
}
