/*
 * Sends a path to the file system or, when it begins with "@", to the registered asset factory,
 * and cuts archive paths in two. The UTF-8 functions convert their path and share the code of the
 * Char32 ones, so the choice is made in one place. The factory pointer is shared by the whole
 * program: while it is null, asset paths open as null and ordinary paths are not affected.
 */
#include "stream/open_path.h"

#include "core/paths.h"
#include "core/text/string_convert.h"
#include "stream/directory_container.h"
#include "stream/file_stream.h"

namespace {

constinit LVAssetContainerFactory* assetFactory = nullptr;

template <class Unit>
bool splitArchiveItemPath(const BasicString<Unit>& path, BasicString<Unit>& containerPath, BasicString<Unit>& itemPath)
{
    constexpr Unit kSlash[] = {'@', '/', 0};
    constexpr Unit kBackslash[] = {'@', '\\', 0};
    // "books.zip@/a/b.txt" gives "books.zip" and "a/b.txt". "@\" is looked for only when the path
    // has no "@/" at all.
    int split = path.findChars(kSlash);
    if (split < 0)
        split = path.findChars(kBackslash);
    if (split < 0)
        return false;
    BasicString<Unit> item = path.substr(split + 2); // the outputs may be the path itself
    containerPath = path.substr(0, split);
    itemPath = std::move(item);
    // The outputs are written even when the answer is false: "@/b.txt" leaves an empty container
    // and the item "b.txt".
    return !containerPath.isEmpty() && !itemPath.isEmpty();
}

} // namespace

LVStreamRef LVOpenPathStream(const Char32* path, StreamOpenMode mode)
{
    const String32 name(path);
    if (!LVIsAssetPath(name))
        return LVFileStream::openFile(name, mode);
    if (!assetFactory || openModeOf(mode) != OpenRead)
        return nullptr;
    return assetFactory->openAssetStream(LVAssetPathTail(name));
}

LVStreamRef LVOpenPathStreamUtf8(const Char8* path, StreamOpenMode mode)
{
    return LVOpenPathStream(utf8ToString32(path), mode);
}

LVContainerRef LVOpenDirectoryAt(const Char32* path, const Char32* /*mask*/)
{
    const String32 name(path);
    if (!LVIsAssetPath(name))
        return LVDirectoryContainer::scanDirectory(path);
    return assetFactory ? assetFactory->openAssetContainer(LVAssetPathTail(name)) : nullptr;
}

LVContainerRef LVOpenDirectoryAtUtf8(const Char8* path, const Char32* mask)
{
    return LVOpenDirectoryAt(utf8ToString32(path), mask);
}

bool LVSplitArchiveItemPath(const String32& path, String32& containerPath, String32& itemPath)
{
    return splitArchiveItemPath(path, containerPath, itemPath);
}

bool LVSplitArchiveItemPathUtf8(const String8& path, String8& containerPath, String8& itemPath)
{
    return splitArchiveItemPath(path, containerPath, itemPath);
}

bool LVIsAssetPath(const String32& path)
{
    // Asking for two characters makes a lone "@" a file name, and lets LVAssetPathTail() read
    // path[1].
    return path.length() >= 2 && path[0] == '@';
}

String32 LVAssetPathTail(const String32& path)
{
    if (!LVIsAssetPath(path))
        return String32();
    // "@/img/a.png" and "@img/a.png" both become "img/a.png".
    return path.substr(isPathDelimiter(path[1]) ? 2 : 1);
}

void LVSetAssetContainerFactory(LVAssetContainerFactory* factory)
{
    assetFactory = factory;
}
