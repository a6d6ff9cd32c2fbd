// Tables that turn keys into commands, and the named list of them that key-map files are read into.
// A table is shared by the list and the windows that use it.
#pragma once

#include <vector>

#include "core/bucket_map.h"
#include "core/properties/properties.h"
#include "core/ref.h"
#include "core/text/string_classes.h"

class LVStream;

struct KeyAccelerator {
    int key = 0;
    int flags = 0; // a KeyPress
    int command = 0;
    int param = 0;

    bool operator==(const KeyAccelerator&) const = default;
};

class KeyAcceleratorTable {
public:
    // False when the key was bound already: the new command takes the old one's place.
    bool add(int key, int flags, int command, int param);
    void addAll(const KeyAcceleratorTable& other);

    // Null when there is none; good until the next add.
    const KeyAccelerator* find(int key, int flags) const;
    const KeyAccelerator* findCommand(int command, int param) const; // the first key that sends it

    // In the order in which they were added.
    int count() const { return int(_entries.size()); }
    const KeyAccelerator& operator[](int index) const { return _entries[size_t(index)]; }
    auto begin() const { return _entries.begin(); }
    auto end() const { return _entries.end(); }

private:
    std::vector<KeyAccelerator> _entries;
};

class KeyAcceleratorTableList {
public:
    // Replace what the list holds (see key_map_file.h); false when no table could be read. A stream may be null.
    bool openFromFiles(const char* utf8DefinitionsPath, const char* utf8MapPath);
    bool openFromStreams(LVStream* definitions, LVStream* map);

    // The empty reference when there is no such table.
    LVRef<KeyAcceleratorTable> find(const String32& name) const { return _tables.get(name); }
    LVRef<KeyAcceleratorTable> find(const char* name) const { return find(String32(name)); }
    // With settings like "keymap.NAME.KEY.FLAGS=COMMAND,PARAM": a copy of the table that obeys them.
    LVRef<KeyAcceleratorTable> findWithPropOverrides(const char* name, const PropsHandle& props) const;

    void set(const String32& name, LVRef<KeyAcceleratorTable> table) { _tables.set(name, std::move(table)); }
    void merge(const KeyAcceleratorTableList& other); // in place: whoever holds a table sees its new entries
    void clear() { _tables.clear(); }
    int count() const { return _tables.count(); }
    bool isEmpty() const { return count() == 0; }

private:
    LVBucketMap<String32, LVRef<KeyAcceleratorTable>> _tables{32};
};
