// Where the reader's own windows call on the device's: context menus, the version, the lock.
#include "app/commands.h"
#include "core/version.h"
#include "dravik.h"
#include "support/reader_run.h"
#include "view/doc_view_commands.h"

namespace {

class DeviceMenus : public testing::Test {
protected:
    // A tap in the middle of the page does the action.
    ReaderRun run(const std::string& action, const std::string& script)
    {
        device.write("/mnt/ext1/system/config/zrq/zrq.ini", "app.tapzone.action.tap.5=" + action + "\n");
        const ReaderRun result = device.run(book, "tap 536 700\n" + script);
        EXPECT_TRUE(result.succeeded());
        return result;
    }
    bool hasBookmark() const
    {
        return device.read("/mnt/ext1/system/state/zrq/.zrqhist").find("<mark kind=\"1\"") != std::string::npos;
    }

    Device device;
    const std::string book = device.write("/mnt/ext1/Books/a.html", "<html><body><p>Some words.</p></body></html>");
};

TEST_F(DeviceMenus, ABookmarkIsSetAndDeletedFromTheContextMenuOfItsRow)
{
    const auto choose = [&](int command) { run("BOOKMARKS", "long 536 200\n answer " + std::to_string(command)); };
    choose(DCMD_SHORTCUT_MARK_SAVE);
    EXPECT_TRUE(hasBookmark());
    run("BOOKMARKS", "long 536 200\n cancel");
    EXPECT_TRUE(hasBookmark());
    choose(QV_CMD_DELETE_ITEM);
    EXPECT_FALSE(hasBookmark());
}

TEST_F(DeviceMenus, TheLastRowOfTheSettingsTellsTheVersion)
{
    const std::string chooseLast = "key " + std::to_string(DK_KEY_UP) + "\n key " + std::to_string(DK_KEY_OK) + "\n";
    const ReaderRun result = run("SETTINGS", chooseLast + chooseLast + "timer Version\n answer 1");
    EXPECT_TRUE(result.logged(std::string("dialog 1|Version|Lorivanter ") + kApplicationVersion));
}

TEST_F(DeviceMenus, TheDeviceIsLockedOnlyAfterTheTouchHasEnded)
{
    const ReaderRun result = run("QV_LOCK_DEVICE", "note lifted\n timer LockDevice");
    EXPECT_EQ(result.lines("call LockDevice").size(), 1u);
    EXPECT_TRUE(result.after("note lifted").logged("call LockDevice"));
}

} // namespace
