/*
 * Turns the text of one declaration block into the assignments of a StyleDeclaration. parseText
 * runs a DeclarationParser over the block; for each property parseBlock looks up the name, and
 * parseValue chooses by its grammar between the read methods, which give one value or none, and
 * the parse methods, which can fill several fields. They move the same cursor, and their values
 * end in add. An assignment starts with normal importance, which parseDeclaration raises once it
 * has found the flag behind the value. Font names, URLs and generated content go into lists of the
 * result, with only their index in the assignment.
 */
#include <array>
#include <cstring>

#include "dom/dom_versions.h"
#include "graphics/fonts/font_family.h"
#include "style/css/content_property.h"
#include "style/css/css_conditions.h"
#include "style/css/css_properties.h"
#include "style/css/font_family_list.h"
#include "style/css/style_declaration.h"

namespace {

using Field = ImportanceBit;

// In the order in which CSS names the sides: top, right, bottom, left.
using SideFields = std::array<Field, 4>;
// The positions count: parseSides takes the side two places earlier as the opposite one, and
// parseBorder uses kBorderTop to kBorderLeft as indexes into the three border tables.
constexpr SideFields kMargins = {Field::MarginTop, Field::MarginRight, Field::MarginBottom, Field::MarginLeft};
constexpr SideFields kPaddings = {Field::PaddingTop, Field::PaddingRight, Field::PaddingBottom, Field::PaddingLeft};
constexpr SideFields kBorderStyles = {Field::BorderStyleTop, Field::BorderStyleRight, Field::BorderStyleBottom,
                                      Field::BorderStyleLeft};
constexpr SideFields kBorderWidths = {Field::BorderWidthTop, Field::BorderWidthRight, Field::BorderWidthBottom,
                                      Field::BorderWidthLeft};
constexpr SideFields kBorderColors = {Field::BorderColorTop, Field::BorderColorRight, Field::BorderColorBottom,
                                      Field::BorderColorLeft};

using Value = std::optional<StyleLength>;

// How an assignment carries a keyword's code, a set of flags or the index of a text.
template <class Code>
constexpr StyleLength coded(Code code)
{
    return {StyleLengthUnit::unspecified, int32_t(code)};
}

template <class Code>
Value coded(std::optional<Code> code)
{
    return code ? Value(coded(*code)) : std::nullopt;
}

// Of such a background we know only that it is there.
constexpr Value kUnreadableGround = StyleLength::keyword(LengthKeyword::unreadable);

bool endsDeclaration(Char8 c)
{
    return c == 0 || c == ';' || c == '}';
}

// Where the value ends; a URL may hold the characters that end one otherwise.
const Char8* endOfValue(const Char8* text)
{
    // In "url(data:a;b);" the match passes "url(", strcspn goes on to the ")", and the semicolon
    // inside is never tested; the one behind it ends the value. Without a ")" the end of the text
    // does.
    while (!endsDeclaration(*text) && *text != '!') {
        if (matchKeywordIgnoreCase("url(", text))
            text += std::strcspn(text, ")");
        else
            ++text;
    }
    return text;
}

// Passes "rgb(1, 2, 3)" or a gradient, but no URL.
bool skipFunction(const Char8*& cursor)
{
    const Char8* text = cursor;
    skipSpacesAndComments(text);
    if (matchKeywordIgnoreCase("url(", text) || parseIdentifier(text).empty() || *text != '(')
        return false;
    skipParentheses(text);
    cursor = text;
    return true;
}

// The list of names has read "!important" as the end of its last one.
bool takeImportantFlag(String8List& names)
{
    if (names.isEmpty())
        return false;
    String8& last = names[names.count() - 1];
    const int mark = last.findChar('!');
    // "serif !important" becomes "serif". When the last name is nothing but the flag, what remains
    // is empty and is removed below.
    if (mark < 0 || !parseImportantFlag(last.data() + mark))
        return false;
    last.truncate(mark);
    last.trim();
    if (last.isEmpty())
        names.removeRange(names.count() - 1, 1);
    return true;
}

std::optional<GenericFontFamily> genericFamilyNamed(const String8& name, KeywordList keywords)
{
    const Char8* text = name.data();
    const std::optional<int> code = matchKeywordOf(keywords, text);
    // The keyword must be the whole name: with "serif" in the list, "Serif Pro" matches only up to
    // the space and so is a face. The keywords have to stand in the order of the GenericFontFamily
    // codes.
    return code && *text == 0 ? std::optional(GenericFontFamily(*code)) : std::nullopt;
}

// Takes the generic families out of the list and gives the first. "inherit" counts only when it comes first and no face
// is named.
GenericFontFamily takeGenericFamily(String8List& names, KeywordList keywords)
{
    // Any is the code of "inherit" here and also means that no generic family has been found yet.
    // So "inherit" alone gives Any, "Arial, serif" leaves Arial and gives the code of "serif", and
    // "inherit, Arial" or plain "Arial" gives SansSerif.
    const bool inheritComesFirst = !names.isEmpty() && genericFamilyNamed(names[0], keywords) == GenericFontFamily::Any;
    GenericFontFamily first = GenericFontFamily::Any;
    String8List faces;
    for (const String8& name : names) {
        const std::optional<GenericFontFamily> family = genericFamilyNamed(name, keywords);
        if (!family)
            faces.add(name);
        else if (first == GenericFontFamily::Any)
            first = *family;
    }
    names = faces;
    if (inheritComesFirst && faces.isEmpty())
        return GenericFontFamily::Any;
    return first == GenericFontFamily::Any ? GenericFontFamily::SansSerif : first;
}

} // namespace

// Reads the declarations of one block. A value that makes no sense adds nothing, and what follows one that does is
// passed over.
class DeclarationParser {
public:
    // The result, the cursor and the code base are held by reference, so the object must not
    // outlive them. The caller's own cursor moves as the parser reads.
    DeclarationParser(StyleDeclaration& result, const Char8*& cursor, int domVersion, bool importanceLevel,
                      ldomDocument* document, const String32& codeBase)
        : _result(result), _cursor(cursor), _domVersion(domVersion), _importanceLevel(importanceLevel),
          _document(document), _codeBase(codeBase)
    {
    }

    bool parseBlock();

private:
    const StyleProperty* parsePropertyName();
    void parseDeclaration(const StyleProperty& property);
    void parseValue(const StyleProperty& property);
    void skipRestOfDeclaration();
    bool isIgnoredAtDomVersion();

    Value readKeyword(KeywordList keywords);
    Value readLength(LengthOptions options = {});
    Value readColor();
    Value readGround();
    Value readBorderWidth();
    Value readDisplay(const StyleProperty& property);
    Value readTextAlign(const StyleProperty& property);
    Value readVerticalAlign(const StyleProperty& property);
    Value readTextIndent(const StyleProperty& property);
    Value readFlags(const StyleProperty& property);
    Value readContent();
    Value readImageUrl(const Char8* end);
    Value keepText(const String8& text);

    template <class Read>
    void parseSides(const SideFields& fields, Read read);
    void parseBorder(size_t firstSide, size_t lastSide);
    void parseFontFamily(const StyleProperty& property);
    void parseListStyle();
    void parseBackground();
    void parseBackgroundImage();
    void parseBackgroundSize(const StyleProperty& property);
    void parseBorderSpacing();

    void add(Field field, Value value);
    void addGround(Value color);

    StyleDeclaration& _result;
    const Char8*& _cursor;
    const int _domVersion;
    const bool _importanceLevel;
    ldomDocument* const _document;
    const String32& _codeBase;
    bool _importantWasRead = false; // as a part of the present value
};

bool DeclarationParser::parseBlock()
{
    skipSpacesAndComments(_cursor);
    if (!matchChar('{', _cursor))
        return false;

    // Declarations before the first onlyIf count. A condition that fails turns off those behind
    // it, until a later onlyIf, which is evaluated in any case, turns them on again.
    bool conditionsHold = true;
    // `continue` also leads to skipRestOfDeclaration, which passes a ";" or stops at "}" or the
    // end, so each turn gets further or is the last.
    for (; skipSpacesAndComments(_cursor) && *_cursor != '}'; skipRestOfDeclaration()) {
        const StyleProperty* property = parsePropertyName();
        if (!property)
            continue;
        if (property->grammar == ValueGrammar::onlyIf)
            conditionsHold = parseOnlyIfConditions(_cursor, _document);
        else if (!conditionsHold)
            continue;
        else if (property->grammar != ValueGrammar::ignoreFromDomVersion)
            parseDeclaration(*property);
        else if (isIgnoredAtDomVersion())
            return false;
    }
    return matchChar('}', _cursor);
}

// Up to the value.
const StyleProperty* DeclarationParser::parsePropertyName()
{
    const StyleProperty* property = matchPropertyName(_cursor);
    skipSpacesAndComments(_cursor);
    if (!matchChar(':', _cursor))
        return nullptr;
    skipSpacesAndComments(_cursor);
    return property;
}

void DeclarationParser::parseDeclaration(const StyleProperty& property)
{
    using Importance = StyleDeclaration::Importance;

    // The flag stands behind the value, when the assignments have already been added. "margin: 1em
    // 2em !important" adds four, and all from `first` on are raised; those of earlier declarations
    // stay as they are.
    const size_t first = _result._assignments.size();
    _importantWasRead = false;
    parseValue(property);
    // The flag is only looked at, not passed; skipRestOfDeclaration does that. It must follow the
    // part of the value that was understood, with at most spaces and comments between.
    if (!_importantWasRead && !parseImportantFlag(_cursor))
        return;
    for (StyleDeclaration::Assignment& assignment : std::span(_result._assignments).subspan(first))
        assignment.importance = _importanceLevel ? Importance::importantInApplication : Importance::importantInBook;
}

void DeclarationParser::parseValue(const StyleProperty& property)
{
    using enum ValueGrammar;
    const Field field = property.field;
    switch (property.grammar) {
    case keyword:
        return add(field, readKeyword(property.keywords));
    case length:
        return add(field, readLength(property.options));
    case color:
        return field == Field::BackgroundColor ? addGround(readGround()) : add(field, readColor());
    case borderWidth:
        return add(field, readBorderWidth());
    case boxLengths:
        // A margin is recognised by its field, which has to be MarginLeft in the property's entry;
        // any other field means padding.
        return parseSides(field == Field::MarginLeft ? kMargins : kPaddings,
                          [&] { return readLength(property.options); });
    case borderStyles:
        return parseSides(kBorderStyles, [&] { return readKeyword(kBorderStyleKeywords); });
    case borderWidths:
        return parseSides(kBorderWidths, [&] { return readBorderWidth(); });
    case borderColors:
        return parseSides(kBorderColors, [&] { return readColor(); });
    case borderSide: {
        // BorderWidthTop to BorderWidthLeft must be consecutive codes in the order of the side
        // tables: two places behind the top one gives 2, the bottom.
        const size_t side = size_t(field) - size_t(Field::BorderWidthTop);
        return parseBorder(side, side);
    }
    case border:
        return parseBorder(kBorderTop, kBorderLeft);
    case fontVariant:
    case hints:
        return add(field, readFlags(property));
    case display:
        return add(field, readDisplay(property));
    case textAlign:
        return add(field, readTextAlign(property));
    case hyphens:
        return add(field, coded(matchHyphensKeyword(_cursor)));
    case verticalAlign:
        return add(field, readVerticalAlign(property));
    case textIndent:
        return add(field, readTextIndent(property));
    case fontFamily:
        return parseFontFamily(property);
    case listStyle:
        return parseListStyle();
    case background:
        return parseBackground();
    case backgroundImage:
        return parseBackgroundImage();
    case backgroundPosition:
        return add(Field::BackgroundPosition, coded(matchBackgroundPositionKeyword(_cursor)));
    case backgroundSize:
        return parseBackgroundSize(property);
    case borderSpacing:
        return parseBorderSpacing();
    case content:
        return add(field, readContent());
    case onlyIf:
    case ignoreFromDomVersion:
        return;
    }
}

void DeclarationParser::skipRestOfDeclaration()
{
    skipUpTo(";}", _cursor);
    matchChar(';', _cursor);
}

// With 20 as the number, DOM version 20 and later ones ignore the block and 19 reads it; a missing
// number ignores it at every version. parseBlock then gives up the whole block, earlier
// declarations included.
bool DeclarationParser::isIgnoredAtDomVersion()
{
    const std::optional<int32_t> firstVersion = parseDigits(_cursor);
    return !firstVersion || _domVersion >= *firstVersion;
}

// -- single values ----------------------------------------------------------------------------------------------------

Value DeclarationParser::readKeyword(KeywordList keywords)
{
    skipSpacesAndComments(_cursor);
    return coded(matchKeywordOf(keywords, _cursor));
}

Value DeclarationParser::readLength(LengthOptions options)
{
    StyleLength length;
    return parseStyleLength(_cursor, length, options) ? Value(length) : std::nullopt;
}

Value DeclarationParser::readColor()
{
    StyleLength color;
    return parseStyleColor(_cursor, color) ? Value(color) : std::nullopt;
}

Value DeclarationParser::readGround()
{
    // The colour is tried first, so a function counts as unreadable only when parseStyleColor can
    // make nothing of it.
    const Value color = readColor();
    return !color && skipFunction(_cursor) ? kUnreadableGround : color;
}

Value DeclarationParser::readBorderWidth()
{
    skipSpacesAndComments(_cursor);
    const Value named = matchBorderWidthKeyword(_cursor);
    return named ? named : readLength();
}

Value DeclarationParser::readDisplay(const StyleProperty& property)
{
    const Value display = readKeyword(property.keywords);
    if (display == coded(Display::ListItem) && _domVersion < int(kDomVersionInlineByDefault))
        return coded(Display::ListItemFinal);
    return display;
}

Value DeclarationParser::readTextAlign(const StyleProperty& property)
{
    const Value named = readKeyword(property.keywords);
    // readKeyword has passed the spaces even though nothing matched, so "initial" can be tried
    // right at the cursor.
    return !named && matchKeywordIgnoreCase("initial", _cursor) ? coded(TextAlign::Start) : named;
}

Value DeclarationParser::readVerticalAlign(const StyleProperty& property)
{
    const Value named = readKeyword(property.keywords);
    return named ? named : readLength(property.options);
}

Value DeclarationParser::readTextIndent(const StyleProperty& property)
{
    Value indent = readLength(property.options);
    if (!indent)
        return std::nullopt;
    // The bits of kIndentMarks carry marks instead of length, so they are cleared first, lest a
    // part of the number pass for a mark. "hanging" counts only behind a length; alone it adds
    // nothing.
    indent->value &= ~kIndentMarks;
    if (_importanceLevel && indent->value > 0)
        indent->value |= kDefaultIndentMark;
    skipSpacesAndComments(_cursor);
    if (matchKeywordIgnoreCase("hanging", _cursor))
        indent->value |= kHangingIndentMark;
    return indent;
}

// Words that don't belong to the property are passed over; "none" takes back the words before it.
Value DeclarationParser::readFlags(const StyleProperty& property)
{
    const bool isHints = property.grammar == ValueGrammar::hints;
    // Stays empty until a word counts, so a value of unknown words alone makes no assignment.
    // Allowed keywords at the positions 1 and 3 give 2 | 8 = 10.
    std::optional<uint32_t> flags;
    while (skipSpacesAndComments(_cursor) && !endsDeclaration(*_cursor) && !parseImportantFlag(_cursor)) {
        if (matchKeywordIgnoreCase("none", _cursor) || (!isHints && matchKeywordIgnoreCase("normal", _cursor))) {
            flags = isHints ? uint32_t(kHintNone) : kVariantsNormal & property.allowedFlags;
        } else if (const std::optional<int> bit = matchKeywordOf(property.keywords, _cursor)) {
            if (property.allowedFlags >> *bit & 1)
                flags = flags.value_or(0) | 1u << *bit;
        } else {
            _cursor += std::strcspn(_cursor, " \t\r\n;}");
        }
    }
    return coded(flags);
}

Value DeclarationParser::readContent()
{
    String32 content;
    if (!parseContentProperty(_cursor, content))
        return std::nullopt;
    _result._contents.push_back(content);
    return coded(_result._contents.size() - 1);
}

Value DeclarationParser::readImageUrl(const Char8* end)
{
    String8 url(_cursor, int(end - _cursor));
    _cursor = end;
    normalizeCssUrl(url, _codeBase);
    return keepText(url);
}

Value DeclarationParser::keepText(const String8& text)
{
    _result._texts.push_back(text);
    return coded(_result._texts.size() - 1);
}

// -- values for several fields ----------------------------------------------------------------------------------------

template <class Read>
void DeclarationParser::parseSides(const SideFields& fields, Read read)
{
    std::array<Value, 4> sides;
    for (Value& side : sides) {
        side = read();
        if (!side)
            break;
    }
    // A side without a value has that of the opposite one, the right side that of the top.
    for (size_t i = 0; i < sides.size(); ++i) {
        // This has to go upwards, because the left side may copy a right one that was just filled
        // in. "1em 2em" becomes 1, 2, 1, 2 and "1em" alone 1, 1, 1, 1; with no value at all the
        // sides stay empty and add ignores them.
        if (!sides[i])
            sides[i] = sides[i < 2 ? 0 : i - 2];
        add(fields[i], sides[i]);
    }
}

void DeclarationParser::parseBorder(size_t firstSide, size_t lastSide)
{
    Value width, style, color;
    // Each turn reads one part that is still missing, with the width tried first, and the loop
    // ends when none fits. "solid 2px red" takes the style in the first turn, the width in the
    // second and the colour in the third.
    while ((!width && (width = readBorderWidth())) || (!style && (style = readKeyword(kBorderStyleKeywords))) ||
           (!color && (color = readColor()))) {
    }
    if (!width && !style && !color)
        return;
    // Parts that were not given are set to defaults, so a border of just "2px" also sets the style
    // to None and the colour to currentColor.
    for (size_t side = firstSide; side <= lastSide; ++side) {
        add(kBorderStyles[side], style.value_or(coded(BorderStyle::None)));
        add(kBorderWidths[side], width.value_or(kMediumBorderWidth));
        add(kBorderColors[side], color.value_or(StyleLength::keyword(LengthKeyword::currentColor)));
    }
}

void DeclarationParser::parseFontFamily(const StyleProperty& property)
{
    String8List names;
    _cursor += splitFontFamilyList(_cursor, names);
    _importantWasRead = takeImportantFlag(names);
    // This takes the generic families out of `names`, so it must come before the faces are joined
    // below.
    add(Field::FontFamily, coded(takeGenericFamily(names, property.keywords)));
    add(Field::FontName, keepText(joinFontFamilyList(names))); // empty: the faces of a weaker rule don't count either
}

void DeclarationParser::parseListStyle()
{
    // The type may stand on either side of the position: in "inside disc" the first attempt finds
    // nothing and the last one reads "disc".
    const Value leadingType = readKeyword(kListStyleTypeKeywords);
    add(Field::ListStylePosition, readKeyword(kListStylePositionKeywords));
    add(Field::ListStyleType, leadingType ? leadingType : readKeyword(kListStyleTypeKeywords));
}

// The parts stand in any order. Of several layers the first is on top; the colour belongs to the last.
void DeclarationParser::parseBackground()
{
    const auto keepFirst = [](Value& part, Value read) { part = part ? part : read; };
    Value color, image, position, repeat;
    while (skipSpacesAndComments(_cursor) && !endsDeclaration(*_cursor) && *_cursor != '!') {
        // The match runs on a copy, because readImageUrl takes the text from the cursor, "url("
        // included. Without a ")" the URL goes to the end of the text.
        if (const Char8* url = _cursor; matchKeywordIgnoreCase("url(", url)) {
            url += std::strcspn(url, ")");
            matchChar(')', url);
            // readImageUrl runs for each layer, even when the image is known, because it also
            // moves the cursor behind the URL.
            keepFirst(image, readImageUrl(url));
        } else if (const Value ground = readGround()) {
            // A readable colour stays; anything else gives way to a later ground, so the colour
            // behind a gradient replaces the mark that the gradient left.
            color = color && color->isColor() ? color : ground; // "none" is a colour, but also no image
        } else if (const Value keyword = readKeyword(kBackgroundRepeatKeywords)) {
            keepFirst(repeat, keyword);
        } else if (const Value place = coded(matchBackgroundPositionKeyword(_cursor))) {
            keepFirst(position, place);
        } else {
            // On a comma strcspn gives 0, and without the minimum of 1 the loop would stay there
            // for ever.
            _cursor += std::max<size_t>(std::strcspn(_cursor, " \t\r\n,;}!"), 1);
        }
    }
    addGround(color);
    add(Field::BackgroundImage, image);
    add(Field::BackgroundPosition, position);
    add(Field::BackgroundRepeat, repeat);
}

void DeclarationParser::parseBackgroundImage()
{
    // A gradient or the like is not kept as an image; it is recorded as a background colour that
    // is marked unreadable.
    if (skipFunction(_cursor))
        return addGround(kUnreadableGround);
    add(Field::BackgroundImage, readImageUrl(endOfValue(_cursor)));
}

void DeclarationParser::parseBackgroundSize(const StyleProperty& property)
{
    const Value width = readLength(property.options);
    if (!width)
        return;
    // With "20px" alone the height becomes automatic; a width for which isUnspecified() holds is
    // repeated for the height.
    const StyleLength impliedHeight = width->isUnspecified() ? *width : StyleLength::keyword(LengthKeyword::automatic);
    add(Field::BackgroundSizeHorizontal, width);
    add(Field::BackgroundSizeVertical, readLength(property.options).value_or(impliedHeight));
}

void DeclarationParser::parseBorderSpacing()
{
    const Value horizontal = readLength();
    if (!horizontal)
        return;
    add(Field::BorderSpacingHorizontal, horizontal);
    add(Field::BorderSpacingVertical, readLength().value_or(*horizontal));
}

void DeclarationParser::add(Field field, Value value)
{
    // Readers can thus report failure with an empty value, and most callers needn't check for it.
    if (value)
        _result._assignments.push_back({field, StyleDeclaration::Importance::normal, *value});
}

// A readable colour beside an unreadable one was written for programs like this.
void DeclarationParser::addGround(Value color)
{
    const auto isReadable = [](const StyleDeclaration::Assignment& known) {
        return known.field == Field::BackgroundColor && known.value.isColor();
    };
    // This looks at the whole block read so far. A gradient after "background: #fff" is dropped;
    // the other way round both are added, and the colour wins because it is applied later.
    if (color != kUnreadableGround || std::ranges::none_of(_result._assignments, isReadable))
        add(Field::BackgroundColor, color);
}

bool StyleDeclaration::parseText(const Char8*& cursor, int domVersion, bool importanceLevel, ldomDocument* document,
                                 const String32& codeBase)
{
    // Reading goes into a fresh object, so this one stays untouched when the block is rejected,
    // even halfway. The cursor is not put back then: it stays where reading stopped.
    StyleDeclaration parsed;
    if (!DeclarationParser(parsed, cursor, domVersion, importanceLevel, document, codeBase).parseBlock())
        return false;
    *this = std::move(parsed);
    _assignments.shrink_to_fit();
    return true;
}
