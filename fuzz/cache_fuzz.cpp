// Cache files. Hashes keep a changed byte from ever reaching the reader of a block, so each of these gets the input
// too.
#include "core/pack_buffer.h"
#include "dom/cache/cache_file.h"
#include "dom/cache/style_block.h"
#include "dom/document.h"
#include "harness.h"
#include "render/pages/page_list.h"
#include "style/style_tables.h"

namespace {

void useAsCacheFile(const uint8_t* data, size_t size)
{
    CacheFile file(kCurrentDomVersion, CacheCompression::Zlib);
    if (!file.open(LVMemoryStreamFor(data, uint32_t(size), true, OpenReadWrite)))
        return;
    for (uint16_t type = 0; type <= uint16_t(CacheBlockType::EmbeddedFonts); ++type) {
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
    useAsBlocks(data, size);
    return 0;
}
