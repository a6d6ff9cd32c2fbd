// What the tests of the formatter share: texts in the fixed font, 10 pixels a character, and lines as they read.
#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "dom/tree/node.h"
#include "dom/tree/render_box.h"
#include "render/text/formatted_text.h"
#include "style/language/text_language.h"
#include "support/fixed_font.h"
#include "support/texts.h"

using Lines = std::vector<std::string>;
using Numbers = std::vector<int>;

// Without the space at a line's end, and without lines that have no words. An object reads "#".
inline Lines linesOf(const FormattedText& text)
{
    Lines lines;
    for (const FormattedLine& line : text.lines()) {
        std::u32string shown;
        for (const FormattedWord& word : text.words(line)) {
            shown += word.isObject() ? U"#" : text.textOf(word);
            if (word.flags & WORD_HYPHEN)
                shown += U'-';
        }
        shown.erase(shown.find_last_not_of(U' ') + 1);
        if (line.wordCount > 0)
            lines.push_back(utf8(String32(shown.c_str())));
    }
    return lines;
}

// From the block's left edge.
inline Numbers wordPositions(const FormattedText& text, size_t lineIndex = 0)
{
    Numbers positions;
    const FormattedLine& line = text.lines()[lineIndex];
    for (const FormattedWord& word : text.words(line))
        positions.push_back(line.x + word.x);
    return positions;
}

inline Numbers ofEachLine(const FormattedText& text, int FormattedLine::*field)
{
    Numbers values;
    for (const FormattedLine& line : text.lines())
        values.push_back(line.*field);
    return values;
}

// A formatter with a strut of 20 pixels, spaces that aren't narrowed, and hyphenation at soft hyphens.
class TextFixture : public testing::Test {
protected:
    struct Look {
        int size = 20;
        int lineHeight = 0; // the size
        int verticalOffset = 0;
        int indent = 0;
        Color32 color = kSourceColorNone;
        Color32 background = kSourceColorNone;
    };

    TextFixture()
    {
        TextLanguageManager::setHyphenationEnabled(true);
        TextLanguageManager::setSoftHyphensOnly(true);
        restart();
    }
    ~TextFixture() override
    {
        TextLanguageManager::setHyphenationEnabled(_wasHyphenating);
        TextLanguageManager::setSoftHyphensOnly(_wasSoftOnly);
    }

    void restart()
    {
        text = std::make_unique<FormattedText>();
        text->formatter()->strutHeight = 20;
        text->formatter()->strutBaseline = 16;
        text->setSpaceCondensing(100);
    }

    void add(std::string_view chars, uint32_t flags = 0) { add(chars, flags, Look()); }
    void add(std::string_view chars, uint32_t flags, const Look& look)
    {
        textFormatterAddText(text->formatter(), text32(chars).view(),
                             {.indent = look.indent,
                              .verticalOffset = look.verticalOffset,
                              .lineHeight = look.lineHeight ? look.lineHeight : look.size,
                              .colour = look.color,
                              .background = look.background,
                              .flags = flags,
                              .font = fonts.font(look.size).get()});
    }
    void addImage(int width, int height, uint32_t flags = 0, int verticalOffset = 0)
    {
        textFormatterAddObject(
            text->formatter(),
            {.verticalOffset = verticalOffset, .lineHeight = 20, .flags = flags, .width = width, .height = height});
    }

    Lines format(int width)
    {
        text->format(width, 1000);
        return linesOf(*text);
    }

    FixedFontManager fonts;
    std::unique_ptr<FormattedText> text;

private:
    bool _wasHyphenating = TextLanguageManager::isHyphenationEnabled();
    bool _wasSoftOnly = TextLanguageManager::isSoftHyphensOnly();
};

// The lines of a final block of a laid-out document, as drawing gets them.
inline LVRef<FormattedText> formattedTextOf(ldomNode* block)
{
    ldomRenderBoxAccess box(block);
    LVRef<FormattedText> text;
    block->formatFinalBlock(text, box, box.hasBoxFlag(kBoxInnerSet) ? box.getInnerBoxWidth() : box.getWidth());
    return text;
}
