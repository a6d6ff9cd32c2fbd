#include "dom/build/document_writer.h"

#include <algorithm>
#include <cassert>
#include <cstdio>

#include "core/doc_format.h"
#include "core/doc_properties.h"
#include "core/fingerprint.h"
#include "core/log.h"
#include "core/paths.h"
#include "core/text/string_convert.h"
#include "core/translation/translator.h"
#include "dom/build/head_styles.h"
#include "dom/build/symbol_text.h"
#include "dom/document.h"
#include "dom/object_stream.h"
#include "render/mathml/math_building.h"
#include "stream/encoding/ascii_chars.h"
#include "stream/parser/format_parser.h"
#include "style/css/style_sheet.h"
#include "style/css/style_sheet_import.h"
#include "style/language/text_language.h"
#include "style/render_method.h"
#include "style/style_record.h"

namespace {

constexpr int kMaxAttributes = 1000;   // of an element: each is compared with those before it
constexpr uint64_t kObjectCost = 1024; // in the budget: the cache file keeps each in blocks of its own

// In the budget, besides the text: most values are shared, but each id is remembered with its place, and each style is
// parsed.
uint64_t costOfAttribute(uint16_t attributeId)
{
    const uint64_t more = attributeId == AttributeId::id ? 64 : attributeId == AttributeId::style ? 32 : 0;
    return sizeof(ldomAttributeEntry) + more;
}

bool isMissing(const Char32* name)
{
    return !name || !*name;
}

} // namespace

BookBudget budgetFor(const ldomDocument& document)
{
    const int size = document.docProps()->intOr(DocProperty::kPackedSize, 0);
    return size > 0 ? BookBudget(uint64_t(size)) : BookBudget();
}

bool isVoidElement(uint16_t nameId)
{
    switch (nameId) {
    case ElementId::area:
    case ElementId::base:
    case ElementId::basefont:
    case ElementId::bgsound:
    case ElementId::br:
    case ElementId::col:
    case ElementId::embed:
    case ElementId::frame:
    case ElementId::hr:
    case ElementId::img:
    case ElementId::input:
    case ElementId::keygen:
    case ElementId::link:
    case ElementId::meta:
    case ElementId::param:
    case ElementId::source:
    case ElementId::track:
    case ElementId::wbr:
        return true;
    default:
        return false;
    }
}

ldomDocumentWriter::ldomDocumentWriter(ldomDocument* document, bool headerOnly)
    : _document(document), _budget(budgetFor(*document)), _headerOnly(headerOnly)
{
    _document->setBuilding(true);
    if (_document->hasDefaultStyle()) {
        TextLanguageManager::resetQuoteNesting();
        _document->rootElement()->initStyleFromParent();
        _document->rootElement()->assignRenderMethod(RenderMethod::block);
    }
}

// A document without styles stays marked as being built: its formulas are set up when it gets them.
ldomDocumentWriter::~ldomDocumentWriter()
{
    ldomDocumentWriter::OnParseEnd();
    if (_document->hasDefaultStyle()) {
        finishStyles();
        _document->setBuilding(false);
    }
}

void ldomDocumentWriter::finishStyles()
{
    for (; _stylesheetsPushed > 0; --_stylesheetsPushed)
        _document->styleSheet().restoreState();
    ldomNode* root = _document->rootElement();
    root->initStyleFromParent();
    root->lookupStyleAndFont();
    if (_document->renderBoxStorage().chunkCount() > 0) // selectors have kept their results there
        root->resetRenderBoxesRecursive();

    bool needsRestyle = _letters.settle(*_document);
    if (_document->stylesReinitNeeded()) {
        std::puts("ZRE: document loaded, but styles re-init needed (cause: peculiar CSS pseudoclasses met)");
        _document->setStylesReinitNeeded(false);
        needsRestyle |= _document->takeUnsettledStyles(); // outside the files that were joined, or there are none
        needsRestyle = needsRestyle || !restyleFiles();
    }
    _document->updateRenderContext();
    _document->logMemoryUsage();
    if (needsRestyle)
        _document->forceRestyle();
}

// Elements that were styled before what follows them stand only in these. False when a file itself is displayed in
// another way now: that changes the boxes around it.
bool ldomDocumentWriter::restyleFiles()
{
    const auto placingOf = [](const ldomNode& file) { return std::pair(file.style()->display, file.hasFloatStyle()); };
    for (ldomNode* file : _unsettledFiles) {
        const auto oldPlacing = placingOf(*file);
        file->visitElements([this](ldomNode* element) { // boxes take after what they hold
            _document->releaseNodeStyleIndex(element->nodeIndex());
        });
        file->restyleSubtree(nullptr);
        if (placingOf(*file) != oldPlacing)
            return false;
        file->chooseRenderingMethodsRecursive();
    }
    return true;
}

// -- the stack of open elements ---------------------------------------------------------------------------------------

void ldomDocumentWriter::OnParseStart(LVFileFormatParser* parser)
{
    LVXMLParserCallback::OnParseStart(parser);
    _stopElementId = _headerOnly ? _document->elementIdForName(U"description") : 0;
    openRoot();
}

void ldomDocumentWriter::OnParseEnd()
{
    while (_current)
        closeCurrent();
}

void ldomDocumentWriter::openRoot()
{
    if (!_current)
        _current = &_openElements.emplace_back(_document, _budget, _letters, NamespaceId::none, 0, nullptr, false);
}

// XHTML forgets the end tags of pictures and rules, which would swallow the rest of their paragraph. A line break shows
// what it holds, and stored positions lead there.
void ldomDocumentWriter::closeUnendedElement()
{
    if (isVoidElement(currentId()) && currentId() != ElementId::br && currentId() != ElementId::wbr)
        ldomDocumentWriter::OnTagClose(nullptr, nullptr, true);
}

ldomNode* ldomDocumentWriter::pushElement(const Char32* prefix, uint16_t nameId, bool beforeLast)
{
    openRoot();
    while (_current->depth() >= kMaxDepth)
        closeCurrent();
    if (nameId == ElementId::body && currentId() == ElementId::DocFragment)
        _current->applyNodeStylesheet();

    _current =
        &_openElements.emplace_back(_document, _budget, _letters, namespaceId(prefix), nameId, _current, beforeLast);
    _callbackFlags = _current->textFlags();
    if (nameId == ElementId::body)
        assignBodyRole();
    return currentNode();
}

// A FictionBook keeps its notes in further bodies.
void ldomDocumentWriter::assignBodyRole()
{
    if (std::exchange(_firstBodyPending, false)) {
        _current->makeMainBody();
        return;
    }
    const int format = _document->docProps()->intOr(DocProperty::kFormatId, 0);
    if (format == DocFormatFb2 || format == DocFormatFb3)
        _current->makeNotesBody();
}

// Finishing may still change the children, so the element is stored only afterwards.
void ldomDocumentWriter::closeCurrent()
{
    assert(_current == &_openElements.back());
    _current->finish();
    showTextInSymbols(*_current->builtNode());
    _current->builtNode()->makePersistent();
    if (currentId() == ElementId::DocFragment) {
        TextLanguageManager::resetQuoteNesting();
        if (_document->takeUnsettledStyles())
            _unsettledFiles.push_back(_current->builtNode());
    }
    _current = _current->parentBuilder();
    _openElements.pop_back();
}

void ldomDocumentWriter::popUpTo(const ldomElementBuilder* record)
{
    for (bool isClosed = !record; !isClosed; closeCurrent())
        isClosed = _current == record;
}

void ldomDocumentWriter::popElementsUpTo(uint16_t nameId)
{
    const ldomElementBuilder* record = _current;
    while (record && record->nameId() != nameId)
        record = record->parentBuilder();
    popUpTo(record);
}

bool ldomDocumentWriter::isInHeadElement(uint16_t nameId) const
{
    return currentId() == nameId && _current->parentBuilder()->nameId() == ElementId::head;
}

// Layout relies on the shape of the boxes that it makes itself: a tag that bears such a name is an unknown element.
// Only the boxes of formulas are written as tags.
uint16_t ldomDocumentWriter::elementIdForTag(const Char32* name) const
{
    const uint16_t nameId = _document->elementIdForName(name);
    const bool isGenerated = isBoxElementId(nameId) || nameId == ElementId::pseudoElem;
    if (!isGenerated || (nameId == ElementId::mathBox && isInMath()))
        return nameId;
    String32 ordinaryName = name;
    ordinaryName.toLowerCase();
    return _document->elementIdForName(ordinaryName.data());
}

uint16_t ldomDocumentWriter::namespaceId(const Char32* prefix) const
{
    return isMissing(prefix) ? uint16_t(NamespaceId::none) : _document->namespaceIdForName(prefix);
}

// -- start tags -------------------------------------------------------------------------------------------------------

ldomNode* ldomDocumentWriter::OnTagOpen(const Char32* prefix, const Char32* name)
{
    if (hasEnded())
        return nullptr;
    closeUnendedElement();
    const uint16_t nameId = elementIdForTag(name);
    beforeStartTag(nameId);
    return pushElement(prefix, nameId, false);
}

void ldomDocumentWriter::beforeStartTag(uint16_t nameId)
{
    if (isInMath())
        mathmlFixupOnWriterEvent(&_mathmlSkipNext, this, MATHML_CHILD_OPEN, nameId);
}

void ldomDocumentWriter::OnTagAttribute(const Char32* prefix, const Char32* name, const Char32* value)
{
    if (!_current || currentNode()->attributeCount() >= kMaxAttributes)
        return;
    const Char32* text = value ? value : U"";
    const String32 pictureName = storePictureOfUrl(text);
    if (!pictureName.isEmpty())
        text = pictureName.data();
    const uint16_t attributeId = isMissing(name) ? 0 : _document->attributeIdForName(name);
    if (!_budget.take(costOfAttribute(attributeId) + std::u32string_view(text).size()))
        return;
    currentNode()->assignAttribute(namespaceId(prefix), attributeId, text);
}

// A picture within the page costs no more than one in a file when it is kept as one. Empty when the text is no such
// picture, or a small one.
String32 ldomDocumentWriter::storePictureOfUrl(std::u32string_view url)
{
    constexpr size_t kMinLength = 4096; // of the URL; the cache file keeps each picture in a block of its own
    const std::vector<uint8_t> bytes = url.size() < kMinLength ? std::vector<uint8_t>() : pictureBytesOfUrl(url);
    if (bytes.empty())
        return {};

    Fingerprint content;
    for (const uint8_t byte : bytes)
        content.add(byte);
    const String32 name = String32(kBlobNamePrefix) + String32::fromUInt64(content.bits);
    const bool isStored = _document->blobCache().getBlob(name) || OnBinaryObject(name, bytes.data(), int(bytes.size()));
    return isStored ? name : String32();
}

void ldomDocumentWriter::OnTagBody()
{
    if (!_current)
        return;
    if (currentId() == ElementId::body && !(_headStyleText.isEmpty() && _stylesheetLinks.isEmpty()))
        completeBodyWithHeadStyles();
    else
        completeStartTag();
}

void ldomDocumentWriter::completeStartTag()
{
    if (isInMath())
        mathmlFixupOnWriterEvent(&_mathmlSkipNext, this, MATHML_BODY_START, 0);
    _current->initNodeStyleOnBody();
    if (currentId() == ElementId::math && _current->isHidden())
        _current->leaveMath();
    _callbackFlags = _current->textFlags();

    if (isInMath())
        mathmlFixupOnWriterEvent(&_mathmlSkipNext, this, MATHML_BODY_END, 0);
}

// -- end tags ---------------------------------------------------------------------------------------------------------

void ldomDocumentWriter::OnTagClose(const Char32* /*prefix*/, const Char32* name, bool /*selfClosing*/)
{
    if (!_current)
        return;
    const uint16_t nameId = closingId(name);
    beforeEndTag(nameId);
    popElementsUpTo(nameId);
    afterEndTag(nameId);

    const bool endsFb2Stylesheet = nameId == ElementId::stylesheet && currentId() == ElementId::FictionBook;
    if (endsFb2Stylesheet && _stylesheetsPushed == 0 && pushBookStylesheet())
        _document->applyDocumentStyleSheet();
}

// An end tag without a name closes the current element.
uint16_t ldomDocumentWriter::closingId(const Char32* name) const
{
    return isMissing(name) ? currentId() : elementIdForTag(name);
}

void ldomDocumentWriter::beforeEndTag(uint16_t nameId)
{
    if (nameId == ElementId::link && isInHeadElement(nameId))
        noteStylesheetLink();
    if (isInMath())
        mathmlFixupOnWriterEvent(&_mathmlSkipNext, this, MATHML_TAG_CLOSE, nameId);
}

void ldomDocumentWriter::afterEndTag(uint16_t nameId)
{
    if (isInMath())
        mathmlFixupOnWriterEvent(&_mathmlSkipNext, this, MATHML_AFTER_CLOSE, nameId);
    if (_current)
        _callbackFlags = _current->textFlags();
    if (_headerOnly && nameId == _stopElementId && _parser)
        _parser->requestStop();
}

// -- text and other content -------------------------------------------------------------------------------------------

void ldomDocumentWriter::OnTextData(const Char32* chars, int length, uint32_t flags)
{
    const std::u32string_view text(chars, size_t(length));
    if (hasEnded() || !_current || captureHeadStyle(text) || isDroppedWhiteSpace(text, flags))
        return;
    if (!std::ranges::all_of(text, isWhitespace))
        closeUnendedElement();
    if (isInMath())
        addMathText(text);
    else if (_current->allowsText())
        _current->addText(text);
}

// In preformatted content only such white space counts as the sender knew to be preformatted.
bool ldomDocumentWriter::isDroppedWhiteSpace(std::u32string_view text, uint32_t flags) const
{
    return (_callbackFlags & TF_PRE) && !(flags & TF_PRE) && std::ranges::all_of(text, isWhitespace);
}

void ldomDocumentWriter::addMathText(std::u32string_view text)
{
    const String32 kept = mathmlTextFor(*_current, text.data(), int(text.size()));
    if (kept.isEmpty())
        return;
    mathmlFixupOnWriterEvent(&_mathmlSkipNext, this, MATHML_CHILD_OPEN, 0);
    _current->addText(kept.view());
}

bool ldomDocumentWriter::OnBinaryObject(const String32& name, const uint8_t* bytes, int size)
{
    return _budget.take(kObjectCost + uint64_t(std::max(size, 0))) && _document->addBlob(bytes, size, name);
}

void ldomDocumentWriter::OnDocumentProperty(const Char8* name, const Char8* value)
{
    _document->docProps()->putCharsText(name, value);
}

// -- the end of a book that grows without measure ---------------------------------------------------------------------

bool ldomDocumentWriter::hasEnded()
{
    if (!_hasEnded && _budget.isSpent())
        endBook();
    return _hasEnded;
}

void ldomDocumentWriter::endBook()
{
    _hasEnded = true;
    ZRLog::writeError("The book unpacks to more than the reader can hold: the rest is left out");
    while (_current && currentId() != ElementId::body && currentId() != ElementId::section)
        closeCurrent();
    if (_current) {
        pushElement(U"", ElementId::p, false);
        completeStartTag();
        _current->addText(translateToString32(kBookIsTooLarge).view());
    }
    while (_current)
        closeCurrent();
    if (_parser)
        _parser->requestStop();
}

// -- the styles of an HTML head ---------------------------------------------------------------------------------------

bool ldomDocumentWriter::captureHeadStyle(std::u32string_view text)
{
    if (!isInHeadElement(ElementId::style))
        return false;
    if (_budget.take(text.size()))
        _headStyleText.append(text);
    return true;
}

void ldomDocumentWriter::noteStylesheetLink()
{
    const ldomNode* link = currentNode();
    if (!isStylesheetRelation(link->attributeValue(AttributeId::rel)) ||
        !isCssType(link->attributeValue(AttributeId::type)))
        return;
    const String32 path = LVJoinRelativePath(_document->codeBase(), link->attributeValue(AttributeId::href));
    ZRLog::writeDebug("Internal stylesheet file: %s", string32ToUtf8(path).data());
    _stylesheetLinks.add(path);
}

// They become the body's first child, where every later restyle finds them.
void ldomDocumentWriter::completeBodyWithHeadStyles()
{
    const String32 css = stylesheetWithImports(_stylesheetLinks, _headStyleText);
    _stylesheetLinks.clear();
    _headStyleText.clear();
    if (pushBookStylesheet()) {
        StyleSheetImportContext(_document).parseWithImports(String32(), css);
        _document->applyDocumentStyleSheet();
        if (ldomNode* frame = currentNode()->parentNode(); frame && frame->nameId() == ElementId::html)
            frame->initStyleFromParent(); // it was styled before these rules were known
    }
    completeStartTag();

    OnTagOpenBare(U"", U"stylesheet");
    OnTextData(css.data(), css.length(), 0);
    OnTagClose(U"", U"stylesheet", false);
    ZRLog::writeTrace("added BODY>stylesheet child element with HEAD>STYLE&LINKS content");
}

// Makes room for rules of the book that hold to the end of the building. False when nothing would use them.
bool ldomDocumentWriter::pushBookStylesheet()
{
    if (!_document->hasDefaultStyle() || !_document->docFlag(DOC_FLAG_ENABLE_INTERNAL_STYLES))
        return false;
    _document->styleSheet().saveState();
    ++_stylesheetsPushed;
    return true;
}
