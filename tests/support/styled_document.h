// Markup and CSS as a styled document for tests, and on request as a laid-out one with its pages.
// It is set in the fixed font (fixed_font.h), whose manager is the global one while the document lives. No stylesheet
// but the given one applies, so elements have their built-in display and no margins.
//
//     StyledDocument book("<p id='a'>one two</p>", "p { margin: 10px }");
//     book.layOut(200, 100);
//     EXPECT_EQ(book.rectOf("a"), (Rect{10, 10, 190, 30}));
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "dom/document.h"
#include "render/pages/page_list.h"
#include "style/block_rendering_flags.h"
#include "style/render_method.h"
#include "style/style_record.h"
#include "support/fixed_font.h"

struct StyledDocumentOptions {
    int width = 200;
    int pageHeight = 100;
    int fontSize = 20; // characters of 10 x 20
    uint32_t blockRenderingFlags = BRF_FULL_FEATURED;
    uint32_t domVersion = kCurrentDomVersion;
    uint32_t docFlags = DOC_FLAG_DEFAULTS;
    bool isXml = false; // taken as it is written: no html and body are implied, and no tag is closed or moved
    LVContainerRef container = {};
};

class StyledDocument {
public:
    // The elements are styled and boxed while they are built. `css` is the application's stylesheet.
    explicit StyledDocument(std::string_view markup, const std::string& css = {}, StyledDocumentOptions options = {});

    ldomDocument& document() const { return *_document; }
    ldomDocument* operator->() const { return _document.get(); }
    FixedFontManager& fonts() { return _fonts; }

    ldomNode* byId(std::string_view id) const; // fails the test and aborts when there is none
    ldomNode* body() const;                    // the first one
    const StyleRecord& styleOf(std::string_view id) const { return *byId(id)->style(); }

    // Styles and boxes the whole tree again, as a changed setting would have it done.
    void restyle();

    const PageList& layOut(); // at the size given last
    const PageList& layOut(int width, int pageHeight);
    const PageList& pages() const { return _pages; }
    Rect rectOf(std::string_view id) const; // of its box, in document coordinates

private:
    FixedFontManager _fonts;
    StyledDocumentOptions _options;
    PropsHandle _properties;
    std::unique_ptr<ldomDocument> _document;
    PageList _pages;
};

// A subtree with its rendering methods, and the "T" of boxes: div:block[autoBoxing:final['text'] p:final].
std::string boxOutline(const ldomNode* node);
