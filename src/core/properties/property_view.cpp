/*
 * Shows a range of the store's entries without holding any itself. The range is kept as two
 * indices together with the store's revision, and syncRange() looks it up again once that revision
 * has changed, so methods that use the indices call it first. Writes go through to the store.
 */
#include "core/properties/properties.h"

ZRPropSubContainer::ZRPropSubContainer(ZRPropContainer& parent, const String8& prefix)
    : _parent(parent), _prefix(prefix), _seenRevision(parent.revision())
{
    findRange();
}

// The names that begin with the prefix stand together. A name that goes on with a byte above 0x7E doesn't belong to
// them: such bytes sort before all others.
void ZRPropSubContainer::findRange() const
{
    _parent.findIndex(_prefix.data(), _start);
    _parent.findIndex((_prefix + "\x7F").data(), _end);
}

void ZRPropSubContainer::syncRange() const
{
    if (_seenRevision == _parent.revision())
        return;
    _seenRevision = _parent.revision();
    findRange();
}

int ZRPropSubContainer::entryCount() const
{
    syncRange();
    return _end - _start;
}

const Char8* ZRPropSubContainer::nameAt(int index) const
{
    syncRange();
    // Points into the store's own name, behind the prefix: under "font." the name "font.size"
    // reads "size".
    return _parent.nameAt(_start + index) + _prefix.length();
}

const String32& ZRPropSubContainer::valueAt(int index) const
{
    syncRange();
    return _parent.valueAt(_start + index);
}

void ZRPropSubContainer::replaceValueAt(int index, const String32& value)
{
    syncRange();
    _parent.replaceValueAt(_start + index, value);
}

void ZRPropSubContainer::removeAll()
{
    syncRange();
    _parent.removeRange(_start, _end);
}

PropsHandle ZRPropSubContainer::subAccessor(const Char8* prefix)
{
    // The new view hangs on the store, not on this view, and so doesn't need this one to live on.
    return new ZRPropSubContainer(_parent, _prefix + prefix);
}

PropsHandle ZRPropSubContainer::cloneAll() const
{
    PropsHandle clone = createEmptyProps();
    for (int i = 0; i < entryCount(); ++i)
        clone->putText(nameAt(i), valueAt(i));
    return clone;
}

bool ZRPropSubContainer::contains(const Char8* name) const
{
    syncRange();
    int index;
    return _parent.findIndexIn(_start, _end, _prefix.length(), name, index);
}

bool ZRPropSubContainer::lookupText(const Char8* name, String32& out) const
{
    syncRange();
    int index;
    if (!_parent.findIndexIn(_start, _end, _prefix.length(), name, index))
        return false;
    // The index found is already the store's, so _start isn't added.
    out = _parent.valueAt(index);
    return true;
}

void ZRPropSubContainer::putText(const Char8* name, const String32& value)
{
    // Needs no range: a new entry raises the store's revision, and the next syncRange() takes it
    // in.
    _parent.putText((_prefix + name).data(), value);
}
