// Documents for the tests of positions and ranges: rendering methods go by the names of the elements, without styles.
#pragma once

#include "style/render_method.h"
#include "support/parsed_document.h"
#include "support/texts.h"

// "p" is a final block, "b", "i" and "a" are inline, "del" is hidden, and everything else a block.
inline std::unique_ptr<ldomDocument> parseWithRenderMethods(std::string_view xml)
{
    auto document = parseXml(xml);
    document->forEachElement([](ldomNode* element) {
        switch (element->nameId()) {
        case ElementId::p:
            return element->assignRenderMethod(RenderMethod::final);
        case ElementId::a:
        case ElementId::b:
        case ElementId::i:
            return element->assignRenderMethod(RenderMethod::inlined);
        case ElementId::del:
            return element->assignRenderMethod(RenderMethod::invisible);
        default:
            return element->assignRenderMethod(RenderMethod::block);
        }
    });
    return document;
}

inline ldomXPointerEx positionAt(const std::unique_ptr<ldomDocument>& document, std::string_view path)
{
    return document->positionFromString(text32(path));
}
