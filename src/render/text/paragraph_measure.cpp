// A paragraph before it is broken: what each character is, and where it would stand on one endless line.
#include <algorithm>
#include <array>
#include <cstdio>

#include "core/fatal_error.h"
#include "dom/document.h"
#include "dom/tree/node.h"
#include "dom/tree/render_box.h"
#include "graphics/fonts/font.h"
#include "render/block/block_layout.h"
#include "render/block/intrinsic_widths.h"
#include "render/image_size.h"
#include "render/mathml/formula_twins.h"
#include "render/pages/page_split_context.h"
#include "render/text/format_pass.h"
#include "style/block_rendering_flags.h"
#include "style/render_method.h"
#include "style/style_record.h"

namespace {

constexpr int kMaxRunLength = 4096;
constexpr int kMaxRunWidth = 32767;
constexpr int kNoFontError = 127;
constexpr uint16_t kCollapsedSpace = LCHAR_COLLAPSED | LCHAR_WRAP_AFTER;

// -- kinds of characters ----------------------------------------------------------------------------------------------

// Those of ASCII and Latin-1, and those that steer the direction of text.
bool isControlChar(Char32 c)
{
    if (c < 0x20)
        return c != '\t' && c != '\n' && c != '\r';
    return isCharBetween(c, 0x7F, 0x9F) || isCharBetween(c, 0x202A, 0x202E) || isCharBetween(c, 0x2066, 0x2069);
}

// The dash of a line of dialogue, a bullet, an opening quote.
bool isLeadingMark(Char32 c)
{
    return std::u32string_view(U"\"#'*+,-./\u00AB\u00BB").find(c) != std::u32string_view::npos ||
           isCharBetween(c, 0x2010, 0x2027) || isCharBetween(c, 0x2032, 0x205E);
}

bool hasVisibleText(const Paragraph& paragraph)
{
    for (int i = 0; i < paragraph.length; ++i) {
        if (!(paragraph.flags[i] & LCHAR_IS_OBJECT) && paragraph.text[i] != ' ' && paragraph.text[i] != 0xA0)
            return true;
    }
    return false;
}

constexpr std::u32string_view kOpeningBrackets = U"([{|\u2016\u2308\u230A\u27E6\u27E8";
constexpr std::u32string_view kClosingBrackets = U")]}|\u2016\u2309\u230B\u27E7\u27E9";

bool isBracketOfFormula(const TextSource& source, std::u32string_view kind)
{
    const ldomNode* content = source.isInlineBox() ? source.node->childAt(0) : nullptr;
    if (!content || content->nameId() != ElementId::mo)
        return false;
    const String32 text = content->textContent(0, 1);
    return text.length() == 1 && kind.find(text[0]) != std::u32string_view::npos;
}

bool isPreformattedWithLineFeeds(const Paragraph& paragraph)
{
    const auto isPreformatted = [](const TextSource& source) { return source.flags & LSRC_PREFORMATTED; };
    return std::ranges::all_of(paragraph.sources, isPreformatted) &&
           std::u32string_view(paragraph.text, size_t(paragraph.length)).find(U'\n') != std::u32string_view::npos;
}

// -- spaces -----------------------------------------------------------------------------------------------------------

// Walks the sources of a paragraph and leaves one space of every run of them. Floats don't part a run.
class SpaceCollapser {
public:
    explicit SpaceCollapser(Paragraph& paragraph) : _paragraph(paragraph) {}

    void passObject(int position) { _contentEnd = position + 1; }

    void passFloat(int position)
    {
        if (_collapseAt == position)
            ++_collapseAt;
    }

    void passText(const TextSource& source)
    {
        const Char32* text = _paragraph.text;
        const int start = _paragraph.startOf(source);
        const int end = start + source.length;
        const bool keepsSpaces = source.flags & LSRC_PREFORMATTED;
        for (int i = start; i < end; ++i) {
            const Char32 c = text[i];
            if (isCharBetween(c, '!', '~')) [[likely]]
                continue;
            if (c == ' ' || c == '\n') {
                if (i == _collapseAt && c == ' ' && !keepsSpaces)
                    _paragraph.flags[i] = kCollapsedSpace;
                _collapseAt = i + 1;
            } else if (isControlChar(c)) {
                _paragraph.flags[i] = LCHAR_IGNORED;
                _paragraph.hasControls = true;
            }
        }

        int contentEnd = end;
        while (!keepsSpaces && contentEnd > start && text[contentEnd - 1] == ' ')
            --contentEnd;
        if (contentEnd > start)
            _contentEnd = contentEnd;
    }

    void collapseTrailingSpaces()
    {
        for (int i = _contentEnd; i < _paragraph.length; ++i) {
            if (!(_paragraph.flags[i] & LCHAR_IS_OBJECT))
                _paragraph.flags[i] = kCollapsedSpace;
        }
    }

private:
    Paragraph& _paragraph;
    int _collapseAt = 0; // a space there follows another, a line feed, or nothing
    int _contentEnd = 0;
};

// A run of spaces may reach over several sources, and is locked as a whole.
void lockSpacesOf(const TextSource& source, Paragraph& paragraph)
{
    int start = paragraph.startOf(source);
    int end = paragraph.endOf(source);
    if (start == end || (source.flags & LSRC_PREFORMATTED))
        return;
    while (start > 0 && paragraph.text[start] == ' ' && paragraph.text[start - 1] == ' ')
        --start;
    while (end < paragraph.length && paragraph.text[end - 1] == ' ' && paragraph.text[end] == ' ')
        ++end;
    for (int i = start; i < end; ++i) {
        if (paragraph.text[i] == ' ')
            paragraph.flags[i] |= LCHAR_FIXED_SPACE;
    }
}

// So that the first words of lines of dialogue stand below each other, however the lines are justified.
void lockSpacesAfterLeadingMarks(Paragraph& paragraph)
{
    int i = 0;
    while (paragraph.flags[i] & LCHAR_UNSEEN)
        ++i;
    for (; i < paragraph.length && (paragraph.flags[i + 1] & LCHAR_SPACE) && isLeadingMark(paragraph.text[i]); i += 2) {
        paragraph.flags[i] |= LCHAR_FIXED_SPACE;
        paragraph.flags[i + 1] |= LCHAR_FIXED_SPACE;
    }
}

// The tab behind a list marker reaches to where the other lines begin.
void widenFirstTabToIndent(Paragraph& paragraph)
{
    const int hangingIndent = -paragraph.sources.front().indent;
    for (int i = 0; i < paragraph.length && paragraph.widthOf(0, i + 1) < hangingIndent; ++i) {
        if (paragraph.text[i] != '\t')
            continue;
        const uint32_t missing = uint32_t(hangingIndent - paragraph.widthOf(0, i + 1));
        for (int later = i + 1; later <= paragraph.length; ++later)
            paragraph.edges[later] += missing;
        return;
    }
}

// -- white-space: nowrap ----------------------------------------------------------------------------------------------

bool isNoWrapElement(const ldomNode* node)
{
    const StyleRecord* style = node ? node->style() : nullptr;
    return style && style->whiteSpace == WhiteSpace::NoWrap;
}

// Neighbours in a paragraph meet a few levels up, however deep it lies: the two climb in turn until their ways cross.
const ldomNode* commonAncestorOf(const ldomNode* first, const ldomNode* second)
{
    constexpr size_t kUsualCount = 16;
    std::vector<const ldomNode*> passed;
    passed.reserve(kUsualCount);
    for (; first || second; std::swap(first, second)) {
        if (!first)
            continue;
        if (std::ranges::find(passed, first) != passed.end())
            return first;
        passed.push_back(std::exchange(first, first->parentNode()));
    }
    return nullptr;
}

bool shareNoWrapElement(const TextSource& first, const TextSource& second)
{
    return !first.node || !second.node || isNoWrapElement(commonAncestorOf(first.node, second.node));
}

// Text that shouldn't wrap and is too long had better break between its nodes than inside a word.
void allowBreakAtNoWrapStart(const TextSource& previous, const TextSource& source, Paragraph& paragraph)
{
    const int start = paragraph.startOf(source);
    if ((previous.flags & LSRC_NOWRAP) && shareNoWrapElement(previous, source)) {
        paragraph.flags[start - 1] |= LCHAR_FALLBACK_WRAP_AFTER;
    } else if (source.isObject() && source.node && !isNoWrapElement(source.node->parentNode())) {
        paragraph.flags[start - 1] |= LCHAR_FALLBACK_WRAP_AFTER;
        paragraph.flags[start] |= LCHAR_FALLBACK_WRAP_AFTER;
    }
}

// -- text and objects -------------------------------------------------------------------------------------------------

// Such sources are measured in one go, with the kerning between them.
bool measureAlike(const TextSource& a, const TextSource& b)
{
    return !b.isObject() && a.font == b.font && a.letterSpacing == b.letterSpacing &&
           !((a.flags ^ b.flags) & LSRC_PREFORMATTED);
}

// Tables and ruby stand on their first line, blocks on their last.
int baselineWantedOf(ldomNode* inlineBox)
{
    const ldomNode* content = inlineBox->childAt(0);
    const StyleRecord* style = content ? content->style() : nullptr;
    if (!style)
        return BASELINE_LAST_LINE;
    const bool isRubyTable =
        content->renderMethod() == RenderMethod::table && inlineBox->parentNode()->style()->display == Display::Ruby;
    return style->display == Display::InlineTable || isRubyTable ? BASELINE_FIRST_LINE : BASELINE_LAST_LINE;
}

// The box keeps the low 16 bits of its baseline. That of the last line is near the foot of the box.
int baselineOf(ldomNode* inlineBox, const ldomRenderBoxAccess& box)
{
    if (baselineWantedOf(inlineBox) != BASELINE_LAST_LINE)
        return box.getBaselineOffset();
    return box.getHeight() - int16_t(box.getHeight() - box.getBaselineOffset());
}

// Brackets reach as far below the line's axis as above it, so the lines between them must do so too.
void centreLinesOnAxis(ldomNode* inlineBox)
{
    if (baselineWantedOf(inlineBox) != BASELINE_LAST_LINE)
        return;
    const LVFont& font = *inlineBox->font();
    ldomRenderBoxAccess box(inlineBox);
    box.setBaselineOffset(box.getHeight() / 2 + font.fontBaseline() - font.fontHeight() / 2);
}

struct ImageSize {
    int64_t width = 0;
    int64_t height = 0;
};

ImageSize fittedInto(ImageSize size, ImageSize box)
{
    const int64_t width = size.width * box.height / size.height;
    if (width <= box.width)
        return {width, box.height};
    return {box.width, size.height * box.width / size.width};
}

ImageSize scaled(ImageSize size, ImageSize room, const ImageScalingOptions& options)
{
    if (size.width <= 0 || size.height <= 0) {
        std::puts("ZRE WARNING: resizeImage(width<=0 or height<=0)");
        return size;
    }
    if (room.width <= 0 || room.height <= 0) {
        std::puts("ZRE WARNING: resizeImage(maxw<=0 or maxh<=0)");
        return size;
    }

    const int64_t largest = std::max(options.scale, 1);
    const int64_t wholeFactor = std::min({largest, room.width / size.width, room.height / size.height});
    if (options.mode != ImageScalingOptions::kModeFree && wholeFactor > 0)
        return {size.width * wholeFactor, size.height * wholeFactor};
    return fittedInto(size, {std::min(largest * size.width, room.width), std::min(largest * size.height, room.height)});
}

} // namespace

// The characters themselves are read where the formatter keeps them; this gives them their first flags.
void FormatPass::copyText()
{
    Paragraph& paragraph = _paragraph;
    SpaceCollapser spaces(paragraph);
    for (const TextSource& source : paragraph.sources) {
        const int start = paragraph.startOf(source);
        if (source.isFloat()) {
            paragraph.flags[start] = LCHAR_IS_OBJECT | LCHAR_IS_FLOAT;
            spaces.passFloat(start);
        } else if (source.isObject()) {
            paragraph.flags[start] = LCHAR_IS_OBJECT | LCHAR_WRAP_AFTER;
            paragraph.hasInlineBox |= source.isInlineBox();
            spaces.passObject(start);
        } else {
            spaces.passText(source);
        }
    }
    spaces.collapseTrailingSpaces();

    for (const TextSource& source : paragraph.sources) {
        if (source.flags & LSRC_LOCKED_SPACING)
            lockSpacesOf(source, paragraph);
        if ((source.flags & LSRC_NOWRAP) && paragraph.startOf(source) > 0)
            allowBreakAtNoWrapStart(*(&source - 1), source, paragraph);
    }

    paragraph.strutInUse = _formatter.strutHeight != 0 && hasVisibleText(paragraph);
    paragraph.preformattedLineFeeds = isPreformattedWithLineFeeds(paragraph);
}

void FormatPass::measureText()
{
    Paragraph& paragraph = _paragraph;
    for (auto source = paragraph.sources.begin(); source != paragraph.sources.end(); ++source) {
        const int start = paragraph.startOf(*source);
        if (!source->isObject()) {
            const TextSource& first = *source;
            while (source + 1 != paragraph.sources.end() && measureAlike(first, source[1]))
                ++source;
            measureRun(first, start, paragraph.endOf(*source));
            continue;
        }
        if (source->isInlineBox())
            measureInlineBox(*source);
        else if (!source->isFloat() && source->node)
            measureImage(*source);
        paragraph.edges[start + 1] = paragraph.edges[start] + uint32_t(source->isFloat() ? 0 : source->width);
    }
    lockSpacesAfterLeadingMarks(paragraph);
    widenFirstTabToIndent(paragraph);
    if (paragraph.hasInlineBox && paragraph.widthOf(0, paragraph.length) > _formatter.width)
        keepBracketsWithContent();
}

void FormatPass::measureRun(const TextSource& source, int start, int end)
{
    // No font formats text, so passes inside each other can share these.
    static std::array<uint16_t, kMaxRunLength + 1> fontEdges; // the first stays 0
    static std::array<uint8_t, kMaxRunLength> fontFlags;

    if (!source.font && start < end) {
        raiseFatalError(kNoFontError, "Attempting to measure Text node without a font");
        return;
    }
    const int spaceScale = source.flags & LSRC_PREFORMATTED ? 100 : _formatter.settings.spaceWidthScale;
    const uint16_t resizedKinds = spaceScale == 100 ? LCHAR_COLLAPSED : LCHAR_COLLAPSED | LCHAR_SPACE;

    while (start < end) {
        uint16_t* flags = _paragraph.flags + start;
        uint32_t* edges = _paragraph.edges + start;
        int count = std::min(end - start, kMaxRunLength);
        if (_paragraph.hasControls)
            count = int(std::find_if(flags, flags + count, [](uint16_t f) { return f & LCHAR_IGNORED; }) - flags);
        if (count > 0)
            count = source.font->measureChars(_paragraph.text + start, count, &fontEdges[1], fontFlags.data(),
                                              kMaxRunWidth, kMissingGlyph,
                                              {.language = source.language, .letterSpacing = source.letterSpacing});
        if (count == 0) { // a control character, or one that the font can't measure
            edges[1] = edges[0];
            ++start;
            continue;
        }

        uint32_t origin = edges[0];
        for (size_t i = 0; i < size_t(count); ++i) {
            uint16_t charFlags = flags[i] | fontFlags[i];
            if (charFlags & resizedKinds) [[unlikely]] {
                const int advance = fontEdges[i + 1] - fontEdges[i];
                const bool isCollapsed = charFlags & LCHAR_COLLAPSED;
                origin -= uint32_t(isCollapsed ? advance : advance - advance * spaceScale / 100);
                if (isCollapsed)
                    charFlags = flags[i];
            }
            flags[i] = charFlags;
            edges[i + 1] = origin + fontEdges[i + 1];
        }
        start += count;
    }
}

void FormatPass::layOutInlineBox(const TextSource& source, int room)
{
    ldomNode* inlineBox = source.node;
    inlineBox->resetRenderBox(); // of the notes in it
    PageSplitContext context(nullptr, _formatter.pageHeight, 0, false);
    int baseline = baselineWantedOf(inlineBox);
    layoutBlockElement(context, inlineBox, {.width = room, .direction = _formatter.surroundings.direction}, &baseline);
    ldomRenderBoxAccess box(inlineBox);
    box.setBaselineOffset(baseline);
    box.setBoxFlag(kBoxLaidOut, true);
    for (const String32& id : context.linkIds())
        _formatter.innerCitations.push_back({.source = source.index, .id = id});
}

// A box that fills the line leaves room for the brackets around it, or they would stand on lines of their own.
void FormatPass::measureInlineBox(TextSource& source)
{
    if (!ldomRenderBoxAccess(source.node).hasBoxFlag(kBoxLaidOut)) {
        const int brackets = roomForBracketsAround(source);
        const int room = _formatter.width - brackets;
        const TwinSearch twin(source.node, _formatter.surroundings.direction, source.language);
        twin.copyOrLayOut(room, [&] { layOutInlineBox(source, room); });
        if (brackets > 0)
            centreLinesOnAxis(source.node);
    }
    ldomRenderBoxAccess box(source.node);
    source.width = std::clamp(box.getWidth(), 0, kMaxLineWidth);
    source.height = box.getHeight();
    source.baseline = baselineOf(source.node, box);
}

// 0 when they fit beside the box. That is known before its layout: with a second one for each box in brackets, the time
// would double with every level of them.
int FormatPass::roomForBracketsAround(const TextSource& source)
{
    TextSource* const brackets[] = {bracketAt(source.index - 1, kOpeningBrackets),
                                    bracketAt(source.index + 1, kClosingBrackets)};
    const bool isBracket = bracketAt(source.index, kOpeningBrackets) || bracketAt(source.index, kClosingBrackets);
    if (isBracket || (!brackets[0] && !brackets[1])) // the bars of a norm would wait for each other
        return 0;

    int wantedWidth = 0;
    int minWidth = 0;
    measureIntrinsicWidths(source.node, wantedWidth, minWidth, _formatter.surroundings.direction, true,
                           source.node->document()->blockRenderingFlags() | BRF_CSS_WIDTHS | BRF_SIZES_IN_ANY_UNIT,
                           source.language);
    if (wantedWidth <= _formatter.width / 2)
        return 0;
    int width = 0;
    for (TextSource* bracket : brackets) {
        if (bracket) {
            measureInlineBox(*bracket);
            width += bracket->width;
        }
    }
    return wantedWidth + width > _formatter.width && width < _formatter.width / 2 ? width : 0;
}

TextSource* FormatPass::bracketAt(int index, std::u32string_view kind) const
{
    if (index < _paragraph.sources.front().index || index > _paragraph.sources.back().index)
        return nullptr;
    TextSource& source = _formatter.sources[size_t(index)];
    return isBracketOfFormula(source, kind) ? &source : nullptr;
}

void FormatPass::keepBracketsWithContent() const
{
    constexpr uint16_t kOtherFlags = uint16_t(~(LCHAR_WRAP_AFTER | LCHAR_FALLBACK_WRAP_AFTER));
    for (const TextSource& source : _paragraph.sources) {
        const int position = _paragraph.startOf(source);
        if (isBracketOfFormula(source, kOpeningBrackets)) {
            _paragraph.flags[position] &= kOtherFlags;
            const int held = _paragraph.widthOf(position, std::min(position + 2, _paragraph.length));
            if (position > 0 && held > _formatter.width / 2) // it goes to the next line with what it holds
                _paragraph.flags[position - 1] |= LCHAR_FALLBACK_WRAP_AFTER;
        } else if (position > 0 && isBracketOfFormula(source, kClosingBrackets)) {
            _paragraph.flags[position - 1] &= kOtherFlags;
        }
    }
}

void FormatPass::measureImage(TextSource& source)
{
    int styledWidth = 0;
    int styledHeight = 0;
    getStyledImageSize(source.node, styledWidth, styledHeight, _formatter.width);
    ImageSize size{styledWidth, styledHeight};

    const ImageSize room{_formatter.width, imageHeightLimit(source.node)};
    const DocumentImageScaling& scaling = _formatter.settings.imageScaling;
    const bool standsAlone = _paragraph.length == 1;
    const ImageScalingOptions& zoomIn = standsAlone ? scaling.zoomInBlock : scaling.zoomInInline;
    if (size.width >= room.width || size.height >= room.height)
        size = scaled(size, room, standsAlone ? scaling.zoomOutBlock : scaling.zoomOutInline);
    else if (zoomIn.mode != ImageScalingOptions::kModeNone)
        size = scaled(size, room, zoomIn);

    const int strutHeight = _formatter.strutHeight;
    if ((source.flags & LSRC_STRUT_CONFINED) && _paragraph.strutInUse && size.height > strutHeight)
        size = {size.width * strutHeight / size.height, strutHeight};

    source.width = int(std::clamp<int64_t>(size.width, 0, kMaxLineWidth));
    source.height = int(std::clamp<int64_t>(size.height, 0, kMaxLineWidth));
}

// A picture of that height still fits on a page with its line and all the frames around it.
int FormatPass::imageHeightLimit(ldomNode* image)
{
    if (!_imageHeightLimit) {
        const int belowBaseline = std::max(_formatter.strutHeight - _formatter.strutBaseline, 0);
        _imageHeightLimit = _formatter.pageHeight - image->sumVerticalFrameSpace() - belowBaseline;
    }
    return *_imageHeightLimit;
}
