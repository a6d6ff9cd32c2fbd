// What the reader keeps of the formatting of word processors, and the named styles that hand it down to each other.
#pragma once

#include <map>
#include <optional>

#include "core/text/string_classes.h"
#include "stream/encoding/symbol_fonts.h"

enum TextMark : uint16_t {
    MarkBold = 0x01,
    MarkItalic = 0x02,
    MarkUnderline = 0x04,
    MarkStrike = 0x08,
    MarkSubscript = 0x10,
    MarkSuperscript = 0x20,
    MarkHidden = 0x40,
    MarkSmallCapitals = 0x80,
    MarkCapitals = 0x100,
};

enum class TextAlignment { Usual, Center, Right }; // left and justified text follows the reader's setting

// What is not set is inherited.
struct Formatting {
    static constexpr int kMaxHeadingLevel = 9;
    static constexpr int kMaxIndent = 1'000'000; // in twips, whatever a document says

    void setMark(TextMark mark, bool isOn);
    void setOutlineLevel(int level); // from 0; the last stands for body text
    Formatting overlaidBy(const Formatting& nearer) const;

    uint16_t marks = 0;
    uint16_t setMarks = 0; // which of them count
    std::optional<SymbolFont> symbolFont;
    std::optional<TextAlignment> alignment;
    std::optional<int> headingLevel; // from 1; 0 for body text
    std::optional<bool> isTitle;     // of the document
    std::optional<bool> breaksPageBefore;
    std::optional<int> listId;
    std::optional<int> listLevel;
    std::optional<int> leftIndent; // in twips, as are the others
    std::optional<int> rightIndent;
    std::optional<int> firstLineIndent; // from the left one; negative where the first line hangs out
};

class NamedStyles {
public:
    struct Style {
        String32 parent;
        Formatting formatting;
        mutable std::optional<Formatting> resolved{}; // each paragraph asks
    };

    Style& define(const String32& name) { return _styles[name] = {}; }
    // Once all are defined. Nothing is set for an unknown name.
    Formatting resolve(const String32& name) const;

private:
    Formatting inheritedBy(const Style& style) const;

    std::map<String32, Style> _styles;
};

// Where the field HYPERLINK "address" \l "bookmark" leads; empty for other fields.
String32 hyperlinkTargetOf(const String32& fieldInstruction);
// What the field SYMBOL 224 \f "Wingdings" shows; 0 for other fields.
Char32 symbolOf(const String32& fieldInstruction);
