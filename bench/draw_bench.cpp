// How fast text is measured and drawn, how fast images are decoded, and how both look.
//
//     draw_bench --font FILE [--size N] [--bold] [--italic] [--depth 1|2|4|8|16|32] [--text TEXT] [--png OUT]
//     draw_bench --image FILE [--fit WxH] [--smooth] [--depth N] [--png OUT]
//
// OUT shows the page of text, or the image as large as it fits into WxH, as a draw buffer of that depth holds it.
#include <png.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <string_view>
#include <vector>

#include "core/text/string_convert.h"
#include "graphics/color_draw_buf.h"
#include "graphics/fonts/font_manager.h"
#include "graphics/gray_draw_buf.h"
#include "graphics/images/image_factory.h"
#include "stream/open_path.h"

namespace {

constexpr int kPageWidth = 600;
constexpr int kPageHeight = 800;
constexpr int kMargin = 20;

constexpr const char* kSampleText =
    "It is a truth universally acknowledged, that a single man in possession of a good fortune, must be in want of a "
    "wife. However little known the feelings or views of such a man may be on his first entering a neighbourhood, this "
    "truth is so well fixed in the minds of the surrounding families, that he is considered as the rightful property "
    "of some one or other of their daughters. \u201CMy dear Mr. Bennet,\u201D said his lady to him one day, \u201Chave "
    "you heard that Netherfield Park is let at last?\u201D Mr. Bennet replied that he had not. ";

struct Options {
    const char* fontFile = nullptr;
    const char* imageFile = nullptr;
    const char* pngFile = nullptr;
    const char* text = kSampleText;
    int size = 24;
    int depth = 8;
    int fitWidth = 0; // 0: the image keeps its size
    int fitHeight = 0;
    bool bold = false;
    bool italic = false;
    bool smooth = false;
};

bool readOptions(int argc, char** argv, Options& options)
{
    for (int i = 1; i < argc; ++i) {
        const std::string_view name = argv[i];
        if (name == "--bold")
            options.bold = true;
        else if (name == "--italic")
            options.italic = true;
        else if (name == "--smooth")
            options.smooth = true;
        else if (++i == argc)
            return false;
        else if (name == "--font")
            options.fontFile = argv[i];
        else if (name == "--image")
            options.imageFile = argv[i];
        else if (name == "--png")
            options.pngFile = argv[i];
        else if (name == "--text")
            options.text = argv[i];
        else if (name == "--size")
            options.size = atoi(argv[i]);
        else if (name == "--depth")
            options.depth = atoi(argv[i]);
        else if (name != "--fit" || sscanf(argv[i], "%dx%d", &options.fitWidth, &options.fitHeight) != 2)
            return false;
    }
    constexpr int kDepths[] = {1, 2, 4, 8, 16, 32};
    return !options.fontFile != !options.imageFile && options.size > 0 &&
           std::find(std::begin(kDepths), std::end(kDepths), options.depth) != std::end(kDepths);
}

template <class Work>
double runsPerSecond(Work work)
{
    using Seconds = std::chrono::duration<double>;
    work(); // fills the caches
    const auto start = std::chrono::steady_clock::now();
    Seconds passed{};
    int runs = 0;
    do {
        work();
        ++runs;
        passed = std::chrono::steady_clock::now() - start;
    } while (passed.count() < 0.5);
    return runs / passed.count();
}

std::unique_ptr<LVDrawBuf> makePage(int width, int height, int depth)
{
    std::unique_ptr<LVDrawBuf> page;
    if (depth >= 16)
        page = std::make_unique<LVColorDrawBuf>(width, height, depth);
    else
        page = std::make_unique<LVGrayDrawBuf>(width, height, depth);
    page->setBackground(page->whiteColor());
    page->setForeground(page->blackColor());
    page->clearTo(page->whiteColor());
    return page;
}

bool writePng(const LVDrawBuf& page, const char* fileName)
{
    const int width = page.bufferWidth();
    const int height = page.bufferHeight();
    std::vector<Color32> colors(size_t(width), 0);
    std::vector<uint8_t> rgb;
    for (int y = 0; y < height; ++y) {
        page.readRowColors(y, colors.data());
        for (const Color32 color : colors)
            rgb.insert(rgb.end(), {uint8_t(color >> 16), uint8_t(color >> 8), uint8_t(color)});
    }
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = png_uint_32(width);
    image.height = png_uint_32(height);
    image.format = PNG_FORMAT_RGB;
    if (!png_image_write_to_file(&image, fileName, 0, rgb.data(), 0, nullptr))
        fprintf(stderr, "%s: %s\n", fileName, image.message);
    return !PNG_IMAGE_FAILED(image);
}

// -- text -------------------------------------------------------------------------------------------------------------

String32 textOfPage(const char* text)
{
    constexpr int kPageLength = 2000;
    const String32 part = utf8ToString32(text);
    String32 page;
    while (!part.isEmpty() && page.length() < kPageLength)
        page += part;
    return page;
}

class TextPage {
public:
    TextPage(LVFont& font, const String32& text)
        : _font(font), _text(text), _ends(size_t(text.length())), _flags(size_t(text.length()))
    {
    }

    int measure(int start, int maxWidth)
    {
        return _font.measureChars(_text.data() + start, _text.length() - start, _ends.data(), _flags.data(), maxWidth,
                                  '?');
    }

    void breakIntoLines()
    {
        const int lineCount = (kPageHeight - 2 * kMargin) / std::max(_font.fontHeight(), 1);
        _lineStarts = {0};
        while (int(_lineStarts.size()) <= lineCount && _lineStarts.back() < _text.length()) {
            const int fitCount = measure(_lineStarts.back(), kPageWidth - 2 * kMargin);
            int length = fitCount;
            while (length > 0 && !(_flags[size_t(length - 1)] & CHARFLAG_WRAP_AFTER))
                --length;
            _lineStarts.push_back(_lineStarts.back() + std::max(length ? length : fitCount, 1));
        }
    }

    void draw(LVDrawBuf& page)
    {
        int y = kMargin;
        for (size_t i = 0; i + 1 < _lineStarts.size(); ++i) {
            const int start = _lineStarts[i];
            _font.drawText(page, kMargin, y, _text.data() + start, _lineStarts[i + 1] - start, '?');
            y += _font.fontHeight();
        }
    }

    int drawnLength() const { return _lineStarts.back(); }

private:
    LVFont& _font;
    const String32& _text;
    std::vector<uint16_t> _ends;
    std::vector<uint8_t> _flags;
    std::vector<int> _lineStarts; // and the end of the last line
};

bool benchText(const Options& options)
{
    if (!createGlobalFontManager("") || !globalFontManager->addFontFileCached(options.fontFile)) {
        fprintf(stderr, "%s: is no font\n", options.fontFile);
        return false;
    }
    globalFontManager->changeKerningMode(KerningOn);
    const FontRef font = globalFontManager->findOrCreateFont(options.size, options.bold ? 700 : 400, options.italic,
                                                             GenericFontFamily::Any, "");
    const String32 text = textOfPage(options.text);
    if (!font || text.isEmpty()) {
        fprintf(stderr, "there is nothing to draw\n");
        return false;
    }

    font->applyBitmapMode(options.depth == 1); // such a buffer draws no grays

    TextPage textPage(*font, text);
    const auto measure = [&] {
        for (int start = 0; start < text.length();)
            start += std::max(textPage.measure(start, 32767), 1);
    };
    printf("measured: %.1f million characters/s\n", runsPerSecond(measure) * text.length() / 1e6);
    font->applyKerningMode(KerningOff);
    printf("measured without kerning: %.1f million characters/s\n", runsPerSecond(measure) * text.length() / 1e6);
    font->applyKerningMode(KerningOn);

    textPage.breakIntoLines();
    const std::unique_ptr<LVDrawBuf> page = makePage(kPageWidth, kPageHeight, options.depth);
    const double pages = runsPerSecond([&] { textPage.draw(*page); });
    printf("drawn: %.1f million glyphs/s\n", pages * textPage.drawnLength() / 1e6);

    page->clearTo(page->whiteColor());
    textPage.draw(*page);
    return !options.pngFile || writePng(*page, options.pngFile);
}

// -- images -----------------------------------------------------------------------------------------------------------

class RowCounter : public LVImageDecoderCallback {
public:
    void beginDecode(LVImageSource&) override {}
    bool lineDecoded(LVImageSource&, int, const Color32*) override { return ++rows; }
    void endDecode(LVImageSource&, bool) override {}

    int rows = 0;
};

bool benchImage(const Options& options)
{
    const LVStreamRef file = LVOpenPathStreamUtf8(options.imageFile, OpenRead);
    const ImageSourceRef image = file ? makeImageSourceFromStreamCopy(file) : ImageSourceRef();
    RowCounter counter;
    if (!image || !image->decodeTo(&counter) || counter.rows == 0) {
        fprintf(stderr, "%s: can't be decoded\n", options.imageFile);
        return false;
    }
    const double pixels = double(image->imageWidth()) * image->imageHeight();
    const double decodes = runsPerSecond([&] { image->decodeTo(&counter); });
    printf("decoded: %.1f megapixels/s\n", decodes * pixels / 1e6);
    if (!options.pngFile)
        return true;

    double scale = 1;
    if (options.fitWidth > 0)
        scale =
            std::min(double(options.fitWidth) / image->imageWidth(), double(options.fitHeight) / image->imageHeight());
    const int width = std::max(int(image->imageWidth() * scale), 1);
    const int height = std::max(int(image->imageHeight() * scale), 1);
    const std::unique_ptr<LVDrawBuf> page = makePage(width, height, options.depth);
    page->setSmoothScaling(options.smooth);
    page->setDitherImages(true);
    page->drawImage(image, 0, 0, width, height, true);
    return writePng(*page, options.pngFile);
}

} // namespace

int main(int argc, char** argv)
{
    Options options;
    if (!readOptions(argc, argv, options)) {
        fprintf(stderr, "usage: draw_bench --font FILE [--size N] [--bold] [--italic] [--depth 1|2|4|8|16|32] "
                        "[--text TEXT] [--png OUT]\n"
                        "       draw_bench --image FILE [--fit WxH] [--smooth] [--depth N] [--png OUT]\n");
        return 1;
    }
    const bool isDone = options.fontFile ? benchText(options) : benchImage(options);
    destroyGlobalFontManager();
    return isDone ? 0 : 1;
}
