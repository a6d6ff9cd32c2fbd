// Word writes readings above a word, and letters in a circle, as a field for equations that has no result:
// EQ \* jc2 \* hps10 \o\ad(\s\up 9(reading),word)
#pragma once

#include <string>
#include <string_view>

// What is left of an equation as plain text: of things one above the other the last, which is the word itself. Empty
// for other fields.
std::u16string wordEquationText(std::u16string_view fieldCode);
