// The document window and its files: settings, history and stylesheets.
#include <filesystem>

#include <sys/wait.h>
#include <unistd.h>

#include "app/reader_fixture.h"
#include "core/files.h"
#include "core/setting_keys.h"
#include "gui/menu/menu.h"
#include "support/data_files.h"
#include "support/recording_log.h"

namespace fs = std::filesystem;

namespace {

// Helpers for tests that look at what reaches the settings and history files and what a restarted
// reader makes of it.
class DocumentFiles : public ReaderFixture {
protected:
    void change(const char* key, const char* value)
    {
        // The value goes into the window's editable copy of the settings first. The command then
        // applies the copy and writes it to the settings file, so a restart right after change()
        // finds it.
        window->refreshPropCopies()->putCharsText(key, value);
        command(ACMD_SAVE_SETTINGS);
    }
    std::string setting(const char* key) const { return utf8(window->getProps()->textOr(key, "")); }

    // The file that the book's text is set with.
    std::string sheetFor(const std::string& name, const std::string& content)
    {
        // Has to exist before the book is opened, since the choice of the sheet is known only from
        // the log.
        const RecordingLog log(ZRLog::INFO);
        openBook(name, content);
        constexpr std::string_view kUsing = "INFO Using style sheet from ";
        std::string sheet;
        // The last matching line wins, and the result is empty if no sheet was logged.
        for (const std::string& line : log.lines())
            sheet = line.starts_with(kUsing) ? line.substr(kUsing.size()) : sheet;
        return sheet;
    }
};

// Another reader that has read the file, and now moves PATH.new over it. Returns when it has the lock.
pid_t replaceUnderLock(const std::string& path)
{
    // The child sends a byte through this pipe once it holds the lock, so the parent cannot start
    // its own save too early. The caller has to wait for the returned process.
    int start[2];
    EXPECT_EQ(pipe(start), 0);
    const pid_t child = fork();
    if (child == 0) {
        const DirectoryLock lock(text32(path));
        (void)!write(start[1], "x", 1);
        // Keeps the lock long enough for the parent's save to run into it. A save that did not
        // wait would write first and then be replaced by the rename.
        usleep(200'000);
        fs::rename(path + ".new", path);
        // Leaves without running the destructors and exit handlers that the child has inherited
        // from the test, which still needs its files. The lock ends with the process.
        _exit(0);
    }
    char signal;
    EXPECT_EQ(read(start[0], &signal, 1), 1);
    close(start[0]);
    close(start[1]);
    return child;
}

// -- the place --------------------------------------------------------------------------------------------------------

TEST_F(DocumentFiles, ClosingTheBookKeepsThePlaceEvenUnderAnOpenDialog)
{
    command(ACMD_GO_PAGE, 7);
    window->showDocumentInfo();
    // Given to the window directly, because command() would reach the dialog on top of it.
    window->onCommand(ACMD_CLOSE_BOOK, 0);
    EXPECT_EQ(wm.getWindowCount(), 0);
    EXPECT_EQ(mainDocumentWindow, nullptr);
    restart();
    EXPECT_EQ(view().currentPageIndex(), 6);
}

TEST_F(DocumentFiles, ThePlaceOutlastsFontChangesAndRestarts)
{
    command(ACMD_GO_PAGE, 9);
    const String32 text = view().pageText();
    // Two steps up and two down end at the first font size, so the page must show the same text
    // again. Restarting after every step would reveal a place that drifts a little with each save.
    for (const int step : {DCMD_FONT_STEP_UP, DCMD_FONT_STEP_UP, DCMD_FONT_STEP_DOWN, DCMD_FONT_STEP_DOWN}) {
        command(step);
        const int size = view().fontSize();
        restart();
        EXPECT_EQ(view().fontSize(), size);
    }
    EXPECT_EQ(utf8(view().pageText()), utf8(text));
}

TEST_F(DocumentFiles, ADamagedHistoryGivesWayToItsCopyAndNeverBecomesTheCopy)
{
    command(ACMD_GO_PAGE, 5);
    command(DCMD_SAVE_HISTORY);
    const std::string good = readFile(historyPath);

    // An empty file, one that stops halfway and one full of zero bytes. Each has to lead back to
    // the copy, which holds index 4.
    for (const std::string& damaged : {std::string(), good.substr(0, good.size() / 2), std::string(4096, '\0')}) {
        writeFile(historyPath + ".bak", good);
        writeFile(historyPath, damaged);
        restartAfterPowerLoss();
        EXPECT_EQ(view().currentPageIndex(), 4);

        command(ACMD_GO_PAGE, 8);
        ASSERT_TRUE(window->saveHistory());
        // The first save replaces the damaged file but must leave the good copy alone. Only the
        // second save, which finds a sound file, may turn that one into the copy.
        EXPECT_EQ(readFile(historyPath + ".bak"), good);
        const std::string mended = readFile(historyPath);
        ASSERT_TRUE(window->saveHistory());
        EXPECT_EQ(readFile(historyPath + ".bak"), mended);
    }
}

TEST_F(DocumentFiles, ASettingsFileThatWasCutShortGivesWayToItsCopy)
{
    change(Setting::kMarginLeft, "91");
    change(Setting::kMarginRight, "92");
    const std::string good = readFile(settingsPath);
    // Puts a sound copy next to the given settings file, restarts and returns the left and right
    // margins that the reader ends up with.
    const auto settingsAfter = [&](const std::string& file) {
        writeFile(settingsPath + ".bak", good);
        writeFile(settingsPath, file);
        restartAfterPowerLoss();
        return setting(Setting::kMarginLeft) + " " + setting(Setting::kMarginRight);
    };
    // Points just behind the value 91, before its line break.
    const size_t leftEnd = good.find("=91\r\n") + 3;
    // Cut within the value, between the two characters of the line break, within a name or right
    // after an equals sign. In each case both margins must come from the copy.
    for (const size_t length : {leftEnd - 1, leftEnd + 1, good.find("=", good.size() / 3), good.find("=92") + 1})
        EXPECT_EQ(settingsAfter(good.substr(0, length)), "91 92") << length;
    EXPECT_EQ(settingsAfter(good.substr(0, leftEnd - 1) + std::string(512, 0)), "91 92"); // as FAT leaves it

    // Written or changed by hand, without an end to the last line.
    const std::string left = std::string(Setting::kMarginLeft) + "=";
    // Only the left margin is compared, as this file says nothing about the right one.
    EXPECT_EQ(settingsAfter(left + "9").substr(0, 2), "9 ");
    // The same setting stands twice here, and the later line wins.
    EXPECT_EQ(settingsAfter(good + left + "7"), "7 92");
    // The last line is complete except for its line break, so the file counts as edited and the
    // copy must not bring the deleted lines back.
    EXPECT_NE(settingsAfter(good.substr(0, leftEnd)), "91 92"); // the rest was deleted
    // Drops the line break and one character of the last value. The changed margin shows that this
    // is no cut piece of the copy, so the edit is kept.
    std::string edited = good.substr(0, good.size() - 3);       // the last value is shorter
    edited.replace(leftEnd - 2, 2, "55");
    EXPECT_EQ(settingsAfter(edited), "55 92");
}

TEST_F(DocumentFiles, AHistoryThatCannotBeReadIsToldAndNeverWrittenOver)
{
    command(ACMD_GO_PAGE, 8);
    command(DCMD_SAVE_HISTORY);
    const std::string stored = readFile(historyPath);
    fs::remove(historyPath);
    fs::remove(historyPath + ".bak");
    // Opening a link to itself fails, yet the name exists. That separates a history that cannot be
    // read from one that is not there.
    fs::create_symlink(historyPath, historyPath); // no call gets anything out of it

    testing::internal::CaptureStderr();
    restartAfterPowerLoss();
    EXPECT_NE(testing::internal::GetCapturedStderr().find("Could not read your places"), std::string::npos);
    command(ACMD_GO_PAGE, 2);
    // Writing now could destroy places that the reader has merely failed to load, so the save is
    // refused and the link stays.
    EXPECT_FALSE(window->saveHistory());
    EXPECT_TRUE(fs::is_symlink(historyPath));

    fs::remove(historyPath);
    writeFile(historyPath, stored);
    EXPECT_TRUE(window->saveHistory());
    // The stored place was index 7 and the present one is index 1. The save keeps both by turning
    // the stored one into a bookmark, which the next lines follow.
    const auto& marks = view().currentHistoryRecord()->bookmarks; // the way back to the stored place
    ASSERT_EQ(marks.count(), 1);
    view().goToShortcutBookmark(marks[0]->shortcut);
    EXPECT_EQ(view().currentPageIndex(), 7);
}

TEST_F(DocumentFiles, TwoReadersKeepWhatEachOtherSaves)
{
    const std::string other = addBook("other.fb2", sampleBook("Other"));
    command(ACMD_GO_PAGE, 5);
    change(Setting::kMarginLeft, "90");

    // A second reader in the same process with its own view and settings. It reads the files
    // before the later saves, so what it knows becomes outdated.
    V3DocViewWin second(&wm, text32(dataFile("")));
    second.readSettingsFile(text32(settingsPath));
    second.loadHistory(text32(historyPath));
    ASSERT_TRUE(second.loadDocument(text32(other)));
    second.getDocView()->jumpToPage(3);
    second.refreshPropCopies()->putCharsText(Setting::kMarginRight, "80");
    second.applySettings();

    command(DCMD_SHORTCUT_MARK_SAVE, 1);
    // The saves alternate, and each must merge with what the other has written. Writing out only
    // its own state would lose a margin, the bookmark or the other book.
    ASSERT_TRUE(window->saveHistoryAndSettings(false));
    ASSERT_TRUE(second.saveHistoryAndSettings(false));
    change(Setting::kMarginTop, "70");
    ASSERT_TRUE(window->saveHistoryAndSettings(false));

    restartAfterPowerLoss();
    EXPECT_EQ(view().currentPageIndex(), 4);
    EXPECT_EQ(view().currentHistoryRecord()->bookmarks.count(), 1);
    EXPECT_EQ(view().history().entries().count(), 2);
    const Rect& margins = view().margins();
    EXPECT_EQ(margins.left, 90);
    EXPECT_EQ(margins.right, 80);
    EXPECT_EQ(margins.top, 70);
}

TEST_F(DocumentFiles, ASaveWaitsForTheOneOfAnotherReader)
{
    ASSERT_TRUE(window->saveHistoryAndSettings(false));
    const std::string other = addBook("other.fb2", sampleBook("Other"));
    V3DocViewWin second(&wm, text32(dataFile("")));
    second.readSettingsFile(text32(settingsPath));
    second.loadHistory(text32(historyPath));
    ASSERT_TRUE(second.loadDocument(text32(other)));
    second.refreshPropCopies()->putCharsText(Setting::kMarginRight, "80");
    second.applySettings();
    // The finished files of the other reader wait under a second name until replaceUnderLock()
    // moves them into place.
    ASSERT_TRUE(second.saveHistory(text32(historyPath + ".new")) && second.saveSettings(text32(settingsPath + ".new")));

    command(ACMD_GO_PAGE, 5);
    window->refreshPropCopies()->putCharsText(Setting::kMarginLeft, "90");
    window->applySettings();
    // While the child holds the lock, the history file is still the old one. The save has to read
    // it after getting the lock, or the other book would be missing from the result.
    const pid_t savingHistory = replaceUnderLock(historyPath);
    EXPECT_TRUE(window->saveHistory());
    waitpid(savingHistory, nullptr, 0);
    const pid_t savingSettings = replaceUnderLock(settingsPath);
    EXPECT_TRUE(window->saveSettings());
    waitpid(savingSettings, nullptr, 0);

    restartAfterPowerLoss();
    EXPECT_EQ(view().currentPageIndex(), 4);
    EXPECT_EQ(view().history().entries().count(), 2);
    EXPECT_EQ(view().margins().left, 90);
    EXPECT_EQ(view().margins().right, 80);
}

TEST_F(DocumentFiles, TheHistoryKeepsTheMostRecentBooks)
{
    for (int i = 0; i < 40; ++i)
        view().history().savePosition(U"/old/" + String32::fromInt(i), uint32_t(i), {}, {}, {}, {});
    restart();
    const auto& books = view().history().entries();
    // The open book and the 32 latest of the others. The file size serves as a serial number, so
    // 39 is the one added last.
    ASSERT_EQ(books.count(), 33);
    EXPECT_EQ(utf8(books[0]->fullPath()), bookPath);
    EXPECT_EQ(books[1]->fileSize, 39u);
}

TEST_F(DocumentFiles, FilesThatOthersHaveReplacedPushNoBookOutOfTheHistory)
{
    for (int i = 0; i < 40; ++i)
        view().history().savePosition(U"/old/" + String32::fromInt(i), 1, {}, {}, {}, {});
    // An entry is told apart by path and size, so one file that keeps changing produces 40
    // entries.
    for (int i = 0; i < 40; ++i)
        view().history().savePosition(U"/news.txt", uint32_t(i), {}, {}, {}, {});
    restart();
    const auto& books = view().history().entries();
    // The old books 39 down to 9, the news file and the open book make 33 different files. The
    // other 33 entries are earlier sizes of the news file, which are limited separately so that
    // they displace no book.
    ASSERT_EQ(books.count(), 66);
    EXPECT_EQ(utf8(books[65]->fileName), "9");
    command(ACMD_RECENT_BOOKS);
    // One row per file, with the open book left out: 33 - 1 = 32.
    EXPECT_EQ(topAs<ZRMenu>()->itemCount(), 32);
}

TEST_F(DocumentFiles, SwitchingBooksSavesThePlaceInTheOneThatIsLeft)
{
    command(ACMD_GO_PAGE, 4);
    openBook("other.fb2", sampleBook("Other"));
    command(ACMD_GO_PAGE, 9);

    command(ACMD_SWITCH_TO_RECENT_BOOK);
    EXPECT_EQ(utf8(view().bookTitle()), "Sample");
    EXPECT_EQ(view().currentPageIndex(), 3);

    restartAfterPowerLoss();
    // The list starts with the open book, so index 1 is the one read before it. Its place was
    // saved when the books were switched, not by the restart.
    command(ACMD_OPEN_RECENT_BOOK, 1);
    EXPECT_EQ(utf8(view().bookTitle()), "Other");
    EXPECT_EQ(view().currentPageIndex(), 8);
}

TEST_F(DocumentFiles, ARecentBookThatIsGoneOrDamagedLeavesTheReaderWhereTheyWere)
{
    view().history().savePosition(text32(booksFolder + "gone.fb2"), 1, {}, {}, {}, {});
    // Starts with the mark of a zip archive but has nothing usable behind it. The explicit length
    // keeps the zero bytes.
    view().history().savePosition(text32(addBook("damaged.epub", std::string("PK\3\4\0\0\0\0", 8))), 1, {}, {}, {}, {});
    command(ACMD_GO_PAGE, 6);
    // Covers an index on either side of the list as well as the entries whose books do not open. A
    // failed attempt must bring back both the book and its page.
    for (const int index : {-1, 0, 1, 2, 3}) {
        command(ACMD_OPEN_RECENT_BOOK, index);
        EXPECT_EQ(utf8(view().fileName()), bookPath) << index;
        EXPECT_EQ(view().currentPageIndex(), 5) << index;
    }
}

TEST_F(DocumentFiles, ABookmarkIsSavedAndExportedAtOnceUnlessThatIsSwitchedOff)
{
    change(Setting::kAutosaveBookmarks, "0");
    command(DCMD_SHORTCUT_MARK_SAVE, 1);
    // change() writes only the settings, so a history file at this point could only come from the
    // bookmark.
    EXPECT_FALSE(fs::exists(historyPath));

    change(Setting::kAutosaveBookmarks, "1");
    // Added through the view, which bypasses the command and its save. The next bookmark command
    // then has to store and export this one along with its own, which makes three in the end.
    view().addRangeBookmark(*view().rangeOfPage(), BookmarkKind::Comment, {});
    command(DCMD_SHORTCUT_MARK_SAVE, 2);
    EXPECT_TRUE(fs::exists(notesFolder + "sample.fb2.bmk.txt"));
    restartAfterPowerLoss();
    EXPECT_EQ(view().currentHistoryRecord()->bookmarks.count(), 3);
}

TEST_F(DocumentFiles, ABookmarkForWhichNoNumberIsLeftIsRefusedWithAMessage)
{
    testing::internal::CaptureStderr();
    // Without a parameter the command picks a free number. There are 63 of them, so the last of
    // the 64 attempts is refused.
    for (int i = 0; i < 64; ++i)
        command(DCMD_SHORTCUT_MARK_SAVE);
    EXPECT_NE(testing::internal::GetCapturedStderr().find("All bookmarks are in use"), std::string::npos);
    EXPECT_EQ(view().currentHistoryRecord()->bookmarks.count(), 63);
}

TEST_F(DocumentFiles, NotesThatCannotBeExportedAreToldOnce)
{
    // A plain file in the place of the folder makes every export fail, whatever the permissions of
    // the user running the test.
    writeFile(root.file("mnt/ext1/zrq_notes"), "no folder");
    view().addRangeBookmark(*view().rangeOfPage(), BookmarkKind::Comment, {});
    for (const bool isTold : {true, false}) {
        testing::internal::CaptureStderr();
        // The history itself is still saved, so the result stays true even though the export
        // fails.
        EXPECT_TRUE(window->saveHistory());
        const std::string log = testing::internal::GetCapturedStderr();
        EXPECT_EQ(log.find("Could not write the text file of your citations") != log.npos, isTold);
    }
}

TEST_F(DocumentFiles, ARunOfFailedSavesWarnsOnceAndLosesNothing)
{
    // Counts the warnings in the log of two saves. Each search starts one character behind the
    // last find, or it would find the same place forever.
    const auto warningsOfTwoSaves = [this] {
        testing::internal::CaptureStderr();
        window->saveHistoryAndSettings(false);
        window->saveHistoryAndSettings(false);
        const std::string log = testing::internal::GetCapturedStderr();
        int count = 0;
        for (size_t at = 0; (at = log.find("Could not save", at)) != log.npos; ++at)
            ++count;
        return count;
    };
    const std::string obstacle = root.file("mnt/ext1/system");
    // The second round shows that a successful save ends the run of failures, after which a new
    // failure is announced again. The page of that round, index 7, must still arrive in the file.
    for (const int page : {3, 8}) {
        fs::remove_all(obstacle);
        writeFile(obstacle, "no folder");
        command(ACMD_GO_PAGE, page);
        // Two saves of two files fail four times, but each file warns only the first time.
        EXPECT_EQ(warningsOfTwoSaves(), 2); // one for each file
        EXPECT_TRUE(window->hasFailedSave());

        fs::remove(obstacle);
        EXPECT_EQ(warningsOfTwoSaves(), 0);
        EXPECT_FALSE(window->hasFailedSave());
    }
    restartAfterPowerLoss();
    EXPECT_EQ(view().currentPageIndex(), 7);
}

// -- settings ---------------------------------------------------------------------------------------------------------

TEST_F(DocumentFiles, EditedSettingsActAndOutlastARestart)
{
    change(Setting::kMarginLeft, "100");
    change(Setting::kFullUpdateInterval, "3");
    // Binds key 77 to command 110 with parameter 0, which goes to the last page.
    change("keymap.main.77.0", "110,0");
    command(DCMD_BOLD_TOGGLE);
    // The first round checks the settings while they are fresh, the second one after the restart
    // in the loop's step has read them from the file.
    for (int run = 0; run < 2; ++run, restartAfterPowerLoss()) {
        EXPECT_EQ(view().margins().left, 100);
        EXPECT_EQ(screen.getFullUpdateInterval(), 3);
        EXPECT_EQ(setting(Setting::kBaseWeight), "700");
        key(77);
        EXPECT_EQ(view().currentPageIndex(), view().totalPages() - 1);
    }
}

TEST_F(DocumentFiles, DamagedSettingsGiveWayToTheirCopy)
{
    change(Setting::kMarginLeft, "100");
    const std::string good = readFile(settingsPath);
    // 2 bytes and 2 MiB - 1 more, which makes the file one byte longer than 2 MiB.
    const std::string oversized = "a=" + std::string(2 * 1024 * 1024 - 1, 'b');

    for (const std::string& damaged : {std::string(), std::string("no setting\n"), oversized}) {
        writeFile(settingsPath + ".bak", good);
        writeFile(settingsPath, damaged);
        restartAfterPowerLoss();
        EXPECT_EQ(view().margins().left, 100);
        change(Setting::kMarginLeft, "90");
        // The save that follows must not put the damaged file in the place of the good copy.
        EXPECT_EQ(readFile(settingsPath + ".bak"), good);
    }
}

TEST_F(DocumentFiles, UnchangedSettingsAreWrittenOnlyWhenTheirFileIsMissing)
{
    ASSERT_TRUE(window->saveSettings());
    ASSERT_TRUE(window->saveSettings());
    // A second write would have turned the first file into a copy, so the missing copy proves that
    // nothing was written.
    EXPECT_FALSE(fs::exists(settingsPath + ".bak"));
    fs::remove(settingsPath);
    ASSERT_TRUE(window->saveSettings());
    EXPECT_TRUE(fs::exists(settingsPath));
}

TEST_F(DocumentFiles, TheViewsValueWinsOnlyForItsOwnSettings)
{
    change("zrq.quorvel.dictionary", "old");
    // Changed behind the view's back, while the next command changes the view mode within the
    // view. The refresh has to take the mode from the view without bringing back the old
    // dictionary.
    window->getProps()->putCharsText("zrq.quorvel.dictionary", "new");
    command(DCMD_VIEW_MODE_SWITCH);
    window->refreshPropCopies();
    EXPECT_EQ(setting("zrq.quorvel.dictionary"), "new");
    EXPECT_EQ(setting(Setting::kViewMode), "0");
}

TEST_F(DocumentFiles, ANewOrientationIsLeftToTheDevicesWindow)
{
    window->refreshPropCopies()->putInt("zrq.quorvel.orientation", 1);
    window->applySettings();
    // Recording starts only after applySettings(), because the command is queued and reaches the
    // window in settle(). This window does not know it and merely logs it.
    const RecordingLog log(ZRLog::INFO);
    settle();
    EXPECT_TRUE(log.has("INFO V3DocViewWin::onCommand(308 [Unknown command (1525)], 1525)"));
}

TEST_F(DocumentFiles, ASkinThatDoesNotLoadIsForgotten)
{
    for (const int closingMenu : {ACMD_SKIN_MENU, ACMD_SAVE_SETTINGS}) {
        // The order matters: "classic" loads and becomes the skin that the failed attempt with
        // "missing" has to fall back to, on the screen, in the settings and in their file.
        for (const char* skin : {"classic", "missing"}) {
            window->refreshPropCopies()->putCharsText("app.skin.file", skin);
            command(closingMenu);
            EXPECT_EQ(utf8(currentSkinFileName), "classic.zrqskin");
            EXPECT_EQ(utf8(window->getNewProps()->textOr("app.skin.file", "")), "classic");
            EXPECT_NE(readFile(settingsPath).find("app.skin.file=classic"), std::string::npos);
        }
    }
}

// -- stylesheets and the cover ----------------------------------------------------------------------------------------

TEST_F(DocumentFiles, TheSheetNearestToTheBookIsChosenAndTheNextBookDoesNotInheritIt)
{
    const std::string page = "<html><body><p>Text</p></body></html>";
    const std::string css = "p { color: gray }";
    EXPECT_EQ(sheetFor("page.html", page), dataFile("htm.css"));

    const std::string own = addBook("page.css", css);
    EXPECT_EQ(sheetFor("page.html", page), own);
    // Both endings are dropped from the name, so page.css belongs to page.fb2.xml as well.
    EXPECT_EQ(sheetFor("page.fb2.xml", sampleBook()), own);
    EXPECT_EQ(sheetFor("other.html", page), dataFile("htm.css"));

    // An empty sheet is passed over, and the one for the format in the book's folder comes next.
    addBook("page.css", "");
    const std::string ofFolder = addBook("htm.css", css);
    EXPECT_EQ(sheetFor("page.html", page), ofFolder);

    const std::string onlySheet = root.file("fb2.css");
    writeFile(onlySheet, css);
    // The folder of this sheet has none for plain text, so the loaded sheet itself has to serve
    // for the text file.
    ASSERT_TRUE(window->loadStyleSheet(text32(onlySheet)));
    EXPECT_EQ(sheetFor("notes.txt", "Some plain text.\n\nAnd some more of it.\n"), onlySheet);
}

TEST_F(DocumentFiles, TheBuiltInCoverStandsInForAFileThatIsNoPicture)
{
    for (const std::string& path : {root.file("missing.png"), bookPath}) {
        // Cleared first, so that the cover checked below can only come from this call. The result
        // is false although a cover is set, since the requested one did not load.
        view().setDefaultCoverImage({});
        EXPECT_FALSE(window->loadDefaultCover(text32(path)));
        ASSERT_TRUE(view().defaultCoverImage());
        EXPECT_EQ(view().defaultCoverImage()->imageHeight(), 800);
    }
    savePicture(root.file("cover.png"));
    EXPECT_TRUE(window->loadDefaultCover(text32(root.file("cover.png"))));
    EXPECT_EQ(view().defaultCoverImage()->imageHeight(), screen.getHeight());
}

} // namespace
