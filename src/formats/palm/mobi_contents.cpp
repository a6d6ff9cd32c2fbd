/*
 * Reads the index of a MOBI book into a list of entries sorted by their place in the text. The
 * first record gives a table of tags and the number of entry records, and the label records follow
 * those. Each entry is decoded with the help of the tag table, and its label is fetched from a
 * label record by its place. An index with any broken entry is rejected as a whole, so the caller
 * gets either all entries or none.
 */
#include "formats/palm/mobi_contents.h"

#include <algorithm>
#include <tuple>

#include "formats/palm/palm_database.h"

namespace {

constexpr size_t kMaxEntries = 50000;
constexpr uint32_t kMaxLabelLength = 500;
constexpr uint32_t kMaxTagTableSize = 256;

// Offsets in a record "INDX".
constexpr uint32_t kTagTableField = 4;
constexpr uint32_t kEntryTableField = 20;
constexpr uint32_t kCountField = 24; // in the first of records, in the others of entries

enum Tag : uint8_t { TextOffset = 1, Label = 3, Depth = 4 };

// 7 bits a byte, the highest first; the last byte is marked.
std::optional<uint32_t> takeNumber(std::string_view& bytes)
{
    // 32 bits need five bytes of 7. For example, 0x11 0xA2 gives 17 * 128 + 34 = 2210. Without a
    // marked byte among the five, or before the bytes end, there is no number.
    constexpr int kMaxBytes = 5;
    uint32_t value = 0;
    for (int i = 0; i < kMaxBytes && !bytes.empty(); ++i) {
        const auto byte = uint8_t(bytes.front());
        bytes.remove_prefix(1);
        value = value << 7 | (byte & 0x7F);
        if (byte & 0x80)
            return value;
    }
    return std::nullopt;
}

class IndexReader {
public:
    IndexReader(const PalmDatabase& database, const MobiHeader& header) : _database(database), _header(header) {}

    bool read();

    std::vector<MobiIndexEntry> entries;

private:
    bool readRecord(std::string_view record);
    bool readEntry(std::string_view bytes);
    String32 labelAt(uint32_t place);

    const PalmDatabase& _database;
    const MobiHeader& _header;
    std::string _tagRows; // of four bytes: tag, count of values, mask, end flag
    uint64_t _firstLabelRecord = 0;
    // The label record that is held in _labelRecord. The numbers of such records have 16 bits, so
    // kNone matches none of them and the first label loads its record.
    uint32_t _labelRecordNumber = MobiHeader::kNone;
    std::string _labelRecord;
};

bool IndexReader::read()
{
    constexpr uint32_t kFirstRow = 12;
    const std::string description = _database.record(_header.indexRecord);
    const std::string_view tags = bytesAt(description, bigEndianAt(description, kTagTableField, 4));
    if (!description.starts_with("INDX") || !tags.starts_with("TAGX"))
        return false;
    // The table states its own length at byte 4, and its rows start at byte 12.
    _tagRows = bytesAt(tags.substr(0, std::min(bigEndianAt(tags, 4, 4), kMaxTagTableSize)), kFirstRow);

    // In 64 bits, since kNone + 1 would wrap around to record 0.
    const uint64_t firstRecord = uint64_t(_header.indexRecord) + 1;
    _firstLabelRecord = firstRecord + bigEndianAt(description, kCountField, 4);
    for (uint64_t index = firstRecord; index < _firstLabelRecord; ++index) {
        if (!readRecord(_database.record(index)))
            return false;
    }
    return true;
}

bool IndexReader::readRecord(std::string_view record)
{
    const std::string_view table = bytesAt(record, bigEndianAt(record, kEntryTableField, 4));
    const uint32_t count = bigEndianAt(record, kCountField, 4);
    // The count is checked against the table before it is used: after the 4 bytes of its name,
    // each entry takes a place of 2 bytes, so a table of 10 bytes has room for 3. The limit on
    // entries holds for all records together.
    if (!table.starts_with("IDXT") || count > (table.size() - 4) / 2 || entries.size() + count > kMaxEntries)
        return false;
    for (uint32_t i = 0; i < count; ++i) {
        if (!readEntry(bytesAt(record, bigEndianAt(table, 4 + 2 * i, 2))))
            return false;
    }
    return true;
}

// A key behind its length, a byte that says which tags there are, and their values.
bool IndexReader::readEntry(std::string_view bytes)
{
    // Skips the key, which isn't needed, together with its length byte.
    bytes = bytesAt(bytes, 1 + bigEndianAt(bytes, 0, 1));
    const uint32_t control = bigEndianAt(bytes, 0, 1);
    bytes = bytesAt(bytes, 1);

    MobiIndexEntry entry;
    bool hasOffset = false;
    // The rows end at the first one with an end flag, because an entry's single control byte
    // serves only the rows before it.
    for (std::string_view row = _tagRows; row.size() >= 4 && row[3] == 0; row.remove_prefix(4)) {
        // A tag is there when its mask meets the control byte: with the row 3, 1, 2, 0 and a
        // control byte of 3, one value for the label follows. Values of unused tags must be taken
        // as well, or the next ones would be read from the wrong place.
        for (int left = control & uint8_t(row[2]) ? uint8_t(row[1]) : 0; left > 0; --left) {
            const std::optional<uint32_t> value = takeNumber(bytes);
            if (!value)
                return false;
            if (row[0] == TextOffset && !std::exchange(hasOffset, true))
                entry.textOffset = *value;
            else if (row[0] == Label && entry.label.isEmpty())
                entry.label = labelAt(*value);
            else if (row[0] == Depth)
                entry.depth = *value;
        }
    }
    entries.push_back(std::move(entry));
    // An entry without a place in the text is of no use, and makes the index fail.
    return hasOffset;
}

String32 IndexReader::labelAt(uint32_t place)
{
    constexpr uint32_t kMaxLabelRecordSize = 0x10000 + kMaxLabelLength;
    // The upper 16 bits of a place are the number of the label record, the lower ones the offset
    // in it: 0x00010020 is byte 32 of the second. Neighbouring labels mostly share a record, so
    // the last one is kept.
    if (std::exchange(_labelRecordNumber, place >> 16) != place >> 16)
        _labelRecord = _database.record(_firstLabelRecord + _labelRecordNumber, kMaxLabelRecordSize);
    std::string_view bytes = bytesAt(_labelRecord, place & 0xFFFF);
    const uint32_t length = takeNumber(bytes).value_or(0);
    return _header.decode(bytes.substr(0, std::min(length, kMaxLabelLength)));
}

} // namespace

std::vector<MobiIndexEntry> readMobiContents(const PalmDatabase& database, const MobiHeader& header)
{
    IndexReader reader(database, header);
    if (!reader.read())
        return {};
    // The index lists them level by level.
    std::stable_sort(reader.entries.begin(), reader.entries.end(), [](const auto& a, const auto& b) {
        // At the same offset the smaller depth goes first, so a part stands before its first
        // chapter. Equal entries keep the order of the index.
        return std::tie(a.textOffset, a.depth) < std::tie(b.textOffset, b.depth);
    });
    return std::move(reader.entries);
}
