/*
 * Turns text into a string with one byte for a letter, and finds a passage in such a string made
 * of the whole book. lettersOf and lettersFrom make the passage's string; BookLetters makes the
 * book's at the first call that needs it, and notes for each text node how many letters lie before
 * it. So a position becomes a letter number (before), a passage is searched for by its letters
 * (find), and a number becomes a position again (startAt, endBehind). Both strings must come from
 * the same LetterForms, or they would not match.
 */
#include "view/history/book_letters.h"

#include <algorithm>
#include <array>
#include <functional>

#include "core/text/char_case.h"
#include "core/text/char_classes.h"
#include "dom/document.h"

namespace {

constexpr char kVowel = 'a';
constexpr char kNoLetter = 0;
constexpr char kSeveralLetters = 1; // a ligature

// The letters from U+00C0 to U+017F.
constexpr char kWithoutAccent[] = "aaaaaaacaaaaaaaadnaaaaa.aaaaaatsaaaaaaacaaaaaaaadnaaaaa.aaaaaata"
                                  "aaaaaaccccccccddddaaaaaaaaaagggggggghhhhaaaaaaaaaaaajjkkklllllll"
                                  "lllnnnnnnnnnaaaaaaaarrrrrrssssssssttttttaaaaaaaaaaaawwaaazzzzzzs";
// One more than the 192 letters, for the terminating zero.
static_assert(std::size(kWithoutAccent) == 0x0180 - 0x00C0 + 1);

// Combining accents, and the points of Hebrew and Arabic.
bool isAccent(Char32 c)
{
    return isCharBetween(c, 0x0300, 0x036F) || isCharBetween(c, 0x0591, 0x05C7) || isCharBetween(c, 0x064B, 0x0652);
}

// The classes know those of today's European languages. The others are Vietnamese, Old Russian, and a Russian i with an
// accent, which counts as a consonant elsewhere.
bool isVowel(Char32 c)
{
    return (charPropFlags(c) & kCharVowel) || isCharBetween(c, 0x01A0, 0x01B0) || isCharBetween(c, 0x0460, 0x0481) ||
           isCharBetween(c, 0x1EA0, 0x1EF9) || c == U'й' || c == U'Й';
}

Char32 withoutAccent(Char32 c)
{
    if (isCharBetween(c, 0x00C0, 0x017F))
        return Char32(kWithoutAccent[c - 0x00C0]);
    if (isCharBetween(c, 0x0218, 0x021B)) // Romanian
        return c < 0x021A ? U's' : U't';
    return lowerCaseChar(c);
}

char formOf(Char32 c)
{
    if (!piecesOfChar(c).empty())
        return kSeveralLetters;
    if (isWordBreakChar(c) || isBlankChar(c) || c == kSoftHyphen || isAccent(c) || (charPropFlags(c) & kCharLetterSign))
        return kNoLetter;
    if (isVowel(c))
        return kVowel;
    // The remainder is at most 253, so the byte lies between 2 and 255 and cannot be taken for
    // kNoLetter or kSeveralLetters. U+00E7, a c with a cedilla, becomes 'c' = 99 and then 101, as
    // a plain c does. Letters 254 code points apart may share a byte.
    return char(withoutAccent(c) % 0xFE + 2);
}

class LetterForms {
public:
    LetterForms()
    {
        for (Char32 c = 0; c < _common.size(); ++c)
            _common[c] = formOf(c);
    }

    void add(std::string& letters, Char32 c) const
    {
        const char form = c < _common.size() ? _common[c] : formOf(c);
        if (form == kSeveralLetters)
            addAll(letters, piecesOfChar(c));
        else if (form != kNoLetter)
            letters += form;
    }

    void addAll(std::string& letters, std::u32string_view text) const
    {
        for (const Char32 c : text)
            add(letters, c);
    }

private:
    std::array<char, 0x2040> _common; // up to the quotation marks and dashes
};

const LetterForms& letterForms()
{
    static const LetterForms forms;
    return forms;
}

// A blank gives no letter either, but it isn't a sign: counting signs stops at a space.
bool isSign(Char32 c)
{
    return !isBlankChar(c) && formOf(c) == kNoLetter;
}

} // namespace

std::string lettersOf(const String32& text)
{
    std::string letters;
    letters.reserve(size_t(text.length()));
    letterForms().addAll(letters, text.view());
    return letters;
}

std::string lettersFrom(const ldomXPointerBase& position, int count)
{
    std::string letters;
    ldomXPointerEx at(position);
    for (bool isText = at.atTextNode() || at.stepToNextVisibleText(); isText; isText = at.stepToNextVisibleText()) {
        const String32 text = at.nodeText(); // may be as long as a book
        for (int i = std::max(at.offset(), 0); i < text.length(); ++i) {
            letterForms().add(letters, text[i]);
            // A ligature can add several letters at once and exceed the count, hence the cut.
            if (int(letters.size()) >= count)
                return letters.substr(0, size_t(count));
        }
    }
    return letters;
}

// A text of signs alone gives its whole length, here and in signsBehindLetters.
int signsBeforeLetters(const String32& text)
{
    return int(std::ranges::find_if_not(text.view(), isSign) - text.view().begin());
}

int signsBehindLetters(const String32& text)
{
    int signs = 0;
    while (signs < text.length() && isSign(text[text.length() - 1 - signs]))
        ++signs;
    return signs;
}

const std::string& BookLetters::letters()
{
    if (_texts.empty()) {
        for (ldomXPointerEx text(_document.rootElement(), 0); text.stepToNextVisibleText();) {
            // The size before the text is added is the number of letters before it, so the numbers
            // in _texts never fall.
            _texts.push_back({text.node(), int(_letters.size())});
            letterForms().addAll(_letters, text.nodeText().view());
        }
    }
    return _letters;
}

int BookLetters::before(const ldomXPointerBase& position)
{
    letters();
    ldomXPointerEx place(position);
    if (!place.atTextNode() || !place.isVisible())
        place.stepToNextVisibleText();
    const CountedText* text = textAt(_texts, place);
    // With 100 letters before the node, offset 4 in "The tide" gives 103: the space doesn't count.
    return text ? text->lettersBefore + int(lettersOf(place.nodeText().substr(0, place.offset())).size()) : 0;
}

std::optional<int> BookLetters::find(std::string_view passage, int near, int reach)
{
    if (passage.empty())
        return near;
    constexpr size_t kStep = kTellingLetters / 2;
    // A passage of up to 48 letters is searched for whole. One of 200 is tried in pieces of 100
    // that start at 0, 24, 48, 72, 96 and 100; the first piece found decides. If the piece from 24
    // is found at 1030, the passage begins at 1006.
    const size_t length = std::max(passage.size() / 2, std::min(passage.size(), size_t(kTellingLetters)));
    const size_t last = passage.size() - length;
    for (size_t start = 0;; start = std::min(start + kStep, last)) {
        if (const std::optional<int> found = findPiece(passage.substr(start, length), near + int(start), reach))
            return std::max(*found - int(start), 0);
        if (start == last)
            return {};
    }
}

std::optional<int> BookLetters::findPiece(std::string_view piece, int near, int reach)
{
    const std::string_view all = letters();
    // Reckoned in 64 bits, since near and a large reach could overflow an int. The end includes
    // the length of the piece, so that one starting exactly at near + reach is still found.
    const size_t start = size_t(std::clamp<int64_t>(int64_t(near) - reach, 0, count()));
    const size_t end = size_t(std::clamp<int64_t>(int64_t(near) + reach + int64_t(piece.size()), 0, count()));
    const std::boyer_moore_horspool_searcher searcher(piece.begin(), piece.end());
    std::optional<int> nearest;
    for (auto at = all.begin() + start; (at = std::search(at, all.begin() + end, searcher)) != all.begin() + end;
         ++at) {
        const int found = int(at - all.begin());
        // Matches come in ascending order, so their distance from near first shrinks and then
        // grows. With near at 100 and matches at 80, 95 and 120, the third ends the search and 95
        // stays. Of two equally far, the earlier one wins.
        if (nearest && std::abs(found - near) >= std::abs(*nearest - near))
            break;
        nearest = found;
    }
    return nearest;
}

ldomXPointerBase BookLetters::placeOf(int letter)
{
    letters();
    const CountedText* text = textWithLetter(_texts, letter);
    if (!text)
        return {};
    const String32 content = ldomXPointerBase(text->node, 0).nodeText();
    std::string passed;
    for (int i = 0; i < content.length(); ++i) {
        letterForms().add(passed, content[i]);
        // Signs add nothing, so the condition first holds at the character that brings the letter
        // itself. For letter 102 in "The tide" with 100 letters before it, that is the e at offset
        // 2. A letter from within a ligature gives the ligature's place.
        if (int(passed.size()) > letter - text->lettersBefore)
            return {text->node, i};
    }
    return {};
}

ldomXPointerBase BookLetters::startAt(int letter, int signs)
{
    const ldomXPointerBase place = placeOf(letter);
    if (!place.isSet())
        return place;
    const String32 text = place.nodeText();
    int offset = place.offset();
    for (; signs > 0 && offset > 0 && isSign(text[offset - 1]); --signs)
        --offset;
    return {place.node(), offset};
}

ldomXPointerBase BookLetters::endBehind(int letter, int signs)
{
    const ldomXPointerBase place = placeOf(letter);
    if (!place.isSet())
        return place;
    const String32 text = place.nodeText();
    // The end is exclusive, so it starts one behind the last letter of the passage, whose number
    // the caller gives.
    int offset = place.offset() + 1;
    for (; signs > 0 && offset < text.length() && isSign(text[offset]); --signs)
        ++offset;
    return {place.node(), offset};
}
