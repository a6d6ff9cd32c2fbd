/*
 * Builds a document from markup and CSS in the order the engine needs: flags, stylesheet and
 * render properties first, then the parser, and a second styling pass if the parser left the root
 * without a style. Lookups by id and layout work on that one document, and layOut() refills the
 * page list that pages() returns.
 */
#include "support/styled_document.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "style/css/style_sheet.h"
#include "style/language/text_language.h"
#include "support/parsed_document.h"
#include "support/texts.h"

namespace {

// Indexed by the value of the rendering method, so the order must be that of its enumeration.
constexpr const char* kMethodNames[] = {"hidden", "killed", "block", "final", "inline",  "table",
                                        "group",  "head",   "foot",  "row",   "columns", "column"};

} // namespace

StyledDocument::StyledDocument(std::string_view markup, const std::string& css, StyledDocumentOptions options)
    : _options(std::move(options)), _properties(new ZRPropContainer), _document(emptyDocument())
{
    // All of this comes before parsing, because elements are styled and boxed while they are
    // built.
    _document->setBlockRenderingFlags(_options.blockRenderingFlags);
    _document->setRequestedDomVersion(_options.domVersion);
    _document->setDocFlags(_options.docFlags);
    _document->setContainer(_options.container);
    _document->loadStyleSheetText(css.c_str(), true);
    _document->setRenderProps(_options.width, _options.pageHeight, _fonts.font(_options.fontSize), _properties);

    if (_options.isXml)
        parseXmlInto(*_document, markup);
    else
        parseHtmlInto(*_document, markup);

    // The writer drops all styles when some depend on what came later.
    if (!_document->rootElement()->style())
        restyle();
}

ldomNode* StyledDocument::byId(std::string_view id) const
{
    // The converted id is a temporary that lives until the call is over.
    ldomNode* element = _document->elementById(text32(id).data());
    if (!element) {
        ADD_FAILURE() << "no element has the id " << id << " in " << xmlDump(*_document);
        // Callers dereference the result at once, so there is no way to go on without an element.
        std::abort();
    }
    return element;
}

ldomNode* StyledDocument::body() const
{
    ldomNode* root = _document->rootElement();
    ldomNode* node = root;
    while (node->nameId() != ElementId::body) {
        // Steps `node` on in document order; false means that the subtree of the root has no
        // further node.
        if (!ldomNode::nextInSubtree(node, root))
            return nullptr;
    }
    return node;
}

void StyledDocument::restyle()
{
    ldomNode* root = _document->rootElement();
    _document->forceRestyle();
    // Old boxes go before the new styles are computed, and new ones are made after that.
    root->resetRenderBoxesRecursive();
    TextLanguageManager::resetQuoteNesting();

    // Rules that the document brings itself are applied between saving and restoring, so they do
    // not pile up when this runs again.
    _document->styleSheet().saveState();
    _document->applyDocumentStyleSheet();
    root->restyleSubtree(nullptr);
    _document->styleSheet().restoreState();

    root->chooseRenderingMethodsRecursive();
    _document->updateRenderContext();
}

const PageList& StyledDocument::layOut()
{
    _document->renderDocument(&_pages, nullptr,
                              {.width = _options.width,
                               .pageHeight = _options.pageHeight,
                               .font = _fonts.font(_options.fontSize),
                               .properties = _properties});
    // A reference to the member: the next layout changes what an earlier caller holds.
    return _pages;
}

const PageList& StyledDocument::layOut(int width, int pageHeight)
{
    // Kept in the options, so a later layOut() without arguments uses this size too.
    _options.width = width;
    _options.pageHeight = pageHeight;
    return layOut();
}

Rect StyledDocument::rectOf(std::string_view id) const
{
    Rect rect;
    byId(id)->computeAbsoluteRect(rect);
    return rect;
}

std::string boxOutline(const ldomNode* node)
{
    if (node->isText())
        return "'" + utf8(node->textContent()) + "'";
    std::string outline = utf8(node->elementName());
    if (node->hasAttribute(AttributeId::T))
        outline += "/" + utf8(node->attributeValue(AttributeId::T));
    outline += std::string(":") + kMethodNames[size_t(node->renderMethod())];
    // The first child opens the bracket and later ones follow a space: a div with two paragraphs
    // gives div:block[p:final['a'] p:final['b']].
    for (int i = 0; i < node->childCount(); ++i)
        outline += (i == 0 ? "[" : " ") + boxOutline(node->childAt(i));
    return node->childCount() > 0 ? outline + "]" : outline;
}
