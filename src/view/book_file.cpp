/*
 * Opens a book from a path, be it a plain file, a TCR-compressed one or a member of an archive,
 * and tells its format and where its neighbours lie. The file on disk stays in _file, while
 * _stream is the book's own content. Entering an archive moves _stream, _name and _folder to the
 * member, so that _folder is then a path within the archive. findFormat comes before openParts and
 * writeFacts, which take its result.
 */
#include "view/book_file.h"

#include <filesystem>

#include "core/doc_properties.h"
#include "core/files.h"
#include "core/log.h"
#include "core/paths.h"
#include "core/properties/properties.h"
#include "core/text/string_convert.h"
#include "stream/cached_stream.h"
#include "stream/file_stream.h"
#include "stream/open_path.h"
#include "stream/tcr_stream.h"
#include "stream/zip/zip_archive.h"

namespace {

constexpr uint32_t kMaxCachedMember = 16 * 1024 * 1024;

String32 absoluteFolderOf(const String32& path)
{
    const String32 folder = LVPathDirectoryPart(path, false);
    if (LVPathIsAbsolute(folder))
        return folder;
    std::error_code failure; // leaves the folder relative
    String32 absolute = LVJoinRelativePath(String32(std::filesystem::current_path(failure).c_str()), folder);
    // Folder and name are later joined by plain concatenation, which needs the delimiter.
    LVPathAddTrailingDelimiter(absolute);
    return absolute;
}

LVStreamRef withoutCompression(const LVStreamRef& stream, const String32& name)
{
    const LVStreamRef decoder = LVWrapTcrStream(stream);
    if (!decoder)
        return stream;
    decoder->SetObjectName(name.data());
    return decoder;
}

String32 firstBookIn(const LVContainer& archive)
{
    for (int i = 0; i < archive.GetItemCount(); ++i) {
        const String32 name = archive.GetItemInfo(i)->GetItemName();
        // macOS puts companions of the real files into this folder of a zip, often with the same
        // extension, and one could come ahead of the book.
        if (isBookFileName(name) && !name.startsWithAscii("__MACOSX/"))
            return name;
    }
    return {};
}

std::nullopt_t refuse(const String32& path, const char* cause)
{
    ZRLog::writeError("Cannot open %s: %s", string32ToUtf8(path).data(), cause);
    return std::nullopt;
}

} // namespace

std::optional<BookFile> BookFile::open(const String32& path)
{
    String32 filePath, memberName;
    // A file that exists wins, even when its path reads like a member of an archive. A failed
    // split may have written to memberName, hence the clear.
    if (LVIsExistingFile(path) || !LVSplitArchiveItemPath(path, filePath, memberName)) {
        filePath = path;
        memberName.clear();
    }
    const LVStreamRef file = LVOpenPathStream(filePath, OpenRead);
    if (!file)
        return refuse(path, "the file can't be read");

    BookFile book(file, filePath);
    book._path = path;
    // Asked before the archive is opened, since a book format can itself be a zip, as EPUB is, and
    // must not be searched for a book inside.
    if (memberName.isEmpty() && findPackedFormat(book._stream).reader)
        return book;
    const LVContainerRef archive = LVOpenArchiveFromStream(book._stream);
    // Without a member name this is a plain book, and its format is left to findFormat.
    if (!archive)
        return memberName.isEmpty() ? std::optional(book) : refuse(path, "the file is no archive");
    if (!book.enterArchive(archive, memberName.isEmpty() ? firstBookIn(*archive) : memberName))
        return refuse(path, "the archive holds no such book");
    return book;
}

BookFile::BookFile(const LVStreamRef& stream, const String32& path)
    : _path(path), _file(stream), _stream(withoutCompression(stream, path)), _name(LVPathFileName(path)),
      _folder(absoluteFolderOf(path))
{
}

bool BookFile::enterArchive(const LVContainerRef& archive, const String32& memberName)
{
    const LVStreamRef member = memberName.isEmpty() ? nullptr : archive->OpenItemStream(memberName, OpenRead);
    if (!member)
        return false;
    _archive = archive;
    // Taken while _folder and _name still describe the archive. For x/b.txt in /books/a.zip,
    // _archivePath becomes /books/a.zip, and only then _name turns to b.txt and _folder to x/.
    _archivePath = _folder + _name;
    _archiveSize = size();
    _stream = withoutCompression(member, memberName);
    _name = LVPathFileName(memberName);
    _folder = LVPathDirectoryPart(memberName, false);
    return true;
}

uint32_t BookFile::failedReadCount() const
{
    return LVFailedReadCount(_file);
}

FoundFormat BookFile::findFormat()
{
    // Each far step back in a member would unpack it again from its start.
    const LVStreamRef cached =
        isInArchive() ? LVWrapCachedStream(_stream, int(std::min(size(), kMaxCachedMember))) : _stream;
    if (const FoundFormat packed = findPackedFormat(cached); packed.reader) {
        _stream = cached;
        return packed;
    }
    return findTextFormat(_stream, _name);
}

// The format's own opener comes first; otherwise the parts are what surrounds the book, in its
// archive or its folder on disk. The format must have a reader.
LVContainerRef BookFile::openParts(const FoundFormat& format) const
{
    if (format.reader->openParts)
        return format.reader->openParts(_stream);
    return isInArchive() ? _archive : LVOpenDirectoryAt(_folder);
}

void BookFile::writeFacts(ZRPropAccessor& properties, const FoundFormat& format)
{
    // Runs over the book's own content, not the archive around it, so packing the book leaves the
    // sum unchanged. A failed run stores 0 in place of a partial sum.
    if (_stream->ComputeCrc32(&_checkSum) != StreamOk) {
        ZRLog::writeWarn("%s can't be read to its end", string32ToUtf8(_path).data());
        _checkSum = 0;
    }
    properties.putText(DocProperty::kFileName, _name);
    properties.putText(DocProperty::kFilePath, _folder);
    properties.putInt64(DocProperty::kFileSize, size());
    properties.putInt64(DocProperty::kPackedSize, _file->GetLength());
    properties.putHex(DocProperty::kFileCrc, int(_checkSum));

    // A book that comes back from its cache file may have been packed or unpacked since: nothing old must stay.
    const bool namesFilesBesideIt = isInArchive() && !format.reader->openParts;
    properties.putText(DocProperty::kCodeBase, namesFilesBesideIt ? _folder : String32());
    properties.subAccessor("doc.archive.")->removeAll();
    if (!isInArchive())
        return;
    properties.putText(DocProperty::kArchiveName, LVPathFileName(_archivePath));
    properties.putText(DocProperty::kArchivePath, LVPathDirectoryPart(_archivePath, false));
    properties.putInt64(DocProperty::kArchiveSize, _archiveSize);
    properties.putInt(DocProperty::kArchiveFileCount, _archive->GetItemCount());
}

String32 BookFile::linkName() const
{
    return String32(isInArchive() ? U"/" : U"") + _folder + _name;
}

String32 BookFile::findLinkedFile(const String32& link) const
{
    if (!_stream || link.isEmpty())
        return {};
    const bool isFromRoot = isPathDelimiter(link[0]);
    if (!isInArchive()) {
        const String32 path = isFromRoot ? link : LVJoinRelativePath(_folder, link);
        return LVIsExistingFile(path) ? path : String32();
    }
    const String32 member = isFromRoot ? link.substr(1) : LVJoinRelativePath(_folder, link);
    // Opening the member is the test that it exists. From x/b.txt in /books/a.zip, the link
    // img/p.png gives /books/a.zip@/x/img/p.png.
    return _archive->OpenItemStream(member, OpenRead) ? _archivePath + U"@/" + member : String32();
}
