// The keyword values of a StyleRecord's fields. A code is the position of its keyword in the CSS parser's list for the
// property; the codes stand in cache files, and their order carries meaning (`display >= Display::Block`).
#pragma once

#include <cstdint>

#include "graphics/fonts/font_family.h"

enum class Display : uint8_t {
    Inherit,
    Ruby,
    RunIn,
    Inline,
    Block,
    ListItemFinal, // a list item that is one paragraph, its marker part of the text
    ListItem,
    InlineBlock,
    InlineTable,
    Table,
    TableRowGroup,
    TableHeaderGroup,
    TableFooterGroup,
    TableRow,
    TableColumnGroup,
    TableColumn,
    TableCell,
    TableCaption,
    None,
};

constexpr bool isListItem(Display display)
{
    return display == Display::ListItem || display == Display::ListItemFinal;
}

// A block or table that stands in a line.
constexpr bool isInlineBlock(Display display)
{
    return display == Display::InlineBlock || display == Display::InlineTable;
}

constexpr bool isRowGroup(Display display)
{
    return display >= Display::TableRowGroup && display <= Display::TableFooterGroup;
}

// What belongs inside a table: row groups, rows, columns and their groups, cells, captions.
constexpr bool isTablePart(Display display)
{
    return display >= Display::TableRowGroup && display <= Display::TableCaption;
}

enum class WhiteSpace : uint8_t { Inherit, Normal, NoWrap, PreLine, Pre, PreWrap, BreakSpaces };

// Also of text-align-last, which alone takes the values from Auto on.
enum class TextAlign : uint8_t {
    Inherit,
    Left,
    Right,
    Center,
    Justify,
    Start,
    End,
    Auto,
    LeftIfNotFirst, // for a last line that is not the paragraph's only one
    RightIfNotFirst,
    CenterIfNotFirst,
    JustifyIfNotFirst,
    StartIfNotFirst,
    EndIfNotFirst,
};

enum class TextDecoration : uint8_t { Inherit, None, Underline, Overline, LineThrough, Blink };

enum class TextTransform : uint8_t { Inherit, None, Uppercase, Lowercase, Capitalize, FullWidth };

// The value of a vertical-align without a unit: StyleRecord::verticalAlignKeyword.
enum class VerticalAlign : uint8_t { Inherit, Baseline, Sub, Super, Top, TextTop, Middle, Bottom, TextBottom };

enum class FontStyle : uint8_t { Inherit, Normal, Italic, Oblique };

// A computed style holds one of the numbers.
enum class FontWeight : uint8_t {
    Inherit,
    Normal,
    Bold,
    Bolder,
    Lighter,
    W100,
    W200,
    W300,
    W400,
    W500,
    W600,
    W700,
    W800,
    W900,
};

enum class PageBreak : uint8_t { Inherit, Auto, Avoid, Always, Left, Right, Page, Recto, Verso };

enum class Hyphens : uint8_t { Inherit, None, Auto };

enum class ListStyleType : uint8_t {
    Inherit,
    Disc,
    Circle,
    Square,
    Decimal,
    LowerRoman,
    UpperRoman,
    LowerAlpha,
    UpperAlpha,
    None,
};

enum class ListStylePosition : uint8_t { Inherit, Inside, Outside };

enum class BorderStyle : uint8_t { Solid, Dotted, Dashed, Double, Groove, Ridge, Inset, Outset, None };

enum class BackgroundRepeat : uint8_t { Repeat, RepeatX, RepeatY, NoRepeat, Initial, Inherit, NotSet };

enum class BackgroundPosition : uint8_t {
    LeftTop,
    LeftCenter,
    LeftBottom,
    RightTop,
    RightCenter,
    RightBottom,
    CenterTop,
    CenterCenter,
    CenterBottom,
    NotSet = 11,
};

enum class BorderCollapse : uint8_t { Separate, Collapse, Initial, Inherit };

// Of orphans and widows: the values 1 to 9 are that many lines.
enum class LineCount : uint8_t { Inherit };

enum class FloatSide : uint8_t { Inherit, None, Left, Right };

enum class Clear : uint8_t { Inherit, None, Left, Right, Both };

enum class Direction : uint8_t { Inherit, Unset, Ltr, Rtl };

// In which the lines of a block run, once attributes and styles are settled. Render boxes keep the number.
enum class LineDirection : uint8_t { Unset = 0, Ltr = 1, Rtl = 3 };

enum class Visibility : uint8_t { Inherit, Visible, Hidden, Collapse };

enum class LineBreak : uint8_t { Inherit, Auto, Normal, Loose, Strict, Anywhere };

enum class WordBreak : uint8_t { Inherit, Normal, BreakWord, BreakAll, KeepAll };

// Positions in a record's arrays. Margins and paddings go in one order, borders in another.
enum BoxSide : int { kSideLeft, kSideRight, kSideTop, kSideBottom };
enum BorderSide : int { kBorderTop, kBorderRight, kBorderBottom, kBorderLeft };
enum StyleAxis : int { kHorizontal, kVertical };

// Beside the flags of font-variant: it has said "normal", so those of the parent don't count.
constexpr uint32_t kVariantsNormal = 0x80000000;

// The flags of -zr-hint.
constexpr int32_t kHintNone = 0x1; // takes no hints over from the parent
constexpr int32_t kHintStrutConfined = 0x2;
constexpr int32_t kHintFitGlyphs = 0x4;
constexpr int32_t kHintTocLevel1 = 0x100;
constexpr int32_t kHintTocLevel2 = 0x200;
constexpr int32_t kHintTocLevel3 = 0x400;
constexpr int32_t kHintTocLevel4 = 0x800;
constexpr int32_t kHintTocLevel5 = 0x1000;
constexpr int32_t kHintTocLevel6 = 0x2000;
constexpr int32_t kHintTocIgnore = 0x4000;
constexpr int32_t kHintTextSelectionInline = 0x10000;
constexpr int32_t kHintTextSelectionBlock = 0x20000;
constexpr int32_t kHintTextSelectionSkip = 0x40000;
constexpr int32_t kHintFootnoteInPage = 0x80000;
constexpr int32_t kHintNoteRef = 0x1000000;
constexpr int32_t kHintNoteRefIgnore = 0x2000000;
constexpr int32_t kHintFootnote = 0x4000000;
constexpr int32_t kHintFootnoteIgnore = 0x8000000;

// In the value of text-indent.
constexpr int32_t kHangingIndentMark = 1;
constexpr int32_t kDefaultIndentMark = 2; // the application's stylesheet asks for it, not the book
constexpr int32_t kIndentMarks = kHangingIndentMark | kDefaultIndentMark;

// In StyleRecord::pseudoFlags: display was reset to inline because a ::before or ::after rule matched.
constexpr uint8_t kPseudoDisplayReset = 0x1;

// A field's bit in StyleRecord::important and ::importance. Bit n is bit n % 32 of word n / 32.
enum class ImportanceBit : uint8_t {
    Display,
    WhiteSpace,
    TextAlign,
    TextAlignLast,
    TextDecoration,
    TextTransform,
    VerticalAlign,
    FontFamily,
    FontName,
    FontSize,
    FontStyle,
    FontWeight,
    FontFeatures,
    TextIndent,
    LineHeight,
    Width,
    Height,
    MinWidth,
    MinHeight,
    MaxWidth,
    MaxHeight,
    MarginLeft,
    MarginRight,
    MarginTop,
    MarginBottom,
    PaddingLeft,
    PaddingRight,
    PaddingTop,
    PaddingBottom,
    Color,
    BackgroundColor,
    LetterSpacing,
    PageBreakBefore,
    PageBreakAfter,
    PageBreakInside,
    Hyphenate,
    ListStyleType,
    ListStylePosition,
    BorderStyleTop,
    BorderStyleBottom,
    BorderStyleRight,
    BorderStyleLeft,
    BorderWidthTop,
    BorderWidthRight,
    BorderWidthBottom,
    BorderWidthLeft,
    BorderColorTop,
    BorderColorRight,
    BorderColorBottom,
    BorderColorLeft,
    BackgroundImage,
    BackgroundRepeat,
    BackgroundPosition,
    BackgroundSizeHorizontal,
    BackgroundSizeVertical,
    BorderCollapse,
    BorderSpacingHorizontal,
    BorderSpacingVertical,
    Orphans,
    Widows,
    FloatSide,
    Clear,
    Direction,
    Visibility,
    LineBreak,
    WordBreak,
    Content,
    ZrHint,
};
static_assert(int(ImportanceBit::ZrHint) == 67);
