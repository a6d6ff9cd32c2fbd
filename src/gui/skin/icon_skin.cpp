/*
 * Draws the layers of a background in the order of their list. Each layer works out its area in
 * the parent rectangle, then fills it with a colour or draws its picture there, stretched, tiled
 * or at its own length on each axis. drawSplitImage offers the same stretching to skins that have
 * a bare picture.
 */
#include "gui/skin/icon_skin.h"

#include "graphics/draw_buf.h"

namespace {

void drawStretched(LVDrawBuf& buffer, const ImageSourceRef& image, const Rect& rect, ImageStretch horizontal,
                   ImageStretch vertical, Point split)
{
    if (!image || rect.isEmpty())
        return;
    const int width = rect.width();
    const int height = rect.height();
    // At its own size a split picture has nothing to stretch, so it is drawn without a wrapper.
    const bool fitsAsItIs = width == image->imageWidth() && height == image->imageHeight() &&
                            horizontal != ImageStretch::Tile && vertical != ImageStretch::Tile;
    const ImageSourceRef stretched =
        fitsAsItIs ? image : makeStretchImageSource(image, width, height, horizontal, vertical, split.x, split.y);
    buffer.drawImage(stretched, rect.left, rect.top, width, height, false);
}

} // namespace

void drawSplitImage(LVDrawBuf& buffer, const ImageSourceRef& image, const Rect& rect)
{
    drawStretched(buffer, image, rect, ImageStretch::Split, ImageStretch::Split, {-1, -1});
}

Rect ZRIconSkin::areaIn(const Rect& parent) const
{
    Point offset = resolveSkinPoint(getPos(), parent);
    Point size = resolveSkinPoint(getSize(), parent);
    const Point own = _image ? Point{_image->imageWidth(), _image->imageHeight()} : Point();
    // The room left over is shared out by the alignment: a picture 48 wide, centred in an area of
    // 100, moves right by 26. A picture wider than the area gives a negative room and hangs over;
    // draw() clips it to the parent.
    if (_hTransform == ImageStretch::Keep) {
        offset.x += horizontalAlignOffset(getAlign(), size.x - own.x);
        size.x = own.x;
    }
    if (_vTransform == ImageStretch::Keep) {
        offset.y += verticalAlignOffset(getAlign(), size.y - own.y);
        size.y = own.y;
    }
    return rectAt(parent.left + offset.x, parent.top + offset.y, size);
}

void ZRIconSkin::draw(LVDrawBuf& buffer, const Rect& rect) const
{
    if (!_image) {
        if ((_color & kNoFill) != kNoFill)
            buffer.fillRectangle(areaIn(rect), _color);
        return;
    }

    const Rect oldClip = buffer.clipRect();
    const Rect clip = oldClip.isEmpty() ? rect : intersection(oldClip, rect);
    // An empty clip is read above as no limit, so an empty intersection must not be set as one.
    if (clip.isEmpty())
        return;
    const DrawBufStateSaver saver(buffer);
    buffer.setClipRectangle(clip);
    drawStretched(buffer, _image, areaIn(rect), _hTransform, _vTransform, _split);
}

void ZRIconList::draw(LVDrawBuf& buffer, const Rect& rect) const
{
    for (const LVRef<ZRIconSkin>& icon : _list)
        icon->draw(buffer, rect);
}
