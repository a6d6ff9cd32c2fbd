/*
 * Writes the styles in use with their slot numbers between two marks, and reads them back into a
 * list of their own, so that the table is touched only when all has been read up to the closing
 * mark.
 */
#include "dom/cache/style_block.h"

#include "core/log.h"
#include "core/pack_buffer.h"
#include "style/style_tables.h"

namespace {

constexpr const char* kMagic = "ZRSTYLES";

} // namespace

void packStyleBlock(PackBuffer& buffer, const StyleRefTable& table, uint32_t stylesheetHash)
{
    buffer.putMagic(kMagic).putUInt32(stylesheetHash).putInt32(table.entryCount());
    // Slot 0 is left out because index 0 ends the list.
    for (int index = 1; index < table.entryCount(); ++index) {
        if (const StyleRef& style = table.valueAt(index))
            style->writeTo(buffer.putInt32(index));
    }
    buffer.putUInt32(0).putMagic(kMagic);
}

bool unpackStyleBlock(PackBuffer& buffer, StyleRefTable& table)
{
    uint32_t stylesheetHash = 0; // the render context tells whether the styles are still good
    uint32_t slotCount = 0;
    buffer.checkMagic(kMagic);
    buffer.getUInt32(stylesheetHash).getUInt32(slotCount);
    // The limit is applied before the vector is made, whose size comes from the block.
    if (buffer.hasError() || slotCount > StyleRefTable::kMaxIndex + 1)
        return false;

    std::vector<StyleRef> styles(slotCount);
    for (uint32_t index = 0; !buffer.getUInt32(index).hasError() && index != 0;) {
        if (index >= slotCount)
            return false;
        styles[index] = new StyleRecord;
        if (!styles[index]->readFrom(buffer))
            return false;
    }
    if (!buffer.checkMagic(kMagic))
        return false;

    ZRLog::writeTrace("Setting style data: %d bytes", buffer.size());
    table.rebuildFrom(styles);
    return true;
}
