/*
 * Keeps the texts in one vector, in order of use, beside a running sum of their sizes. A hit in
 * find moves its entry to the back, where store also puts new ones, and makeRoom drops entries
 * from the front. A lookup scans the vector. Whatever adds or drops an entry has to change _bytes
 * with it, or the limit drifts.
 */
#include "render/text/formatted_text_cache.h"

#include <algorithm>
#include <span>

#include "render/text/formatted_text.h"

struct FormattedTextCache::Entry {
    const ldomNode* node;
    LVRef<FormattedText> text;
    size_t bytes;
};

namespace {

size_t bytesOf(const TextFormatter& text)
{
    return std::span(text.text).size_bytes() + std::span(text.sources).size_bytes() +
           std::span(text.words).size_bytes() + std::span(text.lines).size_bytes();
}

} // namespace

FormattedTextCache::FormattedTextCache() = default;
FormattedTextCache::~FormattedTextCache() = default;

LVRef<FormattedText> FormattedTextCache::find(const ldomNode* node)
{
    const auto entry = entryOf(node);
    if (entry == _entries.end())
        return {};
    std::rotate(entry, entry + 1, _entries.end());
    return _entries.back().text;
}

void FormattedTextCache::store(const ldomNode* node, LVRef<FormattedText> text)
{
    remove(node);
    const size_t bytes = bytesOf(*text->formatter());
    _entries.push_back({node, std::move(text), bytes});
    _bytes += bytes;
    makeRoom();
}

void FormattedTextCache::remove(const ldomNode* node)
{
    if (const auto entry = entryOf(node); entry != _entries.end()) {
        _bytes -= entry->bytes;
        _entries.erase(entry);
    }
}

void FormattedTextCache::clear()
{
    _entries.clear();
    _bytes = 0;
}

int FormattedTextCache::count() const
{
    return int(_entries.size());
}

void FormattedTextCache::setCapacity(int capacity)
{
    _capacity = std::clamp(capacity, 1, kMaxCapacity);
    makeRoom();
}

void FormattedTextCache::makeRoom()
{
    const auto isTooMuch = [this] {
        // With texts of 20 MB and 5 MB the sum without the largest is 5 MB, below the limit, so
        // both stay. The first comparison also guards the search for the largest, which needs an
        // entry: the sum of an empty cache is 0.
        return _bytes > kMaxBytes && _bytes - std::ranges::max(_entries, {}, &Entry::bytes).bytes > kMaxBytes;
    };
    while (count() > _capacity || isTooMuch()) {
        _bytes -= _entries.front().bytes;
        _entries.erase(_entries.begin());
    }
}

std::vector<FormattedTextCache::Entry>::iterator FormattedTextCache::entryOf(const ldomNode* node)
{
    return std::find_if(_entries.begin(), _entries.end(), [node](const Entry& entry) { return entry.node == node; });
}
