/*
 * Measures, wraps and draws UTF-8 text with FreeType, and builds the program's font calls on that.
 * A Pen takes one character after another off the text, gets its glyph from the shared faces and
 * moves on by the glyph's advance. Font files are opened when first needed. SetFont fills the one
 * programPen that DrawString and StringWidth use, and DrawString draws into the screen's buffer.
 */
#include "text.h"

#include <ft2build.h>
#include FT_FREETYPE_H

#include <algorithm>

#include "dravik.h"
#include "screen.h"

namespace dravik {

namespace {

constexpr char kFaceName[] = "DejaVu Sans";
constexpr char kRegularFile[] = "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf";
constexpr char kBoldFile[] = "/usr/share/fonts/truetype/dejavu/DejaVuSans-Bold.ttf";
constexpr char kFallbackFile[] =
    "/usr/share/fonts-droid-fallback/truetype/DroidSansFallback.ttf"; // Far Eastern scripts

class Faces {
public:
    // Frees the opened faces along with the library.
    ~Faces() { FT_Done_FreeType(_library); }

    // Valid until the next call; null when the font is missing.
    FT_GlyphSlot glyph(const Pen& pen, char32_t character, FT_Int32 flags)
    {
        FT_Face face = pen.isBold ? opened(_bold, kBoldFile) : opened(_regular, kRegularFile);
        // The fallback is opened only for a character that the first face lacks. If neither has
        // it, the first face draws its sign for a missing glyph.
        if (!hasGlyph(face, character) && hasGlyph(opened(_fallback, kFallbackFile), character))
            face = _fallback;
        if (!face)
            return nullptr;
        // Pens of all sizes share a face, so its size is set again whenever the last user's was
        // different.
        if (face->size->metrics.y_ppem != pen.size && FT_Set_Pixel_Sizes(face, 0, FT_UInt(pen.size)) != 0)
            return nullptr;
        return FT_Load_Char(face, character, flags | FT_LOAD_TARGET_LIGHT) == 0 ? face->glyph : nullptr;
    }

private:
    static bool hasGlyph(FT_Face face, char32_t character) { return face && FT_Get_Char_Index(face, character) != 0; }

    FT_Face opened(FT_Face& face, const char* file)
    {
        // A face that could not be opened stays null and is tried again at the next call.
        if (!face && (_library || FT_Init_FreeType(&_library) == 0))
            FT_New_Face(_library, file, 0, &face);
        return face;
    }

    FT_Library _library = nullptr;
    FT_Face _regular = nullptr;
    FT_Face _bold = nullptr;
    FT_Face _fallback = nullptr;
} faces;

// A static object: unlike the fonts from OpenFont, it must not be given to CloseFont.
DravikFont headerFont{.color = DK_BLACK, .size = 32, .height = 38, .antialias = 1};
Pen programPen{.size = 32};

bool isContinuation(char byte)
{
    // Following bytes have the form 10xxxxxx.
    return (uint8_t(byte) & 0xC0) == 0x80;
}

int advanceOf(FT_GlyphSlot glyph)
{
    // FreeType counts advances in 1/64 pixel: 640 is 10 pixels. A missing glyph takes no room.
    return glyph ? int(glyph->advance.x >> 6) : 0;
}

// The number of bytes for the first line; one character at least.
size_t firstLineLength(const Pen& pen, std::string_view text, int lineWidth)
{
    // 0 stands for no blank yet, so a blank at the very start is no place to break.
    size_t lastBlank = 0;
    int width = 0;
    for (std::string_view rest = text; !rest.empty();) {
        const size_t at = text.size() - rest.size();
        const char32_t character = takeCharacter(rest);
        // A line feed at the start gives 0, an empty line; wrap() then takes the line feed off and
        // so still moves on.
        if (character == '\n')
            return at;
        if (character == ' ')
            lastBlank = at;
        width += advanceOf(faces.glyph(pen, character, FT_LOAD_DEFAULT));
        // In "ab cd" with room for four characters, "d" is too much and the line ends at the
        // blank, as "ab". The test of at lets a first character through however wide it is, or
        // wrap() would never end.
        if (width > lineWidth && at > 0)
            return lastBlank > 0 ? lastBlank : at;
    }
    return text.size();
}

} // namespace

char32_t takeCharacter(std::string_view& text)
{
    const uint8_t first = uint8_t(text.front());
    text.remove_prefix(1);
    // The first byte tells how many follow and holds the top bits. For C3 A9 one follows: C3 gives
    // 3, and 3 << 6 | 0x29 is 0xE9.
    int following = first >= 0xF0 ? 3 : first >= 0xE0 ? 2 : first >= 0xC0 ? 1 : 0;
    char32_t character = following ? first & (0x3F >> following) : first;
    // Stops early at a byte that does not continue the character, which is left for the next call.
    for (; following > 0 && !text.empty() && isContinuation(text.front()); --following, text.remove_prefix(1))
        character = character << 6 | (text.front() & 0x3F);
    return character;
}

void dropLastCharacter(std::string& text)
{
    while (!text.empty() && isContinuation(text.back()))
        text.pop_back();
    if (!text.empty())
        text.pop_back();
}

std::string toUtf8(char32_t character)
{
    constexpr uint8_t kFirstByteMarks[] = {0x00, 0xC0, 0xE0, 0xF0};
    // The reverse of takeCharacter: 0xE9 needs one following byte and becomes C3 A9.
    const int following = character < 0x80 ? 0 : character < 0x800 ? 1 : character < 0x10000 ? 2 : 3;
    std::string bytes(1, char(kFirstByteMarks[following] | character >> (6 * following)));
    for (int i = following - 1; i >= 0; --i)
        bytes += char(0x80 | ((character >> (6 * i)) & 0x3F));
    return bytes;
}

int Pen::width(std::string_view text) const
{
    int width = 0;
    while (!text.empty())
        width += advanceOf(faces.glyph(*this, takeCharacter(text), FT_LOAD_DEFAULT));
    return width;
}

void Pen::draw(Picture& picture, int x, int top, std::string_view text) const
{
    // At size 32 the baseline lies 30 pixels below the top.
    const int baseline = top + size * 19 / 20;
    while (!text.empty()) {
        const FT_GlyphSlot glyph = faces.glyph(*this, takeCharacter(text), FT_LOAD_RENDER);
        if (!glyph)
            continue;
        const FT_Bitmap& shape = glyph->bitmap;
        for (int row = 0; row < int(shape.rows); ++row) {
            for (int column = 0; column < int(shape.width); ++column) {
                // Rows may be padded, so they are pitch bytes apart, not width.
                const int coverage = shape.buffer[row * shape.pitch + column];
                // Without smoothing the division leaves 0 or 1: coverage 127 draws nothing, 128
                // draws in full.
                picture.blend(x + glyph->bitmap_left + column, baseline - glyph->bitmap_top + row, gray,
                              isSmooth ? coverage : coverage / 128 * 255);
            }
        }
        x += advanceOf(glyph);
    }
}

std::vector<std::string> Pen::wrap(std::string_view text, int lineWidth) const
{
    std::vector<std::string> lines;
    while (!text.empty()) {
        const size_t length = firstLineLength(*this, text, lineWidth);
        lines.emplace_back(text.substr(0, length));
        text.remove_prefix(length);
        // Takes off the one blank or line feed at the break. "a\n\nb" gives "a", an empty line and
        // "b"; a line feed at the very end adds no line.
        if (text.starts_with(' ') || text.starts_with('\n'))
            text.remove_prefix(1);
    }
    return lines;
}

} // namespace dravik

using namespace dravik;

DravikFont* header_font = &headerFont;

const char* dk_get_default_font(int)
{
    return kFaceName;
}

DravikFont* OpenFont(const char*, int size, int antialias)
{
    const Pen pen{.size = std::max(size, 1)};
    // Belongs to the caller until CloseFont.
    return new DravikFont{.color = DK_BLACK, .size = pen.size, .height = pen.lineHeight(), .antialias = antialias};
}

void CloseFont(DravikFont* font)
{
    delete font;
}

void SetFont(DravikFont* font, int color)
{
    // Copies the values, so the font may be closed while the pen is in use. A null font leaves the
    // pen as it was.
    if (font)
        programPen = {.size = font->size, .gray = grayOf(color), .isSmooth = font->antialias != 0};
}

void DrawString(int x, int y, const char* text)
{
    programPen.draw(screenBuffer(), x, y, text ? text : "");
}

int StringWidth(const char* text)
{
    return programPen.width(text ? text : "");
}
