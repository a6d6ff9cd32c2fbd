/*
 * Parses the sizes in a skin's attributes, fits them to a narrower panel and resolves them against
 * a parent. An int carries its kind along: a negative one counts from the far edge, a positive one
 * with kSkinPercentFlag is a share, the rest are pixels. Scaling comes before resolving, because a
 * resolved share is plain pixels and would be shrunk too.
 */
#include "gui/skin/skin_size.h"

#include <array>

namespace {

// Sums and products of sizes within these limits stay far from overflowing.
constexpr int kMaxPixels = 30000;
// A thousand percent makes 100000 hundredths and pixels end at 30000, so neither reaches the bit
// of the flag.
constexpr int kMaxPercent = 1000;

using SizeParser = std::optional<int> (*)(const String32& text);

std::optional<int> parseNumber(const String32& text, int limit)
{
    int32_t number = 0;
    if (!text.parseInt(number) || number < -limit || number > limit)
        return std::nullopt;
    return number;
}

template <size_t kCount>
std::optional<std::array<int, kCount>> parseList(const String32& text, SizeParser parse)
{
    std::array<int, kCount> sizes{};
    String32 rest = text;
    for (size_t i = 0; i < kCount; ++i) {
        String32 part = rest;
        // The split writes to rest, so it works on a copy; the last part takes what remains.
        if (i + 1 < kCount && !String32(rest).splitPairAscii(",", part, rest))
            return std::nullopt;
        const std::optional<int> size = parse(part);
        if (!size)
            return std::nullopt;
        sizes[i] = *size;
    }
    return sizes;
}

std::optional<Point> parsePair(const String32& text, SizeParser parse)
{
    const auto sizes = parseList<2>(text, parse);
    return sizes ? std::optional(Point{(*sizes)[0], (*sizes)[1]}) : std::nullopt;
}

} // namespace

std::optional<int> parseSkinPixels(const String32& text)
{
    if (text.findChar(U'%') > 0)
        return std::nullopt;
    const int unit = text.findAscii("px");
    return parseNumber(unit > 0 ? text.substr(0, unit) : text, kMaxPixels);
}

std::optional<int> parseSkinSize(const String32& text)
{
    const int unit = text.findChar(U'%');
    if (unit <= 0)
        return parseSkinPixels(text);
    const std::optional<int> percent = parseNumber(text.substr(0, unit), kMaxPercent);
    if (!percent)
        return std::nullopt;
    // "50%" becomes the flag with 5000, "-10%" counts as 90% and "-150%" as 0, since a share can't
    // hold a sign beside its flag.
    const int fromNearEdge = *percent < 0 ? std::max(100 + *percent, 0) : *percent;
    return kSkinPercentFlag | fromNearEdge * 100;
}

std::optional<Point> parseSkinPoint(const String32& text)
{
    return parsePair(text, parseSkinSize);
}

std::optional<Point> parseSkinPixelPoint(const String32& text)
{
    return parsePair(text, parseSkinPixels);
}

std::optional<Rect> parseSkinPixelRect(const String32& text)
{
    const auto sizes = parseList<4>(text, parseSkinPixels);
    return sizes ? std::optional(Rect{(*sizes)[0], (*sizes)[1], (*sizes)[2], (*sizes)[3]}) : std::nullopt;
}

SkinScale::SkinScale(int designWidth, int panelWidth)
{
    // Skins are only shrunk. Otherwise both widths stay 1, which keeps the ratio at 1 and the
    // divisor off zero.
    if (panelWidth < 1 || panelWidth >= designWidth)
        return;
    _designWidth = designWidth;
    _panelWidth = panelWidth;
}

int SkinScale::operator()(int size) const
{
    // Small negative numbers have the flag's bit set too, so the sign has to be tested with it.
    if (size == 0 || (size > 0 && size & kSkinPercentFlag))
        return size;
    // From a width of 1072 to one of 758, 24 becomes 16 and -10 becomes -7.
    const int scaled = int(int64_t(size) * _panelWidth / _designWidth);
    return scaled != 0 ? scaled : size > 0 ? 1 : -1;
}

Rect SkinScale::operator()(const Rect& widths) const
{
    return {(*this)(widths.left), (*this)(widths.top), (*this)(widths.right), (*this)(widths.bottom)};
}

int resolveSkinSize(int size, int extent)
{
    // Negative sizes go first, as the flag test would take them for shares. With an extent of 300,
    // -10 gives 290 and 50% gives 150.
    if (size < 0)
        return extent + size;
    if (size & kSkinPercentFlag)
        return int(int64_t(extent) * (size & ~kSkinPercentFlag) / 10000);
    return size;
}

Point resolveSkinPoint(Point point, const Rect& parent)
{
    return {resolveSkinSize(point.x, parent.width()), resolveSkinSize(point.y, parent.height())};
}
