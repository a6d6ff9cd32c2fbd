// A list of different texts, each with a lasting index, found again by hashing: the attribute values of a document.
#pragma once

#include <memory>
#include <vector>

#include "core/text/string_list.h"

class String32IndexedList {
public:
    explicit String32IndexedList(int bucketCount = 0);

    int count() const { return _items.count(); }
    const String32& operator[](int index) const { return _items[index]; }
    const String32List& items() const { return _items; }

    int add(const Char32* text);        // the index of the text, which is appended when it's new
    int find(const Char32* text) const; // -1 when it's absent
    void clear();

    int bucketCount() const { return int(_firstInBucket.size()); }
    void resizeIndex(int bucketCount);

    // Appends the texts of a "STRS" block; false when the block is damaged.
    bool unpackFrom(PackBuffer& buffer);

private:
    void rebuildIndex(int bucketCount);
    int findIn(size_t bucket, const Char32* text) const;
    void record(int item, size_t bucket);
    size_t bucketOf(const Char32* text) const;

    // Items of one bucket are chained by index: _firstInBucket leads to an item, _nextInBucket to the one after it; -1
    // ends.
    String32List _items;
    std::vector<int> _firstInBucket;
    std::vector<int> _nextInBucket;
};
