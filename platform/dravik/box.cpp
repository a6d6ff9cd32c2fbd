/*
 * Keeps the open boxes in one list and turns keys, typed characters and touches into choices. An
 * event goes through handleBoxEvent to the box opened last, which types into its entry line, moves
 * its focus or presses a button. Choosing and cancelling first copy the callback, then close the
 * box, and only then call the copy, because closing destroys the box along with its callbacks, and
 * the callback may open another. Drawing runs from the oldest box to the newest, so the top one
 * covers the rest.
 */
#include "box.h"

#include <algorithm>
#include <charconv>
#include <list>
#include <utility>

#include "dravik.h"
#include "text.h"
#include "window.h"

namespace dravik {

namespace {

// A list, because openBox hands out references and closeBox compares addresses: a box must not
// move when others open or close.
std::list<Box> boxes;

} // namespace

// A character goes in whole or not at all, so the limit can't cut a UTF-8 sequence in two. With
// maxBytes 6 and 5 bytes entered, "a" still fits but a Cyrillic letter of two bytes is dropped.
void Entry::type(char32_t character)
{
    if (isNumeric ? character < '0' || character > '9' : character < ' ')
        return;
    if (std::exchange(isSelected, false))
        text.clear();
    if (const std::string bytes = toUtf8(character); text.size() + bytes.size() <= maxBytes)
        text += bytes;
}

template <class Test>
std::optional<Box::Place> Box::findButton(Test test) const
{
    for (size_t row = 0; row < rows.size(); ++row)
        for (size_t column = 0; column < rows[row].size(); ++column)
            if (test(rows[row][column]))
                return Place{row, column};
    return std::nullopt;
}

// Button areas count from the box's corner, so that corner is taken off first: in a box at 100,
// 200 a tap at 130, 250 is looked up at 30, 50.
std::optional<Box::Place> Box::buttonAt(Position onScreen) const
{
    return findButton([&](const Button& button) {
        return button.kind != Button::Kind::Greyed && button.area.contains(onScreen.x - _area.x, onScreen.y - _area.y);
    });
}

std::optional<Box::Place> Box::choiceOf(int value) const
{
    return findButton(
        [value](const Button& button) { return button.kind == Button::Kind::Choice && button.value == value; });
}

// Without a choice of that value the first button that isn't greyed gets the focus. If all are
// greyed it rests on the first one, where a press does nothing.
void Box::focusOn(int value)
{
    const auto first = findButton([](const Button& button) { return button.kind != Button::Kind::Greyed; });
    _focus = choiceOf(value).value_or(first.value_or(Place()));
}

// A press may close the box, so nothing follows one.
void Box::handle(int type, int p1, int p2)
{
    if (type == kEventCharacter && entry) {
        // A held OK or Back counts once. Its repeats could otherwise press a button in the box
        // that opens next.
        entry->type(char32_t(p1));
    } else if (type == EVT_KEYPRESS || (type == EVT_KEYREPEAT && p1 != DK_KEY_OK && p1 != DK_KEY_BACK)) {
        onKey(p1);
    } else if (type == EVT_POINTERUP) {
        if (const auto place = buttonAt({p1, p2}))
            press(*place);
        else if (closesByTapBeside && !_area.contains(p1, p2))
            cancel();
    }
}

void Box::onKey(int key)
{
    // Back comes before the test for rows, so a box without buttons can still be cancelled. The
    // keys after it use the focus, which needs a row to point into.
    if (key == DK_KEY_BACK)
        cancel();
    else if (rows.empty())
        return;
    else if (key == DK_KEY_OK)
        press(_focus);
    else if (key == DK_KEY_UP || key == DK_KEY_DOWN)
        moveFocus(key == DK_KEY_UP ? -1 : 1, 0);
    else if (key == DK_KEY_LEFT || key == DK_KEY_RIGHT)
        moveFocus(0, key == DK_KEY_LEFT ? -1 : 1);
    else if (const auto erase = findButton([](const Button& button) { return button.kind == Button::Kind::Erase; });
             erase && key == DK_KEY_DELETE)
        press(*erase);
}

// Round the edges, and past greyed rows.
void Box::moveFocus(int down, int right)
{
    // Adding the count first keeps the sum from going below zero: from index 0 of 4, a step of -1
    // gives (0 + 4 - 1) % 4 = 3.
    const auto around = [](size_t index, int step, size_t count) { return size_t(int(index + count) + step) % count; };
    for (size_t tries = 0; tries < rows.size(); ++tries) {
        const size_t row = around(_focus.row, down, rows.size());
        // Rows may differ in length, so this finds the button under the middle of the focused one.
        // From column 1 of 2 into a row of 10 it is 3 * 10 / 4 = 7. Within the same row the column
        // comes out unchanged, ready for the step sideways.
        const size_t columnBelow = (2 * _focus.column + 1) * rows[row].size() / (2 * rows[_focus.row].size());
        _focus = {row, around(columnBelow, right, rows[row].size())};
        if (rows[_focus.row][_focus.column].kind != Button::Kind::Greyed)
            return;
    }
}

void Box::press(Place place)
{
    // This reference dies with the box, so it must not be used after choose() or cancel(). Letter
    // and Erase buttons need a box with an entry line.
    const Button& button = rows[place.row][place.column];
    switch (button.kind) {
    case Button::Kind::Choice:
        choose(button.value);
        break;
    case Button::Kind::Cancel:
        cancel();
        break;
    case Button::Kind::Letter:
        entry->type(char32_t(button.value));
        break;
    case Button::Kind::Erase:
        if (std::exchange(entry->isSelected, false))
            entry->text.clear();
        dropLastCharacter(entry->text);
        break;
    case Button::Kind::Greyed:
        break;
    }
}

bool Box::answer(const std::string& answer)
{
    if (entry) {
        entry->text.clear();
        // Going through type() puts the answer under the same limits as typed characters: digits
        // only in a numeric entry, and no more than maxBytes.
        for (std::string_view rest = answer; !rest.empty();)
            entry->type(takeCharacter(rest));
        choose(0);
        return true;
    }
    int value = 0;
    if (std::from_chars(answer.data(), answer.data() + answer.size(), value).ec != std::errc() || !choiceOf(value))
        return false;
    choose(value);
    return true;
}

void Box::choose(int value)
{
    const auto callback = onChoice;
    const std::string entered = entry ? entry->text : "";
    closeBox(*this);
    callback(value, entered);
}

bool Box::cancel()
{
    const auto callback = onCancel;
    if (!callback)
        return false;
    closeBox(*this);
    callback();
    return true;
}

Box& openBox(Box&& box)
{
    Box& opened = boxes.emplace_back(std::move(box));
    opened.layOut();
    repaintWindow();
    return opened;
}

void closeBox(const Box& box)
{
    // Found by address, at any depth of the stack, so a progress bar can close beneath a dialog.
    boxes.remove_if([&box](const Box& open) { return &open == &box; });
    repaintWindow();
}

void closeAllBoxes()
{
    boxes.clear();
}

Box* topBox()
{
    return boxes.empty() ? nullptr : &boxes.back();
}

Box* findProgressBox()
{
    const auto found = std::ranges::find_if(boxes, [](const Box& box) { return box.percent.has_value(); });
    return found == boxes.end() ? nullptr : &*found;
}

void drawBoxes(Picture& screen)
{
    for (Box& box : boxes) {
        box.layOut(); // the screen may have turned
        box.draw(screen);
    }
}

int handleBoxEvent(int type, int p1, int p2)
{
    if (Box* box = topBox()) {
        box->handle(type, p1, p2);
        // The box may have closed in handle(), so the top one is asked for again. Drags and key
        // releases change nothing in a box and need no repaint.
        if (topBox() && type != EVT_POINTERDRAG && type != EVT_KEYRELEASE)
            repaintWindow();
    }
    return 1;
}

} // namespace dravik
