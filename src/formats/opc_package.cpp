/*
 * Finds the parts of a package by content type and by relationship, and opens them from the
 * container. The constructor of the package reads the content types at once, while each part reads
 * its relationships at the first question about them and keeps them. Names of parts are stored
 * without a leading slash, so that content types and the targets of relationships can be compared.
 * What is missing leads to empty names and null streams.
 */
#include "formats/opc_package.h"

#include "core/log.h"
#include "core/paths.h"
#include "formats/book_metadata.h"
#include "formats/element_reader.h"

namespace {

struct ContentTypesReader : ElementReader {
    void startElement(std::u32string_view name) override
    {
        const String32 type = attribute(U"ContentType");
        const String32 part = attribute(U"PartName");
        if (name == U"Override") {
            // When several parts share a content type, the last one listed stays.
            partsByType[type] = part;
            types[isPathDelimiter(part[0]) ? part.substr(1) : part] = type;
        } else if (name == U"Default") {
            // The dot keeps extensions apart from names of parts in the same map: "xml" becomes
            // ".xml".
            types[String32(U".") + attribute(U"Extension")] = type;
        }
    }

    std::map<String32, String32> partsByType;
    std::map<String32, String32> types;
};

struct RelationshipsReader : ElementReader {
    void startElement(std::u32string_view name) override
    {
        // The key begins with the type's last segment, and targetForRelation searches by that.
        if (name == U"Relationship")
            targets[{LVPathFileName(attribute(U"Type")), attribute(U"Id")}] = resolveTarget(attribute(U"Target"));
    }

    String32 resolveTarget(const String32& target) const
    {
        // An outside address stays as written. The colon finds those with a scheme even where the
        // mode isn't given.
        if (target.isEmpty() || attribute(U"TargetMode") == U"External" || target.findChar(':') >= 0)
            return target;
        // A relative target counts from the folder of the part that owns the relationship, not
        // from the root.
        const String32 path = LVPathIsAbsolute(target) ? target : LVJoinRelativePath(folder, target);
        return isPathDelimiter(path[0]) ? path.substr(1) : path;
    }

    String32 folder;
    std::map<std::pair<String32, String32>, String32> targets;
};

} // namespace

LVStreamRef PackagePart::openContent() const
{
    return _container && !_name.isEmpty() ? _container->OpenItemStream(_name, OpenRead) : nullptr;
}

String32 PackagePart::targetForRelation(std::u32string_view type, const String32& id)
{
    // The flag is set before reading, so a part without relationships isn't searched for them
    // again.
    if (!std::exchange(_hasReadRelationships, true))
        readRelationships();
    // An empty id sorts before all others, so the search lands on the first relationship of the
    // type. With an id it may land on the next greater key, therefore both type and id are
    // compared afterwards.
    const auto found = _targets.lower_bound({String32(type.data(), int(type.size())), id});
    const bool fits =
        found != _targets.end() && found->first.first.view() == type && (id.isEmpty() || found->first.second == id);
    return fits ? found->second : String32();
}

PackagePart PackagePart::partForRelation(std::u32string_view type, const String32& id)
{
    return {_container, targetForRelation(type, id)};
}

void PackagePart::readRelationships()
{
    RelationshipsReader reader;
    reader.folder = LVPathDirectoryPart(_name, false);
    // For "word/document.xml" this opens "word/_rels/document.xml.rels". The root's name is "/",
    // which has no file name and leads to "_rels/.rels".
    reader.readXml(PackagePart(_container, reader.folder + U"_rels/" + LVPathFileName(_name) + U".rels").openContent());
    _targets = std::move(reader.targets);
}

PackageReader::PackageReader(const LVContainerRef& container) : PackagePart(container, U"/")
{
    ContentTypesReader reader;
    reader.readXml(makePart(U"[Content_Types].xml").openContent());
    _partsByContentType = std::move(reader.partsByType);
    _contentTypes = std::move(reader.types);
}

String32 PackageReader::contentTypeOf(const String32& partName) const
{
    // A part's own type goes before that of its extension: ".xml" is tried only when
    // "word/main.xml" has no entry.
    auto found = _contentTypes.find(partName);
    if (const size_t dot = partName.view().rfind('.'); found == _contentTypes.end() && dot != partName.view().npos)
        found = _contentTypes.find(partName.substr(int(dot)));
    return found == _contentTypes.end() ? String32() : found->second;
}

String32 PackageReader::partNameForContentType(const String32& type) const
{
    const auto found = _partsByContentType.find(type);
    return found == _partsByContentType.end() ? String32() : found->second;
}

void PackageReader::importCoreProperties(BookMetadata& metadata) const
{
    const LVStreamRef stream =
        makePart(partNameForContentType(U"application/vnd.openxmlformats-package.core-properties+xml")).openContent();
    if (stream)
        metadata.readDublinCore(stream);
    else
        ZRLog::writeError("Couldn't read core properties");
}
