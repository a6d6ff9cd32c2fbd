/*
 * Splits the text of a stylesheet into rules and files each selector under one key. For each rule
 * the constructor lets parseRule() append the selectors and give them one shared declaration; if
 * that fails, it takes them back and goes on behind the next closing brace. buildIndex() has to
 * come last, because the hashes include the declarations and filedUnder() needs sorted entries.
 */
#include "style/css/style_rule_set.h"

#include <algorithm>
#include <cstring>

#include "core/hash.h"
#include "dom/document.h"
#include "style/css/css_scan.h"

namespace {

// The most telling thing that the rightmost compound asks for.
SelectorKey keyOf(const StyleSelector& selector)
{
    // The rules run from right to left, so the first combinator ends the rightmost compound. An id
    // wins at once; otherwise the last key met stays, which is the one written first: "p.a.b" is
    // filed under "a".
    SelectorKey key = selector.elementId();
    for (const StyleSelectorRule& rule : selector.rules()) {
        if (rule.isCombinator() || isBoxElementId(selector.elementId()))
            break;
        const SelectorKey ruleKey = selectorKeyOf(rule);
        if (rule.type == StyleSelectorRule::Type::id)
            return ruleKey;
        if (ruleKey != kAnyElementKey)
            key = ruleKey;
    }
    return key;
}

// Old pages hide their styles in an HTML comment. False at the end of the text.
bool skipToNextRule(const Char8*& cursor)
{
    while (skipSpacesAndComments(cursor)) {
        if (*cursor == '@')
            skipAtRule(cursor);
        else if (!matchChars("<!--", cursor) && !matchChars("-->", cursor))
            return true;
    }
    return false;
}

void skipBrokenRule(const Char8*& cursor)
{
    skipUpTo("}", cursor);
    matchChar('}', cursor);
}

// A string that is not closed ends with its line.
void skipRestOfString(const Char8*& cursor, Char8 quote)
{
    // A backslash takes the next character along, so an escaped quote doesn't end the string. The
    // test of cursor[1] keeps the step from passing the end of the text.
    while (*cursor && *cursor != '\n' && !matchChar(quote, cursor))
        cursor += cursor[0] == '\\' && cursor[1] ? 2 : 1;
}

// The address in a url() without quotes may hold any character but its end.
void skipBareAddress(const Char8*& cursor)
{
    cursor += std::strspn(cursor, " \t\r\n");
    if (*cursor != '"' && *cursor != '\'')
        cursor += std::strcspn(cursor, ")\n");
}

} // namespace

void skipAtRule(const Char8*& cursor)
{
    // In "@media print { p { } }" the depth goes 1, 2, 1, 0, and the last brace ends the rule. A
    // ";" ends it only outside of braces, as after "@import".
    int depth = 0;
    while (skipSpacesAndComments(cursor)) {
        if (matchKeywordIgnoreCase("url(", cursor)) {
            skipBareAddress(cursor);
            continue;
        }
        const Char8 c = *cursor++;
        if (c == '"' || c == '\'')
            skipRestOfString(cursor, c);
        else if (c == '{')
            ++depth;
        else if ((c == '}' && --depth <= 0) || (c == ';' && depth == 0))
            return;
    }
}

StyleRuleSet::StyleRuleSet(const Char8* text, ldomDocument& document, bool importanceLevel, const String32& codeBase,
                           size_t maxSelectors)
{
    while (_selectors.size() < maxSelectors && skipToNextRule(text)) {
        const size_t countBefore = _selectors.size();
        if (!parseRule(text, document, importanceLevel, codeBase, maxSelectors)) {
            // The selectors were appended before their block was read, so those of a failed rule
            // have no declaration and must go.
            _selectors.resize(countBefore);
            skipBrokenRule(text);
        }
    }
    _selectors.shrink_to_fit();
    buildIndex();
}

bool StyleRuleSet::parseRule(const Char8*& cursor, ldomDocument& document, bool importanceLevel,
                             const String32& codeBase, size_t maxSelectors)
{
    const size_t first = _selectors.size();
    do {
        StyleSelector& selector = _selectors.emplace_back();
        if (!selector.parse(cursor, document))
            return false;
        if (selector.matchesNothing())
            _selectors.pop_back();
        // A list that reaches the limit stops before its ",", where parseText() finds no brace, so
        // the whole rule is left out.
        skipSpacesAndComments(cursor);
    } while (_selectors.size() < maxSelectors && matchChar(',', cursor));

    const LVRef<StyleDeclaration> declaration(new StyleDeclaration);
    // Read even when no selector is left, since this also moves the cursor behind the block.
    if (!declaration->parseText(cursor, int(document.requestedDomVersion()), importanceLevel, &document, codeBase))
        return false;
    for (StyleSelector& selector : std::span(_selectors).subspan(first))
        selector.setDeclaration(declaration);
    return true;
}

void StyleRuleSet::buildIndex()
{
    _index.reserve(_selectors.size());
    for (const StyleSelector& selector : _selectors) {
        // The size before the push is the selector's own position in _selectors.
        _index.push_back({keyOf(selector), uint32_t(_index.size())});
        _hash = mixHash(_hash, selector.hash());
        _looksAhead = _looksAhead || selector.looksAhead();
        _hasIdSelectors = _hasIdSelectors || std::ranges::count(selector.rules(), StyleSelectorRule::Type::id,
                                                                &StyleSelectorRule::type) > 0;
    }
    // Sorts by key and then by order, so the selectors under one key stay in the order of the
    // text.
    std::ranges::sort(_index);
}

std::span<const StyleRuleSet::Entry> StyleRuleSet::filedUnder(SelectorKey key) const
{
    // Compares keys alone; a key that nothing is filed under gives an empty span.
    const auto first = std::ranges::lower_bound(_index, key, {}, &Entry::key);
    return {first, std::ranges::upper_bound(first, _index.end(), key, {}, &Entry::key)};
}
