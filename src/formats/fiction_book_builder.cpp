/*
 * Turns calls for texts, paragraphs, tables and notes into the tag events of a FictionBook, which
 * go to a receiver. A stack of frames, with the body at the bottom, holds the open places; what is
 * added gathers in the top frame's paragraph, and the paragraph's end turns it into a block of
 * that frame. A frame that closes hands its blocks to the one below it, or to its note. Blocks
 * that reach the body are written as more arrive, while notes wait for the end. Memory for all
 * this is taken from a budget, and once that is spent, further content is left out.
 */
#include "formats/fiction_book_builder.h"

#include <algorithm>

#include "core/translation/translator.h"
#include "stream/encoding/ascii_chars.h"
#include "stream/plain_text/tag_writer.h"

namespace {

// Counts the body too, so up to 31 places can be open inside one another.
constexpr size_t kMaxNesting = 32;
constexpr int kMaxSpan = 99;
constexpr uint64_t kElementCost = 192;    // in the budget: a list of elements moves when it grows
constexpr uint64_t kLoneElementCost = 96; // the first in its list: most of those in tables, which are held the longest
constexpr uint64_t kNoteCost = 4 * kElementCost;

// A line of the reader's page holds about half as much as one of a printed page, so indents shrink with it.
constexpr int kTwipsPerTenthOfEm = 40;
constexpr int kMaxIndent = 80; // in tenths of an em, as is the next
constexpr int kLeastIndent = 5;

constexpr const Char32* kPageBreak = U"page-break-before: always; ";
// A no-break space. isEmptyParagraph knows the filler of a cell by this very text.
constexpr const Char32* kEmptyParagraph = U"\u00A0";

// The order is that of nesting, outermost first. It is the same for each text, so neighbours that
// share their first marks can share the elements.
constexpr std::pair<TextMark, const Char32*> kMarkElements[] = {
    {MarkBold, U"strong"},          {MarkItalic, U"emphasis"}, {MarkUnderline, U"underline"},
    {MarkStrike, U"strikethrough"}, {MarkSubscript, U"sub"},   {MarkSuperscript, U"sup"},
};

constexpr std::pair<ListStyleType, const Char32*> kListStyleNames[] = {
    {ListStyleType::None, U"none"},
    {ListStyleType::LowerAlpha, U"lower-alpha"},
    {ListStyleType::UpperAlpha, U"upper-alpha"},
    {ListStyleType::LowerRoman, U"lower-roman"},
    {ListStyleType::UpperRoman, U"upper-roman"},
};

// A style without a row here is numbered in decimals.
const Char32* nameOf(ListStyleType style)
{
    const auto* row = std::ranges::find(kListStyleNames, style, &std::pair<ListStyleType, const Char32*>::first);
    return row == std::end(kListStyleNames) ? U"decimal" : row->second;
}

uint64_t costOf(const String32& text)
{
    return uint64_t(text.length()) * sizeof(Char32);
}

uint64_t costOfNext(size_t countBefore)
{
    return countBefore == 0 ? kLoneElementCost : kElementCost;
}

// A span of 1 gives an empty text, which Element::with takes as no attribute at all. 3 gives "3",
// and 150 gives "99".
String32 spanText(int count)
{
    return count > 1 ? String32::fromInt(std::min(count, kMaxSpan)) : String32();
}

String32 noteNumber(size_t index)
{
    return String32::fromInt(int(index) + 1);
}

String32 noteId(size_t index)
{
    return String32(U"_note_") + noteNumber(index);
}

// In tenths of an em: 720 twips give 18, which is 1.8em, and 5000 give 125, cut to 80. 180 give 4,
// which is below the least and counts as none.
int scaledIndent(std::optional<int> twips)
{
    const int indent = std::clamp(twips.value_or(0) / kTwipsPerTenthOfEm, -kMaxIndent, kMaxIndent);
    return std::abs(indent) < kLeastIndent ? 0 : indent;
}

// The sign is written apart from the digits, since -5 / 10 is 0 and would lose it: -5 becomes
// "-0.5em". An indent of 0 gives no style.
String32 indentStyle(const Char32* property, int indent)
{
    return indent == 0 ? String32()
                       : String32(property) + (indent < 0 ? U": -" : U": ") + String32::fromInt(std::abs(indent) / 10) +
                             U"." + String32::fromInt(std::abs(indent) % 10) + U"em; ";
}

// A first line that stands in follows the reader's setting. One that hangs out tells the items of a list apart.
String32 indentsOf(const Formatting& formatting)
{
    const int left = std::max(scaledIndent(formatting.leftIndent), 0);
    // A hanging line may go back as far as the block is indented, but not beyond: with 18 on the
    // left, -25 becomes -18.
    const int firstLine = std::max(scaledIndent(formatting.firstLineIndent), -left);
    String32 style = indentStyle(U"margin-left", left) +
                     indentStyle(U"margin-right", std::max(scaledIndent(formatting.rightIndent), 0));
    // Centred text has its text-indent from styleOf already.
    if (left > 0 && firstLine <= 0 && formatting.alignment != TextAlignment::Center)
        style += firstLine == 0 ? String32(U"text-indent: 0; ") : indentStyle(U"text-indent", firstLine);
    return style;
}

// With an empty Formatting the result is the page break or nothing, which is how titles and tables
// use it.
String32 styleOf(const Formatting& formatting, bool breaksPage)
{
    String32 style;
    if (formatting.alignment == TextAlignment::Center)
        style += U"text-align: center; text-indent: 0; ";
    if (formatting.alignment == TextAlignment::Right)
        style += U"text-align: right; ";
    if (formatting.isTitle.value_or(false))
        style += U"font-size: 150%; hyphens: none; ";
    if (breaksPage)
        style += kPageBreak;
    return style + indentsOf(formatting);
}

} // namespace

// FictionBook stays open on return. The caller writes the bodies and the closing tag, and ends the
// parse.
void writeFictionBookHead(LVXMLParserCallback& receiver, const String32& title, const String32& coverImage)
{
    TagWriter tags(receiver);
    receiver.OnParseStart(nullptr);
    tags.open(U"FictionBook");
    tags.open(U"description");
    tags.open(U"title-info");
    tags.element(U"book-title", title.view());
    if (!coverImage.isEmpty()) {
        tags.open(U"coverpage");
        tags.emptyWith(U"image", U"href", coverImage);
        tags.close(U"coverpage");
    }
    tags.close(U"title-info");
    tags.close(U"description");
}

// -- elements that are not written yet --------------------------------------------------------------------------------

FictionBookBuilder::Element& FictionBookBuilder::Element::with(const Char32* attribute, const String32& value)
{
    // Any older value goes first, so an empty one removes the attribute. Names are kept as views
    // and later passed on as zero-terminated strings, so they have to be literals.
    std::erase_if(attributes, [=](const auto& old) { return old.first == attribute; });
    if (!value.isEmpty())
        attributes.emplace_back(attribute, value);
    return *this;
}

// The new style is put before the old one. The joined text is complete before with() erases the
// attribute that it was read from.
void FictionBookBuilder::Element::addStyle(const String32& style)
{
    const auto old = std::ranges::find(attributes, U"style", &std::pair<std::u32string_view, String32>::first);
    with(U"style", old == attributes.end() ? style : style + old->second);
}

FictionBookBuilder::Element& FictionBookBuilder::Element::lastOrNew(const Element& like)
{
    // Attributes are compared in their order too, so elements that are meant to join must set them
    // in the same sequence.
    const bool goesOn = !children.empty() && children.back().attributes == like.attributes &&
                        (like.name ? children.back().is(like.name) : !children.back().name);
    // The reference holds until this list of children grows again.
    return goesOn ? children.back() : children.emplace_back(like);
}

// Looks through the whole subtree. Pictures, breaks and anchors don't count as text.
bool FictionBookBuilder::Element::hasText() const
{
    return !std::ranges::all_of(text, isWhitespace) || std::ranges::any_of(children, &Element::hasText);
}

bool FictionBookBuilder::Element::isEmptyParagraph() const
{
    return children.size() == 1 && children[0].text == kEmptyParagraph;
}

// An element without a name is a bare text: its attributes and children are not looked at.
void FictionBookBuilder::Element::write(LVXMLParserCallback& receiver) const
{
    if (!name)
        return TagWriter(receiver).text(text.view());
    receiver.OnTagOpen(U"", name);
    for (const auto& [attribute, value] : attributes)
        receiver.OnTagAttribute(U"", attribute.data(), value.data());
    receiver.OnTagBody();
    for (const Element& child : children)
        child.write(receiver);
    receiver.OnTagClose(U"", name, false);
}

bool FictionBookBuilder::hold(uint64_t bytes)
{
    // What is taken inside a note stays until the end of the book, so it must not be counted among
    // the bytes that flush gives back.
    if (std::ranges::count(_frames, Place::Note, &Frame::place) == 0)
        _heldSince += bytes;
    return _budget.take(bytes);
}

// Word parts a text at each correction of its spelling: only what doesn't go on takes memory.
FictionBookBuilder::Element& FictionBookBuilder::lastOrNew(Element& parent, const Element& like)
{
    const size_t count = parent.children.size();
    Element& part = parent.lastOrNew(like);
    if (parent.children.size() > count)
        hold(costOfNext(count));
    return part;
}

// -- within a paragraph -----------------------------------------------------------------------------------------------

FictionBookBuilder::FictionBookBuilder(LVXMLParserCallback& receiver, BookBudget budget)
    : _receiver(receiver), _budget(budget), _frames(1)
{
}

// Finds the element that a text with these marks belongs in, and creates what is lacking on the
// way down: the link outermost, then the marks, then the capitals.
FictionBookBuilder::Element& FictionBookBuilder::inlineParent(uint16_t marks)
{
    Element* parent = &top().paragraph;
    if (!top().link.isEmpty())
        parent = &lastOrNew(*parent, Element(U"a").with(U"href", top().link));
    // Bold "ab" followed by bold italic "cd" gives one strong that holds "ab" and an emphasis with
    // "cd", as the strong is still the last child and is used again.
    for (const auto& [mark, name] : kMarkElements) {
        if (marks & mark)
            parent = &lastOrNew(*parent, Element(name));
    }
    // With both marks set, full capitals win.
    if (marks & MarkCapitals)
        parent = &lastOrNew(*parent, Element(U"span").with(U"style", U"text-transform: uppercase"));
    else if (marks & MarkSmallCapitals)
        parent = &lastOrNew(*parent, Element(U"span").with(U"style", U"font-variant: small-caps"));
    return *parent;
}

void FictionBookBuilder::addText(std::u32string_view text, uint16_t marks, SymbolFont font)
{
    constexpr std::u32string_view kSeparators = U"\u2028\u2029"; // of lines and of paragraphs
    if (marks & MarkHidden)
        return;
    // "a", a line separator and "b" become the text "a", a br and the text "b".
    for (size_t end; (end = text.find_first_of(kSeparators)) != text.npos; text.remove_prefix(end + 1)) {
        addLine(text.substr(0, end), marks, font);
        addLineBreak();
    }
    addLine(text, marks, font);
}

void FictionBookBuilder::addLine(std::u32string_view text, uint16_t marks, SymbolFont font)
{
    // Space at the start of a paragraph is dropped, so a paragraph of nothing but spaces still
    // counts as empty.
    while (!top().hasContent && !text.empty() && isWhitespace(text[0]))
        text.remove_prefix(1);
    if (text.empty() || !hold(text.size() * sizeof(Char32)))
        return;
    top().hasContent = true;
    String32& run = lastOrNew(inlineParent(marks), Element()).text;
    // The first text gets just the room it needs, as most likely nothing follows. A run that does
    // go on doubles its room, so that many short additions don't copy it each time.
    if (const int length = run.length() + int(text.size()); length > run.capacity())
        run.reserve(run.isEmpty() ? length : 2 * length);
    run.append(text);
    // Only the characters just added are in this font; the run may begin with text in another one.
    showSymbols(font, {run.mutableData() + run.length() - text.size(), text.size()});
}

// Leaves hasContent alone: a paragraph of mere breaks is an empty one, and endParagraph drops
// them.
void FictionBookBuilder::addLineBreak()
{
    if (hold(kElementCost))
        inlineParent(0).add(U"br");
}

void FictionBookBuilder::addImage(const String32& name)
{
    if (name.isEmpty() || !hold(kElementCost))
        return;
    top().hasContent = true;
    inlineParent(0).add(U"image").with(U"href", name);
}

void FictionBookBuilder::addFloatingImage(const String32& name)
{
    if (name.isEmpty())
        return;
    // The box makes the picture a paragraph of its own, which closeTop places before or behind the
    // current one. Where nesting is too deep, the picture goes into the current paragraph instead.
    beginTextBox();
    addImage(name);
    endTextBox();
}

// An anchor shows nothing, so it doesn't set hasContent. It stands directly in the paragraph,
// outside links and marks, where endParagraph can find it and carry it on.
void FictionBookBuilder::addAnchor(const String32& id)
{
    if (hold(kElementCost + costOf(id)))
        top().paragraph.add(U"span").with(U"id", id);
}

void FictionBookBuilder::addNoteReference(const String32& key)
{
    if (!hold(kElementCost))
        return;
    // A known key keeps its index. A new one gets the count of notes so far, and that equality
    // tells the two cases apart below: the third key gets index 2, the number 3 and the id
    // "_note_3".
    const size_t index = _noteIndexes.emplace(key, _notes.size()).first->second;
    if (index == _notes.size()) {
        // Taken directly and not through hold, whose bytes are given back when blocks are written.
        _budget.take(kNoteCost + costOf(key)); // until the end
        Element& note = _notes.emplace_back(U"section").with(U"id", noteId(index));
        note.add(U"title").add(U"p").add(nullptr).text = noteNumber(index);
    }
    top().hasContent = true;
    Element& link = top().paragraph.add(U"a").with(U"type", U"note").with(U"href", String32(U"#") + noteId(index));
    link.add(nullptr).text = noteNumber(index);
}

// The link belongs to the frame and not to the paragraph, so it goes on over the paragraph's end
// until the next call. When the budget is spent, the text that follows has no link.
void FictionBookBuilder::setLink(const String32& target)
{
    top().link = hold(costOf(target)) ? target : String32();
}

void FictionBookBuilder::breakPage()
{
    if (top().place != Place::Body)
        return;
    (top().hasContent ? _breaksAfter : _breaksBefore) = true;
    // Parts the words on both sides of a break within a paragraph. At the start of one, addLine
    // drops it again.
    addText(U" ", 0);
}

// -- paragraphs -------------------------------------------------------------------------------------------------------

bool FictionBookBuilder::isParagraphEmpty() const
{
    const Frame& frame = _frames.back();
    return !frame.hasContent && frame.preceding.empty() && frame.following.empty();
}

void FictionBookBuilder::endParagraph(Formatting formatting, const ListItem* item)
{
    // Must come first, since it may take the page break out of the formatting that is used below.
    const bool hasBoxes = addPreceding(formatting);
    const bool isHeading = formatting.headingLevel.value_or(0) > 0;
    // A heading goes into no list, so its number has to be text. Adding the label sets hasContent,
    // which is why an item with nothing but a label is still written.
    if (item && !item->continuesItem && (isHeading || !item->hasPlainLabel()))
        addLabel(item->label);

    Frame& frame = top();
    if (hasBoxes && frame.place == Place::TextBox)
        formatting.alignment = TextAlignment::Center; // the caption below its picture
    std::vector<Element>& blocks = frame.blocks.children;
    if (std::exchange(frame.hasContent, false)) {
        frame.passedAnchors = 0;
        addParagraph(std::exchange(frame.paragraph, Element(U"p")), formatting, isHeading ? nullptr : item);
    } else {
        // Its anchors and its page break pass to the next paragraph, and many empty ones leave one empty line.
        _breaksBefore |= frame.place == Place::Body && formatting.breaksPageBefore.value_or(false);
        // The first passedAnchors parts were sifted at earlier empty paragraphs and are skipped,
        // so a long row of these doesn't go through all anchors again and again. With 2 passed,
        // then a span and a br, the br goes and the count becomes 3.
        std::vector<Element>& parts = frame.paragraph.children;
        const auto isDropped = [](const Element& part) { return !part.is(U"span"); };
        parts.erase(std::remove_if(parts.begin() + std::ptrdiff_t(frame.passedAnchors), parts.end(), isDropped),
                    parts.end());
        frame.passedAnchors = parts.size();
        if (frame.place == Place::Cell && !hasBoxes && hold(kElementCost))
            blocks.emplace_back(U"p").add(nullptr).text = kEmptyParagraph; // the cell beside it counts on its height
        // The last block stays here after flush(1), so a second empty paragraph finds the empty
        // line of the first. Behind a heading there are no blocks, and so no empty line either.
        if (frame.place == Place::Body && !hasBoxes && !_breaksBefore && !blocks.empty() &&
            !blocks.back().is(U"empty-line"))
            blocks.emplace_back(U"empty-line");
    }
    // The list is taken out before the loop, because in a table addBlock puts the blocks back into
    // frame.following. Elsewhere they now go behind the paragraph, as hasContent is already reset.
    for (Element& block : std::exchange(frame.following, {}))
        addBlock(std::move(block));
    if (frame.place == Place::Body)
        flush(1); // a list may go on
}

// One that the document has left open.
void FictionBookBuilder::finishParagraph()
{
    if (!isParagraphEmpty())
        endParagraph({});
}

// They take the paragraph's page break over. False when there are none.
bool FictionBookBuilder::addPreceding(Formatting& formatting)
{
    Frame& frame = top();
    if (frame.preceding.empty())
        return false;
    // The break moves to the first of the boxes and is cleared in both places it can come from;
    // otherwise the paragraph would begin yet another page.
    if (frame.place == Place::Body && (_breaksBefore || formatting.breaksPageBefore.value_or(false))) {
        frame.preceding.front().addStyle(kPageBreak);
        _breaksBefore = false;
        formatting.breaksPageBefore = false;
    }
    std::ranges::move(std::exchange(frame.preceding, {}), std::back_inserter(frame.blocks.children));
    return true;
}

// As text, before all that the paragraph has.
void FictionBookBuilder::addLabel(const String32& label)
{
    if (std::ranges::all_of(label, isWhitespace) || !hold(kElementCost + costOf(label)))
        return;
    std::vector<Element>& parts = top().paragraph.children;
    // Put in front as a bare text, so the label stays outside the links and marks of the item.
    parts.emplace(parts.begin())->text = label + U" ";
    top().hasContent = true;
}

void FictionBookBuilder::addParagraph(Element paragraph, Formatting formatting, const ListItem* item)
{
    hold(costOfNext(top().blocks.children.size()));
    const bool isInBody = top().place == Place::Body;
    // Read before the next step replaces _breaksBefore by the break asked for within this
    // paragraph, which is due at the following one. Paragraphs in other places leave both flags
    // for the body.
    const bool breaksPage = isInBody && (_breaksBefore || formatting.breaksPageBefore.value_or(false));
    if (isInBody)
        _breaksBefore = std::exchange(_breaksAfter, false);

    const int headingLevel = formatting.headingLevel.value_or(0);
    if (headingLevel > 0 && isInBody) {
        Element title(U"title");
        // The break belongs on the title as a whole. The heading's own alignment and indents are
        // not taken over.
        title.with(U"style", styleOf({}, breaksPage)).children.push_back(std::move(paragraph));
        return beginSection(headingLevel, std::move(title));
    }
    // Behind an indent, a picture as wide as the page would reach into the margin.
    const bool isPicture = !item && top().place != Place::Cell && !paragraph.hasText();
    if (isPicture)
        formatting.alignment = TextAlignment::Center;
    if (isPicture || item || !isInBody) // a list has indents of its own, and cells and notes are narrow
        formatting.leftIndent = formatting.rightIndent = formatting.firstLineIndent = std::nullopt;
    paragraph.with(U"style", styleOf(formatting, breaksPage));
    // Sections are opened in the body alone, so a heading in a cell, a box or a note becomes a
    // subtitle.
    if (headingLevel > 0)
        paragraph.name = U"subtitle";
    // The blocks of a table are its rows, which addCell finds by index. An item outside the cells
    // therefore goes through addBlock, which makes it wait.
    if (item && top().place != Place::Table)
        addListItem(std::move(paragraph), *item);
    else
        addBlock(std::move(paragraph));
}

// Levels that were skipped get no list of their own.
void FictionBookBuilder::addListItem(Element paragraph, const ListItem& item)
{
    const auto lastListOf = [](Element& parent) {
        Element* last = parent.children.empty() ? nullptr : &parent.children.back();
        return last && (last->is(U"ul") || last->is(U"ol")) ? last : nullptr;
    };
    hold(kElementCost);
    Element* parent = &top().blocks;
    const int level = std::clamp(item.level, 0, ListItem::kMaxLevel);
    // Goes down through the last entry of each list of a lower level. There is such an entry in
    // each, as a list gets its first one below as soon as it is made.
    while (lastListOf(*parent) && lastListOf(*parent)->listLevel < level)
        parent = &lastListOf(*parent)->children.back();

    if (item.continuesItem && lastListOf(*parent))
        return lastListOf(*parent)->children.back().children.push_back(std::move(paragraph));
    const bool isBulleted = item.numberFormat == WordBullet;
    Element list(isBulleted ? U"ul" : U"ol");
    // The same test as in endParagraph, so the list is marked as labelled exactly when the label
    // already stands in the text.
    const bool hasLabelAsText = !item.continuesItem && !item.hasPlainLabel();
    if (hasLabelAsText)
        list.with(U"type", U"labelled");
    else if (!isBulleted)
        list.with(U"style", String32(U"list-style-type: ") + nameOf(item.drawnStyle()));
    // Goes on with the last list only if kind and style agree. A change from decimals to letters
    // begins a new list beside it.
    Element& openList = parent->lastOrNew(list);
    // After items of levels 0 and 2, one of level 1 stops at the inner list. If it joins that
    // list, the level becomes 1, and a later item of level 2 is nested inside it.
    openList.listLevel = level;
    Element& entry = openList.add(U"li");
    if (item.continuesItem) // one that never began: the list's header
        entry.with(U"style", U"list-style-type: none");
    else if (!isBulleted && !hasLabelAsText)
        entry.with(U"value", String32::fromInt(item.number));
    entry.children.push_back(std::move(paragraph));
}

// What stands in a table but in none of its cells follows it.
void FictionBookBuilder::addBlock(Element block)
{
    Frame& frame = top();
    // While the paragraph has content, a block added at once would come to stand before it.
    const bool mustWait = frame.place == Place::Table || frame.hasContent;
    (mustWait ? frame.following : frame.blocks.children).push_back(std::move(block));
}

// -- tables, text boxes and notes -------------------------------------------------------------------------------------

void FictionBookBuilder::begin(Place place)
{
    // Refused places are counted, so that their ends are matched with them and don't close a place
    // further out.
    if (_frames.size() == kMaxNesting)
        ++_refusedFrames;
    else
        _frames.emplace_back().place = place;
}

void FictionBookBuilder::beginNote(const String32& key)
{
    begin(Place::Note);
    // When the place was refused, top() is a frame around the note and must not get its index. A
    // key that is unknown at this point leaves SIZE_MAX, and closeTop then drops the content.
    if (const auto found = _noteIndexes.find(key); found != _noteIndexes.end() && _refusedFrames == 0)
        top().noteIndex = found->second;
}

void FictionBookBuilder::endCell(const CellSpan& span)
{
    top().span = span;
    end(Place::Cell);
}

// Without the lines that part the others.
void FictionBookBuilder::skipColumns(int count)
{
    Element gap(U"td");
    gap.with(U"style", U"border: none; padding: 0; ");
    if (top().place == Place::Table && _refusedFrames == 0)
        addCell(top(), std::move(gap), {.columns = count});
}

void FictionBookBuilder::addEmptyCells(int count, const CellSpan& span)
{
    const bool isInTable = top().place == Place::Table && _refusedFrames == 0;
    // Stops with the budget, so a huge count from a document can't keep the loop running.
    for (; isInTable && count > 0 && !_budget.isSpent(); --count)
        addCell(top(), Element(U"td"), span);
}

void FictionBookBuilder::endRow()
{
    // Column 0 makes the next cell begin a row. The row itself is created with that cell, so
    // calling this twice leaves no empty row.
    top().column = 0;
}

// With all that was left open inside it.
void FictionBookBuilder::end(Place place)
{
    // The refused places are the innermost ones, so whatever ends now is one of them.
    if (_refusedFrames > 0) {
        --_refusedFrames;
        return;
    }
    // Closes frames from the top down to the nearest one of this place, and that one too. If none
    // is open, nothing happens.
    for (bool isOpen = std::ranges::count(_frames, place, &Frame::place) > 0; isOpen; closeTop())
        isOpen = top().place != place;
}

void FictionBookBuilder::closeTop()
{
    // Must run while the frame is still on the stack, since endParagraph works on top(). After the
    // pop, top() is the surrounding frame.
    finishParagraph();
    Frame frame = std::move(top());
    _frames.pop_back();
    std::vector<Element>& blocks = frame.blocks.children;

    if (frame.place == Place::Note) {
        if (frame.noteIndex < _notes.size())
            std::ranges::move(blocks, std::back_inserter(_notes[frame.noteIndex].children));
    } else if (frame.place == Place::Cell && top().place == Place::Table) {
        // Fillers at the end of a cell go, while those between its paragraphs keep their height.
        while (!blocks.empty() && blocks.back().isEmptyParagraph())
            blocks.pop_back();
        frame.blocks.name = U"td";
        addCell(top(), std::move(frame.blocks), frame.span);
    } else if (frame.place == Place::Table && !blocks.empty()) {
        spanColumns(frame);
        addTable(std::move(frame.blocks));
    } else {
        const bool isBefore = top().place != Place::Table && !top().hasContent;
        std::ranges::move(blocks, std::back_inserter(isBefore ? top().preceding : top().following));
    }
    // For a table these are the blocks that stood outside its cells; they come after addTable so
    // as to follow it.
    for (Element& block : frame.following)
        addBlock(std::move(block));
}

void FictionBookBuilder::addTable(Element table)
{
    table.name = U"table";
    // The pending break is used up only if the table goes straight into the body. One that waits
    // behind a paragraph leaves the flag as it is.
    const bool breaksPage = top().place == Place::Body && !top().hasContent && std::exchange(_breaksBefore, false);
    const bool isForm = !table.hasText(); // it has nothing to take its width from
    table.with(U"style", styleOf({}, breaksPage) + (isForm ? U"width: 100%; " : U""));
    addBlock(std::move(table));
}

// Counts the columns that lie between the edges of a cell: one for each place where any cell of the table ends.
void FictionBookBuilder::spanColumns(Frame& table)
{
    // With right edges 100 and 300 in one row, 200 and 300 in the next, the edges are 100, 200,
    // 300. The cell from 100 to 300 spans 3 - 1 = 2 columns, and so does the one from 0 to 200.
    std::vector<int> edges;
    for (const MeasuredCell& cell : table.measuredCells)
        edges.push_back(cell.right);
    std::ranges::sort(edges);
    edges.erase(std::unique(edges.begin(), edges.end()), edges.end());
    for (const MeasuredCell& cell : table.measuredCells) {
        const auto columns = std::ranges::upper_bound(edges, cell.right) - std::ranges::upper_bound(edges, cell.left);
        // Replaces the colspan that addCell set. Cells are kept as indexes because rows and cells
        // move when their lists grow.
        table.blocks.children[cell.row].children[cell.cell].with(U"colspan", spanText(int(columns)));
    }
}

void FictionBookBuilder::addCell(Frame& table, Element cell, const CellSpan& span)
{
    const bool beginsRow = table.column == 0;
    const uint64_t rowCost = beginsRow ? kElementCost : 0;
    const uint64_t contentCost = cell.children.empty() ? kLoneElementCost : 0; // an empty cell gets an empty line
    if (!hold(rowCost + kElementCost + contentCost))
        return;
    std::vector<Element>& rows = table.blocks.children;
    if (beginsRow)
        rows.emplace_back(U"tr");
    // A merged cell is looked up by the column where it begins. If nothing is known there, it is
    // added as a cell like the others.
    const auto above = span.continuesCellAbove ? table.cellsAbove.find(table.column) : table.cellsAbove.end();
    if (above != table.cellsAbove.end()) {
        CellAbove& merged = above->second;
        // The row gets no td of its own here: the cell above grows by one row and takes over the
        // content.
        Element& first = rows[merged.row].children[merged.cell].with(U"rowspan", spanText(++merged.rows));
        std::ranges::move(cell.children, std::back_inserter(first.children));
    } else {
        table.cellsAbove[table.column] = {rows.size() - 1, rows.back().children.size(), 1};
        if (cell.children.empty())
            cell.add(U"empty-line");
        cell.with(U"colspan", spanText(span.columns)).with(U"rowspan", spanText(span.rows));
        rows.back().children.push_back(std::move(cell));
        if (span.rightEdge > 0)
            table.measuredCells.push_back(
                {rows.size() - 1, rows.back().children.size() - 1, table.column, span.rightEdge});
    }
    // Moves on by at least 1 if no edge is given, since a column still at 0 would make the next
    // cell begin another row.
    table.column = span.rightEdge > 0 ? span.rightEdge : table.column + std::clamp(span.columns, 1, kMaxSpan);
}

// -- writing ----------------------------------------------------------------------------------------------------------

void FictionBookBuilder::flush(size_t keptBlocks)
{
    // The first call writes the head, which is why the title has to be set by then.
    if (!std::exchange(_isBodyOpen, true)) {
        writeFictionBookHead(_receiver, _title, {});
        TagWriter(_receiver).open(U"body");
    }
    std::vector<Element>& blocks = _frames[0].blocks.children;
    _isEmpty &= blocks.empty() && _sectionLevels.empty();
    const auto kept = blocks.end() - std::ptrdiff_t(std::min(keptBlocks, blocks.size()));
    std::for_each(blocks.begin(), kept, [this](const Element& block) { block.write(_receiver); });
    // What is written now was mostly counted by the flush before. After a paragraph of 500 bytes
    // nothing is written and 500 are noted; after one of 300 the first is written, 500 are given
    // back and 300 noted. While a list goes on, the sums add up.
    if (kept != blocks.begin())
        _budget.giveBack(std::exchange(_heldBlocks, 0));
    _heldBlocks += std::exchange(_heldSince, 0);
    blocks.erase(blocks.begin(), kept);
}

void FictionBookBuilder::beginSection(int level, Element heading)
{
    // The blocks still held belong to the section before, so they are written before it is closed.
    // With levels 1, 2 and 3 open, a heading of level 2 closes 3 and 2 and opens its section
    // within 1.
    dropEmptyLine();
    flush(0);
    closeSectionsFrom(level);
    TagWriter(_receiver).open(U"section");
    _sectionLevels.push_back(level);
    heading.write(_receiver);
}

// The last one of a section might come to stand on a page by itself.
void FictionBookBuilder::dropEmptyLine()
{
    std::vector<Element>& blocks = _frames[0].blocks.children;
    if (!blocks.empty() && blocks.back().is(U"empty-line"))
        blocks.pop_back();
}

void FictionBookBuilder::closeSectionsFrom(int level)
{
    for (; !_sectionLevels.empty() && _sectionLevels.back() >= level; _sectionLevels.pop_back())
        TagWriter(_receiver).close(U"section");
}

void FictionBookBuilder::writeNotes()
{
    Element body(U"body");
    // The sections were filled by closeTop in whatever order the notes came, but stand here in the
    // order of their numbers.
    body.with(U"name", U"notes").children = std::move(_notes);
    if (!body.children.empty())
        body.write(_receiver);
}

void FictionBookBuilder::finish()
{
    // Each closing passes content outwards, so the body's own paragraph can be finished only after
    // all of them.
    while (_frames.size() > 1)
        closeTop();
    finishParagraph();
    dropEmptyLine();
    flush(0);
    // The message follows the last block that was kept, inside whichever section is still open.
    if (_budget.isSpent())
        TagWriter(_receiver).element(U"p", translateToString32(kBookIsTooLarge).view());
    // Sections have levels above 0, so this closes them all.
    closeSectionsFrom(0);
    TagWriter(_receiver).close(U"body");
    writeNotes();
    TagWriter(_receiver).close(U"FictionBook");
    _receiver.OnParseEnd();
}
