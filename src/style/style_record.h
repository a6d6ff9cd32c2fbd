// StyleRecord: the computed style of an element, every property as a code or a length. Elements of equal style share
// one record through the document's style table, so a stored record never changes: whoever wants another style changes
// a working copy (style/node_style.h) and assigns that.
#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "core/ref.h"
#include "core/text/string_classes.h"
#include "style/css/style_value.h"
#include "style/style_codes.h"

class PackBuffer;

// The values of the properties, as they are before any declaration.
struct StyleProperties {
    static constexpr StyleLength kInherited{StyleLengthUnit::inherit, 0};
    static constexpr StyleLength kNotGiven{StyleLengthUnit::unspecified, 0};
    static constexpr StyleLength kNoPixels = StyleLength::pixels(0);
    static constexpr StyleLength kTextColor = StyleLength::keyword(LengthKeyword::currentColor);

    Display display = Display::Inline;
    WhiteSpace whiteSpace = WhiteSpace::Inherit;
    TextAlign textAlign = TextAlign::Inherit;
    TextAlign textAlignLast = TextAlign::Inherit;
    TextDecoration textDecoration = TextDecoration::Inherit;
    TextTransform textTransform = TextTransform::Inherit;
    StyleLength verticalAlign{StyleLengthUnit::unspecified, int32_t(VerticalAlign::Baseline)}; // or a length
    GenericFontFamily fontFamily = GenericFontFamily::Any;
    String8 fontName; // as joinFontFamilyList writes it
    StyleLength fontSize = kInherited;
    FontStyle fontStyle = FontStyle::Inherit;
    FontWeight fontWeight = FontWeight::Inherit;
    StyleLength fontFeatures = kInherited; // the value holds the flags of font-variant
    StyleLength textIndent = kInherited;   // the value's lowest bits are marks: kIndentMarks
    StyleLength lineHeight = kInherited;
    StyleLength width = kNotGiven;
    StyleLength height = kNotGiven;
    StyleLength minWidth = kNotGiven;
    StyleLength minHeight = kNotGiven;
    StyleLength maxWidth = kNotGiven;
    StyleLength maxHeight = kNotGiven;
    std::array<StyleLength, 4> margin{kNoPixels, kNoPixels, kNoPixels, kNoPixels};  // by BoxSide
    std::array<StyleLength, 4> padding{kNoPixels, kNoPixels, kNoPixels, kNoPixels}; // by BoxSide
    StyleLength color = kInherited;
    StyleLength backgroundColor = kNotGiven;
    StyleLength letterSpacing = kInherited;
    PageBreak pageBreakBefore = PageBreak::Auto;
    PageBreak pageBreakAfter = PageBreak::Auto;
    PageBreak pageBreakInside = PageBreak::Auto;
    Hyphens hyphenate = Hyphens::Inherit;
    ListStyleType listStyleType = ListStyleType::Inherit;
    ListStylePosition listStylePosition = ListStylePosition::Inherit;
    BorderStyle borderStyleTop = BorderStyle::None;
    BorderStyle borderStyleBottom = BorderStyle::None;
    BorderStyle borderStyleRight = BorderStyle::None;
    BorderStyle borderStyleLeft = BorderStyle::None;
    std::array<StyleLength, 4> borderWidth{kNotGiven, kNotGiven, kNotGiven, kNotGiven};     // by BorderSide
    std::array<StyleLength, 4> borderColor{kTextColor, kTextColor, kTextColor, kTextColor}; // by BorderSide
    String8 backgroundImage;
    BackgroundRepeat backgroundRepeat = BackgroundRepeat::NotSet;
    BackgroundPosition backgroundPosition = BackgroundPosition::NotSet;
    std::array<StyleLength, 2> backgroundSize{kNotGiven, kNotGiven}; // by StyleAxis
    BorderCollapse borderCollapse = BorderCollapse::Separate;
    std::array<StyleLength, 2> borderSpacing{kNoPixels, kNoPixels}; // by StyleAxis
    LineCount orphans = LineCount::Inherit;
    LineCount widows = LineCount::Inherit;
    FloatSide floatSide = FloatSide::None;
    Clear clear = Clear::None;
    Direction direction = Direction::Inherit;
    Visibility visibility = Visibility::Inherit;
    LineBreak lineBreak = LineBreak::Inherit;
    WordBreak wordBreak = WordBreak::Inherit;
    String32 content;                // packed, see content_property.h
    StyleLength zrHint = kInherited; // the value holds the kHint flags

    bool operator==(const StyleProperties&) const = default;

    bool isFloating() const { return floatSide > FloatSide::None; }
    bool hasHint(int32_t hints) const { return (zrHint.value & hints) != 0; }

    // By BorderSide.
    BorderStyle& borderStyle(int side) { return this->*kBorderStyles[size_t(side)]; }
    BorderStyle borderStyle(int side) const { return this->*kBorderStyles[size_t(side)]; }

    // Inherit when vertical-align is a length.
    VerticalAlign verticalAlignKeyword() const
    {
        const bool isKeyword = verticalAlign.unit == StyleLengthUnit::unspecified &&
                               uint32_t(verticalAlign.value) <= uint32_t(VerticalAlign::TextBottom);
        return isKeyword ? VerticalAlign(verticalAlign.value) : VerticalAlign::Inherit;
    }
    static constexpr StyleLength verticalAlignOf(VerticalAlign keyword)
    {
        return {StyleLengthUnit::unspecified, int32_t(keyword)};
    }

private:
    static constexpr std::array kBorderStyles{&StyleProperties::borderStyleTop, &StyleProperties::borderStyleRight,
                                              &StyleProperties::borderStyleBottom, &StyleProperties::borderStyleLeft};
};

struct StyleRecord : StyleProperties {
    int32_t refCount = 0;
    mutable uint32_t hash = 0; // 0 until computeHash; whoever changes a field afterwards clears it

    // By ImportanceBit: the field was set by an !important declaration, and that came from the application's sheet.
    std::array<uint32_t, 3> important{};
    std::array<uint32_t, 3> importance{};

    // Only while an element's style is computed; no part of hash, equality or binary form.
    uint8_t pseudoFlags = 0;
    std::unique_ptr<StyleRecord> beforeStyle;
    std::unique_ptr<StyleRecord> afterStyle;

    uint32_t computeHash() const;
    bool equals(const StyleRecord& other) const;

    // The binary form of cache files. Reading wants a new record, and fails on damaged bytes.
    bool writeTo(PackBuffer& buffer) const;
    [[nodiscard]] bool readFrom(PackBuffer& buffer);
};

using StyleRef = LVCountedRef<StyleRecord>;
