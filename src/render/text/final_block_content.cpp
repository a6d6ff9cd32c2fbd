/*
 * Walks the nodes of a final block and hands the text formatter its sources: stretches of text,
 * pictures, boxes and floats, with font, colours, line height and flags. layoutFinalBlock starts a
 * ContentWalker, whose addElement copies the outer run, adapts it to the element's style and
 * descends through addContent. A paragraph start waits in the run's flags until a source takes it;
 * what is left over goes back to the outer run. Code that adds a source must therefore clear these
 * flags, unless the next source is to start a paragraph too.
 */
#include "render/text/final_block_content.h"

#include <algorithm>
#include <cstdio>
#include <vector>

#include "core/fatal_error.h"
#include "core/text/char_case.h"
#include "core/text/char_classes.h"
#include "core/text/unicode_units.h"
#include "dom/document.h"
#include "dom/tree/render_box.h"
#include "render/block/list_item_layout.h"
#include "render/text/first_line_indent.h"
#include "render/text/formatted_text.h"
#include "render/text/list_item_marker.h"
#include "style/block_rendering_flags.h"
#include "style/boxes/wrapper_boxes.h"
#include "style/language/text_language.h"
#include "style/render_method.h"
#include "style/style_metrics.h"
#include "style/style_record.h"

namespace {

constexpr int kUnexpectedNodeError = 142;

// A paragraph start and its clears wait in the flags for the next source, which takes them.
constexpr uint32_t kPendingFlags = LSRC_ALIGN_MASK | LSRC_CLEAR_MASK;
// Wider than the pending flags: the alignment of last lines belongs to the set too, but isn't used
// up by the first source.
constexpr uint32_t kAlignmentFlags = LSRC_ALIGN_MASK | LSRC_LAST_LINE_ALIGN_MASK | LSRC_LAST_ALIGN_NOT_FIRST;

// Unicode's controls for text direction. An override is closed by U+202C and an isolate by U+2069;
// addContent tells them apart by the isolates having the higher codes.
constexpr Char32 kLeftToRightOverride = 0x202D;
constexpr Char32 kRightToLeftOverride = 0x202E;
constexpr Char32 kEndOfOverride = 0x202C;
constexpr Char32 kLeftToRightIsolate = 0x2066;
constexpr Char32 kRightToLeftIsolate = 0x2067;
constexpr Char32 kFirstStrongIsolate = 0x2068;
constexpr Char32 kEndOfIsolate = 0x2069;

// Bits outside the mask stay: flags 1101 with mask 0110 and from 0010 give 1011.
void replaceBits(uint32_t& flags, uint32_t mask, uint32_t from)
{
    flags = (flags & ~mask) | (from & mask);
}

// -- what a style says of its text ------------------------------------------------------------------------------------

int withLineSpacing(int lineHeight, const ldomNode* element, bool mayEnlarge)
{
    // A line height given in screen pixels isn't scaled. Without mayEnlarge a scale above the unit
    // is ignored, while a smaller one still draws the lines together.
    const int scale = element->document()->interlineScale();
    if (scale == kInterlineScaleUnit || element->style()->lineHeight.unit == StyleLengthUnit::screenPixels ||
        (scale > kInterlineScaleUnit && !mayEnlarge))
        return lineHeight;
    // Multiplied in 64 bits before dividing. At one and a half times the unit, 20 becomes 30.
    return int(int64_t(lineHeight) * scale / kInterlineScaleUnit);
}

// Keeps the result within 0 and INT16_MAX; a negative height falls back to that of the font.
int usableLineHeight(int lineHeight, const LVFont& font)
{
    if (lineHeight >= 0)
        return std::min<int>(lineHeight, INT16_MAX);
    std::puts("ZRE WARNING: line_h still < 0: using 'normal'");
    return font.fontHeight();
}

// With the legacy metrics only a paragraph has a line height, and it counts in heights of the font, not in sizes.
int legacyLineHeightOf(ldomNode* paragraph, bool mayEnlarge)
{
    const StyleLength length = paragraph->style()->lineHeight;
    const LVFont& font = *paragraph->font();
    // Units other than em and percent are ignored here and give the font's own height. With a font
    // height of 20, 1.2em gives 24.
    int height = font.fontHeight();
    if (length.unit == StyleLengthUnit::em || length.isPercent())
        height = lengthToPixels(paragraph, length, height, height);
    return withLineSpacing(usableLineHeight(height, font), paragraph, mayEnlarge);
}

// The marks share the value with the length and must be masked out before it is converted. A
// hanging indent comes back negative: 20 pixels become -20.
int textIndentOf(ldomNode* element, int blockWidth)
{
    const StyleLength length = firstLineIndentOf(element);
    const int indent = lengthToPixels(element, length.unit, length.value & ~kIndentMarks, blockWidth);
    return length.value & kHangingIndentMark ? -indent : indent;
}

uint32_t decorationFlagOf(TextDecoration decoration)
{
    switch (decoration) {
    case TextDecoration::Underline:
    // Blinking text is shown underlined.
    case TextDecoration::Blink:
        return LSRC_UNDERLINE;
    case TextDecoration::Overline:
        return LSRC_OVERLINE;
    case TextDecoration::LineThrough:
        return LSRC_LINE_THROUGH;
    default:
        return 0;
    }
}

uint32_t withTextFlagsOf(const StyleRecord& style, uint32_t flags)
{
    // These comparisons depend on the order in which the enumerators are declared.
    if (style.visibility > Visibility::Visible || style.lineBreak > LineBreak::Auto ||
        style.wordBreak >= WordBreak::BreakAll)
        flags |= LSRC_STYLE_CHECK;
    // Inherit keeps the outer setting. Any other value decides anew: Auto sets the bit and the
    // rest clear it.
    if (style.hyphenate != Hyphens::Inherit)
        replaceBits(flags, LSRC_HYPHENATE, style.hyphenate == Hyphens::Auto ? LSRC_HYPHENATE : 0);
    // Decorations add up: underlined text inside struck-out text carries both flags, as an inner
    // style can't take an outer line away.
    return flags | decorationFlagOf(style.textDecoration);
}

// The control character that opens the element's stretch of another direction; 0 for none.
Char32 directionControlOf(const ldomNode* element, bool isFinalBlock)
{
    const uint16_t name = element->nameId();
    // bdo and bdi are looked at in any case, other elements just when they are inline and have a
    // dir attribute. The direction of a block comes from its render box instead.
    if (name != ElementId::bdo && name != ElementId::bdi && (isFinalBlock || !element->hasAttribute(AttributeId::dir)))
        return 0;

    String32 direction = element->attributeValue(AttributeId::dir);
    direction.toLowerCase();
    const bool overrides = name == ElementId::bdo;
    if (direction == U"rtl")
        return overrides ? kRightToLeftOverride : kRightToLeftIsolate;
    if (direction == U"ltr")
        return overrides ? kLeftToRightOverride : kLeftToRightIsolate;
    // No usable direction was given. bdi then follows its first strong character, as does any
    // other element with dir="auto"; bdo has nothing to override with and gets no control.
    return !overrides && (name == ElementId::bdi || direction == U"auto") ? kFirstStrongIsolate : 0;
}

// A run-in heading and the paragraph that it runs into are one paragraph.
bool takesPartInRunIn(const ldomNode* element)
{
    const ldomNode* parent = element->parentNode();
    // The paragraph itself: second child, right after the heading.
    if (parent && parent->childAt(1) == element && displayOf(parent->childAt(0)) == Display::RunIn)
        return true;
    // The heading or something within it. The search ends at the final block, whose own display
    // isn't tested.
    for (; element && element->renderMethod() != RenderMethod::final; element = element->parentNode()) {
        if (displayOf(element) == Display::RunIn)
            return true;
    }
    return false;
}

// Gives null unless the heading is the first child and an element follows. One text node between
// the two, such as white space, is skipped.
const ldomNode* paragraphAfterRunIn(const ldomNode* heading)
{
    const ldomNode* parent = heading->parentNode();
    if (!parent || parent->childAt(0) != heading)
        return nullptr;
    const ldomNode* next = parent->childAt(1);
    if (next && next->isText())
        next = parent->childAt(2);
    return next && next->isElement() ? next : nullptr;
}

// -- the walk ---------------------------------------------------------------------------------------------------------

// An element whose content is being added.
struct OpenElement {
    // Starts from a copy of the outer run and replaces what belongs to this element. The style is
    // kept by reference and must outlive the walk through the element. isInlineBox reads name, so
    // name must stay declared before it.
    OpenElement(ldomNode* element, const StyleRecord& style, LVFont& font, const TextSource& inherited)
        : node(element), style(style), run(inherited), name(element->nameId()),
          isFinalBlock(element->renderMethod() == RenderMethod::final),
          isInlineBox(name == ElementId::inlineBox && element->isInlineBoxWrapper()), isImage(isImageElement(element))
    {
        run.node = element;
        run.font = &font;
        run.colour = textColorOf(style);
        run.background = isFinalBlock ? kSourceColorNone : backgroundColorOf(style); // a block draws its own
        run.letterSpacing = lengthToPixels(element, style.letterSpacing, run.font->fontSize(), run.font->fontSize());
    }

    ldomNode* node;
    const StyleRecord& style;
    TextSource run; // what its text looks like; the flags hold what is pending
    uint16_t name;
    bool isFinalBlock;
    bool isInlineBox;
    bool isImage;
};

// Carries one walk through a block's content. It holds references to the text, the document and
// the block's box, which must outlive it. Methods take the run by reference where they may use up
// its pending flags.
class ContentWalker {
public:
    ContentWalker(FormattedText& text, ldomRenderBoxAccess& blockBox, const ldomDocument& document)
        : _text(text), _formatter(*text.formatter()), _document(document), _blockBox(blockBox),
          _direction(blockBox.getDirection()), _isLegacy(!document.hasBlockRenderingFlag(BRF_ENHANCED_LAYOUT))
    {
    }

    void addText(ldomNode* node, TextSource& run, const StyleRecord& style, bool* firstTextOfLink);
    void addElement(ldomNode* node, TextSource& outer, bool* firstTextOfLink);

private:
    uint32_t alignmentOf(const StyleRecord& style) const;
    void resolveParagraph(OpenElement& element, uint32_t& outerFlags);
    void resolveLineHeight(OpenElement& element) const;
    void resolveVerticalAlign(OpenElement& element) const;
    void detachFromOuterLine(OpenElement& element);

    void transformText(TextTransform transform, std::span<Char32> lastSource) const;
    void addChars(TextSource source, std::u32string_view chars);
    void addGenerated(TextSource& run, std::u32string_view chars);
    void addObject(const TextSource& run, uint32_t flags);
    void addMarkers(OpenElement& element);
    void addMarkerOf(ldomNode* item, TextSource& run);
    void addNumberedMarker(OpenElement& element);
    void addInlineBox(OpenElement& element);
    void addImage(OpenElement& element, uint32_t outerFlags);
    void addCaption(const TextSource& image, uint16_t attributeId);
    void addContent(OpenElement& element, bool* firstTextOfLink);
    void addLineBreak(const OpenElement& element, uint32_t& outerFlags);
    void addSpace(const OpenElement& element, uint32_t flags);

    FormattedText& _text;
    TextFormatter& _formatter;
    const ldomDocument& _document;
    ldomRenderBoxAccess& _blockBox;
    const LineDirection _direction;
    const bool _isLegacy;
    int _depth = 0; // of the element being added, below the one that the walk began with
};

// The stored UTF-8 is decoded once, straight into the formatter.
void ContentWalker::addText(ldomNode* node, TextSource& run, const StyleRecord& style, bool* firstTextOfLink)
{
    std::string_view bytes = node->textView();
    // A text of blanks alone gives npos, which the minimum turns into the full length.
    const size_t leadingBlanks = std::min(bytes.find_first_not_of(" \t"), bytes.size());
    const bool startsLink = firstTextOfLink && *firstTextOfLink;
    // A blank text doesn't count as the link's first, so the text after it is marked as well.
    if (startsLink && leadingBlanks < bytes.size())
        *firstTextOfLink = false;

    TextSource source = run;
    source.node = node;
    source.flags |= (startsLink ? LSRC_LINK : 0) | (_isLegacy ? LSRC_OWN_INDENT : 0);
    // Blanks are dropped at the start of a link or of the whole text. The offset keeps positions
    // in step with the node: for "  ab" it is 2 and the length is 2. Spaces and tabs take one byte
    // each, so bytes and characters agree here.
    if (_isLegacy && (startsLink || _formatter.sources.empty()) && style.whiteSpace != WhiteSpace::Pre) {
        bytes.remove_prefix(leadingBlanks);
        source.sourceOffset = int(leadingBlanks);
    }
    source.length = utf8CharCountN(bytes.data(), int(bytes.size()));
    // Leaves before the flags are cleared, so that an empty text doesn't swallow a paragraph
    // start.
    if (source.length == 0)
        return;

    // The source must be in the formatter before it is transformed, because transformText looks at
    // the last source and at the character before it.
    const std::span<Char32> chars = textFormatterAddSource(&_formatter, source);
    decodeUtf8Units(bytes.data(), chars.data(), source.length);
    transformText(style.textTransform, chars);
    run.flags &= ~kPendingFlags;
}

void ContentWalker::addElement(ldomNode* node, TextSource& outer, bool* firstTextOfLink)
{
    const StyleRecord* style = node->style();
    LVFont* font = node->font();
    // The outer run stays untouched, so a pending paragraph start passes on to the next sibling.
    if (!style || !font || node->renderMethod() == RenderMethod::invisible)
        return;

    OpenElement element(node, *style, *font, outer);
    TextSource& run = element.run;
    if (node->hasAttribute(AttributeId::lang)) {
        // An empty lang attribute keeps the outer language.
        if (const String32 tag = node->attributeValue(AttributeId::lang); !tag.isEmpty())
            run.language = TextLanguageManager::getConfigForLang(tag);
    }
    // A float enters the text as one object and its content isn't walked. It takes the pending
    // start like any other source.
    if (!element.isFinalBlock && style->isFloating() && node->isActiveFloatBox()) {
        addObject(run, run.flags | LSRC_FLOAT);
        outer.flags &= ~kPendingFlags;
        return;
    }

    // Must come before the vertical alignment, which needs the line height found here.
    resolveParagraph(element, outer.flags);
    run.flags = withTextFlagsOf(element.style, run.flags);
    if (!element.isFinalBlock || element.isImage) // that of a table cell moves the cell's content as a whole
        resolveVerticalAlign(element);
    if (_depth == 0) // the walk doesn't enter floats and boxes
        detachFromOuterLine(element);

    addMarkers(element);
    if (element.isImage)
        addImage(element, outer.flags);
    else if (element.isInlineBox)
        addInlineBox(element);
    else
        addContent(element, firstTextOfLink);
    // Alignment and clear bits are copied back whether or not they are still set: cleared ones
    // tell the outer run that its paragraph has begun.
    replaceBits(outer.flags, kPendingFlags, run.flags); // what nothing in here took waits for what follows

    if (element.name == ElementId::br)
        addLineBreak(element, outer.flags);
    // A clear that no source has taken would be lost at the end of the block, so a space is added
    // to carry it.
    if (element.isFinalBlock && (outer.flags & LSRC_CLEAR_MASK))
        addSpace(element, outer.flags | LSRC_CLEAR_ONLY | LSRC_PREFORMATTED);
}

// -- what an element hands down ---------------------------------------------------------------------------------------

// Never 0, since it is to start a paragraph.
uint32_t ContentWalker::alignmentOf(const StyleRecord& style) const
{
    return std::max(getTextAlignFlags(true, &style, 0, _direction) & LSRC_ALIGN_MASK, LSRC_ALIGN_LEFT);
}

// Alignment, line height, indent, and for the block itself the strut.
void ContentWalker::resolveParagraph(OpenElement& element, uint32_t& outerFlags)
{
    const StyleRecord& style = element.style;
    TextSource& run = element.run;
    // With the legacy layout, blocks inside a final block start paragraphs of their own. Run-in
    // headings and their paragraphs are left out, or they would be torn apart.
    const bool startsParagraph =
        element.isFinalBlock || (_isLegacy && style.display >= Display::Block && !takesPartInRunIn(element.node));
    run.flags = getTextAlignFlags(startsParagraph, &style, run.flags, _direction);

    // When the heading opens the paragraph, it takes the alignment of the text that follows it.
    // The outer run gets it too, since addElement hands back just the pending bits and not those
    // for last lines.
    if (style.display == Display::RunIn && (outerFlags & LSRC_ALIGN_MASK)) {
        if (const ldomNode* paragraph = paragraphAfterRunIn(element.node)) {
            const uint32_t flags = getTextAlignFlags(true, paragraph->style(), run.flags, _direction);
            replaceBits(run.flags, kAlignmentFlags, flags);
            replaceBits(outerFlags, kAlignmentFlags, flags);
        }
    }

    resolveLineHeight(element);
    if (startsParagraph)
        run.indent = textIndentOf(element.node, _blockBox.getWidth());
    else if (style.hasHint(kHintStrutConfined))
        run.flags |= LSRC_STRUT_CONFINED;

    if (element.isFinalBlock) {
        // The extra height is shared between above and below the font. With a font height of 20, a
        // baseline of 16 and a line height of 30, the strut's baseline is 16 + 5 = 21.
        _formatter.strutHeight = run.lineHeight;
        _formatter.strutBaseline = run.font->fontBaseline() + (run.lineHeight - run.font->fontHeight()) / 2;
    }
}

void ContentWalker::resolveLineHeight(OpenElement& element) const
{
    const bool mayEnlarge = !_blockBox.hasBoxFlag(kBoxRubyCell); // ruby text stays close to its base
    // With a renderDpi of 0 the legacy metrics apply: an inline element keeps the line height it
    // inherited, unless that is still negative.
    if (renderDpi != 0)
        element.run.lineHeight = lineHeightOf(element.node, mayEnlarge);
    else if (element.isFinalBlock || element.run.lineHeight < 0)
        element.run.lineHeight = legacyLineHeightOf(element.node, mayEnlarge);
}

// For text the whole shift. For an object only the line of the parent's font that it is aligned to: the formatter adds
// the rest when it knows the object's size.
void ContentWalker::resolveVerticalAlign(OpenElement& element) const
{
    const StyleRecord& style = element.style;
    const VerticalAlign keyword = style.verticalAlignKeyword();
    // A shift of zero changes nothing: the offset and code inherited from outer elements stay in
    // force.
    if (keyword == VerticalAlign::Baseline || style.verticalAlign.value == 0)
        return;

    TextSource& run = element.run;
    const LVFont& font = *run.font;
    const ldomNode* parent = element.node->parentNode();
    // The shift is measured against the parent's font, or the element's own where the parent has
    // none.
    const LVFont& outer = parent && parent->font() ? *parent->font() : font;
    const int outerDescent = outer.fontHeight() - outer.fontBaseline();
    const int halfLeading = (run.lineHeight - font.fontHeight()) / 2;
    const auto ofText = [&](int pixels) { return element.isImage || element.isInlineBox ? 0 : pixels; };
    // Sets code and offset together, as the formatter needs both to match.
    const auto align = [&](uint32_t code, int offset) {
        replaceBits(run.flags, LSRC_VALIGN_MASK, code);
        run.verticalOffset = offset;
    };

    // Shifts of nested elements add up, so a superscript within a superscript rises twice.
    // Positive offsets point down.
    const int offset = run.verticalOffset;
    switch (keyword) {
    case VerticalAlign::Sub:
        // With an outer height of 20 and baseline of 15, the descent is 5: a subscript sinks by 5
        // * 4 / 5 = 4, a superscript rises by 20 / 4 = 5.
        return align(LSRC_VALIGN_SUB, offset + outerDescent * 4 / 5);
    case VerticalAlign::Super:
        return align(LSRC_VALIGN_SUPER, offset - outer.fontHeight() / 4);
    case VerticalAlign::Top:
        // Top and bottom refer to the whole line, so the shift collected from outer elements is
        // dropped.
        return align(LSRC_VALIGN_TOP, 0);
    case VerticalAlign::Bottom:
        return align(LSRC_VALIGN_BOTTOM, 0);
    case VerticalAlign::TextTop:
        // Brings the top of this element's line to the top of the parent's font. With an outer
        // baseline of 16, an own one of 8 and a half leading of 2, the offset is -16 + 8 + 2 = -6.
        return align(LSRC_VALIGN_TEXT_TOP, offset - outer.fontBaseline() + ofText(font.fontBaseline() + halfLeading));
    case VerticalAlign::Middle:
        // Centres the text on a point a quarter of the font size above the parent's baseline. With
        // an outer size of 16, an own baseline of 8 and a height of 10, this gives -4 + 3 = -1.
        return align(LSRC_VALIGN_MIDDLE,
                     offset - outer.fontSize() / 4 + ofText(font.fontBaseline() - font.fontHeight() / 2));
    case VerticalAlign::TextBottom:
        return align(LSRC_VALIGN_TEXT_BOTTOM,
                     offset + outerDescent - ofText(font.fontHeight() - font.fontBaseline() + halfLeading));
    default:
        // A length or percentage raises the text when positive, hence the subtraction; percentages
        // count from the line height. The result is kept in the range of 16 bits.
        const int rise = lengthToPixels(element.node, style.verticalAlign, run.lineHeight, font.fontSize());
        run.verticalOffset = std::clamp<int>(offset - rise, INT16_MIN, INT16_MAX);
    }
}

// The content of a float or an inline box has lines of its own: its vertical alignment was that of the box.
void ContentWalker::detachFromOuterLine(OpenElement& element)
{
    const ldomNode* parent = element.node->parentNode();
    if (!parent || !(parent->isActiveFloatBox() || parent->isInlineBoxWrapper()))
        return;

    TextSource& run = element.run;
    run.flags &= ~(LSRC_VALIGN_MASK | LSRC_STRUT_CONFINED);
    run.verticalOffset = 0;
    // Line height and strut go to 0, or an empty strut could make the line higher than the
    // picture.
    if (element.isFinalBlock && element.isImage) { // the box is just as large as the picture
        run.lineHeight = 0;
        run.indent = 0;
        _formatter.strutHeight = 0;
        _formatter.strutBaseline = 0;
    }
    if (element.isFinalBlock && _blockBox.hasBoxFlag(kBoxStretched))
        run.flags |= LSRC_BOX_TEXT;
}

// -- sources ----------------------------------------------------------------------------------------------------------

// A word is capitalised once, whatever elements it runs through: "h<b>ello</b>".
void ContentWalker::transformText(TextTransform transform, std::span<Char32> lastSource) const
{
    const bool startsParagraph = _formatter.sources.back().flags & LSRC_ALIGN_MASK;
    // Sources follow each other in the formatter's text, so index -1 is the character before this
    // one; the test against the start of the text keeps it in bounds. After "h", the source "ello
    // world" is cut to " world" and just that word is capitalised.
    if (transform == TextTransform::Capitalize && !startsParagraph && lastSource.data() != _formatter.text.data() &&
        !isWordBreakChar(lastSource.data()[-1]))
        lastSource = {std::ranges::find_if(lastSource, isWordBreakChar), lastSource.end()};
    applyTextTransform(transform, lastSource);
}

// Takes the source by value, so the length set here doesn't reach the caller's run. Clearing the
// pending flags is left to the caller.
void ContentWalker::addChars(TextSource source, std::u32string_view chars)
{
    source.length = int(chars.size());
    std::ranges::copy(chars, textFormatterAddSource(&_formatter, source).begin());
}

void ContentWalker::addGenerated(TextSource& run, std::u32string_view chars)
{
    // Without characters there is no source, and the pending flags must wait on.
    if (chars.empty())
        return;
    addChars(run, chars);
    run.flags &= ~kPendingFlags;
}

void ContentWalker::addSpace(const OpenElement& element, uint32_t flags)
{
    TextSource space = element.run;
    // The flags replace those of the run, so the caller decides whether the space starts a
    // paragraph.
    space.flags = flags;
    space.indent = 0;
    space.letterSpacing = 0;
    addChars(space, U" ");
}

void ContentWalker::addObject(const TextSource& run, uint32_t flags)
{
    _text.addObject(flags, run.lineHeight, run.verticalOffset, run.indent, run.node, run.language);
}

void ContentWalker::addMarkers(OpenElement& element)
{
    const StyleRecord& style = element.style;
    const bool rightToLeft = _direction == LineDirection::Rtl;
    // Those of items made of blocks, of which this is the first.
    if (const uint32_t innermost = _blockBox.getListItemNode(); innermost && element.isFinalBlock) {
        // Collected from the innermost item outwards and added in reverse, so the marker of the
        // outermost item stands first on the line.
        std::vector<ldomNode*> items;
        for (ldomNode* item = _document.nodeByIndex(innermost); item; item = itemBegunBy(item, rightToLeft))
            items.push_back(item);
        std::for_each(items.rbegin(), items.rend(), [&](ldomNode* item) { addMarkerOf(item, element.run); });
    }

    if (style.display == Display::ListItemFinal)
        addNumberedMarker(element);
    else if (style.display == Display::ListItem && style.listStyleType != ListStyleType::None &&
             !isListMarkerOutside(style, rightToLeft))
        addMarkerOf(element.node, element.run);
}

void ContentWalker::addMarkerOf(ldomNode* item, TextSource& run)
{
    String32 marker;
    int width = 0;
    // An empty marker leaves the paragraph start to the text after it.
    if (!buildListItemMarker(marker, item, width, &_text, run.lineHeight, run.flags).isEmpty())
        run.flags &= ~kPendingFlags;
}

// An item that is one paragraph hangs its marker out by a hanging indent.
void ContentWalker::addNumberedMarker(OpenElement& element)
{
    String32 marker;
    int width = 0;
    if (buildListItemMarker(marker, element.node, width).isEmpty())
        return;

    TextSource source = element.run;
    // The run of a final block has no background, since the block draws its own; the marker takes
    // it from the style.
    source.background = backgroundColorOf(element.style);
    // A marker 24 pixels wide gets an indent of -24, so the line begins that far out. An inside
    // marker starts at 0.
    source.indent = element.style.listStylePosition == ListStylePosition::Outside ? -width : 0;
    source.letterSpacing = 0;
    addChars(source, marker.view());
    element.run.flags &= ~kPendingFlags;
}

void ContentWalker::addInlineBox(OpenElement& element)
{
    TextSource& run = element.run;
    // A true inline box is part of the line and takes the pending start like a word.
    if (!element.node->isInlineBoxAroundBlock()) {
        addObject(run, run.flags | LSRC_INLINE_BOX);
        run.flags &= ~kPendingFlags;
        return;
    }

    // A paragraph of its own: its start stays pending, and so starts the next one too.
    if (!(run.flags & LSRC_ALIGN_MASK))
        run.flags |= alignmentOf(element.style);
    // The flags aren't cleared afterwards, so the content behind the box starts a paragraph as
    // well. Offset and indent are 0, as the box fills a paragraph alone.
    _text.addObject(run.flags | LSRC_INLINE_BOX, run.lineHeight, 0, 0, run.node, run.language);
}

void ContentWalker::addImage(OpenElement& element, uint32_t outerFlags)
{
    // A picture within a line is one more object in it, and its captions aren't shown.
    if (element.style.display != Display::Block) {
        addObject(element.run, element.run.flags);
        element.run.flags &= ~kPendingFlags;
        return;
    }

    TextSource image = element.run;
    // Built from the outer flags and used for captions and picture alike, so all of them begin
    // paragraphs with the same alignment. The run keeps its own pending flags.
    image.flags = getTextAlignFlags(true, &element.style, outerFlags, _direction) | (image.flags & LSRC_STYLE_CHECK);
    addCaption(image, AttributeId::suptitle);
    addObject(image, image.flags);
    addCaption(image, AttributeId::subtitle);
    addCaption(image, AttributeId::title);
}

// Each of its lines is a paragraph, aligned like the picture.
void ContentWalker::addCaption(const TextSource& image, uint16_t attributeId)
{
    if (!image.node->hasAttribute(attributeId))
        return;
    String32List lines;
    // Lines are separated by a backslash followed by the letter n, as written in the attribute,
    // not by a line feed.
    lines.splitByStringTrimmed(image.node->attributeValue(attributeId), U"\\n", true);

    TextSource caption = image;
    caption.background = kSourceColorNone;
    caption.indent = 0;
    caption.letterSpacing = 0;
    for (const String32& line : lines)
        addChars(caption, line.view());
}

void ContentWalker::addContent(OpenElement& element, bool* firstTextOfLink)
{
    ldomNode* node = element.node;
    TextSource& run = element.run;
    const uint16_t name = element.name;

    // The control is added before the content and its counterpart after it, so the stretch is
    // closed again within the same element.
    const Char32 opening = directionControlOf(node, element.isFinalBlock);
    if (opening)
        addGenerated(run, {&opening, 1});
    if (name == ElementId::pseudoElem)
        addGenerated(run, node->getContentPropertyText().view());

    bool linkTextToCome = true;
    // A link replaces the flag of its surroundings with one of its own. It lives in this call and
    // is passed down by pointer, so the first text is found however deep it lies.
    if (name == ElementId::a)
        firstTextOfLink = &linkTextToCome;
    ++_depth;
    // The children share one run, so a paragraph start taken by one of them is gone for the next.
    for (int i = 0; ldomNode* child = node->childAt(i); ++i) {
        if (child->isText())
            addText(child, run, element.style, firstTextOfLink);
        else
            addElement(child, run, firstTextOfLink);
    }
    --_depth;

    if (opening) {
        const Char32 closing = opening >= kLeftToRightIsolate ? kEndOfIsolate : kEndOfOverride;
        addGenerated(run, {&closing, 1});
    }
    // Keeps the run-in heading apart from the first word of the paragraph.
    if (element.style.display == Display::RunIn)
        addSpace(element, LSRC_LOCKED_SPACING);
}

// The next source starts a paragraph. When one was to start anyway, a space keeps its line from vanishing.
void ContentWalker::addLineBreak(const OpenElement& element, uint32_t& outerFlags)
{
    // After two breaks in a row, the second finds the start left by the first still pending; the
    // space fills the empty line between them.
    if (outerFlags & LSRC_ALIGN_MASK)
        addSpace(element, outerFlags | LSRC_PREFORMATTED);
    // The clear of the break itself waits together with the new start, so the paragraph after it
    // begins below the floats.
    replaceBits(outerFlags, kPendingFlags, alignmentOf(element.style) | clearFlagsOf(element.style.clear));
}

} // namespace

// Works in place and keeps the number of characters, so positions in the source stay valid. Other
// values leave the text as it is.
void applyTextTransform(TextTransform transform, std::span<Char32> text)
{
    if (transform == TextTransform::Uppercase)
        upperCaseChars32(text.data(), int(text.size()));
    else if (transform == TextTransform::Lowercase)
        lowerCaseChars32(text.data(), int(text.size()));
    else if (transform == TextTransform::Capitalize)
        capitalizeWordsChars32(text.data(), int(text.size()));
}

// Relative heights count from the font's size here, not from its height as in legacyLineHeightOf.
// The element must have a style and a font.
int lineHeightOf(ldomNode* element, bool mayEnlarge)
{
    const StyleLength length = element->style()->lineHeight;
    const LVFont& font = *element->font();
    const int height = length.is(LengthKeyword::normal)
                           ? font.fontHeight()
                           : lengthToPixels(element, length, font.fontSize(), font.fontSize(), true);
    return withLineSpacing(usableLineHeight(height, font), element, mayEnlarge);
}

void layoutFinalBlock(ldomNode* node, FormattedText& formatter, ldomRenderBoxAccess& blockBox, TextSource& outer,
                      bool* firstTextOfLink)
{
    // Elements and text are the two kinds that can be laid out; anything else is a fatal error.
    if (!node->isElement() && !node->isText()) {
        raiseFatalError(kUnexpectedNodeError, "Unexpected node type");
        return;
    }

    ContentWalker walker(formatter, blockBox, *node->document());
    if (node->isElement()) {
        walker.addElement(node, outer, firstTextOfLink);
    } else {
        ldomNode* element = node->parentNode();
        // The parent is opened just to give the text its font, colours and style. Its paragraph
        // settings aren't resolved, and its element must have a style and a font.
        OpenElement parent(element, *element->style(), *element->font(), outer);
        walker.addText(node, parent.run, parent.style, firstTextOfLink);
        // Tells the caller whether the text has taken the pending start.
        outer.flags = parent.run.flags;
    }
}
