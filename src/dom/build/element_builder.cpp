#include "dom/build/element_builder.h"

#include <algorithm>

#include "core/book_budget.h"
#include "dom/document.h"
#include "dom/dom_versions.h"
#include "stream/encoding/ascii_chars.h"
#include "stream/parser/parser_callback.h"
#include "style/boxes/autoboxing.h"
#include "style/css/style_sheet.h"
#include "style/style_codes.h"
#include "style/style_record.h"

namespace {

// Sections that lie deeper have lost their end tags, and the path of each would take kilobytes.
constexpr int kMaxTocDepth = 64;

// In the budget: an element with its box and its style, a text without its characters.
constexpr uint64_t kElementCost = 32;
constexpr uint64_t kTextCost = 16;
constexpr uint64_t kTocEntryCost = 512;
constexpr uint64_t kGeneratedCharCost = 8; // it isn't stored, but laid out

// A paragraph is laid out in one piece, which takes many times its text. None of a usual book is longer.
constexpr size_t kMaxParagraph = 1024 * 1024;
constexpr uint64_t kUnsplitCharCost = 32; // beyond that

ldomNode* addElement(ldomNode& parent, uint16_t namespaceId, uint16_t nameId, bool beforeLast)
{
    return parent.addChildElement(beforeLast ? parent.childCount() - 1 : -1, namespaceId, nameId);
}

} // namespace

ldomElementBuilder::ldomElementBuilder(ldomDocument* document, BookBudget& budget, LetterCensus& letters,
                                       uint16_t namespaceId, uint16_t nameId, ldomElementBuilder* parent,
                                       bool beforeLast)
    : _parentBuilder(parent), _document(document), _budget(budget), _letters(letters),
      _builtNode(parent ? addElement(*parent->_builtNode, namespaceId, nameId, beforeLast) : document->rootElement()),
      _nameId(nameId)
{
    if (!parent)
        return;
    const ElementDefaultProps* defaults = _builtNode->elementDefaults();
    _budget.take(kElementCost + (parent->isInHugeParagraph() ? kLengthOfInlineElement * kUnsplitCharCost : 0));
    _depth = parent->_depth + 1;
    _lengthBefore = parent->_lengthBefore + parent->_paragraphLength;
    _canBeSplit = parent->_canBeSplit;
    _allowText = !defaults || defaults->allowText;
    _isMath = parent->_isMath || nameId == ElementId::math;
    _isHidden = parent->_isHidden;
    _textFlags = parent->_textFlags;
    if (defaults && defaults->whiteSpace >= WhiteSpace::PreLine)
        preserveWhiteSpace();
    if (nameId == ElementId::section) {
        _isSection = true;
        _rank = ++parent->_sectionCount;
    } else if (nameId == ElementId::body) {
        _rank = ++parent->_bodyCount;
    }
    if (document->requestedDomVersion() < kDomVersionHtmlBlocks)
        applyOldTextRules();
}

// Stored positions count the text nodes that these rules left.
void ldomElementBuilder::applyOldTextRules()
{
    using namespace ElementId;
    constexpr uint16_t kWithoutText[] = {hr, svg, output, section, ol, ul, dl};
    if (std::ranges::count(kWithoutText, _nameId))
        _allowText = false;
    if (_nameId == code)
        preserveWhiteSpace();
}

// A formula knows only the spaces that its elements make, and its source is indented as deep as a program's.
uint32_t ldomElementBuilder::textFlags() const
{
    return _isMath ? _textFlags | TF_NO_INDENTATION : _textFlags;
}

void ldomElementBuilder::preserveWhiteSpace()
{
    _textFlags |= TF_PRE;
}

void ldomElementBuilder::applyNodeStylesheet()
{
    if (_document->hasDefaultStyle() && !_stylesheetPushed)
        _stylesheetPushed = _builtNode->applyNodeStylesheet();
}

void ldomElementBuilder::addText(std::u32string_view text, bool beforeLast)
{
    const bool dropsWhiteSpace = _isBlock && !(_textFlags & TF_PRE);
    if (text.empty() || (dropsWhiteSpace && std::ranges::all_of(text, isWhitespace) && _builtNode->childCount() == 0))
        return;
    _budget.take(kTextCost + text.size() * (isInHugeParagraph() ? kUnsplitCharCost : 1));
    countText(text.size());
    if (_isStyled && !_isHidden)
        _letters.add(_letterLook, text.size());
    _builtNode->appendChildChars(text.data(), int(text.size()), beforeLast);
}

bool ldomElementBuilder::isInHugeParagraph() const
{
    return !_canBeSplit && !_isHidden && _lengthBefore + _paragraphLength > kMaxParagraph;
}

void ldomElementBuilder::countText(size_t length)
{
    _paragraphLength += length;
    _hasLongParagraph |= _paragraphLength > kMaxParagraph;
}

void ldomElementBuilder::countGeneratedText(const ldomNode* pseudoElement)
{
    const int length = pseudoElement->getContentPropertyText().length();
    const int lengthOfItems = pseudoElement->style()->content.length(); // thousands may give no text
    _budget.take(uint64_t(std::max(length, lengthOfItems)) * kGeneratedCharCost);
    countText(size_t(length));
}

void ldomElementBuilder::finish()
{
    addTocEntry();
    if (!_document->hasDefaultStyle())
        return;
    if (!_isStyled)
        initNodeStyleOnBody();
    if (_afterChildIndex != kNoChild)
        finishAfterChild();
    finishParagraph();
    _builtNode->chooseRenderingMethod(_parentBuilder && _parentBuilder->_isHidden);
    if (std::exchange(_stylesheetPushed, false))
        _document->styleSheet().restoreState();
}

// What is split into boxes is a block from then on, also when its style says that it stands in a line.
void ldomElementBuilder::finishParagraph()
{
    const bool isSplit = _hasLongParagraph && _canBeSplit && !_isHidden;
    if (isSplit)
        boxInPieces(_builtNode);
    if (_parentBuilder && _parentBuilder->_canBeSplit && (_isBlock || isSplit))
        _parentBuilder->_paragraphLength = 0;
    else if (_parentBuilder)
        _parentBuilder->countText(_paragraphLength + kLengthOfInlineElement);
}

// It is styled last, so that its quotation mark closes the level that the content has left open.
void ldomElementBuilder::finishAfterChild()
{
    if (_afterChildIndex != _builtNode->childCount() - 1)
        _builtNode->appendChildIndex(_builtNode->detachChildAt(_afterChildIndex)->nodeIndex());
    ldomNode* after = _builtNode->lastChildNode();
    after->initStyleFromParent();
    countGeneratedText(after);
    after->chooseRenderingMethod();
}

// -- the table of contents --------------------------------------------------------------------------------------------

void ldomElementBuilder::makeMainBody()
{
    _tocEntry = _document->toc();
}

void ldomElementBuilder::makeNotesBody()
{
    _isSection = true;
    _builtNode->assignAttribute(NamespaceId::none, AttributeId::NonLinear, U"");
}

void ldomElementBuilder::addTocEntry()
{
    if (!std::exchange(_isSection, false) || _depth > kMaxTocDepth)
        return;
    _parentBuilder->addTocEntry(); // a section ends after those inside it, but its entry must hold theirs
    TocEntry* parentEntry = _parentBuilder->_tocEntry;
    if (!parentEntry && _nameId == ElementId::body)
        parentEntry = _document->toc();
    if (parentEntry && _budget.take(kTocEntryCost + uint64_t(getPath().length()) * sizeof(Char32)))
        _tocEntry = parentEntry->addChild(sectionTitleText(_builtNode), ldomXPointerBase(_builtNode, 0), getPath());
}

const String32& ldomElementBuilder::getPath()
{
    if (_cachedPath.isEmpty() && _parentBuilder) {
        // Notes come as thousands of sections side by side: their ranks were counted as they came.
        const String32 step =
            _rank > 0 ? _builtNode->elementName() + U"[" + String32::fromInt(_rank) + U"]" : nodePathStep(_builtNode);
        _cachedPath = _parentBuilder->getPath() + U"/" + step;
    }
    return _cachedPath;
}
