// Opening files and directories by path: the one way in which the system gets at them.
// A path beginning with "@" names an asset of a registered factory; a path "archive.zip@/member" names an archive's
// member and is taken apart here, for callers that open the archive themselves.
#pragma once

#include "stream/container.h"
#include "stream/stream.h"

// The reader registers none.
class LVAssetContainerFactory {
public:
    virtual ~LVAssetContainerFactory() = default;
    virtual LVContainerRef openAssetContainer(const String32& path) = 0; // null when absent
    virtual LVStreamRef openAssetStream(const String32& path) = 0;
};

// Null when the file can't be opened.
LVStreamRef LVOpenPathStream(const Char32* path, StreamOpenMode mode);
LVStreamRef LVOpenPathStreamUtf8(const Char8* path, StreamOpenMode mode);
inline LVStreamRef LVOpenPathStream(const String32& path, StreamOpenMode mode)
{
    return LVOpenPathStream(path.data(), mode);
}

// Null when it is no directory. The listing is complete whatever the mask: callers skip the names they don't want.
LVContainerRef LVOpenDirectoryAt(const Char32* path, const Char32* mask = U"*.*");
LVContainerRef LVOpenDirectoryAtUtf8(const Char8* path, const Char32* mask = U"*.*");
inline LVContainerRef LVOpenDirectoryAt(const String32& path, const Char32* mask = U"*.*")
{
    return LVOpenDirectoryAt(path.data(), mask);
}

// Split "container@/item"; false unless both parts hold something.
bool LVSplitArchiveItemPath(const String32& path, String32& containerPath, String32& itemPath);
bool LVSplitArchiveItemPathUtf8(const String8& path, String8& containerPath, String8& itemPath);

// True for a path that goes to the asset factory.
bool LVIsAssetPath(const String32& path);
// The asset's path without its "@/" or "@"; empty for other paths.
String32 LVAssetPathTail(const String32& path);
// The factory stays the caller's; null removes it.
void LVSetAssetContainerFactory(LVAssetContainerFactory* factory);
