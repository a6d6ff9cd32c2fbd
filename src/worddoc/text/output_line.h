// The line that the conversion is filling, or the text of a table row, and the ways to hand it to the hooks.
#pragma once

#include <string>
#include <vector>

#include "worddoc/formatting/format_records.h"
#include "worddoc/text/text_width.h"

struct WordDiagram;

constexpr WordWidth kWordMaxLineWidth = 145 * kWordColumnWidth; // a wider line is never aligned

// Text of one look.
struct WordOutputSegment {
    WordCharacterInfo format;
    std::string text{};
    WordWidth width = 0;
};

class WordOutputLine {
public:
    // The text from here on has this format.
    void setFormat(const WordCharacterInfo& format);
    void append(char16_t character);
    void append(std::string_view ascii);
    void append(std::u16string_view text);
    void beginWithSpace(); // between this line and the one before; it takes no room
    void clear();          // the format stays

    WordWidth width() const;
    bool hasText() const; // more than white space
    bool endsWithSpace() const;
    int fontSize() const { return _segments.back().format.fontSize; }
    const std::vector<WordOutputSegment>& segments() const { return _segments; }

    // Cuts behind the last space or hyphen, if there is one, and gives the rest.
    WordOutputLine split();
    void trimEnd();
    void spreadSpaces(WordWidth count); // over the gaps between the words

private:
    std::vector<WordOutputSegment> _segments{1}; // never none
};

WordWidth wordLeftPosition(const WordDiagram& diagram);
void wordSetLeftIndent(WordDiagram& diagram, WordWidth indent);

void wordWriteLine(WordDiagram& diagram, const WordOutputLine& line);
// These two drop the white space at the line's end first.
void wordAlignLine(WordDiagram& diagram, WordOutputLine& line, WordWidth available, WordAlignment alignment);
void wordJustifyLine(WordDiagram& diagram, WordOutputLine& line, WordWidth available, WordWidth rightIndent,
                     WordAlignment alignment);

// The line holds the text of all cells, each ended by a cell mark, and the mark of the row.
void wordWriteTableRow(WordDiagram& diagram, const WordOutputLine& line, const WordRowInfo& row);
