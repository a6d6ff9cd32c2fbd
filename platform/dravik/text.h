// Texts in UTF-8, drawn in the one face that the stand-in has, with a second for the characters that it lacks.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "picture.h"

namespace dravik {

// Takes the first character off a text that is not empty.
char32_t takeCharacter(std::string_view& text);
void dropLastCharacter(std::string& text);
std::string toUtf8(char32_t character);

struct Pen {
    int size = 0; // in pixels
    uint8_t gray = kBlack;
    bool isBold = false;
    bool isSmooth = true;

    int lineHeight() const { return size * 6 / 5; }
    int width(std::string_view text) const;
    void draw(Picture& picture, int x, int top, std::string_view text) const;

    // Broken at line feeds, between words and, where one is too long, inside it.
    std::vector<std::string> wrap(std::string_view text, int lineWidth) const;
};

} // namespace dravik
