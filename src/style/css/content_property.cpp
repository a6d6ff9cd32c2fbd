/*
 * Packs the value of "content" into one string of items and later turns it back into text.
 * parseContentProperty writes the items through appendItem, and the later steps walk them with
 * takeItem, so these two have to agree on the layout. A value with quotes begins with a mark until
 * resolveContentProperty has put strings in place of its quote items; until then
 * getContentPropertyText gives nothing for it.
 */
#include "style/css/content_property.h"

#include <algorithm>
#include <cstring>
#include <string>

#include "core/text/char_classes.h"
#include "core/text/string_convert.h"
#include "dom/document.h"
#include "style/css/css_scan.h"
#include "style/language/text_language.h"
#include "style/style_record.h"

namespace {

constexpr int kMaxEscapeDigits = 6;
constexpr int kMaxGeneratedText = 10000; // characters: an attribute of any length may be named any number of times
constexpr Char32 kReplacementChar = 0xFFFD;
constexpr Char32 kImageStandIn = 0x2B26; // a white diamond

constexpr std::string_view kQuoteKeywords[] = {"open-quote", "close-quote", "no-open-quote", "no-close-quote"};
constexpr ContentItem kQuoteItems[] = {kContentOpenQuote, kContentCloseQuote, kContentNoOpenQuote,
                                       kContentNoCloseQuote};

struct Item {
    Char32 kind;
    std::u32string_view text; // of a string or an attribute
};

// appendItem and takeItem both ask here whether a length and a text follow. A kind that carries
// text but is missing here would have its length read as the next item.
bool carriesText(Char32 kind)
{
    return kind == kContentString || kind == kContentAttribute;
}

// The text "ab" is stored as 's', 3, 'a', 'b'. With one added, the length character is never zero,
// even for an empty text.
void appendItem(String32& content, Char32 kind, std::u32string_view text = {})
{
    content.append(kind);
    if (carriesText(kind)) {
        text = text.substr(0, kMaxGeneratedText); // each element with quotes gets a copy of its own
        content.append(Char32(text.size() + 1));
        content.append(text);
    }
}

// The value may have come from a cache file: no length in it is trusted.
Item takeItem(std::u32string_view& content)
{
    Item item{content.front(), {}};
    content.remove_prefix(1);
    if (carriesText(item.kind) && !content.empty()) {
        // A length of 0 wraps round to a huge count, and substr stops at the end, so a bad length
        // takes the rest at most. The next line removes what was really taken, not what the length
        // claims.
        item.text = content.substr(1, content.front() - 1);
        content.remove_prefix(1 + item.text.size());
    }
    return item;
}

Char32 parseHexEscape(const Char8*& cursor)
{
    Char32 code = 0;
    int digits = 0;
    for (; digits < kMaxEscapeDigits && hexDigitValue(uint8_t(*cursor)) >= 0; ++digits)
        code = code * 16 + Char32(hexDigitValue(uint8_t(*cursor++)));
    // One space after a short escape only ends it: "\41 B" gives "AB". After six digits a space
    // stays in the text.
    if (digits < kMaxEscapeDigits)
        matchChar(' ', cursor);
    return code == 0 || code > kLastCodePoint ? kReplacementChar : code;
}

// What follows a backslash; before a line's end it joins the lines.
void parseEscape(const Char8*& cursor, std::string& utf8)
{
    if (hexDigitValue(uint8_t(*cursor)) >= 0) {
        const Char32 code = parseHexEscape(cursor);
        utf8 += chars32ToUtf8(&code, 1).view();
    } else if (*cursor && !matchChar('\n', cursor) && !matchKeyword("\r\n", cursor)) {
        // The character stands for itself, so an escaped quote does not end the string. Of a
        // longer UTF-8 sequence this copies the first byte, and the loop in parseString copies the
        // rest.
        utf8 += *cursor++;
    }
}

// Nothing when the text ends before the closing quote.
std::optional<String32> parseString(const Char8*& cursor)
{
    const Char8 quote = *cursor++;
    std::string utf8;
    while (*cursor && *cursor != quote) {
        if (matchChar('\\', cursor))
            parseEscape(cursor, utf8);
        else
            utf8 += *cursor++;
    }
    return matchChar(quote, cursor) ? std::optional(decodeUtf8(utf8)) : std::nullopt;
}

std::optional<std::string_view> parseArgument(const Char8*& cursor)
{
    if (!matchChar('(', cursor))
        return std::nullopt;
    skipSpacesAndComments(cursor);
    const std::string_view argument(cursor, std::strcspn(cursor, ")"));
    cursor += argument.size();
    return matchChar(')', cursor) ? std::optional(trimmed(argument)) : std::nullopt;
}

// Any item but a quote.
void parseItem(const Char8*& cursor, String32& content)
{
    if (*cursor == '"' || *cursor == '\'') {
        if (const std::optional<String32> text = parseString(cursor))
            appendItem(content, kContentString, text->view());
    } else if (matchKeywordIgnoreCase("attr", cursor)) {
        // attr(title) is stored as 'a', 6, "title"; the attribute itself is looked up only when
        // the text is asked for.
        if (const std::optional<std::string_view> name = parseArgument(cursor))
            appendItem(content, kContentAttribute, decodeUtf8(*name).view());
    } else if (matchKeywordIgnoreCase("url", cursor)) {
        if (parseArgument(cursor))
            appendItem(content, kContentImage);
    } else {
        appendItem(content, kContentUnsupported);
        cursor += std::strcspn(cursor, " ;}");
    }
}

// An ancestor that has no style yet counts as displayed.
bool isDisplayed(const StyleRecord& style, const ldomNode& element)
{
    if (style.display == Display::None)
        return false;
    for (const ldomNode* node = element.parentNode(); node && !node->isTopNode(); node = node->parentNode()) {
        if (const StyleRecord* above = node->style(); above && above->display == Display::None)
            return false;
    }
    return true;
}

String32 attributeText(const ldomNode& element, std::u32string_view name)
{
    const ldomNode* owner = element.nameId() == ElementId::pseudoElem ? element.parentThroughBoxes() : &element;
    if (!owner || name.empty())
        return {};
    return owner->attributeValueByName(nullptr, std::u32string(name).c_str());
}

} // namespace

// Any item but a string counts as visible, whatever it will yield. That goes for the mark of
// "none" too, so this does not replace generatesContent.
bool generatesVisibleContent(const String32& content)
{
    for (std::u32string_view rest = content.view(); !rest.empty();) {
        const Item item = takeItem(rest);
        if (item.kind != kContentString || !std::ranges::all_of(item.text, isWhitespace))
            return true;
    }
    return false;
}

bool parseContentProperty(const Char8*& cursor, String32& content)
{
    content.clear();
    bool isNone = false;
    bool hasQuotes = false;
    // Works on a copy: cursor moves only on success, while content is cleared in any case.
    const Char8* text = cursor;
    // strchr also finds the zero that ends its own list, so the end of the text stops the loop
    // too.
    while (skipSpacesAndComments(text) && !std::strchr("};!", *text)) {
        const int lengthBefore = content.length();
        if (matchKeywordIgnoreCase("none", text) || matchKeywordIgnoreCase("normal", text)) {
            isNone = true;
        } else if (const std::optional<int> quote = matchKeywordOf(kQuoteKeywords, text)) {
            appendItem(content, kQuoteItems[*quote]);
            hasQuotes = true;
        } else {
            parseItem(text, content);
        }
        // Drops the item just added as a whole, since a cut inside it would leave a wrong length.
        // Parsing goes on, to find the value's end.
        if (lengthBefore >= kMaxGeneratedText) // no list of items is that long
            content.truncate(lengthBefore);
    }
    if (!*text)
        return false;

    if (isNone)
        content.clear();
    // The mark goes to the front, where it is tested as content[0]: "a" open-quote becomes '$',
    // 's', 2, 'a', 'Q'. A "none" anywhere in the value has removed all other items.
    if (isNone || hasQuotes)
        content.insertRepeated(0, isNone ? kContentNone : kContentHasQuotes, 1);
    cursor = text;
    return true;
}

void resolveContentProperty(StyleRecord& style, ldomNode* element)
{
    if (style.content[0] != kContentHasQuotes)
        return;
    const bool movesNesting = isDisplayed(style, *element);
    TextLanguageConfig& language = *TextLanguageManager::getConfigForNode(element);
    if (!TextLanguageManager::langNodeIndexFor(element))
        element->document()->noteQuotesWithoutLanguage();

    // Built apart, because the items are views into style.content.
    String32 resolved;
    // The "no-" forms ask for the same quote and drop it, since the call is what moves the nesting
    // level.
    for (std::u32string_view rest = style.content.view().substr(1); !rest.empty();) {
        const Item item = takeItem(rest);
        if (item.kind == kContentOpenQuote)
            appendItem(resolved, kContentString, language.getOpeningQuote(movesNesting).view());
        else if (item.kind == kContentCloseQuote)
            appendItem(resolved, kContentString, language.getClosingQuote(movesNesting).view());
        else if (item.kind == kContentNoOpenQuote)
            language.getOpeningQuote(movesNesting);
        else if (item.kind == kContentNoCloseQuote)
            language.getClosingQuote(movesNesting);
        else
            appendItem(resolved, item.kind, item.text);
    }
    style.content = resolved;
}

String32 ldomNode::getContentPropertyText() const
{
    const StyleRecord* record = style();
    if (!record || !generatesContent(record->content) || record->content[0] == kContentHasQuotes)
        return {};

    String32 text;
    for (std::u32string_view rest = record->content.view(); !rest.empty() && text.length() < kMaxGeneratedText;) {
        const Item item = takeItem(rest);
        if (item.kind == kContentString)
            text.append(item.text);
        else if (item.kind == kContentAttribute)
            text.append(attributeText(*this, item.text));
        else if (item.kind == kContentImage)
            text.append(kImageStandIn);
    }
    text = text.substr(0, kMaxGeneratedText);
    // The comparison needs the values that collapse spaces to come first in WhiteSpace, up to
    // NoWrap.
    if (record->whiteSpace <= WhiteSpace::NoWrap)
        text.compactSpaces(true, true, false);
    return text;
}
