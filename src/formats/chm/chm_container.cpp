#include "formats/chm/chm_container.h"

#include <algorithm>

#include <chm_lib.h>
#include <sys/mman.h>
#include <unistd.h>

#include "core/log.h"
#include "core/paths.h"
#include "core/text/string_convert.h"
#include "formats/chm/chm_directory.h"
#include "stream/decoded_stream.h"
#include "stream/file_stream.h"
#include "stream/stream_tools.h"

namespace {

class ChmItemStream : public LVDecodedStream {
public:
    ChmItemStream(std::shared_ptr<chmFile> file, const LVCommonContainerItemInfo& item)
        : LVDecodedStream(kWindowSize), _file(std::move(file))
    {
        _unit.space = int(item.sourceFlags);
        _unit.start = item.sourcePosition;
        _unit.length = item.size;
        setDecodedSize(item.size);
        SetObjectName(item.name.data());
    }

private:
    static constexpr uint32_t kWindowSize = 16 * 1024;

    uint32_t decodeNext(uint8_t* bytes, uint32_t room) override
    {
        const auto count =
            uint32_t(std::clamp<LONGINT64>(chm_retrieve_object(_file.get(), &_unit, bytes, _next, room), 0, room));
        _next += count;
        return count;
    }
    uint32_t startBefore(uint32_t position) const override { return position; }
    void restartAt(uint32_t start) override { _next = start; }
    StreamStatus statusWithoutBytes() override { return AtEnd() ? StreamAtEnd : StreamFailed; }

    const std::shared_ptr<chmFile> _file;
    chmUnitInfo _unit = {};
    uint32_t _next = 0;
};

// The library opens nothing but paths, so a book that is no file of its own becomes one in memory.
chmFile* openCopyInMemory(const LVStreamRef& stream)
{
    const int descriptor = memfd_create("book.chm", MFD_CLOEXEC);
    if (descriptor < 0)
        return nullptr;
    const String32 path = U"/proc/self/fd/" + String32::fromInt(descriptor);
    const LVStreamRef copy = LVFileStream::openFile(path, OpenWrite);
    const bool isCopied = copy && LVCopyStreamData(copy, stream) == stream->GetLength();
    chmFile* file = isCopied ? chm_open(string32ToUtf8(path).data()) : nullptr;
    close(descriptor);
    return file;
}

chmFile* openWithLibrary(const LVStreamRef& stream)
{
    const bool isFile = dynamic_cast<LVFileStream*>(stream.get()) != nullptr;
    return isFile ? chm_open(string32ToUtf8(stream->GetObjectName()).data()) : openCopyInMemory(stream);
}

} // namespace

LVContainerRef ChmContainer::open(const LVStreamRef& file)
{
    const std::vector<ChmEntry> entries = readChmDirectory(file);
    chmFile* handle = entries.empty() ? nullptr : openWithLibrary(file);
    if (!handle) {
        ZRLog::writeError("%s is no sound CHM file", file->nameForLog().data());
        return nullptr;
    }

    const LVCountedRef<ChmContainer> container = new ChmContainer({handle, chm_close});
    container->SetObjectName(file->GetObjectName());
    for (const ChmEntry& entry : entries) {
        if (!entry.path.starts_with('/') || entry.length == 0 || entry.start + entry.length > INT32_MAX)
            continue;
        auto* item = new LVCommonContainerItemInfo;
        item->name = chmPathOf(utf8ToString32(entry.path.c_str()));
        item->size = uint32_t(entry.length);
        item->sourcePosition = uint32_t(entry.start);
        item->sourceFlags = entry.isCompressed ? CHM_COMPRESSED : CHM_UNCOMPRESSED;
        container->_items.add(item);
        container->_itemsByPath.emplace(item->name, item);
    }
    return container;
}

LVStreamRef ChmContainer::OpenItemStream(const Char32* name, StreamOpenMode /*mode*/)
{
    const auto found = _itemsByPath.find(chmPathOf(name));
    return found == _itemsByPath.end() ? nullptr : new ChmItemStream(_file, *found->second);
}

String32 chmPathOf(String32 name)
{
    name.toLowerCase();
    LVPathReplaceDelimiters(name, '/');
    return name[0] == '/' ? name : U"/" + name;
}
