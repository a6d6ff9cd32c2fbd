/*
 * Finds the package file by way of the container file and reads it in one pass. Manifest items,
 * spine references and collections are first stored by their ids; finish() ties them together, so
 * it must follow readXml(). Metadata is gathered from an element's start tag to its end tag, where
 * its attributes can still be asked for as long as it has no child elements. Paths are resolved as
 * they are read, so those in the result count from the book's root.
 */
#include "formats/epub/epub_package.h"

#include <algorithm>
#include <map>

#include "core/log.h"
#include "core/paths.h"
#include "core/text/string_convert.h"
#include "core/text/text_tools.h"
#include "formats/element_reader.h"
#include "stream/parser/text_references.h"

namespace {

constexpr int kMaxFallbacks = 8; // they may go round in a circle

class RootFileReader : public ElementReader {
public:
    String32 path;

private:
    void startElement(std::u32string_view name) override
    {
        // The first root file that names a path wins; a book may list several renditions.
        if (name == U"rootfile" && path.isEmpty())
            path = attribute(U"full-path");
    }
};

class PackageFileReader : public ElementReader {
public:
    explicit PackageFileReader(const String32& path) : _path(path) {}

    EpubPackage finish();

private:
    struct ManifestItem : EpubItem {
        String32 fallback;
    };
    struct ItemRef {
        String32 id;
        bool isLinear;
    };
    struct Collection {
        String32 name;
        String32 position;
        bool isSeries = true; // unless it says otherwise
    };

    void startElement(std::u32string_view name) override;
    void endElement(std::u32string_view name) override;
    void readManifestItem();
    void readMetadataText(std::u32string_view name, const String32& text);
    void readMeta(const String32& text);

    const ManifestItem* findItem(const String32& id) const;
    EpubItem shownItem(const String32& id) const;
    void chooseSeries();

    const String32 _path;
    EpubPackage _package;
    std::map<String32, ManifestItem> _manifest;
    std::vector<ItemRef> _itemRefs;
    std::map<String32, Collection> _collections; // by "#" and their id
    std::vector<String32> _collectionOrder;
    String32 _uniqueId;
    String32 _coverId;
    String32 _ncxId;
    bool _isInMetadata = false;
};

void PackageFileReader::startElement(std::u32string_view name)
{
    if (name == U"item") {
        readManifestItem();
    } else if (name == U"itemref") {
        // An item is linear unless it says "no", so a missing attribute counts as linear.
        _itemRefs.push_back({attribute(U"idref"), attribute(U"linear") != "no"});
    } else if (name == U"spine") {
        _ncxId = attribute(U"toc");
    } else if (name == U"package") {
        // The package element is the root, so this id is known before the identifiers are read.
        _uniqueId = attribute(U"unique-identifier");
    } else if (name == U"metadata") {
        _isInMetadata = true;
    } else if (_isInMetadata) {
        gatherText();
    }
}

void PackageFileReader::endElement(std::u32string_view name)
{
    // The flag falls before the test below, so the end of the metadata element isn't itself taken
    // for a piece of metadata.
    if (name == U"metadata")
        _isInMetadata = false;
    if (!_isInMetadata)
        return;
    String32 lowerCaseName(name.data(), int(name.size())); // the first packages had "dc:Title"
    lowerCaseName.toLowerCase();
    String32 text = takeText();
    normalizeParsedText(text, TF_NO_ENTITIES, nullptr); // the parser has decoded them
    readMetadataText(lowerCaseName.view(), text);
}

void PackageFileReader::readManifestItem()
{
    // The link is resolved against the package file's path, while the fallback stays an id until
    // shownItem() follows it.
    ManifestItem item{{resolveEpubPath(_path, attribute(U"href")), attribute(U"media-type")}, attribute(U"fallback")};
    item.mediaType.toLowerCase();
    const String32 properties = attribute(U"properties");
    if (hasSpaceSeparatedWord(properties.view(), U"nav"))
        _package.navPath = item.path;
    if (hasSpaceSeparatedWord(properties.view(), U"cover-image"))
        _package.metadata.coverFile = item.path;
    if (item.mediaType == "text/css")
        _package.styleSheets.push_back(item.path);
    // This finds the NCX file by its type; finish() replaces it when the spine names one by id.
    if (item.mediaType == "application/x-dtbncx+xml")
        _package.ncxPath = item.path;
    // Of items with the same id the first stays, as emplace() doesn't overwrite. The id is read
    // from the tag's attributes, not from the item, which is moved from here.
    _manifest.emplace(attribute(U"id"), std::move(item));
}

void PackageFileReader::readMetadataText(std::u32string_view name, const String32& text)
{
    BookMetadata& metadata = _package.metadata;
    // For fields with a single value the first text that isn't empty stays; authors and keywords
    // add up instead.
    const auto keepFirst = [&text](String32& field) {
        if (field.isEmpty())
            field = text;
    };
    if (name == U"title") {
        keepFirst(metadata.title);
    } else if (name == U"creator") {
        metadata.addAuthor(text);
    } else if (name == U"language") {
        keepFirst(metadata.language);
    } else if (name == U"description") {
        keepFirst(metadata.description);
    } else if (name == U"subject") {
        metadata.addKeyword(text);
    } else if (name == U"source") {
        keepFirst(_package.pageSource);
    } else if (name == U"identifier") {
        std::vector<String32>& identifiers = _package.identifiers;
        identifiers.push_back(text);
        // Moves the unique identifier to the front, where the search for a font key begins: after
        // "A" is stored and the unique "B" is added, the order is "B", "A".
        if (!_uniqueId.isEmpty() && attribute(U"id") == _uniqueId)
            identifiers.front().swap(identifiers.back());
    } else if (name == U"meta") {
        readMeta(text);
    }
}

void PackageFileReader::readMeta(const String32& text)
{
    const String32 property = attribute(U"property");
    // The older form keeps its value in attributes, and its content is the id of a manifest item,
    // which is looked up in finish().
    if (attribute(U"name") == "cover") {
        _coverId = attribute(U"content");
    } else if (property == "belongs-to-collection" && attribute(U"refines").isEmpty()) {
        // The "#" makes the key equal to what "refines" holds: a collection with the id "c1" is
        // stored as "#c1", and a position that refines "#c1" lands in the same entry. The map
        // creates entries on demand, so a refinement may even come first. A collection that
        // refines another one is not listed here.
        _collectionOrder.push_back(U"#" + attribute(U"id"));
        _collections[_collectionOrder.back()].name = text;
    } else if (property == "group-position") {
        _collections[attribute(U"refines")].position = text;
    } else if (property == "collection-type") {
        _collections[attribute(U"refines")].isSeries = text == "series";
    }
}

const PackageFileReader::ManifestItem* PackageFileReader::findItem(const String32& id) const
{
    const auto found = _manifest.find(id);
    // An empty id finds nothing, even if an item without an id was stored under it. Otherwise an
    // item with no fallback could fall back to that one.
    return id.isEmpty() || found == _manifest.end() ? nullptr : &found->second;
}

EpubItem PackageFileReader::shownItem(const String32& id) const
{
    const ManifestItem* item = findItem(id);
    // Looks at the item itself and at most eight fallbacks, nine items in all. If "a" falls back
    // to "b" and "b" to "a", and neither can be shown, the loop still ends.
    for (int step = 0; item && step <= kMaxFallbacks; ++step, item = findItem(item->fallback)) {
        if (item->isMarkup() || item->isPicture() || item->isSvg())
            return *item;
    }
    ZRLog::writeError("The item %s of the spine is missing or can't be shown", string32ToUtf8(id).data());
    // The empty item keeps its place in the spine, and the import passes over it by its empty
    // path.
    return {};
}

// A book may also belong to a set, such as a publisher's hundred best: that serves when there is no series.
void PackageFileReader::chooseSeries()
{
    if (_collectionOrder.empty())
        return;
    const auto series = std::find_if(_collectionOrder.begin(), _collectionOrder.end(),
                                     [this](const String32& id) { return _collections[id].isSeries; });
    // The first series in the order of the file wins, otherwise the first collection: with a set
    // followed by a series, the series is taken.
    const Collection& chosen = _collections[series == _collectionOrder.end() ? _collectionOrder.front() : *series];
    _package.metadata.seriesName = chosen.name;
    _package.metadata.seriesNumber = chosen.position;
}

EpubPackage PackageFileReader::finish()
{
    // Done after the whole file is read, since a reference or a fallback may name any item of the
    // manifest.
    for (const ItemRef& itemRef : _itemRefs)
        _package.spine.push_back({shownItem(itemRef.id), itemRef.isLinear});
    if (const ManifestItem* ncx = findItem(_ncxId))
        _package.ncxPath = ncx->path;
    // A cover marked in the manifest goes before one named by the older meta element.
    if (const ManifestItem* cover = findItem(_coverId); cover && _package.metadata.coverFile.isEmpty())
        _package.metadata.coverFile = cover->path;
    chooseSeries();
    // The package is moved out, so the reader is of no use afterwards.
    return std::move(_package);
}

} // namespace

// Many a book names a wrong type for its pages, such as "text/xml", or none.
bool EpubItem::isMarkup() const
{
    // The ending of the name counts as much as the type, so "page.xhtml" listed as "text/xml" is
    // still markup.
    return mediaType == "application/xhtml+xml" || mediaType == "text/html" || path.endsWithAscii(".xhtml") ||
           path.endsWithAscii(".html") || path.endsWithAscii(".htm");
}

bool EpubItem::isPicture() const
{
    return mediaType == "image/jpeg" || mediaType == "image/png" || mediaType == "image/gif";
}

std::optional<EpubPackage> EpubPackage::read(LVContainer& parts)
{
    RootFileReader root;
    root.readXml(parts.OpenItemStream(kEpubContainerFile, OpenRead));
    const String32 path = resolveEpubPath({}, root.path);
    const LVStreamRef file = parts.OpenItemStream(path, OpenRead);
    if (!file) {
        ZRLog::writeError("The book has no package file \"%s\"", string32ToUtf8(path).data());
        return std::nullopt;
    }
    PackageFileReader reader(path);
    reader.readXml(file);
    return reader.finish();
}

String32 resolveEpubPath(const String32& path, const String32& href)
{
    // Links are percent-encoded but names in the archive are not: "text/a%20b.xhtml" named in
    // "OEBPS/content.opf" becomes "OEBPS/text/a b.xhtml".
    const String32 joined = LVJoinRelativePath(LVPathDirectoryPart(path, false), percentDecode(href));
    // Paths from the root have no leading slash, so "/text/a.xhtml" is cut to "text/a.xhtml".
    return joined[0] == '/' ? joined.substr(1) : joined;
}
