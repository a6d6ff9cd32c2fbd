// A document with what the view would give it, set in the fixed font: ten characters a line, five lines a page.
#pragma once

#include <string>

#include "render/pages/page_list.h"
#include "support/fixed_font.h"
#include "support/parsed_document.h"

struct SampleBook {
    explicit SampleBook(const char* css = "") { document->loadStyleSheetText(css, true); }

    void parse(std::string_view html) { parseHtmlInto(*document, html); }
    // True when that took a new layout.
    bool render(LVDocViewCallback* callback = nullptr)
    {
        const FontRef font = globalFontManager->findOrCreateFont(fontSize, 400, false, GenericFontFamily::Serif, {});
        return document->renderDocument(
            &pages, callback,
            {.width = width, .pageHeight = height, .showCover = hasCover, .font = font, .properties = settings});
    }
    ldomDocument* operator->() const { return document.get(); }
    std::vector<PageEntry> pageEntries() const { return {pages.begin(), pages.end()}; }

    std::unique_ptr<ldomDocument> document = emptyDocument();
    PropsHandle settings = createEmptyProps();
    PageList pages;
    int fontSize = 20;
    int width = 100;
    int height = 100;
    bool hasCover = false;
};

// "<p id='p0'>Line 0</p>" and so on: a line each.
inline std::string sampleParagraphs(int count)
{
    std::string html;
    for (int i = 0; i < count; ++i)
        html += "<p id='p" + std::to_string(i) + "'>Line " + std::to_string(i) + "</p>";
    return html;
}
