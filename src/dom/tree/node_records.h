// The way from a node to its record, for the files that implement ldomNode. Inline, since every question to a node
// takes it.
#pragma once

#include "dom/document.h"
#include "dom/tree/node.h"

inline ldomMutableElement& ldomNode::heapElement() const
{
    // _data is a slot in a heap table here but a storage address in storedElement(), so the caller
    // must have checked the form.
    return document()->_heapElements[_data];
}

inline ldomMutableText& ldomNode::heapText() const
{
    return document()->_heapTexts[_data];
}

inline ldomDataStorageManager& ldomNode::storage() const
{
    return isElement() ? document()->elementStorage() : document()->textStorage();
}

inline ldomStoredElement& ldomNode::storedElement() const
{
    return document()->elementStorage().elementAt(_data);
}

inline std::span<const uint32_t> ldomNode::children() const
{
    if (!isElement())
        return {};
    // The span looks straight into the record, so a change of form or of the list makes it
    // invalid.
    return isPersistent() ? storedElement().children() : std::span(heapElement().children);
}

inline std::span<ldomAttributeEntry> ldomNode::attributes() const
{
    if (!isElement())
        return {};
    return isPersistent() ? storedElement().attributes() : std::span(heapElement().attributes);
}

inline ldomAttributeEntry* ldomNode::findAttribute(uint16_t namespaceId, uint16_t attributeId) const
{
    for (ldomAttributeEntry& entry : attributes()) {
        // With NamespaceId::any the first entry of that name wins, whatever its namespace. The
        // pointer leads into the record, which lets assignAttribute() write in place.
        if (entry.nameId == attributeId && (namespaceId == NamespaceId::any || entry.namespaceId == namespaceId))
            return &entry;
    }
    return nullptr;
}
