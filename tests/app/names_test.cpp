/*
 * Checks the names shown for commands and keys, and the actions that settings assign to tap zones.
 * The name tests run with a translator that marks what passes through it, so an expected text also
 * tells how it was looked up: brackets mean a plain lookup, no brackets a text that was found with
 * a context or came from elsewhere.
 */
#include <gtest/gtest.h>

#include "app/command_names.h"
#include "app/commands.h"
#include "app/key_names.h"
#include "app/tap_actions.h"
#include "core/translation/translator.h"
#include "dravik.h"

namespace {

// Puts every text in brackets, but knows only "Left" among those with a context.
class BracketingTranslator : public ZRI18NTranslator {
    const char* lookup(const char* message) const override
    {
        const std::string text = message;
        // A context is joined to its message by \x04, as in gettext. Such a text comes back
        // unchanged, which stands for "no translation", except for "Left".
        _last = text == "Key\x04Left" ? "links" : text.find('\x04') != text.npos ? text : "[" + text + "]";
        return _last.c_str();
    }

    // Keeps the returned pointer valid until the next lookup.
    mutable std::string _last;
};

class Names : public testing::Test {
protected:
    Names() { ZRI18NTranslator::installMain(new BracketingTranslator); }
    // Takes the brackets away again for tests that follow.
    ~Names() override { ZRI18NTranslator::installMain(nullptr); }
};

TEST_F(Names, OfCommandsDependOnTheParameter)
{
    const std::tuple<int, int, std::string> cases[] = {
        {DCMD_STEP_PAGES_BACK, 0, "[Previous Page]"},       {DCMD_STEP_PAGES_BACK, 1, "[Back by page] (1)"},
        {DCMD_CHAPTER_STEP, -1, "[Previous Chapter]"},      {ACMD_MAIN_MENU, 0, "[Main menu]"},
        {DCMD_TO_SCREEN_INDEX, 5, "[Unknown command] (5)"}, {ACMD_DLG_SELECT, 0, "Ok"},
        {ACMD_DICTIONARY, 0, GetLangText("@Dictionary")},   {QV_CMD_VOLUME, 3, GetLangText("@KA_volp")},
    };
    for (const auto& [command, parameter, name] : cases)
        EXPECT_EQ(getCommandName(command, parameter).view(), name);
}

TEST_F(Names, OfKeys)
{
    const std::pair<int, std::string> cases[] = {
        {'7', "'7'"},     {',', "?"},        {0xFFAB, "'+'"},   {0xFF52, "[Up]"},
        {'0' + 256, "?"}, {0xFF51, "links"}, {0xFF53, "Right"}, {25, GetLangText("@Key_next")},
    };
    for (const auto& [key, name] : cases)
        EXPECT_EQ(getKeyName(key).view(), name);
    EXPECT_EQ(getKeyNameWithLong('7', true).view(), "[Long] '7'");
}

TEST(TapActions, DefaultsFillOnlyTheGapsAndUnknownNamesDoNothing)
{
    const PropsHandle settings = createEmptyProps();
    settings->putCharsText("app.tapzone.action.tap.5", "QV_LOCK_DEVICE");
    settings->putCharsText("app.tapzone.action.tap.6", "page_down");
    setDefaultTapZoneActions(settings);

    const auto action = [&](int zone, bool isLong) {
        // Starts at -1 so that an output left unwritten differs from the 0 of no action.
        std::pair result{-1, -1};
        getTapZoneAction(zone, settings, isLong, result.first, result.second);
        return result;
    };
    EXPECT_EQ(action(4, false), std::pair(102, 1));
    EXPECT_EQ(action(4, true), std::pair(102, 10));
    EXPECT_EQ(action(5, false), std::pair(6230, 0));
    // Only the short tap of zone 5 was set beforehand, so its long tap still gets a default.
    EXPECT_EQ(action(5, true), std::pair(202, 0));
    EXPECT_EQ(action(6, false), std::pair(0, 0));
}

} // namespace
