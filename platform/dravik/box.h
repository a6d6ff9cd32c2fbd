// The one kind of box behind every dialog, menu, keyboard and progress bar: a title, a text, an entry line, a bar and
// buttons in rows, each where it is wanted. Open boxes lie in a stack; the top one gets the keys and touches.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "loop.h"
#include "picture.h"

namespace dravik {

struct Button {
    enum class Kind { Choice, Greyed, Letter, Erase, Cancel };

    std::string label;
    int value = 0; // what a choice gives; the character of a letter
    Kind kind = Kind::Choice;
    Picture picture = {};
    Area area = {}; // in the box
};

struct Entry {
    std::string text;
    size_t maxBytes = 0;
    bool isNumeric = false;
    bool isSelected = true; // the first character typed replaces all

    void type(char32_t character);
};

class Box {
public:
    std::string title;
    std::string text;
    std::optional<Entry> entry;
    std::optional<int> percent;
    std::vector<std::vector<Button>> rows;
    std::optional<Position> corner; // without one the box stands in the middle
    bool closesByTapBeside = true;

    // Called when the box has gone. Without `onCancel` it cannot be cancelled.
    std::function<void(int value, const std::string& entered)> onChoice;
    std::function<void()> onCancel;

    void focusOn(int value);
    void layOut();
    void draw(Picture& screen) const;
    void handle(int type, int p1, int p2);

    // The value of a button or the text for the entry line. Both say false when the box does not take that.
    bool answer(const std::string& answer);
    bool cancel();

private:
    struct Place {
        size_t row = 0;
        size_t column = 0;
    };

    template <class Test>
    std::optional<Place> findButton(Test test) const;
    std::optional<Place> buttonAt(Position onScreen) const;
    std::optional<Place> choiceOf(int value) const;
    void onKey(int key);
    void moveFocus(int down, int right);
    void press(Place place);
    void choose(int value);

    int layOutButtons(int top);
    void drawEntry(Picture& picture) const;
    void drawBar(Picture& picture) const;

    Place _focus;
    Area _area; // on the screen; the others in the box
    Area _entryArea;
    Area _barArea;
    std::vector<std::string> _titleLines;
    std::vector<std::string> _textLines;
};

Box& openBox(Box&& box);
void closeBox(const Box& box);
void closeAllBoxes();
Box* topBox();
Box* findProgressBox();
void drawBoxes(Picture& screen);
int handleBoxEvent(int type, int p1, int p2);

} // namespace dravik
