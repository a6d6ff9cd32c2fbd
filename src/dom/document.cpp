/*
 * Makes, copies and ends a document and holds its small services: warnings, and the dropping of
 * styles, layout and cached pictures and fonts. A document enters the registry of ldomNode while
 * it is made and leaves it in the destructor. What is dropped here isn't made anew here; clearing
 * _isRendered leaves that to a later layout.
 */
#include "dom/document.h"

#include <algorithm>
#include <cstdio>

#include "core/doc_properties.h"
#include "core/fatal_error.h"
#include "dom/place/range.h"
#include "graphics/fonts/font_manager.h"
#include "render/text/formatted_text_cache.h"
#include "render/text/list_marker.h"
#include "style/css/style_sheet.h"
#include "style/style_record.h"

// The registry comes first, as the root is already a node that must find its document.
ldomDocument::ldomDocument() : _selections(std::make_unique<ldomXRangeList>())
{
    enterRegistry();
    allocElement(nullptr, NamespaceId::none, 0)->makePersistent();
}

ldomDocument::ldomDocument(const ldomDocument& other)
    : lxmlDocBase(other), _selections(std::make_unique<ldomXRangeList>()), _container(other._container),
      _defaultStyle(other._defaultStyle), _defaultFont(other._defaultFont),
      _renderPropsDocFlags(other._renderPropsDocFlags), _pageWidth(other._pageWidth), _pageHeight(other._pageHeight)
{
    enterRegistry();
}

ldomDocument::~ldomDocument()
{
    // The cache file is completed first, while the nodes are there and still find their document
    // through the registry; leaving it comes last.
    closeCacheFile();
    dropEmbeddedFonts();
    ldomNode::unregisterDocument(this);
}

bool ldomDocument::canCreate()
{
    return std::find(documentRegistry.begin(), documentRegistry.end(), nullptr) != documentRegistry.end();
}

// Without a place of its own, the document's nodes would take another document for theirs.
void ldomDocument::enterRegistry()
{
    _registryIndex = ldomNode::registerDocument(this);
    if (_registryIndex < 0)
        raiseFatalError(-1, "Too many open documents");
}

bool ldomDocument::addBlob(const uint8_t* data, int size, const String32& name)
{
    markChanged();
    return _blobCache.addBlob(data, size, name);
}

String32 ldomDocument::codeBase() const
{
    return docProps()->textOr(DocProperty::kCodeBase, "");
}

void ldomDocument::warnOnce(const char* message, int number)
{
    // Number 3 gives the bit with value 4. A number outside 1 to 32 gives 0, which the test never
    // finds set, so such a warning is printed each time.
    const uint32_t bit = number >= 1 && number <= 32 ? 1u << (number - 1) : 0;
    if (_printedWarnings & bit)
        return;
    _printedWarnings |= bit;
    printf("ZRE WARNING: %s\n", message);
}

void ldomDocument::forceRestyle()
{
    zeroAllNodeStyles();
    _renderContext.styleHash = 0;
    _isRendered = false;
}

void ldomDocument::dropRenderCaches()
{
    formattedTextCache().clear();
    _isRendered = false;
    _objectImages.clear();
    _embeddedFonts.clear();
    dropEmbeddedFonts();
}

void ldomDocument::releaseUnusedFonts()
{
    if (globalFontManager)
        globalFontManager->collectGarbage();
}

void ldomDocument::clearNodeAuxData()
{
    _listMarkerWidths.clear();
}
