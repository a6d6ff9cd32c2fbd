/*
 * Implements the growable lists of strings: adding, removing, sorting, splitting a text into
 * items, and packing or hashing the whole list. New items go through add, which decides when the
 * storage grows, and insertAt moves the item into place afterwards. The split methods append to
 * what the list already holds, and they differ in how they treat empty parts and a separator at
 * the end.
 */
#include "core/text/string_list.h"

#include <algorithm>

#include "core/hash.h"
#include "core/pack_buffer.h"
#include "core/text/string_convert.h"

namespace {

constexpr int kGrowth = 65;

// Where the text ends when a separator that its end cuts off goes with it.
int endWithoutCutSeparator(const String32& text, const String32& separator, int start)
{
    // Tries the longest tail first, one shorter than the separator, since a whole separator would
    // have been found by the search. In "a, b," with the separator ", " the tail at 4 is ",", so
    // the text ends at 4 and the last part is "b". Starting no earlier than `start` keeps it out
    // of the parts already split off.
    for (int cut = std::max(start, text.length() - separator.length() + 1); cut < text.length(); ++cut) {
        if (separator.startsWith(text.substr(cut)))
            return cut;
    }
    return text.length();
}

} // namespace

// -- both lists -------------------------------------------------------------------------------------------------------

template <class String>
int StringListBase<String>::add(const String& text)
{
    String item(text); // may be an item of this list, which moves when the list grows
    // A full list of 65 grows to 130, but one of 200 grows by half to 300.
    if (count() == capacity())
        _items.reserve(count() + std::max(kGrowth, count() / 2)); // a long list moves its items seldom
    _items.add(std::move(item));
    return count() - 1;
}

template <class String>
void StringListBase<String>::removeRange(int index, int count)
{
    // The sum is made in 64 bits so that a large index and count can't wrap around and pass the
    // check.
    if (index < 0 || count <= 0 || int64_t(index) + count > this->count())
        return;
    _items.removeRange(index, count);
    if (isEmpty())
        clear();
}

template <class String>
void StringListBase<String>::reserveMore(int count)
{
    // Leaves room for 64 items beyond the request: a full list of 10 asked for 5 more reserves 79.
    if (capacity() < this->count() + count)
        _items.reserve(this->count() + count + kGrowth - 1);
}

template <class String>
void StringListBase<String>::splitByString(const String& text, const String& separator)
{
    // An empty separator couldn't move `start` past a match in the loop below, so the text is
    // added whole.
    if (separator.isEmpty()) {
        if (!text.isEmpty())
            add(text);
        return;
    }
    // "a,b," has starts 0 and 2, and the next one, 4, equals the length and ends the loop. An
    // empty part between two separators is still added.
    for (int start = 0; start < text.length();) {
        const int found = text.findFrom(separator, start);
        const int end = found < 0 ? text.length() : found;
        add(text.substr(start, end - start));
        start = end + separator.length();
    }
}

template class StringListBase<String32>;
template class StringListBase<String8>;

// -- String32List -----------------------------------------------------------------------------------------------------

void String32List::insertAt(int index, const String32& text)
{
    // The item is appended and then rotated into place: x at 1 in a, b, c goes from a, b, c, x to
    // a, x, b, c. An index equal to the old count needs no rotation.
    add(text);
    if (index >= 0 && index < count() - 1)
        std::rotate(_items.begin() + index, _items.end() - 1, _items.end());
}

bool String32List::contains(const String32& text) const
{
    return std::find(begin(), end(), text) != end();
}

void String32List::sort()
{
    std::sort(_items.begin(), _items.end());
}

void String32List::sortWith(Comparator comparator)
{
    // The sort is stable, so items for which the comparator returns 0 keep their order.
    std::stable_sort(_items.begin(), _items.end(),
                     [comparator](const String32& a, const String32& b) { return comparator(a, b) < 0; });
}

void String32List::splitByChar(const String32& text, Char32 separator, bool compact)
{
    // With <=, a separator at the end leaves one more part, an empty one: "a," gives "a" and "".
    // After the last part `start` is length + 1, which ends the loop.
    for (int start = 0; start <= text.length();) {
        const int found = text.findCharFrom(separator, start);
        const int end = found < 0 ? text.length() : found;
        addPart(text.substr(start, end - start), compact);
        start = end + 1;
    }
}

void String32List::splitByStringTrimmed(const String32& text, const String32& separator, bool compact)
{
    int start = 0;
    if (!separator.isEmpty()) {
        for (int found = 0; (found = text.findFrom(separator, start)) >= 0; start = found + separator.length())
            addPart(text.substr(start, found - start), compact);
    }
    String32 rest = text.substr(start, endWithoutCutSeparator(text, separator, start) - start);
    // A `start` above 0 means that at least one separator was found, so the rest is one part among
    // others and may be dropped when empty.
    if (start > 0) {
        addPart(rest, compact);
        return;
    }
    if (compact)
        rest.compactSpaces(false, false, false);
    add(rest); // a text without a separator is an item, even an empty one
}

void String32List::addPart(String32 part, bool compact)
{
    // `part` is a copy, so compacting it leaves the caller's text alone. Emptiness is tested
    // afterwards, so a part of nothing but spaces is dropped too.
    if (compact) {
        part.compactSpaces(false, false, false);
        if (part.isEmpty())
            return;
    }
    add(part);
}

void String32List::packInto(PackBuffer& buffer) const
{
    const int start = buffer.position();
    buffer.putMagic("STRS").putInt32(count());
    for (const String32& text : _items)
        buffer.putString32(text);
    // The length counts from `start`, so the checksum takes in the magic and the item count as
    // well as the strings.
    buffer.putCrc(buffer.position() - start);
}

// -- String8List ------------------------------------------------------------------------------------------------------

bool String8List::equals(const String8List& other) const
{
    // Given both ends, std::equal also finds lists of different lengths unequal.
    return std::equal(begin(), end(), other.begin(), other.end());
}

uint32_t String8List::hashCode() const
{
    // An empty list hashes to 0.
    uint32_t hash = 0;
    for (const String8& text : _items)
        hash = mixHash(hash, text.hashCode());
    return hash;
}
