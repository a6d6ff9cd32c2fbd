/*
 * Paints the battery pictures as rows of XPM characters and turns each into an image. Every
 * picture starts from the same empty battery, over which either the flash or some bars are
 * painted, and its rows then follow a common XPM header. Each row must stay 36 characters long, as
 * that header says.
 */
#include "app/battery_icons.h"

#include <array>
#include <string>

#include "graphics/images/image_factory.h"

namespace {

using Picture = std::array<std::string, 19>;

constexpr const char* kXpmHead[] = {"36 19 4 1", "0 c #000000", "o c #AAAAAA", ". c #FFFFFF", "  c None"};
constexpr int kWidth = 36;
constexpr char kBlack = '0';
constexpr char kGray = 'o';
constexpr char kWhite = '.';

// Right and bottom are exclusive. With its outline of one pixel the body covers columns 3 to 35
// and rows 0 to 18, which just fits the picture.
constexpr Rect kBody{4, 1, 35, 18};
constexpr Rect kTerminal{1, 5, 5, 14};
constexpr Rect kBars[] = {{27, 3, 33, 16}, {20, 3, 26, 16}, {13, 3, 19, 16}, {6, 3, 12, 16}}; // in the order they fill

constexpr Point kFlashPlace{8, 5};
// clang-format off
constexpr std::string_view kFlash[] = {
    "..........00...........",
    "..........0000.........",
    "000.......000000.......",
    "..00000...00000000.....",
    "....000000000000000....",
    ".....00000000...00000..",
    ".......000000.......000",
    ".........0000..........",
    "...........00..........",
};
// clang-format on

void fill(Picture& picture, const Rect& area, char color, int outset = 0)
{
    for (int y = area.top - outset; y < area.bottom + outset; ++y)
        std::fill_n(&picture[size_t(y)][size_t(area.left - outset)], area.width() + 2 * outset, color);
}

// Outlined in white, so that it shows on a dark page too.
Picture emptyBattery()
{
    Picture picture;
    picture.fill(std::string(kWidth, ' '));
    for (const Rect& part : {kBody, kTerminal})
        fill(picture, part, kWhite, 1);
    // Black goes on only after both outlines: the parts overlap, and the terminal's outline would
    // wipe out part of the body's left edge.
    for (const Rect& part : {kBody, kTerminal})
        fill(picture, part, kBlack);
    fill(picture, kBody, kWhite, -1);
    return picture;
}

Picture chargingBattery()
{
    Picture picture = emptyBattery();
    for (size_t y = 0; y < std::size(kFlash); ++y)
        picture[kFlashPlace.y + y].replace(kFlashPlace.x, kFlash[y].size(), kFlash[y]);
    return picture;
}

Picture batteryWith(size_t halfBars)
{
    Picture picture = emptyBattery();
    // Three halves paint the first bar grey, then black, and the second one grey.
    for (size_t half = 0; half < halfBars; ++half)
        fill(picture, kBars[half / 2], half % 2 == 0 ? kGray : kBlack);
    return picture;
}

ImageSourceRef imageOf(const Picture& picture)
{
    std::vector<const char*> lines(std::begin(kXpmHead), std::end(kXpmHead));
    for (const std::string& row : picture)
        lines.push_back(row.c_str());
    return makeXpmImageSource(lines);
}

} // namespace

ImageSourceRefArray makeBatteryIcons()
{
    // With the charging picture first, the one for n half bars is at index n + 1.
    ImageSourceRefArray icons{imageOf(chargingBattery())};
    for (size_t halfBars = 0; halfBars <= 2 * std::size(kBars); ++halfBars)
        icons.push_back(imageOf(batteryWith(halfBars)));
    return icons;
}
