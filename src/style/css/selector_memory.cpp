/*
 * Keeps a counted set of the keys found on an element's ancestors, and a table of answers to
 * earlier searches. moveTo() fits the path to the element's parent by popping levels that no
 * longer lie above it and pushing the missing ones, and a pop takes back what its push counted.
 */
#include "style/css/selector_memory.h"

#include <algorithm>

#include "core/fingerprint.h"
#include "dom/tree/node.h"

// -- ancestors --------------------------------------------------------------------------------------------------------

void AncestorFilter::moveTo(const ldomNode& element)
{
    // Climbs to the nearest ancestor that the path still holds; for the next sibling that is the
    // parent at once, and nothing is pushed. The ancestors on the way are met from the bottom up,
    // so the pushes run backwards.
    _missing.clear();
    const ldomNode* node = element.parentNode();
    for (; node && !popTo(*node); node = node->parentNode())
        _missing.push_back(node);
    if (!node)
        forget();
    std::for_each(_missing.rbegin(), _missing.rend(), [this](const ldomNode* ancestor) { push(*ancestor); });
}

// Whether the path ends with the node afterwards.
bool AncestorFilter::popTo(const ldomNode& node)
{
    const auto isNode = [&node](const Level& level) { return level.nodeIndex == node.nodeIndex(); };
    const auto found = std::find_if(_path.rbegin(), _path.rend(), isNode);
    if (found == _path.rend())
        return false;
    while (!isNode(_path.back()))
        pop();
    // When endsAt() refuses, the stale level stays for now: moveTo() climbs on and either pops it
    // at a higher ancestor or forgets the path.
    return endsAt(node);
}

// Also looks at the level above, since the index of a node that was deleted goes to another.
bool AncestorFilter::endsAt(const ldomNode& node) const
{
    const ldomNode* parent = node.parentNode();
    return parent ? _path.size() > 1 && _path[_path.size() - 2].nodeIndex == parent->nodeIndex() : _path.size() == 1;
}

void AncestorFilter::push(const ldomNode& node)
{
    _keys.clear();
    collectSelectorKeys(node, _keys);
    if (node.nameId() == ElementId::table) {
        for (const ldomAttributeEntry& attribute : node.attributeEntries())
            _keys.push_back(tableKeyOf(attribute.nameId));
    }
    for (const SelectorKey key : _keys) {
        _slots.push_back(slotOf(key));
        ++_uses[_slots.back()];
    }
    _path.push_back({node.nodeIndex(), uint32_t(_slots.size())});
}

void AncestorFilter::pop()
{
    _path.pop_back();
    // slotCount is a running total: levels with 3 and 2 keys store 3 and 5, so popping the second
    // cuts _slots back to 3.
    for (const size_t rest = _path.empty() ? 0 : _path.back().slotCount; _slots.size() > rest; _slots.pop_back())
        --_uses[_slots.back()];
}

void AncestorFilter::forget()
{
    while (!_path.empty())
        pop();
}

// -- searches ---------------------------------------------------------------------------------------------------------

size_t RememberedSearches::Hash::operator()(const Key& key) const
{
    Fingerprint fingerprint;
    // visibleBox is left out, so keys that differ only there share a hash and are told apart by
    // operator==.
    fingerprint.add(key.parent, key.search);
    return size_t(fingerprint.bits);
}

std::optional<RememberedSearches::Answer> RememberedSearches::find(const Key& key) const
{
    if (_answers.empty())
        return std::nullopt;
    const auto found = _answers.find(key);
    return found == _answers.end() ? std::nullopt : std::optional(found->second);
}

void RememberedSearches::remember(const Key& key, Answer answer)
{
    constexpr size_t kMaxAnswers = 1 << 16; // a few megabytes, which only a page made to hold us up ever takes
    if (_answers.size() >= kMaxAnswers)
        _answers.clear(); // most are about elements that have ended
    _answers.insert_or_assign(key, answer);
}
