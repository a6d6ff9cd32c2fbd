// A touch screen with the shipped skin and key maps. Below the menus lies a window that notes the commands it gets.
#pragma once

#include <gtest/gtest.h>

#include <utility>
#include <vector>

#include "bench/support/book_viewer.h"
#include "gui/menu/menu.h"
#include "support/data_files.h"
#include "support/recording_screen.h"
#include "support/texts.h"

// The helpers that send input end in settle(), so a test can check windows, posted commands and
// the panel right after calling them.
class MenuFixture : public testing::Test {
protected:
    using Commands = std::vector<std::pair<int, int>>;
    enum Key { kPageBack = 24, kPageForward = 25, kUp = 103, kDown = 108, kBack = 158, kOk = 352 };

    // The members, wm among them, already exist when this body runs. Key maps and skin are loaded
    // before the first window is activated, and Ground goes in first so that it lies below the
    // menus.
    MenuFixture()
    {
        setUpEngine();
        EXPECT_TRUE(wm.getAccTables().openFromFiles(dataFile("keymaps/keydefs.ini").c_str(),
                                                    dataFile("keymaps/keymaps.ini").c_str()));
        wm.getSkinList().scanDirectory(nullptr, text32(dataFile("skins")));
        EXPECT_TRUE(wm.loadSkinByName(U"touch"));
        wm.activateWindow(new Ground(&wm, posted));
    }

    template <class Menu>
    Menu& show(std::unique_ptr<Menu> menu)
    {
        // Taken before release(), which leaves the pointer empty and hands the menu to the window
        // manager.
        Menu& shown = *menu;
        wm.activateWindow(menu.release());
        settle();
        return shown;
    }

    void settle()
    {
        // Events come first because they may open, close or change windows, and the update then
        // draws the outcome.
        wm.processPostedEvents();
        wm.update(false);
    }
    void command(int id, int param = 0)
    {
        wm.postCommand(id, param);
        settle();
    }
    void key(int code, int flags = KEY_FLAG_SHORT_PRESS)
    {
        wm.onKeyPressed(code, flags);
        settle();
    }
    void touch(Point point, int action)
    {
        wm.onTouch(point.x, point.y, action);
        settle();
    }
    void tap(Point point)
    {
        touch(point, ZRTOUCH_DOWN);
        touch(point, ZRTOUCH_UP);
    }
    void turnScreen()
    {
        // Width and height change places, and the orientation goes on to the next of four, from 3
        // back to 0.
        wm.reconfigure(screen.getHeight(), screen.getWidth(), (wm.getOrientation() + 1) % 4);
        settle();
    }

    // Of the menu on top. In the upper half of the row, where no button of its own lies.
    Point onRow(int index) const
    {
        // The index counts through the whole menu and not from the top of the page, so the row has
        // to be on the page that is showing.
        const Rect row = top()->getRowRect(index);
        return {row.width() / 2, row.top + row.height() / 4};
    }
    void tapRow(int index) { tap(onRow(index)); }
    void tapRowButton(int index, bool right)
    {
        const Rect row = top()->getRowRect(index);
        // The right and bottom edges lie just outside a rectangle, hence the - 1 to touch its last
        // pixel.
        tap({right ? row.right - 1 : row.left, row.bottom - 1});
    }
    void tapBack() { tap({60, 60}); }
    void tapDone() { tap({screen.getWidth() - 60, 60}); }
    void tapNextSettingsPage() { tap({screen.getWidth() - 60, screen.getHeight() - 40}); }

    // Null when the top window is not a menu, for instance when only Ground is left. The row
    // helpers need a menu on top.
    ZRMenu* top() const { return dynamic_cast<ZRMenu*>(wm.getTopVisibleWindow()); }

    // True when the panel shows what drawing everything anew would show.
    bool panelIsUpToDate()
    {
        // The pixels must be copied before the full update, which draws over them. Afterwards the
        // panel is freshly drawn, whatever the answer.
        const std::vector<uint8_t> before = shownPixels();
        wm.update(true);
        return before == shownPixels();
    }

    // Declared ahead of wm and so destroyed after it, because Ground keeps a reference to this
    // list and wm a pointer to the screen.
    Commands posted;
    RecordingScreen screen{1072, 1448};
    ZRGUIWindowManager wm{&screen};

private:
    class Ground : public ZRGUIWindowBase {
    public:
        Ground(ZRGUIWindowManager* wm, Commands& posted) : ZRGUIWindowBase(wm), _posted(posted) {}
        void draw() override { canvas().fillRectangle(_rect, 0xAAAAAA); }
        bool onCommand(int command, int param) override
        {
            _posted.emplace_back(command, param);
            // Reports the command as handled, whatever it is.
            return true;
        }

    private:
        Commands& _posted;
    };

    std::vector<uint8_t> shownPixels() const
    {
        // Copies the buffer as one block from its first row on, so the rows have to lie one after
        // another.
        const LVDrawBuf& shown = screen.shown();
        return {shown.rowPointer(0), shown.rowPointer(0) + shown.rowBytes() * shown.bufferHeight()};
    }
};
