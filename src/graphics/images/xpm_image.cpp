/*
 * Reads an icon from lines of text once, in the constructor, and keeps its pixels as characters
 * beside a table of colours. Decoding then only looks each character up in that table. When
 * parsing fails the size is set back to 0 x 0, so whatever was stored by then is not shown.
 */
#include "graphics/images/xpm_image.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <string_view>
#include <vector>

namespace {

constexpr int kMaxSide = 254;
constexpr int kMaxColors = 254;

bool parseColor(std::string_view text, Color32& color)
{
    if (text.starts_with('#')) {
        text.remove_prefix(1);
        // Six digits leave the top byte 0, which is opaque. Text without a leading hexadecimal
        // digit fails, as does a number too large for the colour.
        return std::from_chars(text.data(), text.data() + text.size(), color, 16).ec == std::errc();
    }
    constexpr struct {
        std::string_view name;
        Color32 color;
    } kNamedColors[] = {{"None", 0xFF000000}, {"White", 0xFFFFFF}};
    // Upper and lower case must match.
    const auto* named = std::find_if(std::begin(kNamedColors), std::end(kNamedColors),
                                     [text](const auto& entry) { return entry.name == text; });
    color = named != std::end(kNamedColors) ? named->color : 0; // any other name is black
    return true;
}

} // namespace

LVXPMImageSource::LVXPMImageSource(std::span<const char* const> lines)
{
    if (!parse(lines))
        _width = _height = 0;
}

bool LVXPMImageSource::parse(std::span<const char* const> lines)
{
    int colorCount = 0;
    int charsPerPixel = 0;
    // Writes straight into the size members, which is why the constructor resets them on failure.
    if (lines.empty() || sscanf(lines[0], "%d %d %d %d", &_width, &_height, &colorCount, &charsPerPixel) != 4)
        return false;
    const auto isValidSide = [](int side) { return side >= 1 && side <= kMaxSide; };
    // The ranges are tested first, so the sum of lines can't overflow or turn negative. Further
    // lines are ignored.
    if (!isValidSide(_width) || !isValidSide(_height) || colorCount < 2 || colorCount > kMaxColors ||
        charsPerPixel != 1 || lines.size() < size_t(1 + colorCount + _height))
        return false;

    for (int i = 0; i < colorCount; ++i) {
        const std::string_view line = lines[size_t(1 + i)];
        Color32 color = 0;
        if (line.size() < 4 || line.substr(1, 3) != " c " || !parseColor(line.substr(4), color))
            return false;
        if (i == 0)
            _colors.fill(color); // also of characters that are not listed
        // The mask keeps the index inside the 128 entries, and decodeTo must use the same one. A
        // character listed twice has its last colour.
        _colors[line[0] & 0x7F] = color;
    }
    for (const char* row : lines.subspan(size_t(1 + colorCount), size_t(_height))) {
        const std::string_view characters = row;
        // Longer rows are cut and shorter ones refused, so _pixels holds exactly width times
        // height characters, on which decodeTo relies to find a row.
        if (characters.size() < size_t(_width))
            return false;
        _pixels += characters.substr(0, size_t(_width));
    }
    return true;
}

bool LVXPMImageSource::decodeTo(LVImageDecoderCallback* callback)
{
    if (!callback)
        return true;
    callback->beginDecode(*this);
    std::vector<Color32> colors(size_t(_width), 0);
    for (int y = 0; y < _height; ++y) {
        const auto row = _pixels.begin() + y * _width;
        std::transform(row, row + _width, colors.begin(), [this](char character) { return _colors[character & 0x7F]; });
        if (!callback->lineDecoded(*this, y, colors.data()))
            break;
    }
    // Also reached when the callback stops early, which counts as success.
    callback->endDecode(*this, false);
    return true;
}
