// The names of one kind (elements, attributes or namespaces) and their 16-bit ids, found either way in constant time.
//
// Saved as an "IMAP" block: the tag, a 16-bit count, the items in the order of their ids, a CRC-32. An item is "IDMI",
// its 16-bit id, its name, and a byte that tells whether display, white-space, allow-text and is-object follow.
#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <vector>

#include "core/text/string_classes.h"
#include "dom/tree/builtin_names.h"

class PackBuffer;

struct ldomNameTableItem {
    String32 name;
    uint16_t id = 0;
    std::shared_ptr<const ElementDefaultProps> defaults; // stays where it is when the table grows
};

// Pointers to items are good until the next one is added.
class ldomNameTable {
public:
    explicit ldomNameTable(uint16_t maxId) : _maxLoadedCount(maxId + 1) {}

    int count() const { return _count; }
    const ldomNameTableItem* findById(uint16_t id) const
    {
        return id < _byId.size() && _byId[id].id ? &_byId[id] : nullptr;
    }
    const ldomNameTableItem* findByName(const Char32* name) const;
    const ldomNameTableItem* findByName8(const Char8* name) const; // finds ASCII names only
    String32 nameOf(uint16_t id) const;                            // empty for an unused id

    // False, and nothing changes, for id 0 and for an id that is taken.
    bool addItem(uint16_t id, const String32& name, const ElementDefaultProps* defaults = nullptr);
    void clear();

    void packInto(PackBuffer& buffer) const;
    bool unpackFrom(PackBuffer& buffer);
    void dumpTo(FILE* file, uint16_t firstId) const;
    String32 namesFrom(uint16_t firstId) const; // joined by blanks

private:
    template <class Unit>
    const ldomNameTableItem* find(const Unit* name) const;
    void enterName(const ldomNameTableItem& item);
    bool unpackItem(PackBuffer& buffer);

    std::vector<ldomNameTableItem> _byId; // an unused id has an item of id 0
    std::vector<uint16_t> _byName;        // ids, hashed with open addressing; at most half full
    int _count = 0;
    int _maxLoadedCount;
};
