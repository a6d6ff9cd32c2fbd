/*
 * Builds the tree from the events of loosely written HTML. A start tag settles the element's name
 * and place; old presentational attributes and the style attribute are gathered into one CSS text,
 * which is set when the tag completes. The document's requested DOM version decides once, in the
 * constructor, between HTML rules and the older auto-close rules for tags and text. OnTagBody()
 * has to follow each accepted OnTagOpen() before the next start or end tag, even when the tag is
 * dropped.
 */
#include "dom/build/html_filter.h"

#include <algorithm>
#include <initializer_list>

#include "core/doc_properties.h"
#include "core/fatal_error.h"
#include "core/log.h"
#include "core/text/string_convert.h"
#include "dom/document.h"
#include "dom/dom_versions.h"
#include "stream/encoding/ascii_chars.h"

namespace {

constexpr uint32_t kLineByLineFlags = TF_PRE | TF_TRIM | TF_PRE_PARA_SPLIT;
// Keeps the sum in widthCss() from overflowing: 1,000,000 * 10 + 9 is 10,000,009, which fits an
// int.
constexpr int kMaxWidth = 1'000'000;

bool isInstruction(const Char32* name)
{
    return name && name[0] == '?';
}

// -- old attributes as CSS; empty for a value that says nothing -------------------------------------------------------

String32 keywordCss(const Char32* property, String32 value, std::initializer_list<std::u32string_view> keywords)
{
    // The whole value has to match, in any case: "CENTER" gives "text-align: center", an unknown
    // word gives nothing.
    value.toLowerCase();
    return std::ranges::count(keywords, value.view()) ? String32(property) + value : String32();
}

// Takes the digits before the percent sign: "120px" gives "width: 120px", "50%" gives "width:
// 50%". Without digits, or with 0, there is no CSS.
String32 widthCss(std::u32string_view value)
{
    const size_t percentSign = value.find('%');
    int width = 0;
    for (const Char32 c : value.substr(0, percentSign)) {
        if (isAsciiDigit(c))
            width = std::min(width * 10 + int(c - '0'), kMaxWidth);
    }
    if (width == 0)
        return {};
    return String32(U"width: ") + String32::fromInt(width) + (percentSign == value.npos ? U"px" : U"%");
}

// False for an attribute that stays one.
bool attributeAsCss(uint16_t element, std::u32string_view name, const Char32* value, String32& css)
{
    const bool isCell = element == ElementId::td || element == ElementId::th;
    // This range and the one for math rely on the order of the ElementId values.
    const bool alignsCells = element >= ElementId::thead && element <= ElementId::td;
    if (element >= ElementId::math && element <= ElementId::annotationXml)
        return false;
    // On a picture or a table, align places the element itself and not its text, so it stays an
    // attribute.
    if (name == U"align" && element != ElementId::img && element != ElementId::table)
        css = keywordCss(U"text-align: ", value, {U"justify", U"left", U"right", U"center"});
    else if (name == U"valign" && alignsCells)
        css = keywordCss(U"vertical-align: ", value, {U"top", U"middle", U"bottom"});
    else if (name == U"width" && (isCell || element == ElementId::col))
        css = widthCss(value);
    else
        return false;
    // Also true when the value gave no CSS; the caller then drops the attribute.
    return true;
}

// How many characters it has.
size_t leadingLineBreak(std::u32string_view text)
{
    return text.starts_with(U"\r\n") ? 2 : text.starts_with(U'\n') || text.starts_with(U'\r');
}

} // namespace

ldomDocumentWriterFilter::ldomDocumentWriterFilter(ldomDocument* document, bool headerOnly,
                                                   std::span<const AutoCloseRule> rules)
    : ldomDocumentWriter(document, headerOnly), _autoCloseRules(rules),
      _usesHtmlRules(document->requestedDomVersion() >= kDomVersionHtmlRules)
{
}

// Only the filter knows the way back from a fostered element into its table.
ldomDocumentWriterFilter::~ldomDocumentWriterFilter()
{
    // Once the base class's destructor runs, a virtual call no longer reaches this class.
    OnParseEnd();
}

bool ldomDocumentWriterFilter::checkStartTagComplete(const char* event, const Char32* name) const
{
    if (!_tagBodySeen) {
        ZRLog::writeError("%s w/o parent's OnTagBody : %s", event, string32ToUtf8(name).data());
        raiseFatalError(-1, "Unknown fatal error");
    }
    return _tagBodySeen;
}

// -- start tags -------------------------------------------------------------------------------------------------------

ldomNode* ldomDocumentWriterFilter::OnTagOpen(const Char32* prefix, const Char32* name)
{
    if (!checkStartTagComplete("OnTagOpen", name) || hasEnded())
        return nullptr;
    const uint16_t writtenId = elementIdForTag(name);
    const bool isLibraryForm = startsLegacyPage(writtenId);
    const uint16_t nameId = htmlNameFor(legacyNameFor(writtenId));
    beforeStartTag(nameId);

    Placement placement = Placement::Here;
    if (_usesHtmlRules)
        placement = isInstruction(name) ? Placement::Dropped : placeStartTag(nameId);
    else
        applyAutoCloseRule(nameId);
    _tagBodySeen = false;
    _styleText.clear();
    // The attributes and OnTagBody() of a dropped tag still arrive. The flag makes both skip it,
    // or they would change the enclosing element.
    _tagSwallowed = placement == Placement::Dropped;
    if (_tagSwallowed)
        return currentNode();

    pushElement(prefix, nameId, placement == Placement::BeforeTable);
    if (_usesHtmlRules)
        noteOpened(placement);
    if (_legacyPageMode && writtenId == ElementId::pre)
        markPreAsDiv();
    if (isLibraryForm)
        appendStyleAttribute(U"display: none");
    return currentNode();
}

// HTML reads an image tag as img. End tags go through here too, so that they match.
uint16_t ldomDocumentWriterFilter::htmlNameFor(uint16_t nameId) const
{
    return _usesHtmlRules && nameId == ElementId::image ? uint16_t(ElementId::img) : nameId;
}

void ldomDocumentWriterFilter::OnTagAttribute(const Char32* prefix, const Char32* name, const Char32* value)
{
    if (_tagSwallowed || !_current)
        return;
    String32 css;
    if (name && value && attributeAsCss(currentId(), name, value, css))
        appendStyleAttribute(css);
    else if (name && value && std::u32string_view(name) == U"style")
        appendStyleAttribute(value);
    else
        ldomDocumentWriter::OnTagAttribute(prefix, name, value);
}

// Pieces are joined in the order written: align="center" followed by style="color: red" gives
// "text-align: center; color: red". Where two pieces conflict, the later one wins in CSS.
void ldomDocumentWriterFilter::appendStyleAttribute(const String32& css)
{
    if (css.isEmpty())
        return;
    if (!_styleText.isEmpty() && _styleText.lastChar() != ';')
        _styleText += U"; ";
    _styleText += css;
}

void ldomDocumentWriterFilter::handleClassAttribute(const String32& value, bool overwrite)
{
    if (_current && (overwrite || !currentNode()->hasAttribute(AttributeId::classAttribute)))
        currentNode()->assignAttribute(NamespaceId::none, AttributeId::classAttribute, value);
}

void ldomDocumentWriterFilter::OnTagBody()
{
    // Set first, because the OnTagClose() call below checks it.
    _tagBodySeen = true;
    if (std::exchange(_tagSwallowed, false))
        return;
    // The style must be on the element before its start tag is completed, since that is when it is
    // computed.
    if (!_styleText.isEmpty())
        ldomDocumentWriter::OnTagAttribute(U"", U"style", _styleText.data());
    ldomDocumentWriter::OnTagBody();
    if (_closeAtOnce) {
        OnTagClose(nullptr, nullptr, true);
    } else if (_preAsDivOpen && _current) {
        _current->preserveWhiteSpace();
        _callbackFlags = kLineByLineFlags;
    }
}

// -- end tags ---------------------------------------------------------------------------------------------------------

void ldomDocumentWriterFilter::OnTagClose(const Char32* /*prefix*/, const Char32* name, bool selfClosing)
{
    if (!checkStartTagComplete("OnTagClose", name) || !_current)
        return;
    const uint16_t nameId = htmlNameFor(closingId(name));
    noteLegacyPageEndTag(nameId);
    // The title has to be read before it is closed, while it is still the current node.
    if (nameId == ElementId::title && isInHeadElement(nameId))
        noteHeadTitle();
    beforeEndTag(nameId);

    if (!_usesHtmlRules) {
        closeOpenVoidElement();
        popElementsUpTo(nameId);
    } else if (_closeAtOnce) {
        // OnTagBody() gets here without a name, so the current element is closed whatever it is
        // called.
        closeCurrent();
    } else {
        applyHtmlCloseRules(nameId, selfClosing);
    }

    afterEndTag(nameId);
    // Added again after an end tag, so that closing an inner element doesn't end the line-by-line
    // reading.
    if (_preAsDivOpen)
        _callbackFlags |= kLineByLineFlags;
}

void ldomDocumentWriterFilter::noteHeadTitle()
{
    String32 title = currentNode()->textContent();
    title.trim();
    // A blank title leaves the property as it is.
    if (!title.isEmpty())
        _document->docProps()->putText(DocProperty::kTitle, title);
}

// -- text -------------------------------------------------------------------------------------------------------------

void ldomDocumentWriterFilter::OnTextData(const Char32* chars, int length, uint32_t flags)
{
    std::u32string_view text(chars, size_t(length));
    if (hasEnded() || captureHeadStyle(text))
        return;
    if (_usesHtmlRules && _current && currentId() == ElementId::pre && currentNode()->childCount() == 0)
        text.remove_prefix(leadingLineBreak(text)); // it belongs to the markup
    const bool isBlank = std::ranges::all_of(text, isWhitespace);
    // White space alone must not bring about a body, so only other text builds the missing frame.
    if (!_usesHtmlRules)
        closeOpenVoidElement();
    else if (!isBlank && !_bodyOpened)
        buildFrameForText();
    if (!_current || isDroppedWhiteSpace(text, flags) || !(_usesHtmlRules || _current->allowsText()))
        return;

    // Math comes first: inside a formula the legacy text rules don't apply, even on a legacy page.
    if (isInMath())
        addMathText(text);
    else if (_legacyPageMode)
        addLegacyPageText(text, flags);
    else
        addPlainText(text);
}
