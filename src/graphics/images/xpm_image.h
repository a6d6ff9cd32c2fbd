// An icon kept in the program as lines of text: "width height colours 1", a line for each colour such as "x c #FF0000",
// and the rows, one character a pixel. A malformed one is 0 x 0 pixels large.
#pragma once

#include <array>
#include <span>
#include <string>

#include "graphics/images/image_source.h"

class LVXPMImageSource : public LVImageSource {
public:
    explicit LVXPMImageSource(std::span<const char* const> lines);

    int imageWidth() const override { return _width; }
    int imageHeight() const override { return _height; }
    bool decodeTo(LVImageDecoderCallback* callback) override;

private:
    bool parse(std::span<const char* const> lines);

    int _width = 0;
    int _height = 0;
    std::string _pixels;                   // row after row
    std::array<Color32, 128> _colors = {}; // by character
};
