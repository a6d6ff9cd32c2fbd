#include "render/block/layout_errors.h"

#include <cstdio>

#include "core/fatal_error.h"
#include "core/log.h"
#include "core/text/string_convert.h"
#include "dom/document.h"
#include "dom/place/position.h"
#include "dom/tree/render_box.h"
#include "style/render_method.h"

namespace {

constexpr int kTextNodeError = 111;
constexpr int kRenderMethodError = 141;
constexpr int kTextAmongBlocksError = 144;

String8 pathOf(ldomNode* element)
{
    return string32ToUtf8(ldomXPointerBase(element, 0).toStoredPathString());
}

} // namespace

void givePlaceholderSize(ldomNode* element)
{
    ldomRenderBoxAccess box(element);
    box.setWidth(kPlaceholderWidth);
    box.setHeight(kPlaceholderHeight);
}

void turnIntoPlaceholder(ldomNode* element)
{
    std::printf("ZRE WARNING: no width to draw %s\n", pathOf(element).data());
    element->assignRenderMethod(RenderMethod::killed);
    givePlaceholderSize(element);
    ldomRenderBoxAccess box(element);
    box.setX(box.getX() - kPlaceholderWidth / 2);
}

void warnOfDiscardedInline(ldomNode* element)
{
    std::printf("ZRE WARNING: node discarded (unexpected erm_inline for elem %s)\n", pathOf(element).data());
}

bool isElementAmongBlocks(const ldomNode* child)
{
    if (child->isText() && !child->isWhitespaceText())
        raiseFatalError(kTextAmongBlocksError, "Attempting to render non-empty Text node");
    return child->isElement();
}

void failOnTextNode()
{
    raiseFatalError(kTextNodeError, "Attempting to render Text node");
}

void failOnRenderMethod(const ldomNode* element)
{
    ZRLog::writeError("Unsupported render method %d", int(element->renderMethod()));
    raiseFatalError(kRenderMethodError, "Unsupported render method");
}
