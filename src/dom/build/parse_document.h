// Small files that are read as a whole tree and thrown away: skins, the package files of EPUB and office formats.
#pragma once

#include <memory>

#include "dom/tree/builtin_names.h"
#include "stream/stream.h"

class ldomDocument;

// A document without styles that knows the given names, if any. Null when the stream is null or holds no XML, and while
// too many documents are open.
std::unique_ptr<ldomDocument> parseXmlStreamToDocument(const LVStreamRef& stream,
                                                       const ElementNameEntry* elementNames = nullptr,
                                                       const NameEntry* attributeNames = nullptr,
                                                       const NameEntry* namespaceNames = nullptr);

// The same for HTML, which is repaired on the way. That takes the built-in names.
std::unique_ptr<ldomDocument> parseHtmlStreamToDocument(const LVStreamRef& stream,
                                                        const ElementNameEntry* elementNames = builtinElementNames,
                                                        const NameEntry* attributeNames = builtinAttributeNames,
                                                        const NameEntry* namespaceNames = builtinNamespaceNames);
