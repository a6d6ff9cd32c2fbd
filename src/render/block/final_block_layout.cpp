#include "render/block/final_block_layout.h"

#include <algorithm>
#include <climits>
#include <vector>

#include "core/text/char_classes.h"
#include "dom/tree/node.h"
#include "dom/tree/render_box.h"
#include "render/block/block_element.h"
#include "render/block/block_flow.h"
#include "render/block/float_intrusion.h"
#include "render/block/formatted_line_rules.h"
#include "render/text/first_line_indent.h"
#include "render/text/formatted_text.h"
#include "style/block_rendering_flags.h"
#include "style/style_metrics.h"

namespace {

class FinalBlockLayout {
public:
    FinalBlockLayout(BlockFlowState& flow, const BlockElement& element)
        : _flow(flow), _element(element), _insets(element.insets), _x(element.margins.left), _width(element.width)
    {
    }

    void run();

private:
    void makeRoomForMarker();
    void widenForNegativeIndent();
    int fitInsets();
    int sideSpace(int inset, int border, int outside) const;
    void storeInnerBox(int innerWidth);
    int extraHeight(int height) const;
    bool isBlankLine(const FormattedText& text, const FormattedLine& line) const;
    void reportLines(FormattedText& text);
    void reportLinksOfFloats(std::vector<const FormattedFloat*>& citing, int lineEnd);

    BlockFlowState& _flow;
    const BlockElement& _element;
    BoxEdges _insets;
    int _x; // of the box in its level
    int _width;
};

void FinalBlockLayout::run()
{
    makeRoomForMarker();
    widenForNegativeIndent();
    if (!_flow.floats().empty())
        _flow.applyPendingMargin(); // the text must know where it stands beside them
    const int innerWidth = fitInsets();
    storeInnerBox(innerWidth);

    const int contentX = _x + _insets.left;
    FloatIntrusion floats(_flow, contentX, _element.containerWidth - contentX - innerWidth, _insets.top);
    LVRef<FormattedText> text;
    ldomRenderBoxAccess box(_element.node);
    const int textHeight = _element.node->formatFinalBlock(text, box, innerWidth, &floats);
    _flow.pageContext().updateRenderProgress(1);

    const int extra = extraHeight(_insets.vertical() + textHeight);
    const int height = _insets.vertical() + textHeight + extra;
    const int overflowTop = std::max(-(_insets.top + floats.overflowTop()), 0);
    const int overflowBottom = std::max(_insets.top + floats.overflowBottom() - height, 0);
    box.reload();
    box.setHeight(height);
    box.setOverflowTop(overflowTop);
    box.setOverflowBottom(overflowBottom);
    box.flush(); // placing the margin moves this box

    _flow.reach(_flow.y() - overflowTop);
    if (overflowTop > 0)
        _flow.raiseNextLineTo(_flow.nextLineY() - overflowTop);
    _element.appendTopInset(_flow);
    reportLines(*text);
    if (extra > 0)
        _flow.addVerticalSpace(extra, {.endsWithPage = textHeight > 0});
    if (_insets.bottom > 0)
        _flow.appendPadding(_insets.bottom, LINE_KEEP_WITH_PREVIOUS);
    _flow.reach(_flow.y() + overflowBottom);
}

// An outside marker is drawn beside the box.
void FinalBlockLayout::makeRoomForMarker()
{
    const int room = _element.markerRoom();
    _width -= room;
    if (!_element.isRtl())
        _x += room;
}

// The first line reaches out towards its start. The formatter indents all the others, in an area that much wider.
void FinalBlockLayout::widenForNegativeIndent()
{
    const StyleLength indent = firstLineIndentOf(_element.node);
    if (indent.value >= 0)
        return;

    int& inset = _element.isRtl() ? _insets.right : _insets.left;
    inset += clampToBoxRange(lengthToPixels(_element.node, indent, _element.containerWidth));
    const int left = _flow.frame().left + _x;
    if (!_element.hasFlag(BRF_WIDER_THAN_CONTAINER))
        inset = std::max(inset, 0);
    else if (!_element.hasFlag(BRF_BEYOND_PASS_EDGES))
        inset = std::max(inset, _element.isRtl() ? left + _width - _flow.width() : -left);
}

// Drops the insets that leave nothing for the text, and returns its width.
int FinalBlockLayout::fitInsets()
{
    if (_width <= _insets.horizontal())
        _insets.left = _insets.right = 0;
    const int innerWidth = _width - _insets.horizontal();
    return clampToBoxRange(innerWidth > 0 ? innerWidth : _flow.width());
}

// How far glyphs may hang out: never over a border, or off a background.
int FinalBlockLayout::sideSpace(int inset, int border, int outside) const
{
    return border > 0 || _element.hasBackground() ? inset - border : outside;
}

void FinalBlockLayout::storeInnerBox(int innerWidth)
{
    const FlowLevelRecord& frame = _flow.frame();
    const BoxEdges& margins = _element.margins;

    ldomRenderBoxAccess box(_element.node);
    box.setX(box.getX() + _x - margins.left);
    box.setWidth(_width);
    box.setInnerBoxX(_insets.left);
    box.setInnerBoxY(_insets.top);
    box.setInnerBoxWidth(innerWidth);
    box.setBoxFlag(kBoxInnerSet);
    box.setLanguageNode(_element.languageNode);
    box.setSideSpaceLeft(sideSpace(_insets.left, _element.borders.left, frame.left - frame.leftLimit + margins.left));
    box.setSideSpaceRight(
        sideSpace(_insets.right, _element.borders.right, frame.rightLimit - frame.right + margins.right));
}

int FinalBlockLayout::extraHeight(int height) const
{
    return std::min(std::max(_element.heightWish.value_or(height) - height, 0), _flow.marginCap());
}

// A line without words belongs to a block or a float within the text. Behind blank ones a picture may show.
bool FinalBlockLayout::isBlankLine(const FormattedText& text, const FormattedLine& line) const
{
    if (line.wordCount == 0 || !text.floats().empty())
        return false;
    for (const FormattedWord& word : text.words(line)) {
        if (word.isObject() || !std::ranges::all_of(text.textOf(word), isBlankChar))
            return false;
    }
    for (const ldomNode* node = _element.node; node; node = node->parentNode()) {
        if (!node->style()->backgroundImage.isEmpty())
            return false;
    }
    return true;
}

void FinalBlockLayout::reportLines(FormattedText& text)
{
    const FootnoteScope footnote(_flow.pageContext(), _element.footnoteId);
    const bool citesFootnotes = !_element.isFootnoteBody() && showsFootnotesOnPages(_element.node);
    const std::span<const FormattedLine> lines = text.lines();
    std::vector<const FormattedFloat*> citingFloats;
    for (const FormattedFloat& embedded : text.floats()) {
        if (citesFootnotes && !embedded.footnoteIds.isEmpty())
            citingFloats.push_back(&embedded);
    }

    for (size_t i = 0; i < lines.size(); ++i) {
        int flags = formattedLineFlags(*_element.style, text, i);
        if (_element.avoidsBreakInside())
            flags |= (i > 0 ? LINE_KEEP_WITH_PREVIOUS : 0) | (i + 1 < lines.size() ? LINE_KEEP_WITH_NEXT : 0);
        if (isBlankLine(text, lines[i]))
            flags |= LINE_BLANK;
        reportFormattedLine(text, lines[i], flags, _flow.pageContext().pageHeight(),
                            [&](int top, int bottom, int partFlags) {
                                _flow.appendLine(bottom - top, partFlags, lines[i].baseline - top);
                            });

        if (citesFootnotes) {
            addFootnoteLinks(_flow.pageContext(), text, lines[i]);
            reportLinksOfFloats(citingFloats, i + 1 < lines.size() ? lines[i].y + lines[i].height : INT_MAX);
        }
    }
}

// The footnotes of a float belong to the line beside which it ends, or else to the last.
void FinalBlockLayout::reportLinksOfFloats(std::vector<const FormattedFloat*>& citing, int lineEnd)
{
    std::erase_if(citing, [&](const FormattedFloat* embedded) {
        const bool endsHere = embedded->y + embedded->height <= lineEnd;
        if (endsHere)
            _flow.pageContext().addLinks(embedded->footnoteIds);
        return endsHere;
    });
}

} // namespace

void layoutFinalBlockElement(BlockFlowState& flow, const BlockElement& element)
{
    FinalBlockLayout(flow, element).run();
}
