/*
 * Checks a downloaded package against its release, unpacks it into the staging directory, and
 * later marks, inspects or removes that copy. OTA_verifyAndStage() takes one Staging object
 * through fixed steps: checksum, new directory, unpacking, then completeness and compatibility
 * judged from the unpacked files. The first failure ends the run, and its text goes to the caller.
 * The marker is not written there: the caller goes on to writeReadyMarker() after a success, or to
 * removeStagedUpdate() to clear what a failure left.
 */
#include "net/update_staging.h"

#include <dirent.h>
#include <fcntl.h>
#include <openssl/evp.h>
#include <strings.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <fstream>
#include <memory>
#include <set>
#include <vector>

#include "app/device_model.h"
#include "core/device_path.h"
#include "core/files.h"
#include "core/text/string_convert.h"
#include "net/addresses.h"
#include "net/update_manifest.h"
#include "stream/open_path.h"
#include "stream/stream_tools.h"
#include "stream/zip/zip_archive.h"

namespace {

// Cut off from the path of each entry, so the names below are relative to the staging directory.
// Entries elsewhere in the archive are passed over, not refused.
constexpr std::string_view kApplicationDirectory = "system/share/zrq/";
constexpr char kReadyMarker[] = ".ready";
constexpr char kProgram[] = "bin/zrq-qv.app";
constexpr char kSecondProgram[] = "bin/zrq-qv-executable.app";
constexpr char kFirmwareApisFile[] = "firmware-api-compatibility.txt";
constexpr char kFirmwarePairsFile[] = "firmware-compatibility.txt";

constexpr uint32_t kBufferSize = 32768;
constexpr uint64_t kMaxFileSize = 64 * 1024 * 1024;
constexpr uint64_t kMaxTotalSize = 128 * 1024 * 1024;
constexpr mode_t kExecutableMode = 0755;

// Null when all went well.
using Failure = const char*;
constexpr Failure kUnreadable = "Could not read the downloaded package.";
constexpr Failure kWrongChecksum = "Checksum mismatch. The download may be damaged. Please try again.";
constexpr Failure kNoStagingDirectory = "Could not create staging files. Check free storage and USB storage access.";
constexpr Failure kInvalidArchive = "The update archive is invalid or contains unsafe paths.";
constexpr Failure kNoFolder = "Could not create staging folders. Check free storage.";
constexpr Failure kNoFile = "Could not write staging files. Check free storage.";
constexpr Failure kNotUnpacked = "Could not unpack or save the update. Check free storage and try downloading again.";
constexpr Failure kNotSaved = "Could not save staging files. Check free storage.";
constexpr Failure kIncomplete = "The downloaded package is for a different version or is incomplete.";
constexpr Failure kIncompatible = "The downloaded package is not compatible with this reader and firmware.";

using File = std::unique_ptr<FILE, int (*)(FILE*)>;

std::string stagedPath(const std::string& name)
{
    return stagingDirectory() + "/" + name;
}

// Of a longer file one byte more than a manifest may have.
std::string readStagedText(const std::string& name)
{
    std::string text(kMaxManifestSize + 1, '\0');
    std::ifstream file(stagedPath(name), std::ios::binary);
    // A file shorter than the buffer makes read() fail, but gcount() still tells how much arrived.
    // For a missing file that is 0, and the text is empty. The one byte too many lets
    // UpdateManifest::parse() refuse a long file instead of taking its beginning for the whole.
    text.resize(size_t(file.read(text.data(), std::streamsize(text.size())).gcount()));
    return text;
}

std::string readStagedLine(const std::string& name)
{
    const std::string text = readStagedText(name);
    // Without a line break find() gives npos, and the whole text is the line.
    return text.substr(0, text.find('\n'));
}

// Empty when the file cannot be read.
std::string sha256OfFile(const std::string& path)
{
    const File file(fopen(path.c_str(), "rb"), fclose);
    const std::unique_ptr<EVP_MD_CTX, void (*)(EVP_MD_CTX*)> hash(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    if (!file || !hash || !EVP_DigestInit_ex(hash.get(), EVP_sha256(), nullptr))
        return {};
    std::vector<char> buffer(kBufferSize);
    // fread() returns 0 at the end of the file and after an error alike. ferror() below tells them
    // apart, so that the hash of half a file is never returned.
    while (const size_t count = fread(buffer.data(), 1, buffer.size(), file.get()))
        if (!EVP_DigestUpdate(hash.get(), buffer.data(), count))
            return {};

    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned length;
    if (ferror(file.get()) || !EVP_DigestFinal_ex(hash.get(), digest, &length))
        return {};
    std::string digits;
    for (unsigned i = 0; i < length; ++i)
        digits += {hexDigitChar(digest[i] >> 4), hexDigitChar(digest[i])};
    return digits;
}

// Stays inside the directory, and is not the ready marker under any of the names that FAT takes for it.
bool isSafeName(const std::string& name)
{
    // The added slashes let one search cover the ends of the name as well: "../a" becomes
    // "/../a/", an absolute "/a" becomes "//a/", and an empty name becomes "//". A name that ends
    // in a slash is refused for the same reason.
    const std::string enclosed = "/" + name + "/";
    for (const char* unsafe : {"//", "/./", "/../", "\\"})
        if (enclosed.find(unsafe) != std::string::npos)
            return false;
    // Compares the first six characters without regard to case, so ".READY" and ".ready.txt" are
    // both refused. A package that brought its own marker would make an unfinished copy look
    // whole.
    return strncasecmp(name.c_str(), kReadyMarker, strlen(kReadyMarker)) != 0;
}

bool makeFoldersFor(const std::string& name)
{
    // For "skins/a/b.png" this makes "skins" and then "skins/a"; the last part is the file itself.
    // A folder left by an earlier entry gives EEXIST, which is no failure.
    for (size_t slash = name.find('/'); slash != std::string::npos; slash = name.find('/', slash + 1))
        if (mkdir(stagedPath(name.substr(0, slash)).c_str(), kExecutableMode) != 0 && errno != EEXIST)
            return false;
    return true;
}

Failure copyToFile(LVStream& source, uint32_t size, const std::string& path)
{
    File file(fopen(path.c_str(), "wb"), fclose);
    if (!file)
        return kNoFile;
    std::vector<char> buffer(kBufferSize);
    // The source has to deliver exactly `size` bytes. A read that succeeds with 0 bytes counts as
    // a failure, or the loop would never end. With a size of 0 the loop is skipped and an empty
    // file remains.
    for (uint32_t count = 0; size > 0; size -= count)
        if (source.ReadData(buffer.data(), std::min(size, kBufferSize), &count) != StreamOk || count == 0 ||
            fwrite(buffer.data(), 1, count, file.get()) != count)
            return kNotUnpacked;
    // Buffered data may be written as late as fclose(), so a full disk can show itself here first.
    // release() keeps the pointer's destructor from closing the file again.
    return fclose(file.release()) == 0 ? nullptr : kNotSaved;
}

// One run over one package. It keeps references to the release, model and firmware, so these must
// outlive it, and run() is meant for a new object, because the names and the total size add up
// from entry to entry.
class Staging {
public:
    Staging(const Release& release, const std::string& model, const std::string& firmware)
        : _release(release), _model(model), _firmware(firmware)
    {
    }

    Failure run();

private:
    Failure unpackAll();
    Failure unpack(LVContainer& archive, const Char32* item, const std::string& name);
    bool isComplete() const;
    bool isCompatible() const;

    const Release& _release;
    const std::string& _model;
    const std::string& _firmware;
    // Relative names of the entries so far. It refuses a name that comes twice during unpacking
    // and afterwards answers which files the package has.
    std::set<std::string> _names;
    uint64_t _totalSize = 0;
};

Failure Staging::run()
{
    const std::string checksum = sha256OfFile(downloadedPackagePath());
    if (checksum.empty())
        return kUnreadable;
    // Compared before the archive is opened, so nothing is unpacked from a package that differs
    // from the one in the manifest.
    if (checksum != _release.sha256)
        return kWrongChecksum;
    // mkdir() also fails when the directory exists. Success therefore means an empty directory,
    // without files of an earlier copy that could be mistaken for this one's.
    if (!removeStagedUpdate() || mkdir(stagingDirectory().c_str(), kExecutableMode) != 0)
        return kNoStagingDirectory;
    if (const Failure failure = unpackAll())
        return failure;
    if (!isComplete())
        return kIncomplete;
    return isCompatible() ? nullptr : kIncompatible;
}

Failure Staging::unpackAll()
{
    const LVStreamRef package = LVOpenPathStreamUtf8(downloadedPackagePath().c_str(), OpenRead);
    const LVContainerRef archive = package ? LVOpenArchiveFromStream(package) : LVContainerRef();
    if (!archive)
        return kInvalidArchive;
    for (int i = 0; i < archive->GetItemCount(); ++i) {
        const Char32* item = archive->GetItemInfo(i)->GetItemName();
        const std::string path = string32ToUtf8(item).data();
        if (!path.starts_with(kApplicationDirectory))
            continue;
        // The archive is asked for the entry by its full name, while the file is written under the
        // shortened one.
        if (const Failure failure = unpack(*archive, item, path.substr(kApplicationDirectory.size())))
            return failure;
    }
    return nullptr;
}

Failure Staging::unpack(LVContainer& archive, const Char32* item, const std::string& name)
{
    if (!isSafeName(name) || !_names.insert(name).second)
        return kInvalidArchive;
    if (!makeFoldersFor(name))
        return kNoFolder;
    const LVStreamRef source = archive.OpenItemStream(item, OpenRead);
    if (!source)
        return kInvalidArchive;
    const uint32_t size = source->GetLength();
    _totalSize += size;
    // Tested before the entry is written. Three files of 50 MB each pass the limit for one file,
    // but the third brings the total to 150 MB and ends the run. The total has 64 bits, so adding
    // 32-bit sizes does not wrap it.
    if (size > kMaxFileSize || _totalSize > kMaxTotalSize)
        return kInvalidArchive;

    if (const Failure failure = copyToFile(*source, size, stagedPath(name)))
        return failure;
    const bool isProgram = name == kProgram || name == kSecondProgram;
    return isProgram && chmod(stagedPath(name).c_str(), kExecutableMode) != 0 ? kInvalidArchive : nullptr;
}

bool Staging::isComplete() const
{
    const SupportedModel* model = findSupportedModel(_model.c_str());
    // The default skin is demanded for a model found in the table; for an unknown model there is
    // no name to ask for.
    const bool hasSkin = !model || _names.contains(std::string("skins/") + model->defaultSkinFile + ".zrqskin");
    return readStagedLine("release-version.txt") == _release.version && _names.contains(kProgram) &&
           _names.contains("zrq-defaults.ini") && hasSkin;
}

// The package's own list of devices is written like the entries of a manifest.
bool Staging::isCompatible() const
{
    if (readStagedLine("package-family.txt") != kPackageFamily)
        return false;
    const bool listsApis = _names.contains(kFirmwareApisFile);
    const std::string head = std::string(listsApis ? kFirmwareApisMarker : kFirmwarePairsMarker) + "\n" +
                             kPackageFamily + "\n" + _release.version + "\n" + _release.sha256 + "\n";
    UpdateManifest manifest;
    // A head made of the release's own values turns the bare list into a full manifest, so the
    // same parser and limits apply to both. Head and list together must stay within
    // kMaxManifestSize. If the package has neither list, the text ends after the head, and parse()
    // fails for want of entries.
    return manifest.parse(head + readStagedText(listsApis ? kFirmwareApisFile : kFirmwarePairsFile)) &&
           manifest.isCompatible(kPackageFamily, _model, _firmware);
}

bool syncStagedFiles()
{
    const int directory = open(stagingDirectory().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (directory < 0)
        return false;
    // The descriptor merely names the file system: syncfs() writes out everything pending on it,
    // so the staged files need not be synced one by one.
    const bool isSynced = syncfs(directory) == 0;
    close(directory);
    return isSynced;
}

bool removeEntriesOf(const std::string& path)
{
    const std::unique_ptr<DIR, int (*)(DIR*)> directory(opendir(path.c_str()), closedir);
    if (!directory)
        return false;
    bool areAllGone = true;
    while (const dirent* entry = readdir(directory.get())) {
        const std::string name = entry->d_name;
        // Goes on after a failure, to remove as much as possible. "." and ".." must be skipped, or
        // the recursion through OTA_removeTree() would leave the directory.
        if (name != "." && name != "..")
            areAllGone &= OTA_removeTree(path + "/" + name);
    }
    return areAllGone;
}

} // namespace

std::string downloadedPackagePath()
{
    return devicePath("/mnt/ext1/.zrq-ota.zip").data();
}

std::string stagingDirectory()
{
    return devicePath("/mnt/ext1/system/share/zrq-ota-shared-new").data();
}

bool OTA_verifyAndStage(const Release& release, const std::string& model, const std::string& firmware,
                        std::string& error)
{
    const Failure failure = Staging(release, model, firmware).run();
    error = failure ? failure : "";
    return !failure;
}

bool writeReadyMarker(const std::string& version)
{
    // The order carries the promise of the marker: if the staged files cannot be synced, it is not
    // written. The version ends in a line break, which readStagedLine() cuts off again.
    return syncStagedFiles() && LVSaveFileAtomically(utf8ToString32(stagedPath(kReadyMarker).c_str()),
                                                     LVMemoryStreamFromArray((version + "\n").c_str()), false);
}

std::string readReadyMarker()
{
    return readStagedLine(kReadyMarker);
}

bool isStagedProgramExecutable()
{
    return access(stagedPath(kProgram).c_str(), X_OK) == 0;
}

bool removeStagedUpdate()
{
    // The marker goes first, and its removal is synced before the tree is touched. Otherwise a
    // loss of power halfway could leave a marker beside a copy with files missing.
    if (unlink(stagedPath(kReadyMarker).c_str()) == 0)
        syncStagedFiles();
    return OTA_removeTree(stagingDirectory());
}

void removeAbandonedUpdate()
{
    constexpr time_t kAbandonedAfter = 3600; // another reader may be at it just now
    const auto isAbandoned = [](const std::string& path) {
        struct stat status;
        // The distance counts in both directions, because the clock may have been set back: a file
        // dated a day ahead differs by 86400 seconds and is abandoned too.
        return stat(path.c_str(), &status) == 0 && std::abs(time(nullptr) - status.st_mtime) > kAbandonedAfter;
    };
    if (isAbandoned(downloadedPackagePath()))
        unlink(downloadedPackagePath().c_str());
    // A copy with its marker is kept at any age, as it still waits to be installed.
    if (readReadyMarker().empty() && isAbandoned(stagingDirectory()))
        removeStagedUpdate();
}

bool OTA_removeTree(const std::string& path)
{
    struct stat status;
    // lstat() looks at a link itself, so a link to a directory is unlinked below and its target
    // stays. A path that does not exist counts as removed, which lets Staging::run() start when
    // there is no earlier copy.
    if (lstat(path.c_str(), &status) != 0) {
        if (errno == ENOENT)
            return true;
        fprintf(stderr, "OTA: cannot stat %s: %s\n", path.c_str(), strerror(errno));
        return false;
    }
    if (!S_ISDIR(status.st_mode))
        return unlink(path.c_str()) == 0;
    if (removeEntriesOf(path) && rmdir(path.c_str()) == 0)
        return true;
    fprintf(stderr, "OTA: cannot remove %s: %s\n", path.c_str(), strerror(errno));
    return false;
}
