/*
 * Lists a directory once with readdir() and opens its files by path. scanDirectory() stores the
 * directory's name with a closing delimiter and fills the list through addEntry();
 * OpenItemStream() later puts that name before the item's. The directory is not read again, so the
 * list stays as it was at the scan, apart from files that opening adds.
 */
#include "stream/directory_container.h"

#include <algorithm>
#include <memory>
#include <string_view>

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>

#include "core/paths.h"
#include "core/text/string_convert.h"
#include "stream/open_path.h"

namespace {

struct CloseDirectory {
    void operator()(DIR* directory) const { closedir(directory); }
};

bool isDotName(std::string_view name)
{
    return name == "." || name == "..";
}

} // namespace

LVContainerRef LVDirectoryContainer::scanDirectory(const Char32* path)
{
    String32 name(path);
    if (name.isEmpty())
        return nullptr;
    if (!isPathDelimiter(name.lastChar()))
        name += U'/';

    // What is left of a lone "/" is empty: it lists the working directory.
    const String8 systemPath = string32ToUtf8(name.substr(0, name.length() - 1));
    const std::unique_ptr<DIR, CloseDirectory> directory(opendir(systemPath.isEmpty() ? "." : systemPath.data()));
    if (!directory)
        return nullptr;

    auto* container = new LVDirectoryContainer;
    // Holds the container from here on; the plain pointer only serves to reach addEntry().
    const LVContainerRef result = container;
    container->SetObjectName(name.data());
    while (const dirent* entry = readdir(directory.get()))
        container->addEntry(dirfd(directory.get()), entry->d_name);
    return result;
}

// Links count as what they lead to; devices, sockets and dead links are left out.
void LVDirectoryContainer::addEntry(int directory, const char* entryName)
{
    struct stat status;
    // The name is resolved against the open directory, not the working one. An entry that vanished
    // since readdir() is skipped.
    if (isDotName(entryName) || fstatat(directory, entryName, &status, 0) != 0)
        return;
    const String32 name = localEncodingToString32(String8(entryName));
    if (S_ISREG(status.st_mode)) {
        addFile(name, status.st_size, status.st_mode);
    } else if (S_ISDIR(status.st_mode)) {
        auto* item = new LVCommonContainerItemInfo;
        item->name = name;
        item->isContainer = true;
        _items.add(item);
    }
}

void LVDirectoryContainer::addFile(const String32& name, int64_t size, uint32_t flags)
{
    auto* item = new LVCommonContainerItemInfo;
    item->name = name;
    // A file of 5 GiB is listed with 4294967295 bytes instead of wrapping round to 1 GiB.
    item->size = uint32_t(std::min<int64_t>(size, UINT32_MAX));
    item->flags = flags;
    _items.add(item);
}

LVStreamRef LVDirectoryContainer::OpenItemStream(const Char32* name, StreamOpenMode mode)
{
    const String32 itemName(name);
    const LVCommonContainerItemInfo* item = FindItemInfo(itemName);
    if (item && item->isContainer)
        return nullptr;
    LVStreamRef stream = LVOpenPathStream(_name.name() + itemName, mode);
    // Only a successful opening adds a name, and the next one finds it in the list, so it is not
    // added twice.
    if (stream && !item)
        addFile(itemName, stream->GetLength(), 0);
    return stream;
}
