// Positions as text, as they stand in the reading history, in bookmarks and in cache files:
//
//     /FictionBook/body/section[2]/p/text().5
//
// A step names a child: an element by its name, a text node as "text()", either with its rank among its like unless it
// is the only one; a bare number counts all children. Ranks start at 1. The offset follows a full stop.
// The current form looks through the boxes that layout inserts; the legacy form treats them as elements.
#include "dom/place/position.h"

#include <algorithm>
#include <limits>
#include <optional>

#include "core/log.h"
#include "core/text/text_tools.h"
#include "dom/document.h"
#include "dom/dom_versions.h"
#include "dom/tree/child_ranks.h"
#include "stream/encoding/ascii_chars.h"

namespace {

constexpr std::u32string_view kTextStep = U"text()";
constexpr uint16_t kTextNameId = 0;

enum class PathForm { Current, Legacy };

PathForm pathFormOf(const ldomDocument& document)
{
    return document.requestedDomVersion() >= kDomVersionPathsThroughBoxes ? PathForm::Current : PathForm::Legacy;
}

// -- children of one name ---------------------------------------------------------------------------------------------

// Among thousands of siblings, the first of a name is mostly near; the others are counted once for all questions.
ldomNode* childOfRank(const ldomNode& parent, uint16_t nameId, int rank, PathForm form)
{
    int counter = 0;
    if (rank == 1 && form == PathForm::Current)
        return parent.findChildByIdThroughBoxes(rank, nameId, counter);
    return childRanksOf(parent, form == PathForm::Current).childOfRank(nameId, rank);
}

int rankOfChild(const ldomNode& parent, const ldomNode& node, PathForm form)
{
    return childRanksOf(parent, form == PathForm::Current).rankOf(node);
}

// -- writing ----------------------------------------------------------------------------------------------------------

bool isGenerated(const ldomNode& node)
{
    return node.isInternalBox(0, true);
}

ldomNode* nearestOwnAncestor(const ldomNode& node)
{
    ldomNode* ancestor = node.parentNode();
    while (ancestor && isGenerated(*ancestor))
        ancestor = ancestor->parentNode();
    return ancestor;
}

// "::after" content can stand many pages behind the start of its element. Unset when that element shows no text.
ldomXPointerBase endOfTextBefore(ldomNode* after)
{
    const ldomXPointerEx owner(nearestOwnAncestor(*after), 0);
    ldomXPointerEx text(after, 0);
    if (!text.stepToPrevVisibleText() || text.comparePosition(owner) < 0)
        return {};
    return {text.node(), text.nodeText().length()};
}

// A box may be gone under the next stylesheet: its position becomes that of the book's own node next to it.
ldomXPointerBase outsideBoxes(const ldomXPointerBase& position)
{
    ldomNode* box = position.node();
    if (!box || !isGenerated(*box))
        return position;
    if (box->hasAttribute(AttributeId::After)) {
        if (const ldomXPointerBase end = endOfTextBefore(box); end.isSet())
            return end;
    }
    ldomNode* content = box->childAt(std::max(position.offset(), 0));
    if (content && isGenerated(*content))
        content = content->firstChildThroughBoxes();
    return {content ? content : nearestOwnAncestor(*box), ldomXPointerBase::kWholeNode};
}

String32 stepName(const ldomNode& node)
{
    return node.isElement() ? node.elementName() : String32(kTextStep.data());
}

String32 rankedStep(const ldomNode& node, int rank)
{
    return stepName(node) + U"[" + String32::fromInt(rank) + U"]";
}

// A name such as that of <o:2> or <v1.0> would be read back as a number or an offset.
bool hasReadableName(const ldomNode& node)
{
    const String32 name = stepName(node);
    return !name.isEmpty() && !isAsciiDigit(name[0]) && !(isAsciiDigit(name.lastChar()) && name.findChar('.') >= 0);
}

String32 numberedStep(const ldomNode* parent, const ldomNode& node, PathForm form)
{
    if (!parent)
        return String32(U"/") + stepName(node);
    int counter = 0;
    const int rank = form == PathForm::Legacy ? node.indexInParent() + 1
                                              : parent->positionThroughBoxes(&node, isAnyNodeFilter, counter);
    if (rank > 0)
        return String32(U"/") + String32::fromInt(rank);
    ZRLog::writeError("!!! child node not found in a parent");
    return {};
}

String32 namedStep(const ldomNode* parent, const ldomNode& node, PathForm form)
{
    if (!parent || !hasReadableName(node))
        return numberedStep(parent, node, form);
    const int rank = rankOfChild(*parent, node, form);
    const bool hasNamesake = rank > 1 || childOfRank(*parent, node.nameId(), 2, form);
    return String32(U"/") + (hasNamesake ? rankedStep(node, rank) : stepName(node));
}

String32 writePath(const ldomXPointerBase& position, PathForm form, decltype(&namedStep) writeStep)
{
    if (!position.isSet())
        return {};
    String32 path;
    if (position.offset() >= 0)
        path = String32(U".") + String32::fromInt(position.offset());

    const ldomNode* root = position.document()->rootElement();
    for (const ldomNode* node = position.node(); node && node != root;) {
        const ldomNode* parent = form == PathForm::Legacy ? node->parentNode() : nearestOwnAncestor(*node);
        path.insert(0, writeStep(parent, *node, form));
        node = parent;
    }
    return path;
}

// -- reading ----------------------------------------------------------------------------------------------------------

std::optional<int> parseNumber(std::u32string_view digits)
{
    int64_t value = 0;
    for (const Char32 digit : digits) {
        value = value * 10 + (digit - '0');
        if (!isAsciiDigit(digit) || value > std::numeric_limits<int>::max())
            return std::nullopt;
    }
    return digits.empty() ? std::nullopt : std::optional(int(value));
}

// Cuts the offset off the end of a path. Other full stops may belong to the names of elements.
int takeOffset(std::u32string_view& path)
{
    const size_t stop = path.rfind('.');
    const std::optional<int> offset = stop == path.npos ? std::nullopt : parseNumber(path.substr(stop + 1));
    if (offset)
        path = path.substr(0, stop);
    return offset.value_or(ldomXPointerBase::kWholeNode);
}

ldomNode* followNumberedStep(const ldomNode& parent, int rank, PathForm form)
{
    int counter = 0;
    if (rank < 1)
        return nullptr;
    return form == PathForm::Legacy ? parent.childAt(rank - 1)
                                    : parent.findChildThroughBoxes(rank, isAnyNodeFilter, counter);
}

ldomNode* followTextStep(const ldomNode& parent, std::optional<int> rank, PathForm form)
{
    const bool isAmbiguous = form == PathForm::Legacy && !rank && childOfRank(parent, kTextNameId, 2, form);
    return isAmbiguous ? nullptr : childOfRank(parent, kTextNameId, rank.value_or(1), form);
}

ldomNode* followElementStep(const ldomNode& parent, std::u32string_view name, int rank, PathForm form)
{
    const uint16_t nameId = parent.document()->elementIdForName(String32(name.data(), int(name.size())).data());
    ldomNode* child = childOfRank(parent, nameId, rank, form);
    if (!child && form == PathForm::Legacy && parent.childCount() == 1) // a box that came after the path was written
        return childOfRank(*parent.firstChildNode(), nameId, rank, form);
    return child;
}

// Null as well for a step that makes no sense.
ldomNode* followStep(const ldomNode& parent, std::u32string_view step, PathForm form)
{
    if (const std::optional<int> number = parseNumber(step))
        return followNumberedStep(parent, *number, form);

    const std::u32string_view name = step.substr(0, step.find('['));
    if (name.empty() || isAsciiDigit(name.front()))
        return nullptr;
    std::optional<int> rank;
    if (name.size() < step.size()) {
        if (step.ends_with(']'))
            rank = parseNumber(step.substr(name.size() + 1, step.size() - name.size() - 2));
        if (rank.value_or(0) < 1)
            return nullptr;
    }
    return name == kTextStep ? followTextStep(parent, rank, form)
                             : followElementStep(parent, name, rank.value_or(1), form);
}

ldomXPointerBase readPath(ldomNode* node, std::u32string_view path, PathForm form)
{
    if (path.empty())
        return {};
    const int offset = takeOffset(path);
    while (node && !path.empty()) {
        if (path.starts_with('/'))
            path.remove_prefix(1);
        const std::u32string_view step = path.substr(0, path.find('/'));
        node = followStep(*node, step, form);
        path.remove_prefix(step.size());
    }
    if (!node)
        return {};
    const bool isBeyondEnd =
        offset > 0 && offset > (node->isText() ? node->textContent().length() : node->childCount());
    return isBeyondEnd ? ldomXPointerBase() : ldomXPointerBase(node, offset);
}

// Word documents once had a span for each of their lines. Of a place in one that is gone, its paragraph is left.
ldomXPointerBase readStoredPath(ldomNode* root, std::u32string_view path, PathForm form)
{
    const ldomXPointerBase position = readPath(root, path, form);
    const size_t span = path.find(U"/span");
    return position.isSet() || span == path.npos ? position : readPath(root, path.substr(0, span), form);
}

} // namespace

String32 ldomXPointerBase::toPathString() const
{
    return writePath(outsideBoxes(*this), PathForm::Current, namedStep);
}

String32 ldomXPointerBase::toPathStringLegacy() const
{
    return writePath(*this, PathForm::Legacy, namedStep);
}

String32 ldomXPointerBase::toStoredPathString() const
{
    return isSet() && pathFormOf(*document()) == PathForm::Legacy ? toPathStringLegacy() : toPathString();
}

String32 ldomXPointerBase::toIndexPathString() const
{
    return writePath(outsideBoxes(*this), PathForm::Current, numberedStep);
}

String32 nodePathStep(const ldomNode* node)
{
    const ldomNode* parent = node && node->isInUse() ? node->parentNode() : nullptr;
    int rank = 0; // counted here: of a tree that is being built, nothing can be remembered
    for (int i = parent ? node->indexInParent() : -1; i >= 0; --i)
        rank += parent->childAt(i)->nameId() == node->nameId();
    return parent ? rankedStep(*node, rank) : String32();
}

ldomXPointerBase ldomXPointerBase::resolveRelativePath(const String32& path) const
{
    return isSet() ? readPath(_node, path.view(), pathFormOf(*document())) : ldomXPointerBase();
}

ldomXPointerBase ldomDocument::parsePath(ldomNode* start, const String32& path) const
{
    return readPath(start, path.view(), PathForm::Current);
}

ldomXPointerBase ldomDocument::parsePathLegacy(ldomNode* start, const String32& path) const
{
    return readPath(start, path.view(), PathForm::Legacy);
}

ldomXPointerBase ldomDocument::positionFromString(const String32& text) const
{
    if (!text.startsWithAscii("#"))
        return readStoredPath(rootElement(), text.view(), pathFormOf(*this));
    ldomNode* element = elementById(text.data() + 1);
    if (!element) // links escape what an id has of blanks and of letters beyond ASCII
        element = elementById(percentDecode(text).data() + 1);
    return element ? ldomXPointerBase(element, ldomXPointerBase::kWholeNode) : ldomXPointerBase();
}
