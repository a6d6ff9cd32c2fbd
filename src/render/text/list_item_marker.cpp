/*
 * Gives a list item the text of its marker and the room it takes, and on request adds it to a
 * formatter as a text source. Text and own width come from ldomNode::buildListMarkerText; the
 * width is then raised to that of the list's widest marker. The first request for a list measures
 * its items in one pass and stores the result in the document under the list's node index, where
 * later requests find it.
 */
#include "render/text/list_item_marker.h"

#include <algorithm>

#include "dom/document.h"
#include "render/text/final_block_content.h"
#include "render/text/formatted_text.h"
#include "render/text/list_marker.h"
#include "style/language/text_language.h"
#include "style/style_metrics.h"
#include "style/style_record.h"

namespace {

ListMarkerWidths measureMarkersOf(const ldomNode* list)
{
    ListMarkerWidths widths;
    String32 text;
    for (ldomNode* item = list->firstChildThroughBoxes(true); item; item = item->nextSiblingThroughBoxes(true)) {
        // The counter carries one item's number to the next, which then adds a step instead of
        // counting back through its siblings.
        if (int width = 0; item->buildListMarkerText(widths.counter, text, width))
            widths.widestWidth = std::max(widths.widestWidth, width);
    }
    return widths;
}

} // namespace

int widestListMarker(ldomNode* item)
{
    const ldomNode* list = item->parentThroughBoxes();
    if (!list)
        return 0;
    ldomDocument& document = *item->document();
    LVRef<ListMarkerWidths> widths = document.findListMarkerWidths(list->nodeIndex());
    if (!widths) {
        widths = LVRef(new ListMarkerWidths(measureMarkersOf(list)));
        document.storeListMarkerWidths(list->nodeIndex(), widths);
    }
    return widths->widestWidth;
}

int listItemMarkerWidth(ldomNode* item)
{
    String32 text;
    int width = 0;
    buildListItemMarker(text, item, width);
    return text.isEmpty() ? widestListMarker(item) : width; // without one it stands in line with those that have one
}

String32 buildListItemMarker(String32& text, ldomNode* item, int& width, FormattedText* formatter, int lineHeight,
                             uint32_t flags)
{
    if (int counter = 0; !item->buildListMarkerText(counter, text, width)) {
        text.clear();
        width = 0;
        return text;
    }
    // Added after measuring, so the width leaves it out; widenFirstTabToIndent later stretches it
    // to the hanging indent.
    text += U'\t';
    width = std::max(width, widestListMarker(item));
    if (!formatter)
        return text;

    const StyleRecord& style = *item->style();
    // Any negative height means the item's own, and only then can the style's hint confine the
    // marker to the strut.
    if (lineHeight < 0) {
        lineHeight = lineHeightOf(item);
        if (style.hasHint(kHintStrutConfined))
            flags |= LSRC_STRUT_CONFINED;
    }
    textFormatterAddText(formatter->formatter(), text.view(),
                         {.node = item,
                          .language = TextLanguageManager::getConfigForNode(item),
                          .lineHeight = lineHeight,
                          .colour = textColorOf(style),
                          .background = backgroundColorOf(style),
                          .flags = flags,
                          .font = item->font()});
    return text;
}

bool isListMarkerOutside(const StyleRecord& style, bool rightToLeft)
{
    // In left-to-right text Right is the far side, and Left keeps the marker outside; in
    // right-to-left text the two swap.
    const TextAlign farSide = rightToLeft ? TextAlign::Left : TextAlign::Right;
    const bool isAlignedAway =
        style.textAlign == farSide || style.textAlign == TextAlign::Center || style.textAlign == TextAlign::End;
    return style.listStylePosition != ListStylePosition::Inside && !isAlignedAway;
}
