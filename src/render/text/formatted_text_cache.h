// The formatted text of the final blocks used last, for drawing and hit testing to find again. The document clears it
// whenever a setting changes that formatting depends on.
#pragma once

#include <cstdint>
#include <vector>

#include "core/ref.h"

class FormattedText;
class ldomNode;

class FormattedTextCache {
public:
    static constexpr int kMaxCapacity = 256;

    FormattedTextCache();
    ~FormattedTextCache();

    // An empty handle when the node's text is not here.
    LVRef<FormattedText> find(const ldomNode* node);
    // When the cache is full, the text that was used longest ago makes room.
    void store(const ldomNode* node, LVRef<FormattedText> text);
    void remove(const ldomNode* node);
    void clear();

    int count() const;
    int capacity() const { return _capacity; }
    void setCapacity(int capacity); // kept within 1 to kMaxCapacity

private:
    struct Entry;

    std::vector<Entry>::iterator entryOf(const ldomNode* node);

    std::vector<Entry> _entries; // the one used last is the last
    int _capacity = kMaxCapacity;
};
