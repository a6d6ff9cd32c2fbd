// Another buffer seen at another size, row by row: what copyRescaled draws, whatever the depth of either buffer.
// Colours are interpolated unless both sides shrink; then they are averages over the area that a pixel covers.
#pragma once

#include <cstdint>
#include <vector>

#include "core/basic_types.h"

class LVDrawBuf;

class RescaledSource {
public:
    // The source fills `place`, of which `visible` is read. None of the three is empty, and the source stays as it is
    // meanwhile.
    RescaledSource(const LVDrawBuf& source, const Rect& place, const Rect& visible);

    bool isAveraged() const { return _averaged; }
    // The colours of row y of the visible part.
    void readRow(int y, Color32* colors);

private:
    int sourceTopOf(int y) const;
    void interpolateRow(int y, Color32* colors);
    void averageRow(int y, Color32* colors);
    const Color32* sourceRow(int y);

    const LVDrawBuf& _source;
    const int _sourceWidth;
    const int _sourceHeight;
    const Rect _place;
    const bool _averaged;
    // Where each visible column begins in the source, and where the last one ends. In 1/16 pixel, as all positions.
    std::vector<int> _columns;

    // The two source rows read last: neighbouring rows of the picture need the same ones.
    struct Row {
        int y = -1;
        std::vector<Color32> colors;
    };
    Row _rows[2];
    std::vector<uint64_t> _sums; // of red, green and blue, for each column of an averaged row
};
