// The floats that reach into one paragraph, in the paragraph's coordinates: made by block layout, read by the text
// formatter, which hands back the floats it places itself. A paragraph is formatted again long after layout, so its
// render box keeps the intrusion: as up to five float elements, or as a footprint of the two top corners.
#pragma once

#include <array>
#include <cstdint>
#include <span>

class BlockFlowState;
class ldomNode;

struct FloatIntrusionEntry {
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;
    bool isRight = false;
    int innerShift = 0; // the float's margin on the side that faces the text

    bool operator==(const FloatIntrusionEntry&) const = default;
};

class FloatIntrusion {
public:
    static constexpr int kMaxEntries = 5;

    FloatIntrusion() = default; // nothing intrudes, until loadFromNode
    // For content that lies x and rightInset inside the edges of the flow's level, and y below its position.
    FloatIntrusion(BlockFlowState& flow, int x, int rightInset, int y);

    void saveToNode(ldomNode* node) const;
    void loadFromNode(ldomNode* node, int width);

    std::span<const FloatIntrusionEntry> entries() const { return std::span(_entries).first(size_t(_entryCount)); }
    // How far floats reach in at the paragraph's top: from the left edge, or as a negative number from the right one.
    int topFloatsReach(int width, bool fromRight) const;

    // When true, the paragraph doesn't grow to hold its own floats: the formatter passes each to addFloat.
    bool handFloatsToFlow() const { return _handFloatsToFlow; }
    void addFloat(int x, int y, int width, int height, bool isRight, ldomNode* floatNode);
    int overflowTop() const { return _overflowTop; }       // the smallest y that those floats reach, 0 at most
    int overflowBottom() const { return _overflowBottom; } // the largest, 0 at least

private:
    // What all floats of one side take together.
    struct Corner {
        int width = 0;
        int height = 0;
        int level = 0; // the lowest top: no later float may stand above it
    };

    bool takeExactFloats(int left, int top, int width);
    void takeFootprint(int left, int top, int width);
    void addEntriesOfFootprint(int width);
    void addEntriesOfFloatNodes(ldomNode* node, int count, int width);
    void addEntry(const FloatIntrusionEntry& entry) { _entries[size_t(_entryCount++)] = entry; }

    BlockFlowState* _flow = nullptr; // null when loaded
    int _x = 0;
    int _y = 0;
    int _overflowTop = 0;
    int _overflowBottom = 0;
    bool _handFloatsToFlow = false;

    bool _useFloatNodes = false;
    std::array<uint32_t, kMaxEntries> _floatNodes{}; // one for each entry
    Corner _left;
    Corner _right;

    std::array<FloatIntrusionEntry, kMaxEntries> _entries{};
    int _entryCount = 0;
};

// The space of a laid-out float box of that width between its content and the side that faces the text.
int floatInnerShift(ldomNode* floatBox, int width, bool isRight);
