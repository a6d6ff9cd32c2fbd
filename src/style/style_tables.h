// The distinct styles and the distinct fonts of a document. An element stores two 16-bit indexes into these tables in
// place of a style and a font, and holds one use of each; an entry goes with its last use, and its index is used again.
#pragma once

#include <cstdint>
#include <vector>

#include "graphics/fonts/font.h"
#include "style/style_record.h"

template <class Ref>
class RefTable {
public:
    static constexpr int kMaxIndex = 0xFFFF;

    explicit RefTable(int bucketCount);

    // Counts one more use of the entry that equals the value, entering the value when there is none, and turns the
    // handle to the table's own instance. Gives 0 for an empty handle and when all indexes are taken.
    int findOrAdd(Ref& value);
    void addUse(int index);  // nothing for an index without a value
    bool release(int index); // of one use; true when it was the last

    // An empty handle for an index without a value. Good until the table changes.
    const Ref& valueAt(int index) const { return entryAt(index).value; }
    int useCount(int index) const { return entryAt(index).uses; }
    int entryCount() const { return int(_entries.size()); } // every index is below it
    int itemCount() const { return _itemCount; }

    void clear(int newBucketCount = -1); // a power of two; -1 and 0 keep the count

    // Slot i of a list holds the value of index i, or an empty handle. A rebuilt entry holds one use of its own.
    std::vector<Ref> toIndexedList() const;
    void rebuildFrom(const std::vector<Ref>& list);

private:
    struct alignas(4 * sizeof(Ref)) Entry { // a size that takes no division to check an index against
        Ref value;
        uint32_t hash = 0;
        int32_t uses = 0;
        uint16_t next = 0; // in its bucket, or among the free entries
    };

    const Entry& entryAt(int index) const { return _entries[size_t(index) < _entries.size() ? size_t(index) : 0]; }
    uint16_t& bucketOf(uint32_t hash);
    int takeIndex();
    void enter(int index, const Ref& value, uint32_t hash);
    void rehash(size_t bucketCount);

    std::vector<Entry> _entries; // entry 0 stays empty
    std::vector<uint16_t> _buckets;
    uint16_t _firstFree = 0;
    int _itemCount = 0;
    bool _overflowLogged = false;
};

extern template class RefTable<StyleRef>;
extern template class RefTable<FontRef>;

class StyleRefTable : public RefTable<StyleRef> {
public:
    explicit StyleRefTable(int bucketCount = 512) : RefTable(bucketCount) {}
};

class FontRefTable : public RefTable<FontRef> {
public:
    explicit FontRefTable(int bucketCount = 256) : RefTable(bucketCount) {}
};
