// LVContainer: named items that open as streams: the files of a directory, the members of an archive.
#pragma once

#include "core/arrays.h"
#include "stream/stream.h"

using LVContainerRef = LVCountedRef<LVContainer>;

class LVContainerItemInfo {
public:
    virtual ~LVContainerItemInfo() = default;
    virtual uint32_t GetItemSize() const = 0;
    virtual const Char32* GetItemName() const = 0; // null when it has none
    virtual uint32_t GetItemFlags() const = 0;
    virtual bool IsItemContainer() const = 0;
};

class LVContainer : public LVStorageObject {
public:
    bool IsContainerObject() const override { return true; }
    uint32_t GetLength() override; // the number of items, 0xFFFFFFFF when there is nothing to count

    virtual int GetItemCount() const = 0;
    virtual const LVContainerItemInfo* GetItemInfo(int index) const = 0; // null outside the list
    const LVContainerItemInfo* ItemInfoAt(int index) const { return GetItemInfo(index); }
    virtual LVStreamRef OpenItemStream(const Char32* name, StreamOpenMode mode) = 0;
    LVStreamRef OpenItemStream(const String32& name, StreamOpenMode mode) { return OpenItemStream(name.data(), mode); }
};

// The description that directories and archives use.
class LVCommonContainerItemInfo : public LVContainerItemInfo {
public:
    uint32_t GetItemSize() const override { return size; }
    const Char32* GetItemName() const override { return name.isEmpty() ? nullptr : name.data(); }
    uint32_t GetItemFlags() const override { return flags; }
    bool IsItemContainer() const override { return isContainer; }

    String32 name;
    uint32_t size = 0;
    uint32_t flags = 0;
    bool isContainer = false;
    // Where an archive keeps the item.
    uint32_t sourcePosition = 0;
    uint32_t sourceSize = 0;
    uint32_t sourceFlags = 0;
};

class LVNamedContainer : public LVContainer {
public:
    const Char32* GetObjectName() const override;
    void SetObjectName(const Char32* name) override { _name.set(name); }
    StreamStatus QuerySize(uint32_t* size) override; // fails until the container has its name
    int GetItemCount() const override { return _items.count(); }
    const LVContainerItemInfo* GetItemInfo(int index) const override;
    const LVCommonContainerItemInfo* FindItemInfo(const String32& name) const; // the first of that very name

protected:
    NameParts _name;
    LVOwnedPtrList<LVCommonContainerItemInfo> _items;
};

// Base of the archives: the items of one file, read from its table of contents.
class LVArcContainerBase : public LVNamedContainer {
public:
    explicit LVArcContainerBase(const LVStreamRef& stream) : _stream(stream) {}

    virtual int ReadTableOfContents() = 0; // the number of items

protected:
    LVStreamRef _stream;
};
