// A book's stylesheet, parsed and applied to every element of a small tree; also as a style attribute.
#include "dom/document.h"
#include "harness.h"
#include "style/css/content_property.h"
#include "style/css/style_declaration.h"
#include "style/css/style_sheet.h"
#include "style/css/style_sheet_import.h"
#include "style/style_record.h"

namespace {

// Adds four elements to the parent and, while levels remain, four to each of those: two levels
// make 4 + 16 = 20, besides the pseudo-elements. The repeated names and shared classes give
// sibling and class selectors something to match.
void addChildren(ldomNode* parent, int levels)
{
    for (const uint16_t name : {ElementId::p, ElementId::autoBoxing, ElementId::div, ElementId::p}) {
        ldomNode* child = parent->appendChildElement(name);
        child->assignAttribute(NamespaceId::none, AttributeId::classAttribute, U"a b");
        child->assignAttribute(NamespaceId::none, AttributeId::id, U"file a");
        child->addPseudoElementChild(true);
        if (levels > 1)
            addChildren(child, levels - 1);
    }
}

} // namespace

int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    const std::string text(data, data + size);
    ldomDocument document;
    document.registerBuiltinNames();
    addChildren(document.rootElement(), 2);
    // Passed as a C string, so the stylesheet ends at the first 0 byte of the input.
    StyleSheetImportContext(&document).parseWithImports(U"css/", String32(text.c_str()));

    // The braces make the same text a block of declarations.
    const std::string block = "{" + text + "}";
    const char* cursor = block.c_str();
    StyleDeclaration attribute;
    attribute.parseText(cursor, kCurrentDomVersion, false, &document, String32());

    // The attribute is applied after the stylesheet, so its declarations land on top. The content
    // property is resolved on the finished style, and its text asked for once the element has that
    // style.
    document.rootElement()->visitElements([&](ldomNode* element) {
        const StyleRef style(new StyleRecord);
        document.styleSheet().applyToNode(element, *style);
        attribute.applyToStyle(*style);
        resolveContentProperty(*style, element);
        element->assignStyle(style);
        element->getContentPropertyText();
    });
    return 0;
}
