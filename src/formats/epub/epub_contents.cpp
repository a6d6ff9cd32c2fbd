/*
 * Reads a book's contents and page list as flat lists of entries, each with a title, a link and a
 * depth, and hands them to the joined book and the page map. One reader for each format fills the
 * lists while the XML runs past; both share the bookkeeping of list and depth. Contents and pages
 * are taken separately, so they may come from different files. What the document already has is
 * left alone, which makes the order of the calls the order of preference.
 */
#include "formats/epub/epub_contents.h"

#include "core/text/text_tools.h"
#include "dom/document.h"
#include "formats/element_reader.h"
#include "formats/epub/epub_package.h"
#include "formats/joined_book.h"

namespace {

class NavigationReader : public ElementReader {
public:
    std::vector<ContentsEntry> contents;
    std::vector<ContentsEntry> pages;

protected:
    void beginList(std::vector<ContentsEntry>* list) // null for one that we have no use for
    {
        // The depth starts afresh with each list, because entries met outside a list count down in
        // endEntry() without having counted up.
        _list = list;
        _depth = 0;
    }
    void beginEntry()
    {
        // An entry takes the depth before it is raised: the first gets 0, one opened inside it 1,
        // and the next after both have ended 0 again.
        if (_list)
            _list->push_back({{}, {}, _depth++});
    }
    void endEntry() { --_depth; }
    ContentsEntry* lastEntry() { return _list && !_list->empty() ? &_list->back() : nullptr; }

private:
    std::vector<ContentsEntry>* _list = nullptr;
    int _depth = 0;
};

// <nav epub:type="toc"> <ol> <li> <a href="link">title</a> <ol> ...
class NavDocumentReader : public NavigationReader {
    void startElement(std::u32string_view name) override
    {
        if (name == U"nav") {
            const String32 type = attribute(U"type");
            const auto isFor = [&](std::u32string_view use) { return hasSpaceSeparatedWord(type.view(), use); };
            beginList(isFor(U"toc") ? &contents : isFor(U"page-list") ? &pages : nullptr);
        } else if (name == U"ol" || name == U"ul") {
            // A nested list ends the title of the entry around it; otherwise the titles of its
            // children would run into it.
            endTitle();
        } else if (name == U"li") {
            endTitle();
            beginEntry();
            // True only when an entry was really added, so endTitle() and the link below can use
            // lastEntry() without a check for null.
            _isInTitle = lastEntry() != nullptr;
            gatherText();
        } else if (name == U"a" && _isInTitle && lastEntry()->link.isEmpty()) {
            lastEntry()->link = attribute(U"href");
        }
    }

    void endElement(std::u32string_view name) override
    {
        if (name == U"li") {
            endTitle();
            endEntry();
        } else if (name == U"nav") {
            endTitle();
            beginList(nullptr);
        }
    }

    void beginList(std::vector<ContentsEntry>* list)
    {
        _isInTitle = false;
        NavigationReader::beginList(list);
    }

    void endTitle()
    {
        // The flag is cleared as it is tested, so the title is stored once although several tags
        // may end it.
        if (std::exchange(_isInTitle, false))
            lastEntry()->title = takeText();
    }

    bool _isInTitle = false;
};

// <navMap> <navPoint> <navLabel><text>title</text></navLabel> <content src="link"/> <navPoint> ...
class NcxReader : public NavigationReader {
    static bool isEntry(std::u32string_view name) { return name == U"navPoint" || name == U"pageTarget"; }

    void startElement(std::u32string_view name) override
    {
        if (name == U"navMap")
            beginList(&contents);
        else if (name == U"pageList")
            beginList(&pages);
        else if (isEntry(name))
            beginEntry();
        else if (name == U"text")
            gatherText();
        else if (name == U"content" && lastEntry() && lastEntry()->link.isEmpty())
            lastEntry()->link = attribute(U"src");
    }

    void endElement(std::u32string_view name) override
    {
        if (name == U"navMap" || name == U"pageList")
            beginList(nullptr);
        else if (isEntry(name))
            endEntry();
        else if (name == U"text" && lastEntry() && lastEntry()->title.isEmpty())
            lastEntry()->title = takeText();
    }
};

void importMissing(NavigationReader&& reader, const String32& path, JoinedBook& joined, ldomDocument& document)
{
    if (path.isEmpty())
        return;
    reader.readXml(openPartForParsing(*document.container(), path));
    if (document.toc()->childCount() == 0)
        joined.addContents(path, reader.contents);
    if (document.pageMap()->itemCount() > 0)
        return;
    // A page whose link is empty or leads to no place in the joined book is dropped.
    for (const ContentsEntry& page : reader.pages) {
        const ldomXPointerBase place = page.link.isEmpty() ? ldomXPointerBase() : joined.findPlace(path, page.link);
        if (place.isSet())
            document.pageMap()->addPage(page.title, place, {});
    }
}

} // namespace

void importEpubContents(const EpubPackage& package, JoinedBook& joined, ldomDocument& document)
{
    importMissing(NavDocumentReader(), package.navPath, joined, document);
    // The second file is opened only if something is still missing; importMissing() checks again
    // which of the two it is.
    if (document.toc()->childCount() == 0 || document.pageMap()->itemCount() == 0)
        importMissing(NcxReader(), package.ncxPath, joined, document);
    if (document.toc()->childCount() == 0)
        joined.addContentsOfParts();
    if (document.pageMap()->itemCount() > 0)
        document.pageMap()->setSource(package.pageSource);
}
