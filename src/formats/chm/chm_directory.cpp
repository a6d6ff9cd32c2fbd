// Little-endian. The header "ITSF" has at 72 the offset of the directory, at 80 its length and, from version 3 on, at
// 88 the offset of the files. The directory's header "ITSP" has its length at 8, the size of a page at 16, the root of
// the index at 28, the first page of entries at 32. A page "PMGL" lists entries, a page "PMGI" other pages; both have
// at 4 the room that is left at their end.
#include "formats/chm/chm_directory.h"

#include <bit>
#include <set>

#include <strings.h>

#include "formats/book_parts.h"
#include "stream/stream_fragment.h"

namespace {

constexpr uint32_t kFileHeaderSize = 96;
constexpr uint32_t kDirectoryHeaderSize = 84;
constexpr uint32_t kMaxDirectorySize = 16 * 1024 * 1024;
constexpr size_t kListingHeaderSize = 20;
constexpr size_t kIndexHeaderSize = 8;
constexpr uint64_t kMaxPathLength = 512;

constexpr char kControlData[] = "::DataSpace/Storage/MSCompressed/ControlData";
constexpr char kResetTable[] = "::DataSpace/Storage/MSCompressed/Transform/"
                               "{7FC28940-9D31-11D0-9B27-00A0C91E9C7C}/InstanceData/ResetTable";

std::string readRange(const LVStreamRef& file, uint64_t start, uint64_t length)
{
    if (start > file->GetLength() || length > file->GetLength() - start)
        return {};
    return readStreamBytes(new LVStreamFragment(file, uint32_t(start), uint32_t(length)), kMaxDirectorySize);
}

// The entries of a page. Numbers have 7 bits a byte, the highest first; all bytes but the last are marked.
class PageReader {
public:
    PageReader(std::string_view page, size_t headerSize)
    {
        const uint64_t room = littleEndianAt(page, 4, 4);
        _isSound = page.size() >= headerSize && room <= page.size() - headerSize;
        if (_isSound)
            _rest = page.substr(headerSize, page.size() - headerSize - size_t(room));
    }

    bool hasMore() const { return _isSound && !_rest.empty(); }
    bool isSound() const { return _isSound; }

    uint64_t takeNumber()
    {
        constexpr int kMaxBytes = 8;
        uint64_t value = 0;
        for (int i = 0; i < kMaxBytes && !_rest.empty(); ++i) {
            const auto byte = uint8_t(_rest.front());
            _rest.remove_prefix(1);
            value = value << 7 | (byte & 0x7F);
            if (!(byte & 0x80))
                return value;
        }
        _isSound = false;
        return 0;
    }

    std::string_view takePath()
    {
        const uint64_t length = takeNumber();
        _isSound = _isSound && length <= std::min<uint64_t>(_rest.size(), kMaxPathLength);
        const std::string_view path = _rest.substr(0, _isSound ? size_t(length) : 0);
        _rest.remove_prefix(path.size());
        return path;
    }

private:
    std::string_view _rest;
    bool _isSound;
};

bool readListing(std::string_view page, std::vector<ChmEntry>& entries)
{
    PageReader reader(page, kListingHeaderSize);
    while (reader.hasMore()) {
        ChmEntry& entry = entries.emplace_back();
        entry.path = reader.takePath();
        entry.isCompressed = reader.takeNumber() != 0;
        entry.start = reader.takeNumber();
        entry.length = reader.takeNumber();
    }
    return reader.isSound();
}

// No page may be reached twice, or a search could go round for ever.
bool checkIndex(std::string_view page, size_t pageCount, std::set<uint64_t>& reached)
{
    PageReader reader(page, kIndexHeaderSize);
    while (reader.hasMore()) {
        reader.takePath();
        const uint64_t child = reader.takeNumber();
        if (child >= pageCount || !reached.insert(child).second)
            return false;
    }
    return reader.isSound();
}

bool readPages(std::string_view directory, std::vector<ChmEntry>& entries)
{
    const uint64_t pageSize = littleEndianAt(directory, 16, 4);
    if (!directory.starts_with("ITSP") || littleEndianAt(directory, 8, 4) != kDirectoryHeaderSize ||
        pageSize < kListingHeaderSize || kDirectoryHeaderSize + pageSize > directory.size())
        return false;
    const size_t pageCount = (directory.size() - kDirectoryHeaderSize) / size_t(pageSize);
    const bool hasIndex = int32_t(littleEndianAt(directory, 28, 4)) >= 0;
    std::set<uint64_t> reached = {littleEndianAt(directory, hasIndex ? 28 : 32, 4)};
    if (*reached.begin() >= pageCount)
        return false;

    for (size_t i = 0; i < pageCount; ++i) {
        const std::string_view page = directory.substr(kDirectoryHeaderSize + i * size_t(pageSize), size_t(pageSize));
        if (page.starts_with("PMGL") && !readListing(page, entries))
            return false;
        if (page.starts_with("PMGI") && !checkIndex(page, pageCount, reached))
            return false;
    }
    return true;
}

// "LZXC" at 4, then version, reset interval, window size and windows per reset. Version 2 counts in blocks. 0 unless it
// is sound.
uint32_t blocksPerResetIn(std::string_view data)
{
    const uint64_t unit = littleEndianAt(data, 8, 4) == 2 ? kChmBlockSize : 1;
    const uint64_t interval = littleEndianAt(data, 12, 4) * unit;
    const uint64_t window = littleEndianAt(data, 16, 4) * unit;
    const uint64_t windowsPerReset = littleEndianAt(data, 20, 4);
    const bool isSound = windowsPerReset >= 1 && windowsPerReset <= 0x1000 && data.substr(4, 4) == "LZXC" &&
                         std::has_single_bit(window) && window >= kChmBlockSize && window <= 64 * kChmBlockSize &&
                         interval > 0 && interval <= 0x1000 * kChmBlockSize && interval % (window / 2) == 0;
    return isSound ? uint32_t(interval / (window / 2) * windowsPerReset) : 0;
}

// The reset table: at 4 the number of blocks, at 12 the offset of the list of their starts, at 24 where the last one
// ends. Whatever the list says, the library reads a block into a buffer that is larger than unpacked data by so much.
std::vector<bool> soundBlocksIn(const LVStreamRef& file, uint64_t resetTable)
{
    constexpr uint64_t kHeaderSize = 40;
    constexpr uint64_t kMaxPackedBlockSize = kChmBlockSize + 6144;
    const std::string header = readRange(file, resetTable, kHeaderSize);
    if (littleEndianAt(header, 32, 8) != kChmBlockSize)
        return {};
    const uint64_t count = littleEndianAt(header, 4, 4);
    std::string edges = readRange(file, resetTable + littleEndianAt(header, 12, 4), count * 8);
    if (edges.size() != count * 8)
        return {};
    edges += header.substr(24, 8);

    std::vector<bool> isSound;
    for (size_t at = 0; at < count * 8; at += 8) {
        const uint64_t start = littleEndianAt(edges, at, 8);
        const uint64_t end = littleEndianAt(edges, at + 8, 8);
        isSound.push_back(start <= end && end - start <= kMaxPackedBlockSize);
    }
    return isSound;
}

// False when the library could stumble over the entry. Which of two reset tables it takes depends on the index.
bool readCompression(const LVStreamRef& file, uint64_t filesOffset, const ChmEntry& entry, ChmCompression& compression)
{
    constexpr uint64_t kMaxControlDataSize = 256;
    if (strcasecmp(entry.path.c_str(), kControlData) == 0) {
        if (entry.isCompressed || entry.length > kMaxControlDataSize)
            return false;
        compression.blocksPerReset = blocksPerResetIn(readRange(file, filesOffset + entry.start, entry.length));
        return compression.blocksPerReset > 0;
    }
    if (strcasecmp(entry.path.c_str(), kResetTable) == 0) {
        if (entry.isCompressed || !compression.isSoundBlock.empty())
            return false;
        compression.isSoundBlock = soundBlocksIn(file, filesOffset + entry.start);
        return !compression.isSoundBlock.empty();
    }
    return true;
}

} // namespace

ChmDirectory readChmDirectory(const LVStreamRef& file)
{
    const std::string header = readStreamBytes(file, kFileHeaderSize);
    const uint64_t offset = littleEndianAt(header, 72, 8);
    const uint64_t length = littleEndianAt(header, 80, 8);
    const uint64_t filesOffset = littleEndianAt(header, 4, 4) >= 3 ? littleEndianAt(header, 88, 8) : offset + length;

    ChmDirectory directory;
    if (!readPages(readRange(file, offset, length), directory.entries))
        return {};
    for (const ChmEntry& entry : directory.entries) {
        if (!readCompression(file, filesOffset, entry, directory.compression))
            return {};
    }
    return directory;
}

uint64_t littleEndianAt(std::string_view bytes, size_t offset, size_t size)
{
    uint64_t value = 0;
    for (size_t i = offset + size <= bytes.size() ? size : 0; i > 0; --i)
        value = value << 8 | uint8_t(bytes[offset + i - 1]);
    return value;
}
