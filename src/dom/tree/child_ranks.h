// Children by name and rank, as positions count them: "p[1234]" is the 1234th "p" among the children of its parent.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <span>
#include <vector>

class ldomNode;

// Where `wanted` stands, searched outwards from `start`; -1 when nowhere.
int findOutwards(std::span<const uint32_t> indexes, uint32_t wanted, size_t start);

// The children of one element, each under its name's id; texts have the id 0.
class ChildRanks {
public:
    ChildRanks() = default;
    // With `throughBoxes`, the children of wrappers and pseudo-elements stand in their place.
    ChildRanks(const ldomNode& parent, bool throughBoxes);

    bool isOf(const ldomNode& parent, bool throughBoxes) const;
    size_t childCount() const { return _childCount; }

    // Ranks count from 1. Null, or 0, when there is no such child.
    ldomNode* childOfRank(uint16_t nameId, int rank) const;
    int rankOf(const ldomNode& child);

private:
    struct Namesakes {
        std::vector<uint32_t> nodeIndexes;
        size_t lastFound = 0; // whoever asks for ranks is mostly walking along
    };

    void addChildrenOf(const ldomNode& element);

    const ldomNode* _parent = nullptr;
    bool _throughBoxes = false;
    size_t _childCount = 0;
    std::map<uint16_t, Namesakes> _namesakes;
};

// Of an element and, with `throughBoxes`, of the wrappers and pseudo-elements among its children. Good until the next
// call.
//
// The few largest are remembered: a chapter among thousands would otherwise have to ask all those before it for their
// names, and each of them may have to be brought back from the cache file.
ChildRanks& childRanksOf(const ldomNode& parent, bool throughBoxes);

// Whenever an element gets other children or another name, and when nodes go.
void forgetChildRanks();
