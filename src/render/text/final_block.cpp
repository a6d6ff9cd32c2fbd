/*
 * Turns a final block into formatted text and gives its height, both during layout and afterwards.
 * formatFinalBlock first asks the document's cache; failing that, it creates a text with the
 * document's spacing settings, fills it from the block's nodes and breaks it into lines among the
 * floats. Texts made during layout are never stored, since their lines aren't aligned. The floats
 * reach later calls through the block's render box, where layout has saved them.
 */
#include "render/text/final_block.h"

#include <algorithm>

#include "dom/document.h"
#include "dom/tree/render_box.h"
#include "render/block/float_intrusion.h"
#include "render/text/final_block_content.h"
#include "render/text/formatted_text.h"
#include "render/text/formatted_text_cache.h"
#include "render/text/list_item_marker.h"
#include "stream/encoding/ascii_chars.h"
#include "style/language/text_language.h"
#include "style/render_method.h"
#include "style/style_metrics.h"
#include "style/style_record.h"

namespace {

void addContent(FormattedText& text, ldomNode* block, ldomRenderBoxAccess& box)
{
    // Layout has left the language node in the box, so the tree needn't be searched for it again.
    ldomNode* languageNode = block->document()->nodeByIndex(box.getLanguageNode());
    TextSource outer{.language = TextLanguageManager::getConfigForNode(languageNode),
                     .lineHeight = kLineHeightOfStyle,
                     .flags = getTextAlignFlags(true, block->style(), 0, box.getDirection())};
    layoutFinalBlock(block, text, box, outer);
}

// Layout brings the floats around the block; whoever formats it later finds them in its render box.
int formatAmongFloats(FormattedText& text, ldomNode* block, ldomRenderBoxAccess& box, int width, FloatIntrusion* floats)
{
    FloatIntrusion storedFloats;
    if (floats) {
        // Saving writes to the node's stored box, so the copy held here must be reloaded before
        // its side spaces are read below.
        floats->saveToNode(block);
        box.reload();
    } else {
        storedFloats.loadFromNode(block, width);
    }
    const ldomDocument& document = *block->document();
    return text.format(width, document.pageHeight(), box.getDirection(), box.getSideSpaceLeft(),
                       box.getSideSpaceRight(), document.floatingPunctuation(), floats ? floats : &storedFloats);
}

int verticalFrameOf(ldomNode* element)
{
    const StyleRecord* style = element->style();
    if (!style || !isBlockLevel(element->renderMethod()))
        return 0;
    // Percentages of vertical margins and paddings count from the parent's width too, as CSS has
    // it. Without a parent they come to 0.
    const ldomNode* parent = element->parentNode();
    const int base = parent ? ldomRenderBoxAccess(parent).getWidth() : 0;

    int sum = getBorderWidth(element, *style, kBorderTop) + getBorderWidth(element, *style, kBorderBottom);
    for (const BoxSide side : {kSideTop, kSideBottom})
        sum += lengthToPixels(element, style->margin[side], base) + lengthToPixels(element, style->padding[side], base);
    return sum;
}

} // namespace

// A negative count is treated like an empty text and gives true.
bool isAllWhitespace32(const Char32* chars, int count)
{
    return std::all_of(chars, chars + std::max(count, 0), isWhitespace);
}

// The caller owns the result; formatFinalBlock puts it into an LVRef at once.
FormattedText* ldomDocument::createFormattedText()
{
    auto* text = new FormattedText;
    text->setImageScaling(_imageScaling);
    text->setSpaceWidthScale(_textSpacing.spaceWidthScalePercent);
    text->setSpaceCondensing(_textSpacing.spaceCondensingPercent);
    text->setUnusedSpaceThreshold(_textSpacing.unusedSpaceThresholdPercent);
    text->setMaxAddedLetterSpacing(_textSpacing.maxAddedLetterSpacingPercent);
    text->setHighlightColors({_highlightOptions.selectionColor, _highlightOptions.commentColor,
                              _highlightOptions.correctionColor, uint32_t(_highlightOptions.bookmarkHighlightMode)});
    return text;
}

// Gives the height of the text; of a text from the cache, that of the block's box.
int ldomNode::formatFinalBlock(LVRef<FormattedText>& text, ldomRenderBoxAccess& box, int width, FloatIntrusion* floats)
{
    if (!isElement())
        return 0;
    ldomDocument& owner = *document();
    FormattedTextCache& cache = owner.formattedTextCache();
    const bool isFinal = renderMethod() == RenderMethod::final;
    box.reload();

    text = cache.find(this);
    if (text && text->formatter()->reusable)
        return isFinal ? box.getHeight() : 0;
    // A cached text that can't be reused makes room for the one built below.
    if (text)
        cache.remove(this);

    // Created before the test for a final block, so that a caller with another element still gets
    // a text, though an empty one.
    text = LVRef<FormattedText>(owner.createFormattedText());
    if (!isFinal)
        return 0;
    addContent(*text, this, box);

    // Layout only asks where lines end and how high they are, and may ask again at another width.
    const bool isForLayout = !owner.isRendered();
    text->formatter()->skipAlignment = isForLayout;
    const int height = formatAmongFloats(*text, this, box, width, floats);
    if (!isForLayout && text->formatter()->reusable)
        cache.store(this, text);
    return height;
}

int ldomNode::sumVerticalFrameSpace()
{
    // Added up in 64 bits and clamped once at the end, so a deep chain of large margins can't
    // overflow on the way.
    int64_t sum = 0;
    for (ldomNode* node = this; node && node->isInUse(); node = node->parentNode())
        sum += verticalFrameOf(node);
    return clampPixels(sum);
}
