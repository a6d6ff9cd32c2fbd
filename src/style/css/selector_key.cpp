/*
 * Makes the hashes under which selectors are filed and those that an element answers to. Both
 * sides must hash the same mark with the same text: a selector whose key is not collected for an
 * element that it matches would be missed there.
 */
#include "style/css/selector_key.h"

#include "core/hash.h"
#include "core/text/text_tools.h"
#include "dom/document.h"
#include "style/css/style_selector.h"

namespace {

SelectorKey keyOf(char mark, std::string_view name)
{
    SelectorKey key = uint8_t(mark);
    for (const char c : name)
        key = mixHash(key, uint8_t(c));
    return key;
}

bool isOneWord(std::string_view text)
{
    return !text.empty() && text.find(' ') == std::string_view::npos;
}

void addKeysOfWords(char mark, const ldomNode& element, uint16_t attributeId, std::vector<SelectorKey>& keys)
{
    for (std::string_view rest = comparedValueOf(element, attributeId); !rest.empty();)
        keys.push_back(keyOf(mark, takeSpaceSeparatedWord(rest)));
}

} // namespace

SelectorKey selectorKeyOf(const StyleSelectorRule& rule)
{
    const std::string_view value = rule.value.view();
    switch (rule.type) {
    case StyleSelectorRule::Type::id:
        return keyOf('#', value);
    case StyleSelectorRule::Type::className:
        return keyOf('.', value);
    case StyleSelectorRule::Type::attributeHasWord:
        // The element's keys are made of single words in their own case. A value that is empty,
        // has a space or ignores case could match without equalling one of them, so it is filed
        // under no name.
        return rule.attributeId == AttributeId::type && isOneWord(value) && !rule.ignoreCase ? keyOf('~', value)
                                                                                             : kAnyElementKey;
    default:
        return kAnyElementKey;
    }
}

SelectorKey tableKeyOf(uint16_t attributeId)
{
    return mixHash(SelectorKey('['), attributeId);
}

void collectSelectorKeys(const ldomNode& element, std::vector<SelectorKey>& keys)
{
    const ldomNode* named = &element;
    const ldomNode* owner = &element;
    if (element.nameId() == ElementId::pseudoElem) {
        // A pseudo-element is found through the element it belongs to. A mathBox around it may
        // give the name, while the id, class and type come from the parent beyond the wrappers.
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

    if (const std::string_view id = comparedValueOf(*owner, AttributeId::id); !id.empty())
        keys.push_back(keyOf('#', idWithoutPrefix(id)));
    addKeysOfWords('.', *owner, AttributeId::classAttribute, keys);
    addKeysOfWords('~', *owner, AttributeId::type, keys);
}
