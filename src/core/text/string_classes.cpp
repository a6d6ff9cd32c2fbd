/*
 * Manages the counted blocks behind the three string widths: allocating, sharing, growing,
 * assigning, inserting and cutting. Assignments end in assignUnits, appended texts in appendUnits,
 * insertions and repeated units in openGap, and trimming and truncating in keepOnly. Before units
 * are written, these see to it that the string is the only holder of a block with enough room, and
 * setLength then stores the length and the closing 0. Much of the care goes to sources that lie in
 * the string's own block, which must stay readable until they are copied.
 */
#include "core/text/string_classes.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <functional>
#include <string>

#include "core/fatal_error.h"
#include "core/text/char_buffers.h"
#include "core/text/char_classes.h"

constinit StringBlock<Char8> emptyStringBlock8 = {1, 0, 0, {0}};
constinit StringBlock<Char16> emptyStringBlock16 = {1, 0, 0, {0}};
constinit StringBlock<Char32> emptyStringBlock32 = {1, 0, 0, {0}};

namespace {

// Null counts as an empty text, so the callers need no test of their own.
template <class Unit>
int lengthOf(const Unit* text)
{
    if (!text)
        return 0;
    if constexpr (sizeof(Unit) == sizeof(Char8))
        return cstrLength8(text);
    else if constexpr (sizeof(Unit) == sizeof(Char16))
        return cstrLength16(text);
    else
        return cstrLength32(text);
}

template <class Unit>
int lengthOfAtMost(const Unit* text, int limit)
{
    if (!text || limit <= 0)
        return 0;
    if constexpr (sizeof(Unit) == sizeof(Char8))
        return cstrLengthN8(text, limit);
    else if constexpr (sizeof(Unit) == sizeof(Char16))
        return cstrLengthN16(text, limit);
    else
        return cstrLengthN32(text, limit);
}

// Counts from the offset of `units`, as the struct already contains the first of them. With 4-byte
// units and a capacity of 5 that is 12 + 6 * 4 = 36 bytes, the closing 0 included.
template <class Unit>
size_t blockBytes(int capacity)
{
    return offsetof(StringBlock<Unit>, units) + (size_t(capacity) + 1) * sizeof(Unit);
}

// Texts end at two billion units, and a 32-bit device at far fewer bytes: both are out of memory.
template <class Unit>
int checkedCapacity(int64_t capacity)
{
    // The 64 bytes set aside cover the block's header and the closing 0, so the byte size stays
    // below INT32_MAX; for 4-byte units the limit is 536870895. The parameter has 64 bits so that
    // a sum of two lengths arrives here without overflowing.
    constexpr int64_t kLargest = (int64_t(INT32_MAX) - 64) / int64_t(sizeof(Unit));
    if (capacity > kLargest)
        raiseFatalError(-2, "realloc failed");
    return int(capacity);
}

// How many units of a text of `length` a range from `pos` takes in; none when it begins outside the text.
int unitsInRange(int length, int pos, int count)
{
    // With a length of 10, a range of 5 from 7 takes in 3 units and one from 12 none. A negative
    // pos gives none either; it isn't moved up to 0.
    return pos < 0 ? 0 : std::max(0, std::min(count, length - pos));
}

// The source may reach into the target from behind.
template <class Unit, class Source>
void copyUnits(Unit* to, const Source* from, int count)
{
    if constexpr (std::same_as<Unit, Source>) {
        // Moves rather than copies, because the ranges overlap when keepOnly shifts units to the
        // front of their own block.
        std::char_traits<Unit>::move(to, from, size_t(count));
    } else {
        for (int i = 0; i < count; ++i)
            to[i] = static_cast<Unit>(from[i]);
    }
}

} // namespace

// The block comes with one reference, which belongs to the caller, and is a valid empty text at
// once. Units behind the first are not initialised.
template <class Unit>
typename BasicString<Unit>::Block* BasicString<Unit>::newBlock(int capacity)
{
    auto* block = static_cast<Block*>(reallocateOrFail(nullptr, blockBytes<Unit>(capacity)));
    block->refCount = 1;
    block->capacity = capacity;
    block->length = 0;
    block->units[0] = 0;
    return block;
}

// The count of an empty block never reaches 0, but the compiler can't know that, and would warn at link time.
template <class Unit>
[[gnu::noinline]] void BasicString<Unit>::freeBlock(Block* block)
{
    if (block != emptyBlock())
        free(block);
}

// -- construction -----------------------------------------------------------------------------------------------------

template <class Unit>
BasicString<Unit>::BasicString(const Unit* text) : BasicString()
{
    // The default constructor has run first, so assignUnits finds a valid block to test and
    // release.
    assignUnits(text, lengthOf(text));
}

template <class Unit>
BasicString<Unit>::BasicString(const Unit* text, int count) : BasicString()
{
    assignCharsN(text, count);
}

template <class Unit>
BasicString<Unit>::BasicString(const BasicString& other, int pos, int count) : BasicString()
{
    assignRange(other, pos, count);
}

// -- the buffer -------------------------------------------------------------------------------------------------------

template <class Unit>
void BasicString<Unit>::clear()
{
    // The empty block must count this string as a holder before _block points to it. If the string
    // was empty already, the increment and the release cancel out.
    ++emptyBlock()->refCount;
    release(std::exchange(_block, emptyBlock()));
}

// Afterwards the string is the only holder of its block, and pointers to its units may be stale. A
// shared block is copied even when it is large enough, and the copy gets only the room asked for,
// but never less than the text needs: reserve(4) on a shared text of 10 units gives a capacity of
// 10. An empty string on the common empty block gets a block of its own even for 0.
template <class Unit>
void BasicString<Unit>::reserve(int capacity)
{
    if (isShared()) {
        Block* copy = newBlock(std::max(checkedCapacity<Unit>(capacity), length()));
        std::copy_n(data(), length() + 1, copy->units);
        copy->length = length();
        release(std::exchange(_block, copy));
    } else if (_block->capacity < capacity) {
        _block = static_cast<Block*>(reallocateOrFail(_block, blockBytes<Unit>(checkedCapacity<Unit>(capacity))));
        _block->capacity = capacity;
    }
}

template <class Unit>
void BasicString<Unit>::detach()
{
    // Asks for no extra room, so this only copies a shared block and does nothing for a single
    // holder.
    reserve(length());
}

template <class Unit>
void BasicString<Unit>::reset(int capacity)
{
    // Takes a new block instead of enlarging the old one, since the old units aren't wanted and
    // needn't be copied.
    if (isShared() || _block->capacity < capacity)
        release(std::exchange(_block, newBlock(checkedCapacity<Unit>(std::max(capacity, 0)))));
    else
        setLength(0);
}

template <class Unit>
void BasicString<Unit>::resize(int length, Unit fill)
{
    const int oldLength = this->length();
    if (length <= oldLength) {
        truncate(length);
        return;
    }
    reserve(length);
    std::fill_n(_block->units + oldLength, length - oldLength, fill);
    setLength(length);
}

// Cutting to 0 or less goes on to clear, which gives the buffer back; any other cut of an unshared
// string keeps its capacity.
template <class Unit>
void BasicString<Unit>::truncate(int length)
{
    if (length < this->length())
        keepOnly(0, std::max(length, 0));
}

template <class Unit>
void BasicString<Unit>::shrinkToFit()
{
    // With 10 units a capacity of 14 stays, while 15 is cut to 10.
    if (length() + 4 >= _block->capacity)
        return;
    if (isShared()) {
        // The other holders keep the large block; this string gets a copy of exact size.
        detach();
        return;
    }
    _block = static_cast<Block*>(reallocateOrFail(_block, blockBytes<Unit>(length())));
    _block->capacity = length();
}

// -- assigning --------------------------------------------------------------------------------------------------------

// The source may lie in this string's own block: it is then no longer than the block.
template <class Unit>
template <class Source>
void BasicString<Unit>::assignUnits(const Source* text, int count)
{
    if (count <= 0) {
        clear();
        return;
    }
    // The old block is let go only after the copy, because the text may lie in it. An unshared
    // block with enough room is overwritten in place, which copyUnits allows for overlapping
    // units.
    Block* old = nullptr;
    if (isShared() || _block->capacity < count)
        old = std::exchange(_block, newBlock(checkedCapacity<Unit>(count)));
    copyUnits(_block->units, text, count);
    setLength(count);
    if (old)
        release(old);
}

template <class Unit>
void BasicString<Unit>::assignChars(const Unit* text)
{
    assignUnits(text, lengthOf(text));
}

template <class Unit>
void BasicString<Unit>::assignCharsN(const Unit* text, int count)
{
    assignUnits(text, lengthOfAtMost(text, count));
}

template <class Unit>
void BasicString<Unit>::assignRange(const BasicString& other, int pos, int count)
{
    assignUnits(other.data() + pos, unitsInRange(other.length(), pos, count));
}

template <class Unit>
void BasicString<Unit>::assignAscii(const Char8* text) requires IsWideChar<Unit>
{
    // In a String32 the byte 0xE9 becomes 0xFFFFFFE9 here, but 0xE9 in assignAsciiN and in both
    // appending methods.
    assignUnits(reinterpret_cast<const signed char*>(text), lengthOf(text));
}

template <class Unit>
void BasicString<Unit>::assignAsciiN(const Char8* text, int count) requires IsWideChar<Unit>
{
    assignUnits(reinterpret_cast<const unsigned char*>(text), lengthOfAtMost(text, count));
}

// -- appending, inserting, removing -----------------------------------------------------------------------------------

// A holder of this string's block when the text to take in lies inside it: the units then outlive the change.
template <class Unit>
BasicString<Unit> BasicString<Unit>::keepAliveFor(const void* text) const
{
    // The text may belong to an unrelated object, and for such pointers only std::less promises a
    // consistent order. The range tested includes the closing 0.
    const std::less<const void*> before;
    const bool isOwnText = !before(text, data()) && before(text, data() + capacity() + 1);
    return isOwnText ? *this : BasicString();
}

template <class Unit>
template <class Source>
void BasicString<Unit>::appendUnits(const Source* text, int count)
{
    if (count <= 0)
        return;
    // Must come before reserve. The second reference makes the block shared, so reserve copies it
    // instead of reallocating it, and `text` stays readable until the holder goes at the end.
    const BasicString holder = keepAliveFor(text);
    const int oldLength = length();
    reserve(checkedCapacity<Unit>(int64_t(oldLength) + count));
    copyUnits(_block->units + oldLength, text, count);
    setLength(oldLength + count);
}

template <class Unit>
void BasicString<Unit>::append(const BasicString& other)
{
    appendUnits(other.data(), other.length());
}

template <class Unit>
void BasicString<Unit>::append(View units)
{
    appendUnits(units.data(), int(units.size()));
}

template <class Unit>
void BasicString<Unit>::appendChars(const Unit* text)
{
    appendUnits(text, lengthOf(text));
}

template <class Unit>
void BasicString<Unit>::appendCharsN(const Unit* text, int count)
{
    appendUnits(text, lengthOfAtMost(text, count));
}

template <class Unit>
void BasicString<Unit>::appendRange(const BasicString& other, int pos, int count)
{
    appendUnits(other.data() + pos, unitsInRange(other.length(), pos, count));
}

// Single units come by here too, through append(Unit). A count of 0 or less changes nothing.
template <class Unit>
void BasicString<Unit>::appendRepeated(Unit unit, int count)
{
    insertRepeated(length(), unit, count);
}

template <class Unit>
void BasicString<Unit>::appendAscii(const Char8* text) requires IsWideChar<Unit>
{
    appendUnits(reinterpret_cast<const unsigned char*>(text), lengthOf(text));
}

template <class Unit>
void BasicString<Unit>::appendAsciiN(const Char8* text, int count) requires IsWideChar<Unit>
{
    appendUnits(reinterpret_cast<const unsigned char*>(text), lengthOfAtMost(text, count));
}

// Moves the units from `pos` on up by `count` and gives the place between for writing.
template <class Unit>
Unit* BasicString<Unit>::openGap(int pos, int count)
{
    // Expects a count above 0. The length already includes the gap, so the caller must fill every
    // unit of it.
    const int oldLength = length();
    pos = std::clamp(pos, 0, oldLength);
    reserve(checkedCapacity<Unit>(int64_t(oldLength) + count));
    // Taken only after reserve, which may have moved the block.
    Unit* gap = _block->units + pos;
    // Works from the last unit down, since the ranges may overlap. Opening 2 places at 1 in "abcd"
    // moves d, c, b in turn; going forwards, b would land on d before d was moved.
    std::copy_backward(gap, _block->units + oldLength, _block->units + oldLength + count);
    setLength(oldLength + count);
    return gap;
}

template <class Unit>
void BasicString<Unit>::insertRepeated(int pos, Unit unit, int count)
{
    if (count > 0)
        std::fill_n(openGap(pos, count), count, unit);
}

template <class Unit>
void BasicString<Unit>::insert(int pos, const BasicString& other)
{
    const BasicString source(other); // `other` may be this string
    // `source` holds a reference, so when both strings share the block, openGap writes to a new
    // one. The order in which the arguments are evaluated therefore doesn't matter.
    if (!source.isEmpty())
        std::copy_n(source.data(), source.length(), openGap(pos, source.length()));
}

template <class Unit>
void BasicString<Unit>::insertChars(int pos, const Unit* text)
{
    insertCharsN(pos, text, lengthOf(text));
}

template <class Unit>
void BasicString<Unit>::insertCharsN(int pos, const Unit* text, int count)
{
    const int taken = lengthOfAtMost(text, count);
    // As in appendUnits, this keeps `text` readable when it points into this string and openGap
    // changes blocks.
    const BasicString holder = keepAliveFor(text);
    if (taken > 0)
        std::copy_n(text, taken, openGap(pos, taken));
}

template <class Unit>
void BasicString<Unit>::erase(int pos, int count)
{
    const int oldLength = length();
    const int removed = unitsInRange(oldLength, pos, count);
    if (removed == 0 || removed == oldLength) {
        clear();
        return;
    }
    // Fetched before the move, so that other holders of the block don't see the change. Removing 3
    // units from 2 in "abcdefg" moves "fg" down to 2 and leaves "abfg".
    Unit* units = mutableData();
    std::copy(units + pos + removed, units + oldLength, units + pos);
    setLength(oldLength - removed);
}

template <class Unit>
BasicString<Unit> BasicString<Unit>::substr(int pos, int count) const
{
    // Copies the units into a new block, even when the range is the whole text.
    return BasicString(*this, pos, count);
}

// Cuts the string to its units first .. end - 1.
template <class Unit>
void BasicString<Unit>::keepOnly(int first, int end)
{
    // Nothing to cut: a shared block stays shared.
    if (first == 0 && end == length())
        return;
    // An empty range ends in clear. A shared block is left as it is, and the part to keep goes
    // into a new one.
    if (first >= end || isShared()) {
        assignRange(*this, first, end - first);
        return;
    }
    // The only holder shifts its units down within the block and keeps its capacity: for "  ab "
    // with 2 and 4, two units move to the front.
    if (first > 0)
        copyUnits(_block->units, data() + first, end - first);
    setLength(end - first);
}

template <class Unit>
void BasicString<Unit>::trim()
{
    const auto isBlank = [](Unit unit) { return unit == Unit(' ') || unit == Unit('\t'); };
    const Unit* first = std::find_if_not(begin(), end(), isBlank);
    const Unit* last = end();
    // Stops at `first`, so a text of nothing but blanks gives an empty range and the string is
    // cleared.
    while (last > first && isBlank(last[-1]))
        --last;
    keepOnly(int(first - begin()), int(last - begin()));
}

template <class Unit>
void BasicString<Unit>::trimNonLetters() requires IsWideChar<Unit>
{
    // Digits count as letters, so "(12a)." becomes "12a". A text without any letter or digit is
    // emptied. In a String16 each unit is judged by itself.
    const Unit* first = std::find_if(begin(), end(), [](Unit unit) { return isLetterChar(unit); });
    const Unit* last = end();
    while (last > first && !isLetterChar(last[-1]))
        --last;
    keepOnly(int(first - begin()), int(last - begin()));
}

// Every member whose definition stands in this file; the other files name theirs one by one.
template class BasicString<Char8>;
template class BasicString<Char16>;
template class BasicString<Char32>;

// Stands behind the others, for String8 alone: in String32 it would be the constructor from its own units.
template <class Unit>
BasicString<Unit>::BasicString(const Char32* text) requires IsChar8<Unit> : BasicString()
{
    // Each code point is cut to its low byte: U+0416 is stored as 0x16. The length is that of the
    // source.
    assignUnits(text, lengthOf(text));
}

// Named by itself because the definition comes after the instantiation of the whole class, which
// therefore didn't include it.
template String8::BasicString(const Char32*);
