/*
 * Breaks a text into paragraphs at new lines and each paragraph into lines by measured width. A
 * paragraph that fits stays whole. Otherwise the first line is cut off again and again, and what
 * remains is measured anew each time. Progress depends on every cut taking a character or being
 * followed by a trim that removes a leading space.
 */
#include "gui/skin/text_lines.h"

#include "graphics/fonts/font.h"

namespace {

// The widths of a text's beginnings, from one measuring. Those beyond the limit are only known to exceed it.
class PrefixWidths {
public:
    PrefixWidths(const String32& text, LVFont& font, int limit) : _ends(size_t(std::min(text.length(), kMaxLineLength)))
    {
        std::vector<uint8_t> flags(_ends.size());
        font.measureChars(text.data(), int(_ends.size()), _ends.data(), flags.data(), std::clamp(limit, 0, kMaxWidth),
                          U'?');
    }

    int of(int length) const { return length > 0 ? _ends[size_t(length) - 1] : 0; }

    int longestBelow(int width) const
    {
        // Relies on widths that don't shrink as the text grows: the scan stops at the first
        // beginning that reaches the width.
        int length = 0;
        while (length < int(_ends.size()) && of(length + 1) < width)
            ++length;
        return length;
    }

private:
    static constexpr int kMaxLineLength = 2048;
    static constexpr int kMaxWidth = 0x7FFF;

    std::vector<uint16_t> _ends;
};

bool endsClause(Char32 character)
{
    return std::u32string_view(U"!,.;?").find(character) != std::u32string_view::npos;
}

// The last space, or the end of the text, at or before the position; -1 when there is none.
int gapUpTo(const String32& text, int position)
{
    while (position >= 0 && position < text.length() && text[position] != U' ')
        --position;
    return position;
}

int firstLineLength(const String32& text, LVFont& font, int width)
{
    const PrefixWidths widths(text, font, width);
    const int fitting = widths.longestBelow(width);
    const int lastGap = gapUpTo(text, fitting);
    // No gap means that the word itself is cut. Taking at least one character keeps the loop in
    // breakParagraph from running forever.
    if (lastGap < 0)
        return std::max(fitting, 1);

    const int twoThirds = 2 * width / 3;
    // Only the last gap within two thirds is tried. With a width of 300 and gaps at 120, 180 and
    // 280, the one at 180 counts: without a clause mark before it the line ends at 280, even if a
    // clause ended at 120.
    int earlyGap = lastGap;
    while (earlyGap > 0 && widths.of(earlyGap) > twoThirds)
        earlyGap = gapUpTo(text, earlyGap - 1);
    const bool isClause = earlyGap > 0 && endsClause(text[earlyGap - 1]) && widths.of(earlyGap) < twoThirds;
    return isClause ? earlyGap : lastGap;
}

String32 trimmed(String32 text)
{
    text.trim();
    return text;
}

void breakParagraph(const String32& paragraph, LVFont& font, int width, std::vector<String32>& lines)
{
    // The + 1 lets a paragraph exactly as wide as the limit pass whole. An empty one is kept as an
    // empty line.
    if (paragraph.isEmpty() || PrefixWidths(paragraph, font, width).longestBelow(width + 1) == paragraph.length()) {
        lines.push_back(paragraph);
        return;
    }
    for (String32 rest = paragraph; !rest.isEmpty();) {
        const int length = firstLineLength(rest, font, width);
        if (const String32 line = trimmed(rest.substr(0, length)); !line.isEmpty())
            lines.push_back(line);
        rest = trimmed(rest.substr(length));
    }
}

} // namespace

std::vector<String32> breakTextIntoLines(const String32& text, LVFont& font, int width)
{
    std::vector<String32> lines;
    String32 rest = text;
    // Splits a copy, because rest is also where the remainder is written.
    for (String32 paragraph; String32(rest).splitPairAscii("\n", paragraph, rest);)
        breakParagraph(paragraph, font, width, lines);
    breakParagraph(rest, font, width, lines);
    return lines;
}
