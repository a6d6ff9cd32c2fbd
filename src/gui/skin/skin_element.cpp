/*
 * Finds elements and attributes in a skin's XML and collects the chain of bases that an element
 * inherits from. The helpers take a null element and give nothing for it, so a lookup can pass
 * from child to attribute unchecked.
 */
#include "gui/skin/skin_element.h"

#include "core/log.h"
#include "core/text/string_convert.h"
#include "dom/document.h"
#include "dom/place/position.h"

namespace {

constexpr size_t kMaxBases = 14;

ldomNode* baseOf(ldomNode* element)
{
    const String32 reference = skinAttribute(element, "base");
    if (!reference.startsWithAscii("#"))
        return nullptr;
    ldomNode* base = element->document()->elementById(reference.data() + 1);
    if (ZRLog::isLevelOn(ZRLog::INFO))
        ZRLog::writeInfo("ZRSkinContainer::getBasePath( %s ) = %s", skinPathOf(element).data(),
                         skinPathOf(base).data());
    return base;
}

} // namespace

ldomNode* skinChild(const ldomNode* parent, const char* name, int number)
{
    if (!parent)
        return nullptr;
    // An id of 0 means that the document doesn't know the name, so no child can bear it.
    const uint16_t nameId = parent->document()->findElementId8(name);
    return nameId ? parent->matchingChildElement(NamespaceId::any, nameId, number) : nullptr;
}

String32 skinAttribute(const ldomNode* element, const char* name)
{
    return element ? element->attributeValueByName8("", name) : String32();
}

String8 skinPathOf(ldomNode* element)
{
    return element ? string32ToUtf8(ldomXPointerBase(element, -1).toPathString()) : String8();
}

SkinElement::SkinElement(ldomNode* element)
{
    const auto isKnown = [&] { return std::find(_lineage.begin(), _lineage.end(), element) != _lineage.end(); };
    // Ends at an element without a base, at one already in the list, as when two name each other,
    // or at 15 entries: the element itself and 14 bases.
    for (; element && _lineage.size() <= kMaxBases && !isKnown(); element = baseOf(element))
        _lineage.push_back(element);
}
