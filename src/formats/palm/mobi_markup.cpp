/*
 * Turns the markup of a MOBI book into HTML whose links work by anchors. Links there name byte
 * offsets in the text, so a first pass over the pieces, which are tags and the text between them,
 * collects the targets, and a second one copies the pieces and puts an anchor at each target. The
 * writer uses up the targets from the front, so they must be sorted and the pieces must come in
 * the order of the text. Offsets count from the start of the whole source, including what stands
 * before the body.
 */
#include "formats/palm/mobi_markup.h"

#include <algorithm>
#include <charconv>
#include <optional>
#include <span>

#include "stream/encoding/ascii_chars.h"

namespace {

constexpr std::string_view kLinkAttribute = "filepos=";
constexpr std::string_view kPageBreak = "<div style=\"page-break-after: always\"></div>";

// The first tag, or what comes before it.
std::string_view firstPiece(std::string_view text)
{
    if (!text.starts_with('<'))
        return text.substr(0, text.find('<'));
    // A "<" that isn't closed before the next one is a piece of its own that ends there, or at the
    // end of the text. The search starts at 1, so a piece has at least one character and
    // forEachPiece moves on.
    const size_t end = text.find_first_of("<>", 1);
    return text.substr(0, end != text.npos && text[end] == '>' ? end + 1 : end);
}

template <class Visit>
void forEachPiece(std::string_view text, size_t start, Visit visit)
{
    while (start < text.size()) {
        const std::string_view piece = firstPiece(text.substr(start));
        visit(piece, start);
        start += piece.size();
    }
}

std::optional<uint32_t> linkTargetOf(std::string_view tag)
{
    const size_t attribute = startsWithIgnoringCase(tag, "<a") ? findIgnoringCase(tag, kLinkAttribute) : tag.npos;
    const size_t digits =
        attribute == tag.npos ? tag.npos : tag.find_first_not_of("\"' ", attribute + kLinkAttribute.size());
    uint32_t offset = 0;
    // Leading zeros do no harm: filepos=0000012345 gives 12345. A number that doesn't fit 32 bits
    // counts as no link.
    if (digits == tag.npos || std::from_chars(tag.data() + digits, tag.data() + tag.size(), offset).ec != std::errc())
        return std::nullopt;
    return offset;
}

// The value of an attribute that is a length, as CSS writes it; empty when there is none.
std::string lengthIn(std::string_view tag, std::string_view attribute)
{
    // Callers pass the name with a blank before it, so that " height=" isn't found in
    // "line-height=".
    const size_t name = findIgnoringCase(tag, attribute);
    const size_t start = name == tag.npos ? tag.npos : tag.find_first_not_of("\"'", name + attribute.size());
    // Without the attribute the start is npos, which substr would not accept. The minimum turns it
    // into an empty rest.
    const std::string_view rest = tag.substr(std::min(start, tag.size()));
    // Takes the characters of numbers and of the units em, pt, px and %. A bare number means
    // pixels: "20" becomes "20px", while "2em" stays.
    const std::string length(rest.substr(0, rest.find_first_not_of("-.0123456789emptx%")));
    return !length.empty() && isAsciiDigit(uint8_t(length.back())) ? length + "px" : length;
}

bool isZero(std::string_view length)
{
    // True for an empty length too, so a paragraph without a height gets no margin. Where absence
    // matters, the caller has to test for it.
    return length.find_first_of("123456789") == length.npos;
}

// A paragraph's "height" is the space above it, which can't be negative, its "width" the indent of its first line,
// which hangs when it is. The usual indent is left to the reader's settings.
std::string styleOfParagraph(std::string_view tag)
{
    std::string style;
    if (const std::string space = lengthIn(tag, " height="); !isZero(space) && !space.starts_with('-'))
        style += "margin-top: " + space + "; ";
    const std::string indent = lengthIn(tag, " width=");
    if (!indent.empty() && isZero(indent))
        style += "text-indent: 0; ";
    else if (indent.starts_with('-'))
        style += "padding-left: " + indent.substr(1) + "; text-indent: " + indent + "; ";
    return style;
}

// The style goes first: the other attributes add to it.
std::string withStyle(std::string_view tag)
{
    // A tag without attributes keeps its ">" here and so matches none of the names below, but it
    // has nothing to convert either.
    const std::string_view start = tag.substr(0, tag.find(' '));
    const bool isParagraph =
        equalIgnoringCase(start, "<p") || equalIgnoringCase(start, "<div") || equalIgnoringCase(start, "<blockquote");
    const std::string style = isParagraph ? styleOfParagraph(tag) : "";
    return style.empty() ? std::string(tag) : std::string(tag).insert(start.size(), " style=\"" + style + "\"");
}

// An anchor must cut neither a character nor a reference to one in two.
size_t characterStart(std::string_view text, size_t offset)
{
    // Looks back over letters, digits and "#" for the "&" of a reference: in "a&amp;b" the offset
    // 4 moves to 1, whereas 6, behind the semicolon, stays.
    constexpr size_t kMaxReferenceLength = 10;
    for (size_t i = offset; i > 0 && offset - i < kMaxReferenceLength; --i) {
        const auto before = uint8_t(text[i - 1]);
        if (before == '&')
            return i - 1;
        if (!isAsciiLetter(before) && !isAsciiDigit(before) && before != '#')
            break;
    }
    // Bytes of the form 10xxxxxx continue a character of UTF-8, which has at most three of them.
    for (int step = 0; step < 3 && offset > 0 && (uint8_t(text[offset]) & 0xC0) == 0x80; ++step)
        --offset;
    return offset;
}

class HtmlWriter {
public:
    HtmlWriter(std::string& html, std::span<const uint32_t> sortedTargets) : _html(html), _targets(sortedTargets) {}

    void writeTag(std::string_view tag, size_t offset);
    void writeText(std::string_view text, size_t offset);
    void writeAnchorsBefore(size_t offset);

private:
    std::string& _html;
    std::span<const uint32_t> _targets; // those that have no anchor yet
};

// A link to a page break means the page that follows, so the anchor waits.
void HtmlWriter::writeTag(std::string_view tag, size_t offset)
{
    if (startsWithIgnoringCase(tag, "<mbp:pagebreak")) {
        // Returns before any anchor is written, so targets up to here go to the next piece that
        // takes anchors.
        _html += kPageBreak;
        return;
    }
    // The end tags are dropped, so that anchors written after the last piece don't land behind
    // them.
    if (startsWithIgnoringCase(tag, "</body") || startsWithIgnoringCase(tag, "</html"))
        return;
    // A target at the start of a tag or inside it gets its anchor before the tag. End tags write
    // none, and their targets wait for what follows.
    if (!tag.starts_with("</"))
        writeAnchorsBefore(offset + tag.size());
    // A link is written anew with just its address. One that closes itself needs an end tag, or
    // the text after it would belong to the link.
    if (const std::optional<uint32_t> target = linkTargetOf(tag))
        _html.append("<a href=\"#")
            .append(mobiAnchorId(*target))
            .append("\">")
            .append(tag.ends_with("/>") ? "</a>" : "");
    else
        _html += withStyle(tag);
}

void HtmlWriter::writeText(std::string_view text, size_t offset)
{
    size_t written = 0;
    while (!_targets.empty() && _targets.front() < offset + text.size()) {
        // A target that waited lies before this piece and moves to its start.
        const size_t target = std::max<size_t>(_targets.front(), offset);
        // Stepping back to the start of a character may lead behind what is already written, and
        // the maximum prevents copying text twice.
        const size_t cut = std::max(characterStart(text, target - offset), written);
        _html += text.substr(written, cut - written);
        written = cut;
        // The 1 includes the target itself, so each round removes at least one and the loop ends.
        writeAnchorsBefore(target + 1);
    }
    _html += text.substr(written);
}

void HtmlWriter::writeAnchorsBefore(size_t offset)
{
    // The id keeps the target's own offset even when the anchor has moved, as the links ask for
    // that number.
    for (; !_targets.empty() && _targets.front() < offset; _targets = _targets.subspan(1))
        _html.append("<span id=\"").append(mobiAnchorId(_targets.front())).append("\"></span>");
}

} // namespace

std::string mobiTextAsHtml(std::string_view text, std::vector<uint32_t> targets, std::string_view cover)
{
    const size_t body = findIgnoringCase(text, "<body");
    const std::string_view bodyTag = body == text.npos ? "<body>" : firstPiece(text.substr(body));
    // What comes before the body is left out, yet pieces still get offsets in the whole text.
    const size_t start = body == text.npos ? 0 : body + bodyTag.size();
    forEachPiece(text, start, [&](std::string_view piece, size_t) {
        if (const std::optional<uint32_t> target = linkTargetOf(piece))
            targets.push_back(*target);
    });
    std::ranges::sort(targets);
    // Several links to one place need a single anchor, as an id must not occur twice.
    targets.erase(std::unique(targets.begin(), targets.end()), targets.end());

    std::string html;
    html.reserve(text.size() + text.size() / 8);
    html.append("<html>").append(bodyTag);
    if (!cover.empty())
        html.append("<div align=\"center\"><img src=\"").append(cover).append("\"></div>").append(kPageBreak);
    HtmlWriter writer(html, targets);
    forEachPiece(text, start, [&](std::string_view piece, size_t offset) {
        if (piece.starts_with('<'))
            writer.writeTag(piece, offset);
        else
            writer.writeText(piece, offset);
    });
    // Writes the anchors that still wait, up to one exactly at the end of the text. Targets
    // further on get none.
    writer.writeAnchorsBefore(text.size() + 1);
    // Zeros may go only now, because the offsets of links count them.
    std::erase(html, '\0'); // some books pad their records
    return html;
}

// Anchors and links both take their names from here, which keeps them equal.
std::string mobiAnchorId(uint32_t offset)
{
    return "filepos" + std::to_string(offset);
}
