/*
 * Computes the style of a node and attaches it. The element's defaults and size attributes are
 * laid down first, the matching rules and the style attribute go over them, then values that
 * layout can't handle are replaced and the parent's style completes the rest. Because many
 * elements end up alike, a memo in the document is asked first, with the rules, the parent's style
 * and font and a fingerprint of what else matters as its key. The parent must have its style
 * before its children are computed.
 */
#include "style/node_style.h"

#include <cstring>

#include "core/log.h"
#include "core/text/string_convert.h"
#include "dom/document.h"
#include "dom/dom_versions.h"
#include "render/mathml/math_names.h"
#include "render/mathml/math_style.h"
#include "style/block_rendering_flags.h"
#include "style/boxes/wrapper_boxes.h"
#include "style/css/content_property.h"
#include "style/css/css_scan.h"
#include "style/css/style_declaration.h"
#include "style/css/style_selector.h"
#include "style/style_inheritance.h"
#include "style/style_memo.h"
#include "style/style_tables.h"

namespace {

constexpr char kMathMlNamespace[] = "http://www.w3.org/1998/Math/MathML";

// -- before the cascade -----------------------------------------------------------------------------------------------

Display initialDisplay(uint32_t domVersion)
{
    // Inherit is only a placeholder here: applyOldDisplayRules puts the parent's display in its
    // place after the cascade.
    return domVersion < kDomVersionInlineByDefault ? Display::Inherit : Display::Inline;
}

// Documents opened under an older version must keep the display they had then. The blocks are not
// exclusive: a version below several limits passes through each of them, and a later one
// overwrites an earlier. The ranges rest on the order of ElementId, so an element inserted between
// their ends changes with them.
void applyOldElementDefaults(StyleRecord& style, uint16_t id, uint32_t domVersion)
{
    if (domVersion < kDomVersionHtmlRules && id >= ElementId::details && id <= ElementId::wbr)
        style.display = initialDisplay(domVersion);

    if (domVersion < kDomVersionHtmlBlocks) {
        if (id == ElementId::form)
            style.display = Display::None;
        else if (id == ElementId::code)
            style.whiteSpace = WhiteSpace::Pre;
        else if (id >= ElementId::address && id <= ElementId::xmp)
            style.display = initialDisplay(domVersion);
    }

    if (domVersion < kDomVersionInlineByDefault) {
        if (id == ElementId::cite)
            style.display = Display::Block;
        else if (id == ElementId::li)
            style.display = Display::ListItemFinal;
        else if (id == ElementId::style)
            style.display = Display::Inline;
    }
}

// The alignment of a block that centres a table is not meant for the text in its cells.
void alignAsBody(StyleRecord& style, const ldomNode* table)
{
    // A body without a style is passed over, and when none is found the alignment is left alone.
    // This happens before the rules, so a stylesheet can still align the table.
    for (const ldomNode* node = table->parentNode(); node; node = node->parentNode()) {
        if (node->nameId() == ElementId::body && node->style()) {
            style.textAlign = node->style()->textAlign;
            return;
        }
    }
}

bool isMathCase(const ldomNode* node)
{
    return node->nameId() == ElementId::caseElement &&
           node->attributeValue(AttributeId::requiredNamespace) == kMathMlNamespace;
}

// Of the alternatives in an EPUB `switch` we can show MathML, else the default.
bool isRejectedAlternative(const ldomNode* alternative)
{
    // Outside a switch nothing is rejected. With a MathML case, another case and a default, only
    // the first is shown; with no MathML case, the default is.
    const ldomNode* parent = alternative->parentThroughBoxes();
    if (!parent || parent->nameId() != ElementId::switchElement)
        return false;
    if (alternative->nameId() == ElementId::caseElement)
        return !isMathCase(alternative);
    // The default needs to look at its siblings: one MathML case is enough to hide it. The counter
    // is only there for the search and is not read afterwards.
    int counter = 0;
    return parent->findChildThroughBoxes(1, isMathCase, counter) != nullptr;
}

// "20" or "50%"; not given when the attribute says nothing.
StyleLength sizeAttributeOf(const ldomNode* node, uint16_t attributeId)
{
    const String8 text = string32ToUtf8(node->attributeValue(attributeId));
    const Char8* cursor = text.data();
    skipSpacesAndComments(cursor);
    // The limit keeps the multiplication by kOne below within 32 bits. Text without digits counts
    // as 0, and 0 as not given.
    const int32_t number = std::min(parseDigits(cursor).value_or(0), INT32_MAX / StyleLength::kOne);
    if (number == 0)
        return StyleRecord::kNotGiven;
    // The percent sign is searched in all that remains, so "50 %" is a percentage too.
    return {std::strchr(cursor, '%') ? StyleLengthUnit::percent : StyleLengthUnit::px, number * StyleLength::kOne};
}

// Of the elements whose attributes any stylesheet overrules.
bool hasSizeAttributes(uint16_t id)
{
    return id == ElementId::img || id == ElementId::hr || id == ElementId::table;
}

// Fills the style before any rule is applied, so whatever is set here gives way to a stylesheet.
void applyElementDefaults(StyleRecord& style, const ldomNode* node)
{
    const uint16_t id = node->nameId();
    const uint32_t domVersion = node->document()->requestedDomVersion();
    // Stands for elements without defaults of their own; these also skip the rules of older
    // versions.
    style.display = initialDisplay(domVersion);
    if (const ElementDefaultProps* defaults = node->elementDefaults()) {
        style.display = defaults->display;
        style.whiteSpace = defaults->whiteSpace;
        applyOldElementDefaults(style, id, domVersion);
    }

    // Only a picture takes its height from the attribute; for a rule or a table the width alone is
    // read.
    if (hasSizeAttributes(id)) {
        style.width = sizeAttributeOf(node, AttributeId::width);
        if (id == ElementId::img)
            style.height = sizeAttributeOf(node, AttributeId::height);
    }
    if (id == ElementId::table)
        alignAsBody(style, node);
    else if ((id == ElementId::caseElement || id == ElementId::defaultElement) && isRejectedAlternative(node))
        style.display = Display::None;
}

// -- the cascade ------------------------------------------------------------------------------------------------------

// A picture's attributes tell its shape. A stylesheet that gives only one side means another size, and no other shape.
void dropOverruledSizeAttribute(StyleRecord& style, StyleLength widthAttribute, StyleLength heightAttribute)
{
    // With one attribute or none there is no shape to keep. For 400 by 300 and a stylesheet width
    // of 200px, the height is still the attribute's 300 and is dropped, or the picture would be
    // squeezed. When the stylesheet changes both sides, both stay. A value equal to the attribute
    // can't be told from the attribute and counts as not given by the stylesheet.
    if (widthAttribute.isUnspecified() || heightAttribute.isUnspecified())
        return;
    const bool givesWidth = !style.width.isUnspecified() && style.width != widthAttribute;
    const bool givesHeight = !style.height.isUnspecified() && style.height != heightAttribute;
    if (givesWidth && style.height == heightAttribute)
        style.height = StyleRecord::kNotGiven;
    else if (givesHeight && style.width == widthAttribute)
        style.width = StyleRecord::kNotGiven;
}

void applyStyleAttribute(StyleRecord& style, const ldomNode* node)
{
    ldomDocument* document = node->document();
    const String32 value = node->attributeValue(AttributeId::style);
    if (value.isEmpty() || !document->docFlag(DOC_FLAG_ENABLE_INTERNAL_STYLES))
        return;

    // The parser expects a block in braces, which the attribute lacks. The string must live as
    // long as the cursor, which points into it.
    const String8 block = String8("{") + string32ToUtf8(value) + "}";
    const Char8* cursor = block.data();
    StyleDeclaration declaration;
    if (declaration.parseText(cursor, int(document->requestedDomVersion()), false, document, String32()))
        declaration.applyToStyle(style);
}

bool isPartOfFormula(const ldomNode* node, uint16_t id)
{
    // The tests of the id come first and settle most elements without climbing the tree. A picture
    // belongs to a formula only within mglyph, the other kinds under any MathML element.
    if (isMathElementId(id))
        return true;
    if (id != ElementId::img && id != ElementId::annotation && id != ElementId::pseudoElem && !isBoxElementId(id))
        return false;
    const ldomNode* owner = node->parentThroughBoxes();
    if (!owner)
        return false;
    return id == ElementId::img ? owner->nameId() == ElementId::mglyph : isMathElementId(owner->nameId());
}

// -- after the cascade: what layout can't do is turned into what it can -----------------------------------------------

// Many books give all they have a margin, but a cell has none: it would only make its row higher.
void dropMarginsOfCell(StyleRecord& style)
{
    // Looks at the display that the cascade gave, so any element made a cell by a stylesheet is
    // covered, not just those of a table in HTML.
    if (style.display == Display::TableCell)
        style.margin.fill(StyleLength::pixels(0));
}

// A table shows what is in its cells, and generated text is in none.
void showTableOfGeneratedText(StyleRecord& style)
{
    constexpr StyleLength kAuto = StyleLength::keyword(LengthKeyword::automatic);
    if (style.display == Display::InlineTable) {
        // A cell keeps its display; other parts of a table become blocks like the table itself.
        style.display = Display::Inline;
    } else if (style.display == Display::Table || (isTablePart(style.display) && style.display != Display::TableCell)) {
        style.display = Display::Block;
        // A table is no wider than its text, so that its margins centre that.
        if (style.margin[kSideLeft] == kAuto && style.margin[kSideRight] == kAuto)
            style.textAlign = TextAlign::Center;
    }
}

void restrictDisplayByKind(StyleRecord& style, const ldomNode* node)
{
    // A picture has no cells to lay out, so table displays become the nearest plain kind: a table
    // a block, its parts and inline tables inline.
    if (isImageElement(node)) {
        if (style.display == Display::Table)
            style.display = Display::Block;
        else if (style.display == Display::InlineTable || isTablePart(style.display))
            style.display = Display::Inline;
    } else if (node->nameId() == ElementId::br && style.display != Display::None) {
        // A stylesheet may hide a line break but not make it a block.
        style.display = Display::Inline;
    } else if (node->nameId() == ElementId::pseudoElem && generatesVisibleContent(style.content)) {
        showTableOfGeneratedText(style);
    } else if (node->nameId() == ElementId::stylesheet) {
        style.display = Display::None;
    }
}

void applyFloatRules(StyleRecord& style, const ldomNode* node)
{
    const ldomDocument& document = *node->document();
    // Without wrapped floats the property is cleared for all elements, so later code sees none.
    // The comparison with Block relies on the order of Display: the values before it are turned
    // into blocks.
    if (!document.hasBlockRenderingFlag(BRF_WRAP_FLOATS))
        style.floatSide = FloatSide::None;
    else if (node->nameId() == ElementId::floatBox)
        takeRoleOfFloat(style, node);
    else if (style.isFloating() && style.display < Display::Block &&
             document.hasBlockRenderingFlag(BRF_FLOATS_AS_BLOCKS))
        style.display = Display::Block;
}

void applyInlineBlockRules(StyleRecord& style, const ldomNode* node, Display defaultDisplay)
{
    const ldomDocument& document = *node->document();
    // With boxes, an inline block keeps its display and the box around it takes over its role.
    // Without them it falls back to the display it had before the cascade, so a div becomes a
    // block again and a span inline. An inline table does so only in the enhanced layout and is
    // otherwise a block.
    if (document.hasBlockRenderingFlag(BRF_BOX_INLINE_BLOCKS)) {
        if (node->nameId() == ElementId::inlineBox)
            takeRoleOfInlineBlock(style, node);
    } else if (style.display == Display::InlineBlock) {
        style.display = defaultDisplay;
    } else if (style.display == Display::InlineTable) {
        style.display = document.hasBlockRenderingFlag(BRF_ENHANCED_LAYOUT) ? defaultDisplay : Display::Block;
    }
}

void applyOldDisplayRules(StyleRecord& style, const StyleRecord& parent, uint32_t domVersion)
{
    if (domVersion < kDomVersionPathsThroughBoxes && style.display == Display::Ruby)
        style.display = Display::Inline;
    // The parent's style is finished by now, so its display is a real value to take.
    if (domVersion < kDomVersionInlineByDefault && style.display == Display::Inherit)
        style.display = parent.display;
}

// Empties the slot; true when it held the style of a pseudo-element that shows something.
bool takePseudoElement(std::unique_ptr<StyleRecord>& slot)
{
    // The moved record dies with this function; only the answer outlives it.
    const std::unique_ptr<StyleRecord> style = std::move(slot);
    return style && style->display != Display::None && generatesContent(style->content);
}

// -- the whole --------------------------------------------------------------------------------------------------------

ComputedStyle computeStyle(ldomNode* node, const std::vector<MatchedRule>& rules, const StyleRecord& parent,
                           const LVFont& parentFont)
{
    // The record is owned from the start, and the steps below change it through the reference.
    const StyleRef record(new StyleRecord);
    StyleRecord& style = *record;
    applyElementDefaults(style, node);
    // These three must be saved before the rules overwrite them: the display is the fallback for
    // inline blocks, and the sizes show later which side a stylesheet has changed.
    const Display defaultDisplay = style.display;
    const StyleLength widthAttribute = style.width;
    const StyleLength heightAttribute = style.height;

    // The style attribute follows the rules so that it can overrule them, and both sides of a
    // picture are compared only when all sources have spoken.
    DocStyleSheet::applyRules(rules, node, style);
    applyStyleAttribute(style, node);
    dropOverruledSizeAttribute(style, widthAttribute, heightAttribute);
    dropMarginsOfCell(style);
    if (isPartOfFormula(node, node->nameId()))
        mathmlApplyStyle(node, style);

    restrictDisplayByKind(style, node);
    applyInlineBlockRules(style, node, defaultDisplay);
    applyFloatRules(style, node); // afterwards: a floating inline block must not fall back to inline
    applyOldDisplayRules(style, parent, node->document()->requestedDomVersion());
    // Comes after the display is settled, since the steps above still change it.
    completeStyleFromParent(style, parent, parentFont, node);

    if (node->nameId() == ElementId::pseudoElem)
        resolveContentProperty(style, node);
    style.pseudoFlags = 0;
    // The braces evaluate from left to right, and the record is shared, not copied: emptying both
    // slots leaves it without styles of pseudo-elements, while the two flags remember that
    // children are needed.
    return {record, takePseudoElement(style.beforeStyle), takePseudoElement(style.afterStyle)};
}

// An inline box takes its role from what it wraps.
bool collectInputsOfInlineBox(const ldomNode* box, Fingerprint& inputs)
{
    // Anything but a single child that is styled as an inline block gives no fingerprint, and the
    // box is computed on its own.
    const ldomNode* child = box->childCount() == 1 ? box->childAt(0) : nullptr;
    const StyleRecord* style = child ? child->style() : nullptr;
    if (!style || !isInlineBlock(style->display))
        return false;
    inputs.add(uint32_t(style->verticalAlign.unit), uint32_t(style->verticalAlign.value));
    return true;
}

// What goes into the element's style besides its name, its rules, its style attribute and its parent's style. False
// when that can't be told in a few numbers.
bool collectTreeInputs(ElementSurroundings& element, StyleMemo::Buffers& buffers, Fingerprint& inputs)
{
    // Whatever computeStyle reads from the tree must be added here or make this return false. An
    // input that is forgotten would let two different elements share one style.
    const ldomNode* node = &element.element();
    const uint16_t id = element.name();
    // These depend on more than their own attributes: a table on the body above it, an alternative
    // on its siblings, a float box on what it wraps, generated text on its content.
    switch (id) {
    case ElementId::table:
    case ElementId::caseElement:
    case ElementId::defaultElement:
    case ElementId::floatBox:
    case ElementId::pseudoElem:
        return false;
    }
    // The ids of the values stand in for their text, which spares parsing them for an element
    // already known.
    if (hasSizeAttributes(id)) {
        inputs.add(node->attributeValueId(NamespaceId::any, AttributeId::width),
                   node->attributeValueId(NamespaceId::any, AttributeId::height));
    }
    if (id == ElementId::inlineBox && !collectInputsOfInlineBox(node, inputs))
        return false;
    // A part of a formula can be shared only if the MathML code can list its inputs. It gets a
    // separate buffer for rules, as those of the element itself are still needed.
    return !isPartOfFormula(node, id) || mathmlCollectStyleInputs(element, buffers.mathRules, inputs);
}

// The table knows its own instance at a glance, an equal one only by comparing all of it.
void turnToSharedInstance(StyleRef& record, StyleRefTable& table)
{
    // An index of 0 means that there is nothing to release.
    if (const int index = table.findOrAdd(record))
        table.release(index);
}

ComputedStyle findOrComputeStyle(ldomNode* node, const StyleRef& parent, const LVFont& parentFont)
{
    ldomDocument& document = *node->document();
    // A reference to the document's own pointer, so the memo made here stays with the document for
    // the nodes that follow.
    std::shared_ptr<StyleMemo>& memo = document.styleMemo();
    if (!memo)
        memo = std::make_shared<StyleMemo>();

    // The buffers are reused from node to node. The rules found here are read again by
    // computeStyle, so no other element may be matched into them in between.
    StyleMemo::Buffers& buffers = memo->buffers();
    ElementSurroundings surroundings(*node);
    document.styleSheet().findMatchingRules(surroundings, buffers.rules);
    Fingerprint treeInputs;
    // Such a style is computed for this node alone and is neither remembered nor exchanged for an
    // equal one.
    if (!collectTreeInputs(surroundings, buffers, treeInputs))
        return computeStyle(node, buffers.rules, *parent, parentFont);

    // A place without a record is new and is filled through the reference. For a known one the
    // whole computation is skipped, and the flags for pseudo-elements come along with the record.
    ComputedStyle& known = memo->placeFor(*node, buffers.rules, treeInputs, parent, parentFont);
    if (!known.record) {
        known = computeStyle(node, buffers.rules, *parent, parentFont);
        turnToSharedInstance(known.record, document.styleTable());
    }
    return known;
}

} // namespace

void computeNodeStyle(ldomNode* node, StyleRef parentStyle, FontRef parentFont)
{
    // A parent whose start tag was never completed has no style before it ends.
    if (!parentStyle)
        parentStyle = node->document()->defaultStyle();
    // The font is dereferenced below and so can't stay null.
    if (!parentFont)
        parentFont = node->document()->defaultFont();

    const ComputedStyle style = findOrComputeStyle(node, parentStyle, *parentFont);
    if (!assignStyleAndFont(*node, style.record)) {
        ZRLog::writeError("NULL style set!!!");
        assignStyleAndFont(*node, style.record);
    }

    // The children are added once the node has its style, because theirs is built on it.
    if (style.hasBefore)
        node->addPseudoElementChild(true);
    if (style.hasAfter)
        node->addPseudoElementChild(false);
}

void copyNodeStyle(const StyleRecord& from, StyleRecord& to)
{
    // Assigns the base class alone; whatever StyleRecord adds to it keeps its value in the target.
    static_cast<StyleProperties&>(to) = from;
}

StyleRef workingCopyOf(const StyleRecord& style)
{
    // Records may be shared by many nodes, so changes are made to a fresh one.
    StyleRef copy(new StyleRecord);
    copyNodeStyle(style, *copy);
    return copy;
}
