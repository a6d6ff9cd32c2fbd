#include "style/css/font_family_list.h"

#include <string>

namespace {

bool isBlank(Char8 c)
{
    return c == ' ' || c == '\t' || c == '\n' || c == '\r' || c == '\f';
}

} // namespace

int splitFontFamilyList(const Char8* text, String8List& names)
{
    std::string name;
    const auto finishName = [&] {
        if (!name.empty())
            names.add(String8(name.data(), int(name.size())));
        name.clear();
    };

    Char8 quote = 0; // the open one
    bool afterBlank = false;
    int pos = 0;
    for (; text[pos]; ++pos) {
        const Char8 c = text[pos];
        if (isBlank(c)) {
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
        } else if (!quote && (c == ';' || c == '}')) {
            break;
        } else {
            if (afterBlank && !quote && !name.empty())
                name += ' ';
            name += c;
        }
        afterBlank = false;
    }
    finishName();
    return pos;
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
