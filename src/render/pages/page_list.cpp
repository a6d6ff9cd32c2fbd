// The page list's record, little-endian:
//
//   "PageList"  u32 count  count pages  "PageList"  u32 CRC-32 of all that follows the first tag
//   a page:     i32 start  u16 height  u8 type  u16 non-linear number  u16 count  count x (i32 start, i32 height)
#include "render/pages/page_list.h"

#include <algorithm>

#include "core/pack_buffer.h"

namespace {

constexpr const char* kTag = "PageList";
constexpr int kPageBytes = 11; // without its footnotes
constexpr int kFragmentBytes = 8;

// Fails the buffer when what is left of it cannot hold that many items.
bool holds(PackBuffer& buffer, uint32_t count, int itemBytes)
{
    if (int64_t(count) * itemBytes > buffer.size() - buffer.position())
        buffer.setError();
    return !buffer.hasError();
}

} // namespace

bool PageEntry::serialize(PackBuffer& buffer) const
{
    buffer.putInt32(start).putInt16(height).putUInt8(type).putUInt16(nonLinear).putUInt16(uint16_t(footnotes.size()));
    for (const FootnoteFragment& fragment : footnotes)
        buffer.putInt32(fragment.start).putInt32(fragment.height);
    return !buffer.hasError();
}

bool PageEntry::deserialize(PackBuffer& buffer)
{
    uint16_t fragmentCount = 0;
    buffer.getInt32(start).getInt16(height).getUInt8(type).getUInt16(nonLinear).getUInt16(fragmentCount);
    if (!holds(buffer, fragmentCount, kFragmentBytes))
        return false;

    footnotes.resize(fragmentCount);
    for (FootnoteFragment& fragment : footnotes)
        buffer.getInt32(fragment.start).getInt32(fragment.height);
    return !buffer.hasError();
}

int PageList::pageIndexAtY(int y, int direction) const
{
    const auto page = std::partition_point(begin(), end(), [y](const PageEntry& entry) { return entry.end() <= y; });
    const int last = std::max(count() - 1, 0);
    if (page == end())
        return last;

    const int index = int(page - begin());
    if (direction > 0 && y >= page->start)
        return std::min(index + 1, last);
    return direction < 0 ? std::max(index - 1, 0) : index;
}

void PageList::add(PageEntry page)
{
    page.index = count();
    if (page.nonLinear)
        markNonLinear();
    _pages.push_back(std::move(page));
}

void PageList::addCover(int pageHeight)
{
    add({.height = int16_t(pageHeight), .type = PAGE_COVER});
}

bool PageList::serialize(PackBuffer& buffer) const
{
    buffer.putMagic(kTag);
    const int checkedFrom = buffer.position();
    buffer.putUInt32(uint32_t(count()));
    for (const PageEntry& page : _pages)
        page.serialize(buffer);
    buffer.putMagic(kTag);
    buffer.putCrc(buffer.position() - checkedFrom);
    return !buffer.hasError();
}

bool PageList::deserialize(PackBuffer& buffer)
{
    if (!buffer.checkMagic(kTag))
        return false;
    clear();

    const int checkedFrom = buffer.position();
    uint32_t pageCount = 0;
    buffer.getUInt32(pageCount);
    if (!holds(buffer, pageCount, kPageBytes))
        return false;

    _pages.reserve(pageCount);
    for (uint32_t i = 0; i < pageCount; ++i) {
        PageEntry page;
        if (!page.deserialize(buffer))
            return false;
        add(std::move(page));
    }
    return buffer.checkMagic(kTag) && buffer.checkCrc(buffer.position() - checkedFrom);
}
