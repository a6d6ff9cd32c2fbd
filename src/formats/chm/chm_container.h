// The files in a CHM book (compiled HTML help), unpacked as they are read. They are listed by their paths in lower
// case, which begin with "/", and found whatever the case of the name.
#pragma once

#include <map>
#include <memory>

#include "stream/container.h"

class ChmUnpacker;

class ChmContainer : public LVNamedContainer {
public:
    static LVContainerRef open(const LVStreamRef& file); // null when it is damaged

    using LVContainer::OpenItemStream;
    LVStreamRef OpenItemStream(const Char32* name, StreamOpenMode mode) override;

private:
    explicit ChmContainer(std::shared_ptr<ChmUnpacker> unpacker) : _unpacker(std::move(unpacker)) {}

    const std::shared_ptr<ChmUnpacker> _unpacker; // the streams of its items may outlive the container
    std::map<String32, const LVCommonContainerItemInfo*> _itemsByPath;
};

// A name as the container lists it.
String32 chmPathOf(String32 name);
