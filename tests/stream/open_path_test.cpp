/*
 * Opens streams and folders by path in a temporary directory and compares what comes back with
 * what was put there. Paths that begin with '@' go to a factory for assets, paths with an '@'
 * before a slash are split into an archive and its item, and the rest name files or folders on
 * disk. The asset factory and the working directory belong to the whole process, so a test that
 * changes one has to put it back before it ends.
 */
#include "stream/open_path.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <string>

#include <sys/stat.h>

#include "core/text/string_convert.h"
#include "stream/stream_tools.h"
#include "support/temporary_directory.h"
#include "support/texts.h"

namespace {

// Enters a directory for as long as the object lives. _before is initialised ahead of the
// constructor's body and so holds the old directory. Declared after a TemporaryDirectory, it is
// destroyed first, and the process has left the folder by the time that object goes.
class WorkingDirectory {
public:
    explicit WorkingDirectory(const std::string& path) { std::filesystem::current_path(path); }
    ~WorkingDirectory() { std::filesystem::current_path(_before); }

private:
    const std::filesystem::path _before = std::filesystem::current_path();
};

// What it is asked for is what it gives, as the content or the name.
class EchoFactory : public LVAssetContainerFactory {
public:
    LVContainerRef openAssetContainer(const String32& path) override
    {
        askedContainer = utf8(path);
        // The null makes the caller's result null as well; only the path is kept, for the test to
        // look at.
        return nullptr;
    }
    LVStreamRef openAssetStream(const String32& path) override { return LVMemoryStreamFromText(path); }

    std::string askedContainer;
};

std::map<std::string, std::string> listing(const LVContainerRef& folder)
{
    // The map sorts by name, so the order in which the folder gives its items doesn't matter. Two
    // items of one name would become one entry here.
    std::map<std::string, std::string> items;
    for (int i = 0; i < folder->GetItemCount(); ++i) {
        const LVContainerItemInfo* item = folder->GetItemInfo(i);
        items[utf8(String32(item->GetItemName()))] =
            item->IsItemContainer() ? "folder" : std::to_string(item->GetItemSize());
    }
    return items;
}

using Listing = std::map<std::string, std::string>;

TEST(OpenPath, AssetPathsNeverReachTheFileSystem)
{
    const TemporaryDirectory folder;
    const WorkingDirectory inside(folder.path());
    std::ofstream("@x") << "file";
    std::ofstream("@") << "file";
    // A file of this very name lies in the working directory, but no factory is set yet, so the
    // result is null. A lone "@" names no asset and opens the file.
    EXPECT_TRUE(LVOpenPathStream(U"@x", OpenRead).isNull());
    EXPECT_FALSE(LVOpenPathStream(U"@", OpenRead).isNull());

    EchoFactory factory;
    // The factory is a local object reached through a plain pointer, so it has to be taken out
    // again before the test returns. That happens ahead of the ASSERT, which would leave the test
    // at once.
    LVSetAssetContainerFactory(&factory);
    const LVStreamRef asset = LVOpenPathStreamUtf8("@/skins/x", OpenRead);
    // Assets can't be opened for writing, even with a factory in place.
    EXPECT_TRUE(LVOpenPathStream(U"@x", OpenWrite).isNull());
    EXPECT_TRUE(LVOpenDirectoryAt(U"@skins").isNull());
    LVSetAssetContainerFactory(nullptr);

    ASSERT_FALSE(asset.isNull());
    EXPECT_EQ(asset->GetLength(), 7u); // "skins/x"
    EXPECT_EQ(factory.askedContainer, "skins");
}

TEST(OpenPath, SplitsArchiveItemPaths)
{
    // The first "@/" divides a path, even if an "@\" stands before it: "a@\b@/c@/d" gives "a@\b"
    // and "c@/d". Without any "@/" the "@\" does the same. An '@' with no slash behind it divides
    // nothing, and neither side may be empty.
    const struct {
        const Char8* path;
        const char* container; // null: refused
        const char* item;
    } cases[] = {
        {"/b/a.zip@/text/x.fb2", "/b/a.zip", "text/x.fb2"},
        {"a.zip@\\x.fb2", "a.zip", "x.fb2"},
        {"a@\\b@/c@/d", "a@\\b", "c@/d"},
        {"me@home.fb2", nullptr, nullptr},
        {"a.zip@/", nullptr, nullptr},
        {"@/x", nullptr, nullptr},
    };
    for (const auto& c : cases) {
        String8 container, item;
        EXPECT_EQ(LVSplitArchiveItemPathUtf8(c.path, container, item), c.container != nullptr) << c.path;
        String32 path = utf8ToString32(c.path);
        String32 item32;
        // The same string is input and output here, so the function must have finished with the
        // path before it stores the container.
        EXPECT_EQ(LVSplitArchiveItemPath(path, path, item32), c.container != nullptr) << c.path;
        if (!c.container)
            continue;
        EXPECT_STREQ(container.data(), c.container);
        EXPECT_STREQ(item.data(), c.item);
        EXPECT_EQ(utf8(path), c.container); // the container's path took the place of the whole
        EXPECT_EQ(utf8(item32), c.item);
    }
}

TEST(Directory, ListsFilesFoldersAndWhatLinksLeadTo)
{
    const TemporaryDirectory folder;
    // The unnamed stream is closed at the end of the statement, so the five bytes are in the file
    // before the folder is listed.
    std::ofstream(folder.file("Война.txt")) << "12345";
    std::filesystem::create_directory(folder.file("sub"));
    std::filesystem::create_symlink("Война.txt", folder.file("link"));
    // A link that leads nowhere and a pipe are neither file nor folder, so both are missing from
    // the listing. The working link is listed with the size of its target, 5.
    std::filesystem::create_symlink("nowhere", folder.file("dead"));
    ASSERT_EQ(mkfifo(folder.file("pipe").c_str(), 0600), 0);

    const Listing expected = {{"Война.txt", "5"}, {"sub", "folder"}, {"link", "5"}};
    // With or without a slash at its end, the path gives a container whose name ends in exactly
    // one.
    for (const std::string& path : {folder.path(), folder.path() + "/"}) {
        const LVContainerRef container = LVOpenDirectoryAtUtf8(path.c_str());
        ASSERT_FALSE(container.isNull());
        EXPECT_EQ(listing(container), expected);
        EXPECT_EQ(utf8(String32(container->GetObjectName())), folder.path() + "/");
        EXPECT_EQ(container->GetLength(), 3u);
        // The valid indexes are 0 to 2; those just outside give null.
        EXPECT_EQ(container->GetItemInfo(-1), nullptr);
        EXPECT_EQ(container->GetItemInfo(3), nullptr);
    }
    EXPECT_TRUE(LVOpenDirectoryAtUtf8(folder.file("Война.txt").c_str()).isNull());
    EXPECT_TRUE(LVOpenDirectoryAtUtf8(folder.file("missing").c_str()).isNull());
    EXPECT_TRUE(LVOpenDirectoryAt(U"").isNull());
}

TEST(Directory, LoneSlashMeansTheWorkingDirectory)
{
    const TemporaryDirectory folder;
    // Without this step the lone slash would list whatever directory the tests were started in.
    const WorkingDirectory inside(folder.path());
    std::ofstream("x") << "1";
    EXPECT_EQ(listing(LVOpenDirectoryAt(U"/")), (Listing{{"x", "1"}}));
}

TEST(Directory, OpensItemsAndListsTheFilesItCreates)
{
    const TemporaryDirectory folder;
    std::ofstream(folder.file("old")) << "12345";
    std::filesystem::create_directory(folder.file("sub"));
    const LVContainerRef container = LVOpenDirectoryAtUtf8(folder.path().c_str());

    EXPECT_EQ(container->OpenItemStream(U"old", OpenRead)->GetLength(), 5u);
    EXPECT_TRUE(container->OpenItemStream(U"sub", OpenRead).isNull());
    // Reading doesn't create a missing file, appending does. The second append finds the file
    // already there and must not list it again.
    EXPECT_TRUE(container->OpenItemStream(U"new", OpenRead).isNull());
    EXPECT_FALSE(container->OpenItemStream(U"new", OpenAppend).isNull());
    EXPECT_FALSE(container->OpenItemStream(U"new", OpenAppend).isNull());
    EXPECT_EQ(listing(container), (Listing{{"old", "5"}, {"sub", "folder"}, {"new", "0"}}));
    // The map above would hide an item listed twice, so the number is checked as well.
    EXPECT_EQ(container->GetItemCount(), 3);
}

} // namespace
