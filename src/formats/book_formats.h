// The ways from a book's bytes to a document: an importer for each packed format, a parser for each format of text.
// The view finds a book's format first, sets the document up for it, and then has it filled.
#pragma once

#include "core/doc_format.h"
#include "stream/container.h"

class LVDocViewCallback;
class ldomDocument;

enum class ImportResult {
    Done,
    Damaged,
    Protected,
    UnsupportedVariant,
};

struct BookImport {
    LVStreamRef stream;          // at its start
    ldomDocument& document;      // empty; its container is the one that openParts gave
    LVDocViewCallback* progress; // may be null
    bool headerOnly;             // title and authors are enough
};

struct BookFormat {
    // DocFormatNone for the books of others. It reads little; the stream's position is the caller's to restore.
    DocFormat (*recognise)(const LVStreamRef& stream);
    // Where the book's pictures, fonts and stylesheets are read from, also when it comes back from its cache file. Null
    // for a format that has no parts.
    LVContainerRef (*openParts)(const LVStreamRef& stream);
    ImportResult (*import)(const BookImport& book);
};

struct FoundFormat {
    const BookFormat* reader = nullptr; // null: nothing reads this book
    DocFormat id = DocFormatNone;
};

// Both leave the stream at its start. The packed formats are to be asked first.
FoundFormat findPackedFormat(const LVStreamRef& stream);
// A file that is named like a packed book and is none is never taken for text of last resort.
FoundFormat findTextFormat(const LVStreamRef& stream, const String32& fileName);

// By its extension, in any case.
bool isBookFileName(const String32& name);
