#include "style/css/selector_memory.h"

#include <algorithm>

#include "core/fingerprint.h"
#include "dom/tree/node.h"

// -- ancestors --------------------------------------------------------------------------------------------------------

void AncestorFilter::moveTo(const ldomNode& element)
{
    const ldomNode* parent = element.parentNode();
    if (!parent || endsAt(parent))
        return;
    if (endsAt(parent->parentNode()))
        return push(*parent);

    // A parent that has just ended is still the last; the one that goes on lies above it.
    const auto isParent = [parent](const Level& level) { return level.nodeIndex == parent->nodeIndex(); };
    if (std::ranges::find_if(_path, isParent) == _path.end())
        return rebuild(parent);
    while (!isParent(_path.back()))
        pop();
    if (!endsAt(parent))
        rebuild(parent);
}

// Also looks at the level above, since the index of a node that was deleted goes to another.
bool AncestorFilter::endsAt(const ldomNode* node) const
{
    if (!node || _path.empty() || _path.back().nodeIndex != node->nodeIndex())
        return false;
    const ldomNode* parent = node->parentNode();
    return parent ? _path.size() > 1 && _path[_path.size() - 2].nodeIndex == parent->nodeIndex() : _path.size() == 1;
}

void AncestorFilter::push(const ldomNode& node)
{
    _keys.clear();
    collectSelectorKeys(node, _keys);
    for (const SelectorKey key : _keys) {
        _slots.push_back(slotOf(key));
        ++_uses[_slots.back()];
    }
    _path.push_back({node.nodeIndex(), uint32_t(_slots.size())});
}

void AncestorFilter::pop()
{
    _path.pop_back();
    for (const size_t rest = _path.empty() ? 0 : _path.back().slotCount; _slots.size() > rest; _slots.pop_back())
        --_uses[_slots.back()];
}

void AncestorFilter::rebuild(const ldomNode* parent)
{
    forget();
    std::vector<const ldomNode*> nodes;
    for (const ldomNode* node = parent; node; node = node->parentNode())
        nodes.push_back(node);
    std::for_each(nodes.rbegin(), nodes.rend(), [this](const ldomNode* node) { push(*node); });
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
