/*
 * Reads a whole stream into a standalone DOM tree. Each public function hands its own parse
 * function to parseToDocument, which creates the document, registers the names and runs that
 * function. There the parser reads the stream and sends what it finds to a writer, which builds
 * the tree. The names have to be registered before the writer exists.
 */
#include "dom/build/parse_document.h"

#include "dom/build/html_filter.h"
#include "dom/document.h"
#include "stream/parser/html_parser.h"

namespace {

// The writer is gone when this returns, and so the document complete.
using ParseInto = bool (*)(ldomDocument& document, const LVStreamRef& stream);

bool parseXmlInto(ldomDocument& document, const LVStreamRef& stream)
{
    // Locals go in reverse order, so the parser is destroyed before the writer whose address it
    // holds.
    ldomDocumentWriter writer(&document);
    LVXMLParser parser(stream, &writer, true, false);
    return parser.detectFormat() && parser.parseDocument();
}

bool parseHtmlInto(ldomDocument& document, const LVStreamRef& stream)
{
    // The filter's rules compare element numbers such as ElementId::p, so the registered names
    // must carry the built-in numbers.
    ldomDocumentWriterFilter writer(&document);
    LVHTMLParser parser(stream, &writer);
    return parser.detectFormat() && parser.parseDocument();
}

std::unique_ptr<ldomDocument> parseToDocument(ParseInto parseInto, const LVStreamRef& stream,
                                              const ElementNameEntry* elementNames, const NameEntry* attributeNames,
                                              const NameEntry* namespaceNames)
{
    if (stream.isNull() || !ldomDocument::canCreate())
        return nullptr;
    auto document = std::make_unique<ldomDocument>();
    document->setDocFlags(0);
    document->registerElementNames(elementNames);
    document->registerAttributeNames(attributeNames);
    document->registerNamespaceNames(namespaceNames);
    // On failure the unique_ptr destroys the half-built document instead of handing it out.
    return parseInto(*document, stream) ? std::move(document) : nullptr;
}

} // namespace

std::unique_ptr<ldomDocument> parseXmlStreamToDocument(const LVStreamRef& stream, const ElementNameEntry* elementNames,
                                                       const NameEntry* attributeNames, const NameEntry* namespaceNames)
{
    return parseToDocument(parseXmlInto, stream, elementNames, attributeNames, namespaceNames);
}

std::unique_ptr<ldomDocument> parseHtmlStreamToDocument(const LVStreamRef& stream, const ElementNameEntry* elementNames,
                                                        const NameEntry* attributeNames,
                                                        const NameEntry* namespaceNames)
{
    return parseToDocument(parseHtmlInto, stream, elementNames, attributeNames, namespaceNames);
}
