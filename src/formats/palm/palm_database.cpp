/*
 * Reads the header and the table of offsets once, then cuts byte ranges out of the file by them.
 * open() refuses a bad table before it builds an object, so record() and nameRecord() can rely on
 * offsets that never decrease and end with the file's length. A named record becomes a container
 * item, which OpenItemStream() serves as a fragment of the same file.
 */
#include "formats/palm/palm_database.h"

#include <algorithm>

#include "core/log.h"
#include "formats/book_parts.h"
#include "stream/stream_fragment.h"

namespace {

constexpr uint32_t kHeaderSize = 78;
constexpr uint32_t kNameSize = 32;
constexpr uint32_t kTypeField = 60;
constexpr uint32_t kRecordCountField = 76;
constexpr uint32_t kEntrySize = 8;

PalmBookKind kindOfHeader(std::string_view header)
{
    // A header cut short gives an empty type, which matches nothing. substr() would throw if it
    // began past the end.
    const std::string_view type = header.size() < kHeaderSize ? "" : header.substr(kTypeField, 8);
    if (type == "TEXtREAd")
        return PalmBookKind::PalmDoc;
    if (type == "BOOKMOBI")
        return PalmBookKind::Mobi;
    return type == "PNRdPPrs" ? PalmBookKind::EReader : PalmBookKind::None;
}

} // namespace

PalmBookKind PalmDatabase::kindOf(const LVStreamRef& file)
{
    return kindOfHeader(readStreamBytes(file, kHeaderSize));
}

LVCountedRef<PalmDatabase> PalmDatabase::open(const LVStreamRef& file)
{
    const uint32_t count = bigEndianAt(readStreamBytes(file, kHeaderSize), kRecordCountField, 2);
    // The count has two bytes, so this is at most 78 + 65535 * 8 = 524358 and cannot overflow.
    const uint32_t tableEnd = kHeaderSize + count * kEntrySize;
    const std::string start = readStreamBytes(file, tableEnd);

    std::vector<uint32_t> offsets;
    for (uint32_t i = 0; i < count; ++i)
        offsets.push_back(bigEndianAt(start, kHeaderSize + i * kEntrySize, 4));
    // Gives the last record an end, and lets the check of the order catch an offset beyond the
    // file.
    offsets.push_back(file->GetLength());
    // Equal neighbours pass: they make an empty record.
    if (count == 0 || start.size() < tableEnd || offsets[0] < tableEnd || !std::ranges::is_sorted(offsets)) {
        ZRLog::writeError("%s: the table of records is damaged", file->nameForLog().data());
        return nullptr;
    }

    const LVCountedRef<PalmDatabase> database = new PalmDatabase;
    database->SetObjectName(file->GetObjectName());
    database->_file = file;
    database->_kind = kindOfHeader(start);
    database->_title = beforeZero(bytesAt(start, 0, kNameSize));
    database->_offsets = std::move(offsets);
    return database;
}

std::string PalmDatabase::record(uint64_t index, uint32_t limit) const
{
    if (index >= recordCount())
        return {};
    // The closing entry makes index + 1 valid for the last record too.
    const uint32_t start = _offsets[size_t(index)];
    return readStreamBytes(new LVStreamFragment(_file, start, _offsets[size_t(index) + 1] - start), limit);
}

void PalmDatabase::nameRecord(const String32& name, uint32_t index, uint32_t headerSize)
{
    // Without this the unsigned size below would wrap around for a record shorter than its header.
    if (index >= recordCount() || _offsets[index + 1] - _offsets[index] <= headerSize)
        return;
    auto* item = new LVCommonContainerItemInfo;
    item->name = name;
    item->sourcePosition = _offsets[index] + headerSize;
    item->size = _offsets[index + 1] - item->sourcePosition;
    _items.add(item);
}

LVStreamRef PalmDatabase::OpenItemStream(const Char32* name, StreamOpenMode /*mode*/)
{
    const LVCommonContainerItemInfo* item = FindItemInfo(name);
    return item ? new LVStreamFragment(_file, item->sourcePosition, item->size) : nullptr;
}
