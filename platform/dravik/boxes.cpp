// The library's dialogs, menus, keyboards and progress bar, each put together from a Box.
#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <span>

#include "box.h"
#include "environment.h"
#include "window.h"

using namespace dravik;

namespace {

// The value of the OK button, by which focusOn finds it. Box::answer gives the same 0 for a typed
// text.
constexpr int kConfirm = 0;
constexpr int kGridSide = 3;
constexpr size_t kPageDigits = 6;
constexpr const char* kLetterRows[] = {"1234567890", "qwertyuiop", "asdfghjkl'", "zxcvbnm,.-"};
constexpr const char* kDigitRows[] = {"123", "456", "789"};

// A text that begins with "@" is a key to be looked up, any other is shown as it stands, and null
// becomes an empty one.
std::string shown(const char* text)
{
    return text && *text == '@' ? GetLangText(text) : text ? text : "";
}

Box titledBox(const char* title, const char* text)
{
    Box box;
    box.title = shown(title);
    box.text = shown(text);
    return box;
}

// The title, the text and the labels of the choices, between bars.
void logBox(const std::string& kind, const Box& box)
{
    std::string line = kind + box.title + "|" + box.text;
    for (const std::vector<Button>& row : box.rows)
        for (const Button& button : row)
            line += "|" + button.label;
    logLine(line);
}

// Calls `done` without a test, so it must not be null. `selected` is the value of a button, not
// its place.
void openMenu(const std::string& kind, Box box, int selected, void (*done)(int))
{
    std::string line;
    for (const std::vector<Button>& row : box.rows)
        for (const Button& button : row)
            line += (line.empty() ? "" : "|") + button.label;
    logLine(kind + " " + line);

    box.onChoice = [done](int value, const std::string&) { done(value); };
    // Box::cancel refuses to close a box without this callback, so a menu that has nothing to
    // report on cancelling gets one that does nothing.
    if (!box.onCancel)
        box.onCancel = [] {};
    box.focusOn(selected);
    openBox(std::move(box));
}

std::vector<Button> keysOf(std::string_view letters)
{
    std::vector<Button> keys;
    for (const char letter : letters)
        keys.push_back({std::string(1, letter), letter, Button::Kind::Letter});
    return keys;
}

Box keyboardBox(const char* title, const Entry& entry)
{
    Box box = titledBox(title, nullptr);
    box.entry = entry;
    using Rows = std::span<const char* const>;
    // The two tables differ in length and so in type; spans give both branches a common one.
    for (const char* letters : entry.isNumeric ? Rows(kDigitRows) : Rows(kLetterRows))
        box.rows.push_back(keysOf(letters));
    box.rows.push_back(
        {entry.isNumeric ? keysOf("0").front() : Button{GetLangText("@Space"), ' ', Button::Kind::Letter},
         {"⌫", 0, Button::Kind::Erase}});
    box.rows.push_back({{GetLangText("@Cancel"), 0, Button::Kind::Cancel}, {GetLangText("@Key_ok"), kConfirm}});
    // Cancel has the value 0 as well, but only buttons of kind Choice are looked at, so the focus
    // lands on OK.
    box.focusOn(kConfirm);
    return box;
}

// Without its rim, where the picture has grid lines of its own.
Picture cellOf(const Picture& grid, int row, int column)
{
    const int width = grid.width() / kGridSide;
    const int height = grid.height() / kGridSide;
    // In a grid of 300 by 300 a cell is 100 wide and loses 100 / 16 = 6 on each side, which leaves
    // 88.
    return grid.part(Area{column * width, row * height, width, height}.inset(std::min(width, height) / 16));
}

// Empty for null and for a bitmap that is white all over, so that the menu shows its labels
// without a blank area above each.
Picture pictureUnlessBlank(const ibitmap* bitmap)
{
    if (!bitmap)
        return {};
    Picture picture = Picture::unpack(bitmap->data, bitmap->depth, bitmap->width, bitmap->height, bitmap->scanline);
    const bool isBlank =
        std::all_of(picture.row(0), picture.row(picture.height()), [](uint8_t gray) { return gray == kWhite; });
    return isBlank ? Picture() : picture;
}

} // namespace

void Message(int icon, const char* title, const char* text, int ms)
{
    Box message = titledBox(title, text);
    logBox("message " + std::to_string(icon) + "|", message);
    // The message is logged before this, so it leaves its trace even when there is no window to
    // show it in.
    if (!hasWindow())
        return;
    const Box& box = openBox(std::move(message));
    // Blocks here, unlike the other dialogs, which return at once and report through a callback.
    waitForAnyPress(Milliseconds(ms));
    closeBox(box);
}

void Dialog(int icon, const char* title, const char* text, const char* button1, const char* button2,
            void (*done)(int button))
{
    Box box = titledBox(title, text);
    box.rows = {{{shown(button1), 1}}};
    if (button2)
        box.rows.front().push_back({shown(button2), 2});
    box.closesByTapBeside = false;
    box.onChoice = [done](int button, const std::string&) {
        if (done)
            done(button);
    };
    // Cancelling counts as pressing the last button: 2 when there are two, otherwise 1. The
    // callback and the value are captured as copies, because the box is moved away below, and both
    // must be set before this line.
    box.onCancel = [choose = box.onChoice, last = box.rows.front().back().value] { choose(last, ""); };
    logBox("dialog " + std::to_string(icon) + "|", box);
    openBox(std::move(box));
}

void OpenProgressbar(int, const char* title, const char* text, int percent, void (*cancel)())
{
    // There is one bar at a time, since UpdateProgressbar and CloseProgressbar take the first box
    // with a percentage.
    CloseProgressbar();
    Box box = titledBox(title, text);
    box.percent = percent;
    box.closesByTapBeside = false;
    // Without `cancel` the bar has neither buttons nor a way to be cancelled, so keys and touches
    // leave it open until the program closes it.
    if (cancel) {
        box.rows = {{{GetLangText("@Cancel"), 1}}};
        box.onChoice = [cancel](int, const std::string&) { cancel(); };
        box.onCancel = cancel;
    }
    logLine("progress " + std::to_string(percent) + "|" + box.text);
    openBox(std::move(box));
}

void UpdateProgressbar(const char* text, int percent)
{
    Box* box = findProgressBox();
    if (!box)
        return;
    box->text = shown(text);
    box->percent = percent;
    // The new text may wrap into another number of lines, which moves the bar and changes the
    // height of the box.
    box->layOut();
    logLine("progress " + std::to_string(percent) + "|" + box->text);
    repaintWindow();
}

void CloseProgressbar()
{
    if (const Box* box = findProgressBox())
        closeBox(*box);
}

// The items must end with one of kind ITEM_END. Any kind other than ITEM_ACTIVE is shown greyed,
// and the keys pass over it. `selected` is matched against the commands, not the positions.
void OpenMenu(const DravikMenuItem* items, int selected, int x, int y, void (*done)(int command))
{
    Box box;
    box.corner = Position{x, y};
    for (; items->kind != ITEM_END; ++items) {
        const Button::Kind kind = items->kind == ITEM_ACTIVE ? Button::Kind::Choice : Button::Kind::Greyed;
        box.rows.push_back({{shown(items->text), items->command, kind}});
    }
    openMenu("menu", std::move(box), selected, done);
}

// Buttons are numbered along the rows, so index 5 is row 1, column 2. The focus starts on 9 / 2 =
// 4, the middle one, and cancelling reports -1. `labels` must have nine entries, of which a null
// one is shown empty.
void OpenMenu3x3(const ibitmap* picture, const char* labels[9], void (*done)(int index))
{
    const Picture grid = pictureUnlessBlank(picture);
    Box box;
    box.rows.resize(kGridSide);
    for (int index = 0; index < kGridSide * kGridSide; ++index) {
        const int row = index / kGridSide;
        box.rows[size_t(row)].push_back(
            {shown(labels[index]), index, Button::Kind::Choice, cellOf(grid, row, index % kGridSide)});
    }
    box.onCancel = [done] { done(-1); };
    openMenu("menu3x3", std::move(box), kGridSide * kGridSide / 2, done);
}

void OpenRotateBox(void (*done)(int orientation))
{
    Box box = titledBox("@Rotate", nullptr);
    box.rows = {{{GetLangText("@Portrait"), ROTATE0}, {GetLangText("@Upside_down"), ROTATE180}},
                {{GetLangText("@Landscape_90"), ROTATE90}, {GetLangText("@Landscape_270"), ROTATE270}}};
    // The orientations serve as the values of the buttons, so the focus starts on the present one.
    // Cancelling calls nothing.
    openMenu("rotate", std::move(box), GetOrientation(), done);
}

void OpenPageSelector(void (*done)(int page))
{
    Box box = keyboardBox("@Goto_page", {.text = "", .maxBytes = kPageDigits, .isNumeric = true});
    box.onChoice = [done](int, const std::string& page) {
        // OK on an empty line only closes the box. Six digits at most means that atoi can't
        // overflow, but whether the book has such a page is for `done` to find out.
        if (!page.empty())
            done(atoi(page.c_str()));
    };
    box.onCancel = [] {};
    logLine("page-selector");
    openBox(std::move(box));
}

void OpenKeyboard(const char* title, char* buffer, int size, int flags, void (*done)(char* text))
{
    // One byte is kept for the closing zero: a size of 8 lets in 7 bytes of text.
    const size_t maxBytes = size_t(std::max(size, 1) - 1);
    Box box =
        keyboardBox(title, {std::string(buffer, strnlen(buffer, maxBytes)), maxBytes, (flags & KBD_NUMERIC) != 0});
    // The buffer is written only on OK and must live until then, as the call returns while the box
    // is still open. Cancelling leaves it unchanged and passes null to `done`.
    box.onChoice = [buffer, done](int, const std::string& text) {
        memcpy(buffer, text.c_str(), text.size() + 1);
        done(buffer);
    };
    box.onCancel = [done] { done(nullptr); };
    logLine("keyboard " + box.title + "|" + box.entry->text);
    openBox(std::move(box));
}

// The desktop's own keyboard has the letters that a layout would bring.
void OpenCustomKeyboard(const char*, const char* title, char* buffer, int size, int flags, void (*done)(char* text))
{
    OpenKeyboard(title, buffer, size, flags, done);
}
