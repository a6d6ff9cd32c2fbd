/*
 * Lists the members of a ZIP archive and opens them by name. The list comes from the directory at
 * the end of the file; when that is missing or broken, a walk over the local headers from offset 0
 * takes its place, and _usesLocalHeaders records the switch. Either way an item keeps the offset
 * of its member's local header, which OpenItemStream passes on so that the header is read again
 * when the member is opened. Sizes and offsets from the file are checked against its length before
 * the walk goes on.
 */
#include "stream/zip/zip_archive.h"

#include <algorithm>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/log.h"
#include "core/text/char_classes.h"
#include "core/text/string_convert.h"
#include "stream/cached_stream.h"
#include "stream/encoding/code_pages.h"
#include "stream/stream_fragment.h"
#include "stream/zip/inflater.h"
#include "stream/zip/zip_headers.h"
#include "stream/zip/zip_member_stream.h"

namespace {

constexpr uint32_t kHeaderCacheSize = 16 * 1024;
constexpr uint16_t kNameIsUtf8 = 0x800;
constexpr uint32_t kDosAttributes = 0x3F;
constexpr uint32_t kMaxNameLength = 4096;
constexpr uint32_t kMaxExtraLength = 512;
constexpr uint64_t kMaxReuse = 2; // members may share bytes, but not blow an archive up without end
constexpr uint64_t kMaxMeasuredSize = 256 * 1024 * 1024; // of one archive: a false one may unpack to anything

// Gives 0 when the offset can't be reached or read. No ZIP signature is 0, so callers need no
// separate test for failure.
uint32_t signatureAt(LVStream& archive, uint32_t offset)
{
    uint32_t signature = 0;
    return archive.MoveTo(offset) == offset && archive.ReadU32(signature) ? signature : 0;
}

// The offset in the end record, which stands near the end of the file, before a comment of up to 64 KiB.
bool findDirectory(LVStream& archive, uint32_t& offset)
{
    constexpr uint32_t kEndRecordSize = 22;
    constexpr uint32_t kOffsetField = 16;
    constexpr std::string_view kSignature = "PK\5\6";

    // Most archives have no comment, so a short tail is tried first. The second try covers the
    // longest comment: 22 + 65535 = 65557 bytes, or the whole file if that is shorter.
    for (const uint32_t tailSize : {1024u, kEndRecordSize + 0xFFFF}) {
        std::string tail(std::min(tailSize, archive.GetLength()), 0);
        const uint32_t tailStart = archive.GetLength() - uint32_t(tail.size());
        if (archive.MoveTo(tailStart) != tailStart ||
            archive.ReadFully(tail.data(), uint32_t(tail.size())) != tail.size())
            return false;
        // The last match counts, since the same four bytes may also occur in the packed data
        // before the record.
        const size_t record = tail.rfind(kSignature);
        if (record != tail.npos)
            return archive.MoveTo(tailStart + uint32_t(record) + kOffsetField) != kInvalidStreamPosition &&
                   archive.ReadU32(offset);
    }
    return false;
}

bool isEndOfDirectory(uint32_t signature)
{
    constexpr uint32_t kDigitalSignature = 0x05054B50;
    constexpr uint32_t kZip64EndSignature = 0x06064B50;
    return signature == kZipEndSignature || signature == kZip64EndSignature || signature == kDigitalSignature;
}

// Strictly, since names in old code pages must not pass: no overlong forms, no surrogates, nothing cut off.
bool isUtf8Name(std::string_view name)
{
    for (size_t i = 0; i < name.size();) {
        const auto lead = uint8_t(name[i++]);
        if (lead < 0x80)
            continue;
        // For E2 82 AC two bytes follow, the mask 0x3F >> 2 = 0x0F leaves 2 of the lead, and the
        // loop builds 0x20AC. Leads 80 to BF are continuation bytes, C0 and C1 could only begin
        // overlong forms; all are refused below.
        const unsigned following = lead < 0xE0 ? 1 : lead < 0xF0 ? 2 : 3;
        if (lead < 0xC2 || lead > 0xF4 || name.size() - i < following)
            return false;
        Char32 character = lead & (0x3Fu >> following);
        for (unsigned n = 0; n < following; ++n, ++i) {
            if ((uint8_t(name[i]) & 0xC0) != 0x80)
                return false;
            character = character << 6 | (uint8_t(name[i]) & 0x3F);
        }
        constexpr Char32 kSmallest[] = {0, 0x80, 0x800, 0x10000};
        // E0 80 80 would give 0, below the 0x800 that three bytes must reach. The last test
        // matches D800 to DFFF, the surrogates.
        if (character < kSmallest[following] || character > kLastCodePoint || (character & ~0x7FFu) == 0xD800)
            return false;
    }
    return true;
}

// False when it's not there as a whole, or says that it is UTF-8 and isn't.
bool readName(LVStream& archive, uint32_t offset, uint32_t length, uint16_t flags, bool isFromDos, String32& name)
{
    if (length > kMaxNameLength)
        ZRLog::writeError("ZIP entry name length is too big: %d, trunc to %d", int(length), int(kMaxNameLength));
    // A longer name is cut, but the callers move on by the header's full nameLength, so the next
    // header is still found.
    std::string bytes(std::min(length, kMaxNameLength), 0);
    if (archive.MoveTo(offset) != offset || archive.ReadFully(bytes.data(), uint32_t(bytes.size())) != bytes.size()) {
        ZRLog::writeError("error while reading zip entry name");
        return false;
    }
    // The bytes are judged before the flag, so UTF-8 names pass even where the archive doesn't
    // declare them. Plain ASCII ends here too; a code page is used only for names with other
    // bytes.
    if (isUtf8Name(bytes)) {
        name = utf8ToString32N(bytes.data(), int(bytes.size()));
    } else if (flags & kNameIsUtf8) {
        return false;
    } else {
        const Char32* codePage = findCharsetTable(isFromDos ? U"cp866" : U"cp1251");
        name = codePageToString32(String8(bytes.data(), int(bytes.size())), codePage);
    }
    return true;
}

// For both kinds of header.
template <class Header>
LVCommonContainerItemInfo* makeItem(const String32& name, const Header& header, uint32_t localHeaderOffset)
{
    auto* item = new LVCommonContainerItemInfo;
    item->name = name;
    item->size = header.size;
    // The place of the header, not of the data: the local header's name and extra data may differ
    // in length from the directory's, so the start of the data is worked out on opening.
    item->sourcePosition = localHeaderOffset;
    item->sourceSize = header.packedSize;
    item->sourceFlags = header.method;
    return item;
}

// Behind a member's data: the next header, or first a data descriptor in one of its four forms.
uint32_t findNextHeader(LVStream& archive, uint32_t dataEnd)
{
    // The forms are a CRC with two sizes of 4 or 8 bytes each, with or without a signature of 4 in
    // front: 4 + 4 + 4 = 12, 16 with the signature, 4 + 8 + 8 = 20, and 24. When no header follows
    // any of them, dataEnd is returned and the caller's loop ends on the signature there.
    for (const uint32_t descriptorSize : {0, 12, 16, 20, 24}) {
        const uint32_t signature = signatureAt(archive, dataEnd + descriptorSize);
        if (signature == kZipLocalSignature || signature == kZipDirectorySignature)
            return dataEnd + descriptorSize;
    }
    return dataEnd;
}

} // namespace

LVContainerRef LVOpenArchiveFromStream(const LVStreamRef& stream)
{
    return LVZipArc::createFromStream(stream);
}

LVContainerRef LVZipArc::createFromStream(const LVStreamRef& stream)
{
    const bool isArchive = stream && signatureAt(*stream, 0) == kZipLocalSignature;
    if (stream)
        stream->MoveTo(0); // others may want to look at it
    if (!isArchive)
        return nullptr;

    auto* archive = new LVZipArc(stream);
    // Holds the archive from here on, so that the early return below releases it.
    const LVContainerRef result = archive;
    int count = archive->ReadTableOfContents();
    // Only 0 earns a second pass. After -1 the local headers would not help, and if
    // ReadTableOfContents has switched to them by itself, they have already been tried.
    if (count == 0 && !archive->_usesLocalHeaders) {
        ZRLog::writeWarn("Zip file corrupted or invalid: trying alternative processing...");
        archive->_usesLocalHeaders = true;
        count = archive->ReadTableOfContents();
    }
    if (count <= 0) {
        ZRLog::writeError("Zip file corrupted or invalid: processing failure.");
        return nullptr;
    }
    if (archive->_usesLocalHeaders)
        ZRLog::writeWarn("Zip file truncated: going on with possibly partial content.");
    return result;
}

int LVZipArc::ReadTableOfContents()
{
    // The second pass starts afresh: a directory that broke halfway leaves the items read before
    // the break.
    _items.clear();
    if (!_stream || _stream->MoveTo(0) != 0)
        return -1;
    SetObjectName(_stream->GetObjectName());

    uint32_t directory = 0;
    if (!_usesLocalHeaders && !findDirectory(*_stream, directory))
        _usesLocalHeaders = true;
    // With local headers in use, directory is still 0 and this test doesn't apply.
    if (directory == kZipValueElsewhere) {
        ZRLog::writeError("zip64 signature found, but large file support is not enabled, stop processing.");
        return -1;
    }
    // The walk makes many small reads close together. Only the headers go through this cache;
    // members are measured and opened on _stream itself.
    const LVStreamRef archive = LVWrapCachedStream(_stream, kHeaderCacheSize);
    return _usesLocalHeaders ? readLocalHeaders(*archive) : readDirectory(*archive, directory);
}

// A directory that is broken anywhere counts as none: the local headers give more than its sound part.
int LVZipArc::readDirectory(LVStream& archive, uint32_t offset)
{
    uint64_t packedBytes = 0;
    for (;;) {
        const uint32_t signature = signatureAt(archive, offset);
        if (isEndOfDirectory(signature))
            return _items.count();
        ZipDirectoryHeader header;
        if (signature != kZipDirectorySignature || !header.read(archive, offset))
            return 0;
        if (header.extraLength > kMaxExtraLength) {
            ZRLog::writeError("ZIP entry extra length is too big: %d", int(header.extraLength));
            return 0;
        }
        // Equality is refused as well, since at least an end signature has to follow. The sum is
        // taken in 64 bits; once it has passed, adding the length to offset below can't overflow.
        if (uint64_t(offset) + header.lengthInFile() >= archive.GetLength()) {
            ZRLog::writeError("invalid offset, stop to read contents.");
            return 0;
        }
        packedBytes += header.packedSize;
        // In an archive of 1 MiB the packed sizes may add up to 2 MiB; one byte more and the
        // directory is given up.
        if (packedBytes > kMaxReuse * archive.GetLength()) {
            ZRLog::writeError("The members of the ZIP archive lie in each other");
            return 0;
        }
        String32 name;
        if (!readName(archive, offset + header.kSize, header.nameLength, header.flags, header.hostSystem == 0, name))
            return 0;
        LVCommonContainerItemInfo* item = makeItem(name, header, header.localHeaderOffset);
        item->flags = header.attributes & kDosAttributes;
        _items.add(item);
        offset += header.lengthInFile();
    }
}

// From member to member until something else comes: the directory, damage, or the place where the file was cut off.
int LVZipArc::readLocalHeaders(LVStream& archive)
{
    // Shared by all members: one that unpacks to 200 MiB leaves 56 MiB for those after it.
    uint64_t measuringBudget = kMaxMeasuredSize;
    uint32_t offset = 0;
    ZipLocalHeader header;
    while (header.read(archive, offset) && header.signature == kZipLocalSignature) {
        const uint64_t dataStart = uint64_t(offset) + header.lengthInFile();
        // Fills in both sizes of the header, which the check below and makeItem rely on. A member
        // that can't be measured ends the walk, but those found before it stay listed.
        if (header.hasSizesElsewhere() && !measureMember(uint32_t(dataStart), header, measuringBudget))
            break;
        if (dataStart + header.packedSize > archive.GetLength()) {
            ZRLog::writeError("invalid offset, stop to read contents.");
            break;
        }
        String32 name;
        // Local headers don't name the host system, so names that aren't UTF-8 are read as DOS
        // ones.
        if (!readName(archive, offset + header.kSize, header.nameLength, header.flags, true, name))
            return 0;
        _items.add(makeItem(name, header, offset));
        offset = findNextHeader(archive, uint32_t(dataStart + header.packedSize));
    }
    return _items.count();
}

// The header of a member that was written to a pipe doesn't know its sizes: only unpacking finds the end of the data.
bool LVZipArc::measureMember(uint32_t dataStart, ZipLocalHeader& header, uint64_t& budget) const
{
    const uint32_t archiveSize = _stream->GetLength();
    // Must come before the subtraction below, which would wrap around to a huge length.
    if (dataStart > archiveSize)
        return false;
    const auto inflater = std::make_unique<Inflater>(new LVStreamFragment(_stream, dataStart, archiveSize - dataStart));
    std::vector<uint8_t> piece(32 * 1024);
    uint32_t size = 0;
    while (const uint32_t count = inflater->inflate(piece.data(), uint32_t(piece.size()))) {
        // Checked before subtracting, so the budget can't wrap; it also keeps size far below the
        // limit of 32 bits.
        if (count > budget)
            return false;
        budget -= count;
        size += count;
    }
    header.packedSize = inflater->packedBytesUsed();
    header.size = size;
    // False for data that stop before their end mark, so a member cut off with the file isn't
    // listed.
    return inflater->isComplete();
}

LVStreamRef LVZipArc::OpenItemStream(const Char32* name, StreamOpenMode /*mode*/)
{
    String32 itemName(name);
    // Takes off one slash only. A lone "/" leaves an empty name, for which null is returned.
    if (itemName.startsWithChars(U"/"))
        itemName = itemName.substr(1);
    const LVCommonContainerItemInfo* item = itemName.isEmpty() ? nullptr : FindItemInfo(itemName);
    return item ? LVZipDecodeStream::openMember(_stream, *item) : nullptr;
}
