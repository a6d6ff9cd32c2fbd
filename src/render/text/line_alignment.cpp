// A built line finds its place between the margins: moved as a whole, or stretched and squeezed at its spaces and, when
// the reader allows it, between its letters.
#include <algorithm>

#include "dom/tree/node.h"
#include "dom/tree/render_box.h"
#include "graphics/fonts/font.h"
#include "render/mathml/math_names.h"
#include "render/mathml/math_stretch.h"
#include "render/text/format_pass.h"

namespace {

class LineAligner {
public:
    // The words are a view into the formatter's list, which must not grow while the aligner is in
    // use.
    LineAligner(TextFormatter& formatter, FormattedLine& line, int room)
        : _formatter(formatter), _line(line),
          _words(std::span(formatter.words).subspan(size_t(line.firstWord), size_t(line.wordCount))), _room(room)
    {
    }

    void align(uint32_t alignment);
    void placeInlineBoxes();

private:
    int freeWidth() const { return _room - _line.width; }
    // With a threshold of 5 percent and a room of 600, 30 free pixels are still accepted and 31
    // are too many.
    bool isTooLoose(int freeWidth) const { return freeWidth * 100 > _formatter.settings.unusedSpaceThreshold * _room; }
    // Needs at least one word, or the size would wrap around. Both callers run only when the line
    // has two or more.
    std::span<FormattedWord> wordsBeforeGaps() const { return _words.first(_words.size() - 1); }
    const TextSource& sourceOf(const FormattedWord& word) const { return _formatter.sources[size_t(word.source)]; }

    void widenSpaces();
    void narrowSpaces();
    void spaceLetters();
    int bestSpacingStep(int largestSize) const;
    int spacingLimit(const FormattedWord& word) const;
    int spacingAtStep(const FormattedWord& word, int step, int largestSize) const;

    TextFormatter& _formatter;
    FormattedLine& _line;
    const std::span<FormattedWord> _words;
    const int _room;
};

// Letters come first because they may overshoot: freeWidth is computed anew from the line's width,
// and a negative result then sends even a justified line to narrowSpaces. A line without gaps can
// only be moved, so an overlong single word that is aligned right starts further left.
void LineAligner::align(uint32_t alignment)
{
    const bool hasGaps = _words.size() > 1;
    const bool justifies = hasGaps && alignment == LSRC_ALIGN_JUSTIFY;
    if (justifies && _formatter.settings.maxAddedLetterSpacing > 0 && isTooLoose(freeWidth()))
        spaceLetters();

    if (hasGaps && freeWidth() < 0)
        narrowSpaces();
    else if (justifies)
        widenSpaces();
    else if (alignment == LSRC_ALIGN_RIGHT)
        _line.x += freeWidth();
    else if (alignment == LSRC_ALIGN_CENTER)
        _line.x += freeWidth() >> 1;
}

// Evenly; the first gaps take the odd pixels.
void LineAligner::widenSpaces()
{
    const auto isFlexible = [](const FormattedWord& word) { return word.flags & WORD_SPACE_AFTER; };
    const int gapCount = int(std::ranges::count_if(wordsBeforeGaps(), isFlexible));
    if (gapCount == 0)
        return;

    // With 14 pixels for 4 gaps the share is 3 and 2 are left over, so the gaps grow by 4, 4, 3
    // and 3. Both values are taken before the line's width changes, as freeWidth depends on it.
    const int share = freeWidth() / gapCount;
    int oddPixels = freeWidth() % gapCount;
    int shift = 0;
    for (FormattedWord& word : _words) {
        word.x += shift;
        if (isFlexible(word))
            shift += share + (oddPixels-- > 0 ? 1 : 0);
    }
    _line.width = _room;
}

// Each in proportion to what it can give.
void LineAligner::narrowSpaces()
{
    const auto slackOf = [](const FormattedWord& word) {
        return word.flags & WORD_SPACE_AFTER ? word.width - word.minWidth : 0;
    };
    int slack = 0;
    for (const FormattedWord& word : wordsBeforeGaps())
        slack += slackOf(word);

    // Each word takes its part of what is still left, so rounding loses no pixel. An excess of 5
    // over slacks of 4, 4 and 2 gives 5*4/10 = 2, then 3*4/6 = 2, then 1*2/2 = 1.
    int excess = -freeWidth();
    int shift = 0;
    for (FormattedWord& word : _words) {
        word.x -= shift;
        // The slack is used up once the last word is reached, whose own was not counted. This also
        // prevents a division by zero.
        if (slack <= 0)
            continue;
        const int taken = int(int64_t(excess) * slackOf(word) / slack);
        shift += taken;
        excess -= taken;
        slack -= slackOf(word);
    }
    _line.width -= shift;
}

// -- letter spacing ---------------------------------------------------------------------------------------------------

void LineAligner::spaceLetters()
{
    // Starts at 1 because spacingAtStep divides by it.
    int largestSize = 1;
    for (const FormattedWord& word : _words) {
        if (word.expandableCount > 0)
            largestSize = std::max(largestSize, sourceOf(word).font->fontSize());
    }

    const int step = bestSpacingStep(largestSize);
    int shift = 0;
    for (FormattedWord& word : _words) {
        word.x += shift;
        if (word.expandableCount == 0)
            continue;
        word.addedSpacing = int16_t(spacingAtStep(word, step, largestSize));
        // No letter follows the last one at the margin, so its spacing isn't counted: 5 expandable
        // places with 2 pixels add 8 there and 10 elsewhere. A hyphen does follow, and needs the
        // space.
        const bool endsAtMargin = &word == &_words.back() && !(word.flags & WORD_HYPHEN);
        const int growth = (word.expandableCount - (endsAtMargin ? 1 : 0)) * word.addedSpacing;
        word.width += growth;
        // Grows along with the width, so that narrowSpaces finds the same slack as before.
        word.minWidth += growth;
        shift += growth;
    }
    _line.width += shift;
}

// A step is a pixel for the largest font of the line. The best is the first that makes the line tight enough, unless
// that needs more than narrowed spaces can give.
int LineAligner::bestSpacingStep(int largestSize) const
{
    // Ends at the latest when every word has reached its limit. With 35 free pixels, 80 places and
    // a slack of 20, step 1 leaves -45, more than the spaces can give back, so the result is 0 and
    // the letters stay as they are.
    for (int step = 1;; ++step) {
        int left = freeWidth();
        int slack = 0;
        bool canGrow = false;
        for (const FormattedWord& word : _words) {
            if (word.expandableCount == 0)
                continue;
            const int spacing = spacingAtStep(word, step, largestSize);
            left -= word.expandableCount * spacing;
            slack += word.width - word.minWidth;
            canGrow |= spacing < spacingLimit(word);
        }
        if (left < -slack)
            return step - 1;
        if (!canGrow || !isTooLoose(left))
            return step;
    }
}

int LineAligner::spacingLimit(const FormattedWord& word) const
{
    return sourceOf(word).font->fontSize() * _formatter.settings.maxAddedLetterSpacing / 100;
}

int LineAligner::spacingAtStep(const FormattedWord& word, int step, int largestSize) const
{
    // Smaller fonts get less: at step 3 a word of size 20 beside one of size 40 gets 3*20/40 = 1
    // pixel, rounded down.
    return std::min(step * sourceOf(word).font->fontSize() / largestSize, spacingLimit(word));
}

// -- inline boxes -----------------------------------------------------------------------------------------------------

// Once only: in a formula a box may then be stretched, and the line grow with it.
void LineAligner::placeInlineBoxes()
{
    // These gather what the stretching asks for, while the line keeps its old values, so that each
    // box is placed and stretched against the same line.
    int baseline = _line.baseline;
    int height = _line.height;
    for (const FormattedWord& word : _words) {
        const TextSource& source = sourceOf(word);
        if (!(word.flags & WORD_INLINE_BOX))
            continue;
        ldomRenderBoxAccess box(source.node);
        if (box.hasBoxFlag(kBoxPlacedInLine))
            continue;
        box.setBoxFlag(kBoxPlacedInLine, true);
        box.setX(_line.x + word.x);
        // Puts the box's own baseline on that of the line: with the line at 100, its baseline at
        // 30 and the box's at 24, the box starts at 106.
        box.setY(_line.y + _line.baseline + word.y - source.baseline);
        box.flush();

        const ldomNode* parent = source.node->parentThroughBoxes();
        if (parent && isMathElementId(parent->nameId()))
            mathmlStretchInLine(source.node, _line.y, _line.baseline, _line.height, baseline, height);
    }

    _line.height = std::max(_line.height, height);
    if (baseline <= _line.baseline)
        return;
    // If the baseline sinks from 30 to 36, each inline box moves down by 6. Words need no change,
    // as drawing adds the line's baseline to their place.
    for (const FormattedWord& word : _words) {
        if (!(word.flags & WORD_INLINE_BOX))
            continue;
        ldomRenderBoxAccess box(sourceOf(word).node);
        box.setY(box.getY() + baseline - _line.baseline);
    }
    _line.baseline = baseline;
}

} // namespace

void FormatPass::alignLine(FormattedLine& line, uint32_t alignment, bool hasInlineBox)
{
    LineAligner aligner(_formatter, line, currentBand().right - line.x);
    // Has to come before the boxes are placed: their stored positions are made from the final x of
    // the line and its words.
    aligner.align(alignment);
    if (hasInlineBox)
        aligner.placeInlineBoxes();
}
