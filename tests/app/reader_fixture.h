// The reader as it starts, without the device's own windows: the installed skin, key maps, stylesheets and defaults,
// and a document window on a small book. Its files, and the device's, lie in a folder of the test's own.
#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "app/commands.h"
#include "app/document_window.h"
#include "support/recording_screen.h"
#include "support/temporary_directory.h"
#include "support/texts.h"
#include "view/doc_view.h"

class ReaderFixture : public testing::Test {
protected:
    static constexpr int kChapters = 5;
    static constexpr int kParagraphs = 12; // in each

    // An FB2 book of some thirty pages. Chapter 2 is titled "Chapter 2" and has the id "c2"; its third paragraph begins
    // "Mark2x3 ", and its first one holds a link to the next chapter. The word "zebra" is in chapters 2 and 4 only.
    static std::string sampleBook(const std::string& title = "Sample");

    ReaderFixture();
    ~ReaderFixture() override;

    // Closes every window, as leaving the program does, and starts again on the book, from the same files.
    void restart(const std::string& bookPath);
    void restart() { restart(bookPath); }
    // The same, but nothing is saved first.
    void restartAfterPowerLoss();
    // Writes a file into the books' folder and gives its path.
    std::string addBook(const std::string& name, const std::string& content);
    void openBook(const std::string& name, const std::string& content); // in the window that is there

    // Each then handles all events that follow from it, drawing included.
    void command(int id, int parameter = 0);
    void key(int code, int flags = KEY_FLAG_SHORT_PRESS);
    void tap(Point point);
    void swipe(Point from, Point to);
    void longTap(Point point);
    void settle();

    LVDocView& view() const { return *window->getDocView(); }
    ZRGUIWindow* top() const { return wm.getTopVisibleWindow(); }
    template <class Window>
    Window* topAs() const // null for a window of another kind
    {
        return dynamic_cast<Window*>(top());
    }
    std::string topText() const;                     // all the text of the view dialog on top
    void savePicture(const std::string& path) const; // of the screen, as a PNG file to look at

    TemporaryDirectory root; // stands for the device's "/"
    const std::string settingsPath = root.file("mnt/ext1/system/config/zrq/zrq.ini");
    const std::string historyPath = root.file("mnt/ext1/system/state/zrq/.zrqhist");
    const std::string notesFolder = root.file("mnt/ext1/zrq_notes/");
    const std::string booksFolder = root.file("mnt/ext1/Books/");
    const std::string bookPath = booksFolder + "sample.fb2";

    RecordingScreen screen{1072, 1448, 8};
    ZRGUIWindowManager wm{&screen};
    V3DocViewWin* window = nullptr; // the manager's

private:
    void start(const std::string& bookPath);
};
