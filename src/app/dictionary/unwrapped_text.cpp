/*
 * Finds the width that articles were wrapped to and joins the lines that the wrapping broke.
 * findWrapWidth() takes the longest line with a space in it from all articles given, and
 * unwrapped() then compares each line of one article with the line before. continues() joins the
 * two if the next line's first word had no room, its indent is not smaller, and it does not look
 * like a new item.
 */
#include "app/dictionary/unwrapped_text.h"

#include <algorithm>
#include <cctype>

namespace {

// Whole characters: a byte that continues one has no column of its own.
int columnsOf(std::string_view text)
{
    return int(std::ranges::count_if(text, [](char byte) { return (uint8_t(byte) & 0xC0) != 0x80; }));
}

std::string_view takeLine(std::string_view& text)
{
    const std::string_view line = text.substr(0, text.find('\n'));
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    return line;
}

std::string_view withoutIndent(std::string_view line)
{
    return line.substr(std::min(line.find_first_not_of(" \t"), line.size()));
}

// "2. ", "v 1: ", "(a) ", "Note: "
bool beginsItem(std::string_view text)
{
    const size_t mark = text.find_first_of(".:)");
    // The mark must end the text or have a space after it, so "e.g." begins no item. Nor does "in
    // 1984. ", whose label has seven characters.
    if (mark == text.npos || mark == 0 || (mark + 1 < text.size() && text[mark + 1] != ' '))
        return false;
    const std::string_view label = text.substr(0, mark);
    constexpr size_t kLongestNumber = 6;
    const bool isNumber = std::isdigit(uint8_t(label.back())) && label.size() <= kLongestNumber;
    const bool isLetter = label.size() == 2 && label[0] == '(';
    const bool isWord = text[mark] == ':' && std::isalpha(uint8_t(label[0])) && label.find(' ') == label.npos;
    return isNumber || isLetter || isWord;
}

// Its first word had no room in the line before, and nothing says that it begins something new.
bool continues(std::string_view line, std::string_view next, int wrapWidth)
{
    const std::string_view text = withoutIndent(next);
    const bool isDeeper = next.size() - text.size() >= line.size() - withoutIndent(line).size();
    const std::string_view word = text.substr(0, text.find(' '));
    // At a width of 72, a line of 68 columns and a word of 4 would need 73 with the space, so the
    // lines are joined. A word of 3 would have fitted, so that break was meant.
    return !text.empty() && isDeeper && columnsOf(line) + 1 + columnsOf(word) > wrapWidth && !beginsItem(text);
}

// "dog-" and "iron" were one word.
bool endsInHyphen(std::string_view line)
{
    return line.size() > 1 && line.back() == '-' && std::isalpha(uint8_t(line[line.size() - 2]));
}

} // namespace

int findWrapWidth(std::span<const std::string> articles)
{
    constexpr int kNarrowest = 60;
    constexpr int kWidest = 80;
    int longest = 0;
    for (std::string_view text : articles) {
        while (!text.empty()) {
            const std::string_view line = takeLine(text);
            if (withoutIndent(line).find(' ') != line.npos) // an address could not be broken
                longest = std::max(longest, columnsOf(line));
        }
    }
    return longest >= kNarrowest && longest <= kWidest ? longest : kNotWrapped;
}

std::string unwrapped(std::string_view article, int wrapWidth)
{
    if (wrapWidth == kNotWrapped)
        return std::string(article);
    std::string text;
    std::string_view line;
    while (!article.empty()) {
        const std::string_view next = takeLine(article);
        if (!text.empty() && continues(line, next, wrapWidth)) {
            text += endsInHyphen(line) ? "" : " ";
            text += withoutIndent(next);
        } else {
            text += text.empty() ? "" : "\n";
            text += next;
        }
        // Kept as it stood in the article: the joined paragraph's length would say nothing about
        // the next break.
        line = next;
    }
    return text;
}
