/*
 * Checks how a language tag is parsed, normalised and compared. Parsing accepts mixed case, either
 * separator, names and codes of two or three letters, and toString() gives back the short
 * canonical form. matchScore() then ranks two tags of the same language by script and region.
 */
#include "graphics/fonts/language_tag.h"

#include <gtest/gtest.h>

#include <span>

#include "graphics/fonts/orthographies.h"

TEST(LanguageTag, TakesTagsApart)
{
    struct Case {
        const char* text;
        bool valid;
        const char* language;
        const char* canonical;
    };
    // An invalid tag still keeps the parts that were understood: "es-419" leaves "es". An unknown
    // language becomes "und", while a text without any subtag leaves the language empty.
    const Case cases[] = {
        {"ru", true, "rus", "ru"},
        {"EN_us", true, "eng", "en-US"},
        {"sr_Latn_RS", true, "srp", "sr-Latn-RS"},
        {"zh--hant_TWN", true, "zho", "zh-Hant-TW"},
        {"ger", true, "deu", "de"},  // the bibliographic code
        {"aaa", true, "aaa", "aaa"}, // the first and the last row of the table
        {"zzj", true, "zzj", "zzj"},
        {"english", true, "eng", "en"}, // by name
        {"fr-belgium", true, "fra", "fr-BE"},
        {"ber_dz", true, "ber", "ber-DZ"}, // a group of languages
        {"und_zsye", true, "und", "und-Zsye"},
        {"xx", false, "und", "und"},
        {"en-Latx", false, "eng", "en"}, // four letters, and no script
        {"es-419", false, "spa", "es"},
        {"en-QQ-US", false, "eng", "en-US"}, // a good subtag does not make up for a bad one
        {"", false, "", ""},
        {"-_", false, "", ""},
    };
    for (const Case& c : cases) {
        LanguageTag tag(c.text);
        EXPECT_EQ(tag.valid, c.valid) << c.text;
        EXPECT_STREQ(tag.language.data(), c.language) << c.text;
        EXPECT_STREQ(tag.toString().data(), c.canonical) << c.text;
    }
}

TEST(LanguageTag, FillsTheFieldsFromTheCodeTables)
{
    // Albanian has different bibliographic and terminological codes, so mixing up the two fields
    // would show.
    LanguageTag tag("sq-latn-al");
    EXPECT_STREQ(tag.language2B.data(), "alb");
    EXPECT_STREQ(tag.language2T.data(), "sqi");
    EXPECT_STREQ(tag.languageName.data(), "Albanian");
    EXPECT_STREQ(tag.scriptAlias.data(), "Latin");
    EXPECT_EQ(tag.scriptNumber, 215);
    EXPECT_STREQ(tag.region3.data(), "ALB");
    EXPECT_STREQ(tag.regionName.data(), "Albania");
    EXPECT_EQ(tag.regionNumber, 8);
}

TEST(LanguageTag, ScoresTheSameLanguageByScriptAndRegion)
{
    struct Case {
        const char* a;
        const char* b;
        int score;
    };
    // The same language counts 100. Equal scripts add 10 and different ones take 10 away; regions
    // do the same with 1. A part that one tag lacks changes nothing, so "sr-Cyrl-ME" against
    // "sr-Latn-RS" is 100 - 10 - 1 = 89.
    const Case cases[] = {
        {"ru", "uk", 0},
        {"sr", "sr-Latn-RS", 100},
        {"sr-Latn", "sr-Latn-RS", 110},
        {"sr-Cyrl", "sr-Latn", 90},
        {"zh-TW", "zh_tw", 101},
        {"zh-TW", "zh_cn", 99},
        {"sr-Cyrl-ME", "sr-Latn-RS", 89},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(LanguageTag(c.a).matchScore(LanguageTag(c.b)), c.score) << c.a << " " << c.b;
        // The score must not depend on which tag is asked.
        EXPECT_EQ(LanguageTag(c.b).matchScore(LanguageTag(c.a)), c.score) << c.b << " " << c.a;
    }
}

// An orthography whose tag is not understood would never be found.
TEST(LanguageTag, KnowsTheTagOfEveryOrthography)
{
    for (const Orthography& orthography : std::span(kOrthographies, kOrthographyCount))
        EXPECT_TRUE(LanguageTag(orthography.tag).valid) << orthography.tag;
}
