/*
 * Gathers the sources of a text in a TextFormatter, each with its stretch of one shared character
 * array, and runs a FormatPass over them. format() loads the width, the surroundings and the
 * flow's floats into that record before the pass and returns the height after it. completeLines()
 * runs another pass from the values that format() left there, so it has to come later. When a
 * handle goes, its record is either freed or emptied into a small static pool, from which the next
 * handle may take it.
 */
#include "render/text/formatted_text.h"

#include <algorithm>
#include <memory>
#include <string>
#include <utility>

#include "dom/tree/node.h"
#include "render/block/float_intrusion.h"
#include "render/text/format_pass.h"
#include "style/language/text_language.h"
#include "style/style_record.h"

namespace {

// Block layout formats paragraph after paragraph and keeps none. Their records wait here with their memory: one for
// each level of floats and boxes inside each other is enough.
constexpr size_t kMaxSpareFormatters = 4;
// The slots below spareFormatterCount hold a formatter, those from it on are null.
constinit std::array<std::unique_ptr<TextFormatter>, kMaxSpareFormatters> spareFormatters;
constinit size_t spareFormatterCount = 0;

// clear() drops the elements but keeps the capacity, which the move then hands on.
template <class T>
std::vector<T> emptied(std::vector<T>& items)
{
    items.clear();
    return std::move(items);
}

// Only these four vectors keep their memory. Everything else, settings and flags included, returns
// to its default, so a new field needs no line here unless its memory is worth keeping.
void resetKeepingMemory(TextFormatter& formatter)
{
    TextFormatter fresh;
    fresh.sources = emptied(formatter.sources);
    fresh.text = emptied(formatter.text);
    fresh.lines = emptied(formatter.lines);
    fresh.words = emptied(formatter.words);
    formatter = std::move(fresh);
}

// Whatever lengths a book asks for, sums of them must not overflow.
int toShortLength(int pixels)
{
    // 40000 becomes 32767, and -40000 becomes -32768.
    return std::clamp<int>(pixels, INT16_MIN, INT16_MAX);
}

// Both bounds are allowed. A value beyond them isn't clamped but leaves the setting as it was:
// with 10 to 500, a 600 changes nothing.
void setWithin(int& setting, int value, int lowest, int highest)
{
    if (value >= lowest && value <= highest)
        setting = value;
}

void addFloatsOfFlow(TextFormatter& formatter, const FloatIntrusion& footprint)
{
    for (const FloatIntrusionEntry& entry : footprint.entries()) {
        FormattedFloat& added = formatter.floats.emplace_back();
        added.x = entry.x;
        added.y = entry.y;
        added.width = entry.width;
        added.height = entry.height;
        added.inwardMargin = entry.innerShift;
        added.right = entry.isRight;
    }
    // Floats that begin at the same height keep the order of the footprint.
    std::ranges::stable_sort(formatter.floats, {}, &FormattedFloat::y);
}

// Floats without a source came from the footprint and would be in it twice. The others have their
// places only once the pass has ended.
void handOwnFloatsToFlow(const TextFormatter& formatter, FloatIntrusion& footprint)
{
    for (const FormattedFloat& own : formatter.floats) {
        if (own.source)
            footprint.addFloat(own.x, own.y, own.width, own.height, own.right, own.source->node);
    }
}

} // namespace

int textSourceStyleValue(const TextSource& source, SourceStyleValue kind)
{
    if (!(source.flags & LSRC_STYLE_CHECK) || !source.node || !source.node->isInUse())
        return 0;
    // A text node is asked through its parent, whose style applies to it.
    const ldomNode* element = source.node->isText() ? source.node->parentNode() : source.node;
    const StyleRecord* style = element->style();
    if (!style)
        return 0;

    switch (kind) {
    case SourceStyleValue::Hidden:
        return style->visibility > Visibility::Visible;
    case SourceStyleValue::LineBreak:
        return int(style->lineBreak);
    case SourceStyleValue::WordBreak:
        return int(style->wordBreak);
    }
    return 0;
}

// -- the record -------------------------------------------------------------------------------------------------------

TextFormatter* textFormatterCreate(int width)
{
    // release() leaves the slot null, and the record has a single owner again.
    TextFormatter* formatter =
        spareFormatterCount > 0 ? spareFormatters[--spareFormatterCount].release() : new TextFormatter;
    formatter->width = width;
    return formatter;
}

// Owned from the first line on, so an early return frees the formatter. One that was never
// formatted is still marked reusable, and is freed too.
void textFormatterDestroy(TextFormatter* formatter)
{
    std::unique_ptr<TextFormatter> owned(formatter);
    if (owned->reusable || owned->text.capacity() > kMaxSpareChars || spareFormatterCount == kMaxSpareFormatters)
        return;
    // Emptied before it is stored, so that textFormatterCreate has only the width to set.
    resetKeepingMemory(*owned);
    spareFormatters[spareFormatterCount++] = std::move(owned);
}

// The returned room lies in the formatter's text, which may move when the next source is added:
// fill it before that.
std::span<Char32> textFormatterAddSource(TextFormatter* formatter, const TextSource& source)
{
    TextSource& added = formatter->sources.emplace_back(source);
    added.index = int(formatter->sources.size()) - 1;
    // Taken before the text grows: after a first source of 5 characters, an object gets textStart
    // 5 and the text then has 6.
    added.textStart = int(formatter->text.size());
    added.indent = toShortLength(source.indent);
    added.verticalOffset = toShortLength(source.verticalOffset);
    added.lineHeight = toShortLength(source.lineHeight);
    added.letterSpacing = toShortLength(source.letterSpacing);
    if (!added.language)
        added.language = TextLanguageManager::getMainConfig();
    if (!added.isObject())
        added.flags |= LSRC_OWN_TEXT;

    formatter->text.resize(formatter->text.size() + size_t(source.length));
    return std::span(formatter->text).last(size_t(source.length));
}

// The length is set first because the room is sized by it. The text must not be a view of the
// formatter's own, which may move while it grows.
void textFormatterAddText(TextFormatter* formatter, std::u32string_view text, TextSource source)
{
    source.length = int(text.size());
    std::ranges::copy(text, textFormatterAddSource(formatter, source).begin());
}

// The flag has to be there before the source is added, or it would be taken for text. Its one
// character stays the 0 that resize() puts there.
void textFormatterAddObject(TextFormatter* formatter, TextSource object)
{
    object.flags |= LSRC_IMAGE;
    object.length = 1;
    textFormatterAddSource(formatter, object);
}

// -- the handle -------------------------------------------------------------------------------------------------------

void FormattedText::setImageScaling(const DocumentImageScaling& scaling)
{
    _formatter->settings.imageScaling = scaling;
}

void FormattedText::setSpaceWidthScale(int percent)
{
    setWithin(_formatter->settings.spaceWidthScale, percent, 10, 500);
}

void FormattedText::setSpaceCondensing(int percent)
{
    setWithin(_formatter->settings.minSpaceCondensing, percent, 25, 100);
}

void FormattedText::setUnusedSpaceThreshold(int percent)
{
    setWithin(_formatter->settings.unusedSpaceThreshold, percent, 0, 20);
}

void FormattedText::setMaxAddedLetterSpacing(int percent)
{
    setWithin(_formatter->settings.maxAddedLetterSpacing, percent, 0, 20);
}

void FormattedText::setHighlightColors(const std::array<uint32_t, 4>& values)
{
    _formatter->settings.highlightValues = values;
}

void FormattedText::addObject(uint32_t flags, int lineHeight, int verticalOffset, int indent, ldomNode* node,
                              TextLanguageConfig* language, int letterSpacing)
{
    if (node && node->isInUse())
        textFormatterAddObject(_formatter, {.node = node,
                                            .language = language,
                                            .indent = indent,
                                            .verticalOffset = verticalOffset,
                                            .lineHeight = lineHeight,
                                            .letterSpacing = letterSpacing,
                                            .flags = flags});
}

int FormattedText::format(int width, int pageHeight, LineDirection direction, int usableLeftOverflow,
                          int usableRightOverflow, bool hangingPunctuation, FloatIntrusion* footprint)
{
    TextFormatter& formatter = *_formatter;
    const bool handsOverFloats = footprint && footprint->handFloatsToFlow();
    // -20 becomes 0, and 70000 becomes 65535.
    formatter.width = std::clamp(width, 0, kMaxLineWidth);
    formatter.pageHeight = pageHeight;
    formatter.surroundings = {direction, usableLeftOverflow, usableRightOverflow, hangingPunctuation, handsOverFloats};
    // Set ahead of the pass, which takes it back when it lays out an embedded block.
    formatter.reusable = !formatter.skipAlignment;
    formatter.floats.clear();
    if (footprint)
        addFloatsOfFlow(formatter, *footprint);

    FormatPass(formatter, formatter.skipAlignment).formatAll();

    if (handsOverFloats)
        handOwnFloatsToFlow(formatter, *footprint);
    return formatter.height;
}

void FormattedText::completeLines()
{
    if (!_formatter->linesIncomplete)
        return;
    // The pass appends the text's own floats anew, so the old ones would stand beside them and
    // take room twice. Those of the flow stay, as no footprint is at hand to bring them again.
    std::erase_if(_formatter->floats, [](const FormattedFloat& placed) { return placed.source != nullptr; });
    FormatPass(*_formatter, false).formatAll();
}
