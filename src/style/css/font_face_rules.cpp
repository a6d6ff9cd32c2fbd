#include "style/css/font_face_rules.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <tuple>
#include <vector>

#include "core/paths.h"
#include "core/text/text_tools.h"
#include "graphics/fonts/document_font_list.h"
#include "graphics/fonts/font_weight.h"
#include "style/css/css_scan.h"
#include "style/css/font_family_list.h"

namespace {

constexpr int kLightestBold = 600;
constexpr int kMaxFonts = 512; // more than any book brings; each is loaded before the text is styled

struct FontFace {
    String8 family;
    std::vector<String32> urls;
    std::vector<String32> localNames;
    int weight = kRegularWeight;
    bool italic = false;

    bool isBold() const { return weight >= kLightestBold; }
    // By how much the face differs from the plain text of its family.
    std::tuple<bool, bool, int> plainness() const
    {
        return {isBold(), italic, std::abs(weight - (isBold() ? kBoldWeight : kRegularWeight))};
    }
};

// From behind the opening parenthesis to behind the closing one.
String32 readArgument(const Char8*& cursor)
{
    skipSpacesAndComments(cursor);
    const Char8 end[] = {*cursor == '"' || *cursor == '\'' ? *cursor++ : ')', 0};
    const std::string_view argument(cursor, std::strcspn(cursor, end));
    cursor += argument.size();
    cursor += std::strcspn(cursor, ")");
    matchChar(')', cursor);
    return decodeUtf8(trimmed(argument));
}

bool isInValue(const Char8*& cursor)
{
    return skipSpacesAndComments(cursor) && *cursor != ';' && *cursor != '}';
}

void readSources(const Char8*& cursor, FontFace& face)
{
    face.urls.clear(); // a later "src" replaces an earlier one
    face.localNames.clear();
    while (isInValue(cursor)) {
        if (matchKeywordIgnoreCase("url(", cursor))
            face.urls.push_back(readArgument(cursor));
        else if (matchKeywordIgnoreCase("local(", cursor))
            face.localNames.push_back(readArgument(cursor));
        else
            ++cursor;
    }
}

void readDescriptor(const Char8*& cursor, FontFace& face)
{
    enum Descriptor { Family, Source, Weight, Style };
    constexpr std::string_view kNames[] = {"font-family", "src", "font-weight", "font-style"};
    const std::optional<int> descriptor = matchKeywordOf(kNames, cursor);
    if (!descriptor || !skipSpacesAndComments(cursor) || !matchChar(':', cursor) || !isInValue(cursor))
        return;

    if (descriptor == Family) {
        String8List names;
        cursor += splitFontFamilyList(cursor, names);
        face.family = names.isEmpty() ? String8() : names[0];
    } else if (descriptor == Source) {
        readSources(cursor, face);
    } else if (descriptor == Weight) {
        face.weight =
            matchKeywordIgnoreCase("bold", cursor) ? kBoldWeight : parseDigits(cursor).value_or(kRegularWeight);
    } else {
        face.italic = matchKeywordIgnoreCase("italic", cursor) || matchKeywordIgnoreCase("oblique", cursor);
    }
}

// From behind the opening brace.
FontFace readFontFace(const Char8*& cursor)
{
    FontFace face;
    while (skipSpacesAndComments(cursor) && *cursor != '}') {
        readDescriptor(cursor, face);
        while (isInValue(cursor))
            ++cursor;
        matchChar(';', cursor);
    }
    return face;
}

// A file serves for one style of a family: the others that the book draws from it are made of that when they are
// needed, so that bold text is bold.
void addFont(const String32& url, const FontFace& face, DocumentFontList& fonts)
{
    const auto isListed = [&](const DocumentFontEntry& font) { return font.url == url && font.face == face.family; };
    if (fonts.count() < kMaxFonts && std::ranges::none_of(fonts, isListed))
        fonts.addOrUpdate(url, face.family, face.isBold(), face.italic);
}

// An installed font stands in only where the book has no file: once it does, the family's other styles are not loaded.
void addFontFace(const FontFace& face, const String32& codeBase, DocumentFontList& fonts)
{
    if (face.family.isEmpty())
        return;
    for (const String32& url : face.urls) {
        const String32 file = url.substr(0, int(std::min(url.view().find_first_of(U"?#"), url.view().size())));
        if (file.isEmpty() || file.startsWithAscii("data:"))
            continue;
        const bool isOutside = file.findAscii("://") >= 0;
        addFont(isOutside ? file : LVJoinRelativePath(codeBase, percentDecode(file)), face, fonts);
    }
    if (!face.urls.empty())
        return;
    for (const String32& name : face.localNames)
        addFont(name, face, fonts);
}

} // namespace

void addFontFaces(const String8& styleSheet, const String32& codeBase, DocumentFontList& fonts)
{
    std::vector<FontFace> faces;
    for (const Char8* cursor = styleSheet.data(); skipSpacesAndComments(cursor);) {
        if (*cursor++ == '@' && matchKeywordIgnoreCase("font-face", cursor) && skipSpacesAndComments(cursor) &&
            matchChar('{', cursor))
            faces.push_back(readFontFace(cursor));
    }
    // The document takes the first regular and the first bold font of a family, which must not be its thinnest.
    std::ranges::stable_sort(faces, {}, &FontFace::plainness);
    for (const FontFace& face : faces)
        addFontFace(face, codeBase, fonts);
}
