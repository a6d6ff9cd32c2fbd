// Where a position stands on the laid-out document: a caret, or the rectangle of its character.
#include <algorithm>
#include <optional>
#include <vector>

#include "dom/document.h"
#include "dom/dom_versions.h"
#include "dom/page/block_text.h"
#include "dom/page/shown_place.h"
#include "dom/place/position.h"
#include "style/render_method.h"
#include "style/style_record.h"

namespace {

// A place in the sources of a formatted text.
struct SourcePlace {
    const TextSource* source = nullptr;
    int offset = 0;
};

// False when the node isn't shown; the block is null for a node that lies in none.
bool findFinalBlock(ldomNode* node, ldomNode*& block)
{
    const bool hasOldListItems = node->document()->requestedDomVersion() < kDomVersionInlineByDefault;
    block = nullptr;
    for (ldomNode* element = node->isText() ? node->parentNode() : node; element; element = element->parentNode()) {
        if (element->renderMethod() == RenderMethod::invisible)
            return false;
        if (element->renderMethod() != RenderMethod::final || !element->style())
            continue;
        if (!block || (hasOldListItems && element->style()->display == Display::ListItemFinal))
            block = element;
    }
    if (block)
        block = ldomXPointerBase(block, 0).enclosingFinalNode(); // the caption of a table, when it holds the block
    return true;
}

bool liesBehind(const TextSource& source, const ldomXPointerEx& position)
{
    return source.node && ldomXPointerEx(source.node, source.sourceOffset).comparePosition(position) > 0;
}

// Leaves out sources that are known to lie before the position. Texts and objects stand in the order of the tree.
std::span<const TextSource> sourcesFrom(std::span<const TextSource> sources, const ldomXPointerEx& position)
{
    std::vector<size_t> ordered;
    for (size_t i = 0; i < sources.size(); ++i) {
        const TextSource& source = sources[i];
        if (source.node && !source.isFloat() && (source.isObject() || source.node->isText()))
            ordered.push_back(i);
    }
    const auto behind =
        std::ranges::partition_point(ordered, [&](size_t i) { return !liesBehind(sources[i], position); });
    return behind == ordered.begin() ? sources : sources.subspan(behind[-1]);
}

// In the source of the position's node; for a node that made none, at the start of the next source or of the last.
SourcePlace findSource(const FormattedText& text, const ldomXPointerBase& position)
{
    const std::span<const TextSource> sources = text.sources();
    const auto own = std::ranges::find_if(
        sources, [&](const TextSource& source) { return source.node == position.node() && !source.isFloat(); });
    if (own != sources.end())
        return {&*own, position.offset() - own->sourceOffset};

    const ldomXPointerEx wanted(position);
    SourcePlace last;
    for (const TextSource& source : sourcesFrom(sources, wanted)) {
        if (source.isFloat())
            continue;
        last = {&source, 0};
        if (liesBehind(source, wanted))
            break;
    }
    return last;
}

Rect caretAt(const FormattedLine& line, int x)
{
    return {line.x + x, line.y, line.x + x + 1, line.y + line.height};
}

// Nothing when the place lies behind the word.
std::optional<Rect> rectInWord(const BlockText& block, const FormattedLine& line, const FormattedWord& word,
                               SourcePlace place, bool extended, bool adjusted)
{
    if (word.source < place.source->index)
        return std::nullopt;

    const int index = place.offset - word.start;
    if (word.isObject() || word.source > place.source->index || index < 0) {
        Rect rect = caretAt(line, word.x);
        if (extended && word.isObject())
            rect.right = rect.left + std::max(word.width, 1);
        return rect;
    }
    if (extended && index < word.length)
        return block.charRect(line, word, index, adjusted);
    if (index < word.length || (index == word.length && place.offset == place.source->length))
        return caretAt(line, word.x + block.charEdges(word)[size_t(index)]);
    return std::nullopt;
}

// From the text's origin. Nothing for a text without words.
std::optional<Rect> rectOfPlace(const BlockText& block, SourcePlace place, bool extended, bool adjusted)
{
    std::optional<Rect> behindLastWord;
    for (const FormattedLine& line : block.text().lines()) {
        for (const FormattedWord& word : block.text().words(line)) {
            if (const std::optional<Rect> rect = rectInWord(block, line, word, place, extended, adjusted))
                return rect;
            behindLastWord = caretAt(line, word.x + word.width);
        }
    }
    return behindLastWord;
}

} // namespace

bool computeBlockRect(const ldomXPointerBase& position, Rect& rect)
{
    ldomNode* node = position.node();
    ldomNode* block = nullptr;
    if (!node || !node->isInUse() || !findFinalBlock(node, block))
        return false;
    if (!block && position.offset() >= 0)
        block = node->childAt(std::min(position.offset(), node->childCount() - 1));
    (block ? block : node)->computeAbsoluteRect(rect);
    return true;
}

bool ldomXPointerBase::computeRect(Rect& rect, bool extended, bool adjusted) const
{
    ldomNode* blockNode = nullptr;
    if (!_node || !_node->isInUse() || !findFinalBlock(_node, blockNode))
        return false;
    if (!blockNode)
        return computeBlockRect(*this, rect);

    Rect box;
    blockNode->computeAbsoluteRect(box, extended);
    if (box.height() == 0 && box.width() > 0) {
        rect = {box.left, box.top, box.right, box.top + 1};
        return true;
    }

    const BlockText block(blockNode);
    const SourcePlace place = findSource(block.text(), *this);
    if (!place.source)
        return false;
    const std::optional<Rect> inText = rectOfPlace(block, place, extended, adjusted);
    rect = inText ? shiftedRect(*inText, block.origin()) : box;
    return true;
}

Point ldomXPointerBase::screenPoint(bool extended) const
{
    Rect rect;
    return computeRect(rect, extended) ? Point{rect.left, rect.top} : Point{-1, -1};
}
