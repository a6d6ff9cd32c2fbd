// The steps of a position through the visible text: by characters, words and sentences.
#include "dom/place/position.h"

#include <algorithm>

#include "core/text/char_classes.h"

namespace {

using SeparatorTest = bool (*)(Char32);
using PlaceTest = bool (*)(const ldomXPointerEx& position, String32 text);

constexpr Char32 kFirstCjkChar = 0x2E80;
constexpr Char32 kLastCjkChar = 0x2CEAE;
constexpr Char32 kEllipsis = 0x2026;
constexpr Char32 kRightDoubleQuote = 0x201D;

bool isCjkChar(Char32 c)
{
    return isCharBetween(c, kFirstCjkChar, kLastCjkChar);
}

// Zero counts as no word character. charAtOrZero() gives zero beyond either end of a text, so the
// word tests below treat the edge of a text node as the edge of a word.
bool isWordChar(Char32 c)
{
    return c != 0 && !isWordBreakChar(c);
}

bool isInVisibleText(const ldomXPointerEx& position)
{
    return position.atTextNode() && position.isVisible();
}

// The last two characters of a text, spaces aside.
bool endsSentence(Char32 beforeLast, Char32 last)
{
    // In `He said "Go."` the last character is the quote and the one before it the full stop, so
    // the sentence ends behind the quote. A quote after a plain letter ends nothing.
    return isSentenceEndChar(last) || (isClosingQuoteChar(last) && isSentenceEndChar(beforeLast));
}

// Moves a position over words and the separators between them. The text of its node stays at hand from step to step: a
// paragraph can be long, and decoding it anew at each word would take minutes.
class WordWalk {
public:
    // The walk moves the caller's own position through the reference, so the position must outlive
    // it. A step that returns false may still have moved it, for instance to the end of the last
    // text.
    WordWalk(ldomXPointerEx& position, SeparatorTest isSeparator, bool thisBlockOnly)
        : _position(position), _isSeparator(isSeparator), _thisBlockOnly(thisBlockOnly)
    {
    }

    // The test gets its own copy of the text and may overwrite it, as isSentenceStart() does,
    // without spoiling the one kept here.
    bool isAt(PlaceTest isThere) { return readText() && isThere(_position, _text); }

    // Separators first, then the word. In "one two" the step goes from 7 to 4, and from 4 over the
    // space to 0. A text with nothing but separators before the position makes the loop go on to
    // the text before it.
    bool toPrevStart()
    {
        _hasLeftFirstText = false;
        while (takeTextBehind()) {
            skipSeparatorsBackward();
            if (skipWordBackward())
                return true;
        }
        return false;
    }

    // The word around the position has to be left before an earlier end can be found: in "one two"
    // the step goes from 7 back to 4, then over the space to 3. At offset 0 no word ends, so the
    // loop moves on to the text before.
    bool toPrevEnd()
    {
        _hasLeftFirstText = false;
        while (takeTextBehind()) {
            // In a text entered from behind, the end of its last word is the goal itself. Skipping
            // that word as well would miss it.
            if (!_hasLeftFirstText)
                skipWordBackward();
            skipSeparatorsBackward();
            if (offset() > 0)
                return true;
        }
        return false;
    }

    // Leaves the current word, then the separators: in "one two" from 0 to 3 and on to 4. In a
    // text just entered the first word is not skipped, since its start is what is sought.
    bool toNextStart()
    {
        _hasLeftFirstText = false;
        while (takeTextAhead()) {
            if (!_hasLeftFirstText)
                skipWordForward();
            skipSeparatorsForward();
            if (hasCharAhead())
                return true;
        }
        return false;
    }

    // The mirror of toPrevStart(): in "one two" the step goes from 0 to 3, and from 3 over the
    // space to 7. It needs no flag, because the end of the current word is a valid goal too.
    bool toNextEnd()
    {
        _hasLeftFirstText = false;
        while (takeTextAhead()) {
            skipSeparatorsForward();
            if (skipWordForward())
                return true;
        }
        return false;
    }

    // Doesn't leave the text node, and doesn't stop at CJK characters either: it runs to the next
    // separator. When only separators are left it returns false, with the position behind them.
    bool toEndInThisText()
    {
        if (!takeOwnText())
            return false;
        skipSeparatorsForward();
        if (!hasCharAhead())
            return false;
        while (hasCharAhead() && !_isSeparator(charAhead()))
            advance(1);
        return true;
    }

private:
    int offset() const { return _position.offset(); }
    void advance(int count) { _position.setOffset(offset() + count); }
    bool hasCharAhead() const { return offset() < _text.length(); }
    Char32 charAhead() const { return _text[offset()]; }
    Char32 charBehind() const { return _text[offset() - 1]; }

    bool readText()
    {
        if (!isInVisibleText(_position))
            return false;
        // Decodes the text only when the walk has come to another node. The copy is not refreshed
        // while the node stays the same, so the text must not be changed during a walk.
        if (_position.node() != _textNode) {
            _textNode = _position.node();
            _text = _position.nodeText();
        }
        return true;
    }

    bool takeOwnText()
    {
        if (!readText())
            return false;
        // An offset may lie outside the text. Clamping it, say from 12 to 7 in a text of 7
        // characters, keeps charAhead() and charBehind() within bounds.
        _position.setOffset(std::clamp(offset(), 0, _text.length()));
        return true;
    }

    bool takeTextAhead()
    {
        // The order matters: takeOwnText() loads the text and clamps the offset that
        // hasCharAhead() then compares.
        if (takeOwnText() && hasCharAhead())
            return true;
        if (!_position.stepToNextVisibleText(_thisBlockOnly))
            return false;
        readText();
        _hasLeftFirstText = true;
        return true;
    }

    bool takeTextBehind()
    {
        // Clamping can bring the offset to 0 in an empty text. The loops of the callers then find
        // nothing to skip, come back here and go on to the text before.
        if (offset() > 0 && takeOwnText())
            return true;
        if (!_position.stepToPrevVisibleText(_thisBlockOnly))
            return false;
        readText();
        // A backward walk enters a text at its end.
        _position.setOffset(_text.length());
        _hasLeftFirstText = true;
        return true;
    }

    void skipSeparatorsForward()
    {
        while (hasCharAhead() && _isSeparator(charAhead()))
            advance(1);
    }

    void skipSeparatorsBackward()
    {
        while (offset() > 0 && _isSeparator(charBehind()))
            advance(-1);
    }

    // Both stop in front of a CJK character, and tell whether they moved.
    bool skipWordForward()
    {
        const int start = offset();
        // The first character is taken even if it is CJK, or the walk would stand still. After
        // that a CJK character stops it: in "ab中文" the steps lead from 0 to 2, 3 and 4.
        while (hasCharAhead() && !_isSeparator(charAhead()) && (offset() == start || !isCjkChar(charAhead())))
            advance(1);
        return offset() != start;
    }

    bool skipWordBackward()
    {
        const int start = offset();
        // Here charAhead() is the character just passed, so the loop stops right in front of a CJK
        // character. Asking for the start first also avoids reading charAhead() when the walk
        // begins at the end of the text.
        while (offset() > 0 && !_isSeparator(charBehind()) && (offset() == start || !isCjkChar(charAhead())))
            advance(-1);
        return offset() != start;
    }

    ldomXPointerEx& _position;
    SeparatorTest _isSeparator;
    bool _thisBlockOnly;
    ldomNode* _textNode = nullptr;
    String32 _text;
    bool _hasLeftFirstText = false; // and with it the word in which the walk began
};

// Spaces don't use up `skipCount`. Going back from the end of "Yes. ", a count of 0 finds the full
// stop and 1 finds the "s". Zero when the text runs out first, or when `first` lies outside it.
Char32 findNonSpaceChar(const String32& text, int first, int step, int skipCount)
{
    for (int i = first; i >= 0 && i < text.length(); i += step) {
        if (!isStretchableSpaceChar(text[i]) && skipCount-- == 0)
            return text[i];
    }
    return 0;
}

// From an element to the text next to it.
bool enterText(ldomXPointerEx& position)
{
    if (position.atTextNode())
        return true;
    const ldomXPointerEx start = position;
    if (position.stepToNextVisibleText())
        return true;
    // The search backward has to begin at the original place, wherever the failed search forward
    // has left the position.
    position = start;
    return position.stepToPrevVisibleText();
}

// In "He left. She" offset 9 is a start: a space lies behind, and the last character before it is
// the full stop. A sign such as "!" ahead is refused, since it still belongs to the sentence
// before.
bool isSentenceStart(const ldomXPointerEx& position, String32 text)
{
    const int offset = position.offset();
    const Char32 ahead = charAtOrZero(text, offset);
    const Char32 behind = charAtOrZero(text, offset - 1);
    if (isStretchableSpaceChar(ahead) || isSentenceEndChar(ahead) || (behind && !isStretchableSpaceChar(behind)))
        return false;

    int end = offset;
    // Goes back through texts of this block that hold nothing but spaces. `end` is set anew after
    // the body has replaced `text`, so the next search begins at the end of the earlier text.
    for (ldomXPointerEx earlier = position; !prevNonSpaceChar(text, end, 0); end = text.length()) {
        if (!earlier.stepToPrevVisibleText(true))
            return true; // a block begins with a sentence
        text = earlier.nodeText();
    }
    return endsSentence(prevNonSpaceChar(text, end, 1), prevNonSpaceChar(text, end, 0));
}

// The place must be in front of a space or at the end of a text that isn't empty. In "Quoi ?"
// offset 4 is refused because of the sign that follows, and offset 6 is the end.
bool isSentenceEnd(const ldomXPointerEx& position, String32 text)
{
    const int offset = position.offset();
    const Char32 ahead = charAtOrZero(text, offset);
    const Char32 behind = charAtOrZero(text, offset - 1);
    if (ahead ? !isStretchableSpaceChar(ahead) : !behind)
        return false;
    // The search begins one character behind `offset`, which loses nothing: the character at
    // `offset` is a space or doesn't exist.
    const Char32 next = nextNonSpaceChar(text, offset, 0);
    if (isSentenceEndChar(next)) // French sets a space before "!", "?" and ";"
        return false;
    if (endsSentence(charAtOrZero(text, offset - 2), behind))
        return true;
    // A heading or a verse may end without punctuation.
    return !next && !ldomXPointerEx(position).stepToNextSpacedWordStart(true);
}

using WordStep = bool (WordWalk::*)();

// Tests before it steps, so a position that already fits stays where it is. The walk keeps to one
// block. On failure the position remains where the walk ran out.
bool seek(ldomXPointerEx& position, WordStep step, PlaceTest isThere)
{
    if (!enterText(position))
        return false;
    WordWalk walk(position, isStretchableSpaceChar, true);
    while (!walk.isAt(isThere)) {
        if (!(walk.*step)())
            return false;
    }
    return true;
}

// At least one step, across blocks.
bool stepUntil(ldomXPointerEx& position, WordStep step, PlaceTest isThere)
{
    WordWalk walk(position, isStretchableSpaceChar, false);
    while ((walk.*step)()) {
        if (walk.isAt(isThere))
            return true;
    }
    return false;
}

} // namespace

// -- character tests --------------------------------------------------------------------------------------------------

Char32 charAtOrZero(const String32& text, int index)
{
    return index >= 0 && index < text.length() ? text[index] : 0;
}

// Looks at the characters before `position`, not at the one there.
Char32 prevNonSpaceChar(const String32& text, int position, int skipCount)
{
    return findNonSpaceChar(text, position - 1, -1, skipCount);
}

// Begins behind the character at `position`: in "Oui !" a call with 3 starts at 4 and finds the
// "!".
Char32 nextNonSpaceChar(const String32& text, int position, int skipCount)
{
    return findNonSpaceChar(text, position + 1, 1, skipCount);
}

bool isSentenceEndChar(Char32 c)
{
    return c == '.' || c == '!' || c == '?' || c == ';' || c == kEllipsis;
}

bool isClosingQuoteChar(Char32 c)
{
    return c == '"' || c == kRightDoubleQuote;
}

// -- characters -------------------------------------------------------------------------------------------------------

bool ldomXPointerEx::stepToPrevChar(bool thisBlockOnly)
{
    if (!isInVisibleText(*this))
        _offset = 0;
    // Passes over empty texts as well. From the start of a text it lands in front of the last
    // character of the one before: at 4 if that has 5 characters.
    while (_offset <= 0) {
        if (!stepToPrevVisibleText(thisBlockOnly))
            return false;
        _offset = nodeText().length();
    }
    --_offset;
    return true;
}

bool ldomXPointerEx::stepToNextChar(bool thisBlockOnly)
{
    // Going on to the next text is a step of its own, with no character skipped there. Unlike the
    // step backward, this one can stop behind the last character of a text.
    if (!isInVisibleText(*this) || _offset >= nodeText().length())
        return stepToNextVisibleText(thisBlockOnly);
    ++_offset;
    return true;
}

// -- words ------------------------------------------------------------------------------------------------------------

bool ldomXPointerEx::atWordChar() const
{
    return isInVisibleText(*this) && isWordChar(charAtOrZero(nodeText(), _offset));
}

bool ldomXPointerEx::atWordStart() const
{
    if (!isInVisibleText(*this))
        return false;
    const String32 text = nodeText();
    const Char32 ahead = charAtOrZero(text, _offset);
    // A CJK character is a word by itself, whatever stands before it.
    return isCjkChar(ahead) || (isWordChar(ahead) && !isWordChar(charAtOrZero(text, _offset - 1)));
}

bool ldomXPointerEx::atWordEnd() const
{
    if (!isInVisibleText(*this))
        return false;
    const String32 text = nodeText();
    const Char32 behind = charAtOrZero(text, _offset - 1);
    return isCjkChar(behind) || (isWordChar(behind) && !isWordChar(charAtOrZero(text, _offset)));
}

bool ldomXPointerEx::stepToPrevWordStart(bool thisBlockOnly)
{
    return WordWalk(*this, isWordBreakChar, thisBlockOnly).toPrevStart();
}

bool ldomXPointerEx::stepToPrevWordEnd(bool thisBlockOnly)
{
    return WordWalk(*this, isWordBreakChar, thisBlockOnly).toPrevEnd();
}

bool ldomXPointerEx::stepToNextWordStart(bool thisBlockOnly)
{
    return WordWalk(*this, isWordBreakChar, thisBlockOnly).toNextStart();
}

bool ldomXPointerEx::stepToNextWordEnd(bool thisBlockOnly)
{
    return WordWalk(*this, isWordBreakChar, thisBlockOnly).toNextEnd();
}

// The block limit passed here has no effect, since toEndInThisText() stays in its text node.
bool ldomXPointerEx::stepToWordEnd()
{
    return WordWalk(*this, isWordBreakChar, true).toEndInThisText();
}

// The spaced words are parted by spaces alone, so punctuation stays with its word: "Stop," counts
// as one. The sentence steps rely on this to find the signs at the end of a word.
bool ldomXPointerEx::stepToPrevSpacedWordStart(bool thisBlockOnly)
{
    return WordWalk(*this, isStretchableSpaceChar, thisBlockOnly).toPrevStart();
}

bool ldomXPointerEx::stepToPrevSpacedWordEnd(bool thisBlockOnly)
{
    return WordWalk(*this, isStretchableSpaceChar, thisBlockOnly).toPrevEnd();
}

bool ldomXPointerEx::stepToNextSpacedWordStart(bool thisBlockOnly)
{
    return WordWalk(*this, isStretchableSpaceChar, thisBlockOnly).toNextStart();
}

bool ldomXPointerEx::stepToNextSpacedWordEnd(bool thisBlockOnly)
{
    return WordWalk(*this, isStretchableSpaceChar, thisBlockOnly).toNextEnd();
}

bool ldomXPointerEx::stepToSpacedWordEnd()
{
    return WordWalk(*this, isStretchableSpaceChar, true).toEndInThisText();
}

// -- sentences --------------------------------------------------------------------------------------------------------

bool ldomXPointerEx::atSentenceStart() const
{
    return isInVisibleText(*this) && isSentenceStart(*this, nodeText());
}

bool ldomXPointerEx::atSentenceEnd() const
{
    return isInVisibleText(*this) && isSentenceEnd(*this, nodeText());
}

// The first word of a block passes as a start, so a walk back from the middle of a heading ends
// there at the latest.
bool ldomXPointerEx::seekSentenceStart()
{
    return seek(*this, &WordWalk::toPrevStart, isSentenceStart);
}

bool ldomXPointerEx::seekSentenceEnd()
{
    return seek(*this, &WordWalk::toNextEnd, isSentenceEnd);
}

bool ldomXPointerEx::stepToPrevSentenceStart()
{
    // The first call finds the start of the current sentence, and the second must leave it. In
    // "One. Two." from 7 they lead to 5 and then to 0.
    return seekSentenceStart() && stepUntil(*this, &WordWalk::toPrevStart, isSentenceStart);
}

bool ldomXPointerEx::stepToPrevSentenceEnd()
{
    // Beginning at the start of the current sentence keeps its own end from being found. In "One.
    // Two." from 7 the way leads to 5 and then back to 4.
    return seekSentenceStart() && stepUntil(*this, &WordWalk::toPrevEnd, isSentenceEnd);
}

// A heading or a verse may end without punctuation: these two then go on from the end of its block.
bool ldomXPointerEx::stepToNextSentenceStart()
{
    // At a sentence start no seek is needed, since stepUntil() takes at least one step before it
    // tests.
    if (!atSentenceStart())
        seekSentenceEnd();
    return stepUntil(*this, &WordWalk::toNextStart, isSentenceStart);
}

bool ldomXPointerEx::stepToNextSentenceEnd()
{
    if (!stepToNextSentenceStart())
        return false;
    // The result is not used: once a next sentence has been found the answer is true, even if the
    // seek ran out of words before it found an end.
    seekSentenceEnd();
    return true;
}
