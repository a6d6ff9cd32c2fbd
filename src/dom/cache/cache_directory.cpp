// The directory's index file lists the cache files, the most recently used first:
//
//   "Lorivanter3 Document Cache Directory Index\nV1.00\n"
//   u32 count; for each file its name (u16 length, UTF-8) and its u32 size
//   u32 CRC-32 of all behind the text

#include "dom/cache/cache_directory.h"

#include <algorithm>
#include <cstdio>
#include <memory>
#include <set>
#include <vector>

#include "core/files.h"
#include "core/log.h"
#include "core/pack_buffer.h"
#include "core/paths.h"
#include "core/text/string_convert.h"
#include "stream/block_write_stream.h"
#include "stream/open_path.h"

namespace {

constexpr const char* kIndexMagic = "Lorivanter3 Document Cache Directory Index\nV1.00\n";
constexpr const Char32* kIndexName = U"zrqcache.inx";
constexpr const Char32* kExtension = U".zrq";
constexpr const Char32* kKeepExtension = U".keep";
// readIndex() reads no more than this, 16 MiB, so the length of a damaged index can't ask for any
// amount of memory.
constexpr uint32_t kMaxIndexSize = 16 << 20;
constexpr int kWriteBlockSize = 16384;
constexpr int kWriteBlockCount = 25;

struct CacheFileEntry {
    String32 name; // without the directory
    // That of the cache file, except for one just created: createNew() lists the size of the book,
    // which reserve() replaces once the file has bytes.
    uint32_t size = 0;
};

// Keeps the list of the directory's cache files and creates, opens and deletes them by it. init()
// must succeed before anything else is called; openDirectory() drops an object for which it fails.
// Nothing is written on destruction: an index that still lists deleted files is put right by
// reserve() in the next init().
class ldomDocCacheImpl {
public:
    ldomDocCacheImpl(const String32& directory, uint32_t maxSize);

    const String32& directory() const { return _directory; }
    bool init();
    bool clear();
    void keepWithinSize();
    void discard(const String32& path);
    LVStreamRef createNew(const String32& name, uint32_t bookFileSize, String32& path);
    LVStreamRef openExisting(const String32& name, String32& path);

private:
    std::vector<CacheFileEntry>::iterator entryNamed(const String32& name);
    void moveFileToTop(const String32& name, uint32_t size);
    void reserve(uint32_t allocSize);
    void removeUnlistedFiles();
    void removeFilesOfSmallBooks();
    LVContainerRef openOrCreateDirectory() const;
    bool readIndex();
    bool unpackIndex(PackBuffer& buffer);
    bool writeIndex();

    String32 _directory; // ends with a delimiter
    const uint32_t _maxSize;
    // The most recently used come first. reserve() gives out room from the front, so this order
    // decides which files are deleted.
    std::vector<CacheFileEntry> _entries;
    String8 _storedIndex; // the bytes of the index file, to spare the device writing them again
};

// Null while no directory is open; the functions of ldomDocCache then answer with false, null or
// an empty string.
std::unique_ptr<ldomDocCacheImpl> openCache;

// `usedPath` is set when the file opens.
LVStreamRef openCacheStream(const String32& path, String32& usedPath)
{
    // This mode serves new and existing files alike and keeps the bytes that are there. Whoever
    // wants an empty file must unlink the old one first, as createNew() does.
    const LVStreamRef file = LVOpenPathStream(path, OpenAppend);
    if (!file)
        return nullptr;
    usedPath = path;
    return LVWrapBlockWriteCache(file, kWriteBlockSize, kWriteBlockCount);
}

String8 bytesOf(const PackBuffer& buffer)
{
    // Takes only what lies before the position, so the buffer must already stand behind the CRC,
    // after putCrc() or checkCrc().
    String8 bytes;
    bytes.append(std::string_view(reinterpret_cast<const char*>(buffer.data()), size_t(buffer.position())));
    return bytes;
}

// Names from the index are joined to the directory, and their files deleted.
bool isBareName(const String32& name)
{
    // An empty name would join to the directory itself, and one with a delimiter could lead to a
    // file in another folder.
    return !name.isEmpty() && std::none_of(name.begin(), name.end(), isPathDelimiter);
}

bool isSafeInFileNames(Char8 unit)
{
    return (unit >= 'a' && unit <= 'z') || (unit >= 'A' && unit <= 'Z') || (unit >= '0' && unit <= '9') ||
           unit == '.' || unit == '-';
}

// Replaces each run of other characters by a single underscore: "a b  c.fb2" becomes "a_b_c.fb2".
// An underscore in the name counts as replaced too, though it looks the same afterwards.
String8 safeFileName(const String8& latinName)
{
    String8 name;
    int kept = 0;
    for (const Char8 unit : latinName) {
        if (isSafeInFileNames(unit)) {
            name += unit;
            ++kept;
        } else if (name.lastChar() != '_') {
            name += '_';
        }
    }
    const int replaced = latinName.length() - kept;
    if (kept < 2 || kept < replaced / 2)
        name += "_noname";
    return name;
}

// -- the directory ----------------------------------------------------------------------------------------------------

ldomDocCacheImpl::ldomDocCacheImpl(const String32& directory, uint32_t maxSize)
    : _directory(directory), _maxSize(maxSize)
{
    LVPathAddTrailingDelimiter(_directory);
    ZRLog::writeDebug("ldomDocCacheImpl(%s maxSize=%d)", string32ToUtf8(_directory).data(), int(maxSize));
}

bool ldomDocCacheImpl::init()
{
    ZRLog::writeInfo("Initialize document cache in directory %s", string32ToUtf8(_directory).data());
    // The small books' files must go before reserve() runs, because they are recognised by a
    // listed size that differs from the real one, and reserve() puts the real size into the list.
    if (readIndex()) {
        removeUnlistedFiles();
        removeFilesOfSmallBooks();
    } else {
        // unpackIndex() may have added entries before it failed. Cache files already in the folder
        // stay for now; a later init() that can read the index removes those it doesn't list.
        _entries.clear();
        if (!LVCreateDirectory(_directory)) {
            ZRLog::writeError("Document Cache: cannot create cache directory %s, disabling cache",
                              string32ToUtf8(_directory).data());
            return false;
        }
    }
    reserve(0);
    // A directory in which the index can't be written counts as a failure, and the process then
    // goes without a cache. An unchanged index isn't written again and counts as success.
    return writeIndex();
}

void ldomDocCacheImpl::keepWithinSize()
{
    // Takes the real sizes of the files into the list first, so a file that was listed by a guess
    // or has grown is counted in full.
    reserve(0);
    writeIndex();
}

void ldomDocCacheImpl::discard(const String32& path)
{
    // When the file can't be deleted it stays listed and goes on counting against the size. The
    // index isn't written here; if it still names the file at the next start, reserve() drops the
    // entry.
    if (LVUnlinkFile(path))
        std::erase_if(_entries, [&](const CacheFileEntry& entry) { return _directory + entry.name == path; });
}

bool ldomDocCacheImpl::clear()
{
    // A file that can't be deleted is forgotten all the same. As it is no longer listed,
    // removeUnlistedFiles() tries again at the next start.
    for (const CacheFileEntry& entry : _entries)
        LVUnlinkFile(_directory + entry.name);
    _entries.clear();
    return writeIndex();
}

LVStreamRef ldomDocCacheImpl::createNew(const String32& name, uint32_t bookFileSize, String32& path)
{
    const String32 usualPath = _directory + name;
    const String32 keepPath = usualPath + kKeepExtension;
    // The user's file is replaced under its own name, so the new one is kept as well. It gets no
    // entry in the list and no room is made for it. If it can't be opened, the book gets a usual
    // file instead.
    if (LVIsExistingFile(keepPath)) {
        LVUnlinkFile(usualPath);
        LVUnlinkFile(keepPath);
        if (const LVStreamRef stream = openCacheStream(keepPath, path)) {
            ZRLog::writeInfo("ldomDocCache::createNew - re-creating user renamed cache file %s",
                             string32ToUtf8(keepPath).data());
            return stream;
        }
    }

    // A tenth of the book's size is asked for: 500000 bytes for a book of 5000000. As this isn't
    // 0, even the latest file may have to go.
    reserve(bookFileSize / 10);
    LVUnlinkFile(usualPath);
    const LVStreamRef stream = openCacheStream(usualPath, path);
    if (stream)
        moveFileToTop(name, bookFileSize); // a guess, until the file is written
    else
        ZRLog::writeError("ldomDocCache::createNew - file %s is cannot be created", string32ToUtf8(name).data());
    return stream;
}

LVStreamRef ldomDocCacheImpl::openExisting(const String32& name, String32& path)
{
    ZRLog::writeDebug("ldomDocCache::openExisting(%s)", string32ToUtf8(name).data());
    const String32 keepPath = _directory + name + kKeepExtension;
    // The list isn't consulted for a file the user keeps. If it can't be opened, the usual file is
    // tried.
    if (const LVStreamRef stream = LVIsExistingFile(keepPath) ? openCacheStream(keepPath, path) : nullptr) {
        ZRLog::writeInfo("ldomDocCache::openExisting - opening user renamed cache file %s",
                         string32ToUtf8(keepPath).data());
        return stream;
    }

    // Only listed files are opened, even if one of that name lies in the folder.
    if (entryNamed(name) == _entries.end()) {
        ZRLog::writeInfo("ldomDocCache::openExisting - File %s is not found in cache index",
                         string32ToUtf8(name).data());
        return nullptr;
    }
    const LVStreamRef stream = openCacheStream(_directory + name, path);
    // The length read here replaces the listed size, and the move makes this file the last to be
    // deleted for room.
    if (stream)
        moveFileToTop(name, stream->GetLength());
    else
        ZRLog::writeError("ldomDocCache::openExisting - File %s is listed in cache index, but cannot be opened",
                          string32ToUtf8(name).data());
    return stream;
}

std::vector<CacheFileEntry>::iterator ldomDocCacheImpl::entryNamed(const String32& name)
{
    return std::find_if(_entries.begin(), _entries.end(), [&](const CacheFileEntry& it) { return it.name == name; });
}

void ldomDocCacheImpl::moveFileToTop(const String32& name, uint32_t size)
{
    // The old entry goes first, or the name would be listed twice and its size counted twice by
    // reserve().
    if (const auto entry = entryNamed(name); entry != _entries.end())
        _entries.erase(entry);
    _entries.insert(_entries.begin(), {name, size});
    writeIndex();
}

// Forgets the files that are gone and deletes those for which there is no room. Unless room is asked for, the latest
// file stays whatever its size.
void ldomDocCacheImpl::reserve(uint32_t allocSize)
{
    // In 64 bits, so that the sum of 32-bit sizes can't wrap round and seem to fit.
    uint64_t total = allocSize;
    std::vector<CacheFileEntry> kept;
    for (CacheFileEntry& entry : _entries) {
        const String32 path = _directory + entry.name;
        const FileStamp file = FileStamp::of(path);
        // An empty stamp means there is no such file. Its entry is left out of the kept ones and
        // takes no room.
        if (file == FileStamp()) {
            ZRLog::writeError("File %s is found in cache index, but does not exist", string32ToUtf8(entry.name).data());
            continue;
        }
        // An empty file keeps its listed size, so one just created still counts with the size of
        // its book.
        if (file.size > 0)
            entry.size = uint32_t(file.size);
        // Each file is tried by itself, so a smaller, older one may stay after a larger one went.
        // With a limit of 100, 10 asked for and files of 60, 50 and 20: 60 brings the total to 70,
        // 50 would make 120 and is deleted, 20 makes 90 and stays.
        const bool hasRoom = total + entry.size <= _maxSize || (kept.empty() && allocSize == 0);
        if (!hasRoom) {
            // A file that can't be deleted still takes up space, so it remains listed and counted.
            if (LVUnlinkFile(path))
                continue;
            ZRLog::writeError("Cannot delete cache file %s", string32ToUtf8(entry.name).data());
        }
        total += entry.size;
        kept.push_back(entry);
    }
    _entries = std::move(kept);
}

void ldomDocCacheImpl::removeUnlistedFiles()
{
    std::set<String32> listed;
    for (const CacheFileEntry& entry : _entries)
        listed.insert(entry.name);
    // When the directory can't be opened this is null, the loop doesn't run, and init() goes on.
    const LVContainerRef directory = openOrCreateDirectory();
    for (int i = 0; directory && i < directory->GetItemCount(); ++i) {
        const LVContainerItemInfo* item = directory->GetItemInfo(i);
        const String32 name = item->GetItemName();
        // The extension is checked here as well. The index file and the files with ".keep" at the
        // end don't have it as their last part, so they are left alone.
        if (item->IsItemContainer() || !name.endsWithChars(kExtension) || listed.contains(name))
            continue;
        ZRLog::writeInfo("Removing cache file not specified in index: %s", string32ToUtf8(name).data());
        if (!LVUnlinkFile(_directory + name))
            ZRLog::writeError("Error while removing cache file not specified in index: %s",
                              string32ToUtf8(name).data());
    }
}

// They are still listed by the size of the book when the program ended with it open, and in folders of earlier
// versions.
void ldomDocCacheImpl::removeFilesOfSmallBooks()
{
    // A listed size below 30000 that isn't the file's real size must be that of the book. An entry
    // of 20000 with a file of 150000 goes; an entry of 20000 with a file of 20000 stays. The entry
    // is removed only if the file could be deleted.
    std::erase_if(_entries, [this](const CacheFileEntry& entry) {
        const String32 path = _directory + entry.name;
        return entry.size < ldomDocCache::kMinBookFileSize && FileStamp::of(path).size != entry.size &&
               LVUnlinkFile(path);
    });
}

LVContainerRef ldomDocCacheImpl::openOrCreateDirectory() const
{
    if (!LVCreateDirectory(_directory)) {
        ZRLog::writeError("Cannot create directory %s", string32ToUtf8(_directory).data());
        return nullptr;
    }
    const LVContainerRef directory = LVOpenDirectoryAt(_directory, U"*.zrq");
    if (!directory)
        ZRLog::writeError("Cannot open directory %s", string32ToUtf8(_directory).data());
    return directory;
}

// -- the index file ---------------------------------------------------------------------------------------------------

bool ldomDocCacheImpl::readIndex()
{
    const LVStreamRef file = LVOpenPathStream(_directory + kIndexName, OpenRead);
    const uint32_t size = file ? std::min(file->GetLength(), kMaxIndexSize) : 0;
    PackBuffer buffer(int(size), false);
    if (!file || file->ReadFully(buffer.data(), size) != size) {
        ZRLog::writeError("Document cache index file cannot be read");
        return false;
    }
    if (!unpackIndex(buffer))
        return false;
    // Kept only after the CRC matched, so writeIndex() compares with bytes that are known to be
    // good.
    _storedIndex = bytesOf(buffer);
    return true;
}

bool ldomDocCacheImpl::unpackIndex(PackBuffer& buffer)
{
    if (!buffer.checkMagic(kIndexMagic)) {
        ZRLog::writeError("wrong cache index file format");
        return false;
    }
    const int start = buffer.position();
    uint32_t count = 0;
    uint32_t totalSize = 0;
    buffer.getUInt32(count);
    // The count is still unchecked, since the CRC stands behind the entries. The buffer's error
    // state ends the loop when the count promises more than there is.
    for (uint32_t i = 0; i < count && !buffer.hasError(); ++i) {
        CacheFileEntry entry;
        buffer.getString32(entry.name).getUInt32(entry.size);
        ZRLog::writeTrace("cache %d: %s [%d]", int(i), string32ToUtf8(entry.name).data(), int(entry.size));
        totalSize += entry.size;
        // Other names are passed over without failing the index. They are missing from the next
        // one written.
        if (isBareName(entry.name))
            _entries.push_back(entry);
    }
    // Covers the count and the entries, the same range that writeIndex() hands to putCrc(). On a
    // mismatch _entries is already filled, and init() clears it.
    if (!buffer.checkCrc(buffer.position() - start)) {
        ZRLog::writeError("CRC32 doesn't match in cache index file");
        return false;
    }
    ZRLog::writeInfo("Document cache index file read ok, %d files in cache, %d bytes", int(count), int(totalSize));
    return true;
}

bool ldomDocCacheImpl::writeIndex()
{
    PackBuffer buffer(0, true);
    buffer.putMagic(kIndexMagic);
    // Behind the text, which unpackIndex() compares by itself and so is left out of the CRC.
    const int start = buffer.position();
    buffer.putUInt32(uint32_t(_entries.size()));
    for (const CacheFileEntry& entry : _entries) {
        ZRLog::writeTrace("cache item: %s %d", string32ToUtf8(entry.name).data(), int(entry.size));
        buffer.putString32(entry.name).putUInt32(entry.size);
    }
    buffer.putCrc(buffer.position() - start);
    if (buffer.hasError())
        return false;

    const String8 content = bytesOf(buffer);
    // Opening the book that is already on top, with its size unchanged, gives the same bytes and
    // ends here.
    if (content == _storedIndex)
        return true;
    ZRLog::writeTrace("Writing cache index");
    const LVStreamRef file = LVOpenPathStream(_directory + kIndexName, OpenWrite);
    const auto size = uint32_t(content.length());
    const bool isWritten = file && file->WriteFully(content.data(), size) == size;
    // After a failed write the state of the file is unknown. The empty string makes the next call
    // write again, even if the list hasn't changed.
    _storedIndex = isWritten ? content : String8();
    return isWritten;
}

} // namespace

// -- the one of the process -------------------------------------------------------------------------------------------

bool ldomDocCache::openDirectory(const String32& path, uint32_t maxSize)
{
    ZRLog::writeInfo("Initialize document cache at %s (max size = %d)", string32ToUtf8(path).data(), int(maxSize));
    // Replaces a directory that was open before; if init() then fails, none is open.
    openCache = std::make_unique<ldomDocCacheImpl>(path, maxSize);
    if (!openCache->init())
        openCache.reset();
    return isOpen();
}

bool ldomDocCache::isOpen()
{
    return openCache != nullptr;
}

String32 ldomDocCache::directory()
{
    return openCache ? openCache->directory() : String32();
}

bool ldomDocCache::close()
{
    return std::exchange(openCache, nullptr) != nullptr;
}

bool ldomDocCache::clear()
{
    return openCache && openCache->clear();
}

LVStreamRef ldomDocCache::createNew(const String32& bookFileName, uint32_t crc, uint32_t flags, uint32_t bookFileSize,
                                    String32& path)
{
    return openCache ? openCache->createNew(makeFileName(bookFileName, crc, flags), bookFileSize, path) : nullptr;
}

LVStreamRef ldomDocCache::openExisting(const String32& bookFileName, uint32_t crc, uint32_t flags, String32& path)
{
    return openCache ? openCache->openExisting(makeFileName(bookFileName, crc, flags), path) : nullptr;
}

void ldomDocCache::discard(const String32& path)
{
    if (openCache && !path.endsWithChars(kKeepExtension))
        openCache->discard(path);
}

void ldomDocCache::keepWithinSize()
{
    if (openCache)
        openCache->keepWithinSize();
}

String32 ldomDocCache::makeFileName(const String32& bookFileName, uint32_t crc, uint32_t flags)
{
    constexpr int kKeptAtEachEnd = 12;
    String8 name = safeFileName(transliterateToLatin(bookFileName));
    // A name of 26 characters or more is cut to 25. "The_Count_of_Monte_Cristo.fb2" has 29 and
    // becomes "The_Count_of-e_Cristo.fb2"; the end is kept for the extension. Books whose names
    // are cut to the same text still differ by the CRC.
    if (name.length() > 2 * kKeptAtEachEnd + 1)
        name = name.substr(0, kKeptAtEachEnd) + "-" + name.substr(name.length() - kKeptAtEachEnd);

    // The longest text is 21 characters: two dots, 8 hex digits and a signed number of up to 11.
    // Flags above INT32_MAX come out negative. A change to this format makes existing cache files
    // unfindable.
    char numbers[32];
    snprintf(numbers, sizeof numbers, ".%08x.%d", unsigned(crc), int(flags));
    return utf8String8ToString32(name + numbers) + kExtension;
}
