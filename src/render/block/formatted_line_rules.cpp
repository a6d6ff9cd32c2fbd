#include "render/block/formatted_line_rules.h"

#include <algorithm>
#include <climits>

#include "dom/document.h"
#include "dom/tree/render_box.h"
#include "graphics/fonts/font.h"
#include "style/render_method.h"
#include "style/style_record.h"

namespace {

const ldomNode* enclosingLink(const ldomNode* node)
{
    while (node && node->nameId() != ElementId::a)
        node = node->parentNode();
    return node;
}

// What a line shows, down to the rows of the tables in it.
class LineBands {
public:
    explicit LineBands(int pageHeight) : _pageHeight(pageHeight) {}

    void addLine(const FormattedText& text, const FormattedLine& line, int textTop);
    void addBox(ldomNode* node, int top);
    std::vector<SolidBand> bands;

private:
    const int _pageHeight;
};

void LineBands::addLine(const FormattedText& text, const FormattedLine& line, int textTop)
{
    for (const FormattedWord& word : text.words(line)) {
        const TextSource& source = text.sourceOf(word);
        const int baseline = textTop + line.y + line.baseline + word.y;
        if (source.isInlineBox())
            addBox(source.node, textTop);
        else if (source.isObject())
            bands.push_back({baseline - source.height, baseline});
        else
            bands.push_back({baseline - source.font->fontBaseline(),
                             baseline - source.font->fontBaseline() + source.font->fontHeight()});
    }
}

void LineBands::addBox(ldomNode* node, int top)
{
    const RenderMethod method = node->renderMethod();
    if (!node->isElement() || method == RenderMethod::invisible)
        return;
    ldomRenderBoxAccess box(node);
    top += box.getY();
    const bool isWholeRow = method == RenderMethod::tableRow && box.getHeight() <= _pageHeight;
    if (isWholeRow || box.hasBoxFlag(kBoxStretched)) {
        bands.push_back({top - box.getOverflowTop(), top + box.getHeight() + box.getOverflowBottom()});
    } else if (method == RenderMethod::final) {
        LVRef<FormattedText> text;
        node->formatFinalBlock(text, box, box.getInnerBoxWidth());
        for (const FormattedLine& line : text->lines())
            addLine(*text, line, top + box.getInnerBoxY());
    } else {
        for (int i = 0; ldomNode* child = node->childAt(i); ++i)
            addBox(child, top);
    }
}

} // namespace

int orphanAndWidowFlags(const StyleRecord& style, size_t index, size_t lineCount)
{
    const size_t linesAfter = lineCount - 1 - index;
    const bool wouldLeaveOrphans = index > 0 && index < size_t(style.orphans);
    const bool wouldLeaveWidows = linesAfter > 0 && linesAfter < size_t(style.widows);
    return (wouldLeaveOrphans ? LINE_KEEP_WITH_PREVIOUS : 0) | (wouldLeaveWidows ? LINE_KEEP_WITH_NEXT : 0);
}

int formattedLineFlags(const StyleRecord& style, const FormattedText& text, size_t index)
{
    const FormattedLine& line = text.lines()[index];
    return orphanAndWidowFlags(style, index, text.lines().size()) |
           (line.flags & LINE_AVOID_BREAK_BEFORE ? LINE_KEEP_WITH_PREVIOUS : 0) |
           (line.flags & LINE_AVOID_BREAK_AFTER ? LINE_KEEP_WITH_NEXT : 0);
}

std::vector<int> breaksBetween(std::vector<SolidBand> bands)
{
    std::ranges::sort(bands, {}, &SolidBand::top);
    std::vector<int> breaks;
    int reached = 0;
    for (const SolidBand& band : bands) {
        if (band.top >= reached && reached > 0)
            breaks.push_back(band.top);
        reached = std::max(reached, band.bottom);
    }
    return breaks;
}

int nextBreakBelow(int height, const std::vector<int>& breaks)
{
    const auto next = std::ranges::upper_bound(breaks, height);
    return next == breaks.end() ? INT_MAX : *next;
}

std::vector<int> breaksInside(const FormattedText& text, const FormattedLine& line, int pageHeight)
{
    if (line.height <= pageHeight)
        return {};
    LineBands content(pageHeight);
    content.addLine(text, line, -line.y);
    return breaksBetween(std::move(content.bands));
}

std::vector<int> breaksInsideFloat(ldomNode* floatBox, int pageHeight)
{
    const ldomRenderBoxAccess box(floatBox);
    if (box.getHeight() <= pageHeight)
        return {};
    LineBands content(pageHeight);
    content.addBox(floatBox, -box.getY());
    return breaksBetween(std::move(content.bands));
}

bool showsFootnotesOnPages(const ldomNode* element)
{
    return element->document()->docFlag(DOC_FLAG_ENABLE_FOOTNOTES);
}

String32 footnoteIdOf(const ldomNode* element, const StyleRecord& style)
{
    if (!style.hasHint(kHintFootnoteInPage) || !showsFootnotesOnPages(element))
        return {};
    return element->attributeValueInSubtree(NamespaceId::any, AttributeId::id);
}

void addFootnoteLinks(PageSplitContext& context, const FormattedText& text, const FormattedLine& line)
{
    const std::span<const InnerCitation> citations = text.formatter()->innerCitations;
    const auto addInner = [&](int InnerCitation::*place, int index) {
        for (const InnerCitation& citation : citations) {
            if (citation.*place == index)
                context.addLink(citation.id);
        }
    };

    if (!citations.empty())
        addInner(&InnerCitation::line, int(&line - text.lines().data()));
    for (const FormattedWord& word : text.words(line)) {
        if (word.flags & WORD_INLINE_BOX)
            addInner(&InnerCitation::source, word.source);
        if (!(word.flags & WORD_LINK_START))
            continue;
        const ldomNode* link = enclosingLink(text.sourceOf(word).node);
        if (!link)
            continue;
        const String32 target = link->attributeValue(AttributeId::href);
        if (target.view().starts_with(U'#'))
            context.addLink(target.substr(1));
    }
}

FootnoteScope::FootnoteScope(PageSplitContext& context, const String32& id)
    : _context(id.isEmpty() ? nullptr : &context)
{
    if (_context)
        _context->enterFootNote(id);
}

FootnoteScope::~FootnoteScope()
{
    if (_context)
        _context->leaveFootNote();
}
