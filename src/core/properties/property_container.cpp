/*
 * Keeps the entries in one vector sorted by name and finds them by halving the range. putText()
 * inserts a new name at the place where the search ended, which keeps the order that searches and
 * views depend on. Adding or removing raises the revision; replacing a value doesn't, because no
 * entry moves.
 */
#include "core/fatal_error.h"
#include "core/properties/properties.h"
#include "core/text/char_buffers.h"

PropsHandle createEmptyProps()
{
    return new ZRPropContainer;
}

const String8& ZRPropContainer::pathPrefix() const
{
    static const String8 kNone;
    return kNone;
}

bool ZRPropContainer::findIndex(const Char8* name, int& index) const
{
    return findIndexIn(0, entryCount(), 0, name, index);
}

bool ZRPropContainer::findIndexIn(int start, int end, int skip, const Char8* name, int& index) const
{
    while (start < end) {
        const int middle = (start + end) / 2;
        // Names in the range must have at least `skip` bytes and agree in them, or the order of
        // the remainders isn't the order of the entries.
        const int order = cstrCompare8(name, nameAt(middle) + skip);
        if (order == 0) {
            index = middle;
            return true;
        }
        if (order < 0)
            end = middle;
        else
            start = middle + 1;
    }
    // The first entry behind the name, or the end. For "b" among "a" and "c", the range 0..2
    // shrinks to 0..1, then to 1..1: it goes in at 1.
    index = start;
    return false;
}

bool ZRPropContainer::contains(const Char8* name) const
{
    int index;
    return findIndex(name, index);
}

bool ZRPropContainer::lookupText(const Char8* name, String32& out) const
{
    int index;
    if (!findIndex(name, index))
        return false;
    out = valueAt(index);
    return true;
}

void ZRPropContainer::putText(const Char8* name, const String32& value)
{
    int index;
    if (findIndex(name, index)) {
        replaceValueAt(index, value);
        return;
    }
    _entries.insert(_entries.begin() + index, Entry{String8(name), value});
    ++_revision;
}

void ZRPropContainer::removeRange(int start, int end)
{
    if (start < end) {
        if (start < 0 || end > entryCount()) {
            raiseFatalError(-1, "Unknown fatal error");
            return;
        }
        _entries.erase(_entries.begin() + start, _entries.begin() + end);
    }
    ++_revision;
}

void ZRPropContainer::removeAll()
{
    _entries.clear();
    ++_revision;
}

PropsHandle ZRPropContainer::subAccessor(const Char8* prefix)
{
    return new ZRPropSubContainer(*this, String8(prefix));
}

PropsHandle ZRPropContainer::cloneAll() const
{
    auto* clone = new ZRPropContainer;
    clone->_entries = _entries;
    return clone;
}
