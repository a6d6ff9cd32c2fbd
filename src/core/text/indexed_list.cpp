#include "core/text/indexed_list.h"

#include <algorithm>
#include <utility>

#include "core/pack_buffer.h"
#include "core/text/char_buffers.h"

namespace {

constexpr int kNone = -1;

// At least twice as many buckets as items, in powers of two.
int wantedBuckets(int itemCount)
{
    int buckets = 32;
    while (buckets < itemCount)
        buckets *= 2;
    return itemCount <= 16 ? 32 : buckets * 2;
}

} // namespace

String32IndexedList::String32IndexedList(int bucketCount) : _firstInBucket(size_t(bucketCount), kNone) {}

int String32IndexedList::add(const Char32* text)
{
    if (_firstInBucket.empty() || bucketCount() < count() * 2)
        resizeIndex(wantedBuckets(count()));
    const size_t bucket = bucketOf(text);
    const int present = findIn(bucket, text);
    if (present != kNone)
        return present;
    const int item = _items.add(String32(text));
    record(item, bucket);
    return item;
}

int String32IndexedList::find(const Char32* text) const
{
    return _firstInBucket.empty() || _items.isEmpty() ? kNone : findIn(bucketOf(text), text);
}

int String32IndexedList::findIn(size_t bucket, const Char32* text) const
{
    int item = _firstInBucket[bucket];
    while (item != kNone && cstrCompare32(_items[item].data(), text) != 0)
        item = _nextInBucket[size_t(item)];
    return item;
}

void String32IndexedList::clear()
{
    _firstInBucket.clear();
    _nextInBucket.clear();
    _items.clear();
}

void String32IndexedList::resizeIndex(int bucketCount)
{
    if (bucketCount != this->bucketCount())
        rebuildIndex(bucketCount);
}

void String32IndexedList::rebuildIndex(int bucketCount)
{
    _firstInBucket.assign(size_t(bucketCount), kNone);
    _nextInBucket.clear();
    if (bucketCount > 0) {
        for (int item = 0; item < count(); ++item)
            record(item, bucketOf(_items[item].data()));
    }
}

// Items are recorded in their order, so the chain links grow with the list.
void String32IndexedList::record(int item, size_t bucket)
{
    _nextInBucket.push_back(std::exchange(_firstInBucket[bucket], item));
}

size_t String32IndexedList::bucketOf(const Char32* text) const
{
    return fnvHashChars32(text) % _firstInBucket.size();
}

bool String32IndexedList::unpackFrom(PackBuffer& buffer)
{
    if (buffer.hasError())
        return false;
    const int start = buffer.position();
    int32_t itemCount = 0;
    if (!buffer.checkMagic("STRS"))
        return false;
    buffer.getInt32(itemCount);
    constexpr int kMinItemSize = 2; // its length
    if (itemCount > (buffer.size() - buffer.position()) / kMinItemSize)
        buffer.setError(); // a growable buffer would give empty items without end
    for (int32_t i = 0; i < itemCount && !buffer.hasError(); ++i) {
        String32 text;
        buffer.getString32(text);
        if (!buffer.hasError())
            add(text.data());
    }
    return buffer.checkCrc(buffer.position() - start);
}
