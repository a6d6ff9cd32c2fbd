// The names, attribute values and ids in the cache file. The first block:
//
//   "MAPS"
//   "ELEM", "ATTR" and "NMSP", each with its name table and its next free id (16 bits)
//   "ATTV" with the list of the first 1024 attribute values
//   "NIDM", a count, pairs of value id and node index (32 bits each) by value id, "NIDM", a CRC-32 of these
//   a CRC-32 of the whole
//
// Each further block is the list of the next 1024. They are not packed: a book may have many megabytes of attribute
// values, which hold few repetitions, and is closed at once.
#include "dom/tree/document_base.h"

#include <algorithm>
#include <cstdio>

#include "core/log.h"
#include "core/pack_buffer.h"
#include "core/text/string_convert.h"
#include "dom/cache/cache_file.h"
#include "stream/deadline_timer.h"

namespace {

constexpr uint16_t kMaxNameId = 1024;
constexpr uint16_t kMaxNamespaceId = 64;
// Matters to writing alone: loading takes blocks for as long as the next index exists, whatever
// number of values each holds.
constexpr int kValuesPerBlock = 1024;
constexpr uint16_t kFirstUnknownNamespaceId = 32;
constexpr uint16_t kLastId = 0xFFFE; // 0xFFFF means "any"

// The two overloads let one template fill all three tables: elements bring their defaults along,
// attributes and namespaces have none.
const ElementDefaultProps* defaultsOf(const ElementNameEntry& entry)
{
    return &entry.defaults;
}

const ElementDefaultProps* defaultsOf(const NameEntry&)
{
    return nullptr;
}

template <class Entry>
void addNames(ldomNameTable& table, const Entry* list)
{
    // A null list adds nothing.
    for (; list && list->id; ++list)
        table.addItem(list->id, String32(list->name), defaultsOf(*list));
}

// The table of a built-in list is made once; a document's copy of it shares its names.
template <auto builtinList, class Entry>
void registerNames(ldomNameTable& table, const Entry* list)
{
    // The shared table replaces the whole of the document's table, so it serves only when that is
    // still empty and the list is the built-in one. Otherwise the names are added one by one to
    // those already there.
    if (list != builtinList || table.count() != 0)
        return addNames(table, list);
    // Runs at the first call for each built-in list, as each list makes its own instance of this
    // template. It starts from a copy of the caller's empty table, which brings the size given in
    // the constructor along.
    static const ldomNameTable builtin = [&table] {
        ldomNameTable filled = table;
        addNames(filled, builtinList);
        return filled;
    }();
    table = builtin;
}

uint16_t idOf(const ldomNameTableItem* item)
{
    return item ? item->id : 0;
}

// Returns false in every case, so that callers can log and fail in one expression.
bool failToUnpack(const char* what)
{
    ZRLog::writeError("Error while deserialization of %s", what);
    return false;
}

} // namespace

// The counters start behind the ranges kept for built-in names: 512 for elements and attributes,
// 32 for namespaces.
lxmlDocBase::lxmlDocBase()
    : _elements{ldomNameTable(kMaxNameId), kFirstUnknownNameId}, _attributes{ldomNameTable(kMaxNameId),
                                                                             kFirstUnknownNameId},
      _namespaces{ldomNameTable(kMaxNamespaceId), kFirstUnknownNamespaceId}, _attributeValues(256), _idNodeMap(256)
{
}

// -- names ------------------------------------------------------------------------------------------------------------

void lxmlDocBase::registerBuiltinNames()
{
    registerElementNames(builtinElementNames);
    registerAttributeNames(builtinAttributeNames);
    registerNamespaceNames(builtinNamespaceNames);
}

void lxmlDocBase::registerElementNames(const ElementNameEntry* list)
{
    registerNames<builtinElementNames>(_elements.table, list);
}

void lxmlDocBase::registerAttributeNames(const NameEntry* list)
{
    registerNames<builtinAttributeNames>(_attributes.table, list);
}

void lxmlDocBase::registerNamespaceNames(const NameEntry* list)
{
    registerNames<builtinNamespaceNames>(_namespaces.table, list);
}

// The next free ids come along with the tables, so new names here don't collide with the copied
// ones. Attribute values and the map of ids stay as they are.
void lxmlDocBase::copyNameTablesFrom(const lxmlDocBase& other)
{
    _elements = other._elements;
    _attributes = other._attributes;
    _namespaces = other._namespaces;
    // These were looked up in the old attribute table; 0 makes noteIdAttribute() look again in the
    // new one.
    _idAttributeId = _nameAttributeId = 0;
}

// When the ids run out, all further names share the last one: going round would make them built-in names.
uint16_t lxmlDocBase::Names::idFor(const Char32* name)
{
    if (const ldomNameTableItem* item = table.findByName(name))
        return item->id;
    table.addItem(nextFreeId, String32(name));
    // In a new document the first unknown element gets 512, the next 513. At 0xFFFE the counter
    // stands still, which keeps it from reaching 0xFFFF.
    return nextFreeId < kLastId ? nextFreeId++ : nextFreeId;
}

uint16_t lxmlDocBase::Names::idFor8(const Char8* name)
{
    // Looks with the UTF-8 bytes first, so that only a name not yet known costs a conversion.
    const ldomNameTableItem* item = table.findByName8(name);
    return item ? item->id : idFor(utf8ToString32(name).data());
}

uint16_t lxmlDocBase::elementIdForName(const Char32* name)
{
    return _elements.idFor(name);
}

uint16_t lxmlDocBase::elementIdForName8(const Char8* name)
{
    return _elements.idFor8(name);
}

uint16_t lxmlDocBase::attributeIdForName(const Char32* name)
{
    return _attributes.idFor(name);
}

uint16_t lxmlDocBase::attributeIdForName8(const Char8* name)
{
    return _attributes.idFor8(name);
}

uint16_t lxmlDocBase::namespaceIdForName(const Char32* name)
{
    return _namespaces.idFor(name);
}

uint16_t lxmlDocBase::namespaceIdForName8(const Char8* name)
{
    return _namespaces.idFor8(name);
}

// Unlike elementIdForName8(), this leaves the table alone and gives 0 for an unknown name.
uint16_t lxmlDocBase::findElementId8(const Char8* name) const
{
    return idOf(_elements.table.findByName8(name));
}

String32List lxmlDocBase::unknownNames() const
{
    String32List names;
    names.add(_elements.table.namesFrom(kFirstUnknownNameId));
    names.add(_attributes.table.namesFrom(kFirstUnknownNameId));
    names.add(_namespaces.table.namesFrom(kFirstUnknownNamespaceId));
    return names;
}

void lxmlDocBase::dumpUnknownNames(const char* path) const
{
    FILE* file = std::fopen(path, "wt");
    if (!file)
        return;
    const auto dump = [file](const char* kind, const ldomNameTable& table, uint16_t firstId) {
        std::fprintf(file, "Unknown %s:\n", kind);
        table.dumpTo(file, firstId);
        std::fputs("-------------------------------\n", file);
    };
    dump("elements", _elements.table, kFirstUnknownNameId);
    dump("attributes", _attributes.table, kFirstUnknownNameId);
    dump("namespaces", _namespaces.table, kFirstUnknownNamespaceId);
    std::fclose(file);
}

// -- attribute values and ids -----------------------------------------------------------------------------------------

String32 lxmlDocBase::attributeValueOf(uint32_t valueId) const
{
    // An id past the end gives an empty string. The comparison is unsigned, so large ids can't
    // turn into negative places.
    return valueId < uint32_t(_attributeValues.count()) ? _attributeValues[int(valueId)] : String32();
}

std::string_view lxmlDocBase::attributeUtf8Of(uint32_t valueId) const
{
    return valueId < uint32_t(_attributeValues.count()) ? _attributeValues.utf8At(int(valueId)) : std::string_view();
}

ldomNode* lxmlDocBase::elementById(const Char32* id) const
{
    const int valueId = _attributeValues.find(id);
    const uint32_t index = valueId < 0 ? 0 : _idNodeMap.get(uint32_t(valueId));
    // An unknown value leaves the index at 0, which lacks the element bit and so gives null. The
    // index is also checked against the nodes held before it is followed.
    return (index & kElementBit) && holdsNode(index) ? nodeByIndex(index) : nullptr;
}

void lxmlDocBase::noteIdAttribute(uint16_t attributeId, uint32_t valueId, const ldomNode* node)
{
    // Looked up when needed and then remembered. As long as the table doesn't know the name, the
    // result is 0 and the next call tries again.
    if (!_idAttributeId)
        _idAttributeId = idOf(_attributes.table.findByName8("id"));
    if (!_nameAttributeId)
        _nameAttributeId = idOf(_attributes.table.findByName8("name"));
    // The "name" of an "a" is a link target just like an "id"; on other elements it is not.
    if (attributeId == _idAttributeId || (attributeId == _nameAttributeId && node->hasElementName8("a")))
        _idNodeMap.set(valueId, node->nodeIndex());
}

void lxmlDocBase::forgetIdAttribute(uint32_t valueId, const ldomNode* node)
{
    // Several elements may carry the same value. The entry goes only when it points to this node,
    // so that another one stays reachable.
    if (_idNodeMap.get(valueId) == node->nodeIndex())
        _idNodeMap.remove(valueId);
}

// -- the cache file ---------------------------------------------------------------------------------------------------

SaveResult lxmlDocBase::persist(const DeadlineTimer& timer)
{
    ZRLog::writeInfo("lxmlDocBase::persist() invoked - converting all nodes to persistent objects");
    bool convertedAny = false;
    // Elements come first, then texts. Each kind is numbered from 1, and the number stands above
    // the four lowest bits of the index: text 3 has the index 48.
    for (const uint32_t elementBit : {kElementBit, 0u}) {
        const uint32_t count = uint32_t(elementBit ? elementCount() : textCount());
        for (uint32_t number = 1; number <= count; ++number) {
            ldomNode* node = nodeByIndex(number << 4 | elementBit);
            if (node->isPersistent() || !node->isInUse())
                continue;
            // The timer is not asked before the first conversion, so even a call with no time left
            // gets one node further. The next call passes over the nodes already converted.
            if (std::exchange(convertedAny, true) && timer.isExpired())
                return SaveResult::TimedOut;
            node->makePersistent();
        }
    }
    return SaveResult::Done;
}

void lxmlDocBase::Names::packInto(PackBuffer& buffer, const char* tag) const
{
    table.packInto(buffer.putMagic(tag));
    // Saved so that names met after loading go on from here instead of taking ids that are in use.
    buffer.putUInt16(nextFreeId);
}

bool lxmlDocBase::Names::unpackFrom(PackBuffer& buffer, const char* tag)
{
    return buffer.checkMagic(tag) && table.unpackFrom(buffer) && !buffer.getUInt16(nextFreeId).hasError();
}

void lxmlDocBase::serializeMaps(PackBuffer& buffer) const
{
    // The buffer may already hold something, so the checksum covers just the bytes from here on.
    // deserializeMaps() must read the parts in this same order.
    const int start = buffer.position();
    buffer.putMagic("MAPS");
    _elements.packInto(buffer, "ELEM");
    _attributes.packInto(buffer, "ATTR");
    _namespaces.packInto(buffer, "NMSP");
    packValues(buffer.putMagic("ATTV"), 0);
    packIdMap(buffer);
    buffer.putCrc(buffer.position() - start);
}

bool lxmlDocBase::deserializeMaps(PackBuffer& buffer)
{
    if (buffer.hasError())
        return false;
    const int start = buffer.position();
    _idAttributeId = _nameAttributeId = 0;
    if (!buffer.checkMagic("MAPS") || !_elements.unpackFrom(buffer, "ELEM"))
        return failToUnpack("Element ID map");
    if (!_attributes.unpackFrom(buffer, "ATTR"))
        return failToUnpack("Attr ID map");
    if (!_namespaces.unpackFrom(buffer, "NMSP"))
        return failToUnpack("NS ID map");
    // Unpacking the values of later blocks adds to the list, so whatever the document held before
    // has to go here.
    _attributeValues.clear();
    if (!buffer.checkMagic("ATTV") || !_attributeValues.unpackFrom(buffer))
        return failToUnpack("AttrValue map");
    // The checksum of the whole comes last, when the tables are already filled: after a false
    // result their contents must not be relied on.
    return unpackIdMap(buffer) && buffer.checkCrc(buffer.position() - start);
}

SaveResult lxmlDocBase::saveNameTables(const DeadlineTimer& timer)
{
    // Rounds up, but to no less than one, because the first block also holds the names: 0 or 1024
    // values give one block, 1025 give two.
    const int blockCount = std::max(1, (_attributeValues.count() + kValuesPerBlock - 1) / kValuesPerBlock);
    return saveBlocks(blockCount, timer, [this](int block) {
        PackBuffer buffer(0, true);
        if (block == 0)
            serializeMaps(buffer);
        else
            packValues(buffer, block);
        return _cacheFile->write(CacheBlockType::NameTables, uint16_t(block), buffer, false);
    });
}

bool lxmlDocBase::loadNameTables()
{
    const auto loadBlock = [this](uint16_t index, auto unpack) {
        PackBuffer block(0, true);
        if (!_cacheFile->read(CacheBlockType::NameTables, index, block))
            return false;
        PackBuffer buffer(block.data(), block.size()); // which doesn't grow when it is damaged
        return unpack(buffer);
    };
    if (!loadBlock(0, [this](PackBuffer& buffer) { return deserializeMaps(buffer); }))
        return false;
    // A value's id is its place in the list, so the blocks must be read in rising order after the
    // first. The first index without a block ends the loop and is no error.
    for (uint16_t index = 1; _cacheFile->findBlock(CacheBlockType::NameTables, index); ++index) {
        if (!loadBlock(index, [this](PackBuffer& buffer) { return _attributeValues.unpackFrom(buffer); }))
            return failToUnpack("AttrValue map");
    }
    return true;
}

void lxmlDocBase::packValues(PackBuffer& buffer, int block) const
{
    const int first = block * kValuesPerBlock;
    // The last block may be short: with 2500 values, block 2 goes from 2048 to 2500. Without any
    // values, block 0 is an empty range.
    const int end = std::min(first + kValuesPerBlock, _attributeValues.count());
    _attributeValues.packRangeInto(buffer, first, end);
}

void lxmlDocBase::packIdMap(PackBuffer& buffer) const
{
    std::vector<std::pair<uint32_t, uint32_t>> entries;
    entries.reserve(size_t(_idNodeMap.count()));
    _idNodeMap.forEach([&entries](uint32_t valueId, uint32_t index) { entries.emplace_back(valueId, index); });
    // Pairs sort by value id first, which gives the order of the file whatever order the map hands
    // them out in.
    std::ranges::sort(entries);

    const int start = buffer.position();
    buffer.putMagic("NIDM").putUInt32(uint32_t(entries.size()));
    for (const auto& [valueId, index] : entries)
        buffer.putUInt32(valueId).putUInt32(index);
    // The tag is written before the length is computed, so the checksum includes it. unpackIdMap()
    // does the same when it checks.
    buffer.putMagic("NIDM").putCrc(buffer.position() - start);
}

bool lxmlDocBase::unpackIdMap(PackBuffer& buffer)
{
    constexpr uint32_t kEntrySize = 8;
    const int start = buffer.position();
    uint32_t count = 0;
    if (buffer.checkMagic("NIDM"))
        buffer.getUInt32(count);
    // A damaged count must not decide how much memory is asked for: with 80 bytes left, no more
    // than 10 pairs are believed. This also keeps the doubled count below within an int.
    if (count > uint32_t(buffer.size() - buffer.position()) / kEntrySize)
        buffer.setError();
    if (buffer.hasError())
        return failToUnpack("ID->Node map");

    // A new map, so that no entries from before the loading remain.
    _idNodeMap = LVBucketMap<uint32_t, uint32_t>(int(count) * 2);
    for (uint32_t i = 0; i < count; ++i) {
        uint32_t valueId = 0;
        uint32_t index = 0;
        buffer.getUInt32(valueId).getUInt32(index);
        _idNodeMap.set(valueId, index);
    }
    if (!buffer.checkMagic("NIDM"))
        return failToUnpack("ID->Node map");
    // The failure is logged only when the checksum differs, and the result is then false.
    return buffer.checkCrc(buffer.position() - start) || failToUnpack("ID->Node map - CRC check failed");
}
