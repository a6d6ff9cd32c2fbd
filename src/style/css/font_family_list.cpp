/*
 * Turns the text of a font-family list into names and back again. The splitter goes through the
 * text once, gathers a name byte by byte and hands it over at a comma, at a quote or at the end;
 * the joiner writes the quoted form, whose first name can be had without splitting.
 */
#include "style/css/font_family_list.h"

#include <string>

#include "style/css/css_scan.h"

namespace {

constexpr int kMaxNames = 256; // a list in an attribute may have millions

} // namespace

int splitFontFamilyList(const Char8* text, String8List& names)
{
    std::string name;
    const auto finishName = [&] {
        if (!name.empty() && names.count() < kMaxNames)
            names.add(String8(name.data(), int(name.size())));
        name.clear();
    };

    Char8 quote = 0; // the open one
    bool afterBlank = false;
    const Char8* cursor = text;
    while (*cursor && (quote || (*cursor != ';' && *cursor != '}'))) {
        if (!quote && skipComment(cursor)) {
            afterBlank = true;
            continue;
        }
        const Char8 c = *cursor++;
        if (isWhitespace(uint8_t(c))) {
            if (quote)
                name += c;
            afterBlank = true;
            continue;
        }
        if (quote ? c == quote : c == '"' || c == '\'') {
            finishName();
            quote = quote ? 0 : c;
        } else if (!quote && c == ',') {
            finishName();
        } else {
            // Outside quotes a run of blanks and comments becomes one space within a name and
            // nothing before it.
            if (afterBlank && !quote && !name.empty())
                name += ' ';
            name += c;
        }
        afterBlank = false;
    }
    finishName();
    return int(cursor - text);
}

String8 joinFontFamilyList(const String8List& names)
{
    String8 text;
    for (const String8& name : names) {
        text += text.isEmpty() ? "\"" : ", \"";
        text += name;
        text += '"';
    }
    return text;
}

std::string_view firstOfJoinedList(std::string_view list)
{
    // The name starts behind the opening quote: in "Foo", "Bar" the next quote is at 4, so 3
    // characters are taken from 1.
    return list.empty() ? list : list.substr(1, list.find('"', 1) - 1);
}
