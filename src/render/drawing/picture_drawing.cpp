/*
 * Draws an image element into a buffer, with a plain frame where no picture can be had.
 * drawPicture wraps the opened source in an ObservedPicture, which stands between the decoder and
 * the buffer, hands the rows through unchanged and counts them; on a light-on-dark page it counts
 * clear and dark pixels too. The findings are read after drawImage has returned: without any rows
 * a frame with a note is drawn, and dark ink on a mostly clear ground is inverted.
 */
#include "render/drawing/picture_drawing.h"

#include <algorithm>

#include "core/text/string_convert.h"
#include "core/translation/translator.h"
#include "dom/tree/node.h"
#include "graphics/draw_buf.h"
#include "graphics/fonts/font.h"
#include "graphics/images/image_factory.h"
#include "graphics/pixel_math.h"
#include "render/text/formatted_text.h"

namespace {

constexpr const char* kCannotBeShown = N_("This picture is too large or damaged");

// Passes a picture on as it is, and sees what it is like.
class ObservedPicture : public LVImageSource, private LVImageDecoderCallback {
public:
    ObservedPicture(const ImageSourceRef& picture, bool looksAtInk) : _picture(picture), _looksAtInk(looksAtInk) {}

    int imageWidth() const override { return _picture->imageWidth(); }
    int imageHeight() const override { return _picture->imageHeight(); }
    bool promisesRowsInOrder() const override { return _picture->promisesRowsInOrder(); }
    bool decodeTo(LVImageDecoderCallback* callback) override
    {
        if (!callback)
            return _picture->decodeTo(nullptr);
        _target = callback;
        _picture->decodeTo(this);
        // Rows decide, not what the source returns: a picture that breaks off halfway still counts
        // as shown.
        _gaveNothing = _rowCount == 0;
        return !_gaveNothing;
    }

    bool gaveNothing() const { return _gaveNothing; }
    // A formula, a drawing in black or a mere spacer, but no photograph.
    bool isDarkInkOnClearGround() const { return _clearPixels > _inkPixels && _darkPixels * 4 >= _inkPixels * 3; }

private:
    void beginDecode(LVImageSource&) override { _target->beginDecode(*this); }
    bool lineDecoded(LVImageSource&, int row, const Color32* pixels) override
    {
        ++_rowCount;
        if (_looksAtInk)
            std::for_each_n(pixels, imageWidth(), [this](Color32 pixel) { lookAt(pixel); });
        return _target->lineDecoded(*this, row, pixels);
    }
    void endDecode(LVImageSource&, bool failed) override
    {
        if (_rowCount > 0) // the receiver would blank all the rows that are missing
            _target->endDecode(*this, failed);
    }

    void lookAt(Color32 pixel)
    {
        constexpr uint32_t kHardlyVisible = 0xC0;
        constexpr int kDark = 0x60;
        if (transparencyOf(pixel) >= kHardlyVisible) {
            ++_clearPixels;
            return;
        }
        ++_inkPixels;
        const auto [least, most] = std::minmax({pixel & 0xFF, (pixel >> 8) & 0xFF, (pixel >> 16) & 0xFF});
        // Dark means that the largest channel is below 0x60 and the channels lie less than 0x30
        // apart: 0x505050 counts, 0x500000 with its spread of 0x50 does not.
        _darkPixels += most < kDark && most - least < kDark / 2;
    }

    const ImageSourceRef _picture;
    const bool _looksAtInk;
    LVImageDecoderCallback* _target = nullptr;
    bool _gaveNothing = false;
    int _rowCount = 0;
    int64_t _clearPixels = 0;
    int64_t _inkPixels = 0;
    int64_t _darkPixels = 0;
};

// Made in its size, the box keeps its thin frame.
void drawFrame(ldomNode* node, LVDrawBuf& buffer, const Rect& place)
{
    buffer.drawImage(makeDummyImageSource(node, place.width(), place.height()), place.left, place.top, place.width(),
                     place.height(), true);
}

// Centres the note with half a font size free on either side: in a place 200 wide, a font size of
// 20 leaves 180 for the text, which starts 10 in. Where the place is too narrow or the text too
// high, the frame stays without a note.
void drawNote(ldomNode* node, LVDrawBuf& buffer, const Rect& place)
{
    LVFont* font = node->font();
    const int width = place.width() - font->fontSize();
    if (width <= 0)
        return;
    FormattedText text;
    textFormatterAddText(text.formatter(), translateToString32(kCannotBeShown).view(),
                         {.lineHeight = font->fontHeight(), .flags = LSRC_ALIGN_CENTER, .font = font});
    const int height = text.format(width, place.height());
    if (height > place.height())
        return;

    const DrawBufStateSaver colors(buffer);
    buffer.setForeground(kBlackColor); // the frame is white on every page
    text.draw(buffer, (place.left + place.right - width) / 2, (place.top + place.bottom - height) / 2);
}

bool isWhiteOnBlack(const LVDrawBuf& buffer)
{
    return colorToGray8(buffer.textColor()) > colorToGray8(buffer.backgroundColor());
}

} // namespace

void drawPicture(ldomNode* node, LVDrawBuf& buffer, const Rect& place)
{
    const ImageSourceRef image = node ? node->openImageSource() : ImageSourceRef();
    if (!image || isDummyImageSource(*image))
        return drawFrame(node, buffer, place);

    const bool needsPaper = isWhiteOnBlack(buffer);
    // Filled before the picture is drawn, so that its clear pixels show white and dark ink stays
    // readable.
    if (needsPaper)
        buffer.fillRectangle(place, kWhiteColor);
    // The reference below owns the object; the bare pointer is kept to ask for the findings and is
    // valid only as long as that owner.
    auto* const picture = new ObservedPicture(image, needsPaper);
    const ImageSourceRef owner(picture);
    buffer.drawImage(owner, place.left, place.top, place.width(), place.height(), true);

    if (picture->gaveNothing()) {
        drawFrame(node, buffer, place);
        drawNote(node, buffer, place);
    } else if (needsPaper && picture->isDarkInkOnClearGround()) {
        // Turns paper and ink together, so the white ground becomes black and black ink white.
        // With 7000 clear and 3000 inked pixels, at least 2250 must be dark to get here.
        buffer.invertRectangle(place);
    }
}
