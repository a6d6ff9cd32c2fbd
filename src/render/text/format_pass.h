// FormatPass: the working state of one FormattedText::format, private to the formatter's files.
// It takes the paragraphs in turn: measures each as one endless line, finds where its lines end, and builds them. The
// layout of floats and boxes formats their own texts meanwhile, each in a pass of its own.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "core/text/char_classes.h"
#include "graphics/fonts/char_flags.h"
#include "render/text/formatted_text.h"

// What the fonts say of a character,
constexpr uint16_t LCHAR_SPACE = CHARFLAG_SPACE;
constexpr uint16_t LCHAR_WRAP_AFTER = CHARFLAG_WRAP_AFTER;
constexpr uint16_t LCHAR_FALLBACK_WRAP_AFTER = CHARFLAG_DASH_WRAP_AFTER; // when the line would else stay too short
constexpr uint16_t LCHAR_HYPHEN_AFTER = CHARFLAG_HYPHENATION;
constexpr uint16_t LCHAR_JOINED = CHARFLAG_ZERO_WIDTH; // belongs to the glyph before it
// and what its place in the paragraph does.
constexpr uint16_t LCHAR_FIXED_SPACE = 0x0040; // keeps its width, and its word gets no letter spacing
constexpr uint16_t LCHAR_IS_OBJECT = 0x0100;
constexpr uint16_t LCHAR_COLLAPSED = 0x0200; // a space after another, or at an end of the paragraph
constexpr uint16_t LCHAR_IGNORED = 0x0400;   // a control character
constexpr uint16_t LCHAR_IS_FLOAT = 0x0800;
constexpr uint16_t LCHAR_UNSEEN = LCHAR_COLLAPSED | LCHAR_IGNORED | LCHAR_IS_FLOAT; // takes no room, makes no word

constexpr Char32 kMissingGlyph = U'?';
constexpr int kMaxLineWidth = UINT16_MAX;
constexpr size_t kMaxSpareChars = 8192; // the memory of a longer text isn't kept for the next one

// The sources from one paragraph start to the next, seen as a row of characters.
struct Paragraph {
    std::span<TextSource> sources;
    const Char32* text = nullptr;
    uint16_t* flags = nullptr; // LCHAR_, and a 0 behind the last
    // Where each character begins on one endless line, and where the last ends. They may wrap around in a text of
    // millions of characters; their differences stay right.
    uint32_t* edges = nullptr;
    int length = 0;

    bool isLast = false;
    bool hasControls = false;
    bool hasInlineBox = false;
    bool strutInUse = false;            // there is a strut, and text that would miss it
    bool preformattedLineFeeds = false; // all of it is preformatted, and it brings its own line ends

    int widthOf(int start, int end) const { return int(edges[end] - edges[start]); }
    int startOf(const TextSource& source) const { return source.textStart - sources.front().textStart; }
    int endOf(const TextSource& source) const { return startOf(source) + source.length; }
    TextSource& sourceAt(int position) const;
};

// The characters of one line.
struct LineRange {
    int start = 0;
    int end = 0;
    int indent = 0;
    bool hyphenated = false;
    bool endsAtLineFeed = false; // which stands at `end`

    int next() const { return endsAtLineFeed ? end + 1 : end; }
};

// The room that floats leave in some rows.
struct FreeBand {
    int left = 0;
    int right = 0;
    int leftOverflow = 0; // beyond the edges, for glyphs that hang out
    int rightOverflow = 0;

    int width() const { return right - left; }
};

class FormatPass {
public:
    // The formatter's floats are those of the surrounding flow. See TextFormatter::skipAlignment for `linesOnly`.
    FormatPass(TextFormatter& formatter, bool linesOnly);
    ~FormatPass();
    FormatPass(const FormatPass&) = delete;
    FormatPass& operator=(const FormatPass&) = delete;

    void formatAll();

private:
    struct CharArrays {
        std::vector<uint16_t> flags;
        std::vector<uint32_t> edges;
    };

    // How far the characters of a line reach before anything is said about where it may end.
    struct LineFit {
        int firstSeen = 0; // the first character that isn't a collapsed space or a float
        int end = 0;       // behind the last one that fits
        int available = 0;
        int allowance = 0; // what narrowed spaces can give
    };

    // -- format_pass.cpp ----------------------------------------------------------------------------------------------

    void allocate(std::span<TextSource> sources);
    void countPlacedFloat();
    std::span<const FormattedFloat> floatsAround(int y, int height) const;
    FreeBand bandAt(int y, int height) const;
    FreeBand currentBand() const { return bandAt(_y, _formatter.strutHeight); }
    int firstYWithRoom(int y, int height, int width) const;
    int yClearOf(uint32_t clear) const;
    int heightToFloatBreak(int height) const;
    void advance(int height);
    void moveDownTo(int y);

    // -- paragraph_measure.cpp ----------------------------------------------------------------------------------------

    void copyText();
    void measureText();
    void measureRun(const TextSource& source, int start, int end);
    void layOutInlineBox(const TextSource& source, int room);
    void measureInlineBox(TextSource& source);
    int roomForBracketsAround(const TextSource& source);
    TextSource* bracketAt(int index, std::u32string_view kind) const; // null for anything else
    void keepBracketsWithContent() const;
    void measureImage(TextSource& source);
    int imageHeightLimit(ldomNode* image);

    // -- line_breaker.cpp ---------------------------------------------------------------------------------------------

    void formatParagraph(std::span<TextSource> sources, bool isLast);
    int takeIndent(bool isFirstLine);
    int fittingIndent(int indent, int lineStart) const;
    LineFit fitLine(const LineRange& line);
    void beginBesideFloats(const LineRange& line, LineFit& fit);
    int endOfFirstPiece(int position) const;
    void meetFloat(const LineRange& line, int position, LineFit& fit);
    void chooseBreak(LineRange& line, const LineFit& fit) const;
    int linesToFill(int start, int end, int width) const;
    void hyphenate(LineRange& line, const LineFit& fit) const;

    // -- line_builder.cpp, line_alignment.cpp -------------------------------------------------------------------------

    void addLine(const LineRange& range);
    void alignLine(FormattedLine& line, uint32_t alignment, bool hasInlineBox);

    // -- formatted_floats.cpp -----------------------------------------------------------------------------------------

    void placeFloat(TextSource& source, int x);
    void placePendingFloats();
    void embedBlock(TextSource& source);
    void layOutEmbeddedBlock(TextSource& source, const FreeBand& band);

    static std::vector<CharArrays> spareArrays; // of passes that have ended

    TextFormatter& _formatter;
    const bool _linesOnly;
    CharArrays _arrays;
    Paragraph _paragraph;

    int _y = 0;
    int _blockIndent = 0; // of the next line
    int _laterLinesIndent = 0;
    int _lastLinkSource = -1;  // the last one whose first word was marked
    bool _besideFloat = false; // a float reaches from above _y to below it
    bool _floatWaits = false;
    // How far down the formatter's floats reach: each that has its place, with all before it; and those of each side.
    std::vector<int> _floatEnds;
    int _leftFloatEnd = 0;
    int _rightFloatEnd = 0;
    std::optional<int> _imageHeightLimit;
};

// The part of a space that may go to let more text into its line.
inline int condensableWidth(int spaceWidth, const TextFormatSettings& settings)
{
    return spaceWidth * (100 - settings.minSpaceCondensing) / 100;
}

// The part of a margin that glyphs may hang into.
constexpr int hangingRoom(int usableOverflow)
{
    return usableOverflow * 4 / 5;
}
