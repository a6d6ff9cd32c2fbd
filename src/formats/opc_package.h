// A package of the Open Packaging Conventions, as DOCX and FB3 books are: a ZIP archive whose parts are found by their
// content types ("[Content_Types].xml") and by the relationships of other parts ("_rels/NAME.rels" beside each).
#pragma once

#include <map>

#include "stream/container.h"

struct BookMetadata;

class PackagePart {
public:
    PackagePart(LVContainerRef container, const String32& name) : _container(std::move(container)), _name(name) {}

    LVStreamRef openContent() const; // null when the part is missing

    // A part's name, or an outside address; empty when there is no such relationship. Types are told apart by their
    // last segment, such as "image": strict and transitional documents differ in the rest.
    String32 targetForRelation(std::u32string_view type, const String32& id = {}); // without an id: any of the type
    PackagePart partForRelation(std::u32string_view type, const String32& id = {});

protected:
    LVContainerRef _container;

private:
    void readRelationships();

    String32 _name;
    std::map<std::pair<String32, String32>, String32> _targets; // by type and id
    bool _hasReadRelationships = false;
};

// The package is its own root part.
class PackageReader : public PackagePart {
public:
    explicit PackageReader(const LVContainerRef& container); // which may be null

    String32 partNameForContentType(const String32& type) const; // empty when there is none
    String32 contentTypeOf(const String32& partName) const;      // its own, or that of all parts with its extension
    bool hasPart(const String32& name) const { return !makePart(name).openContent().isNull(); }
    PackagePart makePart(const String32& name) const { return {_container, name}; }

    void importCoreProperties(BookMetadata& metadata) const;

private:
    std::map<String32, String32> _partsByContentType;
    std::map<String32, String32> _contentTypes; // by part ("word/main.xml") and by extension (".xml")
};
