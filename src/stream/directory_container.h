// LVDirectoryContainer: the files and folders of one directory. LVOpenDirectoryAt makes them.
// The listing is taken once, in the order of the file system; a file created through the container joins it.
#pragma once

#include "stream/container.h"

class LVDirectoryContainer : public LVNamedContainer {
public:
    static LVContainerRef scanDirectory(const Char32* path); // null when it can't be read

    LVStreamRef OpenItemStream(const Char32* name, StreamOpenMode mode) override;

private:
    void addEntry(int directory, const char* entryName);
    void addFile(const String32& name, int64_t size, uint32_t flags);
};
