/*
 * Puts a position into words: the titles around it, an excerpt from it on, a longer sample of the
 * text there, and a share of the book as a percentage. Titles are gathered on the way up through
 * the parents. The excerpt first steps out of a title by excerptStart, while the sample begins at
 * the position itself and runs on through the following text nodes.
 */
#include "view/history/position_texts.h"

#include <algorithm>
#include <cstdio>

#include "core/text/string_convert.h"
#include "dom/document.h"
#include "dom/toc.h"
#include "dom/tree/child_ranks.h"
#include "dom/tree/node.h"

namespace {

constexpr int kMaxReadLength = 1024;
constexpr int kLongEnoughHeader = 51; // no outer title is put in front of so much
constexpr int kMaxHeaderLength = 70;
constexpr int kMaxExcerptLength = 120;

bool isSectionOrBody(const ldomNode* node)
{
    return node->nameId() == ElementId::section || node->nameId() == ElementId::body;
}

// A body without one may have thousands of children, whose names the position's path has just asked for.
bool hasTitle(const ldomNode& section)
{
    return childRanksOf(section, true).childOfRank(ElementId::title, 1) != nullptr;
}

// "Part One" and "Chapter 2" give "Part One. Chapter 2", but "Why?" and "Chapter 2" give "Why?
// Chapter 2". When either is empty, the other comes back without a separator.
String32 joinTitles(String32 outer, const String32& inner)
{
    if (outer.isEmpty() || inner.isEmpty())
        return outer + inner;
    if (std::u32string_view(U".?!:;").find(outer.lastChar()) == std::u32string_view::npos)
        outer += U'.';
    return outer + U" " + inner;
}

// The section or body whose title or subtitle holds the node; null for other nodes.
const ldomNode* sectionTitledBy(const ldomNode* node)
{
    bool isInTitle = false;
    // Remembered on the way up, since the node may lie several levels below the title, as the text
    // of a paragraph in it does.
    for (; node && !isSectionOrBody(node); node = node->parentNode())
        isInTitle |= node->nameId() == ElementId::title || node->nameId() == ElementId::subtitle;
    return isInTitle ? node : nullptr;
}

// Of a text that may be as long as a book, and is not to be copied.
std::string_view bytesFrom(const ldomXPointerBase& position)
{
    const std::string_view bytes = position.node()->textView();
    // Offsets count characters, and in UTF-8 the bytes of the form 10xxxxxx only continue one. In
    // "né!" offset 2 passes over n and both bytes of é, and leaves "!". An offset behind the end
    // leaves nothing.
    const auto beginsCharacter = [&](size_t at) { return (uint8_t(bytes[at]) & 0xC0) != 0x80; };
    size_t start = 0;
    for (int left = position.offset(); start < bytes.size() && (left > 0 || !beginsCharacter(start)); ++start)
        left -= beginsCharacter(start);
    return bytes.substr(start);
}

String32 textFrom(const ldomXPointerBase& position)
{
    if (!position.isSet())
        return {};
    if (position.atElement())
        return position.node()->textContent(' ', kMaxReadLength);
    const String32 text = position.node()->textContent();
    // The dots show that the paragraph began earlier.
    return position.offset() > 0 ? String32(U"...") + text.substr(position.offset()) : text;
}

} // namespace

String32 positionHeaderText(const ldomXPointerBase& position)
{
    String32 header;
    for (const ldomNode* node = position.node(); node && header.length() < kLongEnoughHeader;
         node = node->parentNode()) {
        // The title of a body is used only when no section inside it has given one.
        if (node->nameId() == ElementId::body && !header.isEmpty())
            break;
        if (isSectionOrBody(node))
            header = joinTitles(hasTitle(*node) ? sectionTitleText(node) : String32(), header);
    }
    header.shortenWithEllipsis(kMaxHeaderLength);
    return header;
}

ldomXPointerBase excerptStart(const ldomXPointerBase& position)
{
    const ldomNode* section = sectionTitledBy(position.node());
    // The title is taken to be the first child of its section, so the text below it begins with
    // the second.
    return section ? ldomXPointerBase(section->childAt(1), ldomXPointerBase::kWholeNode) : position;
}

String32 positionExcerpt(const ldomXPointerBase& position)
{
    String32 text = textFrom(excerptStart(position));
    text.shortenWithEllipsis(kMaxExcerptLength);
    return text;
}

String32 textAtPlace(const ldomXPointerBase& position)
{
    // A character takes at most 4 bytes in UTF-8, so 960 bytes hold at least 240 whole ones. One
    // that is cut in two at the end lies behind those, and the last line removes it.
    constexpr size_t kMaxBytes = 4 * kPlaceTextLength;
    String32 text;
    ldomXPointerEx at(position);
    for (bool isText = at.atTextNode() || at.stepToNextVisibleText(); isText && text.length() < kPlaceTextLength;
         isText = at.stepToNextVisibleText()) {
        const std::string_view bytes = bytesFrom(at).substr(0, kMaxBytes);
        text += utf8ToString32N(bytes.data(), int(bytes.size()));
    }
    return text.substr(0, kPlaceTextLength);
}

String8 formatBookPercent(int percent, Char8 decimalMark)
{
    char text[32];
    // The two digits keep the zero: 1205 becomes "12.05%", not "12.5%".
    snprintf(text, sizeof text, "%d%c%02d%%", percent / 100, decimalMark, percent % 100);
    return text;
}
