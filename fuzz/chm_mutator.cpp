// libFuzzer's mutations, applied within one of the records of a CHM book that the unpacking relies on: the two headers,
// a page of the directory, the two files that describe the compression, a packed block. Nothing moves, so that the rest
// of the book stays as it was.
#include <algorithm>
#include <random>
#include <vector>

#include "formats/chm/chm_directory.h"
#include "harness.h"

extern "C" size_t LLVMFuzzerMutate(uint8_t* data, size_t size, size_t maxSize);

namespace {

constexpr uint64_t kHeaderSize = 96;
constexpr uint64_t kDirectoryHeaderSize = 84;
constexpr uint64_t kResetTableHeaderSize = 40;

struct Record {
    uint64_t start;
    uint64_t size;
};

std::vector<Record> recordsOf(std::string_view file)
{
    const uint64_t directory = littleEndianAt(file, 72, 8);
    const uint64_t files = littleEndianAt(file, 88, 8);
    std::vector<Record> records = {{0, kHeaderSize}, {directory, kDirectoryHeaderSize}};
    if (directory > file.size())
        return records;
    if (const uint64_t pageSize = littleEndianAt(file.substr(size_t(directory)), 16, 4); pageSize > 0) {
        for (uint64_t page = directory + kDirectoryHeaderSize;
             page + pageSize <= std::min<uint64_t>(files, file.size()); page += pageSize)
            records.push_back({page, pageSize});
    }
    const auto* bytes = reinterpret_cast<const uint8_t*>(file.data());
    for (const ChmEntry& entry : readChmDirectory(inputStream(bytes, file.size())).entries) {
        if (entry.path.ends_with("/ResetTable"))
            records.push_back({files + entry.start, kResetTableHeaderSize});
        if (entry.path.starts_with("::") && !entry.isCompressed)
            records.push_back({files + entry.start, std::min<uint64_t>(entry.length, kChmBlockSize)});
    }
    return records;
}

} // namespace

extern "C" size_t LLVMFuzzerCustomMutator(uint8_t* data, size_t size, size_t maxSize, unsigned seed)
{
    std::minstd_rand dice(seed);
    const std::vector<Record> records = recordsOf({reinterpret_cast<const char*>(data), size});
    const Record record = records[dice() % records.size()];
    if (record.start >= size || record.size == 0 || record.size > size - record.start)
        return LLVMFuzzerMutate(data, size, maxSize);
    std::vector<uint8_t> bytes(data + record.start, data + record.start + record.size);
    bytes.resize(LLVMFuzzerMutate(bytes.data(), bytes.size(), bytes.size()));
    std::ranges::copy(bytes, data + record.start);
    return size;
}
