#include "formats/palm/palm_text.h"

#include <array>
#include <bit>
#include <vector>

#include <zlib.h>

#include "core/log.h"
#include "formats/palm/palm_database.h"

namespace {

constexpr size_t kMaxRecordText = 64 * 1024; // books have 4096 bytes in a record, or 8192

// -- trailers ---------------------------------------------------------------------------------------------------------

// Read backwards, 7 bits a byte; the byte with the highest bits is marked.
size_t trailerLength(std::string_view record)
{
    size_t length = 0;
    for (unsigned shift = 0; shift < 28 && !record.empty(); shift += 7) {
        const auto byte = uint8_t(record.back());
        record.remove_suffix(1);
        length |= size_t(byte & 0x7F) << shift;
        if (byte & 0x80)
            break;
    }
    return length;
}

std::string_view withoutTrailers(std::string_view record, uint32_t flags)
{
    constexpr uint32_t kRepeatsCharacterEnd = 1; // of the one that the record ends in
    for (int entries = std::popcount(flags & ~kRepeatsCharacterEnd); entries > 0; --entries)
        record.remove_suffix(std::min(trailerLength(record), record.size()));
    if ((flags & kRepeatsCharacterEnd) && !record.empty())
        record.remove_suffix(std::min(size_t(record.back() & 3) + 1, record.size()));
    return record;
}

// -- PalmDoc and zlib -------------------------------------------------------------------------------------------------

// A byte from 1 to 8 counts plain bytes that follow; from 0x80 on two bytes hold the distance (11 bits) and the length
// less 3 of a repetition; from 0xC0 on a byte is a space and a character. All others stand for themselves.
void unpackPalmDoc(std::string_view packed, std::string& text)
{
    const size_t start = text.size();
    for (size_t i = 0; i < packed.size() && text.size() - start < kMaxRecordText;) {
        const auto byte = uint8_t(packed[i++]);
        if (byte >= 0xC0) {
            text += ' ';
            text += char(byte & 0x7F);
        } else if (byte >= 0x80) {
            const uint32_t pair = bigEndianAt(packed, i++ - 1, 2);
            const size_t distance = (pair >> 3) & 0x7FF;
            if (distance == 0 || distance > text.size() - start)
                return;
            for (uint32_t left = (pair & 7) + 3; left > 0; --left)
                text += text[text.size() - distance];
        } else if (byte >= 1 && byte <= 8) {
            text += bytesAt(packed, i, byte);
            i += byte;
        } else {
            text += char(byte);
        }
    }
}

void unpackZlib(std::string_view packed, std::string& text)
{
    const size_t start = text.size();
    uLongf size = kMaxRecordText;
    text.resize(start + size);
    if (uncompress(reinterpret_cast<Bytef*>(text.data() + start), &size, reinterpret_cast<const Bytef*>(packed.data()),
                   uLong(packed.size())) != Z_OK)
        ZRLog::writeWarn("A record of the book's text is damaged");
    text.resize(start + size);
}

// -- Huffman ----------------------------------------------------------------------------------------------------------

// Each code stands for a phrase, which may be packed in turn. The record "HUFF" has at 8 the offset of a word for each
// first byte of a code, and at 12 that of the least and the greatest code of each length. The records "CDIC" have the
// phrases.
class HuffmanDecoder {
public:
    bool load(const PalmDatabase& database, const PalmTextLayout& layout);
    void unpack(std::string_view packed, std::string& text, int depth = 0);

private:
    static constexpr int kMaxCodeLength = 32;
    static constexpr int kMaxDepth = 32;
    static constexpr size_t kMaxPhraseBytes = 16 * 1024 * 1024; // of all of them

    struct Code {
        int length; // 0: the tables have none
        uint32_t phrase;
    };
    struct Phrase {
        std::string bytes;
        bool isPacked;
    };

    void loadPhrases(std::string_view record);
    Code decode(uint32_t nextBits) const;
    const std::string& phraseText(Phrase& phrase, int depth);

    std::array<uint32_t, 256> _byFirstByte{};
    std::array<uint32_t, kMaxCodeLength + 1> _least{};
    std::array<uint32_t, kMaxCodeLength + 1> _greatest{};
    std::vector<Phrase> _phrases;
    size_t _phraseBytes = 0;
};

bool HuffmanDecoder::load(const PalmDatabase& database, const PalmTextLayout& layout)
{
    const std::string tables = database.record(layout.huffmanRecord);
    if (!tables.starts_with("HUFF"))
        return false;
    const std::string_view words = bytesAt(tables, bigEndianAt(tables, 8, 4));
    for (size_t i = 0; i < _byFirstByte.size(); ++i)
        _byFirstByte[i] = bigEndianAt(words, 4 * i, 4);
    const std::string_view pairs = bytesAt(tables, bigEndianAt(tables, 12, 4));
    for (size_t length = 1; length <= kMaxCodeLength; ++length) {
        _least[length] = bigEndianAt(pairs, 8 * (length - 1), 4);
        _greatest[length] = bigEndianAt(pairs, 8 * (length - 1) + 4, 4);
    }
    for (uint32_t i = 1; i < std::min(layout.huffmanRecordCount, database.recordCount()); ++i)
        loadPhrases(database.record(uint64_t(layout.huffmanRecord) + i));
    return !_phrases.empty();
}

// The book's count of phrases at 8, the bits of this record's at 12, from 16 their offsets.
void HuffmanDecoder::loadPhrases(std::string_view record)
{
    constexpr uint32_t kIsPlain = 0x8000;
    if (!record.starts_with("CDIC"))
        return;
    const uint32_t total = bigEndianAt(record, 8, 4);
    const std::string_view table = bytesAt(record, 16);
    const size_t count = std::min(size_t(1) << std::min(bigEndianAt(record, 12, 4), 16u), table.size() / 2);
    for (size_t i = 0; i < count && _phrases.size() < total && _phraseBytes < kMaxPhraseBytes; ++i) {
        const uint32_t offset = bigEndianAt(table, 2 * i, 2);
        const uint32_t length = bigEndianAt(table, offset, 2);
        _phrases.push_back({std::string(bytesAt(table, offset + 2, length & ~kIsPlain)), !(length & kIsPlain)});
        _phraseBytes += sizeof(Phrase) + _phrases.back().bytes.size();
    }
}

HuffmanDecoder::Code HuffmanDecoder::decode(uint32_t nextBits) const
{
    constexpr uint32_t kLengthIsFinal = 0x80;
    const uint32_t word = _byFirstByte[nextBits >> 24];
    int length = int(word & 31);
    if (length == 0)
        return {};
    const auto code = [&] { return nextBits >> (kMaxCodeLength - length); };
    if (word & kLengthIsFinal)
        return {length, (word >> 8) - code()};
    while (length < kMaxCodeLength && code() < _least[size_t(length)])
        ++length;
    return {length, _greatest[size_t(length)] - code()};
}

// Unpacked once. Meanwhile it is empty, so a phrase that contains itself comes to an end.
const std::string& HuffmanDecoder::phraseText(Phrase& phrase, int depth)
{
    if (std::exchange(phrase.isPacked, false)) {
        const std::string packed = std::exchange(phrase.bytes, {});
        std::string text;
        if (depth < kMaxDepth && _phraseBytes < kMaxPhraseBytes)
            unpack(packed, text, depth + 1);
        _phraseBytes += text.size();
        phrase.bytes = std::move(text);
    }
    return phrase.bytes;
}

void HuffmanDecoder::unpack(std::string_view packed, std::string& text, int depth)
{
    const size_t limit = text.size() + kMaxRecordText;
    uint64_t window = 0; // the next bits, from the highest on
    int bitsInWindow = 0;
    for (size_t next = 0; text.size() < limit;) {
        for (; bitsInWindow <= 56 && next < packed.size(); bitsInWindow += 8)
            window |= uint64_t(uint8_t(packed[next++])) << (56 - bitsInWindow);
        const Code code = decode(uint32_t(window >> 32));
        if (code.length == 0 || code.length > bitsInWindow || code.phrase >= _phrases.size())
            return;
        window <<= code.length;
        bitsInWindow -= code.length;
        text += phraseText(_phrases[code.phrase], depth);
    }
}

template <class Unpack>
std::string joinRecords(const PalmDatabase& database, const PalmTextLayout& layout, size_t limit, Unpack unpack)
{
    std::string text;
    for (uint32_t i = 1; i <= layout.recordCount && i < database.recordCount(); ++i) {
        if (text.size() >= limit) {
            ZRLog::writeError("The book's text is too long: it ends before record %u", i);
            break;
        }
        unpack(withoutTrailers(database.record(i), layout.trailerFlags), text);
    }
    return text;
}

} // namespace

std::optional<std::string> unpackPalmText(const PalmDatabase& database, const PalmTextLayout& layout, size_t limit)
{
    switch (layout.compression) {
    case PalmCompression::None:
        return joinRecords(database, layout, limit, [](std::string_view plain, std::string& text) { text += plain; });
    case PalmCompression::PalmDoc:
        return joinRecords(database, layout, limit, unpackPalmDoc);
    case PalmCompression::Zlib:
        return joinRecords(database, layout, limit, unpackZlib);
    case PalmCompression::Huffman:
        HuffmanDecoder huffman;
        if (!huffman.load(database, layout))
            return std::string();
        return joinRecords(database, layout, limit,
                           [&](std::string_view packed, std::string& text) { huffman.unpack(packed, text); });
    }
    return std::nullopt;
}
