// A view that sets its pages as the reader does with the settings it is shipped with: the installed stylesheets, fonts
// and hyphenation, a header, 8 bits of gray. For instruments, harnesses and tests, which have no window around it.
#pragma once

#include <string>

#include "view/doc_view.h"

// Makes the font manager and lists the hyphenation dictionaries, unless they are there.
void setUpEngine();

class BookViewer : public LVDocViewCallback {
public:
    explicit BookViewer(int width = 1072, int height = 1448, int fontSize = 33);

    bool open(const std::string& path);
    bool open(const LVStreamRef& stream, const String32& name) { return view.LoadDocument(stream, name); }

    // All that is shown, a paragraph a line, a list item with its marker; UTF-8.
    std::string visibleText();

    LVDocView view;
    String32 failure; // why the last book did not open
    String32 outsideLink;

private:
    void OnLoadFileFormatDetected(int formatId) override;
    void OnLoadFileFailed(const String32& message) override { failure = message; }
    void OnOutsideLink(const String32& link, ldomNode*) override { outsideLink = link; }
};
