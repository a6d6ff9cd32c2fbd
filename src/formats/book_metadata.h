// What a book says of itself, on its way into the document's properties.
#pragma once

#include "core/text/string_classes.h"
#include "stream/stream.h"

class ldomDocument;

struct BookMetadata {
    void addAuthor(const String32& author);
    void addKeyword(const String32& keyword);
    void readDublinCore(const LVStreamRef& stream); // the title, creator, language and description in an XML file
    void writeTo(ldomDocument& document) const;     // all that is not empty

    String32 title;
    String32 authors;
    String32 language;
    String32 description;
    String32 keywords;
    String32 seriesName;
    String32 seriesNumber;
    String32 coverFile; // among the book's parts
};
