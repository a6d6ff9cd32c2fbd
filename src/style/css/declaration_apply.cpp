/*
 * Writes the assignments of a parsed declaration into a style, in the order in which they were
 * read, and hashes a declaration. For each one claimField decides whether it may replace what the
 * field has, and assign then finds the field and converts the value. The bits that claimField
 * keeps in the style outlast the call, so the result depends on the declarations applied before:
 * of two that are equally important, the later one generally wins. Texts are not in the
 * assignments themselves, which hold an index into the declaration's own lists.
 */
#include "core/hash.h"
#include "style/css/style_declaration.h"
#include "style/style_record.h"

namespace {

using Field = ImportanceBit;

void set(StyleLength& field, StyleLength value)
{
    field = value;
}

// For fields of any other type: only the number is kept and the unit is dropped. A StyleLength
// goes to the overload above, because a plain function wins over a template that fits equally
// well.
template <class Code>
void set(Code& field, StyleLength value)
{
    field = Code(value.value);
}

// Joins new bits to those that the field has: 4 onto a field that holds 1 gives 5. The unit is
// that of the new flags.
void addFlags(StyleLength& field, StyleLength flags)
{
    field = {flags.unit, field.value | flags.value};
}

} // namespace

void StyleDeclaration::applyToStyle(StyleRecord& style) const
{
    for (const Assignment& assignment : _assignments) {
        // claimField has to come first and run for each assignment, since it also records the
        // importance in the style.
        if (claimField(assignment, style))
            assign(assignment.field, assignment.value, style);
    }
}

// Whether the assignment is at least as important as the one that set the field; the style then remembers how much.
bool StyleDeclaration::claimField(const Assignment& assignment, StyleRecord& style)
{
    // The fields are spread over words of 32 bits: a field with the number 37 is bit 5 of word 1.
    // `important` marks those claimed by any important assignment, `importance` those claimed by
    // one of the application, so a bit set here in the second is set in the first too.
    const size_t word = size_t(assignment.field) / 32;
    const uint32_t bit = 1u << size_t(assignment.field) % 32;
    switch (assignment.importance) {
    case Importance::normal:
        // Earlier normal assignments leave no mark, so a later normal one replaces them.
        return !(style.important[word] & bit);
    case Importance::importantInBook:
        // Marked even when the claim then fails; that changes nothing, because the application's
        // claim has set the same bit before.
        style.important[word] |= bit;
        return !(style.importance[word] & bit);
    case Importance::importantInApplication:
        // Both bits are needed: the first keeps out normal assignments, the second those that are
        // important in the book.
        style.important[word] |= bit;
        style.importance[word] |= bit;
        break;
    }
    return true;
}

// Each field needs its case here: without one, an assignment would be claimed and then dropped.
// The value must have the form that the parser gives to this field, because nothing here checks
// it.
void StyleDeclaration::assign(Field field, StyleLength value, StyleRecord& style) const
{
    // clang-format off
    switch (field) {
    case Field::Display:                 return set(style.display, value);
    case Field::WhiteSpace:              return set(style.whiteSpace, value);
    case Field::TextAlign:               return set(style.textAlign, value);
    case Field::TextAlignLast:           return set(style.textAlignLast, value);
    case Field::TextDecoration:          return set(style.textDecoration, value);
    case Field::TextTransform:           return set(style.textTransform, value);
    case Field::VerticalAlign:           return set(style.verticalAlign, value);
    case Field::FontFamily:              return set(style.fontFamily, value);
    case Field::FontStyle:               return set(style.fontStyle, value);
    case Field::FontWeight:              return set(style.fontWeight, value);
    case Field::TextIndent:              return set(style.textIndent, value);
    case Field::LineHeight:              return set(style.lineHeight, value);
    case Field::Width:                   return set(style.width, value);
    case Field::Height:                  return set(style.height, value);
    case Field::MinWidth:                return set(style.minWidth, value);
    case Field::MinHeight:               return set(style.minHeight, value);
    case Field::MaxWidth:                return set(style.maxWidth, value);
    case Field::MaxHeight:               return set(style.maxHeight, value);
    case Field::MarginLeft:              return set(style.margin[kSideLeft], value);
    case Field::MarginRight:             return set(style.margin[kSideRight], value);
    case Field::MarginTop:               return set(style.margin[kSideTop], value);
    case Field::MarginBottom:            return set(style.margin[kSideBottom], value);
    case Field::PaddingLeft:             return set(style.padding[kSideLeft], value);
    case Field::PaddingRight:            return set(style.padding[kSideRight], value);
    case Field::PaddingTop:              return set(style.padding[kSideTop], value);
    case Field::PaddingBottom:           return set(style.padding[kSideBottom], value);
    case Field::Color:                   return set(style.color, value);
    case Field::BackgroundColor:         return set(style.backgroundColor, value);
    case Field::LetterSpacing:           return set(style.letterSpacing, value);
    case Field::PageBreakBefore:         return set(style.pageBreakBefore, value);
    case Field::PageBreakAfter:          return set(style.pageBreakAfter, value);
    case Field::PageBreakInside:         return set(style.pageBreakInside, value);
    case Field::Hyphenate:               return set(style.hyphenate, value);
    case Field::ListStyleType:           return set(style.listStyleType, value);
    case Field::ListStylePosition:       return set(style.listStylePosition, value);
    case Field::BorderStyleTop:          return set(style.borderStyleTop, value);
    case Field::BorderStyleBottom:       return set(style.borderStyleBottom, value);
    case Field::BorderStyleRight:        return set(style.borderStyleRight, value);
    case Field::BorderStyleLeft:         return set(style.borderStyleLeft, value);
    case Field::BorderWidthTop:          return set(style.borderWidth[kBorderTop], value);
    case Field::BorderWidthRight:        return set(style.borderWidth[kBorderRight], value);
    case Field::BorderWidthBottom:       return set(style.borderWidth[kBorderBottom], value);
    case Field::BorderWidthLeft:         return set(style.borderWidth[kBorderLeft], value);
    case Field::BorderColorTop:          return set(style.borderColor[kBorderTop], value);
    case Field::BorderColorRight:        return set(style.borderColor[kBorderRight], value);
    case Field::BorderColorBottom:       return set(style.borderColor[kBorderBottom], value);
    case Field::BorderColorLeft:         return set(style.borderColor[kBorderLeft], value);
    case Field::BackgroundSizeHorizontal:return set(style.backgroundSize[kHorizontal], value);
    case Field::BackgroundSizeVertical:  return set(style.backgroundSize[kVertical], value);
    case Field::BorderSpacingHorizontal: return set(style.borderSpacing[kHorizontal], value);
    case Field::BorderSpacingVertical:   return set(style.borderSpacing[kVertical], value);
    case Field::BackgroundRepeat:        return set(style.backgroundRepeat, value);
    case Field::BackgroundPosition:      return set(style.backgroundPosition, value);
    case Field::BorderCollapse:          return set(style.borderCollapse, value);
    case Field::Orphans:                 return set(style.orphans, value);
    case Field::Widows:                  return set(style.widows, value);
    case Field::FloatSide:               return set(style.floatSide, value);
    case Field::Clear:                   return set(style.clear, value);
    case Field::Direction:               return set(style.direction, value);
    case Field::Visibility:              return set(style.visibility, value);
    case Field::LineBreak:               return set(style.lineBreak, value);
    case Field::WordBreak:               return set(style.wordBreak, value);
    // clang-format on
    case Field::FontSize:
        // With 0, books hide a title behind the picture that shows it, which may be one that we can't draw.
        if (value.value != 0 || value.isInherit())
            set(style.fontSize, value);
        return;
    // The number is an index into _texts, which the parser filled in the same pass; it means
    // nothing for the lists of another declaration.
    case Field::FontName:
        style.fontName = _texts[size_t(value.value)];
        return;
    case Field::BackgroundImage:
        style.backgroundImage = _texts[size_t(value.value)];
        return;
    case Field::Content:
        style.content = _contents[size_t(value.value)];
        return;
    // Flags from several declarations add up: one that sets bit 1 and a later one that sets bit 2
    // leave both. A value with kVariantsNormal replaces what was there instead.
    case Field::FontFeatures:
        return value.value & kVariantsNormal ? set(style.fontFeatures, value) : addFlags(style.fontFeatures, value);
    case Field::ZrHint:
        return value.value & kHintNone ? set(style.zrHint, value) : addFlags(style.zrHint, value);
    }
}

uint32_t StyleDeclaration::hash() const
{
    uint32_t hash = 0;
    for (const Assignment& assignment : _assignments) {
        hash = mixHash(hash, assignment.field, assignment.importance, assignment.value.unit, assignment.value.value);
    }
    // The assignments hold only indexes, so "font-family: A" and "font-family: B" would look the
    // same without the texts themselves: both have index 0.
    for (const String8& text : _texts)
        hash = mixHash(hash, text.hashCode());
    for (const String32& content : _contents)
        hash = mixHash(hash, content.hashCode());
    return hash;
}
