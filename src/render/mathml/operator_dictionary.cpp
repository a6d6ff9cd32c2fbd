/*
 * Looks up an operator's entry for a given form by binary search in the sorted dictionary.
 */
#include "render/mathml/operator_dictionary.h"

#include <algorithm>
#include <array>

namespace {

using Key = std::array<char32_t, OperatorDictEntry::kMaxLength>;

Key keyOf(const OperatorDictEntry& entry)
{
    return {entry.text[0], entry.text[1], entry.text[2]};
}

} // namespace

const OperatorDictEntry* findOperator(std::u32string_view text, OperatorForm form)
{
    // The zeros behind a short text match those in the entries: two characters leave the third 0.
    Key key = {};
    if (text.size() > key.size())
        return nullptr;
    std::ranges::copy(text, key.begin());

    // Entries with the same text are neighbours, so the scan can stop at the first other text.
    for (auto entry = std::ranges::lower_bound(operatorDictionary, key, {}, keyOf);
         entry != operatorDictionary.end() && keyOf(*entry) == key; ++entry) {
        if (entry->form == form)
            return &*entry;
    }
    return nullptr;
}
