// The parts of a book that is a ZIP archive: EPUB, FB3, DOCX, ODT. Books are often made where the case of a file's name
// does not count, so a name is looked up exactly, then ignoring case. A leading "/" means nothing.
#pragma once

#include <map>
#include <string>

#include "stream/container.h"

class BookParts : public LVContainer {
public:
    explicit BookParts(LVContainerRef archive) : _archive(std::move(archive)) {}

    using LVContainer::OpenItemStream;
    LVStreamRef OpenItemStream(const Char32* name, StreamOpenMode mode) override; // null when there is no such part
    int GetItemCount() const override { return _archive->GetItemCount(); }
    const LVContainerItemInfo* GetItemInfo(int index) const override { return _archive->GetItemInfo(index); }
    const Char32* GetObjectName() const override { return _archive->GetObjectName(); }
    StreamStatus QuerySize(uint32_t* size) override { return _archive->QuerySize(size); }

private:
    const LVContainerRef _archive;
    std::map<String32, String32> _namesByLowerCase; // made when the first name is not found as it is
};

LVContainerRef openBookParts(const LVStreamRef& stream); // null when the stream is no ZIP archive

// What the part "mimetype" says, without the white space around it; empty when there is none.
std::string readMimeType(LVContainer& parts);

// At most `limit` bytes from the stream's start; empty for null.
std::string readStreamBytes(const LVStreamRef& stream, uint32_t limit);
