// Small operations on text that several subsystems share.
#pragma once

#include <algorithm>
#include <string_view>
#include <type_traits>

#include "core/text/string_classes.h"

// Decodes the %XX escapes of a link, whose bytes are UTF-8. "%00" stays as it is.
String32 percentDecode(const String32& text);

// The byte that the two digits after a '%' stand for; 0 when they are no hexadecimal digits.
int hexPairValue(const Char32* percentSign);

String32 dropSoftHyphens(const String32& text);

// Collapses white space in place and returns the new length. The buffer ends with a 0 unit. `joinHyphen` removes the
// hyphen of a word broken at a line's end.
int compactSpacesChars32(Char32* text, int length, bool keepLeading, bool keepTrailing, bool joinHyphen);

// Takes the first word off a list such as the value of a class attribute; it is empty between two spaces.
template <class Unit>
std::basic_string_view<Unit> takeSpaceSeparatedWord(std::basic_string_view<Unit>& list)
{
    const std::basic_string_view<Unit> word = list.substr(0, list.find(' '));
    list.remove_prefix(std::min(word.size() + 1, list.size()));
    return word;
}

template <class Unit>
bool hasSpaceSeparatedWord(std::basic_string_view<Unit> list, std::type_identity_t<std::basic_string_view<Unit>> word)
{
    while (!list.empty()) {
        if (takeSpaceSeparatedWord(list) == word)
            return true;
    }
    return false;
}
