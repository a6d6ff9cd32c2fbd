/*
 * Finds bindings by a linear search for the exact key and flags, in the order in which they were
 * added. The list fills its tables through the key-map reader and hands them out as shared
 * references. That is why merge() changes tables in place, while findWithPropOverrides() puts its
 * changes into a copy.
 */
#include "gui/key_accelerators.h"

#include <algorithm>

#include "core/log.h"
#include "core/text/string_convert.h"
#include "gui/key_map_file.h"
#include "stream/stream_tools.h"

bool KeyAcceleratorTable::add(int key, int flags, int command, int param)
{
    const KeyAccelerator entry{key, flags, command, param};
    if (const KeyAccelerator* bound = find(key, flags)) {
        // find() gives a const pointer into _entries, and its distance from the start is the index
        // to overwrite. The entry keeps its place in the order.
        _entries[size_t(bound - _entries.data())] = entry;
        return false;
    }
    _entries.push_back(entry);
    return true;
}

void KeyAcceleratorTable::addAll(const KeyAcceleratorTable& other)
{
    // Where both tables bind the same key and flags, the other table wins.
    for (const KeyAccelerator& entry : other)
        add(entry.key, entry.flags, entry.command, entry.param);
}

const KeyAccelerator* KeyAcceleratorTable::find(int key, int flags) const
{
    const auto found = std::find_if(
        begin(), end(), [&](const KeyAccelerator& entry) { return entry.key == key && entry.flags == flags; });
    return found == end() ? nullptr : &*found;
}

const KeyAccelerator* KeyAcceleratorTable::findCommand(int command, int param) const
{
    const auto found = std::find_if(
        begin(), end(), [&](const KeyAccelerator& entry) { return entry.command == command && entry.param == param; });
    return found == end() ? nullptr : &*found;
}

bool KeyAcceleratorTableList::openFromFiles(const char* utf8DefinitionsPath, const char* utf8MapPath)
{
    // They are read byte by byte, which from a file would be a call of the system for each.
    return openFromStreams(LVReadFileIntoMemory(utf8ToString32(utf8DefinitionsPath)).get(),
                           LVReadFileIntoMemory(utf8ToString32(utf8MapPath)).get());
}

bool KeyAcceleratorTableList::openFromStreams(LVStream* definitions, LVStream* map)
{
    // The old tables go even when a stream is missing, so a failed load leaves the list empty.
    clear();
    if (!definitions)
        ZRLog::writeError("cannot open keymap def file");
    else if (!map)
        ZRLog::writeError("cannot open keymap file");
    else
        readKeyMapFiles(*definitions, *map, *this);
    return !isEmpty();
}

LVRef<KeyAcceleratorTable> KeyAcceleratorTableList::findWithPropOverrides(const char* name,
                                                                          const PropsHandle& props) const
{
    LVRef<KeyAcceleratorTable> table = find(name);
    if (!table)
        return table;
    // For the table "main", the setting keymap.main.25.1=103,10 arrives as "25.1" and "103,10",
    // and binds key 25 with flags 1 to command 103 with parameter 10.
    const PropsHandle overrides = props->subAccessor((String8("keymap.") + name + ".").data());
    if (overrides->entryCount() == 0)
        return table;

    // Others may hold the table, so it must not change. Without overrides the shared table itself
    // is returned, so callers mustn't modify the result.
    LVRef<KeyAcceleratorTable> copy(new KeyAcceleratorTable(*table));
    for (int i = 0; i < overrides->entryCount(); ++i) {
        KeyAccelerator entry;
        if (String32(overrides->nameAt(i)).splitIntPair(U".", entry.key, entry.flags) &&
            overrides->valueAt(i).splitIntPair(U",", entry.command, entry.param))
            copy->add(entry.key, entry.flags, entry.command, entry.param);
    }
    return copy;
}

void KeyAcceleratorTableList::merge(const KeyAcceleratorTableList& other)
{
    other._tables.forEach([this](const String32& name, const LVRef<KeyAcceleratorTable>& entries) {
        if (!entries)
            return;
        ZRLog::writeInfo("Merging accelerators for '%s'", string32ToUtf8(name).data());
        // A missing table is created here rather than shared with the other list, so that later
        // changes to it don't reach that list.
        if (!find(name))
            set(name, LVRef<KeyAcceleratorTable>(new KeyAcceleratorTable));
        find(name)->addAll(*entries);
    });
}
