// String8, String16 and String32: the texts that travel through the whole system.
// A string is one pointer to a shared block. Copying it costs an increment, so strings are passed and kept by value; a
// block is changed in place only while a single string holds it. Positions and lengths count units, never bytes.
// String8 holds UTF-8 or single-byte text, String32 code points, String16 UTF-16 where something outside asks for it.
#pragma once

#include <cassert>
#include <concepts>
#include <cstdint>
#include <string_view>
#include <utility>

#include "core/basic_types.h"

template <class Unit>
concept IsChar8 = std::same_as<Unit, Char8>;
template <class Unit>
concept IsChar32 = std::same_as<Unit, Char32>;
template <class Unit>
concept IsWideChar = std::same_as<Unit, Char16> || std::same_as<Unit, Char32>;

// What the strings of one text share. `units` goes on behind the struct: capacity + 1 units, a 0 after the last one.
template <class Unit>
struct StringBlock {
    int32_t refCount;
    int32_t capacity;
    int32_t length;
    Unit units[1];
};

// Every empty string shares the block of its width. The block holds one reference to itself, so that it always counts
// as shared: it is never written and never freed. Ready before any constructor runs.
extern constinit StringBlock<Char8> emptyStringBlock8;
extern constinit StringBlock<Char16> emptyStringBlock16;
extern constinit StringBlock<Char32> emptyStringBlock32;

template <class Unit>
class BasicString {
public:
    using View = std::basic_string_view<Unit>;

    BasicString() : _block(emptyBlock()) { ++_block->refCount; }
    BasicString(const BasicString& other) : _block(other._block) { ++_block->refCount; }
    BasicString(BasicString&& other) noexcept : BasicString() { swap(other); }
    BasicString(const Unit* text);            // null gives the empty string
    BasicString(const Unit* text, int count); // at most `count` units, ending before a 0
    explicit BasicString(View text) : BasicString(text.data(), int(text.size())) {}
    BasicString(const BasicString& other, int pos, int count);
    ~BasicString() { release(_block); }

    // From UTF-8.
    explicit BasicString(const Char8* utf8) requires IsWideChar<Unit>;
    explicit BasicString(const Char8* utf8, int byteCount) requires IsWideChar<Unit>;
    // Keeps the low byte of each unit.
    explicit BasicString(const Char32* text) requires IsChar8<Unit>;

    BasicString& operator=(const BasicString& other)
    {
        ++other._block->refCount;
        release(std::exchange(_block, other._block));
        return *this;
    }
    BasicString& operator=(BasicString&& other) noexcept
    {
        swap(other);
        return *this;
    }
    void swap(BasicString& other) noexcept { std::swap(_block, other._block); }

    int length() const { return _block->length; }
    int capacity() const { return _block->capacity; }
    bool isEmpty() const { return _block->length == 0; }
    const Unit* data() const { return _block->units; } // ends with a 0
    View view() const { return View(_block->units, size_t(_block->length)); }
    const Unit* begin() const { return data(); }
    const Unit* end() const { return data() + length(); }
    Unit operator[](int index) const
    {
        assert(index >= 0 && index <= length()); // the closing 0 may be read
        return _block->units[index];
    }
    Unit lastChar() const { return isEmpty() ? Unit(0) : _block->units[_block->length - 1]; }
    bool sharesBlockWith(const BasicString& other) const { return _block == other._block; }

    // -- the buffer ---------------------------------------------------------------------------------------------------

    // The units for writing in place; valid until the string is copied or changed otherwise.
    Unit* mutableData()
    {
        if (isShared())
            detach();
        return _block->units;
    }
    void clear();               // gives the buffer back
    void reserve(int capacity); // grows to exactly this size: whoever appends in a loop reserves first
    void reset(int capacity);   // empties the string and keeps, or makes, room
    void resize(int length, Unit fill);
    void truncate(int length);
    void shrinkToFit(); // ignores a slack of up to four units

    // -- assigning ----------------------------------------------------------------------------------------------------

    void assignChars(const Unit* text);
    void assignCharsN(const Unit* text, int count);
    void assignRange(const BasicString& other, int pos, int count);
    void assignAscii(const Char8* text) requires IsWideChar<Unit>;             // bytes widened as signed numbers
    void assignAsciiN(const Char8* text, int count) requires IsWideChar<Unit>; // bytes widened as unsigned numbers

    // -- appending, inserting, removing -------------------------------------------------------------------------------

    void append(const BasicString& other);
    void append(View units); // all of them, whatever they are
    void append(Unit unit) { appendRepeated(unit, 1); }
    void appendChars(const Unit* text);
    void appendCharsN(const Unit* text, int count);
    void appendRange(const BasicString& other, int pos, int count);
    void appendRepeated(Unit unit, int count);
    void appendAscii(const Char8* text) requires IsWideChar<Unit>;
    void appendAsciiN(const Char8* text, int count) requires IsWideChar<Unit>;
    void insert(int pos, const BasicString& other);
    void insertRepeated(int pos, Unit unit, int count);
    void insertChars(int pos, const Unit* text);
    void insertCharsN(int pos, const Unit* text, int count);
    void erase(int pos, int count); // a range without units empties the whole string: callers test the count
    BasicString substr(int pos, int count = INT32_MAX) const;
    void trim(); // spaces and tabs only
    void trimNonLetters() requires IsWideChar<Unit>;

    BasicString& operator+=(const BasicString& other)
    {
        append(other);
        return *this;
    }
    BasicString& operator+=(const Unit* text)
    {
        appendChars(text);
        return *this;
    }
    BasicString& operator+=(Unit unit)
    {
        append(unit);
        return *this;
    }
    friend BasicString operator+(BasicString a, const BasicString& b)
    {
        a.append(b);
        return a;
    }
    friend BasicString operator+(BasicString a, const Unit* b)
    {
        a.appendChars(b);
        return a;
    }

    // -- comparing ----------------------------------------------------------------------------------------------------

    int compare(const BasicString& other) const; // -1, 0, 1 in the order of cstrCompare8, 16 and 32
    uint32_t hashCode() const;                   // h * 31 + unit; bytes count as signed
    bool operator==(const BasicString& other) const { return _block == other._block || view() == other.view(); }
    bool operator==(const Unit* text) const { return view() == View(text); }
    bool operator==(const Char8* ascii) const requires IsWideChar<Unit>;
    bool operator<(const BasicString& other) const { return compare(other) < 0; }

    bool startsWith(const BasicString& prefix) const { return view().starts_with(prefix.view()); }
    bool startsWithChars(const Unit* prefix) const; // true for null, as for the empty text
    bool startsWithAscii(const Char8* prefix) const requires IsWideChar<Unit>;
    bool startsWithIgnoreCase(const BasicString& prefix) const requires IsChar32<Unit>;
    bool endsWith(const BasicString& suffix) const { return view().ends_with(suffix.view()); }
    bool endsWithChars(const Unit* suffix) const;
    bool endsWithAscii(const Char8* suffix) const requires IsWideChar<Unit>;

    // -- searching: the index found, or -1 ----------------------------------------------------------------------------

    int findChar(Unit unit) const { return findCharFrom(unit, 0); }
    int findCharFrom(Unit unit, int start) const;
    int find(const BasicString& needle) const { return findFrom(needle, 0); }
    int findFrom(const BasicString& needle, int start) const;
    int findChars(const Unit* needle) const; // an empty needle: -1 in String8, 0 in the others
    int findCharsFrom(const Unit* needle, int start) const;
    int findLast(const BasicString& needle) const;
    int findLastChars(const Unit* needle) const; // -1 for an empty needle
    int findAscii(const Char8* needle) const requires IsWideChar<Unit>;
    int findAsciiFrom(const Char8* needle, int start) const requires IsWideChar<Unit>;

    // -- splitting, replacing, substituting ---------------------------------------------------------------------------

    // Splits at the first separator; false, and nothing written, unless both parts hold something.
    bool splitPair(const BasicString& separator, BasicString& before, BasicString& after) const requires IsChar32<Unit>;
    bool splitPairChars(const Unit* separator, BasicString& before, BasicString& after) const requires IsChar32<Unit>;
    bool splitPairAscii(const Char8* separator, BasicString& before, BasicString& after) const requires IsChar32<Unit>;
    bool splitIntPair(const BasicString& separator, int& first, int& second) const requires IsChar32<Unit>;

    void replaceRange(int pos, int count, const BasicString& value);
    bool replaceFirst(const BasicString& pattern, const BasicString& replacement); // false when the pattern is absent
    void replaceChar(Unit from, Unit to);
    // Put a value for the first "$n" of a translated message; false when the message has none.
    bool substituteParam(int n, const BasicString& value) requires IsChar32<Unit>;
    bool substituteIntParam(int n, int64_t number) requires IsChar32<Unit>;

    // Cuts a text of `length` or more units at its last space and adds "...".
    void shortenWithEllipsis(int length) requires IsChar32<Unit>;
    void compactSpaces(bool keepLeading, bool keepTrailing, bool joinHyphen) requires IsChar32<Unit>;

    // -- case ---------------------------------------------------------------------------------------------------------

    void toUpperCase() requires(!std::same_as<Unit, Char16>); // String8: ASCII letters only
    void toLowerCase() requires(!std::same_as<Unit, Char16>);
    void capitalizeWords() requires IsChar32<Unit>;
    void toFullWidth() requires IsChar32<Unit>;

    // -- numbers ------------------------------------------------------------------------------------------------------

    static BasicString fromInt(int32_t value);
    static BasicString fromUInt(uint32_t value);
    static BasicString fromInt64(int64_t value);
    static BasicString fromUInt64(uint64_t value);
    void appendNumber(int64_t value);
    void appendHexNumber(uint64_t value); // lower case, without leading zeros

    // True when the text begins with a number that ends there or at a blank. On failure `value` holds what was read.
    bool parseInt(int32_t& value) const requires IsWideChar<Unit>;
    bool parseInt64(int64_t& value) const requires IsWideChar<Unit>;
    bool parseDouble(double& value, Unit decimalPoint = Unit('.')) const requires IsChar32<Unit>;
    // String32: 0 unless the whole text is a number. String8 and String16: the number at the start of the text.
    int32_t toInt() const;
    int64_t toInt64() const requires IsChar8<Unit>;
    double toDouble() const requires IsChar32<Unit>;

private:
    using Block = StringBlock<Unit>;

    static Block* emptyBlock()
    {
        if constexpr (sizeof(Unit) == sizeof(Char8))
            return &emptyStringBlock8;
        else if constexpr (sizeof(Unit) == sizeof(Char16))
            return &emptyStringBlock16;
        else
            return &emptyStringBlock32;
    }
    static void release(Block* block)
    {
        if (--block->refCount == 0)
            freeBlock(block);
    }
    static Block* newBlock(int capacity);
    static void freeBlock(Block* block);

    bool isShared() const { return _block->refCount > 1; }
    void detach();
    void setLength(int length)
    {
        _block->length = length;
        _block->units[length] = 0;
    }
    template <class Source>
    void assignUnits(const Source* text, int count);
    template <class Source>
    void appendUnits(const Source* text, int count);
    BasicString keepAliveFor(const void* text) const;
    void keepOnly(int first, int end);
    Unit* openGap(int pos, int count);

    Block* _block;
};

using String8 = BasicString<Char8>;
using String16 = BasicString<Char16>;
using String32 = BasicString<Char32>;

inline String32 lowerCased(String32 text)
{
    text.toLowerCase();
    return text;
}
