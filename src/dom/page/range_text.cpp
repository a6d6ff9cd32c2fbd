/*
 * Turns a range into words or one string by handing a collector to visitNodes, which calls it back
 * for elements and for the parts of text nodes. The collectors turn invisible elements down in
 * visitElement, where the text collector also notes which break is due before the next text.
 * WordLetters alone judges what a word is, so that collecting words and widening a range agree on
 * the edges. Marks are handled apart from this: they cut the text of a single node into pieces.
 */
#include "dom/page/range_text.h"

#include <array>
#include <optional>

#include "core/text/char_classes.h"
#include "core/text/text_tools.h"
#include "dom/tree/node.h"
#include "style/language/text_language.h"
#include "style/render_method.h"
#include "style/style_record.h"

namespace {

// Empty unless the offsets enclose something.
String32 charsBetween(const String32& text, int start, int end)
{
    start = std::max(start, 0);
    end = std::min(end, text.length());
    return start < end ? text.substr(start, end - start) : String32();
}

// Whatever language the reader has chosen for hyphenation.
String32 languageOf(const ldomNode* node)
{
    // An empty lang is passed over like a missing one. A null node gets the main language too.
    while (node && node->attributeValue(AttributeId::lang).isEmpty())
        node = node->parentNode();
    String32 tag = node ? node->attributeValue(AttributeId::lang) : TextLanguageManager::mainLanguage();
    tag.toLowerCase();
    return tag;
}

// French says "l’homme" and Italian "dell’arte", where dictionaries know the second word alone.
bool joinsWordsByApostrophe(const ldomNode* node)
{
    const String32 language = languageOf(node);
    return std::ranges::any_of(std::array{U"fr", U"it", U"ca", U"oc"},
                               [&](const Char32* name) { return langTagMatches(language.view(), name); });
}

// Tells which characters of a text node belong to words. An apostrophe does between two letters: "don’t", "o’clock".
class WordLetters {
public:
    explicit WordLetters(const ldomNode* node) : _text(node->textContent()), _node(node) {}

    const String32& text() const { return _text; }
    bool isIdeograph(int index) const { return charPropFlags(_text[index]) == kCharCjk; }

    // The index must lie in the text, but its neighbours needn't: isLetter answers false outside,
    // so an apostrophe at either end of the text is no part of a word. The language is asked last
    // because finding it climbs the tree.
    bool isInWord(int index) const
    {
        return isLetter(index) ||
               (isApostrophe(index) && isLetter(index - 1) && isLetter(index + 1) && keepsApostrophes());
    }

    // Both sides of this place belong to one word.
    bool isCutAt(int index) const
    {
        // In an English "don’t" offset 3 is a cut; in a French "l’homme" offset 1 isn't, as that
        // apostrophe is no part of a word.
        return index > 0 && index < _text.length() && isInWord(index - 1) && isInWord(index) &&
               !isIdeograph(index - 1) && !isIdeograph(index);
    }

private:
    bool isApostrophe(int index) const { return _text[index] == U'\'' || _text[index] == U'’'; }
    bool isLetter(int index) const
    {
        return index >= 0 && index < _text.length() && !isWordBreakChar(_text[index]) && !isIdeograph(index);
    }
    bool keepsApostrophes() const
    {
        if (!_keepsApostrophes)
            _keepsApostrophes = !joinsWordsByApostrophe(_node);
        return *_keepsApostrophes;
    }

    String32 _text;
    const ldomNode* _node;
    mutable std::optional<bool> _keepsApostrophes; // few texts need to know
};

} // namespace

String32 ldomWordRef::text() const
{
    return node && start >= 0 ? dropSoftHyphens(charsBetween(node->textContent(), start, end)) : String32();
}

// -- words ------------------------------------------------------------------------------------------------------------

bool ldomWordsCollector::visitElement(const ldomXPointerEx& position)
{
    return position.node()->renderMethod() != RenderMethod::invisible;
}

void ldomWordsCollector::visitText(const ldomXRange& part)
{
    ldomNode* node = part.start().node();
    const WordLetters letters(node);
    const int length = letters.text().length();
    const int end = std::min(part.end().offset(), length);

    // The character behind the part is looked at too: it tells whether the last word is whole.
    int wordStart = std::max(part.start().offset(), 0);
    // Running up to `end` itself closes a word that stops there, while a letter at `end` leaves
    // its word open and so unlisted: "two words" with an end of 6 gives only 0 to 3. The start has
    // no such test, so a word cut there is listed from the cut on.
    for (int i = wordStart; i <= end; ++i) {
        const bool isIdeograph = i < end && letters.isIdeograph(i);
        if (i < length && !isIdeograph && letters.isInWord(i))
            continue;
        if (wordStart < i)
            _words.add({node, wordStart, i});
        // Added after the word in front of it, which keeps the list in text order.
        if (isIdeograph)
            _words.add({node, i, i + 1});
        wordStart = i + 1;
    }
}

void ldomXRange::collectWords(ldomWordRefList& words) const
{
    ldomWordsCollector collector(words);
    visitNodes(collector);
}

ldomXRange ldomXRange::withWholeWords() const
{
    ldomXRange whole = *this;
    if (whole._start.atTextNode()) {
        // Offset 0 and the text's length are no cuts, so both loops stay in their node, and a word
        // that goes on in another node isn't followed. In an English "don’t" a range from 2 to 4
        // grows to 0 to 5.
        for (const WordLetters letters(whole._start.node()); letters.isCutAt(whole._start.offset());)
            whole._start.setOffset(whole._start.offset() - 1);
    }
    if (whole._end.atTextNode()) {
        for (const WordLetters letters(whole._end.node()); letters.isCutAt(whole._end.offset());)
            whole._end.setOffset(whole._end.offset() + 1);
    }
    return whole;
}

// -- text -------------------------------------------------------------------------------------------------------------

bool ldomTextCollector::visitElement(const ldomXPointerEx& position)
{
    const StyleRecord* style = position.node()->style();
    if (style && style->hasHint(kHintTextSelectionSkip))
        return false;
    // A hint settles the matter before the render method is looked at. An inline one also cancels
    // a break still due from an earlier element.
    if (style && style->hasHint(kHintTextSelectionInline | kHintTextSelectionBlock)) {
        _newBlock = !style->hasHint(kHintTextSelectionInline);
        return true;
    }
    const RenderMethod method = position.node()->renderMethod();
    if (method == RenderMethod::invisible)
        return false;
    if (position.node()->nameId() == ElementId::br) // else the words on its two sides would become one
        _newBlock = _newLine = true;
    if (method != RenderMethod::inlined && style && style->display >= Display::Block && !isInlineBlock(style->display))
        _newBlock = true;
    return true;
}

void ldomTextCollector::visitText(const ldomXRange& part)
{
    const String32 text = charsBetween(part.start().node()->textContent(), part.start().offset(), part.end().offset());
    std::u32string_view shown = text.view();
    if (_newLine) { // the book's file mostly has a line break there too
        const auto* content = std::ranges::find_if(shown, [](Char32 c) { return c > ' '; });
        shown.remove_prefix(size_t(content - shown.begin()));
        // Both flags stay set, so the break waits for a text with something to show.
        if (shown.empty())
            return;
    }
    // Writing the delimiter only when text follows puts none in front of the first text and makes
    // one of several breaks in a row. With a line feed as delimiter, "one\n", a br and "two" get
    // no second line feed.
    if (_newBlock && !_text.empty() && !(_newLine && _text.back() == _delimiter))
        _text += _delimiter;
    _text += shown;
    _newBlock = _newLine = false;
}

String32 ldomTextCollector::text() const
{
    String32 text;
    text.append(std::u32string_view(_text));
    return text;
}

String32 ldomXRange::collectText(Char32 delimiter) const
{
    ldomTextCollector collector(delimiter);
    visitNodes(collector);
    return dropSoftHyphens(collector.text());
}

void ldomXRangeList::splitTextByMarks(ldomMarkedTextList& pieces, ldomNode* textNode) const
{
    const String32 text = textNode->textContent();
    // Without marks even an empty text gives a piece, whereas empty parts are dropped below.
    if (isEmpty())
        return pieces.add(new ldomMarkedText{text, 0, 0});

    ldomXRangeList parts;
    parts.add(new ldomXRange(textNode));
    for (const ldomXRange* mark : *this)
        parts.split(*mark);
    for (const ldomXRange* part : parts) {
        const int start = part->start().offset();
        if (start < part->end().offset())
            pieces.add(new ldomMarkedText{charsBetween(text, start, part->end().offset()), part->flags(), start});
    }
}
