/*
 * Fills a TexHyph from a dictionary that is either a Palm database or XML. TexHyph::load tries the
 * Palm header first and goes back to the start of the stream for XML when it doesn't fit. Both
 * ways end in TexHyph::addPattern, which gets the letters of a pattern and one digit more than
 * there are letters. Palm patterns are decoded through a table of codes that a first pass over the
 * records fills. XML goes through readWhole, which takes simple patterns straight from the bytes
 * and leaves the rest to the parser and its callbacks.
 */
#include "style/language/hyph_pattern_file.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "core/log.h"
#include "core/text/char_case.h"
#include "core/text/string_convert.h"
#include "core/text/unicode_units.h"
#include "stream/encoding/ascii_chars.h"
#include "stream/open_path.h"
#include "stream/parser/xml_parser.h"
#include "stream/stream_tools.h"
#include "style/language/tex_hyph.h"

namespace {

constexpr std::string_view kPatternStart = "<pattern>";
constexpr std::string_view kPatternEnd = "</pattern>";

// A dictionary as a Palm database. Its header has the type "HypHAlR4" at byte 60 and the number of records at 76, in
// big-endian order. Behind the list of records (8 bytes each) and 2 more bytes the records follow one another:
//     0  two characters of 16 bits, little-endian
//     4  the one-byte codes that stand for them in all patterns of the file
//     6  the two digits of the pattern that is the first character alone; "00" when there is none
//   520  the length of the patterns that follow, big-endian
//   522  patterns: a count n, n codes, n + 1 digits
class PalmDictionaryReader {
public:
    explicit PalmDictionaryReader(LVStream& stream) : _stream(stream) {}

    bool readHeader(); // false for a file of another kind
    bool readPatterns(TexHyph& patterns);

private:
    static constexpr uint32_t kHeaderSize = 78;
    static constexpr size_t kTypeOffset = 60;
    static constexpr size_t kRecordCountOffset = 76;
    static constexpr std::string_view kType = "HypHAlR4";
    static constexpr uint32_t kMaxRecords = 255;

    // Read from the stream in one piece. All members are bytes, so neither padding nor the byte
    // order of the machine matters; a wider type would bring in both.
    struct RecordHead {
        uint8_t characters[2][2];
        uint8_t codes[2];
        uint8_t digits[2];
        uint8_t unused[512];
        uint8_t dataLength[2];
    };
    static_assert(sizeof(RecordHead) == 522);

    template <class Visit>
    bool forEachRecord(Visit visit);
    void addPatterns(TexHyph& patterns, std::span<const uint8_t> data) const;
    void addPattern(TexHyph& patterns, std::span<const uint8_t> codes, std::span<const uint8_t> digits) const;

    LVStream& _stream;
    uint32_t _recordCount = 0;
    // A code that no record explains stands for character 0.
    std::array<Char32, 256> _characterOfCode{};
};

bool PalmDictionaryReader::readHeader()
{
    uint8_t header[kHeaderSize];
    if (_stream.MoveTo(0) != 0 || _stream.ReadFully(header, kHeaderSize) != kHeaderSize)
        return false;
    _recordCount = uint32_t(header[kRecordCountOffset] << 8 | header[kRecordCountOffset + 1]);
    return _recordCount >= 1 && _recordCount <= kMaxRecords &&
           std::memcmp(header + kTypeOffset, kType.data(), kType.size()) == 0;
}

// A pattern may use a code that a later record explains, so the records are read twice.
bool PalmDictionaryReader::readPatterns(TexHyph& patterns)
{
    // The codes are stored before addPattern is called, because it looks the first character up in
    // the table. The bytes 0x30 0x04 give the character 0x0430.
    const auto learnCodes = [&](const RecordHead& head, std::span<const uint8_t>) {
        for (int i = 0; i < 2; ++i)
            _characterOfCode[head.codes[i]] = Char32(head.characters[i][0] | head.characters[i][1] << 8);
        if (head.digits[0] != '0' || head.digits[1] != '0')
            addPattern(patterns, std::span(head.codes).first(1), head.digits);
    };
    return forEachRecord(learnCodes) &&
           forEachRecord([&](const RecordHead&, std::span<const uint8_t> data) { addPatterns(patterns, data); });
}

template <class Visit>
bool PalmDictionaryReader::forEachRecord(Visit visit)
{
    // With 3 records this is 78 + 24 + 2 = 104. Each pass seeks here itself, so it doesn't matter
    // where the stream stood before.
    const uint32_t firstRecord = kHeaderSize + 8 * _recordCount + 2;
    if (_stream.MoveTo(firstRecord) != firstRecord)
        return false;
    std::vector<uint8_t> data;
    for (uint32_t i = 0; i < _recordCount; ++i) {
        RecordHead head;
        if (_stream.ReadFully(&head, sizeof head) != sizeof head)
            return false;
        // The bytes 1 and 44 give 300. The buffer is reused for the next record, so a visitor must
        // not keep its span.
        data.resize(size_t(head.dataLength[0] << 8 | head.dataLength[1]));
        if (_stream.ReadFully(data.data(), uint32_t(data.size())) != data.size())
            return false;
        visit(head, data);
    }
    return true;
}

void PalmDictionaryReader::addPatterns(TexHyph& patterns, std::span<const uint8_t> data) const
{
    while (!data.empty()) {
        const size_t count = data[0];
        // A pattern of 3 codes takes 1 + 3 + 4 = 8 bytes. Even a count of 0 takes 2, so the loop
        // always moves on.
        const size_t size = 1 + count + (count + 1);
        // A pattern that runs past the end of the record is dropped, but those before it stay and
        // the load goes on.
        if (size > data.size())
            return;
        addPattern(patterns, data.subspan(1, count), data.subspan(1 + count, count + 1));
        data = data.subspan(size);
    }
}

void PalmDictionaryReader::addPattern(TexHyph& patterns, std::span<const uint8_t> codes,
                                      std::span<const uint8_t> digits) const
{
    std::u32string letters;
    for (const uint8_t code : codes)
        letters += _characterOfCode[code];
    std::vector<uint8_t> values;
    // Anything but a digit counts as 0 and still fills its place, since TexHyph::addPattern
    // expects one value more than letters.
    for (const uint8_t digit : digits)
        values.push_back(isAsciiDigit(digit) ? uint8_t(digit - '0') : 0);
    patterns.addPattern(letters, values);
}

// False at the end of the file.
bool appendBlock(LVStream& file, std::string& bytes)
{
    char block[16 * 1024];
    const uint32_t size = file.ReadFully(block, sizeof block);
    bytes.append(block, size);
    return size > 0;
}

// Up to the end of the first pattern, which the parser has to see. 0 unless the file is in UTF-8 and has no comment
// there.
size_t sizeOfPlainHead(std::string_view file)
{
    const size_t firstEnd = file.find(kPatternEnd);
    const std::string_view head = file.substr(0, firstEnd == file.npos ? 0 : firstEnd + kPatternEnd.size());
    // This also turns away a DOCTYPE, which starts with the same two characters as a comment.
    return head.find(R"(encoding="UTF-8")") != head.npos && head.find("<!") == head.npos ? head.size() : 0;
}

// Leaves the minimum as it is when the text is no number. One that was never set stays at -1, and
// HyphDescription::isValid fails.
void parseMinimum(const Char32* text, int32_t& minimum)
{
    if (int32_t number = 0; String32(text).parseInt(number))
        minimum = number;
}

} // namespace

bool HyphPatternReader::read(const LVStreamRef& stream)
{
    LVXMLParser parser(stream, this, true, false);
    return parser.detectFormat() && parser.parseDocument();
}

bool HyphPatternReader::readWhole(LVStream& file)
{
    std::string unread; // what is left for the parser
    bool hasMore = appendBlock(file, unread);
    // Judged by the first block alone: if the first pattern doesn't end within it, this is 0 and
    // the whole file goes to the parser.
    const size_t headSize = sizeOfPlainHead(unread);
    for (; hasMore; hasMore = appendBlock(file, unread)) {
        // Patterns that were added are cut out behind the head, so the parser doesn't add them
        // again. A pattern that the block's end cuts in two stays in the buffer and is tried again
        // with the next block.
        if (headSize > 0)
            unread.erase(headSize, addPlainPatterns(std::string_view(unread).substr(headSize)));
    }
    return !unread.empty() && read(LVMemoryStreamFor(unread.data(), uint32_t(unread.size()), false, OpenRead));
}

size_t HyphPatternReader::addPlainPatterns(std::string_view bytes)
{
    const auto endsPlainText = [](char c) { return c == '<' || c == '&' || uint8_t(c) < ' '; };
    for (std::string_view rest = bytes;;) {
        while (!rest.empty() && isWhitespace(uint8_t(rest.front())))
            rest.remove_prefix(1);
        const size_t taken = bytes.size() - rest.size();
        if (!rest.starts_with(kPatternStart))
            return taken;
        rest.remove_prefix(kPatternStart.size());

        // Room for the longest pattern that counts, with a digit in each gap: n letters and n + 1
        // digits.
        Char32 text[2 * MAX_PATTERN_SIZE + 1];
        int length = std::size(text);
        const int size = int(std::ranges::find_if(rest, endsPlainText) - rest.begin());
        int decodedSize = size;
        decodeUtf8Chunk(rest.data(), decodedSize, text, length);
        // Text that wasn't decoded to its last byte, as when it overfills the buffer, or that
        // isn't followed directly by the end tag is left to the parser, along with everything
        // behind it.
        if (decodedSize != size || !rest.substr(size_t(size)).starts_with(kPatternEnd))
            return taken;
        addPattern({text, size_t(length)});
        rest.remove_prefix(size_t(size) + kPatternEnd.size());
    }
}

ldomNode* HyphPatternReader::OnTagOpen(const Char32*, const Char32* name)
{
    const std::u32string_view tag = name;
    _insideDescription = tag == U"HyphenationDescription";
    if (tag == U"pattern") {
        _hasMetPattern = true;
        _insidePattern = _patterns != nullptr;
        if (!_patterns)
            _parser->requestStop();
    }
    return nullptr;
}

void HyphPatternReader::OnTagAttribute(const Char32*, const Char32* name, const Char32* value)
{
    if (!_insideDescription)
        return;
    const std::u32string_view attribute = name;
    if (attribute == U"title")
        _description.title = value;
    else if (attribute == U"lang")
        _description.language = value;
    else if (attribute == U"lefthyphenmin")
        parseMinimum(value, _description.leftMinimum);
    else if (attribute == U"righthyphenmin")
        parseMinimum(value, _description.rightMinimum);
}

void HyphPatternReader::OnTextData(const Char32* text, int length, uint32_t)
{
    if (_insidePattern)
        addPattern({text, size_t(length)});
}

void HyphPatternReader::addPattern(std::u32string_view text)
{
    _letters.clear();
    // There is a digit for each gap, starting with the one before the first letter. For " ach4"
    // the letters become " ach" and the digits 0 0 0 0 4.
    _digits.assign(1, 0);
    for (const Char32 c : text) {
        if (isAsciiDigit(c)) {
            _digits.back() = uint8_t(c - '0');
        } else {
            _letters += lowerCaseChar(c);
            _digits.push_back(0);
        }
    }
    _patterns->addPattern(_letters, _digits);
}

bool TexHyph::load(const LVStreamRef& stream)
{
    bool loaded = false;
    if (PalmDictionaryReader palm(*stream); palm.readHeader()) {
        stream->ComputeCrc32(&_dictionaryHash);
        loaded = palm.readPatterns(*this);
    } else {
        // readHeader has moved the stream, so XML starts over from byte 0.
        loaded = stream->MoveTo(0) == 0 && loadPatternFile(stream);
    }
    _digits.shrink_to_fit();
    return loaded && _patternCount > 0;
}

bool TexHyph::loadPatternFile(const LVStreamRef& stream)
{
    constexpr uint32_t kBytesPerNode = 12; // of the file, in most languages
    constexpr uint32_t kMaxExpectedNodes = 200000;
    // A file of 600000 bytes reserves 50000 nodes; the cap keeps a huge file from claiming memory
    // in proportion.
    _nodes.reserve(std::min(stream->GetLength() / kBytesPerNode, kMaxExpectedNodes));

    HyphPatternReader reader(this);
    if (!reader.readWhole(*stream))
        return false;
    // The patterns are in the TexHyph by now even when this fails, so the caller has to drop the
    // object then.
    if (!reader.description().isValid() || !reader.hasMetPattern()) {
        ZRLog::writeError("Invalid/incomplete hyphenation dictionary!");
        return false;
    }
    _leftMinimum = reader.description().leftMinimum;
    _rightMinimum = reader.description().rightMinimum;
    return true;
}

bool TexHyph::loadFile(const String32& path)
{
    const LVStreamRef stream = LVOpenPathStream(path, OpenRead);
    if (!stream)
        ZRLog::writeError("Failed to open hyphenation dictionary: %s\n", string32ToUtf8(path).data());
    return stream && load(stream);
}
