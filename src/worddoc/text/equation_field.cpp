/*
 * Reduces the code of an equation field to a line of plain text. The reader consumes the text from
 * the front and calls itself for the arguments of each switch, so nested expressions are resolved
 * from the inside out. Layout is lost: "eq \f(1,2)" becomes "1/2".
 */
#include "worddoc/text/equation_field.h"

#include <algorithm>
#include <vector>

namespace {

// Limits the recursion, since the nesting comes from the document.
constexpr int kMaxDepth = 8;

char16_t lower(char16_t c)
{
    return c >= 'A' && c <= 'Z' ? char16_t(c | 0x20) : c;
}

// Reads an expression from its beginning on; what it has read is gone from the text.
class EquationReader {
public:
    explicit EquationReader(std::u16string_view text) : _text(text) {}

    // Up to the end of an argument.
    std::u16string read(int depth = 0)
    {
        std::u16string shown;
        // At depth 0 commas and brackets are ordinary text. Deeper down they stay unread, for
        // readArguments to see which one ended the argument.
        while (!_text.empty() && !(depth > 0 && isEndOfArgument(_text.front()))) {
            const char16_t c = take();
            if (c != '\\')
                shown += c;
            else if (!_text.empty())
                shown += readSwitch(lower(take()), depth);
        }
        return shown;
    }

private:
    static bool isEndOfArgument(char16_t c) { return c == ',' || c == ';' || c == ')'; }

    char16_t take()
    {
        const char16_t c = _text.front();
        _text.remove_prefix(1);
        return c;
    }

    std::u16string readSwitch(char16_t name, int depth)
    {
        if (name == '*') {
            skipFormat();
            return {};
        }
        // An escaped comma or bracket comes through here, already taken, and so doesn't end the
        // argument.
        if (name < 'a' || name > 'z')
            return std::u16string(1, name); // a sign that is meant as it is
        // Options between the name and the bracket are skipped with it. Without a bracket, or too
        // deep, the rest of the text is given up, which also ends the outer loops.
        const size_t arguments = _text.find(u'(');
        if (arguments == _text.npos || depth == kMaxDepth) {
            _text = {};
            return {};
        }
        _text.remove_prefix(arguments + 1);
        return join(name, readArguments(depth + 1));
    }

    // "jc2", or "Font:MS Mincho" in quotes.
    void skipFormat()
    {
        _text.remove_prefix(std::min(_text.find_first_not_of(u' '), _text.size()));
        const bool isQuoted = _text.starts_with(u'"');
        // In quotes the search starts at 1, behind the opening quote.
        const size_t end = _text.find(isQuoted ? u'"' : u' ', isQuoted);
        _text.remove_prefix(end == _text.npos ? _text.size() : end + 1);
    }

    std::vector<std::u16string> readArguments(int depth)
    {
        // Even empty brackets give one empty argument, so join may rely on a last one. A missing
        // closing bracket ends the list with the text.
        std::vector<std::u16string> arguments;
        do
            arguments.push_back(read(depth));
        while (!_text.empty() && take() != ')');
        return arguments;
    }

    static std::u16string join(char16_t name, const std::vector<std::u16string>& arguments)
    {
        if (name == 'o')
            return arguments.back();
        std::u16string all;
        for (const std::u16string& argument : arguments) {
            // No separator is set before the first text, so empty arguments at the front leave no
            // trace.
            if (!all.empty())
                all += name == 'f' ? u'/' : u' ';
            all += argument;
        }
        return all;
    }

    std::u16string_view _text;
};

} // namespace

std::u16string wordEquationText(std::u16string_view fieldCode)
{
    fieldCode.remove_prefix(std::min(fieldCode.find_first_not_of(u' '), fieldCode.size()));
    if (fieldCode.size() < 3 || lower(fieldCode[0]) != 'e' || lower(fieldCode[1]) != 'q' || fieldCode[2] != ' ')
        return {};
    std::u16string text = EquationReader(fieldCode.substr(3)).read();
    text.erase(0, text.find_first_not_of(u' '));
    // For text of blanks alone nothing is found, and the sum wraps to 0, which erases from the
    // start.
    text.erase(text.find_last_not_of(u' ') + 1);
    return text;
}
