/*
 * Turns the sizes of letters in a book into pixels on the screen. Absolute units first become
 * thousandths of a CSS pixel, which are then scaled by the ratio of the reader's size to that of
 * the running text. Relative units, and books that keep their sizes, go through the ordinary
 * conversion of lengths.
 */
#include "style/letter_sizes.h"

#include "core/doc_format.h"
#include "core/doc_properties.h"
#include "dom/document.h"
#include "style/running_text.h"
#include "style/style_metrics.h"
#include "style/style_record.h"

namespace {

// Millionths of a CSS pixel; 0 for other units.
int64_t microPixelsIn(StyleLengthUnit unit)
{
    switch (unit) {
    case StyleLengthUnit::px:
        return 1'000'000;
    case StyleLengthUnit::pt:
        return 1'333'333;
    case StyleLengthUnit::pc:
        return 16'000'000;
    case StyleLengthUnit::in:
        return 96'000'000;
    case StyleLengthUnit::cm:
        return 37'795'276;
    case StyleLengthUnit::mm:
        return 3'779'528;
    default:
        return 0;
    }
}

} // namespace

int absoluteSizeOf(StyleLength length)
{
    // The added 500 rounds to the nearest thousandth: 12pt makes 15,999,996 millionths and so
    // 16,000, the same as 16px.
    return clampPixels((length.value * microPixelsIn(length.unit) / StyleLength::kOne + 500) / 1000);
}

int absoluteLetterSizeOf(const ldomNode* element)
{
    const StyleLength size = element->style()->fontSize;
    if (size.unit != StyleLengthUnit::rem)
        return absoluteSizeOf(size);
    // A rem refers to the letters of the page around the element. With 16px there, 1.5rem gives
    // 24,000; without a page or its style the result is 0.
    const ldomNode* page = pageAround(element);
    const int64_t rem = page && page->style() ? absoluteSizeOf(page->style()->fontSize) : 0;
    return clampPixels(rem * size.value / StyleLength::kOne);
}

bool keepsAbsoluteSizes(const ldomDocument& document)
{
    const int format = document.docProps()->intOr(DocProperty::kFormatId, 0);
    return format == DocFormatFb2 || format == DocFormatFb3;
}

// The root has the reader's size, also while its styles come back from the cache file.
int64_t scaleToReader(int64_t absoluteSize, const ldomDocument& document)
{
    const StyleRecord* root = document.rootElement()->style();
    const int readersSize = root ? root->fontSize.value : 0;
    const int textSize = runningTextSize(document);
    // Half the divisor is added to round: 18,000 in a text of 12,000, with the reader's size 30,
    // gives 45. Without a root style the result is 0.
    return (absoluteSize * readersSize + textSize / 2) / textSize;
}

int fontSizeToPixels(ldomNode* node, StyleLength fontSize)
{
    const int absoluteSize = absoluteSizeOf(fontSize);
    if (absoluteSize == 0 || keepsAbsoluteSizes(*node->document()))
        return lengthToPixels(node, fontSize, 0, 0);
    return clampPixels(scaleToReader(absoluteSize, *node->document()));
}
