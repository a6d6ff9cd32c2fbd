// HyphMethod: decides after which characters of a word a line may end with a hyphen.
// The three methods here need no dictionary; TexHyph is the fourth. All belong to the HyphenationManager.
#pragma once

#include <cstdint>

#include "core/text/string_classes.h"
#include "graphics/fonts/char_flags.h"

constexpr const Char32* kHyphIdNone = U"@none";
constexpr const Char32* kHyphIdAlgorithm = U"@algorithm";
constexpr const Char32* kHyphIdSoftHyphens = U"@softhyphens";
constexpr const Char32* kDefaultHyphDictionaryId = U"hyph-en-us.pattern";

class HyphMethod {
public:
    explicit HyphMethod(const String32& id) : _id(id) {}
    virtual ~HyphMethod() = default;

    // Adds CHARFLAG_HYPHENATION to the characters after which the word may be broken, as far as the part before the
    // break and its hyphen are no wider than maxWidth. widths[i] is the right edge of character i. False when there is
    // no such place; AlgoHyph is true even then.
    virtual bool markHyphenationPoints(const Char32* text, int length, const uint16_t* widths, CharFlagsRef flags,
                                       uint16_t hyphenWidth, uint16_t maxWidth) = 0;

    const String32& id() const { return _id; } // that of its HyphDictionary
    virtual int patternCount() const { return 0; }
    // The fewest letters before and after a break, as the method would have it.
    int leftHyphenMinimum() const { return _leftMinimum; }
    int rightHyphenMinimum() const { return _rightMinimum; }

protected:
    static constexpr int kMaxWordLength = 2046; // the rest of a longer word is not broken

    // The reader's settings go before the method's own.
    int leftMinimumInEffect() const;
    int rightMinimumInEffect() const;

    int _leftMinimum = 2;
    int _rightMinimum = 2;

private:
    String32 _id;
};

class NoHyph : public HyphMethod {
public:
    NoHyph() : HyphMethod(kHyphIdNone) {}

    bool markHyphenationPoints(const Char32*, int, const uint16_t*, CharFlagsRef, uint16_t, uint16_t) override
    {
        return false;
    }
};

// Breaks only at the soft hyphens of the text.
class SoftHyphensHyph : public HyphMethod {
public:
    SoftHyphensHyph() : HyphMethod(kHyphIdSoftHyphens) {}

    bool markHyphenationPoints(const Char32* text, int length, const uint16_t* widths, CharFlagsRef flags,
                               uint16_t hyphenWidth, uint16_t maxWidth) override;
};

// Breaks between syllables, as far as vowels and consonants alone tell them.
class AlgoHyph : public HyphMethod {
public:
    AlgoHyph() : HyphMethod(kHyphIdAlgorithm) {}

    bool markHyphenationPoints(const Char32* text, int length, const uint16_t* widths, CharFlagsRef flags,
                               uint16_t hyphenWidth, uint16_t maxWidth) override;
};

// Marks the soft hyphens that fit; false when there is none.
bool markSoftHyphenPoints(const Char32* text, int length, const uint16_t* widths, CharFlagsRef flags,
                          uint16_t hyphenWidth, uint16_t maxWidth);
