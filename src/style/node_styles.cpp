// How elements hold their style and font: each owns one use of the table entry that its slot names. styleFontMap saves
// asking the font manager twice for one style; it owns no use, so it forgets an entry when that is freed.
#include <vector>

#include "core/log.h"
#include "dom/document.h"
#include "dom/tree/render_box.h"
#include "style/node_style.h"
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

uint16_t takeStyle(tinyNodeCollection& nodes, StyleRef record, uint16_t present)
{
    return record ? indexOrSubstitute(nodes.styleTable(), nodes.styleTable().findOrAdd(record), present) : 0;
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

// With one use of it, which the caller holds; 0 when the style has none.
uint16_t takeFontOfStyle(ldomNode& element, uint16_t styleIndex)
{
    ldomDocument& owner = *element.document();
    if (const uint16_t knownFont = owner.styleFontMap().get(styleIndex)) {
        owner.fontTable().addUse(knownFont);
        return knownFont;
    }

    const StyleRef record = owner.styleTable().valueAt(styleIndex);
    if (!record) {
        ZRLog::writeError("style not found for index %d", styleIndex);
        return 0;
    }
    FontRef found;
    getFont(found, &element, *record, owner.fontDocumentId());
    if (!found) {
        ZRLog::writeError("font not found for style!");
        return 0;
    }
    const uint16_t font = indexOrSubstitute(owner.fontTable(), owner.fontTable().findOrAdd(found), 0);
    owner.styleFontMap().set(styleIndex, font);
    return font;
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
    const uint16_t index = takeStyle(*this, std::move(record), slot.styleIndex);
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
    const uint16_t font = takeFontOfStyle(*this, slot.styleIndex);
    if (font != 0)
        replaceFontIndex(owner, nodeIndex(), slot, font);
    return font != 0;
}

// With one way to the slot and back, since every element of a book takes it.
bool assignStyleAndFont(ldomNode& element, StyleRef record)
{
    ldomDocument& owner = *element.document();
    const uint32_t index = element.nodeIndex();
    const NodeStyleSlot old = owner.nodeStyleSlot(index);
    const uint16_t style = takeStyle(owner, std::move(record), old.styleIndex);
    const uint16_t font = takeFontOfStyle(element, style);
    owner.setNodeStyleSlot(index, {.fontIndex = font ? font : old.fontIndex, .styleIndex = style});
    releaseStyleIndex(owner, old.styleIndex);
    if (font != 0)
        owner.releaseFontIndex(old.fontIndex);
    return style != 0;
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

// The fonts that the slots named belonged to another process.
void ldomDocument::rebuildStyleCachesAfterLoad(bool stylesRestored)
{
    styleFontMap().clear();
    forEachElement([&](ldomNode* element) {
        const uint16_t styleIndex = styleIndexOf(element->nodeIndex());
        if (styleIndex == 0)
            return;
        if (stylesRestored && styleTable().valueAt(styleIndex)) {
            styleTable().addUse(styleIndex);
            const uint16_t font = takeFontOfStyle(*element, styleIndex);
            styleStorage().renewFontIndex(element->nodeIndex(), font);
            if (font == 0)
                ZRLog::writeError("font caching failed for style!");
            return;
        }
        if (stylesRestored)
            ZRLog::writeError("Loaded style index %d not found in style collection", styleIndex);
        setNodeStyleSlot(element->nodeIndex(), {});
    });
}
