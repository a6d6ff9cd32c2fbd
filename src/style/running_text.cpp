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
constexpr int kUnknownFamily = -1;

template <class Look>
Look commonestOf(const std::map<Look, uint64_t>& letterCounts)
{
    const auto commonest = std::ranges::max_element(letterCounts, {}, [](const auto& entry) { return entry.second; });
    return commonest != letterCounts.end() ? commonest->first : Look();
}

GenericFontFamily familyOfLetters(const ldomNode* element, GenericFontFamily parents)
{
    const StyleRecord& style = *element->style();
    const ldomNode* parent = element->parentNode();
    const LVFont* parentFont = parent ? parent->font() : nullptr;
    if (parentFont && parentFont->typefaceName() == style.fontName)
        return parents; // inherited
    const bool namesOnlyFamily = style.fontName.isEmpty() || style.fontFamily == GenericFontFamily::Monospace;
    return namesOnlyFamily ? style.fontFamily : GenericFontFamily::Any;
}

} // namespace

LetterLook letterLookOf(const ldomNode* element, const LetterLook& parents)
{
    return {.size = absoluteLetterSizeOf(element), .family = familyOfLetters(element, parents.family)};
}

void LetterCensus::add(const LetterLook& look, size_t letterCount)
{
    _sizes[look.size] += letterCount;
    if (look.family != GenericFontFamily::Monospace) // code is no running text, however much there is
        _families[look.family] += letterCount;
}

bool LetterCensus::settle(ldomDocument& document) const
{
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
    document.docProps()->putInt(DocProperty::kTextFamily, int(commonestOf(_families)));
    const LVFont& readers = *document.defaultFont();
    return std::ranges::any_of(_families, [&](const auto& entry) {
        const GenericFontFamily family = entry.first;
        return !hasFaceOfRunningText(document, family) && !genericTypefaceLike(readers, family).isEmpty();
    });
}

int runningTextSize(const ldomDocument& document)
{
    return std::max(document.docProps()->intOr(DocProperty::kTextSize, kBrowserTextSize), 1);
}

bool hasFaceOfRunningText(const ldomDocument& document, GenericFontFamily family)
{
    const int known = document.docProps()->intOr(DocProperty::kTextFamily, kUnknownFamily);
    return family != GenericFontFamily::Monospace && (known == kUnknownFamily || known == int(family));
}
