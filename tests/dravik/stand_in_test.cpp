// What the reader relies on of the device's library, tried on the stand-in with small programs.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <functional>

#include "dravik.h"
#include "support/reader_run.h"
#include "support/scoped_variable.h"
#include "support/texts.h"

namespace {

using Lines = std::vector<std::string>;
constexpr int kOpeningKey = DK_KEY_MENU;

// Global, because the library takes plain function pointers, which cannot capture a fixture. run()
// empties it before each program, but what the hooks below hold lasts until the fixture's
// destructor.
Lines happened;
std::function<void()> onOpeningInput; // the menu key, or a long touch
std::function<void()> onShow;

// Notes each event as "type p1 p2", but leaves out init, show, exit and whatever the opening key
// causes, so that the expected lists hold just what a test is about. A long touch is noted first
// and opens the box afterwards. onOpeningInput must be set before such input arrives, as calling
// an empty std::function throws.
int program(int type, int p1, int p2)
{
    if (type == EVT_SHOW && onShow)
        onShow();
    if (type != EVT_INIT && type != EVT_SHOW && type != EVT_EXIT && p1 != kOpeningKey)
        happened.push_back(std::to_string(type) + " " + std::to_string(p1) + " " + std::to_string(p2));
    if ((type == EVT_KEYPRESS && p1 == kOpeningKey) || type == EVT_POINTERLONG)
        onOpeningInput();
    return 0;
}

// By the time a box reports its result, the program's own handler must be back in place. Both
// callbacks check this, since a program may open the next box from here.
void noteNumber(int number)
{
    EXPECT_EQ(GetEventHandler(), program);
    happened.push_back("chose " + std::to_string(number));
}

void noteText(char* text)
{
    EXPECT_EQ(GetEventHandler(), program);
    happened.push_back(text ? "typed " + std::string(text) : "null");
}

constexpr DravikMenuItem kItems[] = {
    {ITEM_ACTIVE, 216, "Open"}, {ITEM_INACTIVE, 5, "Grey"}, {ITEM_ACTIVE, 6218, "@Exit"}, {ITEM_END, 0, nullptr}};
const char* labels[9] = {"a", "b", "c", "d", "e", "f", "g", "h", "i"};
// Room for five bytes and the terminating zero, which is what cuts the Cyrillic answer in
// BoxesAreWorkedWithKeys.
char keyboardBuffer[6];

void openMenu()
{
    OpenMenu(kItems, 216, 100, 100, noteNumber);
}

void openKeyboard()
{
    // The buffer outlives each run and is written by the keyboard, so the starting text is put
    // back at each opening.
    strcpy(keyboardBuffer, "old");
    OpenKeyboard("@Search", keyboardBuffer, sizeof keyboardBuffer, KBD_NORMAL, noteText);
}

// Gives each test a root directory of its own, with the script and the log in it. The directory is
// declared before the variables that take their paths from it, and so is also destroyed after
// them. The constructor's body runs when the variables are already set, which lets OpenScreen()
// see them.
class StandIn : public testing::Test {
protected:
    StandIn() { OpenScreen(); }
    ~StandIn() override { onShow = onOpeningInput = nullptr; }

    Lines run(const std::string& script)
    {
        happened.clear();
        writeFile(_root.file("script"), script);
        DravikMain(program);
        return happened;
    }

    // Opens a box with key 139, which program() knows as the opening key, and then plays the
    // script against that box. Events that show up in the result got past the box.
    Lines runWithBox(std::function<void()> open, const std::string& script)
    {
        onOpeningInput = std::move(open);
        return run("key 139\n" + script);
    }

    std::string shoot(const char* name) const { return "shot " + _root.file(name) + "\n"; }
    Screenshot shot(const char* name) const { return Screenshot::load(_root.file(name)); }

    TemporaryDirectory _root;
    ScopedVariable _rootVariable{"DRAVIK_ROOT", _root.path()};
    ScopedVariable _script{"DRAVIK_SCRIPT", _root.file("script")};
    ScopedVariable _log{"DRAVIK_LOG", _root.file("log")};
};

TEST_F(StandIn, SendsTheEventsOfAScript)
{
    // A hold sends a press, the counted repeats and a release that carries the last count. The
    // blank line and the comment send nothing, and the key after quit is not reached.
    EXPECT_EQ(
        run("key 352\n hold 25 2\n # nothing\n\n tap 3 4\n event 32 1 0\n quit\n key 1"),
        (Lines{"25 352 0", "26 352 0", "25 25 0", "28 25 1", "28 25 2", "26 25 2", "30 3 4", "29 3 4", "32 1 0"}));
    // Four moves cover the way in equal steps, here 10 across and 2 down, and the release comes at
    // the end point.
    EXPECT_EQ(run("drag 0 0 40 8"), (Lines{"30 0 0", "44 10 2", "44 20 4", "44 30 6", "44 40 8", "29 40 8"}));
    EXPECT_EXIT(run("answer 1"), testing::ExitedWithCode(70), "");
    EXPECT_EXIT(run("tap 1"), testing::ExitedWithCode(70), "");
    const ScopedVariable noScript("DRAVIK_SCRIPT", "");
    EXPECT_EXIT(run(""), testing::ExitedWithCode(70), "");
}

TEST_F(StandIn, FiresEachTimerOnceAndKnowsItByItsCallback)
{
    static const DravikTimerProc early = [] { happened.push_back("early"); };
    static const DravikTimerProc late = [] { happened.push_back("late"); };
    static const DravikTimerProc never = [] { happened.push_back("never"); };
    const auto arm = [] {
        // Setting a callback again replaces its earlier timer, so late comes at 30 and not at 1.
        // Early bears the same name but is a timer of its own, as the callback is what counts.
        SetWeakTimer("Late", late, 1);
        SetHardTimer("Late", late, 30);
        SetWeakTimer("Late", early, 10);
        SetWeakTimer("Never", never, 5);
        ClearTimer(never);
    };
    arm();
    // 29 is past early's 10 and just short of late's 30, so the event falls between them. The last
    // wait shows that neither fires again.
    EXPECT_EQ(run("wait 29\n event 1 0 0\n wait 1\n wait 40"), (Lines{"early", "1 0 0", "late"}));
    arm();
    // Called by name, the two timers named Late go off one after the other, and the wait finds
    // nothing left to fire.
    EXPECT_EQ(run("timer Late\n timer Late\n wait 40"), (Lines{"early", "late"}));
    arm();
    // Settling runs the timers that are near and does not wait for one that is 5000 away.
    SetHardTimer("Never", never, 5000);
    EXPECT_EQ(run("settle\n event 1 0 0"), (Lines{"early", "late", "1 0 0"}));
}

TEST_F(StandIn, ShowsOnlyWhatAnUpdateTookToThePanel)
{
    onShow = [] {
        // Four pixels at four bits each: 0, F, 5 and A, which become 0, 255, 0x55 and 0xAA on the
        // panel.
        const unsigned char twoInAByte[] = {0x0F, 0x5A};
        for (int y = 0; y < 3; ++y)
            Stretch(twoInAByte, 4, 4, 1, 2, 0, y, 4, 1, 0);
        PartialUpdate(0, 0, 4, 1);
        // The black and white update turns 0x55 into 0 and 0xAA into 255 in the second row. Its
        // area reaches over both edges and is clipped, though the log has it as given. The third
        // row was drawn but not updated, so it stays white.
        PartialUpdateBW(-2, 1, 9999, 1);
    };
    run(shoot("panel"));
    EXPECT_EQ(shot("panel").part(0, 0, 4, 3).pixels,
              (std::vector<uint8_t>{0, 255, 0x55, 0xAA, 0, 255, 0, 255, 255, 255, 255, 255}));
    EXPECT_EQ(readFile(_root.file("log")), "partial 0 0 4 1\npartial-bw -2 1 9999 1\n");
}

TEST_F(StandIn, IsTheDeviceThatItsFileDescribes)
{
    // Spaces around the equals sign and both kinds of line end are accepted. OpenScreen() has to
    // follow, because the fixture's first call ran before this file was there.
    writeFile(_root.file("dravik.ini"), "width = 600\r\nheight=800\nmodel=QV200A\nlong25=@KA_nx10\ndepth=2");
    OpenScreen();
    EXPECT_STREQ(GetDeviceModel(), "QV200A");
    const char *shortPress[DK_MAPPED_KEY_COUNT], *longPress[DK_MAPPED_KEY_COUNT];
    GetKeyMapping(shortPress, longPress);
    EXPECT_STREQ(shortPress[25], nullptr);
    EXPECT_STREQ(longPress[25], "@KA_nx10");

    SetGlobalOrientation(ROTATE270);
    // Handing the choice to the sensor keeps the orientation that was set, so the 600 by 800
    // screen still lies on its side and is 800 wide.
    SetGlobalOrientation(ROTATE_BY_SENSOR);
    EXPECT_EQ(GetOrientation(), ROTATE270);
    EXPECT_EQ(ScreenWidth(), 800);
    SetOrientation(ROTATE180);
    EXPECT_EQ(ScreenWidth(), 600);

    ibitmap* saved = NewBitmap(5, 2);
    // Five pixels of two bits are ten bits, hence two bytes a row and four for both rows. The
    // comparison below covers the header and these four bytes.
    ASSERT_EQ(saved->scanline, 2);
    memcpy(saved->data, "\x1B\x00\xE4\xC0", 4);
    ASSERT_TRUE(SaveBitmap(_root.file("logo/cover").c_str(), saved));
    ibitmap* loaded = LoadBitmap(_root.file("logo/cover").c_str());
    ASSERT_NE(loaded, nullptr);
    EXPECT_EQ(memcmp(saved, loaded, sizeof(ibitmap) + 4), 0);
    EXPECT_EQ(LoadBitmap(_root.file("dravik.ini").c_str()), nullptr);
    free(saved);
    free(loaded);
}

TEST_F(StandIn, DrawsCharactersThatItsFaceLacks)
{
    onShow = [] {
        DrawString(0, 0, "中");
        DrawString(0, 50, "文");
        FullUpdate();
    };
    run(shoot("text"));
    EXPECT_NE(shot("text").part(0, 0, 50, 50), shot("text").part(0, 50, 50, 50)); // not the same empty box
}

TEST_F(StandIn, AClosedBoxLeavesThePageAsItWas)
{
    onShow = [] {
        FillArea(0, 0, 500, 2000, 0x888888);
        FullUpdate();
    };
    onOpeningInput = [] {
        openMenu();
        // While the box is open, events go to a handler of its own.
        EXPECT_NE(GetEventHandler(), program);
    };
    EXPECT_EQ(run(shoot("before") + "key 139\n" + shoot("open") + "answer 6218\n" + shoot("after")),
              Lines{"chose 6218"});
    EXPECT_NE(shot("open"), shot("before"));
    EXPECT_EQ(shot("after"), shot("before"));
    EXPECT_EQ(readFile(_root.file("log")), "full\nmenu Open|Grey|Exit\n");
}

TEST_F(StandIn, ATouchOrAKeyEndsWhereItBegan)
{
    onOpeningInput = openMenu;
    // The long touch opens the menu before the finger is up, yet the release still goes to the
    // program where the touch began. The next tap picks the first item, and the one after it
    // reaches the program again.
    EXPECT_EQ(run("long 200 170\n tap 200 170\n tap 1 2"),
              (Lines{"30 200 170", "34 200 170", "29 200 170", "chose 216", "30 1 2", "29 1 2"}));
    // The key that picks an item is still held when the menu closes. Its repeats and release must
    // not reach the program, which saw no press.
    EXPECT_EQ(runWithBox(openMenu, "hold 352 2"), Lines{"chose 216"});
}

TEST_F(StandIn, OnlySomeBoxesTellOfBeingCancelled)
{
    const std::pair<std::function<void()>, Lines> cases[] = {
        {openKeyboard, {"null"}},
        {[] { OpenMenu3x3(nullptr, labels, noteNumber); }, {"chose -1"}},
        {[] { OpenPageSelector(noteNumber); }, {}},
        {[] { OpenRotateBox(noteNumber); }, {}},
        {openMenu, {}},
    };
    for (auto [open, expected] : cases) {
        // The second tap must arrive at the program, which proves that the box is gone. The tap or
        // key that closed it must not arrive.
        expected.insert(expected.end(), {"30 1 2", "29 1 2"});
        EXPECT_EQ(runWithBox(open, "key 158\n tap 1 2"), expected);
        EXPECT_EQ(runWithBox(open, "tap 1 2\n tap 1 2"), expected);
    }
    // Confirming before a page number is entered closes the selector without a call.
    EXPECT_EQ(runWithBox([] { OpenPageSelector(noteNumber); }, "key 352"), Lines{});
    // A tap beside a dialog leaves it open: had it closed, the key would be in the list. The key
    // then answers with the second button.
    EXPECT_EQ(runWithBox([] { Dialog(1, "", "", "Yes", "No", noteNumber); }, "tap 1 2\n key 158"), Lines{"chose 2"});
    // A progress bar swallows keys and touches alike and stays.
    EXPECT_EQ(runWithBox([] { OpenProgressbar(1, "", "", 0, nullptr); }, "key 158\n key 352\n tap 1 2"), Lines{});
}

TEST_F(StandIn, BoxesAreWorkedWithKeys)
{
    // One step down from Open lands on Exit, as the grey item is passed over.
    EXPECT_EQ(runWithBox(openMenu, "key 108\n key 352"), Lines{"chose 6218"});
    EXPECT_EQ(runWithBox([] { OpenMenu3x3(nullptr, labels, noteNumber); }, "key 103\n key 105\n key 352"),
              Lines{"chose 0"});
    // The first two presses of 352 enter a 3 each; after 103 the third one confirms the 33.
    EXPECT_EQ(runWithBox([] { OpenPageSelector(noteNumber); }, "key 108\n hold 352 0\n key 352\n key 103\n key 352"),
              Lines{"chose 33"});
    EXPECT_EQ(runWithBox(openKeyboard, "key 352"), Lines{"typed old"});
    // The first typed letter replaces the old text. 1078 is ж, two bytes in UTF-8, and a single
    // 111 takes away both.
    EXPECT_EQ(runWithBox(openKeyboard, "event 1000 97 0\n event 1000 1078 0\n key 111\n key 352"), Lines{"typed a"});
    // Three ж need six bytes, but five fit. The text is cut after two whole letters, not in the
    // middle of the third.
    EXPECT_EQ(runWithBox(openKeyboard, "answer жжж"), Lines{"typed жж"});
}

TEST_F(StandIn, FindsAWordOrTheNearestThatBeginsWithIt)
{
    std::filesystem::create_directory(_root.file("dictionaries"));
    // Each line is a word, a tab and its article. The words are out of order on purpose of the
    // checks below, which expect neighbours by alphabet: nothing before apple, and plum after
    // pear.
    writeFile(_root.file("dictionaries/English.tsv"), "pear\tsweet\napple\t\\ia\\p fruit\\nred\nplum\tblue\n");
    char** names = EnumDictionaries();
    ASSERT_STREQ(names[0], "English");
    EXPECT_EQ(names[1], nullptr);
    EXPECT_FALSE(OpenDictionary("../dictionaries/English"));
    ASSERT_TRUE(OpenDictionary(names[0]));

    char *word, *article;
    EXPECT_EQ(LookupWordExact("app", &word, &article), LOOKUP_NONE);
    // Case counts, and a near word is offered only if it begins with what was asked: pear follows
    // orange but does not answer it.
    for (const char* missing : {"Apple", "apples", "orange", "zoo"})
        EXPECT_EQ(LookupWord(missing, &word, &article), LOOKUP_NONE) << missing;
    ASSERT_EQ(LookupWord("apple", &word, &article), LOOKUP_ARTICLE);
    // In the file \i and \p are written out as two characters each; the reader gets the bytes 2
    // and 1 for them, and a line break for \n.
    EXPECT_STREQ(article, "\2a\1 fruit\nred");
    EXPECT_EQ(LookupPrevious(&word, &article), LOOKUP_NONE);

    ASSERT_EQ(LookupWord("p", &word, &article), LOOKUP_NEAREST);
    EXPECT_STREQ(word, "pear");
    // The word lies in memory that the next lookup writes over, so a caller who needs it longer
    // has to copy it first.
    const char* notCopied = word;
    ASSERT_NE(LookupNext(&word, &article), LOOKUP_NONE);
    EXPECT_STREQ(notCopied, "plum");
    EXPECT_EQ(LookupNext(&word, &article), LOOKUP_NONE);
}

TEST_F(StandIn, NoPathOfABookLeadsOutOfTheRoot)
{
    // The name is made from the book's path and the kind of marker, so that two books, or two
    // marks of one book, do not share a file. The dots in the path must not lead out of the
    // markers directory.
    const std::string marker = GetAssociatedFile("../../etc/a.epub", MARKER_OPENED);
    EXPECT_EQ(std::filesystem::path(marker).parent_path(), _root.file("markers"));
    EXPECT_NE(marker, GetAssociatedFile("../../etc/a.epub", MARKER_FINISHED));
    EXPECT_NE(marker, GetAssociatedFile("../../etc/b.epub", MARKER_OPENED));

    OpenBook("/bin/sh", nullptr, 0);
    EXPECT_EQ(readFile(_root.file("log")), "call OpenBook /bin/sh|\n");
}

} // namespace
