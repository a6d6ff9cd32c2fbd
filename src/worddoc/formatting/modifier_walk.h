// Formatting is stored as groups of modifiers (sprm): a code, of one byte or since Word 97 of two, and an operand whose
// length follows from the code. The walk goes through a group and says what each modifier means in any generation.
#pragma once

#include "worddoc/word_reader.h"

enum class WordModifier {
    Other,
    // paragraphs
    Alignment,
    NumberFormat,
    ListDefinition,
    NumberingLevel,
    ListLevel,
    ListOverride,
    TabChanges,
    RightIndent,
    LeftIndent,
    Nest,
    FirstLineIndent,
    SpaceBefore,
    SpaceAfter,
    DropCap,
    StoredElsewhere,
    // table rows
    InTable,
    RowEnd,
    BorderTop,
    BorderLeft,
    BorderBottom,
    BorderRight,
    TableDefinition,
    // characters
    CharacterStyle,
    Symbol,
    Deleted,
    DefaultCharacter,
    PlainCharacter,
    Bold,
    Italic,
    Strike,
    SmallCapitals,
    Capitals,
    Hidden,
    Font,
    EastAsianFont,
    OtherFont,
    Underline,
    SizeAndPosition,
    Colour,
    Size,
    Script,
    SizeIncrease,
    PictureLocation,
    EmbeddedObject,
    // sections
    SectionBreak,
    HeadersAndFooters,
    HeadingNumbers,
};

class WordModifierWalk {
public:
    WordModifierWalk(WordVersion version, WordBytes group) : _version(version), _rest(group) {}

    bool next(); // also to the first

    uint16_t code() const { return _version == Word97 ? _rest.u16(0) : _rest.u8(0); }
    WordModifier meaning() const { return _meaning; }
    WordBytes operand() const { return _rest.from(codeSize()); } // to the end of the group

    // For a modifier that makes no sense, whose length is not to be trusted either.
    void skipOnly(uint32_t bytes) { _step = bytes; }
    uint32_t codeSize() const { return _version == Word97 ? 2 : 1; }

private:
    WordVersion _version;
    WordBytes _rest;
    uint32_t _step = 0;
    WordModifier _meaning = WordModifier::Other;
};
