// Old online libraries serve plain text inside a page: a form in a right-aligned "div" at the top, then the text in
// "pre", or with "dd" and "br" for paragraphs. The filter hides that form and makes real paragraphs of the text.
#include "dom/build/html_filter.h"

#include "core/text/char_classes.h"
#include "dom/document.h"
#include "dom/dom_versions.h"

namespace {

constexpr Char32 kPreHint[] = U"ParseAsPre";
constexpr std::u32string_view kBlanks = U" \t\u00A0";
constexpr std::u32string_view kSeparatorChars = U"#*-=_";
constexpr int kTabWidth = 8;
constexpr int kMinHeadingIndent = 9;

std::u32string_view withoutIndent(std::u32string_view text)
{
    if (text.starts_with(kNoBreakSpace))
        text.remove_prefix(std::min(text.find_first_not_of(U" \u00A0"), text.size()));
    return text;
}

// The first blank counts as one column, even a tab: that is how an ordinary paragraph begins.
int widthOfIndent(std::u32string_view indent)
{
    int width = 0;
    for (const Char32 c : indent)
        width += c == '\t' && width > 0 ? kTabWidth : 1;
    return width;
}

bool isSeparator(std::u32string_view line)
{
    return kSeparatorChars.find(line.front()) != line.npos && line.find_first_not_of(line.front()) == line.npos;
}

} // namespace

// Only the page's first form can, and only before any "div" has ended.
bool ldomDocumentWriterFilter::startsLegacyPage(uint16_t nameId)
{
    if (nameId != ElementId::form || !std::exchange(_noFormSeen, false))
        return false;
    _legacyPageMode = currentId() == ElementId::div &&
                      currentNode()->attributeValue(AttributeId::style).findAscii("text-align: right") >= 0;
    return _legacyPageMode;
}

// The element to make for a start tag. A "pre" ends the one before it.
uint16_t ldomDocumentWriterFilter::legacyNameFor(uint16_t nameId)
{
    if (!_legacyPageMode && _document->requestedDomVersion() > kDomVersionBreaksAsParagraphs)
        return nameId;
    _convertedToParagraph = nameId == ElementId::dd || nameId == ElementId::br;
    if (_convertedToParagraph)
        return ElementId::p;
    if (!_legacyPageMode || nameId != ElementId::pre)
        return nameId;
    if (currentId() == ElementId::pre || isInPreAsDiv())
        closeCurrent();
    return ElementId::div;
}

void ldomDocumentWriterFilter::markPreAsDiv()
{
    currentNode()->assignAttribute(NamespaceId::none, AttributeId::ParserHint, kPreHint);
    _preAsDivOpen = true;
}

bool ldomDocumentWriterFilter::isInPreAsDiv() const
{
    return currentId() == ElementId::div && currentNode()->attributeValue(AttributeId::ParserHint) == kPreHint;
}

void ldomDocumentWriterFilter::noteLegacyPageEndTag(uint16_t nameId)
{
    if (nameId == ElementId::div)
        _noFormSeen = false;
    if (nameId == ElementId::pre && _legacyPageMode && isInPreAsDiv())
        _preAsDivOpen = false;
}

void ldomDocumentWriterFilter::addLegacyPageText(std::u32string_view text, uint32_t flags)
{
    if (std::exchange(_convertedToParagraph, false))
        text = withoutIndent(text);
    if (flags & TF_PRE)
        addLegacyPageLine(text);
    else
        addPlainText(text);
}

void ldomDocumentWriterFilter::addLegacyPageLine(std::u32string_view line)
{
    const size_t indent = line.find_first_not_of(kBlanks);
    if (indent == line.npos)
        return;
    const std::u32string_view text = line.substr(indent);
    if (isSeparator(text)) {
        OnEmptyTag(U"", U"hr");
        return;
    }
    const Char32* name = widthOfIndent(line.substr(0, indent)) >= kMinHeadingIndent ? U"h2" : U"p";
    OnTagOpenBare(U"", name);
    _current->addText(text);
    OnTagClose(U"", name, false);
}
