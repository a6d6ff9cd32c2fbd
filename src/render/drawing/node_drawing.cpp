#include "render/drawing/node_drawing.h"

#include <memory>
#include <optional>
#include <vector>

#include "dom/document.h"
#include "dom/page/highlight.h"
#include "dom/tree/node.h"
#include "dom/tree/render_box.h"
#include "graphics/ink_measurement_draw_buf.h"
#include "render/block/box_edges.h"
#include "render/block/float_intrusion.h"
#include "render/block/list_item_layout.h"
#include "render/block/stacked_children.h"
#include "render/drawing/node_background.h"
#include "render/drawing/node_border.h"
#include "render/text/formatted_text.h"
#include "render/text/list_item_marker.h"
#include "style/block_rendering_flags.h"
#include "style/render_method.h"
#include "style/style_metrics.h"
#include "style/style_record.h"

namespace {

struct Layers {
    bool content;
    bool background;
    bool ownBorder = true;
};

constexpr Layers kAllLayers = {.content = true, .background = true};
constexpr Layers kContentOnly = {.content = true, .background = false};
constexpr Layers kBackgroundOnly = {.content = false, .background = true};

ldomRenderBox renderBoxOf(const ldomNode* node)
{
    ldomRenderBox box;
    node->readRenderBox(box);
    return box;
}

// Their cells show their background colour and their borders for them.
bool isRowOrRowGroup(RenderMethod method)
{
    return method == RenderMethod::tableRow || isRowGroup(method);
}

// An element on its way to the buffer.
struct Element {
    ldomNode* node;
    const ldomRenderBox& box;
    StyleRef style; // formatting its text may give the node another
    Rect rect;      // in the buffer
    bool hidden;

    bool isRightToLeft() const { return box.direction() == LineDirection::Rtl; }
    bool showsOutsideMarker() const
    {
        return style->display == Display::ListItem && !hidden && isListMarkerOutside(*style, isRightToLeft());
    }
    BoxEdges insets(int percentBase) const { return insetsOf(node, *style, percentBase); }
};

// Where a final block's text stands within its box.
struct TextArea {
    int x;
    int y;
    int width;
};

TextArea textAreaOf(const Element& block)
{
    const ldomRenderBox& box = block.box;
    if (box.flags & kBoxInnerSet)
        return {box.innerX, box.innerY, box.innerWidth};
    const BoxEdges insets = block.insets(box.width);
    return {insets.left, insets.top, box.width - insets.horizontal()};
}

Rect textRectInDocument(const Element& block)
{
    Rect rect;
    block.node->computeAbsoluteRect(rect, true);
    if (block.box.flags & kBoxInnerSet)
        return rect;
    const TextArea area = textAreaOf(block);
    return {rect.left + area.x, rect.top + area.y, rect.left + area.x + area.width,
            rect.bottom - block.insets(block.box.width).bottom};
}

// The spans that reach into the block's text or the given rows above and below it, counted from the text's corner.
ldomHighlightSpanList spansWithin(const Element& block, const ldomHighlightSpanList* spans, int above, int below)
{
    if (!spans || spans->isEmpty())
        return {};
    const Rect text = textRectInDocument(block);
    const Rect rows = {text.left, text.top - above, text.right, text.bottom + below};
    return ldomHighlightSpanList(*spans, text, &rows);
}

LVRef<FormattedText> formatTextOf(ldomNode* block, int width)
{
    LVRef<FormattedText> text;
    ldomRenderBoxAccess box(block);
    block->formatFinalBlock(text, box, width);
    box.flush();
    return text;
}

// Of the first line, from the text's top.
int baselineOf(const FormattedText& text)
{
    return text.lines().empty() ? 0 : text.lines()[0].y + text.lines()[0].baseline;
}

// A marker makes way for the floats at the top of its item.
int markerShiftBeside(ldomNode* block, int width, bool rightToLeft)
{
    FloatIntrusion floats;
    floats.loadFromNode(block, width);
    return floats.topFloatsReach(width, rightToLeft);
}

// From the item's top: the margin of its first paragraph may lie between them.
int firstParagraphTop(const Element& item)
{
    int top = 0;
    for (ldomNode* block = firstParagraphOf(item.node); block && block != item.node; block = block->parentNode())
        top += renderBoxOf(block).y;
    return top;
}

// Where a paragraph's first line stands on, from the top of its box.
std::optional<int> firstBaselineIn(ldomNode* paragraph)
{
    const ldomRenderBox box = renderBoxOf(paragraph);
    const TextArea area = textAreaOf({paragraph, box, paragraph->computedStyle(), {}, false});
    const LVRef<FormattedText> text = formatTextOf(paragraph, area.width);
    return text && !text->lines().empty() ? std::optional(area.y + baselineOf(*text)) : std::nullopt;
}

int markerShiftOfContainer(const Element& item)
{
    if (!item.node->document()->hasBlockRenderingFlag(BRF_ENHANCED_LAYOUT))
        return 0;
    ldomNode* first = firstParagraphOf(item.node);
    if (!first)
        return 0;
    const ldomRenderBox box = renderBoxOf(first);
    return box.flags & kBoxInnerSet ? markerShiftBeside(first, box.innerWidth, item.isRightToLeft()) : 0;
}

// The index behind the last of the children that the overflow of child `first` reaches, or the overflow of one of
// those.
int endOfOverflowGroup(const ldomNode* parent, int first, const ldomRenderBox& firstBox)
{
    int reach = firstBox.y + firstBox.height + firstBox.overflowBottom;
    int index = first + 1;
    while (const ldomNode* child = parent->childAt(index)) {
        ++index;
        if (child->isActiveFloatBox())
            continue;
        const ldomRenderBox box = renderBoxOf(child);
        if (box.y + box.height >= reach && box.overflowBottom == 0)
            break;
        reach = std::max(reach, box.y + box.height + box.overflowBottom);
    }
    return index;
}

// Paints into one band of a buffer. An `origin` is the point of the buffer that a render box counts from.
struct NodePainter {
    LVDrawBuf& buffer;
    int bandTop;
    int bandBottom;
    int pageHeight;
    const ldomHighlightSpanList* marks = nullptr;
    const ldomHighlightSpanList* bookmarks = nullptr;
    bool isExcerpt = false;

    void paint(ldomNode* node, Point origin, Layers layers) const { paint(node, renderBoxOf(node), origin, layers); }
    void paintFloat(ldomNode* floatBox, Point origin, Layers layers) const;

private:
    void paint(ldomNode* node, const ldomRenderBox& box, Point origin, Layers layers) const;
    bool isVisited(const ldomNode* node, const ldomRenderBox& box, const Rect& rect) const;
    void paintBackgroundImage(const Element& element) const;
    void paintByMethod(const Element& element, RenderMethod method, Layers layers) const;
    void paintPlaceholder(const Rect& rect) const;
    void paintFinalBlock(const Element& block, Layers layers) const;
    void paintContainer(const Element& container, Layers layers) const;
    void paintChildren(ldomNode* parent, Point origin, Layers layers) const;
    void paintInFlow(ldomNode* parent, int first, int end, Point origin, Layers layers) const;
    void paintLineAtPageEnd(const ldomNode* tablePart, Point origin) const;
    void paintMarker(const Element& item, Point corner, bool endsAtCorner, std::optional<int> baseline) const;
};

void NodePainter::paint(ldomNode* node, const ldomRenderBox& box, Point origin, Layers layers) const
{
    const Point corner = {origin.x + box.x, origin.y + box.y};
    const Rect rect = {corner.x, corner.y, corner.x + box.width, corner.y + box.height};
    if (!node->isElement() || !isVisited(node, box, rect) || !node->style())
        return;

    const bool hidden = node->style()->visibility >= Visibility::Hidden && !buffer.drawsInvisibleContent();
    const Element element = {node, box, node->computedStyle(), rect, hidden};
    const RenderMethod method = node->renderMethod();

    const Color32 outerBackground = buffer.backgroundColor();
    if (element.style->backgroundColor.isColor() && !isRowOrRowGroup(method) && !hidden) {
        buffer.setBackground(Color32(element.style->backgroundColor.value));
        if (layers.background)
            buffer.fillRectangle(rect, Color32(element.style->backgroundColor.value));
    }
    if (layers.background && !hidden && !element.style->backgroundImage.isEmpty())
        paintBackgroundImage(element);
    paintByMethod(element, method, layers);
    buffer.setBackground(outerBackground);
}

bool NodePainter::isVisited(const ldomNode* node, const ldomRenderBox& box, const Rect& rect) const
{
    if (rect.bottom + box.overflowBottom > bandTop && rect.top - box.overflowTop < bandBottom)
        return true;
    // The legacy layout doesn't note how far cells reach out of their row.
    return !node->document()->hasBlockRenderingFlag(BRF_ENHANCED_LAYOUT) && isRowOrRowGroup(node->renderMethod());
}

// That of a body also lies under the margins, and under the whole of a page that the body begins.
void NodePainter::paintBackgroundImage(const Element& element) const
{
    const DrawBufStateSaver saved(buffer);
    Rect area = element.rect;
    if (element.node->nameId() == ElementId::body) {
        const Rect clip = buffer.clipRect();
        const bool coversPage = area.top <= bandTop && clip.bottom != buffer.bufferHeight();
        area = coversPage ? buffer.fullRect() : Rect{0, area.top, buffer.bufferWidth(), area.bottom};
        if (coversPage && !isExcerpt)
            buffer.setClipRectangle({clip.left, 0, clip.right, buffer.bufferHeight()});
    }
    drawNodeBackgroundImage(element.node, *element.style, buffer, area);
}

void NodePainter::paintByMethod(const Element& element, RenderMethod method, Layers layers) const
{
    switch (method) {
    case RenderMethod::killed:
        if (layers.content && !element.hidden)
            paintPlaceholder(element.rect);
        break;
    case RenderMethod::final:
        if (layers.content)
            paintFinalBlock(element, layers);
        break;
    case RenderMethod::inlined:
        if (element.node->isInlineBoxWrapper())
            paintContainer(element, layers);
        break;
    case RenderMethod::block:
    case RenderMethod::table:
        paintContainer(element, layers);
        break;
    case RenderMethod::tableRowGroup:
    case RenderMethod::tableHeaderGroup:
    case RenderMethod::tableFooterGroup:
    case RenderMethod::tableRow:
        paintContainer(element, {layers.content, layers.background, false});
        break;
    case RenderMethod::invisible:
    case RenderMethod::tableColumnGroup:
    case RenderMethod::tableColumn:
        break;
    }
    // To a formula a space is as solid as a letter.
    if (element.node->nameId() == ElementId::mspace && layers.content && buffer.drawsInvisibleContent())
        buffer.fillRectangle(element.rect, 0);
}

// A red ring with a bar through it.
void NodePainter::paintPlaceholder(const Rect& rect) const
{
    constexpr Color32 kRed = 0xFF0000;
    const auto [left, top, right, bottom] = rect;
    const int width = rect.width();
    const int64_t height = rect.height();
    const int ring = width / 4;
    buffer.fillRectangle({left + ring, top, right - 1, top + ring}, kRed);
    buffer.fillRectangle({left, top + ring, left + ring, bottom - 1}, kRed);
    buffer.fillRectangle({right - ring, top, right, bottom - ring}, kRed);
    buffer.fillRectangle({left, bottom - ring, right - ring, bottom}, kRed);
    buffer.fillRectangle({left + width / 6, top + int(height * 3 / 8), left + width * 5 / 6, top + int(height * 5 / 8)},
                         kRed);
}

// The text of a hidden block is drawn too: its runs know themselves whether they are visible.
void NodePainter::paintFinalBlock(const Element& block, Layers layers) const
{
    if (layers.ownBorder && !block.hidden)
        drawNodeBorder(block.node, *block.style, buffer, block.rect);

    const TextArea area = textAreaOf(block);
    const Point corner = {block.rect.left + area.x, block.rect.top + area.y};
    const LVRef<FormattedText> text = formatTextOf(block.node, area.width);
    if (block.showsOutsideMarker()) {
        const bool rightToLeft = block.isRightToLeft();
        const int edge = rightToLeft ? block.rect.right : block.rect.left;
        const bool hasLines = text && !text->lines().empty();
        paintMarker(block, {edge + markerShiftBeside(block.node, area.width, rightToLeft), corner.y}, !rightToLeft,
                    hasLines ? std::optional(baselineOf(*text)) : std::nullopt);
    }
    if (!text)
        return;

    const ldomHighlightSpanList ownMarks = spansWithin(block, marks, block.box.overflowTop, block.box.overflowBottom);
    const ldomHighlightSpanList ownBookmarks = spansWithin(block, bookmarks, 0, 0);
    text->draw(buffer, corner.x, corner.y, ownMarks.isEmpty() ? nullptr : &ownMarks,
               ownBookmarks.isEmpty() ? nullptr : &ownBookmarks);
}

void NodePainter::paintContainer(const Element& container, Layers layers) const
{
    ldomNode* node = container.node;
    const Point origin = {container.rect.left, container.rect.top};
    if (!layers.content) {
        const ChildRange range = childrenReaching(*node, bandTop - origin.y, bandBottom - origin.y);
        return paintInFlow(node, range.first, range.end, origin, kBackgroundOnly);
    }

    if (layers.ownBorder && !container.hidden)
        drawNodeBorder(node, *container.style, buffer, container.rect);
    if (container.showsOutsideMarker()) {
        const bool rightToLeft = container.isRightToLeft();
        const int edge = rightToLeft ? container.rect.right : container.rect.left;
        const int inset = container.insets(node->parentNode() ? renderBoxOf(node->parentNode()).width : 0).top;
        const int top = origin.y + std::max(inset, firstParagraphTop(container));
        ldomNode* paragraph = firstParagraphOf(node);
        paintMarker(container, {edge + markerShiftOfContainer(container), top}, rightToLeft,
                    paragraph ? firstBaselineIn(paragraph) : std::nullopt);
    }
    paintChildren(node, origin, layers.background ? kAllLayers : kContentOnly);
    if (node->renderMethod() == RenderMethod::table && container.style->borderCollapse == BorderCollapse::Collapse)
        paintLineAtPageEnd(node, origin);
}

// Floats come last. Where a child overflows into those below it, all their backgrounds come first, lest they cover it.
void NodePainter::paintChildren(ldomNode* parent, Point origin, Layers layers) const
{
    std::vector<ldomNode*> floats;
    int paintedUpTo = 0;
    const ChildRange range = childrenReaching(*parent, bandTop - origin.y, bandBottom - origin.y);
    for (int index = range.first; index < range.end; ++index) {
        ldomNode* child = parent->childAt(index);
        if (child->isActiveFloatBox()) {
            floats.push_back(child);
        } else if (index >= paintedUpTo) {
            const ldomRenderBox box = renderBoxOf(child);
            if (box.overflowBottom == 0 || !layers.background) {
                paint(child, box, origin, layers);
                continue;
            }
            paintedUpTo = endOfOverflowGroup(parent, index, box);
            paintInFlow(parent, index, paintedUpTo, origin, kBackgroundOnly);
            paintInFlow(parent, index, paintedUpTo, origin, kContentOnly);
        }
    }
    for (ldomNode* floatBox : floats)
        paintFloat(floatBox, origin, kAllLayers);
}

// What a float has above its top, such as a label on the border of a box, goes with it to the next page when the margin
// has room for it.
void NodePainter::paintFloat(ldomNode* floatBox, Point origin, Layers layers) const
{
    const ldomRenderBox box = renderBoxOf(floatBox);
    const int top = origin.y + box.y;
    const Rect page = buffer.clipRect();
    const bool fitsIntoMargin = box.overflowTop > 0 && box.overflowTop <= page.top && buffer.skipsClippedGlyphs();
    if (!fitsIntoMargin || top < page.top)
        return paint(floatBox, box, origin, layers);
    if (top >= page.bottom)
        return;
    const DrawBufStateSaver pageClip(buffer);
    buffer.openClipToTop();
    NodePainter painter = *this;
    painter.bandTop -= box.overflowTop;
    painter.paint(floatBox, box, origin, layers);
}

void NodePainter::paintInFlow(ldomNode* parent, int first, int end, Point origin, Layers layers) const
{
    for (int index = first; index < end; ++index) {
        if (ldomNode* child = parent->childAt(index); !child->isActiveFloatBox())
            paint(child, origin, layers);
    }
}

// Of two rows with collapsed borders the lower one has the line between them. Where the page ends there, the upper one
// shows it too, over its last pixels.
void NodePainter::paintLineAtPageEnd(const ldomNode* tablePart, Point origin) const
{
    const int pageEnd = buffer.clipRect().bottom;
    const ChildRange range = childrenReaching(*tablePart, pageEnd - origin.y, pageEnd - origin.y + 1);
    for (int index = range.first; index < range.end; ++index) {
        ldomNode* child = tablePart->childAt(index);
        if (!child->isElement() || !child->style())
            continue;
        const ldomRenderBox box = renderBoxOf(child);
        const Point corner = {origin.x + box.x, origin.y + box.y};
        if (corner.y > pageEnd || corner.y + box.height <= pageEnd)
            continue;
        if (isRowOrRowGroup(child->renderMethod())) {
            paintLineAtPageEnd(child, corner);
        } else if (corner.y == pageEnd && child->style()->visibility < Visibility::Hidden) {
            const int top = pageEnd - getBorderWidth(child, kBorderTop);
            drawNodeBorder(child, *child->style(), buffer, {corner.x, top, corner.x + box.width, top + box.height});
        }
    }
}

// The marker starts at the corner, or ends there. It shares the baseline of the item's first line, which may be set in
// another size.
void NodePainter::paintMarker(const Element& item, Point corner, bool endsAtCorner, std::optional<int> baseline) const
{
    const std::unique_ptr<FormattedText> marker(item.node->document()->createFormattedText());
    String32 text;
    int width = 0;
    buildListItemMarker(text, item.node, width, marker.get(), kLineHeightOfStyle,
                        item.isRightToLeft() ? LSRC_ALIGN_RIGHT : 0);
    if (text.isEmpty())
        return;
    marker->format(width, pageHeight, item.box.direction());
    if (baseline)
        corner.y += *baseline - baselineOf(*marker);
    marker->draw(buffer, endsAtCorner ? corner.x - width : corner.x, corner.y);
}

} // namespace

void drawDocumentNode(ldomNode* node, LVDrawBuf& buffer, const NodeDrawing& drawing)
{
    const NodePainter painter = {.buffer = buffer,
                                 .bandTop = drawing.bandTop,
                                 .bandBottom = drawing.bandTop + drawing.bandHeight,
                                 .pageHeight = drawing.pageHeight,
                                 .marks = drawing.marks,
                                 .bookmarks = drawing.bookmarks,
                                 .isExcerpt = drawing.isExcerpt};
    const Layers layers = {drawing.drawContent, drawing.drawBackground, !drawing.skipOwnBorder};
    if (node->isActiveFloatBox())
        painter.paintFloat(node, drawing.origin, layers);
    else
        painter.paint(node, drawing.origin, layers);
}

bool measureNodeInk(ldomNode* node, Rect& insets, bool drawHiddenContent, bool ignoreFillsAndLines, bool skipOwnBorder,
                    Rect* boxInParent)
{
    const ldomRenderBox box = renderBoxOf(node);
    if (boxInParent)
        *boxInParent = {box.x, box.y, box.x + box.width, box.y + box.height};

    LVInkMeasurementDrawBuf buffer(drawHiddenContent, ignoreFillsAndLines);
    buffer.setSkipClippedGlyphs(true);
    drawDocumentNode(node, buffer,
                     {.bandHeight = box.height,
                      .origin = {-box.x, -box.y},
                      .pageHeight = node->document()->pageHeight(),
                      .drawBackground = false,
                      .skipOwnBorder = skipOwnBorder});

    Rect ink;
    if (!buffer.getInkArea(ink))
        return false;
    insets = {ink.left, ink.top, box.width - ink.right, box.height - ink.bottom};
    return true;
}
