// The formatted text of the final blocks used last, for drawing and hit testing to find again. The document clears it
// whenever a setting changes that formatting depends on.
//
// Some books have a whole chapter in each paragraph, with line breaks in it: hundreds of those would fill the device's
// memory. So there is a limit to what the texts take together. The largest is held besides it: one that is as long as a
// book is needed for each page.
#pragma once

#include <cstddef>
#include <vector>

#include "core/ref.h"

class FormattedText;
class ldomNode;

class FormattedTextCache {
public:
    static constexpr int kMaxCapacity = 256;
    static constexpr size_t kMaxBytes = 8 * 1024 * 1024;

    FormattedTextCache();
    ~FormattedTextCache();

    // An empty handle when the node's text is not here.
    LVRef<FormattedText> find(const ldomNode* node);
    // When the cache is full, the texts that were used longest ago make room.
    void store(const ldomNode* node, LVRef<FormattedText> text);
    void remove(const ldomNode* node);
    void clear();

    int count() const;
    int capacity() const { return _capacity; }
    void setCapacity(int capacity); // kept within 1 to kMaxCapacity

private:
    struct Entry;

    std::vector<Entry>::iterator entryOf(const ldomNode* node);
    void makeRoom();

    std::vector<Entry> _entries; // the one used last is the last
    size_t _bytes = 0;           // of all entries
    int _capacity = kMaxCapacity;
};
