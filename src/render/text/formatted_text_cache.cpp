#include "render/text/formatted_text_cache.h"

#include <algorithm>

#include "render/text/formatted_text.h"

struct FormattedTextCache::Entry {
    const ldomNode* node;
    LVRef<FormattedText> text;
};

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
    if (count() == _capacity)
        _entries.erase(_entries.begin());
    _entries.push_back({node, std::move(text)});
}

void FormattedTextCache::remove(const ldomNode* node)
{
    if (const auto entry = entryOf(node); entry != _entries.end())
        _entries.erase(entry);
}

void FormattedTextCache::clear()
{
    _entries.clear();
}

int FormattedTextCache::count() const
{
    return int(_entries.size());
}

void FormattedTextCache::setCapacity(int capacity)
{
    _capacity = std::clamp(capacity, 1, kMaxCapacity);
    if (count() > _capacity)
        _entries.erase(_entries.begin(), _entries.end() - _capacity);
}

std::vector<FormattedTextCache::Entry>::iterator FormattedTextCache::entryOf(const ldomNode* node)
{
    return std::find_if(_entries.begin(), _entries.end(), [node](const Entry& entry) { return entry.node == node; });
}
