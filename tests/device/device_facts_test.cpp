// What the reader makes of the device's own data: model and firmware, "devices.ini", the names of key actions.
#include <gtest/gtest.h>

#include "app/commands.h"
#include "app/device_model.h"
#include "core/translation/translator.h"
#include "device/ini_file.h"
#include "device/key_actions.h"
#include "device/services/device_apps.h"
#include "support/recording_log.h"
#include "support/texts.h"

namespace {

TEST(DeviceModel, NamesAreNormalised)
{
    const std::pair<const char*, const char*> cases[] = {
        {"Quorvel 100A", "100A"},
        {"QV100A", "100A"},
        {"Quorvel Reader (QV100a)", "100A"},
        {"Quorvel QV 200a", "200A"},
        {"(QV1) (QV300A)", "300A"},
        {"X (QV100A", "X(QV100A"},
        {"Quorvel", ""},
        {"quorvel 1", "QUORVEL1"},
        {nullptr, ""},
    };
    for (const auto& [name, number] : cases)
        EXPECT_STREQ(normalizeModelName(name).data(), number) << orUnknown(name);
}

TEST(DeviceModel, FirmwareTextsGiveTheirApi)
{
    const std::string tooLong = std::string(250, 'A') + ".6.11.1";
    const std::pair<const char*, unsigned> cases[] = {
        {"A100.6.11.20", 611},
        {"A.6.10.5", 610},
        {"A.6.9.5", 0},
        {"A.7.0.1", 611},
        {"A.B.C.6.10.1", 610},
        {"A.42949671.99.4294967295", 611},
        {"A.42949672.0.1", 0},
        {"A.6.11.4294967296", 0},
        {"A.6.11.00000000001", 0},
        {"6.11.5", 0},
        {".6.11.5", 0},
        {"A.6.100.1", 0},
        {"A.6.11.", 0},
        {"A.6.11.-1", 0},
        {"A.6.11.1x", 0},
        {tooLong.c_str(), 0},
        {tooLong.c_str() + 1, 611},
        {"", 0},
        {nullptr, 0},
    };
    for (const auto& [text, api] : cases)
        EXPECT_EQ(firmwareApi(text), api) << orUnknown(text);
}

TEST(DeviceModel, NeedsBothAKnownModelAndItsFirmware)
{
    EXPECT_TRUE(isSupportedDevice("Quorvel 400A", "U.6.10.1"));
    EXPECT_FALSE(isSupportedDevice("Quorvel 400A", "U.6.9.1"));
    EXPECT_FALSE(isSupportedDevice("Quorvel 500A", "U.6.11.1"));
    EXPECT_FALSE(isSupportedDevice(nullptr, nullptr));
}

std::string valueIn(std::string_view text, const char* section, const char* key)
{
    ZRQvIniFile file;
    EXPECT_TRUE(file.loadFromStream(*streamOf(text)));
    return utf8(file.getValue(section, key, "none"));
}

TEST(DeviceIniFile, ReadsTheValueOfASectionsKey)
{
    const std::pair<std::string_view, const char*> cases[] = {
        {"[s]\n k\t= a = é \n", "a = é"},
        {"[s]\r\n# k=1\r\n\r\nk=2\r\n", "2"},
        {"[s]\rk=1\rk=2\r", "2"},
        {"[s] rest\nk=1\n[t]\nk=2\n", "1"},
        {"[s\nk=1\n", "1"},
        {"[s]\nk=1\nk=2", "1"},
        {"[s]\nk=1\n[]\nk=2\n", "1"},
        {"[s]\nk=1\n[t]\n[s]\nj=2\n", "none"},
        {"k=1\n[s]\n", "none"},
        {"[ s]\nk=1\n", "none"},
        {"", "none"},
    };
    for (const auto& [text, value] : cases)
        EXPECT_EQ(valueIn(text, "s", "k"), value) << text;
}

TEST(DeviceIniFile, LogsWhatItSkips)
{
    const RecordingLog log(ZRLog::ERROR);
    EXPECT_EQ(valueIn("before\n[s]\nk=\n=x\n#note\nword\nk=1\n", "s", "k"), "1");
    EXPECT_EQ(log.lines(),
              (std::vector<std::string>{"ERROR Invalid property in line k=", "ERROR Invalid property in line =x",
                                        "ERROR Invalid property in line word"}));
    EXPECT_FALSE(ZRQvIniFile().load("/no/such.ini"));
    EXPECT_TRUE(log.has("ERROR cannot open ini file /no/such.ini"));
}

TEST(DeviceKeyActions, AreFoundByNameAndByCommand)
{
    EXPECT_EQ(keyActionNamed("@KA_volm").param, -3);
    EXPECT_EQ(keyActionNamed("@KA_tmgr").command, QV_CMD_FRONT_LIGHT_TOGGLE); // the later of two rows
    EXPECT_FALSE(keyActionNamed("@KA_what").doesSomething());
    EXPECT_STREQ(keyActionOf(DCMD_CHAPTER_STEP, 1).name, "@KA_nxse");
    EXPECT_FALSE(keyActionOf(DCMD_CHAPTER_STEP, 2).doesSomething());
}

TEST(DeviceSearchUrl, ABookChoosesNeitherTheSiteNorWhatAScriptSees)
{
    const struct {
        const char* book;
        const char* device;
        const char* word;
        const char* url;
    } cases[] = {
        {"pt-BR", "de", "R&D", "https://pt.example/?q=R%26D"},
        {"evil.org/#", "de", "$(x) é1", "https://de.example/?q=%24%28x%29%20%C3%A91"},
        {"-x", "", "a", "https://en.example/?q=a"},
    };
    const String32 before = interfaceLanguage;
    for (const auto& c : cases) {
        interfaceLanguage = text32(c.device);
        EXPECT_EQ(utf8(searchUrl(U"https://[LANG].example/?q=", text32(c.book), text32(c.word))), c.url);
    }
    interfaceLanguage = before;
}

} // namespace
