// Small Word documents, written byte by byte, and the books that they become.
#pragma once

#include <regex>
#include <string>
#include <vector>

#include "formats/word/word_import.h"
#include "support/parsed_document.h"
#include "support/texts.h"

namespace word_files {

using Bytes = std::string;

// Lowest byte first: le(0x0208, 2) gives 08 02. The width must not exceed 8, the bytes of the
// value.
inline Bytes le(uint64_t value, size_t width)
{
    Bytes bytes;
    for (size_t i = 0; i < width; ++i)
        bytes += char(value >> 8 * i);
    return bytes;
}

// Overwrites without shifting what lies behind; a target that is too short grows with zero bytes
// first.
inline void put(Bytes& target, size_t offset, const Bytes& bytes)
{
    target.resize(std::max(target.size(), offset + bytes.size()));
    target.replace(offset, bytes.size(), bytes);
}

// Rounds up to a multiple of the unit: 5 bytes with unit 2 become 6, and an empty string stays
// empty.
inline Bytes padded(Bytes bytes, size_t unit)
{
    bytes.resize((bytes.size() + unit - 1) / unit * unit);
    return bytes;
}

inline Bytes twoByteText(std::u16string_view text)
{
    Bytes bytes;
    for (const char16_t unit : text)
        bytes += le(unit, 2);
    return bytes;
}

// -- compound files ---------------------------------------------------------------------------------------------------

struct Stream {
    std::u16string name;
    Bytes bytes;
};

constexpr uint32_t kEndOfChain = 0xFFFFFFFE;
constexpr uint32_t kNone = 0xFFFFFFFF;
constexpr size_t kDepotOffset = 512;
constexpr size_t kDirectoryOffset = 1024;
constexpr size_t kFirstStreamOffset = 1536;

// The depot has one 4-byte entry per block, the number of the next block in its chain, so
// depot.size() / 4 is the number that the next added block gets.
struct BlockStore {
    size_t blockSize;
    Bytes depot{};
    Bytes blocks{};

    // With `scattered` an unused block follows each of the chain.
    uint32_t add(const Bytes& bytes, bool scattered = false)
    {
        const uint32_t start = uint32_t(depot.size() / 4);
        for (size_t offset = 0; offset < bytes.size(); offset += blockSize) {
            const bool isLast = offset + blockSize >= bytes.size();
            // 1000 bytes in an empty store of 512-byte blocks give the entries 1, end; scattered
            // they give 2, none, end, none.
            depot += le(isLast ? kEndOfChain : depot.size() / 4 + 1 + scattered, 4) + le(kNone, scattered ? 4 : 0);
            blocks += padded(bytes.substr(offset, blockSize), blockSize) + Bytes(scattered ? blockSize : 0, '#');
        }
        return bytes.empty() ? kEndOfChain : start;
    }
};

inline Bytes directoryEntry(const std::u16string& name, char type, uint32_t right, uint32_t child, uint32_t start,
                            size_t size)
{
    Bytes entry = padded(twoByteText(name), 128);
    // The size of the name is in bytes and counts an end mark: 14 for 1Table.
    put(entry, 64, le(2 * name.size() + 2, 2) + type + '\0' + le(kNone, 4) + le(right, 4) + le(child, 4));
    put(entry, 116, le(start, 4) + le(size, 4));
    return entry;
}

// Up to three streams. Block 0 is the depot, block 1 the directory; what the depot has no room for lies at the end.
inline Bytes compoundFile(const std::vector<Stream>& streams, bool scattered = false)
{
    BlockStore big{512}, small{64};
    // Both places are only reserved here, since their contents are known after the last add.
    big.add(Bytes(512, 0));
    big.add(Bytes(512, 0));
    Bytes entries;
    for (size_t i = 0; i < streams.size(); ++i) {
        const Bytes& bytes = streams[i].bytes;
        // The format keeps streams under 4096 bytes in the small blocks.
        const uint32_t start = (bytes.size() < 4096 ? small : big).add(bytes, scattered);
        const uint32_t right = i + 1 < streams.size() ? uint32_t(i + 2) : kNone;
        entries += directoryEntry(streams[i].name, 2, right, kNone, start, bytes.size());
    }
    // Entry 0 owns the chain of big blocks in which the small blocks lie; its child is the first
    // stream, and the others follow by their right links.
    entries.insert(0, directoryEntry(u"Root Entry", 5, kNone, 1, big.add(small.blocks), small.blocks.size()));

    Bytes header = padded("\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1", 512);
    put(header, 44, le(1, 4) + le(1, 4));
    put(header, 60, le(big.add(small.depot), 4) + le(0, 4) + le(kEndOfChain, 4));
    // Each further depot block has 512 bytes but spends 4 on its own entry. 200 entries are 800
    // bytes, so one more block; the 804 bytes then fit in two.
    const size_t moreDepotBlocks = big.depot.size() / 508; // they have their own places in the depot, too
    const uint32_t firstMore = big.add(Bytes(512 * moreDepotBlocks, 0));
    put(header, 44, le(1 + moreDepotBlocks, 4));
    for (size_t i = 0; i < moreDepotBlocks; ++i)
        put(header, 80 + 4 * i, le(firstMore + i, 4));
    put(big.blocks, 0, big.depot.substr(0, 512));
    if (moreDepotBlocks > 0)
        put(big.blocks, 512 * firstMore, big.depot.substr(512));
    put(big.blocks, 512, entries);
    return header + big.blocks;
}

// -- property pages ---------------------------------------------------------------------------------------------------

struct Run {
    size_t start;
    Bytes block; // empty: none
};

// Positions grow from the front and blocks from the back, so the runs must be few and small enough
// for the two not to meet. Byte 511 holds their number.
inline Bytes propertyPage(const std::vector<Run>& runs, size_t end, size_t entrySize)
{
    Bytes page(512, 0);
    size_t blockOffset = 510;
    for (size_t i = 0; i < runs.size(); ++i) {
        // Each run overwrites the end that the one before it wrote, so n runs leave n + 1
        // positions.
        put(page, 4 * i, le(runs[i].start, 4) + le(end, 4));
        if (runs[i].block.empty())
            continue;
        // Blocks start at even offsets because the entry holds half the offset in one byte: a
        // first block of 5 bytes takes 6, lies at 504 and is entered as 252.
        blockOffset -= padded(runs[i].block, 2).size();
        put(page, blockOffset, runs[i].block);
        put(page, 4 * (runs.size() + 1) + i * entrySize, le(blockOffset / 2, 1));
    }
    page.back() = char(runs.size());
    return page;
}

// -- Word 97 ----------------------------------------------------------------------------------------------------------

inline Bytes modifier(uint16_t code, int operand)
{
    constexpr size_t kOperandSizes[] = {1, 1, 2, 4, 2, 2, 0, 3};
    // The top three bits of the code choose the size: 0x2403 >> 13 is 1, so one byte. Kind 6 gets
    // no operand here.
    return le(code, 2) + le(uint64_t(operand), kOperandSizes[code >> 13]);
}

// The text is one piece of two-byte characters.
class Word97File {
public:
    static constexpr size_t kTextStart = 0x800;
    static constexpr size_t kTextLengthsField = 76;
    static constexpr size_t kComplexPartField = 418;

    Word97File()
    {
        put(header, 2, le(193, 2));
        put(header, 10, le(0x0208, 2)); // "1Table", pictures
        put(header, 24, le(kTextStart, 4));
    }

    // With its end mark.
    Word97File& paragraph(std::u16string_view text, const Bytes& modifiers = {}, uint16_t style = 0)
    {
        const Bytes content = le(style, 2) + modifiers;
        const Bytes block = le(content.size() / 2 + content.size() % 2, 1) + content;
        // The count is in units of two bytes. Odd content follows it directly: 5 bytes give 3,
        // read as 2 * 3 - 1. Even content needs a zero byte before the count, which says that the
        // size is exactly twice it. The start must be taken before the text is added.
        _paragraphs.push_back({textEnd(), content.size() % 2 ? block : '\0' + block});
        return more(text);
    }
    Word97File& more(std::u16string_view text)
    {
        _text += text;
        return *this;
    }
    // Of the text that follows.
    Word97File& run(const Bytes& modifiers = {})
    {
        _characters.push_back({textEnd(), modifiers.empty() ? Bytes() : le(modifiers.size(), 1) + modifiers});
        return *this;
    }
    // The text that follows is of that kind: 0 is the main text, 1 footnotes, 5 endnotes, 6 text boxes.
    Word97File& kind(size_t index)
    {
        // The length of a kind is written when the next begins, so returning to an earlier kind
        // would overwrite its length.
        put(header, kTextLengthsField + 4 * _kind, le(_text.size() - _kindStart, 4));
        _kind = index;
        _kindStart = _text.size();
        return *this;
    }
    Word97File& table(size_t field, const Bytes& bytes, const Bytes& behind = {})
    {
        put(header, field, le(_tables.size(), 4) + le(bytes.size(), 4));
        _tables += bytes + behind;
        return *this;
    }

    Bytes bytes(bool scattered = false) const
    {
        // The copy takes the tables and the last length, so the call can be repeated.
        Word97File file = *this;
        file.kind(0);
        const Bytes onePiece = le(0, 4) + le(_text.size(), 4) + le(0, 2) + le(kTextStart, 4) + le(0, 2);
        file.table(kComplexPartField, complexPart.empty() ? "\2" + le(onePiece.size(), 4) + onePiece : complexPart);

        // Padding to 4096 puts the pages on multiples of 512, by which they are numbered, and
        // makes the stream too large for the small blocks.
        Bytes document = padded(Bytes(kTextStart, 0) + twoByteText(_text), 4096);
        file.table(0x102, le(0, 8) + le(document.size() / 512, 4));
        document += propertyPage(_paragraphs, textEnd(), 13);
        file.table(0xFA, le(0, 8) + le(document.size() / 512, 4));
        document += propertyPage(_characters, textEnd(), 1);
        // Last, because each table call above still sets a field of the header.
        put(document, 0, file.header);
        return compoundFile({{u"WordDocument", document}, {u"1Table", file._tables}, {u"Data", data}}, scattered);
    }

    Bytes header;
    Bytes complexPart; // in place of the one piece
    Bytes data;

private:
    size_t textEnd() const { return kTextStart + 2 * _text.size(); }

    std::u16string _text;
    std::vector<Run> _paragraphs;
    std::vector<Run> _characters;
    Bytes _tables;
    size_t _kind = 0;
    size_t _kindStart = 0;
};

// -- the book ---------------------------------------------------------------------------------------------------------

constexpr char kRefused[] = "refused";

// The content of the body as it is.
inline std::string exactBody(const Bytes& file)
{
    const auto document = emptyDocument();
    if (!importWordBinary(streamOf(file), *document))
        return kRefused;
    const std::string dump = xmlDump(document);
    const size_t start = dump.find("<body>");
    return start == dump.npos ? "" : dump.substr(start + 6, dump.rfind("</body>") - start - 6);
}

// The same without what says nothing: default styles, and the space that begins a block.
inline std::string body(const Bytes& file)
{
    // Only the bare alignment goes; a style that says more stays whole.
    static const std::regex plainStyle(" style=\"text-align: left; \"");
    static const std::regex leadingSpace("(<(p|li)( [^>]*)?>) ");
    const std::string plain = std::regex_replace(exactBody(file), plainStyle, "");
    return std::regex_replace(plain, leadingSpace, "$1");
}

inline std::string body(const Word97File& file)
{
    return body(file.bytes());
}

} // namespace word_files
