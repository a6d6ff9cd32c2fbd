// Documents for tests, made from markup. They have the built-in names and no styles.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "dom/document.h"

std::unique_ptr<ldomDocument> emptyDocument();

// The text is UTF-8 and needs no declaration. HTML gets its implied elements: "<p>a" is html/body/p.
std::unique_ptr<ldomDocument> parseXml(std::string_view text);
std::unique_ptr<ldomDocument> parseHtml(std::string_view text);

// The same into a document that the test has prepared: a DOM version, properties, a default style.
void parseXmlInto(ldomDocument& document, std::string_view text);
void parseHtmlInto(ldomDocument& document, std::string_view text);

// The tree on one line, without declaration and root: <p class="a">text<br/></p>
std::string xmlDump(ldomDocument& document);
std::string xmlDump(ldomNode* node);
inline std::string xmlDump(const std::unique_ptr<ldomDocument>& document)
{
    return xmlDump(*document);
}
