/*
 * Supplies the stylesheet of a view and fills the reader's style settings into it.
 * expandStyleSheetVariables() copies the text and replaces each variable on the way: a single
 * setting becomes one declaration, and a name ending in ".all" becomes a whole group, joined by
 * joinStyleDeclarations(). Both ways end in appendDeclaration(), which closes every value, so that
 * the pieces can follow each other without further separators. Nothing is kept between calls, and
 * a variable without a value simply disappears.
 */
#include "view/view_style_sheet.h"

#include <algorithm>

#include "core/doc_format.h"
#include "core/text/string_convert.h"

// Holds no variables, so expansion returns it unchanged. In a raw string a comment would become
// part of the stylesheet.
const Char8 kDefaultStyleSheet[] = R"(
image { text-align: center; text-indent: 0px }
empty-line { height: 1em; }
sub { vertical-align: sub; font-size: 70% }
sup { vertical-align: super; font-size: 70% }
body > image, section > image { text-align: center; margin-before: 1em; margin-after: 1em }
p > image { display: inline }
a { vertical-align: super; font-size: 80% }
p { margin-top:0em; margin-bottom: 0em }
text-author { font-weight: bold; font-style: italic; margin-left: 5%}
empty-line { height: 1em }
epigraph { margin-left: 30%; margin-right: 4%; text-align: left; text-indent: 1px; font-style: italic; margin-top: 15px; margin-bottom: 25px; font-family: Times New Roman, serif }
strong, b { font-weight: bold }
emphasis, i { font-style: italic }
title { text-align: center; text-indent: 0px; font-size: 130%; font-weight: bold; margin-top: 10px; margin-bottom: 10px; font-family: Times New Roman, serif }
subtitle { text-align: center; text-indent: 0px; font-size: 150%; margin-top: 10px; margin-bottom: 10px }
title { page-break-before: always; page-break-inside: avoid; page-break-after: avoid; }
body { text-align: justify; text-indent: 2em }
cite { margin-left: 30%; margin-right: 4%; text-align: justyfy; text-indent: 0px;  margin-top: 20px; margin-bottom: 20px; font-family: Times New Roman, serif }
td, th { text-indent: 0px; font-size: 80%; margin-left: 2px; margin-right: 2px; margin-top: 2px; margin-bottom: 2px; text-align: left; padding: 2px }
th { font-weight: bold }
table > caption { padding: 2px; text-indent: 0px; font-size: 80%; font-weight: bold; text-align: left; background-color: #AAAAAA }
table { border-spacing:2px;}
body[name="notes"] { font-size: 70%; }
body[name="notes"]  section[id] { text-align: left; }
body[name="notes"]  section[id] title { display: block; text-align: left; font-size: 110%; font-weight: bold; page-break-before: auto; page-break-inside: auto; page-break-after: auto; }
body[name="notes"]  section[id] title p { text-align: left; display: inline }
body[name="notes"]  section[id] empty-line { display: inline }
code, pre { display: block; white-space: pre; font-family: "Courier New", monospace }
)";

namespace {

using std::string_view;

void appendDeclaration(String8& css, const String32& value)
{
    if (value.isEmpty())
        return;
    css += string32ToUtf8(value);
    // Closes a value just once: both "text-indent: 0px" and "text-indent: 0px;" end up with one
    // semicolon and a space.
    css += value.lastChar() == ';' ? " " : "; ";
}

void appendVariable(String8& css, string_view name, ZRPropAccessor& styles)
{
    const auto isNameChar = [](char c) { return (c >= 'a' && c <= 'z') || c == '-' || c == '.'; };
    // A name with any other character, such as a capital or a digit, yields nothing, and the
    // variable is dropped from the text.
    if (!std::ranges::all_of(name, isNameChar))
        return;
    const String8 key(name.data(), int(name.size()));
    // Only "all" is cut off and the dot stays: "def.all" asks for the group "def.", which cannot
    // take in a neighbour such as "default".
    if (name.ends_with(".all"))
        css += joinStyleDeclarations(*styles.subAccessor(key.substr(0, key.findLastChars("all")).data()));
    else
        appendDeclaration(css, styles.textOr(key.data(), ""));
}

} // namespace

const Char32* styleSheetFileFor(int format)
{
    constexpr std::pair<DocFormat, const Char32*> kFiles[] = {
        {DocFormatText, U"txt.css"}, {DocFormatRtf, U"rtf.css"}, {DocFormatEpub, U"epub.css"},
        {DocFormatHtml, U"htm.css"}, {DocFormatChm, U"chm.css"}, {DocFormatDoc, U"doc.css"},
    };
    for (const auto& [itsFormat, file] : kFiles) {
        if (itsFormat == format)
            return file;
    }
    // Formats that the table does not list share this file.
    return U"fb2.css";
}

// For "p { $def.align; }" it copies "p { ", looks up "def.align", appends the value with its own
// "; " and goes on behind the semicolon.
String8 expandStyleSheetVariables(const String8& css, ZRPropAccessor& styles)
{
    String8 expanded;
    string_view rest = css.view();
    for (size_t sign; (sign = rest.find('$')) != rest.npos;) {
        expanded.append(rest.substr(0, sign));
        rest.remove_prefix(sign + 1);
        // The name runs to the first blank, semicolon or closing brace, or to the end of the text
        // if none follows. That character is swallowed, so a variable before a brace needs its own
        // semicolon.
        const string_view name = rest.substr(0, rest.find_first_of(" \t\n\r;}"));
        appendVariable(expanded, name, styles);
        // Limited because a name at the very end has no character behind it, and remove_prefix()
        // must not go past the end.
        rest.remove_prefix(std::min(name.size() + 1, rest.size()));
    }
    expanded.append(rest);
    return expanded;
}

String8 joinStyleDeclarations(const ZRPropAccessor& group)
{
    String8 css;
    for (int i = 0; i < group.entryCount(); ++i) {
        const string_view name = group.nameAt(i);
        // In a group with "color", "color.day" and "color.night", only the first is written.
        if (!name.ends_with(".day") && !name.ends_with(".night"))
            appendDeclaration(css, group.valueAt(i));
    }
    return css;
}
