/*
 * Builds the document's tree of contents, either from a flat list of entries with depths or from
 * the title elements in the text. For a list, all places are settled first, because an entry
 * without one may depend on entries after it; only then are the entries hung into the tree, in
 * their order.
 */
#include "formats/book_contents.h"

#include <vector>

#include "dom/document.h"
#include "dom/title_text.h"

namespace {

constexpr size_t kMaxLevels = 32;

std::vector<ldomXPointerBase> findPlaces(std::span<const ContentsEntry> entries, const LinkResolver& resolve)
{
    std::vector<ldomXPointerBase> places(entries.size());
    size_t firstWaiting = 0; // from here on no entry has a place
    for (size_t i = 0; i < entries.size(); ++i) {
        if (!entries[i].link.isEmpty())
            places[i] = resolve(entries[i].link);
        if (!places[i].isSet())
            continue;
        int depth = entries[i].depth;
        // Walks back to the nearest entry of each lesser depth. With depths 0, 1, 1, 2 and a link
        // only in the last, the third entry takes its place, the second is passed over, and the
        // first takes it too.
        for (size_t above = i; above-- > firstWaiting;) {
            if (entries[above].depth < depth) {
                places[above] = places[i];
                depth = entries[above].depth;
            }
        }
        // Whatever was passed over has been closed by a later entry no deeper than itself, so it
        // can't get a place any more.
        firstWaiting = i + 1;
    }
    return places;
}

} // namespace

void addContents(ldomDocument& document, std::span<const ContentsEntry> entries, const LinkResolver& resolve)
{
    struct Parent {
        TocEntry* entry;
        int depth;
    };
    std::vector<Parent> parents;
    const std::vector<ldomXPointerBase> places = findPlaces(entries, resolve);
    for (size_t i = 0; i < entries.size(); ++i) {
        // What stays are the entries less deep than this one, at most 31 of them, so the tree gets
        // no deeper than 32 levels. Depths may jump: right after depth 0, one of depth 3 becomes
        // its direct child.
        while (!parents.empty() && (parents.back().depth >= entries[i].depth || parents.size() >= kMaxLevels))
            parents.pop_back();
        if (!places[i].isSet())
            continue;
        TocEntry* parent = parents.empty() ? document.toc() : parents.back().entry;
        parents.push_back({parent->addChild(entries[i].title, places[i], {}), entries[i].depth});
    }
}

void listAllTitles(ldomDocument& document)
{
    // Cleared first, or the titles would be added behind the entries already there.
    document.toc()->clearChildren();
    document.rootElement()->visitElements([&document](ldomNode* element) {
        if (element->nameId() != ElementId::title)
            return;
        if (const String32 title = titleText(*element); !title.isEmpty())
            document.toc()->addChild(title, ldomXPointerBase(element, 0), {});
    });
}
