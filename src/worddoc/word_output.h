// What the Word reader needs of the import that runs it: the bytes of the file, and the hooks that build the book.
// formats/word implements all of it.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

enum class WordListKind : uint8_t;
struct WordDocument;
struct WordFile;
struct WordParagraphInfo;
struct WordPictureInfo;

void wordFileRewind(WordFile& file);
int wordFileGetc(WordFile& file);                                                              // -1 at the end
[[nodiscard]] bool wordFileReadAt(std::span<uint8_t> buffer, uint64_t offset, WordFile& file); // all of it or false

// Where the output stands. The reader sets its text in lines of a fixed width: their runs, joined, are the text.
struct WordDiagram {
    int32_t left = 0; // in drawing units of 1/640 point
};

void wordOutDocumentBegin(WordDiagram& diagram);
void wordOutDocumentEnd(WordDiagram& diagram);
void wordOutNoteVersion(WordDiagram& diagram, int version);

// The style is kept for the paragraphs that are opened from now on. Sizes are half-points, spaces millipoints.
void wordOutParagraphStyle(WordDiagram& diagram, const WordParagraphInfo& paragraph);
void wordOutOpenParagraph(WordDiagram& diagram);
void wordOutParagraphEnd(WordDiagram& diagram, int size, int32_t spaceAfter);
void wordOutIgnoredBreak(WordDiagram& diagram, int32_t spaceAfter, bool newSection);

// Texts are UTF-8 with the halves of a surrogate pair encoded one by one.
void wordOutLineBreak(WordDiagram& diagram); // one that the document asks for
void wordOutTextRun(WordDiagram& diagram, std::string_view text, int32_t width, uint16_t styleFlags, int size);

void wordOutListBegin(WordDiagram& diagram, WordListKind kind);   // the items bring their labels as text
void wordOutListItemBegin(WordDiagram& diagram, uint16_t number); // 0: the one after the item before
void wordOutListEnd(WordDiagram& diagram);

// One width, in twips, for each cell. A line feed ends a paragraph in a cell.
void wordOutTableRow(WordDiagram& diagram, std::span<const std::string_view> cells, std::span<const int16_t> widths);
void wordOutCloseTable(WordDiagram& diagram);

// False when the picture cannot be shown.
bool wordOutPicture(WordDiagram& diagram, WordDocument& document, bool unsupported, uint32_t dataOffset,
                    const WordPictureInfo& picture);
