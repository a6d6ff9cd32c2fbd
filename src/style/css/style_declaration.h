// StyleDeclaration: one block of CSS declarations, parsed once into assignments that are quick to apply to many styles.
// Made for every rule of a stylesheet and for the style attributes of elements.
#pragma once

#include <cstdint>
#include <vector>

#include "style/css/style_value.h"
#include "style/style_codes.h"

class ldomDocument;
struct StyleRecord;

class StyleDeclaration {
public:
    // Reads "{ name: value; ... }" and leaves the cursor behind it. Declarations that make no sense are left out.
    // Fails, with the cursor where reading stopped, when a brace is missing or the block asks to be ignored at
    // `domVersion`. `importanceLevel` is true for the application's stylesheet, whose "!important" beats that of a
    // book. Without a document, the conditions of "-zr-only-if" that ask about it are false.
    bool parseText(const Char8*& cursor, int domVersion, bool importanceLevel, ldomDocument* document,
                   const String32& codeBase);

    // Writes the values as they were given, except over those that a more important declaration has set.
    void applyToStyle(StyleRecord& style) const;

    bool isEmpty() const { return _assignments.empty(); }
    uint32_t hash() const;

private:
    friend class DeclarationParser;

    enum class Importance : uint8_t { normal, importantInBook, importantInApplication };

    // One field of a style; a shorthand makes several. A keyword's code, a set of flags and the index of a text stand
    // in `value.value`.
    struct Assignment {
        ImportanceBit field;
        Importance importance;
        StyleLength value;
    };

    static bool claimField(const Assignment& assignment, StyleRecord& style);
    void assign(ImportanceBit field, StyleLength value, StyleRecord& style) const;

    std::vector<Assignment> _assignments;
    std::vector<String8> _texts;     // font names and images
    std::vector<String32> _contents; // values of "content"
};
