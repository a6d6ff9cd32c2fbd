// Small operations on text that several subsystems share.
#pragma once

#include <algorithm>
#include <string_view>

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
inline std::u32string_view takeSpaceSeparatedWord(std::u32string_view& list)
{
    const std::u32string_view word = list.substr(0, list.find(' '));
    list.remove_prefix(std::min(word.size() + 1, list.size()));
    return word;
}

inline bool hasSpaceSeparatedWord(std::u32string_view list, std::u32string_view word)
{
    while (!list.empty()) {
        if (takeSpaceSeparatedWord(list) == word)
            return true;
    }
    return false;
}
