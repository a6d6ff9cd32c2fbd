// A Palm database: numbered records behind a table of their offsets; all numbers are big-endian. The header has 78
// bytes: the name at 0, type and creator at 60, the count of records at 76. Each entry of the table has 8.
// As a container it gives the records that an importer has named, which are the book's pictures.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "stream/container.h"

enum class PalmBookKind { None, PalmDoc, Mobi, EReader };

class PalmDatabase : public LVNamedContainer {
public:
    static PalmBookKind kindOf(const LVStreamRef& file);
    static LVCountedRef<PalmDatabase> open(const LVStreamRef& file); // null when the table makes no sense

    PalmBookKind kind() const { return _kind; }
    const std::string& title() const { return _title; } // at most 32 bytes, in the encoding of the text
    uint32_t recordCount() const { return uint32_t(_offsets.size()) - 1; }
    // Empty when there is no such record; never more than `limit` bytes.
    std::string record(uint64_t index, uint32_t limit = kMaxRecordSize) const;

    void nameRecord(const String32& name, uint32_t index, uint32_t headerSize = 0); // the item lacks that header
    using LVContainer::OpenItemStream;
    LVStreamRef OpenItemStream(const Char32* name, StreamOpenMode mode) override;

private:
    static constexpr uint32_t kMaxRecordSize = 1024 * 1024; // only pictures are larger

    PalmDatabase() = default;

    LVStreamRef _file;
    PalmBookKind _kind = PalmBookKind::None;
    std::string _title;
    std::vector<uint32_t> _offsets; // and last the end of the file
};

// What of that range is there.
inline std::string_view bytesAt(std::string_view bytes, uint64_t offset, uint64_t count = UINT32_MAX)
{
    return offset < bytes.size() ? bytes.substr(size_t(offset), size_t(count)) : std::string_view();
}

// A number of up to four bytes; `absent` unless it is all there.
inline uint32_t bigEndianAt(std::string_view bytes, uint64_t offset, size_t size, uint32_t absent = 0)
{
    const std::string_view digits = bytesAt(bytes, offset, size);
    uint32_t value = 0;
    for (const char digit : digits)
        value = value << 8 | uint8_t(digit);
    return digits.size() == size ? value : absent;
}

inline std::string_view beforeZero(std::string_view bytes)
{
    return bytes.substr(0, bytes.find('\0'));
}
