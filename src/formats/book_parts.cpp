/*
 * Opens the parts of a book's archive by name and reads them into strings. A name is tried as it
 * stands first, and then without regard to case or a leading slash, through an index that is made
 * at the first miss.
 */
#include "formats/book_parts.h"

#include <algorithm>

#include "stream/zip/zip_archive.h"

namespace {

constexpr uint32_t kMaxMimeTypeLength = 128;

String32 comparableName(String32 name)
{
    name.toLowerCase();
    // "/Images/A.PNG" and "images/a.png" both become "images/a.png".
    return name[0] == '/' ? name.substr(1) : name;
}

} // namespace

LVStreamRef BookParts::OpenItemStream(const Char32* name, StreamOpenMode mode)
{
    if (LVStreamRef part = _archive->OpenItemStream(name, mode))
        return part;

    if (_namesByLowerCase.empty()) {
        for (int i = 0; i < GetItemCount(); ++i) {
            const String32 itemName = GetItemInfo(i)->GetItemName();
            // The archive's own spelling is kept as the value, since the part is opened by it. Of
            // names that differ only in case, the first stays.
            _namesByLowerCase.emplace(comparableName(itemName), itemName);
        }
    }
    const auto found = _namesByLowerCase.find(comparableName(name));
    return found == _namesByLowerCase.end() ? nullptr : _archive->OpenItemStream(found->second, mode);
}

LVContainerRef openBookParts(const LVStreamRef& stream)
{
    const LVContainerRef archive = LVOpenArchiveFromStream(stream);
    return archive ? new BookParts(archive) : nullptr;
}

std::string readMimeType(LVContainer& parts)
{
    constexpr char kWhiteSpace[] = " \t\r\n";
    std::string type = readStreamBytes(parts.OpenItemStream(U"mimetype", OpenRead), kMaxMimeTypeLength);
    // If there is nothing but white space, the search gives npos, and npos + 1 is 0, so everything
    // is erased.
    type.erase(type.find_last_not_of(kWhiteSpace) + 1);
    return type.erase(0, type.find_first_not_of(kWhiteSpace));
}

// In pieces: the length that a member of an archive claims is no reason to take memory.
std::string readStreamBytes(const LVStreamRef& stream, uint32_t limit)
{
    constexpr uint32_t kPieceSize = 64 * 1024;
    std::string bytes;
    if (!stream || stream->MoveTo(0) != 0)
        return bytes;
    // 150000 bytes come in pieces of 65536, 65536 and 18928.
    for (uint32_t left = std::min(limit, stream->GetLength()); left > 0;) {
        const uint32_t wanted = std::min(left, kPieceSize);
        const size_t size = bytes.size();
        bytes.resize(size + wanted);
        const uint32_t count = stream->ReadFully(bytes.data() + size, wanted);
        // Cuts off what the stream didn't deliver; a short piece also ends the loop, and what was
        // read until then is returned.
        bytes.resize(size + count);
        left = count == wanted ? left - count : 0;
    }
    return bytes;
}
