// Manifests, and the staging of packages.
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>

#include "net/packages.h"
#include "net/update_manifest.h"
#include "net/update_staging.h"
#include "support/scoped_variable.h"
#include "support/temporary_directory.h"
#include "support/texts.h"

namespace fs = std::filesystem;

namespace {

// As long as a SHA-256 in hex digits. The letters have to be lower case: 64 times 'A' is among the
// invalid manifests below.
const std::string kChecksum(64, 'a');
const std::string kApis = "ZRQ-OTA-SHARED-2 family 1.0.7 " + kChecksum + "\n";
// The older form lists a model with an exact firmware, where the newer one gives a lowest firmware
// number. Tab, line break and space are mixed here because each may separate the fields.
const std::string kPairs = "ZRQ-OTA-SHARED-1\tfamily\r\n1.0.7 " + kChecksum + " ";

// The models are numbered M0, M1 and so on, since a repeated model would be refused for that and
// not for the count.
std::string manyEntries(int count)
{
    std::string entries;
    for (int i = 0; i < count; ++i)
        entries += "M" + std::to_string(i) + " 610\n";
    return entries;
}

TEST(ReleaseVersions, AreThreePlainNumbersInOrder)
{
    ReleaseVersion version;
    for (const char* text : {"1.0.6", "0.0.0", "999999.10.0"})
        EXPECT_TRUE(OTA_parseVersion(text, version)) << text;
    // Among these are a leading zero and a part of seven digits; six digits, as in 999999, are
    // still accepted.
    for (const char* text : {"", "1", "1.0", "1..6", "1.0.6.1", "1.0.6.", "01.0.6", "1.0.1234567", "1.0.6x", "../1.0"})
        EXPECT_FALSE(OTA_parseVersion(text, version)) << text;

    // The two lists place the installed version at 1.0.6. "1.0.10" tells numbers from text, as a
    // comparison by characters would put it before "1.0.6". Malformed versions are not newer.
    for (const char* text : {"1.0.7", "1.0.10", "1.1.0", "2.0.0"})
        EXPECT_TRUE(isNewerThanInstalled(text)) << text;
    for (const char* text : {"1.0.6", "1.0.5", "0.99.99", "9.9", ""})
        EXPECT_FALSE(isNewerThanInstalled(text)) << text;
}

TEST(Manifest, IsTakenWholeOrNotAtAll)
{
    UpdateManifest manifest;
    // The 5 is the length of "A 610", so the spaces fill the text to exactly kMaxManifestSize. One
    // more space makes it invalid below.
    const std::string longest = (kApis + "A 610").append(kMaxManifestSize - kApis.size() - 5, ' ');
    // These lie on the edge of what is allowed: firmware 9999, 128 entries, and one model with two
    // different firmwares in the older form.
    for (const std::string& text : {kApis + "100A 9999", kApis + manyEntries(128), kPairs + "A U1 A U_2.b", longest})
        EXPECT_TRUE(manifest.parse(text)) << text;
    EXPECT_EQ(manifest.version, "1.0.7");
    EXPECT_EQ(manifest.sha256, kChecksum);

    // Most of these differ from a valid manifest in a single point. 609 and 10000 lie just outside
    // the range from 610 to 9999, 129 entries are one too many, and a repeated model or pair is
    // refused.
    const std::string invalid[] = {
        "",
        kApis,
        kApis + "100A",
        kApis + "100A 610 200A",
        kApis + "100A 609",
        kApis + "100A 10000",
        kApis + "100A 4294967906", // 610 in 32 bits
        kApis + "100a 610",
        kApis + std::string(17, 'A') + " 610",
        kApis + "100A 610 100A 611",
        kApis + manyEntries(129),
        kPairs + "100A 610",
        kPairs + "100A U1/2",
        kPairs + "100A U1 100A U1",
        longest + " ",
        "ZRQ-OTA-SHARED-3 family 1.0.7 " + kChecksum + " 100A 610",
        "ZRQ-OTA-SHARED-2 family 1.0 " + kChecksum + " 100A 610",
        "ZRQ-OTA-SHARED-2 family 1.0.7 " + kChecksum.substr(1) + " 100A 610",
        "ZRQ-OTA-SHARED-2 family 1.0.7 " + std::string(64, 'A') + " 100A 610",
        "ZRQ-OTA-SHARED-2 " + std::string(65, 'f') + " 1.0.7 " + kChecksum + " 100A 610",
    };
    for (const std::string& text : invalid)
        EXPECT_FALSE(manifest.parse(text)) << text.substr(0, 200);
}

TEST(Manifest, ServesTheDevicesItLists)
{
    UpdateManifest manifest;
    // Firmware 6.10 counts as 610, which is enough for 100A but not for the 611 that 200A needs;
    // 7.0 is above both.
    ASSERT_TRUE(manifest.parse(kApis + "100A 610 200A 611"));
    EXPECT_TRUE(manifest.isCompatible("family", "100A", "U.6.10.1"));
    EXPECT_TRUE(manifest.isCompatible("family", "200A", "U.7.0.1"));
    EXPECT_FALSE(manifest.isCompatible("family", "200A", "U.6.10.1"));
    EXPECT_FALSE(manifest.isCompatible("family", "100A", ""));
    EXPECT_FALSE(manifest.isCompatible("family", "300A", "U.7.0.1"));
    EXPECT_FALSE(manifest.isCompatible("other", "100A", "U.7.0.1"));

    // In the older form the firmware has to match exactly, so even the later U.6.11.2 is refused.
    ASSERT_TRUE(manifest.parse(kPairs + "100A U.6.11.1"));
    EXPECT_TRUE(manifest.isCompatible("family", "100A", "U.6.11.1"));
    EXPECT_FALSE(manifest.isCompatible("family", "100A", "U.6.11.2"));
}

class PackageStaging : public testing::Test {
protected:
    // The members are set up before this body runs, so the root exists and DRAVIK_ROOT already
    // points to it.
    PackageStaging() { fs::create_directories(_root.file("mnt/ext1/system/share")); }

    // Gives the error.
    static std::string stage(const std::string& package, const std::string& sha256 = "")
    {
        // OTA_verifyAndStage is given no path, so the package has to lie where downloads are kept.
        // An empty checksum stands for the right one, and the release is 1.0.7 throughout.
        writeFile(downloadedPackagePath(), package);
        std::string error;
        const Release release{"1.0.7", sha256.empty() ? sha256Of(package) : sha256};
        const bool isStaged = OTA_verifyAndStage(release, "100A", "U100A.6.10.1", error);
        EXPECT_EQ(isStaged, error.empty());
        return error;
    }

    static std::string packageWith(const std::vector<ZipMember>& more, const std::string& without = "")
    {
        std::vector<ZipMember> files = soundPackageFiles();
        // Removal comes before the additions, so naming a file in both arguments replaces it. A
        // file that is only added under an existing name ends up in the package twice.
        std::erase_if(files, [&](const ZipMember& file) { return file.name == without; });
        files.insert(files.end(), more.begin(), more.end());
        return zipPackage(files);
    }

    std::vector<std::string> filesOutsideStaging() const
    {
        std::vector<std::string> files;
        // The slash behind the staging path matters: without it, a neighbour whose name merely
        // begins the same would pass as staged.
        for (const auto& entry : fs::recursive_directory_iterator(_root.path()))
            if (!entry.is_directory() && !entry.path().string().starts_with(stagingDirectory() + "/"))
                files.push_back(entry.path());
        return files;
    }

    // The folder has to be declared before the variable that takes its path.
    TemporaryDirectory _root;
    ScopedVariable _rootVariable{"DRAVIK_ROOT", _root.path()};
    const std::string kUnsafe = "The update archive is invalid or contains unsafe paths.";
};

TEST_F(PackageStaging, ClearsAwayWhatAKilledReaderHasLeft)
{
    using namespace std::chrono_literals;
    const std::string paths[] = {downloadedPackagePath(), stagingDirectory()};
    // In the first pass both leftovers are fresh and must stay, as a download may still be
    // running. In the second they are two hours old and must go.
    for (const bool isOld : {false, true}) {
        writeFile(paths[0], "half a package");
        fs::create_directories(paths[1] + "/half");
        // The times are set last, because creating "half" inside the staging folder renews that
        // folder's own time.
        for (const std::string& path : paths)
            fs::last_write_time(path, fs::file_time_type::clock::now() - (isOld ? 2h : 0h));
        removeAbandonedUpdate();
        for (const std::string& path : paths)
            EXPECT_EQ(fs::exists(path), !isOld) << path;
    }
}

TEST_F(PackageStaging, ReplacesAnOlderCopyAndIsReadyOnlyWithTheMarker)
{
    ASSERT_EQ(stage(packageWith({{"old.txt", "old"}})), "");
    ASSERT_TRUE(writeReadyMarker("1.0.7"));
    EXPECT_EQ(readFile(stagingDirectory() + "/.ready"), "1.0.7\n");
    EXPECT_EQ(readReadyMarker(), "1.0.7");

    // Two dots within a name are harmless; only a whole part ".." is refused.
    const std::string large = std::string(100'000, 'x') + "end";
    ASSERT_EQ(stage(packageWith({{"a/b/large..bin", large}, {"bin/zrq-qv-executable.app", "x"}})), "");
    // Staging again has removed the marker of the first copy together with its files. A new copy
    // counts as ready only after writeReadyMarker.
    EXPECT_EQ(readReadyMarker(), "");
    EXPECT_FALSE(fs::exists(stagingDirectory() + "/old.txt"));
    EXPECT_EQ(readFile(stagingDirectory() + "/a/b/large..bin"), large);
    EXPECT_TRUE(isStagedProgramExecutable());
    EXPECT_EQ(access((stagingDirectory() + "/bin/zrq-qv-executable.app").c_str(), X_OK), 0);
    // The member system/outside.txt, which zipPackage adds, has left no file.
    EXPECT_EQ(filesOutsideStaging(), std::vector{downloadedPackagePath()});
}

TEST_F(PackageStaging, RefusesUnsafeNames)
{
    // The spellings of ".ready" would all reach the marker on a file system that ignores case or
    // trailing dots. The last name is sound in itself but already in the package, so it tests
    // duplicates.
    for (const char* name : {"", "../evil", "a/../../evil", "..", "./a", "a//b", "/evil", "..\\evil", "folder/",
                             ".ready", ".READY", ".ready.", "zrq-defaults.ini"}) {
        // The content is that of a valid marker, so if one of the names got through to it,
        // readReadyMarker would return 1.0.7.
        EXPECT_EQ(stage(packageWith({{name, "1.0.7\n"}})), kUnsafe) << name;
        EXPECT_EQ(filesOutsideStaging(), std::vector{downloadedPackagePath()}) << name;
        EXPECT_EQ(readReadyMarker(), "") << name;
    }
}

TEST_F(PackageStaging, RefusesWhatUnpacksTooLarge)
{
    // 64 MiB is the most that one file may unpack to. The first package exceeds it by a byte; in
    // the second each file is allowed but their sum is not. That "a" lies there in full shows that
    // it passed on its own.
    const std::string largest(64 * 1024 * 1024, '\0');
    EXPECT_EQ(stage(packageWith({{"a", largest + "x"}})), kUnsafe);
    EXPECT_EQ(stage(packageWith({{"a", largest}, {"b", largest}})), kUnsafe);
    EXPECT_EQ(fs::file_size(stagingDirectory() + "/a"), largest.size());
}

TEST_F(PackageStaging, TellsWhatIsWrongWithAPackage)
{
    const std::string incomplete = "The downloaded package is for a different version or is incomplete.";
    const std::string incompatible = "The downloaded package is not compatible with this reader and firmware.";
    const std::string apis = "firmware-api-compatibility.txt";
    const ZipMember pairs{"firmware-compatibility.txt", "100A U100A.6.10.1"};

    // This case has to come first: the staging folder must not exist yet, to show that a wrong
    // checksum stops everything before unpacking.
    EXPECT_EQ(stage(packageWith({}), kChecksum), "Checksum mismatch. The download may be damaged. Please try again.");
    EXPECT_FALSE(fs::exists(stagingDirectory()));
    EXPECT_EQ(stage("no archive"), kUnsafe);
    for (const char* name : {"release-version.txt", "bin/zrq-qv.app", "zrq-defaults.ini", "skins/touch.zrqskin"})
        EXPECT_EQ(stage(packageWith({}, name)), incomplete) << name;
    EXPECT_EQ(stage(packageWith({{"release-version.txt", "1.0.8\n"}}, "release-version.txt")), incomplete);
    EXPECT_EQ(stage(packageWith({{"package-family.txt", "other\n"}}, "package-family.txt")), incompatible);
    EXPECT_EQ(stage(packageWith({}, apis)), incompatible);
    // When both lists are present, the one with the lowest firmware number decides: it asks for
    // 611, so the exact match in the other does not help. Alone, that other list is enough.
    EXPECT_EQ(stage(packageWith({{apis, "100A 611"}, pairs}, apis)), incompatible);
    EXPECT_EQ(stage(packageWith({pairs}, apis)), "");
    // The name is allowed, but a folder "bin" is already there for the program, so writing fails
    // and the error speaks of storage.
    EXPECT_EQ(stage(packageWith({{"bin", "is a folder already"}})),
              "Could not write staging files. Check free storage.");
}

TEST_F(PackageStaging, RemovesLinksButNotWhatTheyLeadTo)
{
    fs::create_directories(_root.file("books"));
    writeFile(_root.file("books/a.txt"), "book");
    fs::create_directories(stagingDirectory() + "/deep");
    // The link lies inside the staging folder and leads out of it, so a removal that followed it
    // would delete the book.
    fs::create_directory_symlink(_root.file("books"), stagingDirectory() + "/deep/link");

    EXPECT_TRUE(removeStagedUpdate());
    EXPECT_FALSE(fs::exists(stagingDirectory()));
    EXPECT_EQ(readFile(_root.file("books/a.txt")), "book");
    // With nothing left to remove, the call still reports success.
    EXPECT_TRUE(removeStagedUpdate());
}

} // namespace
