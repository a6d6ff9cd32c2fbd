// Named settings: every option, document property and skin value is a text under a UTF-8 name, read and written through
// typed operations and kept as it is in property files.
// ZRPropContainer is the store, sorted by name. ZRPropSubContainer is a live view of the names that begin with a
// prefix, seen without it; the store must outlive its views. Both travel in a PropsHandle.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "core/basic_types.h"
#include "core/ref.h"
#include "core/text/string_classes.h"

class LVStream;
class PackBuffer;
class ZRPropAccessor;

using PropsHandle = LVCountedRef<ZRPropAccessor>;

// The name of a value, and what it is where the store has none.
template <class Value>
struct SettingKey {
    const Char8* name;
    Value byDefault;

    constexpr operator const Char8*() const { return name; }
};

using SwitchSetting = SettingKey<bool>;
using NumberSetting = SettingKey<int>;
using ColorSetting = SettingKey<Color32>;
using TextSetting = SettingKey<const Char8*>;

class ZRPropAccessor : public LVRefCounter {
public:
    // -- entries, in the order of their names; an index is below entryCount() -----------------------------------------

    virtual const String8& pathPrefix() const = 0; // of a view; empty in a store
    virtual int entryCount() const = 0;
    virtual const Char8* nameAt(int index) const = 0;
    virtual const String32& valueAt(int index) const = 0;
    virtual void replaceValueAt(int index, const String32& value) = 0;
    virtual void removeAll() = 0;
    virtual PropsHandle subAccessor(const Char8* prefix) = 0;
    virtual PropsHandle cloneAll() const = 0;
    void assignFrom(const PropsHandle& other);

    // -- texts --------------------------------------------------------------------------------------------------------
    // A lookup is false, and leaves `out` alone, when the name is absent or its text is no such value; the operations
    // ending in Or then give the caller's default.

    virtual bool contains(const Char8* name) const = 0;
    virtual bool lookupText(const Char8* name, String32& out) const = 0;
    virtual void putText(const Char8* name, const String32& value) = 0;
    String32 textOr(const Char8* name, const Char8* utf8Default) const;
    void putTextIfAbsent(const Char8* name, const String32& value);
    void putTextIfAbsent8(const Char8* name, const Char8* utf8Text);
    void putUtf8Text(const Char8* name, const String8& utf8Text);
    void putCharsText(const Char8* name, const Char8* utf8Text);

    // -- typed values -------------------------------------------------------------------------------------------------

    bool lookupInt(const Char8* name, int& out) const;
    int intOr(const Char8* name, int defaultValue) const;
    void putInt(const Char8* name, int value);
    void putIntIfAbsent(const Char8* name, int value);
    void putHex(const Char8* name, int value); // "0x0000001F"
    void putHexIfAbsent(const Char8* name, int value);
    bool lookupInt64(const Char8* name, int64_t& out) const;
    int64_t int64Or(const Char8* name, int64_t defaultValue) const;
    void putInt64(const Char8* name, int64_t value);
    bool lookupBool(const Char8* name, bool& out) const;
    bool boolOr(const Char8* name, bool defaultValue) const;
    void putBool(const Char8* name, bool value);
    void putBoolIfAbsent(const Char8* name, bool value); // also over a text that is no boolean
    bool lookupColor(const Char8* name, Color32& out) const;
    Color32 colorOr(const Char8* name, Color32 defaultValue) const;
    void putColor(const Char8* name, Color32 value);         // "#00ff00"
    void putColorIfAbsent(const Char8* name, Color32 value); // also over a text that is no colour
    // Nothing in the reader calls these six.
    bool lookupRect(const Char8* name, Rect& out) const;
    Rect rectOr(const Char8* name, const Rect& defaultValue) const;
    void putRect(const Char8* name, const Rect& value); // "{left,top,right,bottom}"
    bool lookupPoint(const Char8* name, Point& out) const;
    Point pointOr(const Char8* name, const Point& defaultValue) const;
    void putPoint(const Char8* name, const Point& value); // "{x,y}"

    bool valueOf(const SwitchSetting& setting) const { return boolOr(setting, setting.byDefault); }
    int valueOf(const NumberSetting& setting) const { return intOr(setting, setting.byDefault); }
    Color32 valueOf(const ColorSetting& setting) const { return colorOr(setting, setting.byDefault); }
    String32 valueOf(const TextSetting& setting) const { return textOr(setting, setting.byDefault); }

    // -- keeping values valid -----------------------------------------------------------------------------------------

    // Keep the value when it is one of the list, else store the first text, or the value at defaultIndex.
    void restrictToTexts(const Char8* name, const Char8* const texts[]); // ends with null
    void restrictToInts(const Char8* name, const int values[], int count, int defaultIndex);
    void clampInt(const Char8* name, int min, int max, int defaultValue);

    // -- property files and packed blocks -----------------------------------------------------------------------------

    bool readFromStream(LVStream* stream); // adds to what is there
    [[nodiscard]] bool writeToStream(LVStream* stream) const;
    void packInto(PackBuffer& buffer) const;
    bool unpackFrom(PackBuffer& buffer); // replaces what is there
};

class ZRPropContainer : public ZRPropAccessor {
public:
    const String8& pathPrefix() const override;
    int entryCount() const override { return int(_entries.size()); }
    const Char8* nameAt(int index) const override { return _entries[size_t(index)].name.data(); }
    const String32& valueAt(int index) const override { return _entries[size_t(index)].value; }
    void replaceValueAt(int index, const String32& value) override { _entries[size_t(index)].value = value; }
    void removeAll() override;
    PropsHandle subAccessor(const Char8* prefix) override;
    PropsHandle cloneAll() const override;
    bool contains(const Char8* name) const override;
    bool lookupText(const Char8* name, String32& out) const override;
    void putText(const Char8* name, const String32& value) override;

    // Whether the name is there; `index` is its place, or the place where it would go in.
    bool findIndex(const Char8* name, int& index) const;
    // The same among the entries start .. end - 1, comparing their names from byte `skip` on.
    bool findIndexIn(int start, int end, int skip, const Char8* name, int& index) const;
    void removeRange(int start, int end);

    // Grows whenever entries come or go, so that a view knows when its range has moved.
    uint64_t revision() const { return _revision; }

private:
    struct Entry {
        String8 name;
        String32 value;
    };

    std::vector<Entry> _entries;
    uint64_t _revision = 0;
};

class ZRPropSubContainer : public ZRPropAccessor {
public:
    ZRPropSubContainer(ZRPropContainer& parent, const String8& prefix);

    const String8& pathPrefix() const override { return _prefix; }
    int entryCount() const override;
    const Char8* nameAt(int index) const override;
    const String32& valueAt(int index) const override;
    void replaceValueAt(int index, const String32& value) override;
    void removeAll() override;
    PropsHandle subAccessor(const Char8* prefix) override;
    PropsHandle cloneAll() const override;
    bool contains(const Char8* name) const override;
    bool lookupText(const Char8* name, String32& out) const override;
    void putText(const Char8* name, const String32& value) override;

private:
    void findRange() const;
    void syncRange() const;

    ZRPropContainer& _parent;
    String8 _prefix;
    // The parent's entries that the view shows, as of a revision.
    mutable int _start = 0;
    mutable int _end = 0;
    mutable uint64_t _seenRevision = 0;
};

PropsHandle createEmptyProps();

// New stores from two: entries only in a; all, those of a first; the names in both, with a's values; what b adds or
// changes, with b's values.
PropsHandle propsDifference(const PropsHandle& a, const PropsHandle& b);
PropsHandle propsUnion(const PropsHandle& a, const PropsHandle& b);
PropsHandle propsIntersection(const PropsHandle& a, const PropsHandle& b);
PropsHandle propsChangedEntries(const PropsHandle& a, const PropsHandle& b);

// "#" or "0x" and hexadecimal digits.
bool parseHexColorText(const String32& text, uint32_t& out);
