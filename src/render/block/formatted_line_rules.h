// What the lines of a paragraph mean to page splitting: where a page may break between them, and which footnotes they
// cite. For the enhanced layout, the legacy layout and table cells alike.
#pragma once

#include <cstddef>

#include "core/text/string_classes.h"

class FormattedText;
class PageSplitContext;
class ldomNode;
struct FormattedLine;
struct StyleRecord;

// The LayoutLine flags that the style's orphans and widows ask of one line of so many.
int orphanAndWidowFlags(const StyleRecord& style, size_t index, size_t lineCount);
// Those, and what the line's floats and boxes ask for.
int formattedLineFlags(const StyleRecord& style, const FormattedText& text, size_t index);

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
