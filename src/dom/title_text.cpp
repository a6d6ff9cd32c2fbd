#include "dom/title_text.h"

#include "core/text/text_tools.h"
#include "dom/tree/node.h"

String32 titleText(const ldomNode& title)
{
    constexpr int kEnoughLength = 1024; // a title whose end tag is missing may hold the rest of the book
    String32 text = dropSoftHyphens(title.textContent(' ', kEnoughLength));
    text.compactSpaces(false, false, false);
    text.trim();
    return text;
}
