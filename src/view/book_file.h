// From a path to the bytes of a book: a file, a compressed text, or a member of an archive.
#pragma once

#include <optional>

#include "formats/book_formats.h"

class ZRPropAccessor;

class BookFile {
public:
    // "archive.zip@/member" names a member; of any other archive that is no book itself the first book is taken.
    // Nothing, with the reason in the log, when there is no such file.
    static std::optional<BookFile> open(const String32& path);
    BookFile() = default;
    BookFile(const LVStreamRef& stream, const String32& path);

    const String32& path() const { return _path; } // as it was given
    const LVStreamRef& stream() const { return _stream; }
    uint32_t size() const { return _stream ? _stream->GetLength() : 0; }
    bool isInArchive() const { return !_archive.isNull(); }
    uint32_t failedReadCount() const;               // grows when a part of the file could not be read
    uint32_t checkSum() const { return _checkSum; } // as of writeFacts; 0 for a book that can't be read to its end

    FoundFormat findFormat();
    // Where the book's pictures and stylesheets lie: in itself, or else beside it.
    LVContainerRef openParts(const FoundFormat& format) const;
    void writeFacts(ZRPropAccessor& properties, const FoundFormat& format);

    // How a link names this book: by its whole path, from the root of its archive if it lies in one.
    String32 linkName() const;
    // The path for open() of the file that a link of this book names; empty when there is none.
    String32 findLinkedFile(const String32& link) const;

private:
    bool enterArchive(const LVContainerRef& archive, const String32& memberName);

    String32 _path;
    LVStreamRef _file; // below all archives and compressions
    LVStreamRef _stream;
    String32 _name;
    String32 _folder; // with its delimiter
    uint32_t _checkSum = 0;

    LVContainerRef _archive;
    String32 _archivePath;
    uint32_t _archiveSize = 0;
};
