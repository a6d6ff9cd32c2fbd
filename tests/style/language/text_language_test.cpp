/*
 * Checks what a language tag decides: the quotes, whether the language is CJK, how far punctuation
 * hangs, and which config a node gets. The last two tests switch embedded languages on in the
 * static manager, which outlives a test, so they have to switch them off again before they end.
 */
#include "style/language/text_language.h"

#include <gtest/gtest.h>

#include "support/parsed_document.h"
#include "support/texts.h"

namespace {

// Two levels opened and closed, without the word joiners.
std::string nestedQuotes(TextLanguageConfig language)
{
    // Each call moves the nesting level, so the order matters: two opened, then two closed. The
    // mark comes first in an opening quote and second in a closing one, as the joiner stands on
    // the side of the text.
    std::u32string marks;
    marks += language.getOpeningQuote(true)[0];
    marks += language.getOpeningQuote(true)[0];
    marks += language.getClosingQuote(true)[1];
    marks += language.getClosingQuote(true)[1];
    return utf8(marks.c_str());
}

} // namespace

TEST(TextLanguage, QuotesFollowTheMostSpecificTag)
{
    // "dex" must not pass for "de", nor "jam" below for "ja"; an unknown tag gets the same quotes
    // as an empty one.
    const std::pair<const Char32*, const char*> cases[] = {
        {U"de-AT", "„‚‘“"}, {U"pt", "«“”»"},         {U"pt-BR", "“‘’”"}, {U"zh-Hant-TW", "「『』」"},
        {U"dex", "“‘’”"},   {U"ru#variant", "«„“»"}, {U"", "“‘’”"},      {U"sr-Latn", "„‘‘“"},
        {U"ger", "„‚‘“"},   {U"pt_BR", "“‘’”"},
    };
    for (const auto& [tag, marks] : cases)
        EXPECT_EQ(nestedQuotes(TextLanguageConfig(tag)), marks) << utf8(tag);
    EXPECT_TRUE(TextLanguageConfig(U"ZH-cn").isCjk());
    EXPECT_FALSE(TextLanguageConfig(U"jam").isCjk());
}

TEST(TextLanguage, PunctuationHangsByItsShape)
{
    struct Case {
        std::u32string text;
        bool lineEnd;
        int percent;
        bool notPunctuation;
    };
    const Case cases[] = {
        {U"«a", false, 50, false}, {U"«\u00A0", false, 20, false}, {U"«", false, 50, false}, {U" ›", true, 20, false},
        {U"a,", true, 70, false},  {U"a—", true, 20, false},       {U"aT", true, 5, true},   {U"Ja", false, 5, true},
        {U"aJ", true, 0, true},    {U"(a", false, 5, false},
    };
    const TextLanguageConfig language(U"fr");
    for (const Case& c : cases) {
        const int last = int(c.text.size()) - 1;
        // Starts as the opposite of what is expected, so the call has to write it.
        bool notPunctuation = !c.notPunctuation;
        // The last two arguments count the characters before and after the one that hangs; a lone
        // mark has 0 and 0.
        EXPECT_EQ(language.hangingPercentFor(c.lineEnd, notPunctuation, c.text.c_str(), c.lineEnd ? last : 0,
                                             c.lineEnd ? 0 : last),
                  c.percent)
            << utf8(c.text.c_str());
        EXPECT_EQ(notPunctuation, c.notPunctuation);
    }
}

TEST(TextLanguage, LangAttributesCountOnlyWhenEnabled)
{
    const auto document = parseXml("<body id='b'><div id='d' lang='fr'><p id='p' lang=''>text</p></div></body>");
    ldomNode* text = document->elementById(U"p")->firstChildNode();
    TextLanguageConfig* main = TextLanguageManager::getMainConfig();
    const uint32_t hash = TextLanguageManager::settingsHash();
    EXPECT_EQ(TextLanguageManager::getConfigForNode(text), main);
    EXPECT_EQ(TextLanguageManager::getConfigForLang(U"fr"), main);
    EXPECT_EQ(TextLanguageManager::langNodeIndexFor(text), 0);

    TextLanguageManager::setEmbeddedLanguagesEnabled(true);
    EXPECT_NE(TextLanguageManager::settingsHash(), hash);
    // The empty lang of the paragraph is passed over, and the nearest one that names a language is
    // the div's.
    EXPECT_EQ(utf8(TextLanguageManager::getConfigForNode(text)->tag()), "fr");
    EXPECT_EQ(TextLanguageManager::getConfigForNode(text), TextLanguageManager::getConfigForLang(U"fr"));
    EXPECT_EQ(TextLanguageManager::langNodeIndexFor(text), int(document->elementById(U"d")->dataIndex()));
    EXPECT_EQ(TextLanguageManager::getConfigForNode(document->elementById(U"b")), main);
    TextLanguageManager::setEmbeddedLanguagesEnabled(false);
}

TEST(TextLanguage, ABookThatInventsLanguagesGetsTheMainOne)
{
    TextLanguageManager::setEmbeddedLanguagesEnabled(true);
    // The number of configs is bounded: early tags keep one of their own, late ones get the main
    // one.
    for (int i = 0; i < 2000; ++i)
        TextLanguageManager::getConfigForLang(U"x" + String32::fromInt(i));
    TextLanguageConfig* main = TextLanguageManager::getMainConfig();
    EXPECT_NE(TextLanguageManager::getConfigForLang(U"x1"), main);
    EXPECT_EQ(TextLanguageManager::getConfigForLang(U"x1999"), main);
    TextLanguageManager::clearConfigs();
    TextLanguageManager::setEmbeddedLanguagesEnabled(false);
}
