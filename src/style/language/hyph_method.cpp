/*
 * Finds the places where a word may be broken, either at its soft hyphens or by a rough division
 * into syllables. Both ways mark the last character before the break and check that the part up to
 * there fits the line together with a hyphen. The syllable rules see the word through a small view
 * that passes over soft hyphens.
 */
#include "style/language/hyph_method.h"

#include "core/text/char_classes.h"
#include "graphics/fonts/font.h"
#include "style/language/hyphenation_manager.h"

namespace {

// The word that AlgoHyph looks at.
struct Word {
    const Char32* text;
    int length;

    bool is(int index, uint16_t kinds) const { return index < length && (charPropFlags(text[index]) & kinds); }

    // Soft hyphens are passed over, except at the very end.
    int after(int index) const
    {
        do
            ++index;
        while (index < length - 2 && text[index] == kSoftHyphen);
        return index;
    }

    // A vowel keeps the first of two consonants behind it, or a consonant with its hard or soft sign.
    int endOfSyllable(int vowel) const
    {
        const int next = after(vowel);
        const int nextButOne = after(next);
        // In "kitten" the "i" keeps the first "t", which gives "kit-ten"; in "paper" a single
        // consonant follows, and the "a" ends its syllable: "pa-per".
        if (is(next, kCharConsonant) && is(nextButOne, kCharConsonant))
            return next;
        if (is(next, kCharConsonant) && is(nextButOne, kCharLetterSign))
            return nextButOne;
        return vowel;
    }

    // "sh", "th", "ph" and "ch" are one sound.
    bool startsDigraph(int index) const
    {
        // Reads the next character without a check, so at least one must follow index.
        return std::u32string_view(U"stpc").find(text[index]) != std::u32string_view::npos && text[after(index)] == 'h';
    }
};

} // namespace

int HyphMethod::leftMinimumInEffect() const
{
    // A setting of 0 leaves the choice to the method.
    return HyphenationManager::leftMinimum() > 0 ? HyphenationManager::leftMinimum() : _leftMinimum;
}

int HyphMethod::rightMinimumInEffect() const
{
    return HyphenationManager::rightMinimum() > 0 ? HyphenationManager::rightMinimum() : _rightMinimum;
}

bool markSoftHyphenPoints(const Char32* text, int length, const uint16_t* widths, CharFlagsRef flags,
                          uint16_t hyphenWidth, uint16_t maxWidth)
{
    bool marked = false;
    // Right edges grow along the word, so the first one that doesn't fit ends the search.
    for (int i = 0; i < length && widths[i] + hyphenWidth <= maxWidth; ++i) {
        if (text[i] == kSoftHyphen) {
            flags.add(i, CHARFLAG_HYPHENATION);
            marked = true;
        }
    }
    return marked;
}

bool SoftHyphensHyph::markHyphenationPoints(const Char32* text, int length, const uint16_t* widths, CharFlagsRef flags,
                                            uint16_t hyphenWidth, uint16_t maxWidth)
{
    return markSoftHyphenPoints(text, length, widths, flags, hyphenWidth, maxWidth);
}

bool AlgoHyph::markHyphenationPoints(const Char32* text, int length, const uint16_t* widths, CharFlagsRef flags,
                                     uint16_t hyphenWidth, uint16_t maxWidth)
{
    // One soft hyphen that fits rules out the syllable rules; if none fits, they get their turn.
    if (HyphenationManager::trustSoftHyphens() &&
        markSoftHyphenPoints(text, length, widths, flags, hyphenWidth, maxWidth))
        return true;

    const Word word{text, std::min(length, kMaxWordLength)};
    int start = 0;
    while (start < word.length && !word.is(start, kCharUpperCase | kCharLowerCase))
        ++start;
    // A break needs a vowel behind it, so "strength" stays whole.
    int lastVowel = word.length - 1;
    while (lastVowel > start && !word.is(lastVowel, kCharVowel))
        --lastVowel;

    const int end = std::min(lastVowel, word.length - std::max(rightMinimumInEffect(), 2));
    // Starts at the last letter of the shortest first part, counted from the first letter and not
    // from a quotation mark before it.
    for (int i = start + leftMinimumInEffect() - 1; i < end && widths[i] <= maxWidth; ++i) {
        if (!word.is(i, kCharVowel))
            continue;
        i = word.endOfSyllable(i);
        // The syllable's end may lie beyond the vowel tested above, so the limits are checked
        // again. The length test must come before startsDigraph(), which reads ahead; that one
        // keeps "father" from becoming "fat-her".
        if (i > start && word.length - i > 2 && widths[i] + hyphenWidth < maxWidth && !word.startsDigraph(i))
            flags.add(i, CHARFLAG_HYPHENATION);
    }
    return true;
}
