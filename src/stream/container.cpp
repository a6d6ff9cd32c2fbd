/*
 * Reports a named container's length as its item count, and looks items up by index or by exact
 * name; without a name there is no size.
 */
#include "stream/container.h"

#include <algorithm>

#include "core/paths.h"

uint32_t LVContainer::GetLength()
{
    uint32_t size = 0;
    return QuerySize(&size) == StreamOk ? size : 0xFFFFFFFF;
}

const Char32* LVNamedContainer::GetObjectName() const
{
    return _name.name().isEmpty() ? nullptr : _name.name().data();
}

StreamStatus LVNamedContainer::QuerySize(uint32_t* size)
{
    // Leaves `size` alone; GetLength then gives 0xFFFFFFFF.
    if (_name.name().isEmpty())
        return StreamFailed;
    *size = uint32_t(GetItemCount());
    return StreamOk;
}

const LVContainerItemInfo* LVNamedContainer::GetItemInfo(int index) const
{
    return index >= 0 && index < _items.count() ? _items[index] : nullptr;
}

const LVCommonContainerItemInfo* LVNamedContainer::FindItemInfo(const String32& name) const
{
    // If a name occurs twice, the first item in the list wins.
    for (const LVCommonContainerItemInfo* item : _items) {
        if (std::ranges::equal(item->name.view(), name.view())) // in machine words: an archive may hold thousands
            return item;
    }
    return nullptr;
}
