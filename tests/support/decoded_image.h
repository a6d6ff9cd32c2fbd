// Decodes an image source and keeps what it delivered.
#pragma once

#include <gtest/gtest.h>

#include <map>
#include <vector>

#include "graphics/images/image_source.h"

// Runs the whole decode inside the constructor and keeps what the callbacks deliver, so that a
// test only reads the fields afterwards. Rows are stored by number and may arrive in any order,
// while rowOrder keeps the order of arrival, repeats included.
class DecodedImage : public LVImageDecoderCallback {
public:
    // Decoding belongs in the body: by then the members that the callbacks use, _source among
    // them, are initialised.
    explicit DecodedImage(const ImageSourceRef& source) : _source(source) { succeeded = source->decodeTo(this); }

    void beginDecode(LVImageSource& source) override
    {
        EXPECT_EQ(&source, _source.get());
        ++beginCount;
    }
    bool lineDecoded(LVImageSource& source, int row, const Color32* pixels) override
    {
        EXPECT_EQ(&source, _source.get());
        EXPECT_TRUE(row >= 0 && row < source.imageHeight()) << "row " << row;
        rowOrder.push_back(row);
        rows[row].assign(pixels, pixels + source.imageWidth());
        return true;
    }
    void endDecode(LVImageSource& source, bool failed) override
    {
        EXPECT_EQ(&source, _source.get());
        ++endCount;
        endedWithFailure = failed;
    }

    // Throws std::out_of_range for a row that was never delivered.
    Color32 at(int x, int y) const { return rows.at(y).at(size_t(x)); }

    bool succeeded;
    int beginCount = 0;
    int endCount = 0;
    bool endedWithFailure = false;
    std::vector<int> rowOrder;
    std::map<int, std::vector<Color32>> rows;

private:
    ImageSourceRef _source;
};
