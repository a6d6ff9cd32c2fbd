#include "dom/page/range_text.h"

#include "core/text/char_classes.h"
#include "core/text/text_tools.h"
#include "dom/tree/node.h"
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
    const String32 text = node->textContent();
    const int end = std::min(part.end().offset(), text.length());

    // The character behind the part is looked at too: it tells whether the last word is whole.
    int wordStart = std::max(part.start().offset(), 0);
    for (int i = wordStart; i <= end; ++i) {
        const bool isIdeograph = i < end && charPropFlags(text[i]) == kCharCjk;
        if (i < text.length() && !isIdeograph && !isWordBreakChar(text[i]))
            continue;
        if (wordStart < i)
            _words.add({node, wordStart, i});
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

// -- text -------------------------------------------------------------------------------------------------------------

bool ldomTextCollector::visitElement(const ldomXPointerEx& position)
{
    const StyleRecord* style = position.node()->style();
    if (style && style->hasHint(kHintTextSelectionSkip))
        return false;
    if (style && style->hasHint(kHintTextSelectionInline | kHintTextSelectionBlock)) {
        _newBlock = !style->hasHint(kHintTextSelectionInline);
        return true;
    }
    const RenderMethod method = position.node()->renderMethod();
    if (method == RenderMethod::invisible)
        return false;
    if (method != RenderMethod::inlined && style && style->display >= Display::Block && !isInlineBlock(style->display))
        _newBlock = true;
    return true;
}

void ldomTextCollector::visitText(const ldomXRange& part)
{
    if (_newBlock && !_text.empty())
        _text += _delimiter;
    _text += charsBetween(part.start().node()->textContent(), part.start().offset(), part.end().offset()).view();
    _newBlock = false;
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
