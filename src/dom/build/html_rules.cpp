// Which open elements a tag ends, which missing ones it implies, and where content goes that a table cannot hold.
// The rules follow those of browsers, as far as a tree that is built in one pass and never rearranged can.
#include "dom/build/html_filter.h"

#include <algorithm>

#include "dom/document.h"
#include "stream/encoding/ascii_chars.h"

using namespace ElementId;

namespace {

using Scope = ldomDocumentWriterFilter::Scope;

constexpr AutoCloseRule kDefaultAutoCloseRules[] = {
    {input, {}},
    {option, {option}},
    {pre, {pre}},
    {p, {p, hr}},
    {li, {li, p}},
    {ul, {li, p}},
    {ol, {li, p}},
    {td, {td, th}},
    {th, {th, td}},
    {dd, {dd, p}},
    {dl, {dt, p}},
    {dt, {dt, dd, p}},
    {tr, {tr, td}},
    {col, {}},
    {br, {}},
    {hr, {}},
    {wbr, {}},
    {param, {param}},
    {img, {}},
    {area, {}},
    {base, {}},
    {embed, {}},
    {ElementId::link, {}},
    {meta, {}},
    {source, {}},
    {track, {}},
    {ElementId::div, {p}},
    {thead, {tr, thead, tfoot, tbody}},
    {tfoot, {tr, thead, tfoot, tbody}},
    {tbody, {tr, thead, tfoot, tbody}},
    {table, {p}},
    {rbc, {rbc, rb, rtc, rt}},
    {rtc, {rtc, rt, rbc, rb}},
    {rb, {rb, rt, rtc}},
    {rt, {rt, rb, rbc}},
    {rp, {rp, rb, rt}},
};

// -- kinds of elements; the built-in names are numbered so that most kinds are ranges ---------------------------------

template <class... Names>
constexpr bool isOneOf(uint16_t nameId, Names... names)
{
    return ((nameId == names) || ...);
}

constexpr bool isBetween(uint16_t nameId, uint16_t first, uint16_t last)
{
    return nameId >= first && nameId <= last;
}

bool isHeading(uint16_t nameId)
{
    return isBetween(nameId, h1, h6);
}

bool isStructural(uint16_t nameId)
{
    return isBetween(nameId, html, wbr);
}

bool endsParagraph(uint16_t nameId)
{
    return isBetween(nameId, hr, object);
}

bool isTableElement(uint16_t nameId)
{
    return isBetween(nameId, table, td);
}

// Holds only other table elements.
bool isTablePart(uint16_t nameId)
{
    return isTableElement(nameId) && !isOneOf(nameId, caption, th, td);
}

// Has bodies of its own: a part of a book in many files, and the frame that plain text is imported into.
bool holdsBodies(uint16_t nameId)
{
    return isOneOf(nameId, DocFragment, FictionBook);
}

bool endsRubyPart(uint16_t opening, uint16_t open)
{
    if (!isBetween(opening, rbc, rp) || !isBetween(open, rbc, rp))
        return false;
    const bool isInItsContainer = opening == rb ? open == rbc : isOneOf(opening, rt, rp) && open == rtc;
    return !isInItsContainer;
}

// -- scopes -----------------------------------------------------------------------------------------------------------

bool boundsTableScope(uint16_t nameId)
{
    return isOneOf(nameId, html, table, templateElement);
}

bool boundsBlockScope(uint16_t nameId)
{
    return boundsTableScope(nameId) || isOneOf(nameId, caption, th, td, marquee, applet, object);
}

// The search for an open element goes no further out than this one.
bool boundsScope(uint16_t nameId, Scope scope)
{
    switch (scope) {
    case Scope::Everything:
        return false;
    case Scope::Block:
    case Scope::Heading:
        return boundsBlockScope(nameId);
    case Scope::ListItem:
        return boundsBlockScope(nameId) || isOneOf(nameId, ol, ul);
    case Scope::Table:
    case Scope::TableChild:
    case Scope::TableCell:
        return boundsTableScope(nameId);
    case Scope::Select:
        return !isOneOf(nameId, optgroup, option);
    case Scope::Phrasing:
        return isStructural(nameId);
    case Scope::OpenListItem:
    case Scope::OpenDefinition:
        return isStructural(nameId) && !isOneOf(nameId, ElementId::div, p, address);
    }
    return true;
}

bool isTarget(const ldomElementBuilder& record, uint16_t wanted, Scope scope)
{
    const uint16_t nameId = record.nameId();
    switch (scope) {
    case Scope::OpenDefinition:
        return isOneOf(nameId, dt, dd);
    case Scope::Heading:
        return isHeading(nameId);
    case Scope::TableChild:
        return nameId != table && record.parentBuilder() && record.parentBuilder()->nameId() == table;
    case Scope::TableCell:
        return isOneOf(nameId, th, td);
    default:
        return nameId == wanted;
    }
}

Scope scopeOfEndTag(uint16_t nameId)
{
    if (nameId < html)
        return Scope::Everything;
    if (isHeading(nameId))
        return Scope::Heading;
    if (nameId == li)
        return Scope::ListItem;
    if (isTableElement(nameId))
        return Scope::Table;
    return isStructural(nameId) ? Scope::Block : Scope::Phrasing;
}

} // namespace

constinit const std::span<const AutoCloseRule> defaultAutoCloseRules = kDefaultAutoCloseRules;

// -- the stack of open elements ---------------------------------------------------------------------------------------

void ldomDocumentWriterFilter::noteOpened(Placement placement)
{
    const uint16_t nameId = currentId();
    const bool startsPlainText = nameId == FictionBook && _current->depth() == 1;
    if (nameId == html || startsPlainText)
        _htmlOpened = true;
    if (nameId == head)
        _headOpened = true;
    if (nameId == body || startsPlainText)
        _headOpened = _bodyOpened = true;
    if (nameId == p)
        _openParagraph = _current;
    if (placement == Placement::BeforeTable)
        _fosteredRecord = _current;
    _closeAtOnce = isVoidElement(nameId);
}

void ldomDocumentWriterFilter::closeCurrent()
{
    const uint16_t nameId = currentId();
    const bool returnsToTable = _current == _fosteredRecord;
    if (nameId == html)
        _htmlOpened = _headOpened = _bodyOpened = false;
    if (nameId == body && !holdsBodies(_current->parentBuilder()->nameId()))
        _bodyOpened = false;
    if (_current == _openParagraph)
        _openParagraph = nullptr;
    _closeAtOnce = false;

    ldomDocumentWriter::closeCurrent();
    if (returnsToTable) {
        _current = std::exchange(_savedTablePart, nullptr);
        _fosteredRecord = nullptr;
    }
}

// Closes the nearest element that the name or the scope asks for, if the scope holds one. Gives the current element.
uint16_t ldomDocumentWriterFilter::popUpTo(uint16_t nameId, Scope scope)
{
    for (const ldomElementBuilder* record = _current; record; record = record->parentBuilder()) {
        if (isTarget(*record, nameId, scope)) {
            popUpTo(record);
            break;
        }
        // A fostered element was written inside a table, which bounds every scope but the widest.
        if (boundsScope(record == _fosteredRecord ? uint16_t(table) : record->nameId(), scope))
            break;
    }
    return currentId();
}

// -- start tags -------------------------------------------------------------------------------------------------------

ldomDocumentWriterFilter::Placement ldomDocumentWriterFilter::placeStartTag(uint16_t nameId)
{
    if (isRepeatedFrameTag(nameId))
        return Placement::Dropped;
    if (checkFosterParenting(nameId))
        return Placement::BeforeTable;
    if (!applyHtmlOpenRules(nameId))
        return Placement::Dropped;
    // Ending a fostered element has led back into its table.
    return checkFosterParenting(nameId) ? Placement::BeforeTable : Placement::Here;
}

bool ldomDocumentWriterFilter::isRepeatedFrameTag(uint16_t nameId) const
{
    return (nameId == html && _htmlOpened) || (nameId == head && _headOpened) ||
           (nameId == body && _bodyOpened && !holdsBodies(currentId()));
}

// False for a tag that has no place here.
bool ldomDocumentWriterFilter::applyHtmlOpenRules(uint16_t nameId)
{
    if (!_bodyOpened)
        buildFrameFor(nameId);
    if (isBetween(nameId, caption, td) && !enterTable(nameId))
        return false;
    closeOpenSiblings(nameId);
    return true;
}

// Opens what is missing of html, head and body.
void ldomDocumentWriterFilter::buildFrameFor(uint16_t nameId)
{
    if (!_htmlOpened) {
        if (nameId == html || nameId == FictionBook)
            return;
        OnTagOpenBare(U"", U"html");
    }
    if (!_headOpened && (isBetween(nameId, title, ElementId::link) || nameId == noscript))
        OnTagOpenBare(U"", U"head");
    else if (nameId == body)
        popUpTo(head, Scope::Block);
    else if (nameId > body)
        OnTagOpenBare(U"", U"body");
}

void ldomDocumentWriterFilter::buildFrameForText()
{
    if (isOneOf(currentId(), 0, html, head))
        OnTagOpenBare(U"", U"body");
}

// Makes the parent of a row, a cell or another part of a table current. False outside tables.
bool ldomDocumentWriterFilter::enterTable(uint16_t nameId)
{
    switch (nameId) {
    case col:
        if (!isTableElement(popUpTo(col, Scope::Table)))
            return false;
        if (currentId() != colgroup)
            OnTagOpenBare(U"", U"colgroup");
        return true;
    case tr:
        if (!isBetween(popUpTo(tr, Scope::Table), table, tfoot))
            return false;
        if (!isBetween(currentId(), thead, tfoot))
            OnTagOpenBare(U"", U"tbody");
        return true;
    case th:
    case td:
        if (!isBetween(popUpTo(nameId, Scope::TableCell), table, tr))
            return false;
        if (currentId() != tr)
            OnTagOpenBare(U"", U"tr");
        return true;
    default:
        return popUpTo(nameId, Scope::TableChild) == table;
    }
}

void ldomDocumentWriterFilter::closeOpenSiblings(uint16_t nameId)
{
    if (nameId == li)
        popUpTo(li, Scope::OpenListItem);
    else if (isOneOf(nameId, dt, dd))
        popUpTo(nameId, Scope::OpenDefinition);
    else if (nameId == ElementId::select)
        popUpTo(nameId, Scope::Select);

    if (endsParagraph(nameId))
        popUpTo(_openParagraph);
    if ((isHeading(nameId) && isHeading(currentId())) || (isOneOf(nameId, option, optgroup) && currentId() == option))
        closeCurrent();
    while (endsRubyPart(nameId, currentId()))
        closeCurrent();
}

// -- content that stands between the cells of a table goes before the table -------------------------------------------

// True when the element is to be made before the last child of what is current now.
bool ldomDocumentWriterFilter::checkFosterParenting(uint16_t nameId)
{
    if (isTableElement(nameId)) {
        popUpTo(_fosteredRecord);
        return false;
    }
    ldomElementBuilder* parent = fosterParent();
    if (!parent)
        return false;
    _savedTablePart = std::exchange(_current, parent);
    _document->setStylesReinitNeeded(true); // the table was styled before what now precedes it
    _document->noteUnsettledStyle();
    return true;
}

// Null where content can stay.
ldomElementBuilder* ldomDocumentWriterFilter::fosterParent() const
{
    if (!_usesHtmlRules || !isTablePart(currentId()))
        return nullptr;
    const ldomElementBuilder* record = _current;
    while (record && record->nameId() != table)
        record = record->parentBuilder();
    return record ? record->parentBuilder() : nullptr;
}

void ldomDocumentWriterFilter::addPlainText(std::u32string_view text)
{
    ldomElementBuilder* parent = fosterParent();
    if (parent && !std::ranges::all_of(text, isWhitespace))
        parent->addText(text, true);
    else
        _current->addText(text);
}

// -- end tags ---------------------------------------------------------------------------------------------------------

void ldomDocumentWriterFilter::applyHtmlCloseRules(uint16_t nameId, bool selfClosing)
{
    if (isTableElement(nameId))
        popUpTo(_fosteredRecord);

    if (nameId == br && !selfClosing)
        OnEmptyTag(U"", U"br");
    else if (nameId == p && !_openParagraph)
        OnEmptyTag(U"", U"p");
    else if (!isVoidElement(nameId) && !endsWithItsPart(nameId))
        popUpTo(nameId, scopeOfEndTag(nameId));
}

// In a book of many files a part may hold further pages, whose own frames were dropped: what ends them is not the end
// of the part.
bool ldomDocumentWriterFilter::endsWithItsPart(uint16_t nameId) const
{
    const ldomElementBuilder* record = isOneOf(nameId, html, body) ? _current : nullptr;
    while (record && record->nameId() != DocFragment)
        record = record->parentBuilder();
    return record != nullptr;
}

// -- the older rules --------------------------------------------------------------------------------------------------

const AutoCloseRule* ldomDocumentWriterFilter::findAutoCloseRule(uint16_t nameId) const
{
    const auto rule = std::ranges::find(_autoCloseRules, nameId, &AutoCloseRule::opening);
    return rule == _autoCloseRules.end() ? nullptr : &*rule;
}

void ldomDocumentWriterFilter::applyAutoCloseRule(uint16_t nameId)
{
    const AutoCloseRule* rule = findAutoCloseRule(nameId);
    if (!rule)
        return;
    for (const ldomElementBuilder* record = _current; record && record->depth() > 0; record = record->parentBuilder()) {
        if (std::ranges::count(rule->closes, record->nameId())) {
            popUpTo(record);
            return;
        }
    }
}

void ldomDocumentWriterFilter::closeOpenVoidElement()
{
    const AutoCloseRule* rule = findAutoCloseRule(currentId());
    if (rule && rule->closes.front() == 0)
        closeCurrent();
}
