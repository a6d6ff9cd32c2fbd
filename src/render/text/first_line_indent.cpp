/*
 * Chooses between a paragraph's own text-indent and zero by looking at the tree around it. A drop
 * cap is found by walking down the first seen children to a float with a single letter. That walk
 * serves both sides: a paragraph starts it from itself, and the content of a float starts it from
 * the paragraph around the float.
 */
#include "render/text/first_line_indent.h"

#include <algorithm>

#include "core/text/char_classes.h"
#include "core/text/string_classes.h"
#include "dom/tree/node.h"
#include "style/boxes/wrapper_boxes.h"
#include "style/render_method.h"

namespace {

constexpr int kMaxDropCapLength = 3; // a letter in quotes

// A picture that floats is passed over: the drop cap may stand behind it.
bool isSeen(const ldomNode* node)
{
    if (node->isText())
        return !node->isWhitespaceText();
    return node->renderMethod() != RenderMethod::invisible &&
           !(node->isActiveFloatBox() && node->textContent(0, 1).isEmpty());
}

const ldomNode* firstSeenChild(const ldomNode* element)
{
    for (int i = 0; const ldomNode* child = element->childAt(i); ++i) {
        if (isSeen(child))
            return child;
    }
    return nullptr;
}

bool holdsOnlyLetter(const ldomNode* floatBox)
{
    // A quoted A has three characters but one letter and passes; Ab has two letters and fails, as
    // does a lone digit.
    const String32 text = floatBox->textContent(0, kMaxDropCapLength);
    return text.length() <= kMaxDropCapLength && std::ranges::count_if(text.view(), [](Char32 c) {
                                                     return charPropFlags(c) & (kCharUpperCase | kCharLowerCase);
                                                 }) == 1;
}

// The drop cap that the paragraph begins with.
const ldomNode* dropCapOf(const ldomNode* paragraph)
{
    const ldomNode* first = firstSeenChild(paragraph);
    // Inline wrappers are entered until text or a float turns up; text first means no drop cap.
    while (first && first->isElement() && !first->isActiveFloatBox())
        first = firstSeenChild(first);
    return first && first->isElement() && holdsOnlyLetter(first) ? first : nullptr;
}

const ldomNode* paragraphAround(const ldomNode* floatBox)
{
    const ldomNode* element = floatBox->parentNode();
    while (element && element->renderMethod() == RenderMethod::inlined)
        element = element->parentNode();
    return element;
}

} // namespace

StyleLength firstLineIndentOf(const ldomNode* paragraph)
{
    const StyleLength indent = paragraph->style()->textIndent;
    const ldomNode* parent = paragraph->parentNode();
    // The checks below need a parent, so the root leaves here with its indent.
    if (indent.value == 0 || !parent)
        return indent;
    if (isImageElement(paragraph))
        return StyleLength::pixels(0);

    const bool goesOn = paragraph->nameId() == ElementId::autoBoxing && firstSeenChild(parent) != paragraph;
    const bool standsInLine = holdsInlineBlock(parent);
    // Comparing the nodes keeps the indent in a one-letter float that stands later in its
    // paragraph.
    const bool isDropCap = parent->isActiveFloatBox() && dropCapOf(paragraphAround(parent)) == parent;
    return goesOn || standsInLine || isDropCap || dropCapOf(paragraph) ? StyleLength::pixels(0) : indent;
}
