#include "render/block/list_item_layout.h"

#include "dom/document.h"
#include "dom/tree/render_box.h"
#include "render/text/formatted_text.h"
#include "render/text/list_item_marker.h"
#include "style/boxes/wrapper_boxes.h"
#include "style/render_method.h"
#include "style/style_record.h"

namespace {

ldomNode* firstVisibleChild(const ldomNode* element)
{
    for (int i = 0; ldomNode* child = element->childAt(i); ++i) {
        if (child->renderMethod() != RenderMethod::invisible)
            return child;
    }
    return nullptr;
}

} // namespace

int listItemMarkerHeight(ldomNode* item, int itemWidth, LineDirection direction)
{
    FormattedText text;
    text.formatter()->skipAlignment = true;
    String32 marker;
    int markerWidth = 0;
    buildListItemMarker(marker, item, markerWidth, &text, kLineHeightOfStyle, LSRC_ALIGN_LEFT);
    if (marker.isEmpty())
        return 0;
    // However narrow the item is, its marker takes one line.
    text.format(std::max(itemWidth, markerWidth), item->document()->pageHeight(), direction);
    return text.lines().empty() ? 0 : text.lines().front().height;
}

ldomNode* firstParagraphOf(const ldomNode* item)
{
    ldomNode* element = firstVisibleChild(item);
    while (element && element->renderMethod() != RenderMethod::final)
        element = firstVisibleChild(element);
    return element;
}

ldomNode* itemBegunBy(const ldomNode* item, bool rightToLeft)
{
    ldomNode* parent = item->parentNode();
    for (; parent && firstVisibleChild(parent) == item; item = parent, parent = item->parentNode()) {
        if (displayOf(parent) == Display::ListItem && !isListMarkerOutside(*parent->style(), rightToLeft))
            return parent;
    }
    return nullptr;
}

void handMarkerToFirstParagraph(ldomNode* item)
{
    if (item->style()->listStyleType == ListStyleType::None)
        return;
    if (ldomNode* element = firstParagraphOf(item))
        ldomRenderBoxAccess(element).setListItemNode(item->nodeIndex());
}
