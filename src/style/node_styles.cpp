// How elements hold their style and font: each owns one use of the table entry that its slot names. styleFontMap saves
// asking the font manager twice for one style; it owns no use, so it forgets an entry when that is freed.
#include <vector>

#include "core/log.h"
#include "dom/document.h"
#include "dom/tree/render_box.h"
#include "style/style_metrics.h"
#include "style/style_tables.h"

namespace {

// The index that a slot is to hold after findOrAdd has given `found`. When the table is full, any entry is better than
// none.
template <class Table>
uint16_t indexOrSubstitute(Table& table, int found, uint16_t present)
{
    if (found != 0)
        return uint16_t(found);
    const uint16_t substitute = present != 0 ? present : 1;
    table.addUse(substitute);
    return substitute;
}

void releaseStyleIndex(tinyNodeCollection& nodes, uint16_t styleIndex)
{
    if (nodes.styleTable().release(styleIndex))
        nodes.styleFontMap().remove(styleIndex);
}

// The element takes over the use that the caller holds of the font.
void replaceFontIndex(tinyNodeCollection& nodes, uint32_t elementIndex, NodeStyleSlot slot, uint16_t fontIndex)
{
    nodes.releaseFontIndex(std::exchange(slot.fontIndex, fontIndex));
    nodes.setNodeStyleSlot(elementIndex, slot);
}

} // namespace

void ldomNode::assignStyle(StyleRef record)
{
    if (isElement())
        document()->storeNodeStyle(nodeIndex(), std::move(record));
}

void ldomDocument::storeNodeStyle(uint32_t elementIndex, StyleRef record)
{
    NodeStyleSlot slot = nodeStyleSlot(elementIndex);
    const uint16_t index =
        record ? indexOrSubstitute(styleTable(), styleTable().findOrAdd(record), slot.styleIndex) : 0;
    releaseStyleIndex(*this, std::exchange(slot.styleIndex, index));
    setNodeStyleSlot(elementIndex, slot);
}

void tinyNodeCollection::setNodeFont(uint32_t elementIndex, FontRef font)
{
    const NodeStyleSlot slot = nodeStyleSlot(elementIndex);
    const uint16_t index = font ? indexOrSubstitute(fontTable(), fontTable().findOrAdd(font), slot.fontIndex) : 0;
    replaceFontIndex(*this, elementIndex, slot, index);
}

bool ldomNode::lookupStyleAndFont()
{
    if (!isElement())
        return false;
    ldomDocument& owner = *document();
    const NodeStyleSlot slot = owner.nodeStyleSlot(nodeIndex());
    if (const uint16_t knownFont = owner.styleFontMap().get(slot.styleIndex)) {
        if (knownFont != slot.fontIndex) {
            owner.fontTable().addUse(knownFont);
            replaceFontIndex(owner, nodeIndex(), slot, knownFont);
        }
        return true;
    }

    const StyleRef record = owner.styleTable().valueAt(slot.styleIndex);
    if (!record) {
        ZRLog::writeError("style not found for index %d", slot.styleIndex);
        return false;
    }
    FontRef found;
    getFont(found, this, *record, owner.fontDocumentId());
    if (!found) {
        ZRLog::writeError("font not found for style!");
        return false;
    }
    owner.setNodeFont(nodeIndex(), found);
    owner.styleFontMap().set(slot.styleIndex, owner.fontIndexOf(nodeIndex()));
    return true;
}

void tinyNodeCollection::releaseFontIndex(uint16_t fontIndex)
{
    if (!fontTable().release(fontIndex))
        return;
    std::vector<int32_t> stylesOfFont;
    _styleFontMap.forEach([&](int32_t styleIndex, uint16_t mappedFont) {
        if (mappedFont == fontIndex)
            stylesOfFont.push_back(styleIndex);
    });
    for (const int32_t styleIndex : stylesOfFont)
        _styleFontMap.remove(styleIndex);
}

void tinyNodeCollection::releaseNodeStyleIndex(uint32_t elementIndex)
{
    const NodeStyleSlot slot = nodeStyleSlot(elementIndex);
    releaseStyleIndex(*this, slot.styleIndex);
    releaseFontIndex(slot.fontIndex);
    setNodeStyleSlot(elementIndex, {});
}

// The font indexes must have been zeroed: the fonts they named belonged to another process.
void ldomDocument::rebuildStyleCachesAfterLoad(bool stylesRestored)
{
    styleFontMap().clear();
    forEachElement([&](ldomNode* element) {
        const uint16_t styleIndex = styleIndexOf(element->nodeIndex());
        if (styleIndex == 0)
            return;
        if (stylesRestored && styleTable().valueAt(styleIndex)) {
            styleTable().addUse(styleIndex);
            if (!element->lookupStyleAndFont())
                ZRLog::writeError("font caching failed for style!");
            return;
        }
        if (stylesRestored)
            ZRLog::writeError("Loaded style index %d not found in style collection", styleIndex);
        setStyleIndex(element->nodeIndex(), 0);
    });
}
