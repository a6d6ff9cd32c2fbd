// Where the parts of a box stand, and how they look. All sizes follow the screen's shorter side.
#include <algorithm>

#include "box.h"
#include "dravik.h"
#include "text.h"

namespace dravik {

namespace {

constexpr uint8_t kLightGray = 0xDD;
constexpr uint8_t kMiddleGray = 0x88;
constexpr int kThinLine = 2;
constexpr int kThickLine = 4;

// On a screen whose shorter side is 1072 this makes a margin of 33, a gap of 11, buttons 89 high
// and a text size of 34.
int shorterSide()
{
    return std::min(ScreenWidth(), ScreenHeight());
}

int margin()
{
    return shorterSide() / 32;
}

int gap()
{
    return margin() / 3;
}

int buttonHeight()
{
    return shorterSide() / 12;
}

Pen textPen()
{
    return {.size = std::max(shorterSide() / 31, 1)};
}

Pen titlePen()
{
    return {.size = std::max(shorterSide() / 29, 1), .isBold = true};
}

// Includes the space below the lines, and is 0 without lines, so a missing title leaves no hole.
// Both layOut and draw use it, which keeps the text where room was made for it.
int heightOf(const Pen& pen, const std::vector<std::string>& lines)
{
    return lines.empty() ? 0 : int(lines.size()) * pen.lineHeight() + margin() * 2 / 3;
}

void drawLines(Picture& picture, const Pen& pen, int top, const std::vector<std::string>& lines)
{
    for (const std::string& line : lines) {
        pen.draw(picture, margin(), top, line);
        top += pen.lineHeight();
    }
}

// A label that is too long gets a smaller size.
void drawLabel(Picture& picture, Pen pen, const Area& area, const std::string& label)
{
    // The pen is a copy, so shrinking it leaves other labels alone. It stops at half the size,
    // even if the label is still too wide.
    const int smallest = pen.size / 2;
    while (pen.size > smallest && pen.width(label) > area.width - 2 * gap())
        --pen.size;
    pen.draw(picture, area.x + (area.width - pen.width(label)) / 2, area.y + (area.height - pen.lineHeight()) / 2,
             label);
}

void drawButton(Picture& picture, const Button& button, bool hasFocus)
{
    Area label = button.area;
    if (!button.picture.isEmpty()) {
        // The label takes a strip at the bottom and the picture the rest. With a button height of
        // 80 the whole is 240 high, the strip 60 and the picture 180, so a picture of 100 by 200
        // is drawn 90 wide if the button has the room.
        label = {label.x, label.bottom() - buttonHeight() * 3 / 4, label.width, buttonHeight() * 3 / 4};
        const int height = label.y - button.area.y;
        const int width = std::min(label.width, height * button.picture.width() / button.picture.height());
        picture.draw(label.x + (label.width - width) / 2, button.area.y, button.picture.scaled(width, height));
    }

    const bool isGreyed = button.kind == Button::Kind::Greyed;
    Pen pen = textPen();
    // Greyed wins over focus: such a button keeps its gray label and gets no black ground, only
    // the black frame. White is for a label on that ground.
    pen.gray = isGreyed ? kMiddleGray : hasFocus ? kWhite : kBlack;
    if (hasFocus && !isGreyed)
        picture.fill(label, kBlack);
    picture.frame(button.area, kThinLine, hasFocus ? kBlack : kMiddleGray);
    drawLabel(picture, pen, label, button.label);
}

} // namespace

// Must run after the contents are set and before the box is drawn or touched, since both use the
// areas and lines worked out here. It can be repeated whenever the text or the screen changes.
void Box::layOut()
{
    // Sixteenths of the shorter side: 9 for a menu at a corner, 10 for a number, 14 for the rest.
    // With 1072 that is 603, 670 and 938.
    _area.width = shorterSide() * (corner ? 9 : entry && entry->isNumeric ? 10 : 14) / 16;
    const int innerWidth = _area.width - 2 * margin();
    _titleLines = titlePen().wrap(title, innerWidth);
    _textLines = textPen().wrap(text, innerWidth);

    int top = margin() + heightOf(titlePen(), _titleLines) + heightOf(textPen(), _textLines);
    if (entry) {
        _entryArea = {margin(), top, innerWidth, buttonHeight()};
        top = _entryArea.bottom() + margin() * 2 / 3;
    }
    if (percent) {
        _barArea = {margin(), top, innerWidth, margin()};
        top = _barArea.bottom() + margin() * 2 / 3;
    }
    // Each part above has left two thirds of a margin below itself. With no buttons to follow,
    // that is taken off again.
    _area.height = (rows.empty() ? top - margin() * 2 / 3 : layOutButtons(top)) + margin();

    // Never below 0, as std::clamp needs an upper bound no smaller than the lower. A box 603 wide
    // on a screen of 1072 has 469 to spare, so a corner at 800 is moved back to 469.
    const Position room{std::max(ScreenWidth() - _area.width, 0), std::max(ScreenHeight() - _area.height, 0)};
    _area.x = corner ? std::clamp(corner->x, 0, room.x) : room.x / 2;
    _area.y = corner ? std::clamp(corner->y, 0, room.y) : room.y / 2;
}

// Gives the bottom of the last row.
int Box::layOutButtons(int top)
{
    // One gap wider than the inside, because each button gives up a gap on its right, the last one
    // too. For a span of 100, a gap of 10 and three buttons, they start at 0, 33 and 66 and are
    // 23, 23 and 24 wide, ending at 90.
    const int span = _area.width - 2 * margin() + gap();
    for (std::vector<Button>& row : rows) {
        // The first button decides for the whole row, so a row must not be empty.
        const int height = row.front().picture.isEmpty() ? buttonHeight() : buttonHeight() * 3;
        const int count = int(row.size());
        for (int i = 0; i < count; ++i) {
            const int left = span * i / count;
            row[size_t(i)].area = {margin() + left, top, span * (i + 1) / count - left - gap(), height};
        }
        top += height + gap();
    }
    return top - gap();
}

void Box::draw(Picture& screen) const
{
    // Drawn in a picture of its own, where the areas count from the box's corner, and then put on
    // the screen as one. The white rim sets it off from what lies below.
    Picture picture(_area.width, _area.height);
    drawLines(picture, titlePen(), margin(), _titleLines);
    drawLines(picture, textPen(), margin() + heightOf(titlePen(), _titleLines), _textLines);
    if (entry)
        drawEntry(picture);
    if (percent)
        drawBar(picture);
    for (const std::vector<Button>& row : rows)
        for (const Button& button : row)
            drawButton(picture, button, &button == &rows[_focus.row][_focus.column]);
    picture.frame(picture.bounds(), kThickLine, kBlack);

    screen.fill(_area.inset(-gap()), kWhite);
    screen.draw(_area.x, _area.y, picture);
}

// Of a long text the end is seen.
void Box::drawEntry(Picture& picture) const
{
    const Pen pen = textPen();
    const Area inside = _entryArea.inset(gap());
    Picture line(inside.width, pen.lineHeight());
    const int width = pen.width(entry->text);
    // A negative start pushes the beginning of a long text out on the left. In a line of 300 with
    // a gap of 10, a text 400 wide starts at -110 and ends at 290, with the cursor after it; one
    // 100 wide starts at 10.
    const int left = std::min(gap(), line.width() - gap() - width);
    if (entry->isSelected)
        line.fill({left, 0, width, line.height()}, kLightGray);
    pen.draw(line, left, 0, entry->text);
    line.fill({left + width + kThinLine, 0, kThinLine, line.height()}, kBlack);

    picture.draw(inside.x, inside.y + (inside.height - line.height()) / 2, line);
    picture.frame(_entryArea, kThinLine, kBlack);
}

void Box::drawBar(Picture& picture) const
{
    picture.frame(_barArea, kThinLine, kBlack);
    // The clamp keeps a percentage out of range from drawing past the frame. At 45, a bar 300 wide
    // is filled for 135.
    picture.fill({_barArea.x, _barArea.y, _barArea.width * std::clamp(*percent, 0, 100) / 100, _barArea.height},
                 kBlack);
}

} // namespace dravik
