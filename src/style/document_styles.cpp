// Which stylesheets are in force while an element is styled, and the two walks that style a document: the writer's, tag
// by tag, and the restyle of the whole tree. A book's sheets lie on top of the application's for as long as the walk is
// inside their part of the tree.
#include "core/book_budget.h"
#include "core/docview_callback.h"
#include "core/log.h"
#include "core/text/string_convert.h"
#include "dom/build/element_builder.h"
#include "dom/document.h"
#include "dom/place/position.h"
#include "stream/parser/parser_callback.h"
#include "style/block_rendering_flags.h"
#include "style/css/style_sheet.h"
#include "style/css/style_sheet_import.h"
#include "style/language/text_language.h"
#include "style/style_record.h"

namespace {

void applyLinkedStyleSheet(ldomDocument& document)
{
    const String32& name = document.styleSheetFileName();
    if (StyleSheetImportContext(&document).importFile(name))
        ZRLog::writeDebug("applyDocumentStyleSheet() : Using document stylesheet from link/stylesheet from %s",
                          string32ToUtf8(name).data());
}

void applyFb2StyleSheet(ldomDocument& document)
{
    const ldomXPointerBase position = document.positionFromString(U"/FictionBook/stylesheet");
    if (!position.isSet()) {
        ZRLog::writeTrace("applyDocumentStyleSheet() : No internal FB2 stylesheet found under /FictionBook/stylesheet");
        return;
    }
    const String8 text = string32ToUtf8(position.nodeText('\n'));
    if (text.isEmpty()) {
        ZRLog::writeTrace("applyDocumentStyleSheet() : stylesheet under /FictionBook/stylesheet is empty");
        return;
    }
    ZRLog::writeDebug("applyDocumentStyleSheet() : Using internal FB2 document stylesheet:\n%s", text.data());
    document.styleSheet().parseText(text.data());
}

// Captions and all that becomes part of a line are laid out in one piece, and so is what stands in a table beside its
// cells.
bool canHoldBlocks(Display display)
{
    return display == Display::Inline || display == Display::Block || display == Display::ListItem ||
           display == Display::InlineBlock;
}

// Layout holds all cells of a table at once.
constexpr uint64_t kCellOfHugeTableCost = 192;

bool isTableHuge(const ldomElementBuilder* row)
{
    constexpr int64_t kUsualCells = 100'000;
    const ldomElementBuilder* rows = row ? row->parentBuilder() : nullptr;
    return rows && int64_t(rows->builtNode()->childCount()) * row->builtNode()->childCount() > kUsualCells;
}

// A table is measured again for each that it lies in. Four within each other are usual.
constexpr int kUsualTableDepth = 4 * 3; // of rows and groups of them, too
constexpr uint64_t kCostOfTableDepth = 256;

bool canHaveStyleSheet(uint16_t nameId)
{
    return nameId == ElementId::DocFragment || nameId == ElementId::body;
}

bool importFragmentFile(const ldomNode* element)
{
    return element->nameId() == ElementId::DocFragment &&
           StyleSheetImportContext(element->document()).importFile(element->attributeValue(AttributeId::StyleSheet));
}

// The child was written first; a pseudo-element or a box may have come before it since.
bool parseStyleSheetChild(const ldomNode* element)
{
    const ldomNode* child = element->firstChildThroughBoxes();
    return child && child->nameId() == ElementId::stylesheet &&
           StyleSheetImportContext(element->document())
               .parseWithImports(child->attributeValue(AttributeId::href), child->textContent());
}

void reportFragment(const ldomNode* fragment, LVDocViewCallback& callback, int& lastPercent)
{
    const ldomNode* parent = fragment->parentNode();
    const int percent = parent ? int(int64_t(fragment->indexInParent()) * 100 / std::max(parent->childCount(), 1)) : 0;
    if (std::exchange(lastPercent, percent) != percent)
        callback.OnStylesRecalcProgress(percent);
}

} // namespace

void ldomDocument::loadStyleSheetText(const Char8* text, bool clearFirst)
{
    DocStyleSheet& sheet = styleSheet();
    const uint32_t oldHash = sheet.contentHash();
    if (clearFirst)
        sheet.clear();
    if (text && *text)
        sheet.parseText(text, true);
    if (sheet.contentHash() != oldHash)
        ZRLog::writeDebug("New stylesheet hash: %08x", sheet.contentHash());
}

void ldomDocument::applyDocumentStyleSheet()
{
    if (!docFlag(DOC_FLAG_ENABLE_INTERNAL_STYLES))
        ZRLog::writeTrace("applyDocumentStyleSheet() : DOC_FLAG_ENABLE_INTERNAL_STYLES is disabled");
    else if (!styleSheetFileName().isEmpty() && container())
        applyLinkedStyleSheet(*this);
    else
        applyFb2StyleSheet(*this);
}

// True when it saved a state of the stylesheet, which the caller restores behind the element.
bool ldomNode::applyNodeStylesheet()
{
    ZRLog::writeTrace("ldomNode::applyNodeStylesheet()");
    ldomDocument& owner = *document();
    if (!owner.docFlag(DOC_FLAG_ENABLE_INTERNAL_STYLES) || !canHaveStyleSheet(nameId()))
        return false;
    if (nameId() == ElementId::DocFragment && !owner.container())
        return false;

    owner.styleSheet().saveState();
    const bool hasFile = importFragmentFile(this);
    const bool hasText = parseStyleSheetChild(this);
    if (!hasFile && !hasText) {
        owner.styleSheet().restoreState();
        return false;
    }
    // The page's frame was styled before its own rules were known.
    ldomNode* frame = nameId() == ElementId::body ? parentNode() : this;
    if (frame && (frame->nameId() == ElementId::html || frame->nameId() == ElementId::DocFragment))
        frame->initStyleFromParent();
    return true;
}

void ldomNode::restyleSubtree(LVDocViewCallback* callback)
{
    if (callback)
        callback->OnStylesRecalcBegin();
    document()->styleFontMap().clear();
    document()->lastNumberedItems().clear();
    document()->styleSheet().forgetTree();
    if (document()->mathStyleSheet())
        document()->mathStyleSheet()->forgetTree();
    int lastPercent = -1;
    initNodeStylesRecursive(callback, lastPercent);
    if (callback)
        callback->OnStylesRecalcDone();
}

void ldomNode::initNodeStylesRecursive(LVDocViewCallback* callback, int& lastPercent)
{
    if (!isElement())
        return;
    const uint16_t id = nameId();
    if (id == ElementId::DocFragment)
        TextLanguageManager::resetQuoteNesting(); // a file that leaves a quotation open doesn't change the next one's
    const bool sheetPushed = canHaveStyleSheet(id) && applyNodeStylesheet();
    if (id == ElementId::DocFragment && callback)
        reportFragment(this, *callback, lastPercent);

    initStyleFromParent();
    for (int i = 0; ldomNode* child = childAt(i); ++i)
        child->initNodeStylesRecursive(callback, lastPercent);

    if (sheetPushed)
        document()->styleSheet().restoreState();
}

void ldomElementBuilder::initNodeStyleOnBody()
{
    _isStyled = true;
    if (!_builtNode || !_document->hasDefaultStyle())
        return;
    _builtNode->initStyleFromParent();
    _budget.take(_document->styleSheet().takeCost());

    // Quotes nest in document order, so the pseudo-element behind the content must wait for it.
    for (int i = 0; ldomNode* child = _builtNode->childAt(i); ++i) {
        if (child->nameId() != ElementId::pseudoElem)
            continue;
        if (child->hasAttribute(AttributeId::Before)) {
            child->initStyleFromParent();
            countGeneratedText(child);
            child->chooseRenderingMethod();
        } else if (child->hasAttribute(AttributeId::After)) {
            _afterChildIndex = i;
        }
    }

    const StyleRecord& style = *_builtNode->style();
    _isHidden = _parentBuilder && (_parentBuilder->_isHidden || style.display == Display::None);
    _letterLook = letterLookOf(_builtNode);
    _isBlock = style.display >= Display::Block && style.display != Display::None;
    _canBeSplit = _document->hasBlockRenderingFlag(BRF_BOX_INLINE_BLOCKS) && // the older layout has none of those
                  (style.display == Display::TableCell || (_canBeSplit && canHoldBlocks(style.display)));
    if (style.display == Display::TableCell && isTableHuge(_parentBuilder))
        _budget.take(kCellOfHugeTableCost);
    const bool isInTable = isTablePart(style.display) || style.display == Display::Ruby; // which is laid out as one
    _tableDepth = (_parentBuilder ? _parentBuilder->_tableDepth : 0) + isInTable;
    if (isInTable && _tableDepth > kUsualTableDepth)
        _budget.take(uint64_t(_tableDepth - kUsualTableDepth) * kCostOfTableDepth);
    _textFlags = style.whiteSpace >= WhiteSpace::PreLine ? _textFlags | TF_PRE : _textFlags & ~TF_PRE;
}
