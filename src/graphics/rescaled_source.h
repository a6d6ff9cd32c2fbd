// Another buffer seen at another size, row by row: what copyRescaled draws, whatever the depth of either buffer.
// Colours are interpolated unless both sides shrink; then they are averages over the area that a pixel covers.
#pragma once

#include <cstdint>
#include <vector>

#include "core/basic_types.h"

class LVDrawBuf;

class RescaledSource {
public:
    // Both sides are at least 1. The source must stay as it is meanwhile.
    RescaledSource(const LVDrawBuf& source, int width, int height);

    bool isAveraged() const { return _averaged; }
    // The colours of the columns first .. end - 1 of row y go to colors[0] and on.
    void readRow(int y, int first, int end, Color32* colors);

private:
    void interpolateRow(int y, int first, int end, Color32* colors);
    void averageRow(int y, int first, int end, Color32* colors);
    const Color32* sourceRow(int y);

    const LVDrawBuf& _source;
    int _sourceWidth;
    int _sourceHeight;
    int _width;
    int _height;
    bool _averaged;

    // The two source rows read last: neighbouring rows of the picture need the same ones.
    struct Row {
        int y = -1;
        std::vector<Color32> colors;
    };
    Row _rows[2];
    std::vector<uint64_t> _sums; // of red, green and blue, for each column of an averaged row
};
