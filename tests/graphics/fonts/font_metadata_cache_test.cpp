/*
 * Checks that font files with cached metadata are registered without being opened, and that a
 * stale, damaged or disabled cache changes nothing but the work done. Most tests go through
 * start(), which registers a folder of four fonts with a new manager while an inotify watch notes
 * what is opened. The folder and the cache file in it carry over from one start to the next, so a
 * test alters one of them in between and compares hits, opened files, typefaces and face counts.
 * The last test leaves the manager out and stores hand-made faces straight in the cache class.
 */
#include "graphics/fonts/font_metadata_cache.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <iterator>
#include <set>
#include <string>

#include <sys/inotify.h>
#include <unistd.h>

#include "core/text/string_list.h"
#include "graphics/fonts/freetype_font_manager.h"
#include "support/fake_font_manager.h"
#include "support/temporary_directory.h"

namespace fs = std::filesystem;

namespace {

// Tells which files of a folder were opened.
class OpenWatch {
public:
    // Without IN_NONBLOCK the loop in openedFiles() would hang: it reads until the queue is empty,
    // and a blocking read would then wait for another event.
    explicit OpenWatch(const std::string& folder) : _descriptor(inotify_init1(IN_NONBLOCK | IN_CLOEXEC))
    {
        if (inotify_add_watch(_descriptor, folder.c_str(), IN_OPEN) < 0)
            ADD_FAILURE() << "can't watch " << folder;
    }
    ~OpenWatch() { close(_descriptor); }
    OpenWatch(const OpenWatch&) = delete;
    OpenWatch& operator=(const OpenWatch&) = delete;

    // Empties the queue, so a second call would tell just what was opened since the first. Several
    // openings of one file count once, as the names go into a set.
    std::set<std::string> openedFiles()
    {
        std::set<std::string> names;
        alignas(inotify_event) char events[4096];
        for (ssize_t size; (size = read(_descriptor, events, sizeof events)) > 0;) {
            for (ssize_t position = 0; position < size;) {
                const auto* event = reinterpret_cast<const inotify_event*>(events + position);
                names.insert(event->name);
                // Events differ in length: the name that follows the fixed part is padded, and len
                // is its size with the padding. A step of sizeof alone would land inside the name.
                position += ssize_t(sizeof *event + event->len);
            }
        }
        return names;
    }

private:
    int _descriptor;
};

class FontMetadata : public testing::Test {
protected:
    FontMetadata()
    {
        fs::create_directory(fonts);
        addFont("DejaVuSans.ttf", "a.ttf");
        addFont("DejaVuSans-Bold.ttf", "b.ttf");
        // The copy adds no faces of its own. The other three files give an upright and a slanted
        // face each, which makes the 6 faces the tests expect from four files.
        addFont("DejaVuSans.ttf", "copy of a.ttf");
        addFont("DejaVuSerif.ttf", "d.ttf");
    }

    void addFont(const char* name, const std::string& as) { fs::copy_file(systemFont(name).data(), fonts + "/" + as); }

    struct Start {
        int hits;
        std::set<std::string> opened;
        std::vector<std::string> typefaces;
        int faces;
    };
    // Registers all fonts of the folder, as the reader does when it starts.
    Start start()
    {
        // A directory lists its files in no fixed order. Sorting them puts a.ttf before "copy of
        // a.ttf", so it is the copy that is dropped as a duplicate.
        std::set<std::string> files;
        for (const fs::directory_entry& entry : fs::directory_iterator(fonts))
            files.insert(entry.path());

        // Starts after the folder was listed and before the manager exists, so the names it
        // collects come from the registration.
        OpenWatch watch(fonts);
        LVFreeTypeFontManager manager;
        // What is passed is the path of the cache file itself, not of a directory.
        manager.setMetadataCacheDir(cacheFile.c_str());
        for (const std::string& file : files)
            manager.addFontFileCached(file.c_str());
        // Expected to succeed with the cache switched off too, when no file is written.
        EXPECT_TRUE(manager.syncMetadataCache());

        Start result{manager.metadataCacheHits(), watch.openedFiles(), {}, manager.registeredFontCount()};
        String32List names;
        manager.typefaceNameList(names);
        for (const String32& name : names)
            result.typefaces.push_back(String8(name.data()).data());
        return result;
    }

    // Gives an empty string when there is no cache file.
    std::string cacheText() const
    {
        std::ifstream file(cacheFile, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    void writeCache(const std::string& text) const { std::ofstream(cacheFile, std::ios::binary) << text; }

    // Must stay the first member: the two paths below are made from it, and members are
    // initialised in the order of their declaration.
    TemporaryDirectory folder;
    const std::string fonts = folder.file("fonts");
    const std::string cacheFile = folder.file("state/fonts.ini");
};

using Names = std::vector<std::string>;
using Files = std::set<std::string>;

} // namespace

TEST_F(FontMetadata, UnchangedFontsAreNotOpened)
{
    const Start first = start();
    EXPECT_EQ(first.hits, 0);
    EXPECT_EQ(first.opened.size(), 4u);
    EXPECT_EQ(first.typefaces, (Names{"DejaVu Sans", "DejaVu Serif"}));
    EXPECT_EQ(first.faces, 6);

    // With four hits the second start has nothing new to store, so the file must keep this time
    // and not be written again.
    const auto written = fs::last_write_time(cacheFile);
    const Start second = start();
    EXPECT_EQ(second.hits, 4);
    EXPECT_EQ(second.opened, Files());
    EXPECT_EQ(second.typefaces, first.typefaces);
    EXPECT_EQ(second.faces, first.faces);
    EXPECT_EQ(fs::last_write_time(cacheFile), written);

    // The copy takes the place of what it was a copy of, still without being opened.
    fs::remove(fonts + "/a.ttf");
    const Start third = start();
    // The deleted file's faces are replaced by the copy's. That needs the cache to hold the copy's
    // faces as well, although the manager dropped them as duplicates in the first two starts.
    EXPECT_EQ(third.hits, 3);
    EXPECT_EQ(third.opened, Files());
    EXPECT_EQ(third.faces, first.faces);
    // The entry of a deleted file has to leave the cache. The slash in the search keeps "copy of
    // a.ttf" from matching.
    EXPECT_EQ(cacheText().find("/a.ttf"), std::string::npos);
}

TEST_F(FontMetadata, ChangedFontsAreReadAgain)
{
    start();
    // Another font of the same size and age, moved over the old one.
    const std::string replaced = fonts + "/d.ttf";
    const std::string replacement = folder.file("new.ttf");
    fs::copy_file(systemFont("DejaVuSansMono.ttf").data(), replacement);
    fs::resize_file(replacement, fs::file_size(replaced));
    fs::last_write_time(replacement, fs::last_write_time(replaced));
    // The path now has the old size and modification time, so a check of those two alone would
    // count a false hit. What still differs is the inode and its change time.
    fs::rename(replacement, replaced);
    // The content stays the same here; the new time alone must make the file count as changed.
    fs::last_write_time(fonts + "/b.ttf", fs::file_time_type::clock::now() + std::chrono::hours(1));

    const Start second = start();
    EXPECT_EQ(second.hits, 2);
    EXPECT_EQ(second.opened, (Files{"b.ttf", "d.ttf"}));
    EXPECT_EQ(second.typefaces, (Names{"DejaVu Sans", "DejaVu Sans Mono"}));
    // The two files that were read again have been stored anew, so nothing is left to open.
    EXPECT_EQ(start().hits, 4);
}

TEST_F(FontMetadata, ADamagedCacheOnlyCostsTime)
{
    const Start first = start();
    const std::string good = cacheText();
    // Replaces the first place where the text occurs. It must occur in the good cache, or
    // replace() throws because of the position npos.
    const auto with = [&](const char* from, const char* to) {
        std::string text = good;
        return text.replace(text.find(from), std::string_view(from).size(), to);
    };
    // One fault costs the whole cache, not just the entry it is in. The changed typeface and
    // weight are still well formed and of the same length, so it takes the checksum to notice
    // them. In the last case the good text is intact, but two megabytes of line ends follow it.
    const std::string damaged[] = {
        "",
        "\xFF\xFE nonsense = \n",
        good.substr(0, good.size() / 2),
        with("DejaVu Serif", "DejaVu Xerif"),
        with("weight=700", "weight=100"),
        with("font-headers-v1:", "font-headers-v0:"),
        with("checksum=", "checksum=9"),
        with("count=", "count=-"),
        good + std::string(2 * 1024 * 1024, '\n'),
    };
    for (const std::string& text : damaged) {
        writeCache(text);
        const Start next = start();
        EXPECT_EQ(next.hits, 0);
        EXPECT_EQ(next.typefaces, first.typefaces);
        EXPECT_EQ(next.faces, first.faces);
        // The start has to replace the damaged file by the very same bytes as before, so the text
        // can't depend on the time or on what was there.
        EXPECT_EQ(cacheText(), good);
    }
}

TEST_F(FontMetadata, CanBeSwitchedOff)
{
    // The variable is set to an empty value on purpose: being set is enough to switch the cache
    // off.
    setenv("ZRQ_DISABLE_FONT_METADATA_CACHE", "", 1);
    EXPECT_EQ(start().faces, 6);
    EXPECT_EQ(start().hits, 0);
    EXPECT_FALSE(fs::exists(cacheFile));
    // The environment belongs to the whole process and would switch the cache off for later tests
    // too.
    unsetenv("ZRQ_DISABLE_FONT_METADATA_CACHE");
}

TEST_F(FontMetadata, OneBadFaceMakesAFileUnknown)
{
    FontDefinition good;
    good.weight = 950;
    good.italic = 2;
    good.family = GenericFontFamily::Monospace;
    good.typeface = "\xC3\x89tude";
    good.faceIndex = 7;
    struct Case {
        const char* what;
        std::function<void(FontDefinition&)> spoil;
    };
    // Each function spoils one field of an otherwise good face, so a refusal can be put down to
    // that field. 0x10000 is the first index that doesn't fit in 16 bits.
    const Case cases[] = {
        {"weight", [](FontDefinition& face) { face.weight = 1001; }},
        {"family", [](FontDefinition& face) { face.family = GenericFontFamily::Any; }},
        {"index", [](FontDefinition& face) { face.faceIndex = 0x10000; }},
        {"no name", [](FontDefinition& face) { face.typeface = ""; }},
        {"name", [](FontDefinition& face) { face.typeface.resize(1025, 'x'); }},
    };

    FontMetadataCache cache;
    cache.load(cacheFile.c_str(), "schema");
    cache.store("good", "stamp", {good, good});
    cache.store("no stamp", "", {good});
    for (const Case& c : cases) {
        FontDefinition bad = good;
        c.spoil(bad);
        // The good face comes first, so this also shows that a file isn't kept with just its good
        // faces: a lookup would then offer too few.
        cache.store(c.what, "stamp", {good, bad});
    }
    ASSERT_TRUE(cache.save());

    // Reads the saved file back, so the lookups below answer for what was written and not for what
    // was stored in memory.
    cache.load(cacheFile.c_str(), "schema");
    std::vector<FontDefinition> faces;
    ASSERT_TRUE(cache.lookup("good", "stamp", faces));
    ASSERT_EQ(faces.size(), 2u);
    EXPECT_EQ(faces[1].weight, 950);
    EXPECT_EQ(faces[1].italic, 2);
    EXPECT_EQ(faces[1].family, GenericFontFamily::Monospace);
    EXPECT_TRUE(faces[1].typeface == good.typeface);
    // The name comes from the key given to store(); the face itself was never given one.
    EXPECT_TRUE(faces[1].fileName == "good");
    EXPECT_EQ(faces[1].faceIndex, 7);
    EXPECT_EQ(faces[1].documentId, -1);

    EXPECT_FALSE(cache.lookup("good", "other stamp", faces));
    // An empty stamp matches nothing, not even the empty stamp it was stored with.
    EXPECT_FALSE(cache.lookup("no stamp", "", faces));
    for (const Case& c : cases)
        EXPECT_FALSE(cache.lookup(c.what, "stamp", faces)) << c.what;
    // Refused lookups don't count as hits.
    EXPECT_EQ(cache.hits(), 1);
}
