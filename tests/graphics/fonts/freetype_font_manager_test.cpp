/*
 * Checks the font manager from registering files to the fonts it hands out: choice by name, weight
 * and style, the fallback list, fonts that belong to one document, and settings that change while
 * fonts are in use. Many tests hold on to a font, change the manager and then ask the same font
 * again, since glyphs and misses it has kept must not outlast the change. Where the source of a
 * glyph matters, it is recognized by the sum of its pixels. The installed DejaVu files serve as
 * test data.
 */
#include "graphics/fonts/freetype_font_manager.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <memory>
#include <numeric>
#include <string>

#include "graphics/fonts/gamma.h"
#include "graphics/fonts/language_coverage.h"
#include "stream/open_path.h"
#include "support/fake_font_manager.h"
#include "support/recording_log.h"
#include "support/temporary_directory.h"

namespace {

constexpr Char32 kHebrewAlef = 0x5D0; // of these fonts only DejaVu Sans has it
constexpr const char* kFontDirectory = "/usr/share/fonts/truetype/dejavu";

// Uses EXPECT, because the ASSERT macros of GoogleTest return without a value and so can't stand
// in a function that returns one.
std::unique_ptr<LVFreeTypeFontManager> managerOf(const std::vector<const char*>& files)
{
    auto manager = std::make_unique<LVFreeTypeFontManager>();
    EXPECT_TRUE(manager->initWithDataDir(kFontDirectory));
    for (const char* file : files)
        EXPECT_TRUE(manager->addFontFileCached(file)) << file;
    return manager;
}

FontRef fontOf(LVFontManager& manager, const char* typefaces, int size = 20, int weight = 400, bool italic = false,
               int documentId = -1)
{
    return manager.findOrCreateFont(size, weight, italic, GenericFontFamily::Any, typefaces, 0, documentId);
}

// Adds up the glyph's bytes as a measure of how much ink it has. A font that returns no glyph
// counts as 0, the same as a blank one.
int inkOf(const FontRef& font, Char32 code)
{
    const GlyphBitmap* glyph = font->renderGlyph(code);
    return glyph ? std::accumulate(glyph->bytes(), glyph->bytes() + glyph->byteCount, 0) : 0;
}

} // namespace

TEST(FontManager, FindsTheFaceOrMakesTheStyle)
{
    const auto manager = managerOf(
        {"DejaVuSans.ttf", "DejaVuSans-Bold.ttf", "DejaVuSans-Oblique.ttf", "DejaVuSerif.ttf", "DejaVuSansMono.ttf"});
    struct Case {
        const char* typefaces;
        int weight;
        bool italic;
        const char* typeface;
        int madeItalic; // 2: slanted
    };
    // Sans has an oblique file, so its italic is real, 1. Serif is loaded in its regular style
    // alone, so weight 700 and the slant, 2, have to be made from that file. Unknown names in a
    // list are passed over, and quotes around a name are dropped.
    const Case cases[] = {
        {"DejaVu Sans", 400, false, "DejaVu Sans", 0},
        {"DejaVu Sans", 700, false, "DejaVu Sans", 0},
        {"DejaVu Sans", 400, true, "DejaVu Sans", 1},
        {"Unknown, 'DejaVu Serif', DejaVu Sans", 400, false, "DejaVu Serif", 0},
        {"DejaVu Serif", 700, true, "DejaVu Serif", 2},
    };
    for (const Case& c : cases) {
        const FontRef font = fontOf(*manager, c.typefaces, 20, c.weight, c.italic);
        ASSERT_TRUE(font);
        EXPECT_STREQ(font->typefaceName().data(), c.typeface);
        EXPECT_EQ(font->fontSize(), 20);
        EXPECT_EQ(font->fontWeight(), c.weight) << c.typefaces;
        EXPECT_EQ(font->fontItalic(), c.madeItalic) << c.typefaces;
        EXPECT_EQ(fontOf(*manager, c.typefaces, 20, c.weight, c.italic), font);
    }
    const FontRef mono =
        manager->findOrCreateFont(20, 400, false, GenericFontFamily::Monospace, "Unknown", 0, -1, false);
    EXPECT_STREQ(mono->typefaceName().data(), "DejaVu Sans Mono");

    const FontRef bold = fontOf(*manager, "DejaVu Serif", 20, 700);
    EXPECT_GT(inkOf(bold, 'l'), inkOf(fontOf(*manager, "DejaVu Serif"), 'l') * 5 / 4);
    // Close weights share one font: 710 gives the font already made for 700, but 750 gets its own.
    EXPECT_EQ(fontOf(*manager, "DejaVu Serif", 20, 710), bold);
    EXPECT_FALSE(fontOf(*manager, "DejaVu Serif", 20, 750) == bold);
}

TEST(FontManager, GivesNoFontWhereNoneCanBeMade)
{
    const auto manager = managerOf({});
    RecordingLog log;
    EXPECT_FALSE(fontOf(*manager, "A"));
    EXPECT_TRUE(log.has("ERROR _cache.find() return NULL: size=20, weight=400, italic=0, family=0, typeface=A"));
    EXPECT_TRUE(log.has("ERROR possible font cache cleared!"));

    const TemporaryDirectory directory;
    const std::string copy = directory.file("a.ttf");
    std::filesystem::copy_file(systemFont("DejaVuSans.ttf").data(), copy);
    EXPECT_TRUE(manager->addFontFileCached(copy.c_str()));
    // The file was readable when it was added, so the manager knows the typeface. With the file
    // gone, the font can't be loaded and the request has to end with an empty reference.
    std::filesystem::remove(copy);
    EXPECT_FALSE(fontOf(*manager, "DejaVu Sans"));
}

TEST(FontManager, KeepsAListOfFallbackFaces)
{
    const auto manager = managerOf({"DejaVuSans.ttf", "DejaVuSerif.ttf"});
    struct Case {
        const char* text;
        bool isSet;
        const char* list;
    };
    // The cases build on each other, as each starts from the list that the one before left.
    // Unknown names, repeats and outer spaces are dropped. The result is false when the list stays
    // as it was, as in the second case, and also when nothing usable is left, though the list is
    // then emptied.
    const Case cases[] = {
        {"DejaVu Serif;Unknown; DejaVu Sans ;DejaVu Serif;", true, "DejaVu Serif; DejaVu Sans"},
        {"DejaVu Serif;DejaVu Sans", false, "DejaVu Serif; DejaVu Sans"},
        {"DejaVu Sans", true, "DejaVu Sans"},
        {"Unknown", false, ""},
        {"", false, ""},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(manager->setFallbackFaceList(c.text), c.isSet) << c.text;
        EXPECT_STREQ(manager->fallbackFaceListText().data(), c.list) << c.text;
    }

    const uint32_t emptyHash = manager->fontListHash(-1);
    manager->setFallbackFaceList("DejaVu Serif;DejaVu Sans");
    EXPECT_NE(manager->fontListHash(-1), emptyHash);
    EXPECT_EQ(manager->fallbackFaceCount(), 2);
    EXPECT_STREQ(manager->fallbackFaceAt(1).data(), "DejaVu Sans");
    EXPECT_TRUE(manager->fallbackFaceAt(2).isEmpty());

    // Fallback fonts may be a little smaller than asked, 32 for 33 and 18 for 19, and 45 gives 40.
    // The pass mask has the bit of the font's place in the list: place 1 gives 1 << 1 = 2.
    const int sizes[][2] = {{45, 40}, {40, 40}, {33, 32}, {29, 28}, {19, 18}, {15, 15}};
    for (const auto& [size, fallbackSize] : sizes) {
        EXPECT_EQ(manager->fallbackFontForStyle(1, size, 700, true)->fontSize(), fallbackSize);
        EXPECT_EQ(manager->fallbackFontForSize(1, size)->fontSize(), fallbackSize);
        EXPECT_EQ(manager->fallbackFontForSize(1, size)->fallbackPassMask(), 2u);
    }
    EXPECT_FALSE(manager->fallbackFontForSize(2, 20));
    EXPECT_FALSE(manager->fallbackFontForStyle(-1, 20, 400, false));
}

TEST(FontManager, TakesMissingCharactersFromTheFallbackFaces)
{
    const auto manager = managerOf({"DejaVuSans.ttf", "DejaVuSerif.ttf", "DejaVuSansMono.ttf"});
    const int alef = inkOf(fontOf(*manager, "DejaVu Sans"), kHebrewAlef);
    const FontRef serif = fontOf(*manager, "DejaVu Serif");
    EXPECT_GT(alef, 0);
    EXPECT_EQ(inkOf(serif, kHebrewAlef), 0);

    // Fonts in use follow every change, also those that are in the list themselves.
    for (const char* list : {"DejaVu Sans", "DejaVu Serif;DejaVu Sans", "DejaVu Sans;DejaVu Serif", "DejaVu Sans",
                             "DejaVu Sans Mono;DejaVu Serif;DejaVu Sans"}) {
        // The serif font has already answered that it lacks the alef, and each new list must make
        // it forget that. Where the list names Serif itself or Mono first, the search has to go on
        // to Sans. Equal ink shows that the glyph comes from Sans at the same size.
        EXPECT_TRUE(manager->setFallbackFaceList(list));
        EXPECT_EQ(inkOf(serif, kHebrewAlef), alef) << list;
    }
    manager->setFallbackFaceList("DejaVu Serif");
    EXPECT_EQ(inkOf(serif, kHebrewAlef), 0);
}

TEST(FontManager, KeepsTheFontsOfADocumentToItself)
{
    const auto manager = managerOf({"DejaVuSans.ttf"});
    manager->setFallbackFaceList("DejaVu Sans");
    const LVContainerRef book = LVOpenDirectoryAtUtf8(kFontDirectory);
    // A book's font may be called as one of the system's and lack some of its characters.
    ASSERT_TRUE(manager->RegisterDocumentFont(3, book.get(), U"DejaVuSerif.ttf", "Book Face", false, false));
    // This is a serif file under the name of the system's Sans. A fallback search that skipped
    // faces by name alone would take the two for one and never find the alef in the real Sans.
    ASSERT_TRUE(manager->RegisterDocumentFont(3, book.get(), U"DejaVuSerif-Bold.ttf", "DejaVu Sans", true, false));

    const FontRef font = fontOf(*manager, "Book Face", 20, 400, false, 3);
    EXPECT_STREQ(font->typefaceName().data(), "Book Face");
    for (int documentId : {-1, 5})
        EXPECT_STREQ(fontOf(*manager, "Book Face", 20, 400, false, documentId)->typefaceName().data(), "DejaVu Sans");
    const FontRef bold = fontOf(*manager, "DejaVu Sans", 20, 700, false, 3);
    EXPECT_FALSE(bold == fontOf(*manager, "DejaVu Sans", 20, 700));
    EXPECT_GT(inkOf(bold, kHebrewAlef), 0);

    manager->dropDocumentFonts(3);
    EXPECT_STREQ(fontOf(*manager, "Book Face", 20, 400, false, 3)->typefaceName().data(), "DejaVu Sans");
    EXPECT_GT(inkOf(font, 'a'), 0); // an element that still holds its font can use it
}

TEST(FontManager, OneFileOfADocumentServesUnderSeveralNames)
{
    const auto manager = managerOf({"DejaVuSans.ttf"});
    const LVContainerRef book = LVOpenDirectoryAtUtf8(kFontDirectory);
    for (const char* face : {"Body", "Title"})
        EXPECT_TRUE(manager->RegisterDocumentFont(3, book.get(), U"DejaVuSerif.ttf", face, false, false));
    // A name can be registered once per document for the same file and style; the second attempt
    // is refused, and both names keep working.
    EXPECT_FALSE(manager->RegisterDocumentFont(3, book.get(), U"DejaVuSerif.ttf", "Title", false, false));
    for (const char* face : {"Body", "Title"})
        EXPECT_STREQ(fontOf(*manager, face, 20, 400, false, 3)->typefaceName().data(), face);
}

TEST(FontManager, LeavesHeldFontsSafeAtItsEnd)
{
    auto manager = managerOf({"DejaVuSans.ttf", "DejaVuSerif.ttf"});
    manager->setFallbackFaceList("DejaVu Sans;DejaVu Serif"); // which will hold each other
    const LVContainerRef book = LVOpenDirectoryAtUtf8(kFontDirectory);
    ASSERT_TRUE(manager->RegisterDocumentFont(3, book.get(), U"DejaVuSerif.ttf", "Book Face", false, false));
    const FontRef fonts[] = {fontOf(*manager, "DejaVu Sans"), fontOf(*manager, "DejaVu Serif"),
                             fontOf(*manager, "Book Face", 20, 400, false, 3)};
    for (const FontRef& font : fonts) {
        EXPECT_GT(inkOf(font, 'a'), 0);
        // None of the fonts has this character, so each one has to search its fallbacks, which
        // makes the fonts refer to each other before the manager goes away.
        inkOf(font, 0x4E00);
    }
    manager->dropDocumentFonts(3);
    manager.reset();
    for (const FontRef& font : fonts) {
        GlyphMetrics metrics;
        // The references outlive the manager here. Such a font answers every request with a
        // failure, even for the a that it drew before.
        EXPECT_FALSE(font->glyphMetrics('a', metrics));
        EXPECT_FALSE(font->renderGlyph('a'));
    }
}

TEST(FontManager, ChangesTheModesOfLiveFonts)
{
    const auto manager = managerOf({"DejaVuSans.ttf"});
    const FontRef small = fontOf(*manager, "DejaVu Sans", 19);
    const FontRef large = fontOf(*manager, "DejaVu Sans", 20);
    RecordingLog log;
    // In this mode size 19 is drawn without smoothing and size 20 with it. The fonts made earlier
    // must change, and one made afterwards, at 18, must follow the same rule.
    manager->changeAntialiasMode(AntialiasLargeOnly);
    EXPECT_TRUE(small->bitmapMode());
    EXPECT_FALSE(large->bitmapMode());
    EXPECT_TRUE(fontOf(*manager, "DejaVu Sans", 18)->bitmapMode());
    manager->changeAntialiasMode(AntialiasNone);
    EXPECT_TRUE(large->bitmapMode());

    manager->changeKerningMode(KerningOn);
    manager->changeShapingMode(ShapingFull);
    manager->changeHintingMode(HintingByInstructions);
    for (const FontRef& font : {large, fontOf(*manager, "DejaVu Sans", 30)}) {
        EXPECT_EQ(font->kerningMode(), 1);
        EXPECT_EQ(font->shapingMode(), 2);
        EXPECT_EQ(font->hintingMode(), 1);
        EXPECT_EQ(font->antialiasMode(), 0);
    }
    EXPECT_TRUE(log.has("DEBUG Hinting mode is changed: 1"));
}

TEST(FontManager, ChoosesTheNearestGammaLevel)
{
    const auto manager = managerOf({"DejaVuSans.ttf"});
    const FontRef font = fontOf(*manager, "DejaVu Sans");
    const int neutral = inkOf(font, 'S');
    struct Case {
        double value;
        int index;
    };
    // Values between two levels go to the nearer one, and those beyond either end to the first or
    // the last, 0 or 41. The final case returns to 15, which the log line expected below relies
    // on.
    for (const Case& c : {Case{1.005, 15}, {1.012, 16}, {1.6, 27}, {-7.0, 0}, {99.0, 41}, {1.0, 15}}) {
        manager->changeGammaValue(c.value);
        EXPECT_EQ(manager->gammaIndex(), c.index) << c.value;
        EXPECT_EQ(manager->gammaValue(), manager->gammaLevels()[size_t(c.index)]);
    }

    RecordingLog log;
    manager->changeGammaIndex(99);
    EXPECT_EQ(manager->gammaValue(), 3.0);
    EXPECT_GT(inkOf(font, 'S'), neutral); // what was drawn before is drawn anew
    // Both 99 and 100 are cut to the last index, 41. The second call therefore changes nothing and
    // may not write the line again.
    manager->changeGammaIndex(100);
    EXPECT_EQ(log.lines().front(), "TRACE FontManager gamma index changed from 15 to 41");
    EXPECT_EQ(std::count(log.lines().begin(), log.lines().end(), log.lines().front()), 1);
    manager->changeGammaIndex(kNeutralGammaIndex);
}

TEST(FontManager, TellsWhatTypefacesOffer)
{
    const auto manager = managerOf({"DejaVuSerif.ttf", "DejaVuSans-Bold.ttf", "DejaVuSans.ttf"});
    String32List names;
    manager->typefaceNameList(names);
    ASSERT_EQ(names.count(), 2);
    EXPECT_TRUE(names[0] == U"DejaVu Sans" && names[1] == U"DejaVu Serif");
    // The list still holds the two names from before. A count of 3, not 5, shows that it is
    // replaced and not added to.
    manager->fontFileList(names);
    EXPECT_EQ(names.count(), 3);
    EXPECT_EQ(manager->availableWeights("DejaVu Sans"), (std::vector{400, 700}));

    const auto resolved = [&](const char* list) {
        return std::string(manager->resolveFamilyList(list, GenericFontFamily::Any).data());
    };
    EXPECT_EQ(resolved("\"Foo\", DejaVu Serif, DejaVu Sans"), "DejaVu Serif");
    // When no name is known, the list resolves to the same face that a request for another absent
    // typeface gets.
    EXPECT_EQ(resolved("Foo"), std::string(fontOf(*manager, "Arial")->typefaceName().data()));

    EXPECT_EQ(manager->checkFontLangCompat("DejaVu Sans", "ru_RU"), LANGUAGE_SUPPORT_FULL);
    EXPECT_EQ(manager->checkFontLangCompat("DejaVu Serif", "he"), LANGUAGE_SUPPORT_UNKNOWN);
    RecordingLog log;
    EXPECT_EQ(manager->checkFontLangCompat("DejaVu Sans", "en-Latx"), LANGUAGE_TAG_INVALID);
    EXPECT_TRUE(log.has("WARN checkFontLangCompat(): invalid langTag: en-Latx"));
}

TEST(FontManager, IsOneForTheProcess)
{
    // Needs a process in which no global manager exists yet. A second creation reports success but
    // keeps the first manager, whatever directory it is given, and destroying it sets the pointer
    // back to null.
    EXPECT_FALSE(destroyGlobalFontManager());
    EXPECT_TRUE(createGlobalFontManager(""));
    LVFontManager* const manager = globalFontManager;
    EXPECT_TRUE(manager);
    EXPECT_TRUE(createGlobalFontManager("elsewhere"));
    EXPECT_EQ(globalFontManager, manager);
    EXPECT_TRUE(destroyGlobalFontManager());
    EXPECT_FALSE(globalFontManager);
}

TEST(FontManager, AMissingCharacterIsAsWideAsTheDefaultOfItsCaller)
{
    const auto manager = managerOf({"DejaVuSans.ttf"});
    const FontRef font = fontOf(*manager, "DejaVu Sans", 33);
    // None of the three characters has a glyph here. textWidth gives each the width of a space,
    // while measureChars uses the question mark that it is passed. Both ask the same font in turn,
    // so a width kept for one default must not be returned for the other.
    EXPECT_EQ(font->textWidth(U"한국어", 3), 3 * font->charWidth(' '));
    uint16_t ends[3];
    uint8_t flags[3];
    ASSERT_EQ(font->measureChars(U"한국어", 3, ends, flags, 1000, '?'), 3);
    EXPECT_EQ(ends[2], 3 * font->charWidth('?'));
}
