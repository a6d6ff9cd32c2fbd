// Picking a word of the screen with a few digits, each of which stands for a group of letters.
#pragma once

#include <vector>

#include "core/text/string_list.h"
#include "dom/page/range_text.h"

class LVDocView;

class TEncoding {
public:
    TEncoding(); // the Latin alphabet on the digits 1 to 5
    explicit TEncoding(const String32List& groups) : _groups(groups) {}

    const String32List& groups() const { return _groups; } // by digit
    String8 encode(const String32& lowerCaseWord) const;   // "0" for a letter of no group

private:
    String32List _groups;
};

struct T9WordEntry {
    String32 word; // as it first stands on the screen
    String32 lowerCase;
    String8 code;
    std::vector<ldomWordRef> occurrences;
};

// Keeps the digits typed and the words whose codes begin with them, and has the view mark the selected one.
class selector {
public:
    explicit selector(LVDocView& view) : _view(view) {}

    void buildIndex(const TEncoding& encoding); // of the words on the screen; forgets the digits

    void push(int digit); // refused when no word goes on with it
    bool pop();           // true when there was no digit
    void clear() { setDigits({}); }
    void step(int direction); // through the candidates, and round their ends

    const String8& digits() const { return _digits; }
    String32 selectedWord() const; // empty without digits

private:
    void addOccurrence(const ldomWordRef& place, const TEncoding& encoding);
    std::vector<const T9WordEntry*> match(const String8& digits) const;
    void setDigits(const String8& digits);
    void highlight();

    LVDocView& _view;
    std::vector<T9WordEntry> _entries;
    String8 _digits;
    std::vector<const T9WordEntry*> _candidates;
    int _selected = 0;
};
