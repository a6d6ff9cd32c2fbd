#include "render/block/legacy_layout.h"

#include <algorithm>

#include "dom/tree/node.h"
#include "dom/tree/render_box.h"
#include "graphics/fonts/font.h"
#include "render/block/box_edges.h"
#include "render/block/formatted_line_rules.h"
#include "render/block/layout_errors.h"
#include "render/block/list_item_layout.h"
#include "render/page_break_rules.h"
#include "render/table/table_layout.h"
#include "render/text/formatted_text.h"
#include "render/text/list_item_marker.h"
#include "style/render_method.h"
#include "style/style_metrics.h"
#include "style/style_record.h"

namespace {

BoxEdges withoutNegatives(const BoxEdges& edges)
{
    return {std::max(edges.left, 0), std::max(edges.right, 0), std::max(edges.top, 0), std::max(edges.bottom, 0)};
}

// Lines are reported in document coordinates, which come from the boxes that are written on the way down.
class LegacyBlock {
public:
    LegacyBlock(PageSplitContext& context, ldomNode* element, int containerWidth, int rightOverflow);

    int layout(int x, int y);

private:
    void placeBox(int x, int y);
    int layoutContainer();
    int layoutChildren(int markerRoom);
    int layoutParagraph();
    void reportTextLines(const FormattedText& text);
    int layoutTable();

    bool hasMarkerOutside() const;
    int styledHeight() const;
    int breakAfterFlags() const;
    void reportTopLines(int breakBefore);
    void reportBottomLines(int height);

    PageSplitContext& _context;
    ldomNode* const _element;
    const StyleRef _style; // asking for a page-break rule gives the element a new one
    const BoxEdges _margins;
    const BoxEdges _borders;
    const BoxEdges _insets;
    const String32 _footnoteId;
    const int _rightOverflow;
    int _width;
    int _top = 0; // of the box, in the document
};

LegacyBlock::LegacyBlock(PageSplitContext& context, ldomNode* element, int containerWidth, int rightOverflow)
    : _context(context), _element(element), _style(element->computedStyle()),
      _margins(withoutNegatives(marginsOf(element, *_style, containerWidth))), _borders(bordersOf(element, *_style)),
      _insets(insetsOf(element, *_style, containerWidth)), _footnoteId(footnoteIdOf(element, *_style)),
      _rightOverflow(rightOverflow), _width(containerWidth)
{
}

int LegacyBlock::layout(int x, int y)
{
    placeBox(x, y);
    const RenderMethod method = _element->renderMethod();
    if (_width < 1 && method >= RenderMethod::table) {
        turnIntoPlaceholder(_element);
        return kPlaceholderHeight;
    }
    if (method == RenderMethod::killed) {
        givePlaceholderSize(_element);
        return kPlaceholderHeight;
    }

    const FootnoteScope footnote(_context, _footnoteId);
    int height = 0;
    if (method == RenderMethod::block)
        height = layoutContainer();
    else if (method == RenderMethod::final)
        height = layoutParagraph();
    else if (method == RenderMethod::table)
        height = layoutTable();
    else
        failOnRenderMethod(_element);
    ldomRenderBoxAccess(_element).setHeight(height);
    return height + _margins.vertical();
}

void LegacyBlock::placeBox(int x, int y)
{
    if (_element->nameId() == ElementId::hr && _style->display < Display::Table) {
        const int ruleWidth = lengthToPixels(_element, _style->width, _width);
        if (ruleWidth > 0 && ruleWidth < _width) {
            x += (_width - ruleWidth) / 2;
            _width = ruleWidth;
        }
    }
    _width = clampToBoxRange(_width - _margins.horizontal());

    ldomRenderBoxAccess box(_element);
    box.setX(x + _margins.left);
    box.setY(y + _margins.top);
    box.setWidth(_width);
    box.setHeight(0);
    box.flush();

    Rect rect;
    _element->computeAbsoluteRect(rect);
    _top = rect.top;
}

// -- blocks of blocks -------------------------------------------------------------------------------------------------

int LegacyBlock::layoutContainer()
{
    const int breakBefore = legacyBreakBeforeRule(_element, _width);
    reportTopLines(breakBefore);
    if (_margins.top == 0 && _insets.top == 0 && breakBefore != LINE_BREAK_AUTO)
        _context.addLine(_top, _top, breakBefore);

    const bool isListItem = _style->display == Display::ListItem;
    if (isListItem && !hasMarkerOutside())
        handMarkerToFirstParagraph(_element);
    int contentHeight = layoutChildren(hasMarkerOutside() ? listItemMarkerWidth(_element) : 0);
    if (isListItem)
        contentHeight = std::max(contentHeight, listItemMarkerHeight(_element, _width, LineDirection::Unset));

    const int height = std::max(_insets.top + contentHeight, styledHeight()) + _insets.bottom;
    reportBottomLines(height);
    if (_margins.bottom == 0 && _insets.bottom == 0 && breakAfterFlags())
        _context.addLine(_top + height, _top + height, breakAfterFlags());
    return height;
}

int LegacyBlock::layoutChildren(int markerRoom)
{
    const int x = _insets.left + markerRoom;
    int height = 0;
    for (int i = 0; ldomNode* child = _element->childAt(i); ++i) {
        if (isElementAmongBlocks(child))
            height +=
                layoutBlockLegacy(_context, child, x, _insets.top + height, _width - x - _insets.right, _rightOverflow);
    }
    return height;
}

// -- paragraphs -------------------------------------------------------------------------------------------------------

int LegacyBlock::layoutParagraph()
{
    const int markerRoom = hasMarkerOutside() ? listItemMarkerWidth(_element) : 0;
    _width -= markerRoom;
    ldomRenderBoxAccess box(_element);
    box.setX(box.getX() + markerRoom);
    box.setWidth(_width);
    box.setLanguageNode(0);
    box.setSideSpaceRight(_rightOverflow);
    box.flush();

    LVRef<FormattedText> text;
    const int height = _element->formatFinalBlock(text, box, _width - _insets.horizontal()) + _insets.vertical();
    _context.updateRenderProgress(1);

    if (_context.attachLinks())
        reportTopLines(_margins.top > 0 || _insets.top > 0 ? legacyBreakBeforeRule(_element, _width) : LINE_BREAK_AUTO);
    reportTextLines(*text);
    if (_context.attachLinks() && !text->lines().empty())
        reportBottomLines(height);
    return height;
}

void LegacyBlock::reportTextLines(const FormattedText& text)
{
    const bool citesFootnotes = _footnoteId.isEmpty() && showsFootnotesOnPages(_element);
    const bool endsWithText = _margins.bottom == 0 && _insets.bottom <= 0;
    const int inside = pageBreakRuleOf(getPageBreakInside(_element));
    const size_t count = text.lines().size();

    for (size_t i = 0; i < count; ++i) {
        const FormattedLine& line = text.lines()[i];
        if (_context.attachLinks()) {
            const int before = i == 0 ? pageBreakRuleOf(getPageBreakBefore(_element)) : inside;
            const int after = i + 1 == count && endsWithText ? breakAfterFlags() : lineBreakFlags(0, inside);
            const int top = _top + _insets.top + line.y;
            _context.addLine(top, top + line.height, before | after | orphanAndWidowFlags(*_style, i, count));
        }
        if (citesFootnotes)
            addFootnoteLinks(_context, text, line);
    }
}

// -- tables -----------------------------------------------------------------------------------------------------------

int LegacyBlock::layoutTable()
{
    _context.addLine(_top - _margins.top, _top, legacyBreakBeforeRule(_element, _width));
    const int ownWidth = lengthToPixels(_element, _style->width, _width);
    const TableSize size = renderTable(
        _context, _element,
        {.top = _top, .width = ownWidth < 1 ? _width : std::min(ownWidth, _width), .shrinkToFit = ownWidth < 1});

    ldomRenderBoxAccess box(_element);
    const int free = size.width > 0 ? std::max(_width - size.width, 0) : 0;
    box.setWidth(_width - free);
    if (_style->margin[kSideLeft].is(LengthKeyword::automatic))
        box.setX(box.getX() + (_style->margin[kSideRight].is(LengthKeyword::automatic) ? free / 2 : free));

    const int height = std::max(size.height, styledHeight());
    _context.addLine(_top + height, _top + height + _margins.bottom, LINE_KEEP_WITH_PREVIOUS | breakAfterFlags());
    return height;
}

// -- all kinds --------------------------------------------------------------------------------------------------------

bool LegacyBlock::hasMarkerOutside() const
{
    return _style->display == Display::ListItem && _style->listStylePosition == ListStylePosition::Outside &&
           _style->textAlign != TextAlign::Right && _style->textAlign != TextAlign::Center;
}

int LegacyBlock::styledHeight() const
{
    return clampToBoxRange(lengthToPixels(_element, _style->height, _element->font()->fontSize()));
}

int LegacyBlock::breakAfterFlags() const
{
    return lineBreakFlags(LINE_BREAK_AUTO, pageBreakRuleOf(getPageBreakAfter(_element)));
}

void LegacyBlock::reportTopLines(int breakBefore)
{
    if (_margins.top > 0)
        _context.addLine(_top - _margins.top, _top, breakBefore);
    if (_insets.top > 0) {
        // A forced break above the margin must not be made again below it.
        const bool isMade = _margins.top > 0 && breakBefore == LINE_BREAK_ALWAYS;
        _context.addLine(_top, _top + _insets.top,
                         (isMade ? LINE_BREAK_AUTO : breakBefore) | (_borders.top > 0 ? LINE_KEEP_WITH_NEXT : 0));
    }
}

void LegacyBlock::reportBottomLines(int height)
{
    const int bottom = _top + height;
    if (_insets.bottom > 0) {
        _context.addLine(bottom - _insets.bottom, bottom,
                         (_borders.bottom > 0 ? LINE_KEEP_WITH_PREVIOUS : 0) |
                             (_margins.bottom > 0 ? 0 : breakAfterFlags()));
    }
    if (_margins.bottom > 0)
        _context.addLine(bottom, bottom + _margins.bottom, breakAfterFlags());
}

} // namespace

int layoutBlockLegacy(PageSplitContext& context, ldomNode* element, int x, int y, int width, int usableRightOverflow)
{
    if (element && element->isText())
        failOnTextNode();
    if (!element || element->renderMethod() == RenderMethod::invisible)
        return 0;
    return LegacyBlock(context, element, width, usableRightOverflow).layout(x, y);
}
