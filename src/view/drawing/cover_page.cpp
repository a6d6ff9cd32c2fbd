// The first page of a book with a cover: its picture, or its authors, title and series over the default picture.
#include "view/doc_view.h"

#include "core/log.h"
#include "graphics/fonts/font_manager.h"
#include "render/text/formatted_text.h"

namespace {

// An area with either side at 129 or less gets no cover at all; 130 by 130 is still drawn.
constexpr int kMinCoverSide = 130;

bool hasPixels(const ImageSourceRef& image)
{
    // drawFitted() divides by both sides of the image, so an image has to pass this test before it
    // goes there. A null one fails it too.
    return image && image->imageWidth() > 0 && image->imageHeight() > 0;
}

// As large as it fits, in the middle. A side that falls short of the area by no more than the slack fills it.
void drawFitted(LVDrawBuf& buffer, const ImageSourceRef& image, const Rect& area, Point slack)
{
    // The tighter side sets the scale. A 400 by 600 image in an area of 600 by 800 gets min(600,
    // 533) = 533 in width and min(800, 900) = 800 in height. The products are taken in 64 bits,
    // since two large int sides could overflow.
    int width =
        int(std::min<int64_t>(area.width(), int64_t(area.height()) * image->imageWidth() / image->imageHeight()));
    int height =
        int(std::min<int64_t>(area.height(), int64_t(area.width()) * image->imageHeight() / image->imageWidth()));
    // Filling gives up the image's proportions to avoid a strip of background: with a slack of
    // 149, the 67 pixels left beside a width of 533 in 600 are closed by stretching the image.
    width = area.width() - width <= slack.x ? area.width() : width;
    height = area.height() - height <= slack.y ? area.height() : height;
    buffer.drawImageDefault(image, area.left + (area.width() - width) / 2, area.top + (area.height() - height) / 2,
                            width, height);
}

int fontSizeFor(int coverWidth)
{
    return coverWidth < 200 ? 16 : coverWidth < 300 ? 18 : coverWidth < 500 ? 20 : coverWidth < 700 ? 22 : 24;
}

void drawTexts(LVDrawBuf& buffer, const Rect& area, const String32& authors, const String32& title,
               const String32& series)
{
    std::vector<FontRef> fonts; // the text only points to them
    FormattedText text;
    const auto addLine = [&](const String32& line, int size, int weight, bool italic) {
        const FontRef font =
            globalFontManager->findOrCreateFont(size, weight, italic, GenericFontFamily::Serif, "Times New Roman");
        if (line.isEmpty() || !font)
            return;
        fonts.push_back(font);
        textFormatterAddText(
            text.formatter(), line.view(),
            {.lineHeight = font->fontHeight() * 18 / 16, .flags = LSRC_ALIGN_CENTER, .font = font.get()});
    };
    const int size = fontSizeFor(area.width());
    addLine(authors, size, kBoldWeight, false);
    addLine(title.isEmpty() ? U"no title" : title, size + 4, kBoldWeight, false);
    addLine(series, size - 3, kRegularWeight, true);

    // An eighth of the area stays free on either side: of 600 the text gets 450 and starts 75 in.
    const int width = area.width() - area.width() / 4;
    const int height = text.format(width, area.height());
    text.draw(buffer, (area.left + area.right - width) / 2, (area.top + area.bottom - height) / 2);
}

} // namespace

void LVDocView::drawCoverTo(LVDrawBuf& buffer, const Rect& area)
{
    ZRLog::writeTrace("drawCoverTo");
    if (area.width() < kMinCoverSide || area.height() < kMinCoverSide)
        return;
    buffer.setSmoothScaling(true);
    if (const ImageSourceRef cover = getCoverImageSource(); hasPixels(cover))
        return drawFitted(buffer, cover, area, {area.width() / 4 - 1, area.height() / 4 - 1});
    // Goes before the texts, which lie over it. Without a default picture they are drawn all the
    // same, on what the buffer already holds.
    if (hasPixels(_defaultCoverImage))
        drawFitted(buffer, _defaultCoverImage, area, {9, 9});
    drawTexts(buffer, area, bookAuthors(), bookTitle(), bookSeries());
}
