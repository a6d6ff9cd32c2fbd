// The numbers that word processors give to list items and headings. They stand in no text: a document has only a
// pattern for each level, such as "%1.%2." or "Chapter %1", where "%1" is the present number of the first level.
#pragma once

#include <array>
#include <optional>
#include <span>

#include "core/text/string_classes.h"
#include "style/style_codes.h"
#include "worddoc/formatting/list_text.h"

struct ListItem {
    static constexpr int kMaxLevel = 8;

    bool hasPlainLabel() const;       // no more than its own number and punctuation, which a list draws by itself
    ListStyleType drawnStyle() const; // of the numbers that a list draws

    int level = 0;
    uint8_t numberFormat = WordBullet;
    bool isLegal = false; // its label has the levels above in digits
    int number = 1;
    String32 label{};           // "2.1.", "Chapter 3"; empty for a bullet
    bool continuesItem = false; // a further paragraph of the item before it
};

template <class T>
using ByListLevel = std::array<T, ListItem::kMaxLevel + 1>;

// The last of the levels, which have their patterns as labels, with the numbers filled in.
ListItem labelledItem(std::span<const ListItem> levels);

// For a label that the document has written out.
ListItem itemWithLabel(const String32& label, int level);

class ListCounter {
public:
    // The levels above begin with it when they have no number yet, and the deeper ones begin anew.
    ListItem next(int level, std::optional<int> restart);

    ByListLevel<ListItem> firstItems; // with their patterns as labels

private:
    ByListLevel<std::optional<int>> _numbers;
};
