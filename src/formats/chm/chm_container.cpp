/*
 * Lists the files of a CHM book and hands out a stream for each. ChmContainer::open() reads the
 * directory first and gives the file to the unpacker only when that yields entries, then turns the
 * usable ones into items. OpenItemStream() finds an item by its path, and the item's stream asks
 * the unpacker for bytes at the item's start plus its own position. The container and its streams
 * share one unpacker.
 */
#include "formats/chm/chm_container.h"

#include <algorithm>

#include "core/log.h"
#include "core/paths.h"
#include "core/text/string_convert.h"
#include "formats/chm/chm_directory.h"
#include "formats/chm/chm_unpacker.h"
#include "stream/decoded_stream.h"

namespace {

class ChmItemStream : public LVDecodedStream {
public:
    ChmItemStream(std::shared_ptr<ChmUnpacker> unpacker, const LVCommonContainerItemInfo& item)
        : LVDecodedStream(kWindowSize), _unpacker(std::move(unpacker)), _start(item.sourcePosition),
          _isCompressed(item.sourceFlags != 0)
    {
        setDecodedSize(item.size);
        SetObjectName(item.name.data());
    }

private:
    static constexpr uint32_t kWindowSize = 16 * 1024;

    uint32_t decodeNext(uint8_t* bytes, uint32_t room) override
    {
        const uint32_t count =
            _unpacker->read(_isCompressed, _start + _next, bytes, std::min(room, GetLength() - _next));
        // This may be less than was asked for: packed data are read up to the end of a block at
        // most, so a read at 32760 gets no more than 8 bytes.
        _next += count;
        return count;
    }
    // The unpacker takes a position with each call, so reading can start anywhere and nothing has
    // to be decoded again.
    uint32_t startBefore(uint32_t position) const override { return position; }
    void restartAt(uint32_t start) override { _next = start; }
    // No bytes before the end mean that data are lost, which must not pass for the end of the
    // file.
    StreamStatus statusWithoutBytes() override { return AtEnd() ? StreamAtEnd : StreamFailed; }

    const std::shared_ptr<ChmUnpacker> _unpacker;
    const uint32_t _start;
    const bool _isCompressed;
    uint32_t _next = 0;
};

} // namespace

LVContainerRef ChmContainer::open(const LVStreamRef& file)
{
    const ChmDirectory directory = readChmDirectory(file);
    const auto unpacker =
        directory.entries.empty() ? nullptr : std::make_shared<ChmUnpacker>(file, directory.compression);
    if (!unpacker || !unpacker->isOpen()) {
        ZRLog::writeError("%s is no sound CHM file", file->nameForLog().data());
        return nullptr;
    }

    // Files may share bytes, but not blow a book up without end.
    constexpr uint64_t kMaxReuse = 2;
    // With 10 blocks, the packed files may add up to 2 * 32768 * 10 = 655360 bytes.
    uint64_t bytesLeft[] = {kMaxReuse * file->GetLength(), // by whether they are compressed
                            kMaxReuse * kChmBlockSize * directory.compression.isSoundBlock.size()};
    const LVCountedRef<ChmContainer> container = new ChmContainer(unpacker);
    container->SetObjectName(file->GetObjectName());
    for (const ChmEntry& entry : directory.entries) {
        // An unfit entry is left out without giving up the book. Numbers in the directory have at
        // most 56 bits, so the sum can't wrap, and its limit lets the casts below keep their
        // values.
        if (!entry.path.starts_with('/') || entry.length == 0 || entry.start + entry.length > INT32_MAX ||
            entry.length > bytesLeft[entry.isCompressed])
            continue;
        bytesLeft[entry.isCompressed] -= entry.length;
        auto* item = new LVCommonContainerItemInfo;
        item->name = chmPathOf(utf8ToString32(entry.path.c_str()));
        item->size = uint32_t(entry.length);
        item->sourcePosition = uint32_t(entry.start);
        item->sourceFlags = entry.isCompressed;
        container->_items.add(item);
        // Of two entries with the same path the first is found, though both are listed.
        container->_itemsByPath.emplace(item->name, item);
    }
    return container;
}

LVStreamRef ChmContainer::OpenItemStream(const Char32* name, StreamOpenMode /*mode*/)
{
    const auto found = _itemsByPath.find(chmPathOf(name));
    return found == _itemsByPath.end() ? nullptr : new ChmItemStream(_unpacker, *found->second);
}

String32 chmPathOf(String32 name)
{
    name.toLowerCase();
    LVPathReplaceDelimiters(name, '/');
    return name[0] == '/' ? name : U"/" + name;
}
