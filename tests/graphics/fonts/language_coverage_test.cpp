/*
 * Builds small fonts in memory from lists of character ranges, opens them with FreeType and checks
 * which languages getSupportedLangs() finds in them. The ranges are either written out or
 * collected from the orthography tables themselves, so that a font holds exactly what one language
 * needs. Answers are then asked for by language tag.
 */
#include "graphics/fonts/language_coverage.h"

#include <gtest/gtest.h>

#include <ft2build.h>
#include FT_FREETYPE_H

#include <string>
#include <vector>

#include "graphics/fonts/orthographies.h"
#include "support/sfnt_file.h"

namespace {

class LanguageCoverage : public testing::Test {
protected:
    LanguageCoverage() { FT_Init_FreeType(&_library); }
    ~LanguageCoverage() override { FT_Done_FreeType(_library); }

    // A font that does not open is reported with ADD_FAILURE, as the fatal assertions of
    // GoogleTest cannot be used in a function that returns a value. The caller then gets an empty
    // result and goes on.
    FontLanguageSupport supportOfFontWith(const std::vector<CharRange>& ranges)
    {
        // FreeType reads from these bytes without copying them, so the string has to outlive the
        // face.
        std::string file = fontWithCharacters(ranges);
        FT_Face face = nullptr;
        FT_Error error =
            FT_New_Memory_Face(_library, reinterpret_cast<const FT_Byte*>(file.data()), FT_Long(file.size()), 0, &face);
        if (error) {
            ADD_FAILURE() << "FreeType error " << error;
            return {};
        }
        FontLanguageSupport support = getSupportedLangs(face);
        FT_Done_Face(face);
        return support;
    }

private:
    FT_Library _library = nullptr;
};

// Lists the characters of an orthography as ranges of one character each. An unknown tag gives an
// empty list.
std::vector<CharRange> charactersOf(std::string_view tag)
{
    std::vector<CharRange> ranges;
    for (size_t i = 0; i < kOrthographyCount; ++i) {
        const Orthography& orthography = kOrthographies[i];
        if (orthography.tag != tag)
            continue;
        for (int page = orthography.firstPage; page < orthography.firstPage + orthography.pageCount; ++page) {
            const CharBitmap& bitmap = kOrthographyBitmaps[kOrthographyPages[page].bitmap];
            for (uint32_t bit = 0; bit < 256; ++bit) {
                // The shift binds tighter than the mask. Bit 65, for example, is bit 1 of word 2;
                // on the page with number 4, bit 16 stands for the character 0x410.
                if (bitmap.words[bit / 32] >> bit % 32 & 1) {
                    char32_t code = char32_t(kOrthographyPages[page].number) * 256 + bit;
                    ranges.push_back({code, code});
                }
            }
        }
    }
    return ranges;
}

} // namespace

TEST_F(LanguageCoverage, TellsFullPartialAndNoSupport)
{
    // Basic Latin with the German umlauts and sharp s, and the Russian letters with both forms of
    // io. French lacks its accented letters and Ukrainian letters such as 0x456, hence the partial
    // support below.
    FontLanguageSupport support = supportOfFontWith({{'A', 'Z'},
                                                     {'a', 'z'},
                                                     {0xC4, 0xC4},
                                                     {0xD6, 0xD6},
                                                     {0xDC, 0xDC},
                                                     {0xDF, 0xDF},
                                                     {0xE4, 0xE4},
                                                     {0xF6, 0xF6},
                                                     {0xFC, 0xFC},
                                                     {0x401, 0x401},
                                                     {0x410, 0x44F},
                                                     {0x451, 0x451}});
    struct Case {
        const char* tag;
        LanguageSupport support;
    };
    const Case cases[] = {
        {"ru", LANGUAGE_SUPPORT_FULL},     {"ru-Cyrl-RU", LANGUAGE_SUPPORT_FULL}, {"de_AT", LANGUAGE_SUPPORT_FULL},
        {"fr", LANGUAGE_SUPPORT_PARTIAL},  {"uk", LANGUAGE_SUPPORT_PARTIAL},      {"el", LANGUAGE_SUPPORT_UNKNOWN},
        {"ja", LANGUAGE_SUPPORT_UNKNOWN},  {"tlh", LANGUAGE_SUPPORT_UNKNOWN}, // without an orthography
        {"ru-Latx", LANGUAGE_TAG_INVALID},
    };
    for (const Case& c : cases)
        EXPECT_EQ(support.supportOf(LanguageTag(c.tag)), c.support) << c.tag;
}

TEST_F(LanguageCoverage, AnswersForTheNearestRegion)
{
    FontLanguageSupport simplifiedChinese = supportOfFontWith(charactersOf("zh_cn"));
    EXPECT_EQ(simplifiedChinese.supportOf(LanguageTag("zh-CN")), LANGUAGE_SUPPORT_FULL);
    EXPECT_EQ(simplifiedChinese.supportOf(LanguageTag("zh-TW")), LANGUAGE_SUPPORT_PARTIAL);

    // Any of the regions will do for a tag without one.
    FontLanguageSupport traditionalChinese = supportOfFontWith(charactersOf("zh_tw"));
    EXPECT_EQ(traditionalChinese.supportOf(LanguageTag("zh")), LANGUAGE_SUPPORT_FULL);
}

TEST_F(LanguageCoverage, LooksBeyondTheBasicPlane)
{
    // The first range ends at 0x2FFF and the second begins at 0x1F000, so the mathematical
    // alphabets from 0x1D400 are in neither.
    FontLanguageSupport support = supportOfFontWith({{0x2000, 0x2FFF}, {0x1F000, 0x1FFFF}});
    EXPECT_EQ(support.supportOf(LanguageTag("und-Zsye")), LANGUAGE_SUPPORT_FULL);
    EXPECT_EQ(support.supportOf(LanguageTag("und-Zmth")), LANGUAGE_SUPPORT_PARTIAL);
}
