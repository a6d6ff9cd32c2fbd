// The formatting of the document, whatever generation stored it: records of paragraphs, character runs, sections, table
// rows and pictures. The property readers fill the lists; the conversion follows them, and meets each record at its
// position, a file offset. Lengths are twips.
#pragma once

#include <array>
#include <cstdint>
#include <map>

#include "worddoc/word_reader.h"

constexpr uint16_t kWordNoStyle = 0xFFFF;
constexpr uint8_t kWordListLevels = 9;
constexpr uint16_t kWordOldStyleList = 2047; // as a list override: the paragraph carries its list definition itself
constexpr int kWordDefaultFontSize = 20;
constexpr int kWordMinFontSize = 8;
constexpr int kWordMaxFontSize = 240;
constexpr uint8_t kWordMaxColumns = 31;

enum class WordAlignment : uint8_t { Left, Centre, Right, Justified };

struct WordParagraphInfo {
    uint32_t position = 0;
    uint16_t styleIndex = kWordNoStyle;
    uint16_t nextStyleIndex = kWordNoStyle;
    int16_t spaceBefore = 0;
    int16_t spaceAfter = 0;
    int16_t leftIndent = 0;
    int16_t firstLineIndent = 0;
    int16_t rightIndent = 0;
    WordAlignment alignment = WordAlignment::Left;

    uint8_t numberFormat = 0;
    uint8_t numberingLevel = 0;
    uint8_t listLevel = kWordListLevels; // Word 97, from 0; this value means none
    uint16_t listOverride = 0;           // Word 97, from 1
    uint16_t listStart = 1;
    uint16_t listCharacter = 0; // the bullet, or what follows the number
    char16_t listOpening = 0;   // before the number; before Word 97
    bool isDropCap = false;     // a paragraph of its own, although it begins the next
    bool isBullet = false;
    bool noRestart = false;
};

enum WordStyleFlag : uint16_t {
    WordBold = 0x0001,
    WordItalic = 0x0002,
    WordUnderline = 0x0004,
    WordCapitals = 0x0008,
    WordSmallCapitals = 0x0010,
    WordStrike = 0x0020,
    WordHidden = 0x0040,
    WordDeleted = 0x0080,
    WordSuperscript = 0x0100,
    WordSubscript = 0x0200,
};

struct WordCharacterInfo {
    uint32_t position = 0;
    uint16_t styleFlags = 0;
    uint16_t fontSize = kWordDefaultFontSize; // in half-points
    uint8_t fontNumber = 0;
    uint8_t colour = 0;
    char16_t symbol = 0; // shown in the place of a parenthesis, when there is one

    bool has(WordStyleFlag flag) const { return styleFlags & flag; }
    void set(WordStyleFlag flag, bool on) { styleFlags = uint16_t(on ? styleFlags | flag : styleFlags & ~flag); }
    void invert(WordStyleFlag flag) { styleFlags ^= flag; }
    void setFont(uint16_t number) { fontNumber = number <= UINT8_MAX ? uint8_t(number) : 0; }
};

struct WordSectionInfo {
    bool newPage = true;
    uint16_t includePreviousLevels = 0; // a bit for each level of the headings' numbers
    uint16_t hangingLevels = 0;
    std::array<uint8_t, kWordListLevels> levelNumberFormat{};
    uint8_t headerFooterBits = 0;

    bool operator==(const WordSectionInfo&) const = default;
};

enum WordBorder : uint8_t { WordBorderTop = 1, WordBorderLeft = 2, WordBorderBottom = 4, WordBorderRight = 8 };

struct WordRowInfo {
    uint32_t start = kWordNoOffset;
    uint32_t end = kWordNoOffset; // of the mark that ends the row
    std::array<int16_t, kWordMaxColumns + 1> columnWidth{};
    uint8_t columnCount = 0;
    uint8_t borders = 0;
};

struct WordPictureRef {
    uint32_t position;
    uint32_t dataOffset; // a file offset, too
};

enum class WordNumberingKind { None, Outline, Numbered, Sequence, Bullet };

WordNumberingKind wordNumberFormatKind(uint8_t numberingLevel);
bool wordIsListParagraph(const WordParagraphInfo& paragraph, WordVersion version); // never a heading
bool wordIsNumberedHeading(const WordParagraphInfo& paragraph, WordVersion version);

// They bring a record within what the output can show; the lists hold only such.
void wordNormaliseParagraph(WordParagraphInfo& paragraph);
void wordAdjustCharacter(WordCharacterInfo& character);

struct WordFormatRecords {
    std::vector<WordParagraphInfo> paragraphs;
    std::vector<WordCharacterInfo> characters;
    WordSectionInfo firstSection;
    std::map<uint32_t, WordSectionInfo> sections; // by stream offset
    std::vector<WordRowInfo> rows;
    std::map<uint32_t, uint32_t> pictures; // data offsets by position
};

// A paragraph or a run at the position of the last one replaces it.
void wordAddParagraph(WordFormatRecords& records, WordParagraphInfo paragraph);
void wordAddCharacter(WordFormatRecords& records, WordCharacterInfo character);
void wordAddSection(WordFormatRecords& records, const WordSectionInfo& section, uint32_t streamOffset);
void wordAddRow(WordFormatRecords& records, WordRowInfo row);
void wordAddPictureRef(WordFormatRecords& records, const WordPictureRef& picture);

// The first for null; null after the last.
template <class Record>
const Record* wordNextRecord(const std::vector<Record>& records, const Record* record)
{
    const size_t index = record ? size_t(record - records.data()) + 1 : 0;
    return index < records.size() ? &records[index] : nullptr;
}

// The first for a null `previous`; else the one that begins at or just behind the offset; else `previous`.
const WordSectionInfo* wordFindSection(const WordFormatRecords& records, const WordSectionInfo* previous,
                                       uint32_t streamOffset);
uint32_t wordFindPictureRef(const WordFormatRecords& records, uint32_t fileOffset); // the data offset, or kWordNoOffset
