// Cache files, and the index of their directory. Hashes keep a changed byte from ever reaching the reader of an index
// or of a block, so the input is also tried with its hashes put right, and as each kind of block. The chunks of the
// tree have only their hashes to guard them.
#include <algorithm>
#include <fstream>
#include <sstream>

#include "core/pack_buffer.h"
#include "core/text/string_convert.h"
#include "dom/cache/cache_directory.h"
#include "dom/cache/cache_file.h"
#include "dom/cache/style_block.h"
#include "dom/document.h"
#include "dom/tree/chunk_packing.h"
#include "dom/tree/text_packing.h"
#include "harness.h"
#include "render/pages/page_list.h"
#include "style/style_tables.h"
#include "tests/support/temporary_directory.h"

namespace {

// The sum is made in 64 bits: in 32, position 0xFFFFFFF0 with size 0x20 would wrap to 0x10 and
// seem to fit. A range that leaves the file gets the hash 0.
uint64_t hashAt(std::span<const uint8_t> file, uint32_t position, uint32_t size)
{
    return uint64_t(position) + size <= file.size() ? hashCacheBytes(file.subspan(position, size)) : 0;
}

// Reads the record stored at a position, lets the caller change it, and writes it back over the
// same bytes. A record that would reach past the end of the file is left alone.
template <class Record, class Change>
void changeRecord(std::span<uint8_t> file, uint64_t position, Change change)
{
    if (position + Record::kStoredSize > file.size())
        return;
    PackBuffer buffer(&file[size_t(position)], Record::kStoredSize);
    Record record;
    record.deserialize(buffer);
    change(record);
    // Back to the start, so that the record is written where it was read.
    buffer.reset();
    record.serialize(buffer);
}

// Works from the inside out: first the hashes in the items, then the hash of the index, which
// covers the items just rewritten. The header that holds it is stored last, when the outer change
// returns.
std::vector<uint8_t> withRightHashes(std::vector<uint8_t> file)
{
    changeRecord<CacheFileHeader>(file, 0, [&](CacheFileHeader& header) {
        CacheFileItem& index = header.indexItem;
        // The size in the header may be any number, so the length of the file bounds the loop as
        // well.
        for (uint32_t at = 0; at < std::min<size_t>(index.dataSize, file.size()); at += CacheFileItem::kStoredSize) {
            changeRecord<CacheFileItem>(file, uint64_t(index.position) + at, [&](CacheFileItem& item) {
                item.packedHash = hashAt(file, item.position, item.dataSize);
                // An unpacked size of 0 marks a block stored as it is, so both hashes are of the
                // same bytes.
                if (item.unpackedSize == 0)
                    item.dataHash = item.packedHash;
            });
        }
        index.dataHash = index.packedHash = hashAt(file, index.position, index.dataSize);
    });
    return file;
}

// Reads the first block of every type and writes back each one that could be read, as text storage
// numbered by its type, so that they do not replace one another.
void useAsCacheFile(const uint8_t* data, size_t size)
{
    CacheFile file(kCurrentDomVersion, CacheCompression::Zlib);
    if (!file.open(LVMemoryStreamFor(data, uint32_t(size), true, OpenReadWrite)))
        return;
    for (uint16_t type = 0; type <= uint16_t(CacheBlockType::Sections); ++type) {
        PackBuffer block(0, true);
        if (file.read(CacheBlockType(type), 0, block))
            (void)file.write(CacheBlockType::TextStorage, type, block.data(), block.size(), true);
    }
    ldomBlobCache().setCacheFile(&file);
    file.flush(true);
}

// Gives the same bytes to each reader of a block in turn. They share one document, so a later
// reader meets what the earlier ones left in it.
void useAsBlocks(const uint8_t* data, size_t size)
{
    std::vector<uint8_t> bytes(data, data + size);
    PackBuffer block(bytes.data(), int(size));
    // Without the reset each reader would start where the last one stopped.
    const auto fromStart = [&block]() -> PackBuffer& {
        block.reset();
        return block;
    };

    ldomDocument document;
    document.docProps()->unpackFrom(fromStart());
    document.deserializeMaps(fromStart());
    document.embeddedFonts().deserialize(fromStart());
    (void)PageList().deserialize(fromStart());
    (void)RenderContext().deserialize(fromStart());
    (void)document.toc()->deserialize(&document, fromStart());
    (void)document.pageMap()->deserialize(&document, fromStart());
    (void)unpackStyleBlock(fromStart(), document.styleTable());
}

// Chunks of nodes, boxes and styles: as they come from a file, and there and back.
void useAsChunk(const uint8_t* data, size_t size)
{
    constexpr size_t kUnit = 16;
    const std::span bytes(data, size);
    std::vector<uint8_t> chunk(size * kUnit);
    // The caller states the unpacked size, so several are tried, all multiples of 16. An input of
    // 5 bytes gives 80, 32 and 16; the next step comes to 0 and ends the loop.
    for (size_t chunkSize = chunk.size(); chunkSize >= kUnit; chunkSize = chunkSize / 2 / kUnit * kUnit)
        (void)unpackChunk(bytes, std::span(chunk).first(chunkSize));
    // Texts need no whole units, so the halving goes down to 1 byte.
    for (size_t chunkSize = chunk.size(); chunkSize > 0; chunkSize /= 2)
        (void)unpackTexts(bytes, std::span(chunk).first(chunkSize));

    // Packing takes whole units only: of 37 bytes, 32 go there and back.
    const std::span whole = bytes.first(size / kUnit * kUnit);
    // The filling makes bytes that unpacking fails to write show up in the comparison.
    chunk.assign(whole.size(), 0xAA);
    if (!unpackChunk(packChunk(whole), chunk) || !std::ranges::equal(chunk, whole))
        std::abort();
    chunk.assign(size, 0xAA);
    if (!unpackTexts(packTexts(bytes), chunk) || !std::ranges::equal(chunk, bytes))
        std::abort();
}

// A cache directory whose index lists what the input says. It deletes files that its index names, so one stands beside
// it to be missed.
class IndexedDirectory {
public:
    // Opening a new folder writes an index with an empty list. What stands before that list is
    // kept, to open every index made later.
    IndexedDirectory()
    {
        constexpr int kSizeOfEmptyList = 8;
        std::ofstream(_bystander).put('b');
        open();
        std::ostringstream index;
        index << std::ifstream(_indexPath).rdbuf();
        _magic = index.str().substr(0, index.str().size() - kSizeOfEmptyList);
    }

    // Puts the input between the right opening and a right checksum, so that it gets as far as the
    // reader of the list. Whatever the list says, the directory must then open, take a new file,
    // find it again and be cleared, with the bystander still there.
    void use(const uint8_t* data, size_t size)
    {
        PackBuffer index(0, true);
        index.putMagic(_magic.c_str());
        std::for_each_n(data, size, [&index](uint8_t byte) { index.putUInt8(byte); });
        index.putCrc(int(size));
        std::ofstream(_indexPath).write(reinterpret_cast<const char*>(index.data()), index.position());

        open();
        String32 path;
        if (!ldomDocCache::createNew(U"a", 1, 0, 1, path) || !ldomDocCache::openExisting(U"a", 1, 0, path) ||
            !ldomDocCache::clear() || !std::filesystem::exists(_bystander))
            std::abort();
    }

private:
    void open() const
    {
        if (!ldomDocCache::openDirectory(utf8ToString32(_folder.c_str()), 1000))
            std::abort();
    }

    // Must stay the first member: the paths below are made from it, in the order of declaration.
    const TemporaryDirectory _parent;
    const std::string _bystander = _parent.file("book");
    const std::string _folder = _parent.file("cache");
    const std::string _indexPath = _folder + "/zrqcache.inx";
    std::string _magic; // the text that opens the index
};

} // namespace

int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    useAsCacheFile(data, size);
    useAsCacheFile(withRightHashes({data, data + size}).data(), size);
    useAsBlocks(data, size);
    useAsChunk(data, size);
    // Made once for all inputs; use() writes the whole index anew each time.
    static IndexedDirectory directory;
    directory.use(data, size);
    return 0;
}
