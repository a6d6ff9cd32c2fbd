/*
 * Keeps hyphenation patterns in a tree of letters and marks the breaks of a word with them.
 * addPattern walks or extends the tree by one node per letter and stores the digits of the pattern
 * for its last node. markHyphenationPoints puts the word between boundaries, applies the patterns
 * at each position and allows a break where the highest digit for a gap is odd.
 */
#include "style/language/tex_hyph.h"

#include <algorithm>
#include <cassert>

#include "core/log.h"
#include "core/text/char_case.h"
#include "core/text/char_classes.h"
#include "core/text/string_convert.h"
#include "graphics/fonts/font.h"
#include "style/language/hyphenation_manager.h"

namespace {

constexpr int kMinWordLength = 4;

// The highest digit wins in each gap: 0 1 0 raised by 2 0 3 becomes 2 1 3. So the order of the
// patterns doesn't matter.
void raiseDigits(uint8_t* digits, std::span<const uint8_t> pattern)
{
    for (const uint8_t digit : pattern) {
        *digits = std::max(*digits, digit);
        ++digits;
    }
}

} // namespace

void TexHyph::addPattern(std::u32string_view letters, std::span<const uint8_t> digits)
{
    assert(digits.size() == letters.size() + 1);
    const int length = int(letters.size());
    if (length > MAX_PATTERN_SIZE) {
        ZRLog::writeWarn("Pattern overflowed (%d > %d) and ignored: '%s'", length, MAX_PATTERN_SIZE,
                         chars32ToUtf8(letters.data(), MAX_PATTERN_SIZE).data());
        _maxOverflowSize = std::max(_maxOverflowSize, length);
        return;
    }
    if (letters.empty())
        return;

    // Node 0 is the root and nobody's child, so 0 can mean "none" in the links.
    uint32_t node = 0;
    for (const Char32 letter : letters) {
        const uint32_t child = findChild(node, letter);
        node = child ? child : addChild(node, letter);
    }
    // Taken only after the last addChild, which may move the nodes.
    uint32_t& digitsEnd = _nodes[node].digitsEnd;
    if (digitsEnd == 0) {
        _digits.resize(_digits.size() + digits.size());
        // The end is kept, not the start, because 0 has to mean that no pattern ends here. For a
        // first pattern of 2 letters it is 3.
        digitsEnd = uint32_t(_digits.size());
    }
    raiseDigits(&_digits[digitsEnd - digits.size()], digits);
    ++_patternCount;
}

uint32_t TexHyph::findChild(uint32_t parent, Char32 letter) const
{
    uint32_t child = _nodes[parent].firstChild;
    while (child && _nodes[child].letter != letter)
        child = _nodes[child].nextSibling;
    return child;
}

// In front of its siblings: the next pattern of a sorted file will ask for it again.
uint32_t TexHyph::addChild(uint32_t parent, Char32 letter)
{
    _nodes.push_back({.letter = letter, .nextSibling = _nodes[parent].firstChild});
    return _nodes[parent].firstChild = uint32_t(_nodes.size() - 1);
}

// Of all patterns that the word begins with.
void TexHyph::applyPatternsAt(std::u32string_view word, uint8_t* digits) const
{
    uint32_t node = 0;
    for (size_t length = 1; length <= word.size() && (node = findChild(node, word[length - 1])); ++length) {
        // The depth tells the number of digits: 2 letters have the 3 digits before digitsEnd.
        if (const uint32_t digitsEnd = _nodes[node].digitsEnd)
            raiseDigits(digits, std::span(_digits).first(digitsEnd).last(length + 1));
    }
}

bool TexHyph::markHyphenationPoints(const Char32* text, int length, const uint16_t* widths, CharFlagsRef flags,
                                    uint16_t hyphenWidth, uint16_t maxWidth)
{
    if (HyphenationManager::trustSoftHyphens() &&
        markSoftHyphenPoints(text, length, widths, flags, hyphenWidth, maxWidth))
        return true;
    length = std::min(length, kMaxWordLength);

    Char32 framed[kMaxWordLength + 2];
    size_t size = 0;
    framed[size++] = kWordBoundary;
    for (int i = 0; i < length; ++i) {
        // Left out so that patterns match across it. From here on, positions in framed and in text
        // can drift apart.
        if (text[i] != kSoftHyphen)
            framed[size++] = lowerCaseChar(text[i]);
    }
    framed[size++] = kWordBoundary;
    if (size < kMinWordLength + 2)
        return false;

    uint8_t digits[kMaxWordLength + 3]; // digits[k] is the gap before framed[k]
    std::fill_n(digits, size + 1, 0);
    for (size_t start = 0; start + 1 < size; ++start)
        applyPatternsAt({framed + start, size - start}, digits + start);

    const int leftMinimum = leftMinimumInEffect();
    // Negative when the minimum exceeds the length, and then the loop doesn't run.
    const int end = length - rightMinimumInEffect();
    bool marked = false;
    for (int i = 0, letters = 0; i < end; ++i) {
        if (text[i] == kSoftHyphen)
            continue;
        ++letters;
        // After 2 letters the gap is digits[3], as framed[0] is the boundary. The flag goes to the
        // letter before the break, where the hyphen must still fit.
        if (letters >= leftMinimum && digits[letters + 1] % 2 == 1 && widths[i] + hyphenWidth <= maxWidth) {
            flags.add(i, CHARFLAG_HYPHENATION);
            marked = true;
        }
    }
    return marked;
}
