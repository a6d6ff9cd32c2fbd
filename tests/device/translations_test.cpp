// The catalogues and manuals that are installed with the reader.
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <regex>

#include "core/translation/translator.h"
#include "support/data_files.h"
#include "support/texts.h"

TEST(Translations, CataloguesHoldEveryTextOfTheSource)
{
    // The single quotes keep a tools folder with spaces in its path as one word for the shell. A
    // result of 0 means that the command ran and reported success.
    EXPECT_EQ(std::system("'" TOOLS_FOLDER "/translations' check"), 0) << "see tools/translations";
}

TEST(Translations, InstalledCataloguesAreRead)
{
    ZRMoFileTranslator russian;
    ASSERT_TRUE(russian.openMoFile(dataFile("i18n/ru.mo").c_str()));
    EXPECT_STREQ(russian.lookup("Bookmarks"), "Закладки");
    // The character 4 separates the context "Key" from the text "Left", as in gettext catalogues.
    EXPECT_STREQ(russian.lookup("Key\4Left"), "Влево");

    ZRMoFileTranslator english;
    ASSERT_TRUE(english.openMoFile(dataFile("i18n/en.mo").c_str()));
    // The English catalogue is no mere identity: this key gets a different text, while "Bookmarks"
    // comes back as it is.
    EXPECT_STREQ(english.lookup("90 `"), "90°");
    EXPECT_STREQ(english.lookup("Bookmarks"), "Bookmarks");
}

TEST(Translations, EveryLanguageHasAManualWhoseLinksLeadSomewhere)
{
    const std::regex link("href=\"#(\\w+)\"");
    for (const auto& catalogue : std::filesystem::directory_iterator(dataFile("i18n"))) {
        // "i18n/ru.mo" gives "ru", and so the manual "manual/zrq-manual-ru.fb2".
        const std::string language = catalogue.path().stem();
        const std::string manual = readFile(dataFile("manual/zrq-manual-" + language + ".fb2"));
        EXPECT_FALSE(manual.empty()) << language;
        for (std::sregex_iterator found(manual.begin(), manual.end(), link); found != std::sregex_iterator(); ++found)
            EXPECT_NE(manual.find("id=\"" + found->str(1) + "\""), std::string::npos) << language << found->str();
    }
}
