// Growable lists of strings: font names, search words, lines of a text, the parts of a split one.
#pragma once

#include "core/arrays.h"
#include "core/text/string_classes.h"

class PackBuffer;

// What both lists share. A list grows by 65 items at a time.
template <class String>
class StringListBase {
public:
    int count() const { return _items.count(); }
    int capacity() const { return _items.capacity(); }
    bool isEmpty() const { return count() == 0; }
    const String& operator[](int index) const { return _items[index]; }
    String& operator[](int index) { return _items[index]; }
    const String* begin() const { return _items.begin(); }
    const String* end() const { return _items.end(); }

    int add(const String& text);            // the new item's index
    void removeRange(int index, int count); // a range that isn't wholly inside changes nothing
    void clear() { _items.clear(); }
    void reserveMore(int count);

    // Appends the parts between the separators; a separator at the very end adds no empty part.
    void splitByString(const String& text, const String& separator);

protected:
    LVValueArray<String> _items;
};

class String32List : public StringListBase<String32> {
public:
    using Comparator = int (*)(const String32& a, const String32& b);

    void insertAt(int index, const String32& text); // an index outside the list appends
    bool contains(const String32& text) const;

    void sort(); // by code points
    void sortWith(Comparator comparator);

    // Append the parts between the separators, empty ones too. `compact` collapses white space in each part and leaves
    // out the parts that end up empty.
    void splitByChar(const String32& text, Char32 separator, bool compact);
    void splitByStringTrimmed(const String32& text, const String32& separator, bool compact);

    void packInto(PackBuffer& buffer) const; // as a "STRS" block

private:
    void addPart(String32 part, bool compact);
};

class String8List : public StringListBase<String8> {
public:
    bool equals(const String8List& other) const;
    bool differs(const String8List& other) const { return !equals(other); }
    uint32_t hashCode() const;
};
