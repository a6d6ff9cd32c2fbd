// FormattedText: the inline content of one final block, as sources that are put in and as the lines that come out.
// Filled by layoutFinalBlock, formatted at a width any number of times, then drawn or asked where its words stand.
// Lines run left to right; coordinates are pixels from the top left corner of the block's content.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "core/basic_types.h"
#include "core/text/string_list.h"
#include "dom/render_settings.h"
#include "style/style_codes.h"

class FloatIntrusion;
class LVDrawBuf;
class LVFont;
class TextLanguageConfig;
class ldomHighlightSpanList;
class ldomNode;

// -- sources ----------------------------------------------------------------------------------------------------------

// A source with an alignment starts a paragraph; one without continues it.
constexpr uint32_t LSRC_ALIGN_MASK = 0x7;
constexpr uint32_t LSRC_ALIGN_LEFT = 1;
constexpr uint32_t LSRC_ALIGN_RIGHT = 2;
constexpr uint32_t LSRC_ALIGN_CENTER = 3;
constexpr uint32_t LSRC_ALIGN_JUSTIFY = 4;
constexpr uint32_t LSRC_OWN_TEXT = 0x8;              // the formatter keeps a copy of the text: set on every text source
constexpr uint32_t LSRC_LAST_LINE_ALIGN_MASK = 0x70; // the same codes; 0: as the paragraph, but left for justified
constexpr int LSRC_LAST_LINE_ALIGN_SHIFT = 4;
constexpr uint32_t LSRC_LAST_ALIGN_NOT_FIRST = 0x80; // not for a last line that is the first too

constexpr uint32_t LSRC_VALIGN_MASK = 0x700; // 0: on the baseline, shifted by verticalOffset
constexpr uint32_t LSRC_VALIGN_SUB = 0x100;
constexpr uint32_t LSRC_VALIGN_SUPER = 0x200;
constexpr uint32_t LSRC_VALIGN_MIDDLE = 0x300;
constexpr uint32_t LSRC_VALIGN_BOTTOM = 0x400;
constexpr uint32_t LSRC_VALIGN_TEXT_BOTTOM = 0x500;
constexpr uint32_t LSRC_VALIGN_TOP = 0x600;
constexpr uint32_t LSRC_VALIGN_TEXT_TOP = 0x700;
constexpr uint32_t LSRC_STRUT_CONFINED = 0x800; // never makes its line higher than the strut

constexpr uint32_t LSRC_UNDERLINE = 0x1000;
constexpr uint32_t LSRC_OVERLINE = 0x2000;
constexpr uint32_t LSRC_LINE_THROUGH = 0x4000;
constexpr uint32_t LSRC_LINK = 0x8000;          // its first word is marked WORD_LINK_START
constexpr uint32_t LSRC_PREFORMATTED = 0x10000; // spaces are neither collapsed nor scaled
constexpr uint32_t LSRC_NOWRAP = 0x20000;
constexpr uint32_t LSRC_LOCKED_SPACING = 0x40000; // spaces are neither widened nor narrowed
constexpr uint32_t LSRC_HYPHENATE = 0x80000;

constexpr uint32_t LSRC_IMAGE = 0x100000; // set on every object, inline boxes and floats too
constexpr uint32_t LSRC_INLINE_BOX = 0x200000;
constexpr uint32_t LSRC_FLOAT = 0x400000;
constexpr uint32_t LSRC_FLOAT_PLACED = 0x800000; // by the format that is running, or ran last

constexpr uint32_t LSRC_CLEAR_RIGHT = 0x1000000; // the paragraph starts below the right floats
constexpr uint32_t LSRC_CLEAR_LEFT = 0x2000000;
constexpr uint32_t LSRC_CLEAR_MASK = LSRC_CLEAR_RIGHT | LSRC_CLEAR_LEFT;
constexpr uint32_t LSRC_CLEAR_ONLY = 0x4000000;   // a last source that only carries the clears for the block's end
constexpr uint32_t LSRC_FIT_GLYPHS = 0x8000000;   // no ink reaches over the line's edges, no punctuation hangs
constexpr uint32_t LSRC_STYLE_CHECK = 0x10000000; // textSourceStyleValue has something to tell
constexpr uint32_t LSRC_BOX_TEXT = 0x20000000;    // drawn stretched into the box of its parent element
constexpr uint32_t LSRC_OWN_INDENT = 0x80000000;  // the paragraph takes this source's indent, not the block's

constexpr uint32_t clearFlagsOf(Clear clear)
{
    return (clear == Clear::Left || clear == Clear::Both ? LSRC_CLEAR_LEFT : 0) |
           (clear == Clear::Right || clear == Clear::Both ? LSRC_CLEAR_RIGHT : 0);
}

constexpr Color32 kSourceColorNone = 0xFFFFFFFF; // text: the draw buffer's colour; background: none
constexpr Color32 kSourceColorInvisible = 0xDDFFFFFF;

// A run of text in one font, or an object that stands for one character.
struct TextSource {
    ldomNode* node = nullptr; // null for text that no node made
    TextLanguageConfig* language = nullptr;
    int indent = 0;         // above 0: of the first line; below 0: of all the others
    int verticalOffset = 0; // of its baseline from the line's, downwards
    int lineHeight = 0;
    int letterSpacing = 0;
    Color32 colour = kSourceColorNone;
    Color32 background = kSourceColorNone;
    uint32_t flags = 0;
    int index = 0; // among the sources

    int textStart = 0; // in TextFormatter::text
    int length = 0;    // 1 for an object

    // Text.
    LVFont* font = nullptr;
    int sourceOffset = 0; // of its first character in the node's text

    // Objects, once they are measured.
    int width = 0;
    int height = 0;
    int baseline = 0; // of an inline box, from its top

    bool isObject() const { return flags & LSRC_IMAGE; }
    bool isFloat() const { return flags & LSRC_FLOAT; }
    bool isInlineBox() const { return flags & LSRC_INLINE_BOX; }
};

enum class SourceStyleValue { Hidden = 1, LineBreak = 2, WordBreak = 3 };

// What the style of the source's element says: 1 for hidden, else the property's code. 0 without LSRC_STYLE_CHECK.
int textSourceStyleValue(const TextSource& source, SourceStyleValue kind);

// -- the result of a format -------------------------------------------------------------------------------------------

constexpr uint16_t WORD_SPACE_AFTER = 0x0001; // the gap behind it may be widened and narrowed
constexpr uint16_t WORD_HYPHEN = 0x0004;      // ends at a hyphenation point
constexpr uint16_t WORD_LINK_START = 0x0010;
constexpr uint16_t WORD_IMAGE = 0x0020;
constexpr uint16_t WORD_INLINE_BOX = 0x0040;
constexpr uint16_t WORD_PARA_START = 0x0400;
constexpr uint16_t WORD_PARA_END = 0x0800;
constexpr uint16_t WORD_ALIGN_TOP = 0x1000;
constexpr uint16_t WORD_ALIGN_BOTTOM = 0x2000;
constexpr uint16_t WORD_STRUT_CONFINED = 0x4000;

struct FormattedWord {
    int source = 0; // index of its TextSource, which has an object's height and baseline
    int start = 0;  // of text: its characters within the source
    int length = 0;
    int x = 0;                // from the line's x
    int y = 0;                // of its baseline (an image's bottom) from the line's baseline, downwards
    int width = 0;            // with the space or hyphen behind it
    int minWidth = 0;         // with that space narrowed as far as allowed
    int expandableCount = 0;  // characters that take the added spacing
    int16_t addedSpacing = 0; // by justification, pixels a character
    uint16_t flags = 0;

    bool isObject() const { return flags & (WORD_IMAGE | WORD_INLINE_BOX); }
};

constexpr uint8_t LINE_AVOID_BREAK_BEFORE = 1;
constexpr uint8_t LINE_AVOID_BREAK_AFTER = 2;

struct FormattedLine {
    int firstWord = 0; // see FormattedText::words
    int wordCount = 0;
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;
    int baseline = 0; // from the line's top
    uint8_t flags = 0;
};

struct FormattedFloat {
    const TextSource* source = nullptr; // null for a float of the surrounding flow
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;
    int inwardMargin = 0; // on the side that faces the text, which may hang into it
    uint32_t clear = 0;   // LSRC_CLEAR_LEFT, LSRC_CLEAR_RIGHT
    bool right = false;
    String32List footnoteIds; // cited inside it
    std::vector<int> breaks;  // of one that is higher than a page: where it may end inside, from its top

    bool keepsTogetherAt(int lineTop) const
    {
        return y < lineTop && lineTop < y + height && !std::ranges::binary_search(breaks, lineTop - y);
    }
};

// A footnote that is cited inside an inline box, or in a line of an embedded block.
struct InnerCitation {
    int source = -1;
    int line = -1;
    String32 id;
};

// -- the formatter ----------------------------------------------------------------------------------------------------

struct TextFormatSettings {
    DocumentImageScaling imageScaling;
    int spaceWidthScale = 100;                    // percent
    int minSpaceCondensing = 50;                  // percent of its width to which a space may be narrowed
    int unusedSpaceThreshold = 5;                 // percent of a line that may stay unused before a word is hyphenated
    int maxAddedLetterSpacing = 0;                // percent of the font size
    std::array<uint32_t, 4> highlightValues = {}; // three colours, and how bookmarks are marked
};

// What a format is told of the block's surroundings.
struct TextSurroundings {
    LineDirection direction{};  // only handed on to the layout of floats and boxes
    int usableLeftOverflow = 0; // room beside the block into which glyphs may hang
    int usableRightOverflow = 0;
    bool hangingPunctuation = false;
    bool handFloatsToFlow = false; // own floats may reach below the block
};

struct TextFormatter {
    std::vector<TextSource> sources;
    std::vector<Char32> text; // of all sources in a row; a 0 for each object

    std::vector<FormattedLine> lines;
    std::vector<FormattedWord> words; // of all lines in a row
    std::vector<FormattedFloat> floats;
    std::vector<InnerCitation> innerCitations; // found by the first format, which lays the boxes out
    int height = 0;

    int width = 0;
    int pageHeight = 0;
    TextSurroundings surroundings;
    int strutHeight = 0; // the least height of a line; 0: no strut
    int strutBaseline = 0;
    TextFormatSettings settings;

    // False when the result must not be kept for later.
    bool reusable = true;
    // Set for block layout, which only wants to know where lines end and how high they are: a line without an inline
    // box is then not aligned, and all that it holds of one source is one word.
    bool skipAlignment = false;
    bool linesIncomplete = false; // they can't be drawn as they are
};

TextFormatter* textFormatterCreate(int width);
void textFormatterDestroy(TextFormatter* formatter);

// The source says what the text looks like and where it comes from; its length is that of the text.
void textFormatterAddText(TextFormatter* formatter, std::u32string_view text, TextSource source);
// For who has the text in another form: appends the source, and returns the room for its characters.
std::span<Char32> textFormatterAddSource(TextFormatter* formatter, const TextSource& source);
void textFormatterAddObject(TextFormatter* formatter, TextSource object);

// Cheap to make for every paragraph: the memory of a result that is not reusable goes on to the next formatter.
class FormattedText {
public:
    FormattedText() : _formatter(textFormatterCreate(0)) {}
    ~FormattedText() { textFormatterDestroy(_formatter); }
    FormattedText(const FormattedText&) = delete;
    FormattedText& operator=(const FormattedText&) = delete;

    TextFormatter* formatter() { return _formatter; }
    const TextFormatter* formatter() const { return _formatter; }

    // A value outside its range is ignored.
    void setImageScaling(const DocumentImageScaling& scaling);
    void setSpaceWidthScale(int percent);       // 10 to 500
    void setSpaceCondensing(int percent);       // 25 to 100
    void setUnusedSpaceThreshold(int percent);  // 0 to 20
    void setMaxAddedLetterSpacing(int percent); // 0 to 20
    void setHighlightColors(const std::array<uint32_t, 4>& values);

    // An image, or with LSRC_INLINE_BOX or LSRC_FLOAT a box. Nothing is added for a node that is not in use.
    void addObject(uint32_t flags, int lineHeight, int verticalOffset, int indent, ldomNode* node,
                   TextLanguageConfig* language, int letterSpacing = 0);

    // Replaces lines and floats, and returns the height. The footprint brings the floats of the surrounding flow, and
    // is given those of the text when it asks for them.
    int format(int width, int pageHeight, LineDirection direction = {}, int usableLeftOverflow = 0,
               int usableRightOverflow = 0, bool hangingPunctuation = false, FloatIntrusion* footprint = nullptr);
    // Makes up for what the last format left out for the sake of block layout.
    void completeLines();

    std::span<const TextSource> sources() const { return _formatter->sources; }
    std::span<const FormattedLine> lines() const { return _formatter->lines; }
    std::span<const FormattedFloat> floats() const { return _formatter->floats; }
    std::span<const FormattedWord> words(const FormattedLine& line) const
    {
        return {_formatter->words.data() + line.firstWord, size_t(line.wordCount)};
    }
    const TextSource& sourceOf(const FormattedWord& word) const { return _formatter->sources[size_t(word.source)]; }
    std::u32string_view textOf(const TextSource& source) const
    {
        return {_formatter->text.data() + source.textStart, size_t(source.length)};
    }
    std::u32string_view textOf(const FormattedWord& word) const
    {
        return textOf(sourceOf(word)).substr(size_t(word.start), size_t(word.length));
    }

    // Draws the lines that meet the buffer's clip, with the text's corner at x, y. Marks are inverted, bookmarks
    // shaded or underlined; both are given from that corner.
    void draw(LVDrawBuf& buffer, int x, int y, const ldomHighlightSpanList* marks = nullptr,
              const ldomHighlightSpanList* bookmarks = nullptr);

private:
    TextFormatter* _formatter;
};

// Appends the spans, given within the final block around the node, to the target in document coordinates.
void translateHighlightSpans(const ldomHighlightSpanList& source, ldomHighlightSpanList& target, ldomNode* node);
