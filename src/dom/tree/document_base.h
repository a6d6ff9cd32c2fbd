// The middle layer of a document: the ids that its nodes store in place of names and attribute values, and the map that
// finds an element by its id attribute. Ids never change for the life of a document and its cache file.
#pragma once

#include <cstdint>

#include "core/bucket_map.h"
#include "core/text/indexed_list.h"
#include "core/text/string_list.h"
#include "dom/tree/name_table.h"
#include "dom/tree/node_collection.h"

class PackBuffer;

class lxmlDocBase : public tinyNodeCollection {
public:
    // -- names --------------------------------------------------------------------------------------------------------

    // A new document knows no names until its maker registers lists; null is ignored.
    void registerBuiltinNames();
    void registerElementNames(const ElementNameEntry* list);
    void registerAttributeNames(const NameEntry* list);
    void registerNamespaceNames(const NameEntry* list);
    void copyNameTablesFrom(const lxmlDocBase& other);

    // An unknown name gets the next free id. So does an empty one, every time: "no namespace" is NamespaceId::none.
    uint16_t elementIdForName(const Char32* name);
    uint16_t elementIdForName8(const Char8* name);
    uint16_t attributeIdForName(const Char32* name);
    uint16_t attributeIdForName8(const Char8* name);
    uint16_t namespaceIdForName(const Char32* name);
    uint16_t namespaceIdForName8(const Char8* name);
    uint16_t findElementId8(const Char8* name) const; // 0 for an unknown name

    const ldomNameTable& elementNames() const { return _elements.table; }
    const ldomNameTable& attributeNames() const { return _attributes.table; }
    const ldomNameTable& namespaceNames() const { return _namespaces.table; }

    // The names that came from no list: elements, attributes and namespaces.
    String32List unknownNames() const;
    void dumpUnknownNames(const char* path) const;

    // -- attribute values and ids -------------------------------------------------------------------------------------

    uint32_t valueIdFor(const Char32* text) { return uint32_t(_attributeValues.add(text)); }
    String32 attributeValueOf(uint32_t valueId) const;        // empty for an id that has none
    std::string_view attributeUtf8Of(uint32_t valueId) const; // the same as it is stored; good until one is added

    ldomNode* elementById(const Char32* id) const; // by its "id", or as an anchor by its "name"; null when none
    void noteIdAttribute(uint16_t attributeId, uint32_t valueId, const ldomNode* node);
    void forgetIdAttribute(uint32_t valueId, const ldomNode* node);

    // -- the cache file -----------------------------------------------------------------------------------------------

    SaveResult persist(const DeadlineTimer& timer); // makes every node persistent; at least one, however short the time
    void serializeMaps(PackBuffer& buffer) const;
    bool deserializeMaps(PackBuffer& buffer);
    [[nodiscard]] SaveResult saveNameTables(const DeadlineTimer& timer); // goes on where time ran out
    [[nodiscard]] bool loadNameTables();

protected:
    lxmlDocBase();
    lxmlDocBase(const lxmlDocBase& other) = default;

private:
    struct Names {
        ldomNameTable table;
        uint16_t nextFreeId;

        uint16_t idFor(const Char32* name);
        uint16_t idFor8(const Char8* name);
        void packInto(PackBuffer& buffer, const char* tag) const;
        bool unpackFrom(PackBuffer& buffer, const char* tag);
    };

    void packValues(PackBuffer& buffer, int block) const;
    void packIdMap(PackBuffer& buffer) const;
    bool unpackIdMap(PackBuffer& buffer);

    Names _elements;
    Names _attributes;
    Names _namespaces;
    uint16_t _idAttributeId = 0; // like the next, 0 until the attribute is known
    uint16_t _nameAttributeId = 0;
    String32IndexedList _attributeValues;
    LVBucketMap<uint32_t, uint32_t> _idNodeMap; // value id to node index
};
