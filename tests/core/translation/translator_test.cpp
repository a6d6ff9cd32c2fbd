#include "core/translation/translator.h"

#include <gtest/gtest.h>

#include <fstream>

#include "core/text/string_convert.h"
#include "support/recording_log.h"
#include "support/temporary_directory.h"

namespace {

using Texts = std::vector<std::pair<std::string, std::string>>;

// A catalogue as msgfmt writes it.
std::string catalogue(const Texts& texts, bool isBigEndian)
{
    std::string header, strings;
    const auto number = [&](uint32_t value) {
        for (int i = 0; i < 4; ++i)
            header += char(value >> 8 * (isBigEndian ? 3 - i : i));
    };
    const uint32_t count = uint32_t(texts.size());
    const uint32_t stringsStart = 28 + 16 * count;
    for (uint32_t value : {0x950412DEu, 0u, count, 28u, 28 + 8 * count, 0u, 0u})
        number(value);
    for (auto part : {&Texts::value_type::first, &Texts::value_type::second}) {
        for (const auto& text : texts) {
            number(uint32_t((text.*part).size()));
            number(stringsStart + uint32_t(strings.size()));
            strings += text.*part + '\0';
        }
    }
    return header + strings;
}

const Texts kTexts = {{"", "Content-Type: text/plain"}, {"Table of contents", "Inhalt"}, {"Page", "Seite"}};

} // namespace

class Translator : public testing::Test {
protected:
    ~Translator() override
    {
        ZRI18NTranslator::installMain(nullptr);
        ZRI18NTranslator::installFallback(nullptr);
    }
    const char* file(const std::string& content)
    {
        std::ofstream(path, std::ios::binary) << content;
        return path.c_str();
    }

    const TemporaryDirectory directory;
    const std::string path = directory.file("texts");
};

TEST_F(Translator, ReadsCataloguesOfBothByteOrders)
{
    for (bool isBigEndian : {false, true}) {
        ZRMoFileTranslator translator;
        ASSERT_TRUE(translator.openMoFile(file(catalogue(kTexts, isBigEndian))));
        EXPECT_STREQ("Inhalt", translator.lookup("Table of contents"));
        EXPECT_STREQ("Seite", translator.lookup("Page"));
        EXPECT_STREQ("Quit", translator.lookup("Quit"));
        EXPECT_STREQ("zzz", translator.lookup("zzz"));
    }
}

TEST_F(Translator, RefusesWhatIsNoCatalogue)
{
    const std::string good = catalogue(kTexts, false);
    ZRMoFileTranslator translator;
    EXPECT_FALSE(translator.openMoFile("/nowhere.mo"));
    for (size_t length = 0; length < good.size(); ++length)
        ASSERT_FALSE(translator.openMoFile(file(good.substr(0, length)))) << length;
    for (size_t field = 0; field < 28 + 48; field += 4) {
        std::string damaged(good);
        damaged.replace(field, 4, "\xF0\xFF\xFF\xFF");
        const bool isRead = field == 4 || field == 20 || field == 24; // the revision and what's behind the header
        ASSERT_EQ(isRead, translator.openMoFile(file(damaged))) << field;
    }
}

TEST_F(Translator, FallsBackToTheMessage)
{
    EXPECT_STREQ("Page", translateUiText("Page"));

    auto main = ZRIniFileTranslator::create(file("\xEF\xBB\xBFPage=Seite\r\nQuit=\nBack=Zurück"));
    auto fallback = ZRIniFileTranslator::create(file("Quit=Fin\nPage=Page"));
    ASSERT_TRUE(main && fallback);
    ZRI18NTranslator::installMain(main.release());
    EXPECT_STREQ("Quit", translateUiText("Quit"));
    ZRI18NTranslator::installFallback(fallback.release());
    EXPECT_STREQ("Seite", translateUiText("Page"));
    EXPECT_STREQ("Fin", translateUiText("Quit"));
    EXPECT_STREQ("Open", translateUiText("Open"));
    EXPECT_TRUE(translateToString32("Back") == U"Zurück");
}

TEST_F(Translator, TellsOfALanguageFileWithoutTexts)
{
    RecordingLog log;
    EXPECT_EQ(nullptr, ZRIniFileTranslator::create(file("nothing here\n=value")));
    EXPECT_TRUE(log.has("ERROR Cannot load language resources from " + path));
}

TEST_F(Translator, RefusesACatalogueThatNamesOneTextManyTimes)
{
    Texts texts(100, {"a", "b"});
    texts[0].first = std::string(10000, 'x');
    std::string bytes = catalogue(texts, false);
    constexpr size_t kTable = 28, kRow = 8;
    for (size_t i = 1; i < texts.size(); ++i)
        bytes.replace(kTable + i * kRow, kRow, bytes.substr(kTable, kRow));
    const RecordingLog log;
    EXPECT_FALSE(ZRMoFileTranslator().openMoFile(file(bytes)));
    EXPECT_EQ(log.lines().size(), 1u);
}

TEST_F(Translator, AContextTellsMeaningsApartAndTheHeaderIsNeverShown)
{
    Texts texts = kTexts;
    texts.emplace_back("Key\4Page", "Bild");
    auto translator = std::make_unique<ZRMoFileTranslator>();
    ASSERT_TRUE(translator->openMoFile(file(catalogue(texts, false))));
    ZRI18NTranslator::installMain(translator.release());

    EXPECT_STREQ(translateInContext("Key", "Page"), "Bild");
    EXPECT_STREQ(translateInContext("Book", "Page"), "Page");
    EXPECT_STREQ(translateUiText(""), "");
}
