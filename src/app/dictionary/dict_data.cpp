/*
 * Reads single articles by the offset and size from the index, either straight from the file or
 * through the dictzip reader. Which way is settled once, at opening.
 */
#include "app/dictionary/dict_data.h"

#include "core/log.h"

std::optional<TinyDictDataFile> TinyDictDataFile::open(const LVStreamRef& file)
{
    TinyDictDataFile data;
    data._file = file;
    // A null reader later stands for a plain file, so a gzip file that the reader can't open has
    // to fail here, or its packed bytes would be read as articles.
    if (DictZipReader::isGzip(*file) && !(data._packed = DictZipReader::open(file))) {
        ZRLog::writeError("data file %s opening error", file->nameForLog().data());
        return {};
    }
    return data;
}

std::optional<String8> TinyDictDataFile::readArticle(const TinyDictEntry& entry)
{
    constexpr uint32_t kLongestArticle = 4 * 1024 * 1024; // a damaged index must not use up the memory
    const uint32_t offset = uint32_t(entry.articleOffset);
    const uint32_t size = uint32_t(entry.articleSize);
    const uint32_t dataSize = _packed ? _packed->size() : _file->GetLength();
    // Added in 64 bits, since a 32-bit sum could wrap round to a small number and pass.
    if (uint64_t(offset) + size > dataSize || size > kLongestArticle) {
        ZRLog::writeError("article is out of file range (%u)", dataSize);
        return {};
    }

    std::string bytes(size, 0);
    const bool isRead = _packed ? _packed->read(bytes.data(), offset, size)
                                : _file->MoveTo(offset) == offset && _file->ReadFully(bytes.data(), size) == size;
    return isRead ? std::optional<String8>(bytes.c_str()) : std::nullopt;
}
