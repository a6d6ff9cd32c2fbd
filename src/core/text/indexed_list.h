// A list of different texts, each with a lasting index, found again by hashing: the attribute values of a document.
//
// A book can have hundreds of thousands of them, and asks for few: they lie as UTF-8 in a few large pieces.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/text/string_classes.h"

class PackBuffer;

class String32IndexedList {
public:
    explicit String32IndexedList(int bucketCount = 0);

    int count() const { return int(_ends.size()); }
    String32 operator[](int index) const;
    std::string_view utf8At(int index) const; // good until a text is added

    int add(const Char32* text);        // the index of the text, which is appended when it's new
    int find(const Char32* text) const; // -1 when it's absent
    void clear();

    int bucketCount() const { return int(_firstInBucket.size()); }
    void resizeIndex(int bucketCount);

    // Writes a part of the list as a "STRS" block, the form that String32List has too.
    void packRangeInto(PackBuffer& buffer, int first, int end) const;
    // Appends the texts of such a block, which the list doesn't hold yet; false when the block is damaged.
    bool unpackFrom(PackBuffer& buffer);

private:
    int findUtf8(std::string_view utf8, size_t hash) const;
    int append(std::string_view utf8, size_t hash);
    void rebuildIndex(int bucketCount);
    void record(int item, size_t hash);

    std::vector<std::string> _pieces; // of as many texts each, one behind the other
    std::vector<uint32_t> _ends;      // where each text ends in its piece

    // Items of one bucket are chained by index: _firstInBucket leads to an item, _nextInBucket to the one after it; -1
    // ends.
    std::vector<int> _firstInBucket;
    std::vector<int> _nextInBucket;
};
