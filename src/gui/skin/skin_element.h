// SkinElement: an element of a skin's XML together with those it inherits from, through base="#id". Whatever is asked
// of it is answered by the nearest of them that gives it.
#pragma once

#include <optional>
#include <vector>

#include "core/text/string_classes.h"

class ldomNode;

// Null when there is none; the parent may be null too. Children of one name are numbered from 0.
ldomNode* skinChild(const ldomNode* parent, const char* name, int number = 0);
String32 skinAttribute(const ldomNode* element, const char* name); // empty when either is missing
String8 skinPathOf(ldomNode* element);                             // for the log

class SkinElement {
public:
    explicit SkinElement(ldomNode* element); // null: one that the skin doesn't have, and that gives nothing

    ldomNode* node() const { return _lineage.empty() ? nullptr : _lineage.front(); }
    const std::vector<ldomNode*>& lineage() const { return _lineage; } // itself, its base, the base of that, ...

    // The first result of read(ldomNode*) that isn't empty.
    template <class Read>
    auto nearest(Read read) const
    {
        for (ldomNode* element : _lineage) {
            if (auto result = read(element))
                return result;
        }
        return decltype(read(nullptr))();
    }

    // An attribute that parses: of the child with that name or, for null, of the element itself.
    template <class Parse>
    auto value(const char* child, const char* attribute, Parse parse) const
    {
        return nearest([&](const ldomNode* element) {
            const String32 text = skinAttribute(child ? skinChild(element, child) : element, attribute);
            return text.isEmpty() ? decltype(parse(text))() : parse(text);
        });
    }

private:
    std::vector<ldomNode*> _lineage;
};
