#include "style/css/selector_key.h"

#include "core/hash.h"
#include "core/text/text_tools.h"
#include "dom/tree/node.h"
#include "style/css/style_selector.h"

namespace {

SelectorKey keyOf(Char32 mark, std::u32string_view name)
{
    SelectorKey key = mark;
    for (const Char32 c : name)
        key = mixHash(key, c);
    return key;
}

} // namespace

SelectorKey selectorKeyOf(const StyleSelectorRule& rule)
{
    if (rule.type == StyleSelectorRule::Type::id)
        return keyOf('#', rule.value.view());
    return rule.type == StyleSelectorRule::Type::className ? keyOf('.', rule.value.view()) : kAnyElementKey;
}

void collectSelectorKeys(const ldomNode& element, std::vector<SelectorKey>& keys)
{
    const ldomNode* named = &element;
    const ldomNode* owner = &element;
    if (element.nameId() == ElementId::pseudoElem) {
        named = element.parentThroughBoxes(ElementId::mathBox);
        owner = element.parentThroughBoxes();
        if (!owner)
            return;
    }
    if (!isBoxElementId(element.nameId())) // a wrapper must be named
        keys.push_back(kAnyElementKey);
    keys.push_back(named->nameId());
    if (named->nameId() == ElementId::DocFragment)
        keys.push_back(ElementId::html); // for which it stands
    if (owner->attributeCount() == 0)
        return;

    if (const String32 id = owner->attributeValue(AttributeId::id); !id.isEmpty())
        keys.push_back(keyOf('#', idWithoutPrefix(id.view())));
    const String32 classes = owner->attributeValue(AttributeId::classAttribute);
    for (std::u32string_view rest = classes.view(); !rest.empty();)
        keys.push_back(keyOf('.', takeSpaceSeparatedWord(rest)));
}
