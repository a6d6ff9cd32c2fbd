#include "style/css/style_sheet_import.h"

#include <cstring>

#include "core/paths.h"
#include "core/text/string_convert.h"
#include "core/text/text_tools.h"
#include "dom/document.h"
#include "graphics/fonts/document_font_list.h"
#include "stream/open_path.h"
#include "stream/parser/text_loading.h"
#include "style/css/css_scan.h"
#include "style/css/font_face_rules.h"
#include "style/css/parsed_style_sheet.h"
#include "style/css/style_rule_set.h"
#include "style/css/style_sheet.h"

namespace {

constexpr int kMaxImportDepth = 10;
// Within that depth, files that each import the next several times would still multiply into millions.
constexpr int kMaxImportsPerLoad = 256;

std::string_view parseImportAddress(const Char8*& cursor, bool inParentheses)
{
    const bool isQuoted = *cursor == '"' || *cursor == '\'';
    const Char8 quote[] = {isQuoted ? *cursor++ : '\0', '\0'};
    const Char8* ends = isQuoted ? quote : inParentheses ? " \t\r\n)" : " \t\r\n";
    const std::string_view address(cursor, std::strcspn(cursor, ends));
    cursor += address.size();
    if (isQuoted)
        matchChar(quote[0], cursor);
    return address;
}

// An "@import" among the first rules of a sheet, with the "@charset" before it and the list of media behind it.
bool parseLeadingImport(const Char8*& cursor, String32& address)
{
    const Char8* text = cursor;
    skipSpacesAndComments(text);
    if (matchKeyword("@charset", text))
        skipAtRule(text);
    String8 url;
    if (!parseImportRule(text, url))
        return false;

    const Char8* endOfMedia = text + std::strcspn(text, ";{@");
    cursor = text[-1] != ';' && *endOfMedia == ';' ? endOfMedia + 1 : text;
    address = utf8String8ToString32(url);
    return true;
}

// Most fonts are known before the text is read. Those that only a chapter's own styles name are added here; the list is
// lent to the document with nothing but them in it, since a font must not be registered twice.
void addNewFonts(const String8& text, const String32& codeBase, ldomDocument& document)
{
    DocumentFontList& known = document.embeddedFonts();
    const int knownCount = known.count();
    addFontFaces(text, codeBase, known);
    if (known.count() == knownCount)
        return;
    DocumentFontList added;
    for (int i = knownCount; i < known.count(); ++i)
        added.addOrUpdate(known[i].url, known[i].face, known[i].bold, known[i].italic);
    std::swap(known, added);
    document.loadEmbeddedFontFaces();
    std::swap(known, added);
    document.styleFontMap().clear(); // other fonts may have stood in for these
}

ParsedStyleSheet parseBookSheet(const String32& text, const String32& codeBase, ldomDocument& document, size_t room)
{
    const String8 utf8 = string32ToUtf8(text);
    addNewFonts(utf8, codeBase, document);
    const Char8* cursor = utf8.data();
    ParsedStyleSheet sheet;
    for (String32 address; parseLeadingImport(cursor, address);)
        sheet.imports.push_back(LVJoinRelativePath(codeBase, address));
    sheet.rules = std::make_shared<StyleRuleSet>(cursor, document, false, codeBase, room);
    constexpr size_t kUsualLengthOfRule = 50; // even the shortest takes as long
    document.styleSheet().noteParsedText(std::max(size_t(utf8.length()), sheet.rules->size() * kUsualLengthOfRule));
    return sheet;
}

// Nothing for a file that is missing or empty.
std::optional<ParsedStyleSheet> loadBookSheet(const String32& path, ldomDocument& document, size_t room)
{
    ParsedStyleSheetFiles& parsedFiles = document.styleSheet().parsedFiles();
    const CssEnvironment environment = CssEnvironment::of(document);
    if (const ParsedStyleSheet* known = parsedFiles.find(path, environment))
        return *known;

    LVStreamRef file = document.container()->OpenItemStream(path, OpenRead);
    if (!file) // links escape the blanks of a name and its letters beyond ASCII
        file = document.container()->OpenItemStream(percentDecode(path), OpenRead);
    const String32 text = loadStreamText(file);
    if (text.isEmpty())
        return std::nullopt;
    String32 codeBase = path;
    LVPathPopLastSegment(codeBase);
    const ParsedStyleSheet sheet = parseBookSheet(text, codeBase, document, room);
    if (sheet.rules->size() < room) // else the next part of the book may have more for it
        parsedFiles.keep(path, environment, sheet);
    return sheet;
}

} // namespace

bool parseImportRule(const Char8*& cursor, String8& url)
{
    url.clear();
    const Char8* text = cursor;
    skipSpacesAndComments(text);
    if (!matchChars("@import", text))
        return false;

    skipSpacesAndComments(text);
    const bool inParentheses = matchChars("url", text);
    if (inParentheses && !(skipSpacesAndComments(text) && matchChar('(', text)))
        return false;
    skipSpacesAndComments(text);
    const std::string_view address = parseImportAddress(text, inParentheses);
    skipSpacesAndComments(text);
    if (address.empty() || (inParentheses && !matchChar(')', text)))
        return false;

    skipSpacesAndComments(text);
    matchChar(';', text);
    url.append(address);
    cursor = text;
    return true;
}

bool readStyleSheetFile(const String32& path, String8& text)
{
    const LVStreamRef stream = LVOpenPathStream(path, OpenRead);
    if (!stream)
        return false;
    const String8 own = string32ToUtf8(loadStreamText(stream));

    const Char8* rest = own.data();
    String8 imported;
    if (String32 address; parseLeadingImport(rest, address))
        imported = string32ToUtf8(loadFileText(LVResolveDotSegments(path, address)));
    text = imported + (imported.isEmpty() ? "" : "\r\n") + rest;
    return !text.isEmpty();
}

StyleSheetImportContext::StyleSheetImportContext(ldomDocument* document)
    : _document(document), _room(document->styleSheet().room())
{
}

bool StyleSheetImportContext::importFile(const String32& path)
{
    if (path.isEmpty() || !_document->container() || _room == 0)
        return false;
    const std::optional<ParsedStyleSheet> sheet = loadBookSheet(path, *_document, _room);
    if (!sheet)
        return false;

    _chain.push_back(path);
    const bool hasRules = addWithImports(*sheet);
    _chain.pop_back();
    return hasRules;
}

bool StyleSheetImportContext::parseWithImports(const String32& codeBase, const String32& text)
{
    return !text.isEmpty() && _room > 0 && addWithImports(parseBookSheet(text, codeBase, *_document, _room));
}

bool StyleSheetImportContext::addWithImports(const ParsedStyleSheet& sheet)
{
    _room -= std::min(_room, sheet.rules->size());
    ++_depth;
    for (const String32& path : sheet.imports) {
        if (_depth > kMaxImportDepth || _importCount >= kMaxImportsPerLoad)
            break;
        if (std::ranges::find(_chain, path) == _chain.end()) {
            ++_importCount;
            importFile(path);
        }
    }
    --_depth;

    DocStyleSheet& target = _document->styleSheet();
    target.addRules(sheet.rules);
    return !target.isEmpty();
}
