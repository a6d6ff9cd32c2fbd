/*
 * Checks hyphenation from the pattern files up to the method that a language tag ends up with.
 * Expected words are written with their hyphens: a test strips them, lets the method mark the bare
 * word and compares what comes back. Small XML and Palm files built in memory reach the edges of
 * the loader, while temporary folders and the shipped dictionaries exercise the list. The
 * manager's state is static and shared, so the fixture puts it back after each test.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>

#include "core/text/char_case.h"
#include "core/text/char_classes.h"
#include "style/language/hyph_dictionary.h"
#include "style/language/hyphenation_manager.h"
#include "style/language/tex_hyph.h"
#include "style/language/text_language.h"
#include "support/data_files.h"
#include "support/recording_log.h"
#include "support/temporary_directory.h"
#include "support/texts.h"

namespace {

using namespace std::string_literals;

// The word with a "-" at every break; "~" stands for a soft hyphen. Each character, and the hyphen, is 1 wide.
std::string hyphenated(HyphMethod& method, std::string_view word, uint16_t maxWidth = 1000)
{
    const String32 shown = text32(word);
    String32 text = shown;
    text.replaceChar('~', 0xAD);
    std::vector<uint16_t> widths(size_t(text.length()));
    std::iota(widths.begin(), widths.end(), 1);
    std::vector<uint16_t> flags(widths.size());
    method.markHyphenationPoints(text.data(), text.length(), widths.data(), flags.data(), 1, maxWidth);

    // Built from the word as it was written, so "~" stays visible; a flag on character i puts the
    // hyphen after it.
    String32 result;
    for (int i = 0; i < shown.length(); ++i) {
        result += shown[i];
        if (flags[size_t(i)] == CHARFLAG_HYPHENATION)
            result += U'-';
    }
    return utf8(result);
}

std::string withoutHyphens(std::string word)
{
    std::erase(word, '-');
    return word;
}

std::string patternFile(const std::string& patterns,
                        const std::string& description = R"(title="T" lang="xx" lefthyphenmin="1" righthyphenmin="1")")
{
    return R"(<?xml version="1.0" encoding="UTF-8"?><h><HyphenationDescription )" + description + "/>" + patterns +
           "</h>";
}

// One record: the character in four bytes, its code in two, the digits, 512 zero bytes, then the
// size of the patterns in two bytes, the high one zero, which limits them to 255 bytes.
std::string palmRecord(char character, char code, const std::string& digits, const std::string& patterns)
{
    return std::string{character, 0, 0, 0, code, 0} + digits + std::string(512, '\0') +
           std::string{0, char(patterns.size())} + patterns;
}

// "b1" and "ba1c", which uses a code of the last record.
std::string palmDictionary()
{
    // The number of records, 3, stands at offset 76 (60 + 8 + 8). In the record of b, the byte 3
    // is a length, 2 1 3 are the codes of b, a and c, and 0010 are the digits around them: "ba1c".
    // The next entry claims seven letters with three bytes left and is not counted. The literals
    // are split there because an octal escape takes up to three digits and would swallow the
    // zeros.
    return std::string(60, '\0') + "HypHAlR4" + std::string(8, '\0') + "\0\3"s + std::string(3 * 8 + 2, '\0') +
           palmRecord('a', 1, "00", "") +
           palmRecord('b', 2, "01",
                      "\3\2\1\3"
                      "0010"
                      "\7cut") +
           palmRecord('c', 3, "00", "");
}

class Hyphenation : public testing::Test {
protected:
    // Runs even when an ASSERT ends a test early, so no dictionary, minimum or main language leaks
    // into the next test, which may rely on starting with none set up.
    ~Hyphenation() override
    {
        HyphenationManager::shutdown();
        HyphenationManager::setLeftMinimum(0);
        HyphenationManager::setRightMinimum(0);
        HyphenationManager::setHonourSoftHyphens(false);
        TextLanguageManager::applyHyphenationDictionary(kDefaultHyphDictionaryId);
        TextLanguageManager::setMainLanguage(U"en");
    }

    static bool setUp(const std::string& folder) { return HyphenationManager::setupDictionaries(text32(folder + "/")); }
    static HyphDictionaryList& list() { return *HyphenationManager::dictionaryList(); }
    static HyphMethod& methodOf(const Char32* tag) { return TextLanguageConfig(tag).hyphMethod(); }
    static std::string mainMethod() { return utf8(TextLanguageManager::getMainHyphMethod()->id()); }
};

} // namespace

TEST_F(Hyphenation, WordsBreakAsTheirLanguagesWant)
{
    ASSERT_TRUE(setUp(dataFile("hyph")));
    // The rows also cover tags that narrow or rename a language ("de-AT", "ger"), a word that must
    // stay whole ("present"), capitals, and Romanian with a comma or a cedilla below the t.
    const std::pair<const Char32*, const char*> cases[] = {
        {U"en", "hy-phen-ation"},
        {U"en", "As-so-ciate"},
        {U"en", "ta-ble"},
        {U"en", "present"},
        {U"en-GB", "know-ledge"},
        {U"en-US", "knowl-edge"},
        {U"de-AT", "Sil-ben-tren-nung"},
        {U"de", "Über-ra-schung"},
        {U"ger", "schwar-ze"},
        {U"de", "un-glück-lich"},
        {U"fr", "bi-blio-thèque"},
        {U"es", "ca-rre-te-ra"},
        {U"es", "pró-xi-ma"},
        {U"it", "pa-stic-ce-ria"},
        {U"pt-BR", "pa-la-vra"},
        {U"nl", "let-ter-greep"},
        {U"pl", "Źró-dło"},
        {U"cs", "ČES-KÉ-HO"},
        {U"ro", "Ști-in-ță"},
        {U"ro", "via-ţa"},
        {U"sv", "av-stav-ning"},
        {U"no", "kjær-lig-het"},
        {U"hu", "el-vá-lasz-tás"},
        {U"el", "Άν-θρω-πος"},
        {U"el", "κά-τι"},
        {U"fi", "kir-jas-to"},
        {U"et", "raa-ma-tu-ko-gu"},
        {U"tr", "öğ-ret-men-ler"},
        {U"ru", "до-сто-ин-ство"},
        {U"ru", "ПЕ-РЕ-НОС"},
        {U"ru", "се-рьёз-ный"},
        {U"uk", "Ґу-дзик"},
        {U"sr", "Љу-ба-зан"},
    };
    for (const auto& [tag, word] : cases)
        EXPECT_EQ(hyphenated(methodOf(tag), withoutHyphens(word)), word);
}

TEST_F(Hyphenation, EveryShippedDictionaryLoadsAndCanBeChosen)
{
    const RecordingLog log(ZRLog::WARN);
    ASSERT_TRUE(setUp(dataFile("hyph")));
    EXPECT_EQ(mainMethod(), "hyph-en-us.pattern");
    EXPECT_GE(list().count(), 3 + 38);
    // The first three entries are the built-in methods, so the files start at 3. Each must be
    // reached through its own language tag, which fails if two files claim the same one; titles
    // must rise strictly, which rules out duplicates.
    for (int i = 3; i < list().count(); ++i) {
        const HyphMethod& method = methodOf(list()[i].language.data());
        EXPECT_EQ(utf8(method.id()), utf8(list()[i].id));
        EXPECT_GT(method.patternCount(), 150) << utf8(method.id());
        EXPECT_TRUE(i == 3 || list()[i - 1].title < list()[i].title);
    }
    EXPECT_EQ(log.lines(), std::vector<std::string>());
}

TEST_F(Hyphenation, WordsOfTheShippedAlphabetsAreFoundWholeAndLowerCased)
{
    const std::u32string capitals = U"ȘȚҐČŚŁŐŽŸÄЁІЇЎЉЯΆΈΌΏΩ";
    std::u32string small = capitals;
    std::ranges::transform(small, small.begin(), lowerCaseChar);
    EXPECT_EQ(utf8(small.c_str()), "șțґčśłőžÿäёіїўљяάέόώω");

    const std::u32string word = capitals + small;
    int start = 0, end = 0;
    bool hasRtl = false;
    // Starts inside the word, at index 10, so the span has to grow both ways; a character not
    // known as a letter would cut it short of all 42.
    locateWordSpan(word.data(), int(word.size()), 10, start, end, hasRtl);
    EXPECT_EQ(end - start, int(word.size()));
}

TEST_F(Hyphenation, PatternsHeedWidthMinimumsAndSoftHyphens)
{
    TexHyph method(U"test");
    // A digit belongs to the gap where it is written; an odd one allows a break, and the highest
    // wins. A space ties a pattern to the start or end of the word, so the 2 beats the 1 of "A1"
    // after a leading "ba" and before a final "x".
    ASSERT_TRUE(
        method.load(streamOf(patternFile("<pattern>A1</pattern><pattern> ba2</pattern><pattern>2x </pattern>"))));
    EXPECT_EQ(hyphenated(method, "abaabax"), "a-ba-a-bax");
    EXPECT_EQ(hyphenated(method, "babaa"), "baba-a");
    // A break must leave room for the hyphen: the third letter ends at 3, and 3 + 1 just fits into
    // 4.
    EXPECT_EQ(hyphenated(method, "aaaaaa", 4), "a-a-a-aaa");
    EXPECT_EQ(hyphenated(method, "a~aa"), "a~aa");
    EXPECT_EQ(hyphenated(method, "c~caca"), "c~ca-ca");
    EXPECT_EQ(hyphenated(method, std::string(3000, 'a'), 3000).size(), 3000u + 2045);

    HyphenationManager::setHonourSoftHyphens(true);
    // A soft hyphen that fits now replaces the patterns. In the next check it would need 4 + 1
    // where 3 are allowed, so the patterns are used after all.
    EXPECT_EQ(hyphenated(method, "aaa~aa"), "aaa~-aa");
    EXPECT_EQ(hyphenated(method, "aaa~aa", 3), "a-a-a~aa");

    EXPECT_TRUE(HyphenationManager::setLeftMinimum(2) && HyphenationManager::setRightMinimum(3));
    // Refused values leave 2 and 3 in force, so six letters break only after the second and the
    // third. The second call is made too, since a false first result does not settle the "or".
    EXPECT_FALSE(HyphenationManager::setLeftMinimum(11) || HyphenationManager::setRightMinimum(-1));
    EXPECT_EQ(hyphenated(method, "aaaaaa"), "aa-a-aaa");
}

TEST_F(Hyphenation, PlainPatternsAndOthersMixInOneFile)
{
    TexHyph method(U"test");
    ASSERT_TRUE(method.load(streamOf(R"(<?xml version="1.0" encoding="UTF-8"?><hyphenation>
        <HyphenationDescription title="T" lang="xx" lefthyphenmin="1" righthyphenmin="1"/>
        <pattern>a1</pattern> <pattern>ä1</pattern> <pattern>&#98;1</pattern>
        <!-- <pattern>c1</pattern> --> <pattern>d1</pattern></hyphenation>)")));
    EXPECT_EQ(method.patternCount(), 4);
    EXPECT_EQ(hyphenated(method, "aäbcdx"), "a-ä-b-cd-x");
}

TEST_F(Hyphenation, MethodsWithoutADictionary)
{
    for (const char* word : {"but-ter", "father", "\"ba-na-na", "боль-шой", "a", "123456", "but-~ter", "abc"})
        EXPECT_EQ(hyphenated(HyphenationManager::algoHyph(), withoutHyphens(word)), word);
    EXPECT_EQ(hyphenated(HyphenationManager::algoHyph(), "bananas", 5), "ba-nanas");
    EXPECT_EQ(hyphenated(HyphenationManager::softHyphensHyph(), "ba~na~na", 6), "ba~-na~na");
}

TEST_F(Hyphenation, UnsoundPatternFilesAreRefused)
{
    const std::string pattern = "<pattern>a1</pattern>";
    for (const std::string& file : {""s, "a1b\nc2d\n"s, patternFile(""), patternFile(pattern, R"(title="T" lang="xx")"),
                                    patternFile(pattern, R"(lang="xx" lefthyphenmin="1" righthyphenmin="1")")})
        EXPECT_FALSE(TexHyph(U"test").load(streamOf(file))) << file;

    TexHyph method(U"test");
    EXPECT_TRUE(method.load(streamOf(patternFile("<pattern>1" + std::string(35, 'a') + "1</pattern><pattern>1" +
                                                 std::string(36, 'a') + "</pattern>"))));
    EXPECT_EQ(method.patternCount(), 1);
    EXPECT_EQ(method.maxOverflowSize(), 36);
}

TEST_F(Hyphenation, APalmDatabaseLoadsOnlyWhenWhole)
{
    const std::string file = palmDictionary();
    TexHyph method(U"test");
    ASSERT_TRUE(method.load(streamOf(file)));
    EXPECT_EQ(method.patternCount(), 2);
    EXPECT_EQ(hyphenated(method, "aabacc"), "aab-a-cc");
    // The file is 1682 bytes long, so the last cut, at 1680, takes only the two size bytes that
    // end the last record; even that must be refused.
    for (size_t length = 0; length < file.size(); length += 7)
        EXPECT_FALSE(TexHyph(U"test").load(streamOf(file.substr(0, length)))) << length;
}

TEST_F(Hyphenation, TheListHoldsTheSoundFilesOfItsDirectory)
{
    const TemporaryDirectory folder;
    const std::string pattern = "<pattern>a1</pattern>";
    writeFile(folder.file("a.pattern"), patternFile(pattern));
    // The spaces push title and language 5000 bytes into the file, so a look at its beginning
    // alone would miss them.
    writeFile(folder.file("b.pattern"), patternFile(pattern, std::string(5000, ' ') + R"(title="Late" lang="ru-RU"
                                                    lefthyphenmin="1" righthyphenmin="1")"));
    writeFile(folder.file("c.pattern"), patternFile(pattern, R"(title="C" lang="c" lefthyphenmin="1")"));
    writeFile(folder.file("d.pattern"), "no XML");
    writeFile(folder.file("Polish_hyphen_(Palm).pdb"), palmDictionary());
    ASSERT_TRUE(setUp(folder.path()));

    std::string titles;
    for (int i = 0; i < list().count(); ++i)
        titles += utf8(list()[i].title) + ";";
    EXPECT_EQ(titles, "[No Hyphenation];[Algorithmic Hyphenation];[Soft-hyphens Hyphenation];Late;Polish (Palm);T;");
    EXPECT_EQ(mainMethod(), "@algorithm");
    EXPECT_EQ(utf8(methodOf(U"ru").id()), "b.pattern");
    EXPECT_EQ(methodOf(U"po").patternCount(), 2);

    // A listed file is still needed when its language is first used: while it is away there is no
    // hyphenation, but the miss is not remembered. Once loaded, the method lives on without its
    // file and also serves the tag in another case and with a region.
    std::filesystem::rename(folder.file("a.pattern"), folder.file("away"));
    EXPECT_EQ(utf8(methodOf(U"xx").id()), "@none");
    std::filesystem::rename(folder.file("away"), folder.file("a.pattern"));
    HyphMethod* loaded = &methodOf(U"xx");
    std::filesystem::remove(folder.file("a.pattern"));
    EXPECT_EQ(utf8(loaded->id()), "a.pattern");
    EXPECT_EQ(&methodOf(U"XX-yy"), loaded);
}

TEST_F(Hyphenation, TheChosenDictionaryDecidesTheMainMethod)
{
    EXPECT_EQ(mainMethod(), "@none");
    EXPECT_FALSE(setUp("/no/such/folder"));
    EXPECT_EQ(mainMethod(), "@algorithm");

    ASSERT_TRUE(setUp(dataFile("hyph")));
    EXPECT_EQ(utf8(methodOf(U"tlh").id()), "hyph-en-us.pattern");
    EXPECT_EQ(utf8(TextLanguageManager::getMainConfig()->tag()), "en-US");
    for (const char* id : {"@none", "@softhyphens", "hyph-de.pattern", "@algorithm"}) {
        // Switched on again in each round, because choosing a dictionary has to switch it off.
        TextLanguageManager::setEmbeddedLanguagesEnabled(true);
        EXPECT_TRUE(list().activate(text32(id)));
        EXPECT_EQ(utf8(list().getSelectedDictionary()->id), id);
        EXPECT_FALSE(TextLanguageManager::areEmbeddedLanguagesEnabled());
    }
    // An unknown id is refused and the last choice stays; it also decides for German while
    // embedded languages are off.
    EXPECT_FALSE(list().activate(U"gone.pattern"));
    EXPECT_EQ(utf8(TextLanguageConfig(U"de").hyphMethodInEffect().id()), "@algorithm");
}
