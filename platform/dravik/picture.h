// A gray picture of one byte a pixel, 0 being black: the screen's buffer, the panel and every box are one.
// Whatever is drawn is cut off at its edges.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace dravik {

constexpr uint8_t kBlack = 0;
constexpr uint8_t kWhite = 255;

uint8_t grayOf(int color);

struct Area {
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;

    int right() const { return x + width; }
    int bottom() const { return y + height; }
    bool contains(int px, int py) const { return px >= x && px < right() && py >= y && py < bottom(); }
    Area inset(int by) const { return {x + by, y + by, width - 2 * by, height - 2 * by}; }
    Area within(const Area& other) const;
};

class Picture {
public:
    Picture() = default;
    Picture(int width, int height); // white
    static Picture unpack(const uint8_t* bytes, int depth, int width, int height, int rowBytes);

    int width() const { return _width; }
    int height() const { return _height; }
    Area bounds() const { return {0, 0, _width, _height}; }
    bool isEmpty() const { return _pixels.empty(); }
    uint8_t* row(int y) { return _pixels.data() + size_t(y) * size_t(_width); }
    const uint8_t* row(int y) const { return _pixels.data() + size_t(y) * size_t(_width); }

    void fill(const Area& area, uint8_t gray);
    void frame(const Area& area, int thickness, uint8_t gray);
    void blend(int x, int y, uint8_t gray, int opacity); // 0 to 255
    void draw(int x, int y, const Picture& source);
    void drawPacked(const Area& area, const uint8_t* bytes, int depth, int rowBytes);

    Picture part(const Area& area) const; // white where it lies outside
    Picture scaled(int width, int height) const;
    Picture turnedLeft() const;

    [[nodiscard]] bool savePng(const std::string& path) const;

private:
    Picture transposedAndScaled(int height) const;

    int _width = 0;
    int _height = 0;
    std::vector<uint8_t> _pixels;
};

// The bytes of a row of pixels in the packing that dravik.h tells.
int packedRowBytes(int width, int depth);

} // namespace dravik
