/*
 * Builds documents by running a parser over a text in memory, with a writer that turns the
 * parser's events into nodes. The functions that return a document start from emptyDocument and
 * pass it to the matching Into function, so both ways parse alike. xmlDump turns the resulting
 * tree back into text for comparison.
 */
#include "support/parsed_document.h"

#include "dom/build/html_filter.h"
#include "dom/xml_output.h"
#include "stream/parser/html_parser.h"
#include "support/texts.h"

namespace {

// Without detection, which would refuse a short text.
void parseUtf8(LVXMLParser&& parser)
{
    parser.selectEncoding(U"utf-8");
    parser.parseDocument();
}

} // namespace

std::unique_ptr<ldomDocument> emptyDocument()
{
    auto document = std::make_unique<ldomDocument>();
    document->registerBuiltinNames();
    return document;
}

void parseXmlInto(ldomDocument& document, std::string_view text)
{
    ldomDocumentWriter writer(&document);
    parseUtf8(LVXMLParser(streamOf(text), &writer, true, false));
}

void parseHtmlInto(ldomDocument& document, std::string_view text)
{
    // The parser drops what stands before a whole page.
    const std::string markup = text.starts_with('<') ? std::string(text) : "<!doctype html>" + std::string(text);
    // HTML goes through the filtering writer, unlike XML above, which takes the plain one and so
    // gets no implied elements.
    ldomDocumentWriterFilter writer(&document);
    parseUtf8(LVHTMLParser(streamOf(markup), &writer));
}

std::unique_ptr<ldomDocument> parseXml(std::string_view text)
{
    std::unique_ptr<ldomDocument> document = emptyDocument();
    parseXmlInto(*document, text);
    return document;
}

std::unique_ptr<ldomDocument> parseHtml(std::string_view text)
{
    std::unique_ptr<ldomDocument> document = emptyDocument();
    parseHtmlInto(*document, text);
    return document;
}

std::string xmlDump(ldomNode* node)
{
    // A missing node becomes a text of its own, so a comparison fails readably instead of
    // crashing.
    return node ? std::string(nodeTreeText(node).view()) : "(null)";
}

std::string xmlDump(ldomDocument& document)
{
    return xmlDump(document.rootElement());
}
