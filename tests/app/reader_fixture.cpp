/*
 * Builds a reader in a temporary folder and plays the user's part in it. The constructor prepares
 * the engine, key maps and skin once; start() then makes a document window and opens a book, and
 * runs again at each restart with the same window manager and files. Input goes in through the
 * manager as commands, keys or touches, and settle() ends each of these calls, so a test sees the
 * finished state.
 */
#include "app/reader_fixture.h"

#include <filesystem>

#include "app/key_map_loading.h"
#include "bench/support/book_viewer.h"
#include "bench/support/png_file.h"
#include "core/setting_keys.h"
#include "dom/document.h"
#include "stream/open_path.h"
#include "support/data_files.h"

namespace {

// Fixed, because the page numbers used in tests depend on where the pages break.
constexpr int kFontSize = 42;

std::string paragraph(int chapter, int number)
{
    std::string text = "<p>Mark" + std::to_string(chapter) + "x" + std::to_string(number) + " ";
    // The last chapter links back to the first: 5 % 5 + 1 = 1.
    if (number == 1)
        text += "leads <a l:href=\"#c" + std::to_string(chapter % 5 + 1) + "\">onward</a>. ";
    text += "The river ran slowly past the old mill. Nobody in the village could remember who had built it, or when "
            "its wheel had turned for the last time. In the evening the swallows came.";
    return text + (chapter % 2 == 0 && number == 6 ? " So did a zebra.</p>" : "</p>");
}

} // namespace

// The title is inserted as it stands, so it must already be valid XML text, without a bare & or <.
std::string ReaderFixture::sampleBook(const std::string& title)
{
    std::string book = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>"
                       "<FictionBook xmlns:l=\"http://www.w3.org/1999/xlink\"><description><title-info>"
                       "<author><first-name>Ann</first-name><last-name>Author</last-name></author><book-title>" +
                       title + "</book-title><lang>en</lang></title-info></description><body>";
    for (int chapter = 1; chapter <= kChapters; ++chapter) {
        const std::string number = std::to_string(chapter);
        book += "<section id=\"c" + number + "\"><title><p>Chapter " + number + "</p></title>";
        for (int i = 1; i <= kParagraphs; ++i)
            book += paragraph(chapter, i);
        book += "</section>";
    }
    return book + "</body></FictionBook>";
}

ReaderFixture::ReaderFixture()
{
    // Set before the engine starts, so that its setup already sees the test's folder as the root.
    setenv("DRAVIK_ROOT", root.path().c_str(), 1);
    setUpEngine();

    const std::string keyMaps = dataFile("keymaps");
    const char* const keyMapDirs[] = {keyMaps.c_str(), nullptr};
    EXPECT_TRUE(loadKeyMaps(&wm, "keymaps.ini", keyMapDirs));
    wm.getSkinList().scanDirectory(nullptr, text32(dataFile("skins")));
    EXPECT_TRUE(wm.loadSkinByName(U"touch"));

    start(addBook("sample.fb2", sampleBook()));
}

ReaderFixture::~ReaderFixture()
{
    // Closing comes first because windows may still save their files, which needs the root in
    // place, and because they use the screen and manager, which are destroyed after this body.
    wm.closeAllWindows();
    unsetenv("DRAVIK_ROOT");
}

void ReaderFixture::start(const std::string& book)
{
    window = new V3DocViewWin(&wm, text32(dataFile("")));
    window->loadStyleSheet(text32(dataFile("fb2.css")));
    window->setNotesDir(text32(notesFolder));
    window->getProps()->readFromStream(LVOpenPathStream(text32(dataFile("zrq-defaults.ini")), OpenRead).get());
    // Comes after the defaults, which could replace it, and before the settings file, so that a
    // size saved in an earlier run still counts after a restart.
    window->getProps()->putInt(Setting::kFontSize, kFontSize);
    window->readSettingsFile(text32(settingsPath));
    // Loaded before the document, so that its record is there when the book opens.
    window->loadHistory(text32(historyPath));
    wm.activateWindow(window);
    EXPECT_TRUE(window->loadDocument(text32(book)));
    settle();
}

void ReaderFixture::restart(const std::string& book)
{
    // The window is replaced, so references taken from view() before this call must not be used
    // afterwards.
    wm.closeAllWindows();
    start(book);
}

void ReaderFixture::restartAfterPowerLoss()
{
    view().buildBlankDocument(); // a window without a book saves nothing
    restart();
}

std::string ReaderFixture::addBook(const std::string& name, const std::string& content)
{
    std::filesystem::create_directories(booksFolder);
    writeFile(booksFolder + name, content);
    return booksFolder + name;
}

void ReaderFixture::openBook(const std::string& name, const std::string& content)
{
    // Must happen while the view still holds the book that is being left.
    view().savePosition();
    EXPECT_TRUE(window->loadDocument(text32(addBook(name, content))));
    settle();
}

void ReaderFixture::command(int id, int parameter)
{
    wm.postCommand(id, parameter);
    settle();
}

void ReaderFixture::key(int code, int flags)
{
    wm.onKeyPressed(code, flags);
    settle();
}

void ReaderFixture::tap(Point point)
{
    swipe(point, point);
}

void ReaderFixture::swipe(Point from, Point to)
{
    for (const auto& [point, action] : {std::pair(from, ZRTOUCH_DOWN), std::pair(to, ZRTOUCH_UP)}) {
        wm.onTouch(point.x, point.y, action);
        // Lets the press take full effect before the release arrives.
        wm.processPostedEvents();
    }
    settle();
}

void ReaderFixture::longTap(Point point)
{
    for (const int action : {ZRTOUCH_DOWN, ZRTOUCH_DOWN_LONG, ZRTOUCH_UP}) {
        wm.onTouch(point.x, point.y, action);
        wm.processPostedEvents();
    }
    settle();
}

void ReaderFixture::settle()
{
    // Events come before drawing, as they may open, close or change windows.
    wm.processPostedEvents();
    wm.update(false);
}

std::string ReaderFixture::topText() const
{
    const ZRViewDialog* dialog = topAs<ZRViewDialog>();
    // Paragraph texts are parted by '|'; a top window of another kind gives an empty string.
    return dialog ? utf8(ldomXRange(dialog->getDocView()->document()->rootElement(), true).collectText('|'))
                  : std::string();
}

void ReaderFixture::savePicture(const std::string& path) const
{
    EXPECT_TRUE(savePng(*screen.getCanvas(), path));
}
