// Cache files. Hashes keep a changed byte from ever reaching the reader of the index or of a block, so the input is
// also tried with its hashes put right, and as each kind of block. The chunks of the tree have only their hashes to
// guard them.
#include "core/pack_buffer.h"
#include "dom/cache/cache_file.h"
#include "dom/cache/style_block.h"
#include "dom/document.h"
#include "harness.h"
#include "render/pages/page_list.h"
#include "style/style_tables.h"

namespace {

uint64_t hashAt(std::span<const uint8_t> file, uint32_t position, uint32_t size)
{
    return uint64_t(position) + size <= file.size() ? hashCacheBytes(file.subspan(position, size)) : 0;
}

template <class Record, class Change>
void changeRecord(std::span<uint8_t> file, uint64_t position, Change change)
{
    if (position + Record::kStoredSize > file.size())
        return;
    PackBuffer buffer(&file[size_t(position)], Record::kStoredSize);
    Record record;
    record.deserialize(buffer);
    change(record);
    buffer.reset();
    record.serialize(buffer);
}

std::vector<uint8_t> withRightHashes(std::vector<uint8_t> file)
{
    changeRecord<CacheFileHeader>(file, 0, [&](CacheFileHeader& header) {
        CacheFileItem& index = header.indexItem;
        for (uint32_t at = 0; at < std::min<size_t>(index.dataSize, file.size()); at += CacheFileItem::kStoredSize) {
            changeRecord<CacheFileItem>(file, uint64_t(index.position) + at, [&](CacheFileItem& item) {
                item.packedHash = hashAt(file, item.position, item.dataSize);
                if (item.unpackedSize == 0)
                    item.dataHash = item.packedHash;
            });
        }
        index.dataHash = index.packedHash = hashAt(file, index.position, index.dataSize);
    });
    return file;
}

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

void useAsBlocks(const uint8_t* data, size_t size)
{
    std::vector<uint8_t> bytes(data, data + size);
    PackBuffer block(bytes.data(), int(size));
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

} // namespace

int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    useAsCacheFile(data, size);
    useAsCacheFile(withRightHashes({data, data + size}).data(), size);
    useAsBlocks(data, size);
    return 0;
}
