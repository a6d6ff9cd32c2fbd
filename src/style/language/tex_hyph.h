// TexHyph: hyphenation by the patterns of TeX. A pattern is a row of letters with a digit in each gap. Every pattern
// found in a word lays its digits over the word's gaps, the highest wins, and the word may break at the odd ones.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "stream/stream.h"
#include "style/language/hyph_method.h"

constexpr int MAX_PATTERN_SIZE = 35; // letters

class TexHyph : public HyphMethod {
public:
    static constexpr Char32 kWordBoundary = ' '; // a letter of patterns

    explicit TexHyph(const String32& id) : HyphMethod(id), _nodes(1) {}

    // Of a ".pattern" file or a Palm database (hyph_pattern_file.cpp). After a failure the method is of no use.
    [[nodiscard]] bool load(const LVStreamRef& stream);
    [[nodiscard]] bool loadFile(const String32& path);

    // Letters in lower case; one digit more than letters, as numbers. A pattern that is too long is logged and left
    // out.
    void addPattern(std::u32string_view letters, std::span<const uint8_t> digits);

    bool markHyphenationPoints(const Char32* text, int length, const uint16_t* widths, CharFlagsRef flags,
                               uint16_t hyphenWidth, uint16_t maxWidth) override;

    int patternCount() const override { return _patternCount; }
    int maxOverflowSize() const { return _maxOverflowSize; } // letters of the longest pattern that was left out
    uint32_t dictionaryHash() const { return _dictionaryHash; }

private:
    // The patterns form a tree of letters. Node 0 is its root, and as a link it means none.
    struct Node {
        Char32 letter = 0;
        uint32_t firstChild = 0;
        uint32_t nextSibling = 0;
        uint32_t digitsEnd = 0; // in _digits, of the pattern that ends here; 0 when none does
    };

    bool loadPatternFile(const LVStreamRef& stream);
    uint32_t findChild(uint32_t parent, Char32 letter) const;
    uint32_t addChild(uint32_t parent, Char32 letter);
    void applyPatternsAt(std::u32string_view word, uint8_t* digits) const;

    std::vector<Node> _nodes;
    std::vector<uint8_t> _digits;
    int _patternCount = 0;
    int _maxOverflowSize = 0;
    uint32_t _dictionaryHash = 123456; // a Palm database has its CRC-32
};
