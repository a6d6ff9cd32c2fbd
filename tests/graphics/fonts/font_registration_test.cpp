// Which fonts a file offers, and to whom.
#include "graphics/fonts/freetype_font_manager.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

#include <sys/stat.h>

#include "stream/open_path.h"
#include "support/fake_font_manager.h"
#include "support/recording_log.h"
#include "support/sfnt_file.h"
#include "support/temporary_directory.h"
#include "support/texts.h"

namespace {

// Stands for an open document. The tests use -1 for requests that come from no document.
constexpr int kDocument = 3;

std::string contentOf(const String8& fileName)
{
    std::ifstream file(fileName.data(), std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// Reads a big-endian number, as font files store them: the bytes 01 02 give 0x0102. The cast keeps
// bytes from 0x80 up from being extended with their sign and spoiling the higher bits.
uint32_t numberAt(const std::string& bytes, size_t position, int size)
{
    uint32_t value = 0;
    for (int i = 0; i < size; ++i)
        value = value << 8 | uint8_t(bytes[position + size_t(i)]);
    return value;
}

// The fonts in one file, each with its tables' places moved to where they are now.
std::string collectionOf(const std::vector<std::string>& fonts)
{
    std::string header = "ttcf" + numberBytes(4, {0x00010000, int64_t(fonts.size())});
    // Must be worked out before the loop makes the header longer. The header has 12 bytes so far
    // and gets 4 more for each font, so with three fonts the data starts at 24.
    const size_t dataStart = header.size() + 4 * fonts.size();
    std::string data;
    for (std::string font : fonts) {
        const size_t start = dataStart + data.size();
        putNumber(header, 4, int64_t(start));
        for (uint32_t i = 0; i < numberAt(font, 4, 2); ++i) {
            // The table records follow a 12-byte header and have 16 bytes each: tag, checksum,
            // offset, length. The offset of record 1 is therefore at 12 + 16 + 8 = 36.
            const size_t field = 12 + 16 * i + 8;
            // In a collection the offsets count from the start of the whole file. A table at 300
            // in a font that starts at 1000 moves to 1300.
            font.replace(field, 4, numberBytes(4, {int64_t(start + numberAt(font, field, 4))}));
        }
        // Fills up to a multiple of 4, so that the next font starts aligned: 10 bytes become 12,
        // and 12 stay 12.
        font.resize((font.size() + 3) / 4 * 4);
        data += font;
    }
    return header + data;
}

// The values are written into the character map as encoding numbers of platform 3, so they must
// not be changed.
enum class CharMap { Symbol = 0, Unicode = 1 };

// A font of one character, either as an outline or as a bitmap of 10 pixels.
std::string smallFont(CharMap map, Char32 code, bool hasOutlines)
{
    SfntTables tables = basicTables();
    // One map of format 4 with two segments: the character, and the closing 0xFFFF the format asks
    // for. A glyph is code plus delta in 16 bits, so a blank gives 0x20 + 0xFFE1 = 0x10001, which
    // is glyph 1, and 0xFFFF + 1 gives glyph 0. The code has to fit in 16 bits.
    tables["cmap"] =
        numberBytes(2, {0, 1, 3, int64_t(map)}) + numberBytes(4, {12}) +
        numberBytes(2, {4, 32, 0, 4, 4, 1, 0, code, 0xFFFF, 0, code, 0xFFFF, int64_t(0x10001 - code), 1, 0, 0});
    // One family name, "Tiny", in UTF-16: four characters make the 8 bytes, and they start at 18,
    // after a header of 6 bytes and one record of 12.
    tables["name"] = numberBytes(2, {0, 1, 18, 3, 1, 0x409, 1, 8, 0}) + numberBytes(2, {'T', 'i', 'n', 'y'});
    if (hasOutlines) {
        addEmptyOutlines(tables);
    } else {
        std::string sizes = numberBytes(2, {2, 0}) + numberBytes(4, {1});
        // Leaves 44 zero bytes of the 48-byte size record, then come its last four: 10 by 10
        // pixels, 1 bit deep, horizontal. The record thus promises a size but lists no pictures.
        sizes.resize(8 + 44);
        tables["EBLC"] = sizes + numberBytes(1, {10, 10, 1, 1});
        tables["EBDT"] = numberBytes(2, {2, 0});
    }
    return sfntFile(tables);
}

class FontRegistration : public testing::Test {
protected:
    // What a request for the typeface gets, and how wide its "m" is.
    void expectFont(const char* typeface, int documentId, const char* found, const char* likeSystemFont)
    {
        const FontRef font =
            manager.findOrCreateFont(20, 400, false, GenericFontFamily::Any, typeface, 0, documentId, false);
        ASSERT_TRUE(font);
        EXPECT_STREQ(font->typefaceName().data(), found);
        // The name can't tell which file was opened, because a font registered under another name
        // reports that name. The width of "m" at the same size can, so it is compared with the
        // file opened directly.
        FakeFontManager other;
        EXPECT_EQ(font->charWidth('m', 0), other.openFont(systemFont(likeSystemFont), 20)->charWidth('m', 0));
    }

    TemporaryDirectory folder;
    LVFreeTypeFontManager manager;
};

} // namespace

TEST_F(FontRegistration, OffersEachStyleOnce)
{
    EXPECT_TRUE(manager.addFontFileCached(systemFont("DejaVuSans.ttf")));
    EXPECT_EQ(manager.registeredFontCount(), 2); // upright and slanted
    EXPECT_TRUE(manager.addFontFileCached(systemFont("DejaVuSans-Oblique.ttf")));
    EXPECT_TRUE(manager.addFontFileCached(systemFont("DejaVuSans-Bold.ttf")));
    // The oblique file adds one face, as it needs no made slant, and the bold one adds two: 2 + 1
    // + 2.
    EXPECT_EQ(manager.registeredFontCount(), 5);
    EXPECT_EQ(manager.availableWeights("DejaVu Sans"), (std::vector<int>{400, 700}));

    RecordingLog log;
    writeFile(folder.file("copy.ttf"), contentOf(systemFont("DejaVuSans.ttf")));
    // The path is new but the faces are not. Duplicates are told by what a face offers, not by
    // where its file is.
    EXPECT_FALSE(manager.addFontFileCached(folder.file("copy.ttf").c_str()));
    EXPECT_EQ(manager.registeredFontCount(), 5);
    EXPECT_TRUE(log.has("TRACE font definition is duplicate"));
}

TEST_F(FontRegistration, TakesRelativeNamesFromTheFontDirectory)
{
    manager.initWithDataDir("/usr/share/fonts/truetype/dejavu");
    EXPECT_TRUE(manager.addFontFileCached("DejaVuSerif.ttf"));
    EXPECT_TRUE(manager.addFontFileCached(systemFont("DejaVuSans.ttf")));
    expectFont("DejaVu Serif", -1, "DejaVu Serif", "DejaVuSerif.ttf");
    expectFont("DejaVu Sans", -1, "DejaVu Sans", "DejaVuSans.ttf");
}

TEST_F(FontRegistration, RefusesFontsThatNoTextCanBeSetIn)
{
    struct Case {
        const char* name;
        std::string content;
        const char* reason; // null: it is accepted
    };
    // The second and fourth differ in one thing from the first, which is accepted. The symbol font
    // has no blank either, but from a symbol map none is demanded.
    const Case cases[] = {
        {"text.ttf", smallFont(CharMap::Unicode, ' ', true), nullptr},
        {"no-space.ttf", smallFont(CharMap::Unicode, 'a', true), "no mandatory characters in charset"},
        {"symbols.ttf", smallFont(CharMap::Symbol, 0xF041, true), nullptr},
        {"bitmaps.ttf", smallFont(CharMap::Unicode, ' ', false), "font nor scalable nor color"},
    };
    for (const Case& c : cases) {
        const std::string path = folder.file(c.name);
        writeFile(path, c.content);
        RecordingLog log;
        // The fonts are all called "Tiny", so in a shared manager the later ones could be refused
        // as duplicates instead of for the reason under test.
        LVFreeTypeFontManager fresh;
        EXPECT_EQ(fresh.addFontFileCached(path.c_str()), !c.reason) << c.name;
        EXPECT_EQ(fresh.registeredFontCount(), c.reason ? 0 : 2) << c.name;
        if (c.reason) {
            EXPECT_TRUE(log.has("DEBUG     won't register font " + path + ": " + c.reason)) << c.name;
        }
    }

    RecordingLog log;
    ASSERT_EQ(mkfifo(folder.file("pipe").c_str(), 0600), 0); // opening it would wait forever
    for (const char* name : {"nowhere.ttf", "pipe", ""})
        EXPECT_FALSE(
            manager.RegisterExternalFont(kDocument, String32(folder.file(name).c_str()), "Body", false, false));
    // Error 1 is FreeType's answer for a file it can't open, here the one that doesn't exist.
    EXPECT_TRUE(log.has("ERROR FT_New_Face returned error 1"));
}

TEST_F(FontRegistration, OffersAllFacesOfACollection)
{
    const std::string path = folder.file("three.ttc");
    writeFile(path, collectionOf({contentOf(systemFont("DejaVuSans.ttf")), contentOf(systemFont("DejaVuSerif.ttf")),
                                  contentOf(systemFont("DejaVuSansMono-Oblique.ttf"))}));
    EXPECT_TRUE(manager.addFontFileCached(path.c_str()));
    // Two faces each for the Sans and the Serif, and one for the Mono, which is oblique already.
    EXPECT_EQ(manager.registeredFontCount(), 5);
    expectFont("DejaVu Sans", -1, "DejaVu Sans", "DejaVuSans.ttf");
    expectFont("DejaVu Serif", -1, "DejaVu Serif", "DejaVuSerif.ttf");
    // The collection holds only the oblique Mono, but its "m" is as wide as the upright one's.
    expectFont("DejaVu Sans Mono", -1, "DejaVu Sans Mono", "DejaVuSansMono.ttf");

    // Under another name the face that was asked for, not the first.
    EXPECT_TRUE(manager.registerAlias("Body", "DejaVu Serif", kDocument, false, false));
    expectFont("Body", kDocument, "Body", "DejaVuSerif.ttf");
    // The same name for the same document is refused the second time.
    EXPECT_FALSE(manager.registerAlias("Body", "DejaVu Serif", kDocument, false, false));

    // A stylesheet has one name for the whole file.
    EXPECT_TRUE(manager.RegisterExternalFont(kDocument + 1, String32(path.c_str()), "Title", false, false));
    // The first face in the collection gets the name, here the Sans.
    expectFont("Title", kDocument + 1, "Title", "DejaVuSans.ttf");
}

TEST_F(FontRegistration, FontsOfADocumentAreItsOwn)
{
    EXPECT_FALSE(manager.registerAlias("Body", "DejaVu Sans", kDocument, false, false)); // there is no font at all
    ASSERT_TRUE(manager.addFontFileCached(systemFont("DejaVuSans.ttf")));
    const LVContainerRef book = LVOpenDirectoryAtUtf8("/usr/share/fonts/truetype/dejavu");
    ASSERT_TRUE(book);

    EXPECT_TRUE(manager.RegisterDocumentFont(kDocument, book.get(), U"DejaVuSerif.ttf", "Body", false, false));
    EXPECT_FALSE(manager.RegisterDocumentFont(kDocument, book.get(), U"DejaVuSerif.ttf", "Body", false, false));
    EXPECT_FALSE(manager.RegisterDocumentFont(kDocument, book.get(), U"nowhere.ttf", "Other", false, false));
    // A missing container is an ordinary refusal, not a crash.
    EXPECT_FALSE(manager.RegisterDocumentFont(kDocument, nullptr, U"DejaVuSerif.ttf", "Other", false, false));
    // With an empty name the font keeps the one in its file, which is how it is asked for below.
    EXPECT_TRUE(manager.RegisterDocumentFont(kDocument, book.get(), U"DejaVuSansMono.ttf", "", true, false));
    // The scheme is in capitals to show that its case doesn't matter.
    const String32 url = String32(U"FILE://") + String32(systemFont("DejaVuSansMono-Bold.ttf").data());
    EXPECT_TRUE(manager.RegisterExternalFont(kDocument, url, "Code", false, false));
    EXPECT_FALSE(manager.RegisterExternalFont(kDocument, url, "Code", false, false));

    expectFont("Body", kDocument, "Body", "DejaVuSerif.ttf");
    expectFont("DejaVu Sans Mono", kDocument, "DejaVu Sans Mono", "DejaVuSansMono.ttf");
    expectFont("Code", kDocument, "Code", "DejaVuSansMono-Bold.ttf");
    // Without a document, or from another one, the name "Body" is unknown and the request ends at
    // the shared Sans.
    for (int other : {-1, kDocument + 1})
        expectFont("Body", other, "DejaVu Sans", "DejaVuSans.ttf");

    // Must drop nothing. Shared fonts are asked for with -1, and taking that for a document's
    // number would lose them.
    manager.dropDocumentFonts(-1);
    // Two faces for each of the shared Sans, "Body", the Mono and "Code". Dropping the document
    // below leaves the first two.
    EXPECT_EQ(manager.registeredFontCount(), 8);
    manager.dropDocumentFonts(kDocument);
    EXPECT_EQ(manager.registeredFontCount(), 2);
    expectFont("Body", kDocument, "DejaVu Sans", "DejaVuSans.ttf");
}

TEST_F(FontRegistration, ReadsDocumentFontsOfSensibleSize)
{
    std::string font = contentOf(systemFont("DejaVuSerif.ttf"));
    // Fills the file up with zero bytes behind the tables, which doesn't harm the font. That gives
    // the largest size accepted, and one more byte is too much.
    font.resize(5000000);
    writeFile(folder.file("large.ttf"), font);
    writeFile(folder.file("too-large.ttf"), font + '\0');
    writeFile(folder.file("too-small.ttf"), font.substr(0, 99));
    writeFile(folder.file("damaged.ttf"), font.substr(0, 100));
    const LVContainerRef book = LVOpenDirectoryAtUtf8(folder.path().c_str());

    RecordingLog log(ZRLog::ERROR);
    EXPECT_TRUE(manager.RegisterDocumentFont(kDocument, book.get(), U"large.ttf", "A", false, false));
    EXPECT_FALSE(manager.RegisterDocumentFont(kDocument, book.get(), U"too-large.ttf", "B", false, false));
    EXPECT_FALSE(manager.RegisterDocumentFont(kDocument, book.get(), U"too-small.ttf", "C", false, false));
    // Fonts of the wrong size are refused without an error in the log. The 100 bytes of the
    // damaged font are just enough to be tried, which gives the one line expected below.
    EXPECT_TRUE(log.lines().empty());
    EXPECT_FALSE(manager.RegisterDocumentFont(kDocument, book.get(), U"damaged.ttf", "D", false, false));
    EXPECT_EQ(log.lines().size(), 1u);
    EXPECT_EQ(manager.registeredFontCount(), 2);
}

TEST_F(FontRegistration, KeepsNoGigabyteOfADocumentsFonts)
{
    std::string font = contentOf(systemFont("DejaVuSerif.ttf"));
    font.resize(5000000);
    writeFile(folder.file("0.ttf"), font);
    // Fifty names for one file of 5 MB: 250 MB for the manager to read, but hardly any room on the
    // disk.
    for (int i = 1; i < 50; ++i)
        std::filesystem::create_symlink("0.ttf", folder.file(std::to_string(i) + ".ttf"));
    const LVContainerRef book = LVOpenDirectoryAtUtf8(folder.path().c_str());
    int registered = 0;
    for (int i = 0; i < 50; ++i) {
        const std::string number = std::to_string(i);
        // Each font is registered under its own number, since a repeated name would be refused as
        // a duplicate and hide the limit on the total size.
        registered +=
            manager.RegisterDocumentFont(kDocument, book.get(), text32(number + ".ttf"), number.c_str(), false, false);
    }
    // Between 10 and 19 fonts of 5 MB, so the limit lies somewhere from 50 to 100 MB. The test
    // leaves the exact figure open.
    EXPECT_GE(registered, 10);
    EXPECT_LT(registered, 20);
}
