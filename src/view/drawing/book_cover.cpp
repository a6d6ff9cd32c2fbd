/*
 * Paints a book's cover into a buffer, either from a picture or, when there is no usable one, from
 * the book's texts. The text cover goes from back to front: a colour scheme is chosen from the
 * texts, the panels are filled with it, then authors, title and series are laid over them as text
 * blocks. Nothing is kept between calls, so the same texts and buffer size and depth lead to the
 * same scheme and layout. All measures are fractions of the buffer, which lets one layout serve
 * thumbnails and full screens.
 */
#include "view/drawing/book_cover.h"

#include "core/log.h"
#include "graphics/draw_buf.h"
#include "graphics/fonts/font_manager.h"
#include "view/drawing/cover_text_block.h"

namespace {

// The tables below fill this by position, so a field added or moved here must be added or moved in
// every row too.
struct ColorScheme {
    Color32 background, panel, band, stripe, title, authors, series, rules;
};

constexpr ColorScheme kGrayScheme = {0xC0C0C0, 0xFFFFFF, 0xC0FFC040, 0xC0F0D060,
                                     0x000000, 0x000000, 0x000000,   0x40FFFFFF};

// A row is found by hash modulo the number of rows: a hash of 19 with eight rows takes index 3.
// Adding, removing or reordering rows therefore recolours existing covers.
constexpr ColorScheme kSeriesSchemes[] = {
    {0xC0D0C0, 0x20DFD0E0, 0xD0FFC040, 0xD0F0D080, 0x800000, 0x000080, 0x406040, 0x80FFFFFF},
    {0xC0C0D0, 0x00D0FFD0, 0xD0EFC040, 0xD0D0F060, 0x400000, 0x400040, 0x404040, 0xA0FFFFFF},
    {0xB0C0C0, 0x20D0D0FF, 0xE0FFC040, 0xD0F0D0E0, 0x600000, 0x000080, 0x406040, 0x60FFEFFF},
    {0xC0D0C0, 0x20D0FFFF, 0xC0EFC040, 0xD0FFD060, 0x804000, 0x000060, 0x402020, 0x80FFFFFF},
    {0xC0C0B0, 0x20FFFFD0, 0xC0EFC040, 0xD0FFD060, 0x400040, 0x000060, 0x406040, 0xB0FFEFFF},
    {0xD0C0C0, 0x20DFE0FF, 0xE0FFC040, 0xD0FFD0E0, 0x804040, 0x000080, 0x204040, 0xA0FFFFFF},
    {0xD0C0D0, 0x20E0E0F0, 0xC0FFC040, 0xD0FFE0E0, 0x400000, 0x400040, 0x204040, 0xB0FFEFFF},
    {0xC0D0C0, 0x20E8E8D8, 0xC0FFC040, 0xD0F0E0E0, 0x400040, 0x000080, 0x402040, 0x80FFFFFF},
};

constexpr ColorScheme kPlainSchemes[] = {
    {0xD0D0D0, 0x00E8E0E0, 0xC0CFC040, 0xC0F0E060, 0x600000, 0x000040, 0x404040, 0x80FFFFFF},
    {0xD0D0D0, 0x00E0E8E0, 0xC0FFC040, 0xD0F0D080, 0x800000, 0x000080, 0x406040, 0x80FFFFFF},
    {0xD0D0D0, 0x00E0E0E8, 0xC0CFC040, 0xC0F0D060, 0xA00000, 0x000060, 0x404060, 0x80FFEFFF},
    {0xD0D0D0, 0x00E0E8E8, 0xC0FFC040, 0xD0F0E060, 0x800000, 0x000080, 0x406040, 0x80FFFFFF},
    {0xD0D0D0, 0x00E8E8E0, 0xC0EFC040, 0xC0F0D060, 0x400000, 0x000050, 0x404040, 0x80FFEFFF},
    {0xD0D0D0, 0x00E8E0E8, 0xC0FFC040, 0xC0F0E040, 0x000000, 0x000080, 0x606040, 0x80FFFFFF},
    {0xD0D0D0, 0x00E8E8E8, 0xC0EFC040, 0xD0F0D060, 0x600000, 0x0000A0, 0x402040, 0x80FFEFFF},
    {0xD0D0D0, 0x00E0F0E0, 0xC0FFC040, 0xC0F0D080, 0x400000, 0x000080, 0x402020, 0x80FFFFFF},
};

const ColorScheme& schemeFor(int bitsPerPixel, const String32& title, const String32& authors, const String32& series)
{
    if (bitsPerPixel <= 8)
        return kGrayScheme;
    // The series goes first so that its volumes look alike; without one, books with the same
    // authors text share a scheme, and the title decides only when there are no authors.
    if (!series.isEmpty())
        return kSeriesSchemes[series.hashCode() % std::size(kSeriesSchemes)];
    return kPlainSchemes[(authors.isEmpty() ? title : authors).hashCode() % std::size(kPlainSchemes)];
}

// Needs an image with nonzero sides, since both are divisors when the aspect is kept.
void paintImage(LVDrawBuf& buffer, const ImageSourceRef& image, bool keepAspect)
{
    int width = buffer.bufferWidth();
    int height = buffer.bufferHeight();
    if (keepAspect) {
        // Whichever side is too long shrinks. In a 600 x 800 buffer a 1000 x 2000 image gets width
        // min(600, 400) = 400 and height min(800, 1200) = 800. The products are 64-bit because two
        // large sides could overflow an int.
        width = int(std::min<int64_t>(width, int64_t(height) * image->imageWidth() / image->imageHeight()));
        // Starts from the buffer's width, not the reduced one, so that rounding isn't applied
        // twice.
        height =
            int(std::min<int64_t>(height, int64_t(buffer.bufferWidth()) * image->imageHeight() / image->imageWidth()));
    }
    ZRLog::writeTrace("drawing image cover page %d x %d", width, height);
    buffer.setSmoothScaling(true);
    buffer.setDitherImages(buffer.bitsPerPixel() < 8);
    buffer.drawImageDefault(image, (buffer.bufferWidth() - width + 1) / 2, (buffer.bufferHeight() - height + 1) / 2,
                            width, height);
}

void paintPanels(LVDrawBuf& buffer, const Rect& panel, const ColorScheme& colors)
{
    const int bandTop = panel.height() * 8 / 10;
    const int stripe = panel.width() / 30;
    // Later fills lie over earlier ones, so the order matters: the stripe crosses the band.
    buffer.fillRectangle(buffer.fullRect(), colors.background);
    buffer.fillRectangle(panel, colors.panel);
    buffer.fillRectangle({panel.left, bandTop, panel.right, bandTop + panel.height() / 15}, colors.band);
    buffer.fillRectangle({panel.left + stripe, panel.top, panel.left + 2 * stripe, panel.bottom}, colors.stripe);
}

} // namespace

void paintBookCover(LVDrawBuf& buffer, const ImageSourceRef& image, bool keepAspect, const String8& fontFaces,
                    const String32& title, const String32& authors, const String32& series)
{
    if (image && image->imageWidth() > 0 && image->imageHeight() > 0)
        return paintImage(buffer, image, keepAspect);

    ZRLog::writeTrace("drawing default cover page %d x %d", buffer.bufferWidth(), buffer.bufferHeight());
    const ColorScheme& colors = schemeFor(buffer.bitsPerPixel(), title, authors, series);
    const int border = buffer.bufferWidth() / 40;
    const Rect panel{border, border, buffer.bufferWidth() - border, buffer.bufferHeight() - border};
    paintPanels(buffer, panel, colors);
    // Only tests that some font can be had; without one the cover stays as coloured panels with no
    // text.
    if (!globalFontManager->findOrCreateFont(16, kRegularWeight, false, GenericFontFamily::SansSerif, fontFaces)) {
        ZRLog::writeError("Cannot get font for coverpage");
        return;
    }

    // Text begins a tenth of the panel in, clear of the stripe, which ends at a fifteenth. For a
    // buffer 600 wide the panel spans 15 to 585, the stripe 34 to 53 and the text 72 to 560.
    const int left = panel.left + panel.width() / 10;
    const int right = panel.right - (panel.right - left) / 20;
    const int height = panel.height();
    const auto rows = [&](int top, int count) { return Rect{left, top, right, top + count}; };
    using Block = CoverTextBlock;
    if (!authors.isEmpty()) {
        const Rect area = rows(panel.top + height / 20, height / 5);
        Block(authors, {.faces = fontFaces, .color = colors.authors}, area).draw(buffer, Block::Center, true);
    }
    if (!title.isEmpty()) {
        const Rect area = rows(panel.top + height * 4 / 10, height * 7 / 10);
        const Block block(title, {.faces = fontFaces, .color = colors.title, .bold = true}, area);
        // Ends a fortieth of the panel's height above the title, which leaves a gap as thick as
        // the rule itself.
        buffer.fillRectangle(rows(area.top - height / 20, height / 40), colors.rules);
        block.draw(buffer, Block::Left, false);
        // Placed by the block's own height, so this rule moves down as the title takes more room.
        buffer.fillRectangle(rows(area.top + block.height(), height / 40), colors.rules);
    }
    if (!series.isEmpty()) {
        const Rect area{left, panel.top + height * 8 / 10, right, panel.bottom};
        Block(series, {.faces = fontFaces, .color = colors.series, .italic = true}, area)
            .draw(buffer, Block::Right, true);
    }
}
