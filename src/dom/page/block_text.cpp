/*
 * Formats a final block and finds the rectangles of single characters in it. The constructor
 * settles the origin and the width of the content, then has the block formatted to that width.
 * Lines keep no places of characters, so charEdges measures a word again with its font, and
 * charRect builds on those edges. Its rectangles count from the text's origin, and a caller adds
 * origin() to get places in the document.
 */
#include "dom/page/block_text.h"

#include <algorithm>

#include "dom/tree/node.h"
#include "dom/tree/render_box.h"
#include "graphics/fonts/font.h"
#include "render/block/box_edges.h"

BlockText::BlockText(ldomNode* block)
{
    Rect content;
    block->computeAbsoluteRect(content, true);
    _origin = {content.left, content.top};

    ldomRenderBoxAccess box(block);
    int width = box.getInnerBoxWidth();
    if (!box.hasBoxFlag(kBoxInnerSet)) { // the legacy layout keeps only the outer box
        const BoxEdges insets = insetsOf(block, *block->style(), box.getWidth());
        // With an outer width of 600 and insets of 20 on either side, the text gets 560 and its
        // origin moves 20 to the right.
        width = box.getWidth() - insets.horizontal();
        _origin = {content.left + insets.left, content.top + insets.top};
    }
    block->formatFinalBlock(_text, box, width);
    _text->completeLines();
}

std::vector<int> BlockText::charEdges(const FormattedWord& word) const
{
    const TextSource& source = _text->sourceOf(word);
    std::vector<uint16_t> ends(size_t(word.length));
    std::vector<uint8_t> flags(size_t(word.length));
    // The spacing that layout added to the word goes into the letter spacing, or the edges would
    // drift away from the drawn letters. Ends of 5, 11 and 15 become the edges 0, 5, 11 and 15.
    source.font->measureChars(_text->textOf(word).data(), word.length, ends.data(), flags.data(), UINT16_MAX, U'?',
                              {.language = source.language, .letterSpacing = source.letterSpacing + word.addedSpacing});
    std::vector<int> edges(ends.size() + 1);
    std::ranges::copy(ends, edges.begin() + 1);
    return edges;
}

Rect BlockText::charRect(const FormattedLine& line, const FormattedWord& word, int index, bool adjusted) const
{
    const int wordX = line.x + word.x;
    Rect rect{wordX, line.y, wordX + word.width, line.y + line.height};
    LVFont& font = *_text->sourceOf(word).font;
    const bool hasHyphen = index == word.length - 1 && (word.flags & WORD_HYPHEN);
    // A word of one character fills the word's own width and needs no measuring. In longer ones
    // the spacing behind the character is taken off, and a hyphen at the word's end counts as part
    // of its last character.
    if (word.length > 1) {
        const std::vector<int> edges = charEdges(word);
        rect.left = wordX + edges[size_t(index)];
        rect.right = wordX + edges[size_t(index) + 1] + (hasHyphen ? font.hyphenWidth() : -word.addedSpacing);
    }
    if (adjusted) {
        const Char32 character = _text->textOf(word)[size_t(index)];
        rect.left += font.leftBearing(character, true);
        rect.right -= hasHyphen ? 0 : font.rightBearing(character, true);
    }
    // A character without width, or one whose bearings use it up, still gets one pixel.
    rect.right = std::max(rect.right, rect.left + 1);
    return rect;
}
