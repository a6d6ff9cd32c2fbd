/*
 * Finds the commonest letter size and family of a book and notes them in the document's
 * properties, where runningTextSize and hasFaceOfRunningText read them back. LetterCensus::add
 * sums up looks such as letterLookOf gives, and settle compares the winners with what the
 * properties say. When that makes a new look, the style memo is emptied, since its records were
 * computed for the old one.
 */
#include "style/running_text.h"

#include <algorithm>

#include "core/doc_properties.h"
#include "dom/document.h"
#include "graphics/fonts/generic_typeface.h"
#include "style/letter_sizes.h"
#include "style/style_memo.h"
#include "style/style_record.h"

namespace {

constexpr int kBrowserTextSize = 16 * 1000;

// Of equal counts the smallest key wins, as the map is ordered and max_element keeps the first.
// Without any letters a size comes out as 0.
template <class Look>
Look commonestOf(const std::map<Look, uint64_t>& letterCounts)
{
    const auto commonest = std::ranges::max_element(letterCounts, {}, [](const auto& entry) { return entry.second; });
    return commonest != letterCounts.end() ? commonest->first : Look();
}

} // namespace

LetterLook letterLookOf(const ldomNode* element)
{
    const StyleRecord& style = *element->style();
    // The reader's own face may be of fixed width, too.
    const bool isCode = style.fontFamily == GenericFontFamily::Monospace &&
                        style.fontName != element->document()->rootElement()->style()->fontName;
    return {.size = absoluteLetterSizeOf(element),
            .family = isCode || style.fontName.isEmpty() ? style.fontFamily : GenericFontFamily::Any};
}

void LetterCensus::add(const LetterLook& look, size_t letterCount)
{
    _sizes[look.size] += letterCount;
    if (look.family != GenericFontFamily::Monospace) // code is no running text, however much there is
        _families[look.family] += letterCount;
}

bool LetterCensus::settle(ldomDocument& document) const
{
    // Both run before the results are joined: a short-circuit after a new size would leave the
    // family unnoted.
    const bool hasNewSize = settleSize(document);
    const bool hasNewFaces = settleFamily(document);
    if (hasNewSize || hasNewFaces)
        document.styleMemo().reset();
    return hasNewSize || hasNewFaces;
}

bool LetterCensus::settleSize(ldomDocument& document) const
{
    const int size = commonestOf(_sizes);
    if (size == 0 || size == runningTextSize(document) || keepsAbsoluteSizes(document))
        return false;
    document.docProps()->putInt(DocProperty::kTextSize, size);
    return true;
}

bool LetterCensus::settleFamily(ldomDocument& document) const
{
    const GenericFontFamily family = commonestOf(_families);
    if (hasFaceOfRunningText(document, family))
        return false;
    document.docProps()->putInt(DocProperty::kTextFamily, int(family));
    // The family is noted either way, but asks for new styles only if there is a typeface for it.
    return !genericTypefaceLike(*document.defaultFont(), family).isEmpty();
}

int runningTextSize(const ldomDocument& document)
{
    return std::max(document.docProps()->intOr(DocProperty::kTextSize, kBrowserTextSize), 1);
}

bool hasFaceOfRunningText(const ldomDocument& document, GenericFontFamily family)
{
    return document.docProps()->intOr(DocProperty::kTextFamily, int(GenericFontFamily::Any)) == int(family);
}
