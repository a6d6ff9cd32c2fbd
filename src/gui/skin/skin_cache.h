// ZRSkinCache: the few things of a skin that were asked for last, by name. Empty handles are kept like any other.
#pragma once

#include <algorithm>
#include <vector>

#include "core/text/string_classes.h"

template <class Handle>
class ZRSkinCache {
public:
    explicit ZRSkinCache(size_t capacity) : _capacity(capacity) {}

    // The handle kept under the name; without one, what make() gives takes the place of the least recently used.
    template <class Make>
    Handle get(const String32& name, Make make)
    {
        const auto found =
            std::find_if(_entries.begin(), _entries.end(), [&](const Entry& entry) { return entry.name == name; });
        if (found != _entries.end()) {
            std::rotate(found, found + 1, _entries.end());
            return _entries.back().handle;
        }
        const Handle handle = make();
        if (_entries.size() == _capacity)
            _entries.erase(_entries.begin());
        _entries.push_back({name, handle});
        return handle;
    }

    void clear() { _entries.clear(); }

private:
    struct Entry {
        String32 name;
        Handle handle;
    };

    size_t _capacity;
    std::vector<Entry> _entries; // the most recently used one last
};
