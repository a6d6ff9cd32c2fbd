// A book that a test has made in memory, opened as the reader opens it, and what a reader would find in it.
#pragma once

#include <gtest/gtest.h>

#include "bench/support/book_viewer.h"
#include "dom/document.h"
#include "support/texts.h"

// Three by two pixels.
inline const std::string kSmallGif("GIF89a\3\0\2\0\x80\0\0\0\0\0\xFF\xFF\xFF,\0\0\0\0\3\0\2\0\0\2\2\x84\x5F\0;", 35);

class OpenedBook : public BookViewer {
public:
    explicit OpenedBook(const std::string& bytes, const Char32* name = U"book")
        : BookViewer(600, 800, 24), isOpen(open(streamOf(bytes, name), name))
    {
        view.checkRender();
    }

    std::string property(const Char8* name) { return utf8(view.docProps()->textOr(name, "")); }
    std::string pageText(int index) { return trimmed(view.pageText(index)); }

    // "title@page", counted from 0, and the entries below it in brackets.
    std::string contents() { return contentsBelow(*view.document()->toc()); }

    // The page that each link leads to, -1 for none.
    std::vector<int> linkedPages()
    {
        std::vector<int> pages;
        view.document()->rootElement()->visitElements([&](ldomNode* element) {
            if (element->nameId() != ElementId::a || !element->hasAttribute(AttributeId::href))
                return;
            view.jumpToPage(0);
            pages.push_back(view.goLink(element->attributeValue(AttributeId::href)) ? view.currentPageIndex() : -1);
        });
        return pages;
    }

    // Of each picture, 0 for one that doesn't open.
    std::vector<int> pictureWidths()
    {
        std::vector<int> widths;
        view.document()->rootElement()->visitElements([&](ldomNode* element) {
            if (element->nameId() != ElementId::img && element->nameId() != ElementId::image)
                return;
            const ImageSourceRef image = element->openImageSource();
            widths.push_back(image ? image->imageWidth() : 0);
        });
        return widths;
    }

    const bool isOpen;

private:
    static std::string trimmed(String32 text)
    {
        text.compactSpaces(false, false, false);
        return utf8(text);
    }

    std::string contentsBelow(TocEntry& parent)
    {
        std::string text;
        for (TocEntry* entry : parent.children()) {
            view.jumpToY(entry->documentY());
            text += (text.empty() ? "" : " ") + utf8(entry->name()) + "@" + std::to_string(view.currentPageIndex());
            if (entry->childCount() > 0)
                text += " [" + contentsBelow(*entry) + "]";
        }
        return text;
    }
};
