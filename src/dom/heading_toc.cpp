// A table of contents for a book that brings none, made from its headings.

#include <bit>

#include "dom/document.h"
#include "dom/title_text.h"
#include "style/style_record.h"

namespace {

constexpr int kNoHeading = 0;
constexpr int32_t kLevelHints =
    kHintTocLevel1 | kHintTocLevel2 | kHintTocLevel3 | kHintTocLevel4 | kHintTocLevel5 | kHintTocLevel6;

int headingLevelOf(const ldomNode* element, bool useHints)
{
    if (const StyleRecord* style = useHints ? element->style() : nullptr) {
        // The hint to ignore an element wins over a level hint and over its being h1 to h6. An
        // element without a style or a level hint is judged by its name.
        if (style->hasHint(kHintTocIgnore))
            return kNoHeading;
        // The division moves the bit of level 1 to position 0, so level 1 gives 0 + 1 and level 3,
        // two bits higher, gives 2 + 1. This needs the six hints to be neighbouring bits in rising
        // order; if several are set, the lowest level wins.
        if (style->hasHint(kLevelHints))
            return std::countr_zero(uint32_t(style->zrHint.value & kLevelHints) / kHintTocLevel1) + 1;
    }
    const int id = element->nameId();
    return id >= ElementId::h1 && id <= ElementId::h6 ? id - ElementId::h1 + 1 : kNoHeading;
}

// A level that the book has skipped gets an entry without a name.
void addHeadingTocEntry(ldomNode* element, bool useHints)
{
    const int level = headingLevelOf(element, useHints);
    if (level == kNoHeading)
        return;
    const ldomXPointerBase position(element, 0);
    TocEntry* parent = element->document()->toc();
    // Goes down along the last entries to the parent of the new one. If an h3 follows an h1
    // directly, the h1 has no child yet, so a nameless entry of level 2 is added and the h3 goes
    // below it.
    while (parent->level() + 1 < level) {
        const int count = parent->childCount();
        parent = count > 0 ? parent->childAt(count - 1) : parent->addChild({}, position, {});
    }
    parent->addChild(titleText(*element), position, {});
}

} // namespace

void ldomDocument::makeHeadingToc()
{
    rebuildTocFromHeadings(false);
}

void ldomDocument::makeHintedToc()
{
    rebuildTocFromHeadings(true);
    // If no heading gave an entry, the document's fragments supply the entries instead.
    if (_toc.childCount() == 0)
        rootElement()->visitElements([](ldomNode* element) { element->addFragmentTocEntry(); });
    _toc.setPage(1);
}

void ldomDocument::rebuildTocFromHeadings(bool useHints)
{
    _toc.clearChildren();
    _hasTocPagesFromCache = false;
    _toc.setPercent(0);
    rootElement()->visitElements([useHints](ldomNode* element) { addHeadingTocEntry(element, useHints); });
}
