/*
 * Tests the ZIP container over archives that makeZip builds in memory, plus real books if the
 * shared files are there. An archive is opened from a stream, its members are listed by index and
 * opened by name, and the helpers turn both results into plain strings. A large part deals with
 * archives that are cut off or changed in single bytes: their members are then found without the
 * directory, and a RecordingLog shows which way was taken.
 */
#include "stream/zip/zip_archive.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <string>
#include <vector>

#include "core/checksum.h"
#include "core/text/string_convert.h"
#include "stream/open_path.h"
#include "stream/stream_tools.h"
#include "support/recording_log.h"
#include "support/shared_files.h"
#include "support/zip_writer.h"

namespace {

LVContainerRef openZip(const std::string& bytes)
{
    return LVOpenArchiveFromStream(LVMemoryStreamFromArray(bytes.data(), uint32_t(bytes.size())));
}

// A refused archive gives an empty list, so a comparison of names covers this case without a check
// for null.
std::vector<std::string> namesIn(const LVContainerRef& archive)
{
    std::vector<std::string> names;
    for (int i = 0; archive && i < archive->GetItemCount(); ++i)
        names.push_back(string32ToUtf8(String32(archive->GetItemInfo(i)->GetItemName())).data());
    return names;
}

// Reads until a call delivers nothing. A null stream gives an empty string too, so tests that
// expect a refusal look at the stream itself.
std::string readToEnd(const LVStreamRef& stream)
{
    std::string content;
    char piece[1000];
    while (const uint32_t count = stream ? stream->ReadFully(piece, sizeof piece) : 0)
        content.append(piece, count);
    return content;
}

std::string contentOf(const LVContainerRef& archive, const Char32* name)
{
    return readToEnd(archive->OpenItemStream(name, OpenRead));
}

// At least 6000 characters, which makes readToEnd take several pieces of 1000 bytes.
std::string manyWords()
{
    std::string text;
    for (int i = 0; i < 3000; ++i)
        text += std::to_string(i * 7919) + " ";
    return text;
}

using Names = std::vector<std::string>;

TEST(ZipArchive, ListsAndReadsItsMembers)
{
    const std::string words = manyWords();
    const LVContainerRef archive = openZip(makeZip({
        {.name = "mimetype", .content = "application/epub+zip", .method = 0},
        {.name = "text/", .method = 0},
        {.name = "text/a.xhtml", .content = words},
        {.name = "text/empty"},
    }));
    ASSERT_TRUE(archive);
    EXPECT_EQ(namesIn(archive), (Names{"mimetype", "text/", "text/a.xhtml", "text/empty"}));
    EXPECT_EQ(archive->GetItemInfo(2)->GetItemSize(), words.size());
    // Folder entries are listed under their names with the slash, but as plain items.
    EXPECT_FALSE(archive->GetItemInfo(1)->IsItemContainer());

    EXPECT_EQ(contentOf(archive, U"mimetype"), "application/epub+zip");
    EXPECT_EQ(contentOf(archive, U"text/a.xhtml"), words);
    // A slash in front is ignored, while the folder part is required: the bare file name below
    // finds nothing.
    EXPECT_EQ(contentOf(archive, U"/text/a.xhtml"), words);
    EXPECT_EQ(contentOf(archive, U"text/empty"), "");
    EXPECT_FALSE(archive->OpenItemStream(U"a.xhtml", OpenRead));
    EXPECT_FALSE(archive->OpenItemStream(U"", OpenRead));
}

TEST(ZipArchive, MembersOutliveIt)
{
    LVContainerRef archive = openZip(makeZip({{.name = "a", .content = "abc"}}));
    const LVStreamRef member = archive->OpenItemStream(U"a", OpenRead);
    // The member is read only after the last reference held here to the archive is gone, so it
    // must keep alive what it reads from.
    archive.clear();
    EXPECT_EQ(readToEnd(member), "abc");
    EXPECT_STREQ(string32ToUtf8(String32(member->GetObjectName())).data(), "a");
}

TEST(ZipArchive, FindsItsDirectoryBehindAnyComment)
{
    // 0xFFFF is the longest comment its 16-bit length field allows, which puts the end record 22 +
    // 65535 bytes before the end of the file. The empty log shows that the directory was found
    // directly, because the other way leaves warnings.
    for (const size_t length : {size_t(100), size_t(1500), size_t(0xFFFF)}) {
        const RecordingLog log;
        EXPECT_EQ(namesIn(openZip(makeZip({{.name = "a"}}, std::string(length, 'x')))), Names{"a"}) << length;
        EXPECT_TRUE(log.lines().empty()) << length;
    }
}

TEST(ZipArchive, DecodesNames)
{
    // The same bytes 8F A0 are read as cp866 for host system 0 and as cp1251 for 3. A name that is
    // valid UTF-8 is taken as such even without the flag.
    const struct {
        ZipMember member;
        const char* name;
    } cases[] = {
        {{.name = "Глава", .saysUtf8 = true}, "Глава"},
        {{.name = "Глава"}, "Глава"},
        {{.name = "\x8F\xA0", .hostSystem = 0}, "Па"},
        {{.name = "\x8F\xA0", .hostSystem = 3}, "Џ\u00A0"},
        {{.name = "\xCF\xF0"}, "Пр"},
        {{.name = "\xC0\xAF"}, "АЇ"}, // an overlong form isn't UTF-8
        {{.name = std::string(5000, 'n')}, nullptr},
    };
    for (const auto& c : cases) {
        // Null stands for the long name: of its 5000 characters 4096 are kept. The member "next"
        // shows that the rest is skipped correctly.
        const std::string expected = c.name ? c.name : std::string(4096, 'n');
        EXPECT_EQ(namesIn(openZip(makeZip({c.member, {.name = "next"}}))), (Names{expected, "next"}));
    }
    // C3 needs a following byte from 80 to BF, and 28 is none. With the UTF-8 flag set there is no
    // other encoding to try, and the archive is refused.
    EXPECT_FALSE(openZip(makeZip({{.name = "\xC3\x28", .saysUtf8 = true}})));
}

TEST(ZipArchive, CutOffItGivesEveryMemberThatIsThereAsAWhole)
{
    const std::string words = manyWords();
    const std::vector<ZipMember> members = {
        {.name = "[Content_Types].xml", .content = "<Types/>", .localExtraLength = 520}, // as office programs pad it
        {.name = "streamed", .content = words, .isStreamed = true},
        {.name = "folder/", .method = 0},
        {.name = "last", .content = words},
    };
    // The length from which on each member is there as a whole. An archive of only the first
    // members has its directory right behind the last one's data, so the place of the first
    // directory signature is that length.
    std::vector<size_t> ends;
    for (size_t count = 1; count <= members.size(); ++count)
        ends.push_back(makeZip({members.begin(), members.begin() + long(count)}).find("PK\1\2"));
    // The descriptor behind the data is 16 bytes long: a signature, the check sum and two sizes of
    // 4 bytes each.
    ends[1] -= 16; // a data descriptor is not needed

    const std::string whole = makeZip(members);
    // Starts behind the first signature and makes at most 500 cuts. The full length is never
    // reached, so the end record is always incomplete and the members must be found through their
    // local headers.
    for (size_t length = 4; length < whole.size(); length += 1 + whole.size() / 500) {
        Names expected;
        for (size_t i = 0; i < members.size() && ends[i] <= length; ++i)
            expected.push_back(members[i].name);
        const LVContainerRef archive = openZip(whole.substr(0, length));
        ASSERT_EQ(namesIn(archive), expected) << length;
        // Two names mean that "streamed" is there, whose sizes come only after its data.
        if (expected.size() > 1) {
            ASSERT_EQ(contentOf(archive, U"streamed"), words) << length;
        }
    }
}

TEST(ZipArchive, GoesOnWithoutABrokenDirectory)
{
    const std::string sound = makeZip({{.name = "a", .content = "1"}, {.name = "b", .content = "2"}});
    // The last directory entry, which belongs to "b".
    const size_t second = sound.rfind("PK\1\2");
    const size_t end = sound.rfind("PK\5\6");
    // The four cases: a directory offset beyond the file, another wrong offset, a destroyed
    // signature of the second entry, and an entry whose comment length of 0xFFFF leads past the
    // end.
    const struct {
        size_t place;
        const char* bytes;
    } cases[] = {
        {end + 16, "\xFF\xFF\xFF\x7F"}, {end + 16, "\1\1\1\1"}, {second, "XXXX"}, {second + 32, "\xFF\xFF\1\1"}};
    for (const auto& c : cases) {
        const RecordingLog log;
        const LVContainerRef archive = openZip(std::string(sound).replace(c.place, 4, c.bytes, 4));
        ASSERT_EQ(namesIn(archive), (Names{"a", "b"})) << c.place;
        EXPECT_EQ(contentOf(archive, U"b"), "2");
        // The warnings tell that the members came from the search through the local headers.
        EXPECT_TRUE(log.has("WARN Zip file corrupted or invalid: trying alternative processing..."));
        EXPECT_TRUE(log.has("WARN Zip file truncated: going on with possibly partial content."));
    }
}

TEST(ZipArchive, HasNoMembersThatLieInEachOther)
{
    std::string bytes = makeZip({{.name = "a", .content = manyWords()}});
    const size_t directory = bytes.rfind("PK\1\2");
    // The directory entry of "a", copied below under the names b to z. All copies point to the
    // same local header, so 26 entries claim the same data, and one member must remain.
    const std::string entry = bytes.substr(directory, bytes.rfind("PK\5\6") - directory);
    for (char name = 'b'; name <= 'z'; ++name)
        bytes.insert(directory, std::string(entry).replace(46, 1, 1, name));
    EXPECT_EQ(namesIn(openZip(bytes)), Names{"a"});
}

TEST(ZipArchive, RefusesWhatItCannotRead)
{
    std::string zip64 = makeZip({{.name = "a"}});
    // Offset 16 of the end record holds the place of the directory; all bits set there mean that
    // the real value is in a zip64 record.
    zip64.replace(zip64.rfind("PK\5\6") + 16, 4, "\xFF\xFF\xFF\xFF");
    const RecordingLog log;
    EXPECT_FALSE(openZip(zip64));
    EXPECT_TRUE(log.has("ERROR zip64 signature found, but large file support is not enabled, stop processing."));

    EXPECT_FALSE(LVOpenArchiveFromStream(nullptr));
    // Starts with PK but lacks the rest of a signature. The refusal has to leave the stream at 0,
    // so that the caller can read it as something else.
    const LVStreamRef text = LVMemoryStreamFromText(U"PK is no archive");
    EXPECT_FALSE(LVOpenArchiveFromStream(text));
    EXPECT_EQ(text->GetPosition(), 0u);

    // An unknown method doesn't stop the archive from opening; only the member can't be read.
    const LVContainerRef archive = openZip(makeZip({{.name = "a", .content = "x", .method = 12}}));
    EXPECT_FALSE(archive->OpenItemStream(U"a", OpenRead));
    EXPECT_TRUE(log.has("ERROR Unimplemented compression method: 0x0C"));

    std::string encrypted = makeZip({{.name = "a", .content = "x"}});
    // Byte 6 is the low byte of the flags in the first local header, and its lowest bit marks
    // encryption. The directory entry stays unchanged.
    encrypted[6] |= 1;
    EXPECT_FALSE(openZip(encrypted)->OpenItemStream(U"a", OpenRead));
    EXPECT_TRUE(log.has("ERROR ZIP member a can't be opened: it is encrypted"));
}

// `zip` reading from a pipe and writing to one leaves 0xFFFFFFFF in the local header.
TEST(ZipArchive, TakesSizesThatTheLocalHeaderLacksFromTheDirectory)
{
    for (const bool isCut : {false, true}) {
        std::string bytes = makeZip({{.name = "a", .content = "abc", .isStreamed = true}, {.name = "b"}});
        // The packed and unpacked sizes lie at 18 and 22 of the local header, 4 bytes each.
        bytes.replace(18, 8, 8, '\xFF');
        // In the second round the directory is cut off, so the sizes can't come from there, and
        // the member must still be read.
        const LVContainerRef archive = openZip(bytes.substr(0, isCut ? bytes.find("PK\1\2") : bytes.npos));
        ASSERT_EQ(namesIn(archive), (Names{"a", "b"}));
        EXPECT_EQ(contentOf(archive, U"a"), "abc");
    }
}

// Whatever a byte becomes, the archive is refused or read, never past its end; the sanitizers watch.
TEST(ZipArchive, SurvivesEveryDamagedByte)
{
    // One member is stored and one is packed with its sizes behind the data, so that the damage
    // meets both ways of reading.
    const std::string sound = makeZip({
        {.name = "stored", .content = "stored text", .method = 0},
        {.name = "packed", .content = std::string(300, 'x') + "packed text", .isStreamed = true},
    });
    for (size_t place = 4; place < sound.size(); ++place) {
        // Each byte becomes 0, 7F, FF and itself with the lowest bit flipped. The last changes
        // counts and offsets by just one, which a bounds check can easily miss.
        for (const int byte : {0x00, 0x7F, 0xFF, sound[place] ^ 1}) {
            std::string damaged = sound;
            damaged[place] = char(byte);
            const LVContainerRef archive = openZip(damaged);
            for (int i = 0; archive && i < archive->GetItemCount(); ++i) {
                const LVStreamRef member = archive->OpenItemStream(archive->GetItemInfo(i)->GetItemName(), OpenRead);
                // Deflate makes at most 1032 bytes out of one, as 2 bits can stand for 258. More
                // output than that would mean that bytes were read twice or made up. A member that
                // doesn't open counts as 0 bytes.
                ASSERT_LE(readToEnd(member).size(), damaged.size() * 1032);
            }
        }
    }
}

TEST(ZipArchive, ReadsRealBooksWithTheirCheckSums)
{
    SKIP_WITHOUT_SHARED_FILES();
    int count = 0;
    for (const char* folder : {"books/epub", "books/docx", "books/odt"}) {
        for (const auto& file : std::filesystem::directory_iterator(sharedFile(folder))) {
            const LVContainerRef archive = LVOpenArchiveFromStream(LVOpenPathStreamUtf8(file.path().c_str(), OpenRead));
            ASSERT_TRUE(archive) << file.path();
            for (const std::string& name : namesIn(archive)) {
                const LVStreamRef member = archive->OpenItemStream(String32(name.c_str()), OpenRead);
                // Each listed name must open, including any folder entries.
                ASSERT_TRUE(member) << file.path() << " " << name;
                const std::string content = readToEnd(member);
                uint32_t recorded = 0;
                // Asked after the whole content was read, and compared with a sum computed here
                // from the bytes that came out.
                ASSERT_EQ(member->ComputeCrc32(&recorded), StreamOk);
                EXPECT_EQ(updateCrc32(0, content.data(), content.size()), recorded) << file.path() << " " << name;
                ++count;
            }
        }
    }
    // Keeps the test from passing when the folders are nearly empty.
    EXPECT_GT(count, 500);
}

} // namespace
