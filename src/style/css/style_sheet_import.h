// Stylesheets that come from files and import others: the application's own, and those in a book's container.
#pragma once

#include <vector>

#include "core/text/string_classes.h"

class ldomDocument;
struct ParsedStyleSheet;

// Reads one "@import" rule. Without one the cursor stays and `url` is empty.
bool parseImportRule(const Char8*& cursor, String8& url);

// A stylesheet of the application as UTF-8, with the file that it imports first in place of that rule. False when the
// file can't be opened or nothing is in it.
bool readStyleSheetFile(const String32& path, String8& text);

// One load of a book's styles into the document's stylesheet. Imports neither go round in circles nor nest without end.
// Both functions are true when the stylesheet holds any rule afterwards.
class StyleSheetImportContext {
public:
    explicit StyleSheetImportContext(ldomDocument* document);

    bool importFile(const String32& path); // in the document's container; false when it is missing or empty
    bool parseWithImports(const String32& codeBase, const String32& text); // false for an empty text

private:
    bool addWithImports(const ParsedStyleSheet& sheet);

    ldomDocument* _document;
    std::vector<String32> _chain; // the files being imported right now
    int _depth = 0;
    int _importCount = 0;
    size_t _room; // for selectors; those of a file count from its parsing on
};
