// What the lines of a paragraph mean to page splitting: where a page may break between them, and which footnotes they
// cite. For the enhanced layout, the legacy layout and table cells alike.
#pragma once

#include <cstddef>
#include <vector>

#include "core/text/string_classes.h"
#include "render/pages/page_split_context.h"
#include "render/text/formatted_text.h"

class ldomNode;
struct StyleRecord;

// The LayoutLine flags that the style's orphans and widows ask of one line of so many.
int orphanAndWidowFlags(const StyleRecord& style, size_t index, size_t lineCount);
// Those, and what the line's floats and boxes ask for.
int formattedLineFlags(const StyleRecord& style, const FormattedText& text, size_t index);

// Where a page ends within a line that is no higher, as beside a break in the next cell of a table, the line stands
// whole on one of the two pages, and reaches into the margin: on the first, unless it only just begins there.
constexpr bool fitsIntoMargin(int lineHeight, int pageHeight)
{
    return lineHeight <= pageHeight / 8;
}

// Rows of pixels through which no page may end.
struct SolidBand {
    int top;
    int bottom;
};
// The heights at which a page may end, sorted.
std::vector<int> breaksBetween(std::vector<SolidBand> bands);
int nextBreakBelow(int height, const std::vector<int>& breaks); // INT_MAX below the last
// Those inside a line that is higher than a page, from its top: between the rows of a formula or the lines of a box.
std::vector<int> breaksInside(const FormattedText& text, const FormattedLine& line, int pageHeight);

// The same for a float that is laid out.
std::vector<int> breaksInsideFloat(ldomNode* floatBox, int pageHeight);

// Calls report(top, bottom, flags), from the line's top, for all of it or for each part between those breaks.
template <class Report>
void reportFormattedLine(const FormattedText& text, const FormattedLine& line, int flags, int pageHeight, Report report)
{
    int top = 0;
    for (const int bottom : breaksInside(text, line, pageHeight)) {
        report(top, bottom, flags & ~LINE_KEEP_WITH_NEXT);
        flags &= ~LINE_KEEP_WITH_PREVIOUS;
        top = bottom;
    }
    report(top, line.height, flags);
}

bool showsFootnotesOnPages(const ldomNode* element);
// The id under which the element is shown at the foot of pages; empty for all that is not the body of a footnote.
String32 footnoteIdOf(const ldomNode* element, const StyleRecord& style);
// Gives the context a link for every target within the book that a link beginning in this line has.
void addFootnoteLinks(PageSplitContext& context, const FormattedText& text, const FormattedLine& line);

// While it lives, the lines that a context is given are the body of that footnote. An empty id does nothing.
class FootnoteScope {
public:
    FootnoteScope(PageSplitContext& context, const String32& id);
    ~FootnoteScope();
    FootnoteScope(const FootnoteScope&) = delete;
    FootnoteScope& operator=(const FootnoteScope&) = delete;

private:
    PageSplitContext* _context;
};
