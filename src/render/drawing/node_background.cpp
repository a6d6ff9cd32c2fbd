#include "render/drawing/node_background.h"

#include "core/text/string_convert.h"
#include "dom/document.h"
#include "graphics/draw_buf.h"
#include "graphics/images/image_factory.h"
#include "render/mathml/radical_sign.h"
#include "style/style_metrics.h"
#include "style/style_record.h"

namespace {

constexpr int kMaxTileLength = 1 << 15; // a row of the tile is held in memory

struct TileSize {
    int width = 0;
    int height = 0;

    bool operator==(const TileSize&) const = default;
};

int scaled(int length, int64_t numerator, int denominator)
{
    return int(std::min<int64_t>(length * numerator / denominator, kMaxTileLength));
}

// As large as fits into the box, or as small as covers it.
TileSize fittedSize(TileSize image, const Rect& box, bool cover)
{
    constexpr int kOne = 1024;
    const int64_t widthRatio = int64_t(box.width()) * kOne / image.width;
    const int64_t heightRatio = int64_t(box.height()) * kOne / image.height;
    if (cover ? heightRatio < widthRatio : widthRatio < heightRatio)
        return {box.width(), scaled(image.height, widthRatio, kOne)};
    return {scaled(image.width, heightRatio, kOne), box.height()};
}

TileSize tileSizeOf(ldomNode* node, const StyleRecord& style, TileSize image, const Rect& box)
{
    const auto [widthWish, heightWish] = style.backgroundSize;
    if (widthWish == heightWish && (widthWish.is(LengthKeyword::contain) || widthWish.is(LengthKeyword::cover)))
        return fittedSize(image, box, widthWish.is(LengthKeyword::cover));

    const int width = std::min(lengthToPixels(node, widthWish, box.width()), kMaxTileLength);
    const int height = std::min(lengthToPixels(node, heightWish, box.height()), kMaxTileLength);
    if (width == 0 && height == 0)
        return image;
    return {width != 0 ? width : scaled(image.width, height, image.height),
            height != 0 ? height : scaled(image.height, width, image.width)};
}

enum class Anchor { Start, Center, End };

struct Anchors {
    Anchor horizontal = Anchor::Start;
    Anchor vertical = Anchor::Start;
};

Anchors anchorsOf(BackgroundPosition position)
{
    if (position > BackgroundPosition::CenterBottom)
        return {};
    constexpr Anchor kColumns[] = {Anchor::Start, Anchor::End, Anchor::Center};
    return {kColumns[int(position) / 3], Anchor(int(position) % 3)};
}

// What is drawn along one axis of the box.
struct Run {
    int start;
    int length;
    bool tiled;
    int phase; // of a tiled run: how far behind its start a tile begins

    ImageStretch stretch() const { return tiled ? ImageStretch::Tile : ImageStretch::Keep; }
};

Run runOf(int boxStart, int boxLength, int tileLength, bool repeats, Anchor anchor)
{
    const int room = boxLength - tileLength;
    const int offset = anchor == Anchor::Start ? 0 : anchor == Anchor::Center ? room / 2 : room;
    if (repeats && room > 0)
        return {boxStart, boxLength, true, offset % tileLength};
    return {boxStart + offset, tileLength, false, 0};
}

// A box can be as high as a chapter, and only a page of it shows.
void dropTilesOutside(Run& rows, int tileHeight, const Rect& clip)
{
    const int end = std::min(rows.start + rows.length, clip.bottom);
    rows.start += (clip.top - rows.start) / tileHeight * tileHeight;
    rows.length = end - rows.start;
}

// Empty when the page would take too long with it: the whole of a tile is scaled, though little of it may show.
ImageSourceRef tileOf(const ImageSourceRef& image, TileSize size, ldomDocument& document)
{
    if (size == TileSize{image->imageWidth(), image->imageHeight()})
        return image;
    const ImageSourceRef tile =
        makeStretchImageSource(image, size.width, size.height, ImageStretch::Scale, ImageStretch::Scale);
    return document.mayDecode(*tile) ? tile : ImageSourceRef();
}

void drawTiles(const ImageSourceRef& image, TileSize size, ldomDocument& document, const StyleRecord& style,
               LVDrawBuf& buffer, const Rect& box)
{
    const DrawBufStateSaver saved(buffer);
    const Rect clip = intersection(box, buffer.clipRect());
    if (clip.isEmpty())
        return;
    buffer.setClipRectangle(clip);

    const BackgroundRepeat repeat = style.backgroundRepeat;
    const bool repeatsAcross = repeat != BackgroundRepeat::RepeatY && repeat != BackgroundRepeat::NoRepeat;
    const bool repeatsDown = repeat != BackgroundRepeat::RepeatX && repeat != BackgroundRepeat::NoRepeat;
    const Anchors anchors = anchorsOf(style.backgroundPosition);
    const Run columns = runOf(box.left, box.width(), size.width, repeatsAcross, anchors.horizontal);
    Run rows = runOf(box.top, box.height(), size.height, repeatsDown, anchors.vertical);
    if (!columns.tiled && !rows.tiled) // it may cover a chapter, and is scaled only where it shows
        return buffer.drawImage(image, columns.start, rows.start, size.width, size.height, true);

    const ImageSourceRef tile = tileOf(image, size, document);
    if (!tile)
        return;
    if (rows.tiled)
        dropTilesOutside(rows, size.height, clip);
    const int topRow = (size.height - rows.phase) % size.height;
    const ImageSourceRef tiles = makeStretchImageSource(tile, columns.length, rows.length, columns.stretch(),
                                                        rows.stretch(), columns.phase, topRow);
    buffer.drawImage(tiles, columns.start, rows.start, columns.length, rows.length, true);
}

} // namespace

void drawNodeBackgroundImage(ldomNode* node, const StyleRecord& style, LVDrawBuf& buffer, const Rect& box)
{
    if (style.backgroundImage.isEmpty() || box.isEmpty())
        return;
    if (isRadicalSignUrl(style.backgroundImage)) {
        const Color32 color = style.color.isColor() ? Color32(style.color.value) : buffer.textColor();
        return drawRadicalSign(style.backgroundImage, buffer, box, color);
    }

    const ImageSourceRef image = node->document()->imageSourceByRef(utf8String8ToString32(style.backgroundImage));
    if (!image || isDummyImageSource(*image) || image->imageWidth() <= 0 || image->imageHeight() <= 0 ||
        !node->document()->mayDecode(*image))
        return;

    const TileSize size = tileSizeOf(node, style, {image->imageWidth(), image->imageHeight()}, box);
    if (size.width > 0 && size.height > 0)
        drawTiles(image, size, *node->document(), style, buffer, box);
}
