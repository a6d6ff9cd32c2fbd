/*
 * Finds names by id in an array and by text in a hash table of ids, and saves and loads them as
 * one checked block. addItem fills the array slot and then enters the id under the hash of its
 * name, where find meets it. Id 0 is refused, so that 0 can mark an unused slot and an empty
 * bucket alike. Only the array is saved: unpackFrom passes each item to addItem, which builds the
 * hash table again.
 */
#include "dom/tree/name_table.h"

#include <type_traits>

#include "core/pack_buffer.h"
#include "core/text/string_convert.h"
#include "style/style_codes.h"

namespace {

constexpr uint16_t kFirstUnloadableId = 1024;
// Bucket counts must be powers of two, because size - 1 serves as the mask; doubling from 16 keeps
// them so.
constexpr size_t kMinBuckets = 16;

// A plain ASCII name must hash alike in both widths, since bytes are looked up in buckets that
// were filled from Char32 names.
template <class Unit>
uint32_t hashOfName(const Unit* name)
{
    uint32_t hash = 0;
    for (; *name; ++name)
        hash = (hash + std::make_unsigned_t<Unit>(*name)) * 0x9E3779B1u;
    // The shift leaves 17 bits, enough for the 131072 buckets that 65535 ids need at half load.
    return hash >> 15; // the high bits are the well mixed ones
}

// A byte from 0x80 up widens to no code point, so it matches nothing.
template <class Unit>
bool isSameName(const Char32* stored, const Unit* name)
{
    const auto widen = [](Unit unit) { return Char32(sizeof(Unit) == 1 ? signedByte(Char8(unit)) : int32_t(unit)); };
    for (; *stored == widen(*name); ++stored, ++name) {
        if (!*name)
            return true;
    }
    return false;
}

void packItem(const ldomNameTableItem& item, PackBuffer& buffer)
{
    buffer.putMagic("IDMI").putUInt16(item.id).putString32(item.name).putBool(bool(item.defaults));
    if (const ElementDefaultProps* defaults = item.defaults.get()) {
        buffer.putUInt8(uint8_t(defaults->display)).putUInt8(uint8_t(defaults->whiteSpace));
        buffer.putBool(defaults->allowText).putBool(defaults->isObject);
    }
}

bool unpackDefaults(PackBuffer& buffer, ElementDefaultProps& defaults)
{
    uint8_t display = 0;
    uint8_t whiteSpace = 0;
    buffer.getUInt8(display).getUInt8(whiteSpace).getBool(defaults.allowText).getBool(defaults.isObject);
    defaults.display = Display(display);
    defaults.whiteSpace = WhiteSpace(whiteSpace);
    return defaults.display <= Display::None && defaults.whiteSpace <= WhiteSpace::BreakSpaces;
}

} // namespace

template <class Unit>
const ldomNameTableItem* ldomNameTable::find(const Unit* name) const
{
    // With no buckets the mask below would have all bits set and the first probe would fall
    // outside the table.
    if (!name || !*name || _byName.empty())
        return nullptr;
    const size_t mask = _byName.size() - 1;
    // At least half of the buckets are empty, so a run of taken ones always ends at a 0.
    for (size_t bucket = hashOfName(name) & mask; _byName[bucket]; bucket = (bucket + 1) & mask) {
        const ldomNameTableItem& item = _byId[_byName[bucket]];
        if (isSameName(item.name.data(), name))
            return &item;
    }
    return nullptr;
}

const ldomNameTableItem* ldomNameTable::findByName(const Char32* name) const
{
    return find(name);
}

const ldomNameTableItem* ldomNameTable::findByName8(const Char8* name) const
{
    return find(name);
}

String32 ldomNameTable::nameOf(uint16_t id) const
{
    return id < _byId.size() ? _byId[id].name : String32();
}

bool ldomNameTable::addItem(uint16_t id, const String32& name, const ElementDefaultProps* defaults)
{
    if (id == 0 || findById(id))
        return false;
    if (id >= _byId.size())
        _byId.resize(id + 1u);
    // The defaults are copied, so the caller's may go away afterwards, as the local ones of
    // unpackItem do.
    _byId[id] = {name, id, defaults ? std::make_shared<ElementDefaultProps>(*defaults) : nullptr};
    ++_count;

    // The count includes the new item: the eighth fits 16 buckets, while the ninth needs 18 and
    // doubles them to 32. A bucket depends on the mask, so growing enters every item again.
    if (size_t(_count) * 2 <= _byName.size()) {
        enterName(_byId[id]);
        return true;
    }
    _byName.assign(std::max(kMinBuckets, _byName.size() * 2), 0);
    for (const ldomNameTableItem& item : _byId)
        enterName(item);
    return true;
}

void ldomNameTable::enterName(const ldomNameTableItem& item)
{
    // Unused slots have empty names and are passed over here when the table is rebuilt. An item
    // that has an id but an empty name can be found by its id only.
    if (item.name.isEmpty())
        return;
    const size_t mask = _byName.size() - 1;
    size_t bucket = hashOfName(item.name.data()) & mask;
    while (_byName[bucket])
        bucket = (bucket + 1) & mask;
    _byName[bucket] = item.id;
}

void ldomNameTable::clear()
{
    _byId.clear();
    _byName.clear();
    _count = 0;
}

void ldomNameTable::packInto(PackBuffer& buffer) const
{
    const int start = buffer.position();
    buffer.putMagic("IMAP").putUInt16(uint16_t(_count));
    for (const ldomNameTableItem& item : _byId) {
        if (item.id)
            packItem(item, buffer);
    }
    buffer.putCrc(buffer.position() - start);
}

bool ldomNameTable::unpackFrom(PackBuffer& buffer)
{
    const int start = buffer.position();
    if (!buffer.checkMagic("IMAP"))
        return false;
    // A wrong tag leaves the old names in place; a failure after this point leaves the table empty
    // or partly filled.
    clear();
    uint16_t count = 0;
    buffer.getUInt16(count);
    bool sound = count <= _maxLoadedCount;
    for (int i = 0; i < count && sound; ++i)
        sound = unpackItem(buffer);
    if (!sound)
        buffer.setError();
    // The length is taken before the CRC itself is read, so it runs from the tag to the last item,
    // as in packInto.
    return sound && buffer.checkCrc(buffer.position() - start);
}

bool ldomNameTable::unpackItem(PackBuffer& buffer)
{
    if (!buffer.checkMagic("IDMI"))
        return false;
    uint16_t id = 0;
    String32 name;
    bool hasDefaults = false;
    buffer.getUInt16(id).getString32(name).getBool(hasDefaults);
    ElementDefaultProps defaults{};
    // One id of 1024 or more fails the whole load, which keeps a loaded array within 1024 slots.
    if (id >= kFirstUnloadableId || (hasDefaults && !unpackDefaults(buffer, defaults)))
        return false;
    return !buffer.hasError() && addItem(id, name, hasDefaults ? &defaults : nullptr);
}

void ldomNameTable::dumpTo(FILE* file, uint16_t firstId) const
{
    for (const ldomNameTableItem& item : _byId) {
        if (item.id && item.id >= firstId)
            std::fprintf(file, "%d %s\n", item.id, string32ToUtf8(item.name).data());
    }
}

String32 ldomNameTable::namesFrom(uint16_t firstId) const
{
    String32 names;
    for (const ldomNameTableItem& item : _byId) {
        if (!item.id || item.id < firstId)
            continue;
        if (!names.isEmpty())
            names += U' ';
        names += item.name;
    }
    return names;
}
