/*
 * Lists where the nested sections of a laid-out book begin, and writes and reads that list. The
 * search tries three places for the body, the first that exists wins, and then goes down through
 * child elements of one kind. It needs a finished layout, because the tops come from the rendered
 * boxes.
 */
#include "dom/section_list.h"

#include "dom/document.h"
#include "dom/page/shown_place.h"

namespace {

void collectSectionsOf(const ldomNode& parent, uint16_t nameId, int depth, AnchorTargets& targets,
                       std::vector<BookSection>& sections)
{
    for (int i = 0; i < parent.childCount(); ++i) {
        if (ldomNode* section = parent.childElementAt(i, nameId)) {
            Rect firstBlock; // the space above it may end the page before
            computeBlockRect(targets.of({section, 0}), firstBlock);
            // Added before its own sections are searched, which keeps the list in document order,
            // with a parent ahead of its children.
            sections.push_back({firstBlock.top, depth});
            collectSectionsOf(*section, nameId, depth + 1, targets, sections);
        }
    }
}

} // namespace

SectionList SectionList::of(const ldomDocument& laidOut)
{
    SectionList sections;
    // Without a layout there are no boxes to measure, so the list stays empty.
    if (laidOut.totalRenderedHeight() <= 0)
        return sections;
    AnchorTargets targets;
    if (const ldomNode* body = laidOut.positionFromString(U"/FictionBook/body[1]").node())
        collectSectionsOf(*body, ElementId::section, 0, targets, sections.items);
    else if (const ldomNode* merged = laidOut.positionFromString(U"/body[1]").node())
        collectSectionsOf(*merged, ElementId::DocFragment, 0, targets, sections.items);
    else if (const ldomNode* mergedAsHtml = laidOut.positionFromString(U"/html/body[1]").node())
        collectSectionsOf(*mergedAsHtml, ElementId::DocFragment, 0, targets, sections.items);
    return sections;
}

bool SectionList::serialize(PackBuffer& buffer) const
{
    buffer.putUInt32(uint32_t(items.size()));
    for (const BookSection& section : items)
        buffer.putInt32(section.top).putInt32(section.depth);
    return !buffer.hasError();
}

bool SectionList::deserialize(PackBuffer& buffer)
{
    items.clear();
    uint32_t count = 0;
    buffer.getUInt32(count);
    // The error test ends the loop early when the count promises more than the buffer holds. A
    // list that failed to load may be partly filled.
    for (uint32_t i = 0; i < count && !buffer.hasError(); ++i) {
        BookSection& section = items.emplace_back();
        buffer.getInt32(section.top).getInt32(section.depth);
    }
    return !buffer.hasError();
}
