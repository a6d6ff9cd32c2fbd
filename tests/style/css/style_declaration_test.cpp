/*
 * Parses blocks of declarations, applies them to a style record and compares the result with an
 * expected one. applyBlock() is the common path, and styleOf() uses it with a new record for tests
 * that need a single block. Comparing whole records also catches a field that was set by mistake.
 * The later tests cover importance across several blocks, conditions asked of a document, and the
 * DOM version, so they check single fields.
 */
#include "style/css/style_declaration.h"

#include <gtest/gtest.h>

#include <string>

#include "core/doc_format.h"
#include "core/doc_properties.h"
#include "style/block_rendering_flags.h"
#include "style/style_record.h"
#include "support/parsed_document.h"

// The expected styles name only the fields that differ from a new record.
#pragma GCC diagnostic ignored "-Wmissing-field-initializers"

namespace {

using enum StyleLengthUnit;

constexpr int kDomVersion = 20200824;
// Passed as importanceLevel; the default, false, stands for declarations from the book.
constexpr bool kFromApplication = true;
constexpr StyleLength kRed = StyleLength::rgb(0xFF0000);
constexpr StyleLength kBlue = StyleLength::rgb(0x0000FF);
// A background colour that can't be read is expected as this keyword and not left unset, so it
// differs from a block without any background.
constexpr StyleLength kUnreadable = StyleLength::keyword(LengthKeyword::unreadable);
constexpr StyleLength kAuto = StyleLength::keyword(LengthKeyword::automatic);

constexpr StyleLength ems(int count)
{
    return {em, count * StyleLength::kOne};
}

constexpr StyleLength pxs(int count)
{
    return {px, count * StyleLength::kOne};
}

// Returns true only if the parser accepts the block and stops right behind its closing brace,
// which is the end of the string here. The blank in front checks that leading space is skipped.
// The last argument of parseText() is the folder for relative addresses, so url(a.png) becomes
// css/a.png.
bool applyBlock(const std::string& declarations, StyleRecord& style, bool importanceLevel = false,
                ldomDocument* document = nullptr, int domVersion = kDomVersion)
{
    const std::string block = " {" + declarations + "}";
    const char* cursor = block.c_str();
    StyleDeclaration declaration;
    const bool parsed = declaration.parseText(cursor, domVersion, importanceLevel, document, U"css/");
    // This happens even if parsing failed, so that a test can check that a refused block sets
    // nothing.
    declaration.applyToStyle(style);
    return parsed && *cursor == 0;
}

// A block that isn't parsed to its end fails the test here, but the style is still returned and
// compared.
StyleProperties styleOf(const std::string& declarations, ldomDocument* document = nullptr)
{
    StyleRecord style;
    EXPECT_TRUE(applyBlock(declarations, style, false, document)) << declarations;
    return style;
}

} // namespace

TEST(StyleDeclaration, SetsItsFieldsAndNoOthers)
{
    struct Case {
        const char* text;
        // Margins and paddings are listed as left, right, top, bottom, but border widths and
        // colours as top, right, bottom, left. So "margin: 1em 2em 3em 4em" is expected as 4, 2,
        // 1, 3, and "border-width: thin 2px thick" as 1, 2, 5, 2, where the missing left side
        // repeats the right one.
        StyleProperties style;
    };
    // An unknown property or value is skipped up to its semicolon, and the declarations after it
    // still count. In a font list the first generic family is taken and the names are kept quoted.
    // Font variants and hints are bits that add up over several declarations, until normal or none
    // discards the earlier ones: "noteref" followed by "footnote none toc-ignore" leaves just none
    // and toc-ignore. A hanging indent is marked in the number itself, so -1em hanging is expected
    // as -255. Semicolons and braces within strings, comments and url() don't end a value.
    const Case cases[] = {
        {"", {}},
        {"COLOR : Red; unknown: 1; font-feature-settings: 'liga'; width: wide;; widows: 3",
         {.color = kRed, .widows = LineCount(3)}},
        {"color: red /* once; width: 1em; } */; speak: none /* ; height: 1em; */", {.color = kRed}},
        {"display: table-row-group; white-space: pre-wrap; text-transform: full-width",
         {.display = Display::TableRowGroup,
          .whiteSpace = WhiteSpace::PreWrap,
          .textTransform = TextTransform::FullWidth}},
        {"text-align: -zr-left-if-not-first; page-break-inside: always; padding: -1em; border: fancy", {}},
        {"text-align: end; -epub-text-align-last: -zr-left-if-not-first; text-decoration: underline overline",
         {.textAlign = TextAlign::End,
          .textAlignLast = TextAlign::LeftIfNotFirst,
          .textDecoration = TextDecoration::Underline}},
        {"text-align: initial", {.textAlign = TextAlign::Start}},
        {"vertical-align: text-top", {.verticalAlign = StyleProperties::verticalAlignOf(VerticalAlign::TextTop)}},
        {"vertical-align: -1em", {.verticalAlign = ems(-1)}},
        {"font-size: 2em; font-style: oblique; font-weight: 600",
         {.fontSize = ems(2), .fontStyle = FontStyle::Oblique, .fontWeight = FontWeight::W600}},
        {"font-family: Georgia, serif, monospace", {.fontFamily = GenericFontFamily::Serif, .fontName = "\"Georgia\""}},
        {"font-family: inherit, 'Serif Pro', B",
         {.fontFamily = GenericFontFamily::SansSerif, .fontName = "\"Serif Pro\", \"B\""}},
        {"font-family: serif; font-family: inherit, cursive", {}},
        {"font-family: Georgia, serif; font-family: monospace", {.fontFamily = GenericFontFamily::Monospace}},
        {"font-variant: small-caps; font-variant-numeric: sub oldstyle-nums bogus",
         {.fontFeatures = {unspecified, 0x20100}}},
        {"font-variant: small-caps; font-variant: normal; font-variant-numeric: oldstyle-nums",
         {.fontFeatures = {unspecified, int32_t(kVariantsNormal | 0x20000)}}},
        {"font-variant: super none jis04 ruby", {.fontFeatures = {unspecified, int32_t(kVariantsNormal | 0x40000080)}}},
        {"text-indent: 0.004em; line-height: normal",
         {.textIndent = ems(0), .lineHeight = StyleLength::keyword(LengthKeyword::normal)}},
        {"text-indent: -1em hanging", {.textIndent = {em, -255}}},
        {"width: 1em; height: auto; min-width: 2em; min-height: 3em; max-width: 4em; max-height: 5em",
         {.width = ems(1),
          .height = kAuto,
          .minWidth = ems(2),
          .minHeight = ems(3),
          .maxWidth = ems(4),
          .maxHeight = ems(5)}},
        {"margin: 1em 2em 3em 4em; padding: 1em 2em 3em",
         {.margin = {ems(4), ems(2), ems(1), ems(3)}, .padding = {ems(2), ems(2), ems(1), ems(3)}}},
        {"margin: 0 auto", {.margin = {kAuto, kAuto, pxs(0), pxs(0)}}},
        {"break-before: recto; page-break-after: avoid; break-inside: avoid; adobe-text-layout: optimizeSpeed",
         {.pageBreakBefore = PageBreak::Recto,
          .pageBreakAfter = PageBreak::Avoid,
          .pageBreakInside = PageBreak::Avoid,
          .hyphenate = Hyphens::None}},
        {"list-style: inside square",
         {.listStyleType = ListStyleType::Square, .listStylePosition = ListStylePosition::Inside}},
        {"border-style: solid dotted dashed double; border-width: thin 2px thick; border-color: red blue",
         {.borderStyleTop = BorderStyle::Solid,
          .borderStyleBottom = BorderStyle::Dashed,
          .borderStyleRight = BorderStyle::Dotted,
          .borderStyleLeft = BorderStyle::Double,
          .borderWidth = {pxs(1), pxs(2), pxs(5), pxs(2)},
          .borderColor = {kRed, kBlue, kRed, kBlue}}},
        {"background: red url(a.png) top right repeat-x",
         {.backgroundColor = kRed,
          .backgroundImage = "css/a.png",
          .backgroundRepeat = BackgroundRepeat::RepeatX,
          .backgroundPosition = BackgroundPosition::RightTop}},
        {"background: none repeat-x scroll 0 0 red",
         {.backgroundColor = kRed, .backgroundRepeat = BackgroundRepeat::RepeatX}},
        {"background: url(a.png) 0/1em no-repeat, url(b.png) red",
         {.backgroundColor = kRed, .backgroundImage = "css/a.png", .backgroundRepeat = BackgroundRepeat::NoRepeat}},
        {"background: -x-gradient(top, blue)", {.backgroundColor = kUnreadable}},
        {"background-color: rgb(1, 2, 3)", {.backgroundColor = kUnreadable}},
        {"background-color: red; background-image: gradient(blue)", {.backgroundColor = kRed}},
        {"background-image: url(data:image/png;base64,AA); background-size: 1em",
         {.backgroundImage = "data:image/png;base64,AA", .backgroundSize = {ems(1), kAuto}}},
        {"border-collapse: collapse; border-spacing: 1em; orphans: 12",
         {.borderCollapse = BorderCollapse::Collapse, .borderSpacing = {ems(1), ems(1)}, .orphans = LineCount(1)}},
        {"float: right; clear: both; direction: rtl; visibility: hidden; line-break: strict; word-break: keep-all",
         {.floatSide = FloatSide::Right,
          .clear = Clear::Both,
          .direction = Direction::Rtl,
          .visibility = Visibility::Hidden,
          .lineBreak = LineBreak::Strict,
          .wordBreak = WordBreak::KeepAll}},
        {"content: ';}'", {.content = U"s\3;}"}},
        {"-zr-hint: toc-level1 bogus; -zr-hint: noteref footnote-inpage",
         {.zrHint = {unspecified, kHintTocLevel1 | kHintNoteRef | kHintFootnoteInPage}}},
        {"-zr-hint: noteref; -zr-hint: footnote none toc-ignore",
         {.zrHint = {unspecified, kHintNone | kHintTocIgnore}}},
    };
    for (const Case& c : cases)
        EXPECT_TRUE(styleOf(c.text) == c.style) << c.text;
}

TEST(StyleDeclaration, ShorthandsEqualTheirLonghands)
{
    // A border shorthand also sets the style and width that it leaves out: "border-left: red"
    // gives the style none and the medium width of 3px. The order of the parts is free, as "red
    // 1px solid" shows.
    const std::pair<const char*, const char*> cases[] = {
        {"border: red 1px solid", "border-style: solid; border-width: 1px; border-color: red"},
        {"border-left: red", "border-left-style: none; border-left-width: 3px; border-left-color: red"},
        {"border-top: dashed", "border-top-style: dashed; border-top-width: medium"},
        {"border-right: thin ridge red", "border-right-style: ridge; border-right-width: 1px; border-right-color: red"},
        {"border-bottom: inset #00f 0",
         "border-bottom-style: inset; border-bottom-width: 0; border-bottom-color: blue"},
        {"margin: 1em 2em 3em 4em", "margin-top: 1em; margin-right: 2em; margin-bottom: 3em; margin-left: 4em"},
        {"padding: 1% 2% 3% 4%", "padding-top: 1%; padding-right: 2%; padding-bottom: 3%; padding-left: 4%"},
        {"background: url(a) no-repeat top",
         "background-image: url('a'); background-repeat: no-repeat; background-position: center top"},
        {"background-size: cover", "-webkit-background-size: cover cover"},
        {"list-style: none outside", "list-style-type: none; list-style-position: outside"},
    };
    for (const auto& [shorthand, longhands] : cases) {
        EXPECT_TRUE(styleOf(shorthand) == styleOf(longhands)) << shorthand;
        // Two blocks that are both ignored would be equal as well, so the shorthand must also set
        // something.
        EXPECT_FALSE(styleOf(shorthand) == StyleProperties{}) << shorthand;
    }
}

TEST(StyleDeclaration, ImportantOnesResistLaterOnes)
{
    // Importance is kept for each longhand. After "margin: 1em !important" a plain margin-top of
    // 2em is ignored, but an important margin-left of 3em wins, which leaves 1em 1em 1em 3em. A
    // declaration with an invalid value is dropped together with its importance: "red blue
    // !important" doesn't stop the later blue. For equal importance the later one wins. A font
    // list is kept or replaced as a whole, names and generic family together.
    const std::pair<const char*, const char*> cases[] = {
        {"color: red ! IMPORTANT; color: blue", "color: red"},
        {"color: red blue !important; color: blue", "color: blue"},
        {"color: red !important; color: blue !important", "color: blue"},
        {"margin: 1em !important; margin-top: 2em; margin-left: 3em !important", "margin: 1em 1em 1em 3em"},
        {"font-family: Arial !important; font-family: B, serif", "font-family: Arial"},
        {"font-family:Arial,serif!important;font-family:B", "font-family: Arial, serif"},
        {"font-variant: sub !important; font-variant: super", "font-variant: sub"},
        {"border: solid red !important; border: 0", "border: solid red"},
        {"background: red 0 0 !important; background: blue", "background: red"},
        {"content: 'a' !important; content: 'b'", "content: 'a'"},
    };
    for (const auto& [declarations, outcome] : cases)
        EXPECT_TRUE(styleOf(declarations) == styleOf(outcome)) << declarations;
}

TEST(StyleDeclaration, TheApplicationsImportantBeatsTheBooksInAnyOrder)
{
    // The three blocks go into the same record, which has to remember how important the value of
    // each field was.
    StyleRecord style;
    applyBlock("color: blue !important; width: 1em", style);
    applyBlock("color: red !important; width: 2em; height: 2em !important", style, kFromApplication);
    // The important height from the book loses to the application's important 2em although it
    // comes later. The width was never important, so here the last one wins and 3em replaces 2em.
    applyBlock("height: 3em !important; width: 3em", style);
    EXPECT_EQ(style.color, kRed);
    EXPECT_EQ(style.height, ems(2));
    EXPECT_EQ(style.width, ems(3));
}

TEST(StyleDeclaration, OnlyIfAsksTheDocument)
{
    const auto document = emptyDocument();
    // The conditions below are asked of these flags and of the format, so a change here changes
    // which of them hold.
    document->setBlockRenderingFlags(BRF_ENHANCED_LAYOUT | BRF_CSS_WIDTHS);
    document->docProps()->putInt(DocProperty::kFormatId, DocFormatEpub);
    // All words of a condition must hold, and a minus in front of a word negates it. So "enhanced
    // legacy" fails because of its second word. An unknown word fails with or without the minus,
    // which keeps a misspelt condition from letting its declarations through.
    const std::pair<std::string, bool> cases[] = {
        {"", true},
        {"always enhanced epub-document ensure-style-width", true},
        {"-legacy -never", true},
        {"enhanced legacy", false},
        {"fb2-document", false},
        {"full-featured", false},
        {"bogus", false},
        {"-bogus", false},
    };
    for (const auto& [conditions, hold] : cases) {
        // A condition governs the declarations that follow it until the next one. The empty one
        // holds in any case, so the width must be set even where the colour is skipped.
        const StyleProperties style =
            styleOf("-zr-only-if: " + conditions + "; color: red; -zr-only-if: ; width: 1em", document.get());
        EXPECT_EQ(style.color == kRed, hold) << conditions;
        EXPECT_EQ(style.width, ems(1)) << conditions;
    }
    // Without a document there is nothing to ask, so the condition fails and the colour stays
    // inherited.
    EXPECT_TRUE(styleOf("-zr-only-if: enhanced; color: red").color.isInherit());
}

TEST(StyleDeclaration, FollowsTheDomVersion)
{
    // The check stands between two declarations to show that it concerns the whole block: when it
    // applies, even the colour in front of it is not set.
    const std::string ignored = "color: red; -zr-ignore-if-dom-version-greater-or-equal: 20180524; display: list-item";
    StyleRecord style;
    // The limit itself counts as "greater or equal", so the block is refused at exactly this
    // version and accepted at the one just below it.
    EXPECT_FALSE(applyBlock(ignored, style, false, nullptr, 20180524));
    EXPECT_TRUE(style.color.isInherit());
    EXPECT_TRUE(applyBlock(ignored, style, false, nullptr, 20180523));
    // Under the older version the same keyword gives another display value than under the default
    // version used by styleOf().
    EXPECT_EQ(style.display, Display::ListItemFinal);
    EXPECT_EQ(styleOf("display: list-item").display, Display::ListItem);
}
