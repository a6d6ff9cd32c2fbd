#include "formats/office/formatting.h"

#include <vector>

namespace {

constexpr int kMaxInheritance = 32; // styles may name each other in a ring

// The blanks between quotation marks part no words.
std::vector<String32> wordsOfInstruction(const String32& instruction)
{
    std::vector<String32> words(1);
    bool isQuoted = false;
    for (const Char32 c : instruction) {
        isQuoted ^= c == '"';
        if (c != '"' && (isQuoted || c != ' '))
            words.back() += c;
        else if (!words.back().isEmpty())
            words.emplace_back();
    }
    return words;
}

} // namespace

void Formatting::setMark(TextMark mark, bool isOn)
{
    setMarks |= mark;
    marks = isOn ? marks | mark : marks & ~mark;
}

void Formatting::setOutlineLevel(int level)
{
    headingLevel = level >= 0 && level < kMaxHeadingLevel ? level + 1 : 0;
}

Formatting Formatting::overlaidBy(const Formatting& nearer) const
{
    const auto nearest = [&](auto field) { return nearer.*field ? nearer.*field : this->*field; };
    return {.marks = uint8_t((marks & ~nearer.setMarks) | nearer.marks),
            .setMarks = uint8_t(setMarks | nearer.setMarks),
            .alignment = nearest(&Formatting::alignment),
            .headingLevel = nearest(&Formatting::headingLevel),
            .breaksPageBefore = nearest(&Formatting::breaksPageBefore),
            .listId = nearest(&Formatting::listId),
            .listLevel = nearest(&Formatting::listLevel)};
}

Formatting NamedStyles::resolve(const String32& name) const
{
    Formatting formatting;
    auto style = _styles.find(name);
    for (int depth = 0; style != _styles.end() && depth < kMaxInheritance; ++depth) {
        formatting = style->second.formatting.overlaidBy(formatting);
        style = _styles.find(style->second.parent);
    }
    return formatting;
}

String32 hyperlinkTargetOf(const String32& fieldInstruction)
{
    const std::vector<String32> words = wordsOfInstruction(fieldInstruction);
    if (!(words[0] == U"HYPERLINK"))
        return {};
    String32 address, bookmark;
    for (size_t i = 1; i < words.size(); ++i) {
        if (words[i - 1] == U"\\l")
            bookmark = String32(U"#") + words[i];
        else if (address.isEmpty() && words[i][0] != '\\' && words[i - 1][0] != '\\')
            address = words[i];
    }
    return address + bookmark;
}
