// The cache is a property file:
//
//   schema               version of the format and of FreeType
//   count                of the font files
//   checksum             CRC-32 of the names and values of all other entries, each with a NUL behind it
//   font.N.path          the font file, as it was registered
//   font.N.stamp         fontFileStamp() of then
//   font.N.faces         how many faces follow
//   font.N.face.M.       weight, italic, family, index and name of a face

#include "graphics/fonts/font_metadata_cache.h"

#include <cstdio>

#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/vfs.h>

#include "core/checksum.h"
#include "core/files.h"
#include "core/text/string_convert.h"
#include "stream/open_path.h"
#include "stream/stream_tools.h"

namespace {

// A longer file is not read at all, so the run begins as if there were none.
constexpr uint32_t kMaxFileSize = 2 * 1024 * 1024;
// store() stops at this number and isIntact() refuses a larger one, so what save() writes stays
// within what load() accepts.
constexpr int kMaxEntries = 4096;
constexpr int kMaxFaces = 256; // of one font file

// "font.3.path"
String8 fontMetadataKey(int entry, const Char8* suffix)
{
    String8 key("font.");
    key.appendNumber(entry);
    key.append('.');
    key.appendChars(suffix);
    return key;
}

// A view of the properties of one face.
PropsHandle faceProperties(const PropsHandle& properties, int entry, int face)
{
    // For entry 3 and face 1 the prefix is "font.3.face.1.", so readFace() and writeFace() can use
    // plain names such as "weight". What is put through the view lands in the properties behind
    // it.
    String8 prefix = fontMetadataKey(entry, "face.");
    prefix.appendNumber(face);
    prefix.append('.');
    return properties->subAccessor(prefix.data());
}

// Runs over the entries in their order, so the same entries in another order give another sum. Its
// own entry is left out, so the sum comes out the same before and after it is stored.
uint32_t checksumOf(const ZRPropAccessor& properties)
{
    const std::string_view ownName = "checksum";
    uint32_t crc = 0;
    for (int i = 0; i < properties.entryCount(); ++i) {
        const std::string_view name = properties.nameAt(i);
        if (name == ownName)
            continue;
        const String8 value = string32ToUtf8(properties.valueAt(i));
        // The NUL that is counted in keeps neighbours apart: without it "ab" and "c" would add up
        // to the same as "a" and "bc".
        crc = updateCrc32(crc, name.data(), name.size() + 1);
        crc = updateCrc32(crc, value.data(), size_t(value.length()) + 1);
    }
    return crc;
}

// A missing number reads as -1. That fails the test of the count, and it can't equal a checksum
// either, which is widened from 32 unsigned bits and so is never negative.
bool isIntact(const ZRPropAccessor& properties, const String8& schema)
{
    const int count = properties.intOr("count", -1);
    return string32ToUtf8(properties.textOr("schema", "")) == schema && count >= 0 && count <= kMaxEntries &&
           properties.int64Or("checksum", -1) == int64_t(checksumOf(properties));
}

// Expects properties that passed isIntact(), which bounds the count. Of two entries with one path
// the later wins.
std::map<String8, int> entriesByPath(const ZRPropAccessor& properties)
{
    std::map<String8, int> entries;
    const int count = properties.intOr("count", 0);
    for (int i = 0; i < count; ++i)
        entries[string32ToUtf8(properties.textOr(fontMetadataKey(i, "path").data(), ""))] = i;
    return entries;
}

// Compares entry by entry, so a mere change of order counts as a difference; that costs no more
// than writing the file again.
bool areEqual(const ZRPropAccessor& a, const ZRPropAccessor& b)
{
    if (a.entryCount() != b.entryCount())
        return false;
    for (int i = 0; i < a.entryCount(); ++i) {
        if (std::string_view(a.nameAt(i)) != b.nameAt(i) || !(a.valueAt(i) == b.valueAt(i)))
            return false;
    }
    return true;
}

// Sets value even when it is out of range, so a caller that gets false must not use it.
bool lookupInRange(const ZRPropAccessor& properties, const Char8* name, int min, int max, int& value)
{
    value = properties.intOr(name, -1);
    return value >= min && value <= max;
}

// On false the face may be half filled. The file name is not among the properties; lookup() sets
// it.
bool readFace(const ZRPropAccessor& properties, FontDefinition& face)
{
    int family = 0;
    face.typeface = string32ToUtf8(properties.textOr("name", ""));
    if (face.typeface.isEmpty() || face.typeface.length() > 1024 ||
        !lookupInRange(properties, "weight", 1, 1000, face.weight) ||
        !lookupInRange(properties, "italic", 0, kSlanted, face.italic) ||
        !lookupInRange(properties, "index", 0, 0xFFFF, face.faceIndex) ||
        !lookupInRange(properties, "family", int(GenericFontFamily::Serif), int(GenericFontFamily::Monospace), family))
        return false;
    face.family = GenericFontFamily(family);
    return true;
}

void writeFace(ZRPropAccessor& properties, const FontDefinition& face)
{
    properties.putInt("weight", face.weight);
    properties.putInt("italic", face.italic);
    properties.putInt("family", int(face.family));
    properties.putInt("index", face.faceIndex);
    properties.putUtf8Text("name", face.typeface);
}

} // namespace

void FontMetadataCache::load(const String8& path, const String8& schema)
{
    _path = path;
    _old = createEmptyProps();
    _new = createEmptyProps();
    _oldEntries.clear();
    _storedEntries = 0;
    _hits = 0;
    _new->putUtf8Text("schema", schema);
    if (!isEnabled())
        return;

    const LVStreamRef file = LVOpenPathStreamUtf8(path.data(), OpenRead);
    if (file && file->GetLength() <= kMaxFileSize)
        _old->readFromStream(file.get());
    // One fault voids the whole file: nothing is salvaged entry by entry. With _old emptied,
    // save() finds a difference and writes the file anew.
    if (isIntact(*_old, schema))
        _oldEntries = entriesByPath(*_old);
    else
        _old->removeAll();
}

bool FontMetadataCache::lookup(const String8& fileName, const String8& stamp, std::vector<FontDefinition>& faces)
{
    const auto found = _oldEntries.find(fileName);
    // An empty stamp stands for a file that could not be examined, and must not match anything.
    if (stamp.isEmpty() || found == _oldEntries.end())
        return false;
    const int entry = found->second;
    const int count = _old->intOr(fontMetadataKey(entry, "faces").data(), 0);
    if (!(string32ToUtf8(_old->textOr(fontMetadataKey(entry, "stamp").data(), "")) == stamp) || count < 1 ||
        count > kMaxFaces)
        return false;

    // Read aside first, so that one bad face leaves the caller's list as it was.
    std::vector<FontDefinition> read;
    read.resize(size_t(count));
    for (int i = 0; i < count; ++i) {
        FontDefinition& face = read[size_t(i)];
        face.fileName = fileName;
        if (!readFace(*faceProperties(_old, entry, i), face))
            return false;
    }
    faces.swap(read);
    ++_hits;
    return true;
}

void FontMetadataCache::store(const String8& fileName, const String8& stamp, const std::vector<FontDefinition>& faces)
{
    // Slanted twins count as faces here: 129 upright scalable faces make 258, which is over the
    // limit, and such a file is opened at every start.
    if (!isEnabled() || stamp.isEmpty() || faces.empty() || faces.size() > kMaxFaces || _storedEntries >= kMaxEntries)
        return;
    const int entry = _storedEntries++;
    _new->putUtf8Text(fontMetadataKey(entry, "path").data(), fileName);
    _new->putUtf8Text(fontMetadataKey(entry, "stamp").data(), stamp);
    _new->putInt(fontMetadataKey(entry, "faces").data(), int(faces.size()));
    for (int i = 0; i < int(faces.size()); ++i)
        writeFace(*faceProperties(_new, entry, i), faces[size_t(i)]);
}

bool FontMetadataCache::save()
{
    // A run that stored nothing leaves the file on disk as it is, and that counts as success.
    if (!isEnabled() || _storedEntries == 0)
        return true;
    _new->putInt("count", _storedEntries);
    // Has to follow the count, which is part of the sum.
    _new->putInt64("checksum", checksumOf(*_new));
    if (!areEqual(*_old, *_new)) {
        const LVStreamRef text = LVMemoryStreamFor(nullptr, 0, false, OpenReadWrite);
        if (!text || !_new->writeToStream(text.get()) ||
            !LVSaveFileAtomically(utf8String8ToString32(_path), text, false))
            return false;
    }
    // From here on lookup() sees the entries of this run only; files that were not stored again
    // are forgotten. It takes a copy because later calls of store() go on adding to _new.
    _old = _new->cloneAll(); // the two now share their texts
    _oldEntries = entriesByPath(*_old);
    return true;
}

String8 fontFileStamp(const String8& path)
{
    struct stat file;
    if (stat(path.data(), &file) != 0 || !S_ISREG(file.st_mode))
        return {};
    // A FAT file system numbers its files anew whenever it looks them up.
    struct statfs system;
    const bool hasLastingNumbers = statfs(path.data(), &system) != 0 || system.f_type != MSDOS_SUPER_MAGIC;

    // Seven numbers of at most 20 characters and six colons make 146, so the text is never cut.
    // The inode and the time of the last status change tell a replaced file even if its size and
    // modification time are the same.
    char stamp[256];
    snprintf(stamp, sizeof stamp, "%llu:%llu:%lld:%lld:%ld:%lld:%ld", static_cast<unsigned long long>(file.st_dev),
             hasLastingNumbers ? static_cast<unsigned long long>(file.st_ino) : 0ull,
             static_cast<long long>(file.st_size), static_cast<long long>(file.st_mtim.tv_sec),
             static_cast<long>(file.st_mtim.tv_nsec), static_cast<long long>(file.st_ctim.tv_sec),
             static_cast<long>(file.st_ctim.tv_nsec));
    return String8(stamp);
}
