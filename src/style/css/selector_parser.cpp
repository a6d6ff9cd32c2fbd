/*
 * Turns the text of one selector into a list of rules, its specificity and the name of its
 * rightmost element. parse() reads one compound after another from left to right, each a name and
 * its conditions, and between two of them a combinator that takes along the name on its left. The
 * finished list is reversed, so that matching can begin at the element itself. The helpers share
 * one cursor that moves on as text is used up, and a false or empty result gives up the selector.
 * Rules and specificity are added to and not reset, so parse() needs a new selector.
 */
#include <algorithm>
#include <cstring>

#include "core/hash.h"
#include "core/text/string_convert.h"
#include "dom/document.h"
#include "style/css/css_scan.h"
#include "style/css/style_selector.h"

namespace {

using Rule = StyleSelectorRule;

// The weights of specificity, far enough apart for the longest selector.
constexpr uint32_t kNameWeight = 1;
// With at most 255 rules, conditions can't add up to an id: 255 * 1024 is less than 1 << 20.
// "div.a#b" weighs 1 + 1024 + 1048576 = 1049601.
constexpr uint32_t kConditionWeight = 1 << 10;
constexpr uint32_t kIdWeight = 1 << 20;

// In the order of PseudoClass.
constexpr std::string_view kPseudoClassNames[] = {
    "root",        "dir",          "first-child",  "first-of-type",  "nth-child",
    "nth-of-type", "last-child",   "last-of-type", "nth-last-child", "nth-last-of-type",
    "only-child",  "only-of-type", "empty"};

// All other names of elements are lower-cased.
constexpr std::string_view kMixedCaseNames[] = {"DocFragment", "autoBoxing", "tabularBox", "rubyBox",    "mathBox",
                                                "floatBox",    "inlineBox",  "pseudoElem", "FictionBook"};

struct Operator {
    std::string_view text;
    Rule::Type type;
};

constexpr Operator kAttributeOperators[] = {
    {"=", Rule::Type::attributeEquals},  {"~=", Rule::Type::attributeHasWord}, {"|=", Rule::Type::attributeDashPrefix},
    {"^=", Rule::Type::attributePrefix}, {"$=", Rule::Type::attributeSuffix},  {"*=", Rule::Type::attributeContains},
};

constexpr Operator kCombinators[] = {
    {">", Rule::Type::parent},
    {"+", Rule::Type::predecessor},
    {"~", Rule::Type::sibling},
};

std::optional<Rule::Type> matchOperator(std::span<const Operator> operators, const Char8*& cursor)
{
    for (const Operator& candidate : operators) {
        if (matchKeyword(candidate.text, cursor))
            return candidate.type;
    }
    return std::nullopt;
}

bool startsCondition(Char8 c)
{
    return c == '#' || c == '.' || c == ':' || c == '[';
}

bool endsSelector(Char8 c)
{
    return c == '{' || c == ',';
}

// Unlike a blank, a comment parts no compound. False at the end of the text.
bool skipComments(const Char8*& cursor)
{
    while (skipComment(cursor)) {
    }
    return *cursor != 0;
}

// Of the forms "B", "An", "An+B" and "-An+B", without spaces; A may be left out.
NthFormula parseNthFormula(const Char8* text)
{
    if (std::strcmp(text, "even") == 0)
        return {2, 0};
    if (std::strcmp(text, "odd") == 0)
        return {2, 1};

    // "2n+1" gives {2, 1}, "-n+3" gives {-1, 3} for the positions 3, 2 and 1, and a plain "5"
    // gives {0, 5}. Other forms, an empty text among them, end in the default formula, which
    // matches no position.
    const bool isNegative = matchChar('-', text);
    const std::optional<int32_t> number = parseDigits(text);
    if (!matchChar('n', text))
        return number && !isNegative && !*text ? NthFormula{0, *number} : NthFormula{};
    // Without a "+" the offset is 0; a "+" with no digits behind it leaves it empty, and the
    // formula is refused.
    const std::optional<int32_t> offset = matchChar('+', text) ? parseDigits(text) : 0;
    if (!offset || *text)
        return {};
    return {isNegative ? -number.value_or(1) : number.value_or(1), *offset};
}

// States and parts of elements, such as ":hover" and "::first-line". Those that one browser's maker has named with a
// hyphen in front are errors to all others, and books rely on that.
std::optional<Rule> parseUnsupportedPseudoClass(const Char8*& cursor)
{
    // The first colon is already used up, so this takes the second one of "::first-line".
    matchChar(':', cursor);
    if (*cursor == '-' || parseIdentifier(cursor).empty())
        return std::nullopt;
    if (*cursor == '(')
        skipParentheses(cursor);
    // A rule instead of a failure keeps the selector valid: in "a:hover, b { }" matchesNothing()
    // then removes the first selector and "b" stays, while a failure would cost the whole CSS
    // rule.
    return Rule{.type = Rule::Type::pseudoClass, .pseudoClass = PseudoClass::unsupported};
}

std::optional<Rule> parsePseudoClass(const Char8*& cursor)
{
    const std::optional<int> code = matchKeywordOf(kPseudoClassNames, cursor);
    if (!code)
        return parseUnsupportedPseudoClass(cursor);
    std::string_view argument;
    if (matchChar('(', cursor) && !parseAttributeValue(cursor, argument, nullptr, ')'))
        return std::nullopt;

    // Trimmed and lower-cased, ":nth-child( ODD )" reads as "odd". The formula is worked out for
    // each pseudo-class; for ":dir(rtl)" it is the default, and the argument is found in `value`.
    String8 text;
    text.append(trimmed(argument));
    text.toLowerCase();
    return Rule{.type = Rule::Type::pseudoClass,
                .pseudoClass = PseudoClass(*code),
                .formula = parseNthFormula(text.data()),
                .value = text};
}

// As the values of attributes are stored, whatever the stylesheet's encoding was.
String8 wellFormedUtf8(std::string_view text)
{
    // ASCII comes out the same either way, so it is spared the detour through String32.
    const bool isAscii = std::ranges::all_of(text, [](Char8 c) { return uint8_t(c) < 0x80; });
    return isAscii ? String8(text) : string32ToUtf8(decodeUtf8(text));
}

// The prefix of "epub|type" tells a namespace, "*|type" means any: attributes of one name count as the same in all.
std::string_view parseAttributeName(const Char8*& cursor)
{
    const std::string_view name = parseIdentifier(cursor);
    // Looks ahead on a copy, because "|" may also begin an operator: in "[lang|=en]" a "=" follows
    // it, so the cursor stays before "|=" and the name is "lang". In "[epub|type]" a name follows,
    // and the result is "type".
    const Char8* text = cursor;
    if (name.empty())
        matchChar('*', text);
    if (!matchChar('|', text) || !isIdentifierStart(*text))
        return name;
    cursor = text;
    return parseIdentifier(cursor);
}

std::optional<Rule> parseAttributeCondition(const Char8*& cursor, ldomDocument& document)
{
    skipSpacesAndComments(cursor);
    const std::string_view name = parseAttributeName(cursor);
    if (name.empty())
        return std::nullopt;
    skipSpacesAndComments(cursor);

    Rule rule{.type = Rule::Type::attributePresent};
    if (!matchChar(']', cursor)) {
        const std::optional<Rule::Type> type = matchOperator(kAttributeOperators, cursor);
        std::string_view value;
        if (!type || !parseAttributeValue(cursor, value, &rule.ignoreCase, ']'))
            return std::nullopt;
        rule.type = *type;
        rule.value = rule.ignoreCase ? string32ToUtf8(lowerCased(decodeUtf8(value))) : wellFormedUtf8(value);
    }
    // Asked for last, so that a malformed condition adds no name to the document.
    rule.attributeId = document.attributeIdForName(decodeUtf8(name).data());
    return rule;
}

std::optional<Rule> parseNameCondition(const Char8*& cursor, Rule::Type type, uint16_t attributeId)
{
    const std::string_view name = parseIdentifier(cursor);
    if (name.empty())
        return std::nullopt;
    return Rule{.type = type, .attributeId = attributeId, .value = wellFormedUtf8(name)};
}

// One condition; the cursor stands on its first character.
std::optional<Rule> parseSelectorRule(const Char8*& cursor, ldomDocument& document)
{
    // The caller has tested startsCondition(), so the default case is a "[".
    switch (*cursor++) {
    case '#':
        return parseNameCondition(cursor, Rule::Type::id, AttributeId::id);
    case '.':
        return parseNameCondition(cursor, Rule::Type::className, AttributeId::classAttribute);
    case ':':
        return parsePseudoClass(cursor);
    default:
        return parseAttributeCondition(cursor, document);
    }
}

std::optional<Rule::Type> parseCombinator(const Char8*& cursor)
{
    // The caller has passed the blanks. If the next compound begins right here, the blank itself
    // was the combinator, and nothing is consumed.
    if (isIdentifierStart(*cursor) || startsCondition(*cursor) || *cursor == '*')
        return Rule::Type::ancestor;
    return matchOperator(kCombinators, cursor);
}

} // namespace

bool StyleSelector::parse(const Char8*& cursor, ldomDocument& document)
{
    static uint32_t lastSerial = 0;

    // The loop in parseCompounds() tests the limit before each compound, so the conditions of the
    // last one can still exceed it.
    if (!parseCompounds(cursor, document) || _rules.size() > kMaxRules)
        return false;
    // "div > p.a" was collected as the combinator with "div", then ".a"; matching needs ".a"
    // first.
    std::reverse(_rules.begin(), _rules.end());
    _rules.shrink_to_fit();
    collectNeeds();
    // searchNumber() multiplies the serial by 256 and adds a rule index, so rule 3 of selector 2
    // gets 515. No index reaches 256, which keeps the numbers of two selectors apart.
    _serial = ++lastSerial;
    return true;
}

bool StyleSelector::parseCompounds(const Char8*& cursor, ldomDocument& document)
{
    while (_rules.size() <= kMaxRules) {
        skipSpacesAndComments(cursor);
        if (!parseElementName(cursor, document))
            return false;
        if (!parseConditions(cursor, document))
            return false;
        // A pseudo-element has to come last. If more follows, as in "p::before b {", the caller
        // finds no brace there and drops the rule.
        if (_pseudoElement != PseudoElement::none)
            return true;

        skipSpacesAndComments(cursor);
        if (endsSelector(*cursor))
            return true;
        const std::optional<Rule::Type> combinator = parseCombinator(cursor);
        if (!combinator)
            return false;
        // The combinator keeps the name on its left, since parseElementName() overwrites
        // _elementId for the next compound. What remains in the end is the rightmost name.
        _rules.push_back({.type = *combinator, .elementId = _elementId});
    }
    return false;
}

// A name, a "*", or nothing before a condition.
bool StyleSelector::parseElementName(const Char8*& cursor, ldomDocument& document)
{
    // Reset so that the name of the compound before doesn't stick to one without a name, as in
    // "div .a".
    _elementId = 0;
    const std::string_view written = parseIdentifier(cursor);
    if (written.empty())
        return matchChar('*', cursor) || startsCondition(*cursor);

    // The spelling is compared as written: "P" becomes "p", while "FictionBook" keeps its
    // capitals.
    String32 name = decodeUtf8(written);
    if (std::ranges::find(kMixedCaseNames, written) == std::end(kMixedCaseNames))
        name.toLowerCase();
    _elementId = document.elementIdForName(name.data());
    _specificity += kNameWeight;
    // 0 stands for any element, so a name that gets no id must fail here or it would match them
    // all.
    return _elementId != 0;
}

bool StyleSelector::parseConditions(const Char8*& cursor, ldomDocument& document)
{
    // Pseudo-elements are tried first, because parseSelectorRule() would take ":before" for an
    // unsupported pseudo-class.
    while (skipComments(cursor) && startsCondition(*cursor) && !parsePseudoElement(cursor)) {
        std::optional<Rule> rule = parseSelectorRule(cursor, document);
        if (!rule)
            return false;
        _specificity += rule->type == Rule::Type::id ? kIdWeight : kConditionWeight;
        _rules.push_back(std::move(*rule));
    }
    return true;
}

bool StyleSelector::parsePseudoElement(const Char8*& cursor)
{
    // Works on a copy, so that ":first-child" is left whole, colon included, for
    // parseSelectorRule(). One colon or two are accepted.
    const Char8* text = cursor;
    if (!matchChar(':', text))
        return false;
    matchChar(':', text);
    if (matchKeywordIgnoreCase("before", text))
        _pseudoElement = PseudoElement::before;
    else if (matchKeywordIgnoreCase("after", text))
        _pseudoElement = PseudoElement::after;
    else
        return false;
    _specificity += kNameWeight;
    cursor = text;
    return true;
}

bool StyleSelector::matchesNothing() const
{
    // Rules of other types keep the default PseudoClass::root, so their type needs no test.
    return std::ranges::any_of(_rules, [](const Rule& rule) { return rule.pseudoClass == PseudoClass::unsupported; });
}

uint32_t StyleSelector::hash() const
{
    // The formula counts through `value`, which holds its text; "odd" and "2n+1" are thus hashed
    // as different. The serial is left out because it changes with each parse, even of the same
    // text.
    uint32_t hash = _elementId;
    const auto mix = [&hash](auto value) { hash = mixHash(hash, value); };
    for (const Rule& rule : _rules) {
        mix(rule.type);
        mix(rule.pseudoClass);
        mix(rule.ignoreCase);
        mix(rule.elementId);
        mix(rule.attributeId);
        mix(rule.value.hashCode());
    }
    mix(_pseudoElement);
    mix(_specificity);
    mix(_declaration ? _declaration->hash() : 0);
    return hash;
}
