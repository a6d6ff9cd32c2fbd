/*
 * Lets equal values share one entry, known by a small index and counted by use. Entries lie in one
 * vector and are chained by index: a bucket names the first, each entry the next, and 0 ends the
 * chain, which is why entry 0 never holds a value. An entry released for the last time leaves its
 * chain for the free list, which runs through the same field and is where takeIndex looks first.
 */
#include "style/style_tables.h"

#include <algorithm>
#include <bit>
#include <cassert>

#include "core/log.h"

namespace {

uint32_t hashOf(const StyleRef& style)
{
    return style->computeHash();
}

uint32_t hashOf(const FontRef& font)
{
    return hashFontRef(font);
}

bool areEqual(const StyleRef& a, const StyleRef& b)
{
    return a == b || a->equals(*b);
}

bool areEqual(const FontRef& a, const FontRef& b)
{
    return fontRefsEqual(a, b);
}

} // namespace

template <class Ref>
RefTable<Ref>::RefTable(int bucketCount) : _entries(1), _buckets(size_t(bucketCount))
{
    assert(std::has_single_bit(_buckets.size()));
}

template <class Ref>
int RefTable<Ref>::findOrAdd(Ref& value)
{
    if (!value)
        return 0;
    const uint32_t hash = hashOf(value);
    for (int index = bucketOf(hash); index != 0; index = _entries[size_t(index)].next) {
        Entry& entry = _entries[size_t(index)];
        if (entry.hash == hash && areEqual(entry.value, value)) {
            value = entry.value;
            ++entry.uses;
            return index;
        }
    }

    const int index = takeIndex();
    if (index != 0)
        enter(index, value, hash);
    return index;
}

template <class Ref>
void RefTable<Ref>::addUse(int index)
{
    if (valueAt(index))
        ++_entries[size_t(index)].uses;
}

template <class Ref>
bool RefTable<Ref>::release(int index)
{
    if (!valueAt(index))
        return false;
    Entry& entry = _entries[size_t(index)];
    if (--entry.uses > 0)
        return false;

    // The link is the slot that names this entry, be it the bucket or its predecessor's next, so
    // the head needs no case of its own. In a chain 7, 3, 5, releasing 3 writes 5 into the next of
    // entry 7.
    uint16_t* link = &bucketOf(entry.hash);
    while (*link != index)
        link = &_entries[*link].next;
    *link = entry.next;

    entry = {{}, 0, 0, std::exchange(_firstFree, uint16_t(index))};
    --_itemCount;
    return true;
}

template <class Ref>
void RefTable<Ref>::clear(int newBucketCount)
{
    _entries = std::vector<Entry>(1);
    _buckets.assign(newBucketCount > 0 ? std::bit_ceil(size_t(newBucketCount)) : _buckets.size(), 0);
    _firstFree = 0;
    _itemCount = 0;
}

template <class Ref>
std::vector<Ref> RefTable<Ref>::toIndexedList() const
{
    std::vector<Ref> list;
    list.reserve(_entries.size());
    for (const Entry& entry : _entries)
        list.push_back(entry.value);
    return list;
}

template <class Ref>
void RefTable<Ref>::rebuildFrom(const std::vector<Ref>& list)
{
    // At least 1, so that entry 0 exists even for an empty list; a list beyond the index range is
    // cut. As clear makes a bucket for each slot, enter never rehashes below: 300 slots give 512
    // buckets.
    const int count = int(std::clamp<size_t>(list.size(), 1, kMaxIndex + 1));
    clear(count);
    _entries.resize(size_t(count));
    for (int index = 1; index < count; ++index) {
        if (const Ref& value = list[size_t(index)])
            enter(index, value, hashOf(value));
        else
            _entries[size_t(index)].next = std::exchange(_firstFree, uint16_t(index));
    }
}

template <class Ref>
uint16_t& RefTable<Ref>::bucketOf(uint32_t hash)
{
    // Styles that differ in one length have the same low bits.
    const uint32_t mixed = hash * 0x9E3779B1u >> 16;
    // The mask needs a power of two as the size. The 16 bits of mixed reach 65536 buckets, enough
    // for the highest index.
    return _buckets[mixed & (_buckets.size() - 1)];
}

// The index that was freed last, else a new one; 0 when there is none left.
template <class Ref>
int RefTable<Ref>::takeIndex()
{
    if (_firstFree != 0)
        return std::exchange(_firstFree, _entries[_firstFree].next);
    if (entryCount() > kMaxIndex) {
        if (!std::exchange(_overflowLogged, true))
            ZRLog::writeError("The document has more than %d distinct styles or fonts", kMaxIndex);
        return 0;
    }
    _entries.emplace_back();
    return entryCount() - 1;
}

template <class Ref>
void RefTable<Ref>::enter(int index, const Ref& value, uint32_t hash)
{
    // Comes before the entry is filled: rehash links whatever holds a value, and the line below
    // would then link this one a second time.
    if (size_t(++_itemCount) > _buckets.size())
        rehash(_buckets.size() * 2);
    _entries[size_t(index)] = {value, hash, 1, std::exchange(bucketOf(hash), uint16_t(index))};
}

template <class Ref>
void RefTable<Ref>::rehash(size_t bucketCount)
{
    _buckets.assign(bucketCount, 0);
    for (size_t index = 1; index < _entries.size(); ++index) {
        // Free entries are passed over, because their next belongs to the free list.
        if (Entry& entry = _entries[index]; entry.value)
            entry.next = std::exchange(bucketOf(entry.hash), uint16_t(index));
    }
}

template class RefTable<StyleRef>;
template class RefTable<FontRef>;
