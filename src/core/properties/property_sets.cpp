/*
 * Builds new stores by comparing two sorted ones in a single pass. Each function gives walkNames()
 * a visitor that picks the entries to keep, and the sources stay as they are. From a with x=1, y=2
 * and b with y=3, z=4, the difference is x=1, the union x=1, y=2, z=4, the intersection y=2, and
 * the changed entries y=3, z=4.
 */
#include "core/properties/properties.h"
#include "core/text/char_buffers.h"

namespace {

// Walks two stores side by side in the order of their names and calls visit(name, valueInA, valueInB), with null for a
// value that its store doesn't have.
template <class Visitor>
void walkNames(const ZRPropAccessor& a, const ZRPropAccessor& b, Visitor visit)
{
    int i = 0;
    int j = 0;
    while (i < a.entryCount() || j < b.entryCount()) {
        // Negative when the next name is only in a, positive when only in b, 0 when in both. The
        // ends are tested first, as nameAt() needs an index below the count.
        int order = 0;
        if (j >= b.entryCount())
            order = -1;
        else if (i >= a.entryCount())
            order = 1;
        else
            order = cstrCompare8(a.nameAt(i), b.nameAt(j));

        const bool isInA = order <= 0;
        const bool isInB = order >= 0;
        visit(isInA ? a.nameAt(i) : b.nameAt(j), isInA ? &a.valueAt(i) : nullptr, isInB ? &b.valueAt(j) : nullptr);
        i += isInA;
        j += isInB;
    }
}

} // namespace

PropsHandle propsDifference(const PropsHandle& a, const PropsHandle& b)
{
    PropsHandle result = createEmptyProps();
    walkNames(*a, *b, [&](const Char8* name, const String32* inA, const String32* inB) {
        if (inA && !inB)
            result->putText(name, *inA);
    });
    return result;
}

PropsHandle propsUnion(const PropsHandle& a, const PropsHandle& b)
{
    PropsHandle result = createEmptyProps();
    walkNames(*a, *b, [&](const Char8* name, const String32* inA, const String32* inB) {
        // Without a value in a there is one in b: a name is visited only if a store has it.
        result->putText(name, inA ? *inA : *inB);
    });
    return result;
}

PropsHandle propsIntersection(const PropsHandle& a, const PropsHandle& b)
{
    PropsHandle result = createEmptyProps();
    walkNames(*a, *b, [&](const Char8* name, const String32* inA, const String32* inB) {
        if (inA && inB)
            result->putText(name, *inA);
    });
    return result;
}

PropsHandle propsChangedEntries(const PropsHandle& a, const PropsHandle& b)
{
    PropsHandle result = createEmptyProps();
    walkNames(*a, *b, [&](const Char8* name, const String32* inA, const String32* inB) {
        if (inB && !(inA && *inA == *inB))
            result->putText(name, *inB);
    });
    return result;
}
