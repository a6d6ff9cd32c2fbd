/*
 * Feeds the guesser short sentences and, where the shared files are present, one page for each
 * language, and expects a language tag, or an empty one when the text gives too little to go by.
 */
#include "style/language/language_guess.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "style/language/text_language.h"
#include "support/shared_files.h"
#include "support/texts.h"

TEST(LanguageGuess, KnowsALanguageByItsSmallWords)
{
    const std::pair<const Char32*, const char*> cases[] = {
        {U"Das ist nicht der Mann, von dem ich sprach, und er weiß es.", "de"},
        {U"Это не то, что он думал, и я не знаю, как быть.", "ru"},
        {U"L’homme qui est dans la rue ne dit pas que les autres…", "fr"},
        {U"Latin letters, yet no language: lorem ipsum dolor sit amet.", ""},
        {U"人人生而自由，在尊严和权利上一律平等。他们有理性。", "zh"},
        {U"你好，世界。", ""},
        {U"", ""},
    };
    for (const auto& [text, language] : cases)
        EXPECT_EQ(utf8(guessLanguage(text)), language);
}

TEST(LanguageGuess, KnowsOnePageOfEveryLanguage)
{
    SKIP_WITHOUT_SHARED_FILES();
    for (const auto& file : std::filesystem::directory_iterator(sharedFile("languages/declaration"))) {
        const String32 tag = text32(file.path().stem().string());
        // The file is named by region, while the guess is expected to name the script.
        const std::u32string_view language = tag.view() == U"zh-tw" ? U"zh-Hant" : tag.view();
        const String32 text = text32(readFile(file.path()));
        // Skips the first 500 characters; a shorter text would make substr throw.
        EXPECT_TRUE(langTagMatches(guessLanguage(text.view().substr(500, 1500)).view(), language)) << file.path();
    }
}
