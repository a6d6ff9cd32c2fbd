/*
 * Keeps the words of a page with their places and moves one selection among them, by direction or
 * by typed letters. Filling the list measures each word and the bounds of their centres, from
 * which the first selection starts. Moves search from a remembered point rather than from the
 * selected word, so that the column survives short lines. Typing instead keeps a stack of key sets
 * and looks for a word that fits them all, and a move by direction empties that stack.
 */
#include "dom/page/page_words.h"

#include <algorithm>
#include <cstdlib>

namespace {

using enum WordMoveDirection;

// Of the accepted words, the first with the least distance.
template <class Predicate, class Distance>
const ldomPageWord* nearestOf(const std::deque<ldomPageWord>& words, Predicate accepts, Distance distanceOf)
{
    const ldomPageWord* nearest = nullptr;
    for (const ldomPageWord& word : words) {
        // The strict comparison lets the earlier word in reading order win a tie. Null means that
        // no word was accepted.
        if (accepts(word) && (!nearest || distanceOf(word) < distanceOf(*nearest)))
            nearest = &word;
    }
    return nearest;
}

int lineOf(const ldomPageWord& word)
{
    return word.span().start.y;
}

} // namespace

ldomPageWord::ldomPageWord(const ldomWordRef& word, const ldomXRange& page) : _word(word), _text(word.text())
{
    // The cut range gives the place and the start, while _word and _text stay whole, so typing
    // also matches letters that stand on another page.
    const ldomXRange shown(word.range(), page);
    _shownStart = shown.start();
    _span = {shown.start().screenPoint(), shown.end().screenPoint()};
}

int ldomPageWordList::fillFromRange(const ldomXRange& page)
{
    ldomWordRefList words;
    page.withWholeWords().collectWords(words);
    // Appending to a deque doesn't move its elements, so _selected and pointers given out earlier
    // stay valid when more words are added.
    for (const ldomWordRef& word : words)
        _words.emplace_back(word, page);
    computeBounds();
    return words.count();
}

void ldomPageWordList::computeBounds()
{
    if (_words.empty())
        return;
    const Point first = _words.front().span().centerPoint();
    // Starts from a real centre, as a zero rectangle would pull the bounds to the page's corner.
    _bounds = {first.x, first.y, first.x, first.y};
    for (const ldomPageWord& word : _words) {
        const Point center = word.span().centerPoint();
        _bounds = {std::min(_bounds.left, center.x), std::min(_bounds.top, center.y), std::max(_bounds.right, center.x),
                   std::max(_bounds.bottom, center.y)};
    }
}

// -- moving -----------------------------------------------------------------------------------------------------------

const ldomPageWord* ldomPageWordList::setSelection(const ldomPageWord* word, WordMoveDirection direction)
{
    // Going down from x = 300 to a word centred at 120 leaves _current.x at 300, so the next step
    // looks near 300 again. The height is always that of the new word.
    const bool keepsColumn = word && (direction == Up || direction == Down) && _current.x != kUnset;
    const Point center = word ? word->span().centerPoint() : Point{kUnset, kUnset};
    _current = {keepsColumn ? _current.x : center.x, center.y};
    return _selected = word;
}

const ldomPageWord* ldomPageWordList::selectCentralWord()
{
    return setSelection(findNearest((_bounds.left + _bounds.right) / 2, (_bounds.top + _bounds.bottom) / 2, Any));
}

const ldomPageWord* ldomPageWordList::moveSelection(WordMoveDirection direction, int count)
{
    // The first move only selects the central word; direction and count have no effect yet.
    if (!_selected)
        return selectCentralWord();
    _keySets.clear();
    for (int i = 0; i < count; ++i)
        setSelection(findNearest(_current.x, _current.y, direction), direction);
    return _selected;
}

const ldomPageWord* ldomPageWordList::findNearest(int x, int y, WordMoveDirection direction) const
{
    if (_words.empty())
        return nullptr;
    const auto liesThatWay = [&](const ldomPageWord& word) {
        // Strict comparisons leave out the line at y itself. Left and Right don't use this test.
        return direction == Any || (&word != _selected && (direction == Up ? lineOf(word) < y : lineOf(word) > y));
    };
    const auto distance = [&](const ldomPageWord& word) { return word.span().distanceTo(x, y, direction); };

    const bool isSideways = direction == Left || direction == Right;
    if (const ldomPageWord* word =
            isSideways ? findAlongLine(x, y, direction) : nearestOf(_words, liesThatWay, distance))
        return word;
    // Any doesn't get here, since it accepts every word and the list isn't empty.
    return direction == Left || direction == Up ? &_words.back() : &_words.front();
}

// The neighbour on the line nearest to y; at that line's end, the first word met on the lines beyond.
const ldomPageWord* ldomPageWordList::findAlongLine(int x, int y, WordMoveDirection direction) const
{
    const auto isCandidate = [this](const ldomPageWord& word) { return &word != _selected; };
    const auto isAny = [](const ldomPageWord&) { return true; };
    // There may be no line exactly at y, so the closest one is taken. The result can't be null
    // because findNearest has already returned for an empty list.
    const int line =
        lineOf(*nearestOf(_words, isAny, [y](const ldomPageWord& word) { return std::abs(lineOf(word) - y); }));

    const auto isBeside = [&](const ldomPageWord& word) {
        const int center = word.span().centerPoint().x;
        return isCandidate(word) && lineOf(word) == line && (direction == Left ? center < x : center > x);
    };
    const auto distance = [&](const ldomPageWord& word) { return word.span().distanceTo(x, y, direction); };
    if (const ldomPageWord* neighbour = nearestOf(_words, isBeside, distance))
        return neighbour;

    const ldomPageWord* lastAbove = nullptr;
    for (const ldomPageWord& word : _words) {
        // In reading order the first word below is the next line's start, so Right can stop there.
        // Left has to go on, as a later word above may be closer to the line.
        if (direction == Right && lineOf(word) > line && isCandidate(word))
            return &word;
        if (direction == Left && lineOf(word) < line && isCandidate(word))
            lastAbove = &word;
    }
    return lastAbove;
}

// -- typing -----------------------------------------------------------------------------------------------------------

const ldomPageWord* ldomPageWordList::narrowByPrefix(const String32& keySet)
{
    _keySets.push_back(lowerCased(keySet));
    // The new set is already on the stack, so the search tests all letters typed so far; on
    // failure the selection stays as it was.
    if (const ldomPageWord* word = firstMatchingWord())
        return setSelection(word);
    _keySets.pop_back();
    return nullptr;
}

const ldomPageWord* ldomPageWordList::widenPrefix()
{
    if (_keySets.empty())
        return nullptr;
    _keySets.pop_back();
    // The search starts at the selected word, which therefore stays selected if it fits the
    // shorter prefix. With no sets left every word fits.
    const ldomPageWord* word = firstMatchingWord();
    return word ? setSelection(word) : nullptr;
}

const ldomPageWord* ldomPageWordList::firstMatchingWord() const
{
    const ldomPageWord* matchBefore = nullptr;
    bool reachedSelection = !_selected;
    for (const ldomPageWord& word : _words) {
        // Set before the match is tested, so the selected word itself can be the answer.
        reachedSelection |= &word == _selected;
        if (!matchesKeySets(word))
            continue;
        if (reachedSelection)
            return &word;
        matchBefore = &word;
    }
    return matchBefore;
}

bool ldomPageWordList::matchesKeySets(const ldomPageWord& word) const
{
    const String32 text = lowerCased(word.text());
    const auto standsFor = [](const String32& keySet, Char32 letter) { return keySet.findChar(letter) >= 0; };
    // The length test keeps std::equal from reading past a short word. The sets "abc" and "def"
    // fit "bed", but not "bad" or the single letter "b".
    return size_t(text.length()) >= _keySets.size() &&
           std::equal(_keySets.begin(), _keySets.end(), text.begin(), standsFor);
}
