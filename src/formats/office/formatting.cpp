/*
 * Settles formatting from the general to the near: setMark and setOutlineLevel record what a style
 * or a run decides, overlaidBy lays the nearer settings over the farther ones, and
 * NamedStyles::resolve does so along the chain of parents and keeps the result in the style. Apart
 * from that, two functions split a field instruction into words and take a link target or a symbol
 * out of it.
 */
#include "formats/office/formatting.h"

#include <algorithm>
#include <vector>

#include "core/text/string_convert.h"

namespace {

constexpr int kMaxInheritance = 32; // styles may name each other in a ring

// The blanks between quotation marks part no words.
std::vector<String32> wordsOfInstruction(const String32& instruction)
{
    // It begins with one empty word, so callers may read words[0] even of an empty instruction. A
    // closing quotation mark or a final blank leaves an empty word at the end.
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
    // A mark switched off is recorded too, so that overlaidBy can take away one that a parent
    // style switched on.
    setMarks |= mark;
    marks = isOn ? marks | mark : marks & ~mark;
}

void Formatting::setOutlineLevel(int level)
{
    headingLevel = level >= 0 && level < kMaxHeadingLevel ? level + 1 : 0;
}

Formatting Formatting::overlaidBy(const Formatting& nearer) const
{
    // Asks whether the field has a value, not what it is, so a nearer 0 or false wins over a
    // farther setting.
    const auto nearest = [&](auto field) { return nearer.*field ? nearer.*field : this->*field; };
    return {.marks = uint16_t((marks & ~nearer.setMarks) | nearer.marks),
            .setMarks = uint16_t(setMarks | nearer.setMarks),
            .symbolFont = nearest(&Formatting::symbolFont),
            .alignment = nearest(&Formatting::alignment),
            .headingLevel = nearest(&Formatting::headingLevel),
            .isTitle = nearest(&Formatting::isTitle),
            .breaksPageBefore = nearest(&Formatting::breaksPageBefore),
            .listId = nearest(&Formatting::listId),
            .listLevel = nearest(&Formatting::listLevel),
            .leftIndent = nearest(&Formatting::leftIndent),
            .rightIndent = nearest(&Formatting::rightIndent),
            .firstLineIndent = nearest(&Formatting::firstLineIndent)};
}

Formatting NamedStyles::resolve(const String32& name) const
{
    const auto found = _styles.find(name);
    if (found == _styles.end())
        return {};
    const Style& style = found->second;
    // A result kept here does not notice a parent that is defined later.
    if (!style.resolved)
        style.resolved = inheritedBy(style);
    return *style.resolved;
}

Formatting NamedStyles::inheritedBy(const Style& style) const
{
    Formatting formatting = style.formatting;
    auto parent = _styles.find(style.parent);
    for (int depth = 1; parent != _styles.end() && depth < kMaxInheritance; ++depth) {
        formatting = parent->second.formatting.overlaidBy(formatting);
        parent = _styles.find(parent->second.parent);
    }
    return formatting;
}

String32 hyperlinkTargetOf(const String32& fieldInstruction)
{
    const std::vector<String32> words = wordsOfInstruction(fieldInstruction);
    if (!(words[0] == U"HYPERLINK"))
        return {};
    String32 address, bookmark;
    // HYPERLINK "a.html" \l "b" gives "a.html#b". A word behind another switch is taken for its
    // argument and passed over.
    for (size_t i = 1; i < words.size(); ++i) {
        if (words[i - 1] == U"\\l")
            bookmark = String32(U"#") + words[i];
        else if (address.isEmpty() && words[i][0] != '\\' && words[i - 1][0] != '\\')
            address = words[i];
    }
    return address + bookmark;
}

Char32 symbolOf(const String32& fieldInstruction)
{
    const std::vector<String32> words = wordsOfInstruction(fieldInstruction);
    const auto typeface = std::ranges::find(words, String32(U"\\f"));
    // The distance is 0 when \f is missing and 1 when no typeface follows it.
    if (!(words[0] == U"SYMBOL") || words.end() - typeface < 2)
        return 0;
    return symbolCharacter(symbolFontNamed(string32ToUtf8(typeface[1]).view()), Char32(words[1].toInt()));
}
