#include "render/block/formatted_line_rules.h"

#include "dom/document.h"
#include "render/pages/page_split_context.h"
#include "render/text/formatted_text.h"
#include "style/style_record.h"

namespace {

const ldomNode* enclosingLink(const ldomNode* node)
{
    while (node && node->nameId() != ElementId::a)
        node = node->parentNode();
    return node;
}

} // namespace

int orphanAndWidowFlags(const StyleRecord& style, size_t index, size_t lineCount)
{
    const size_t linesAfter = lineCount - 1 - index;
    const bool wouldLeaveOrphans = index > 0 && index < size_t(style.orphans);
    const bool wouldLeaveWidows = linesAfter > 0 && linesAfter < size_t(style.widows);
    return (wouldLeaveOrphans ? LINE_KEEP_WITH_PREVIOUS : 0) | (wouldLeaveWidows ? LINE_KEEP_WITH_NEXT : 0);
}

int formattedLineFlags(const StyleRecord& style, const FormattedText& text, size_t index)
{
    const FormattedLine& line = text.lines()[index];
    return orphanAndWidowFlags(style, index, text.lines().size()) |
           (line.flags & LINE_AVOID_BREAK_BEFORE ? LINE_KEEP_WITH_PREVIOUS : 0) |
           (line.flags & LINE_AVOID_BREAK_AFTER ? LINE_KEEP_WITH_NEXT : 0);
}

bool showsFootnotesOnPages(const ldomNode* element)
{
    return element->document()->docFlag(DOC_FLAG_ENABLE_FOOTNOTES);
}

String32 footnoteIdOf(const ldomNode* element, const StyleRecord& style)
{
    if (!style.hasHint(kHintFootnoteInPage) || !showsFootnotesOnPages(element))
        return {};
    return element->attributeValueInSubtree(NamespaceId::any, AttributeId::id);
}

void addFootnoteLinks(PageSplitContext& context, const FormattedText& text, const FormattedLine& line)
{
    for (const FormattedWord& word : text.words(line)) {
        if (!(word.flags & WORD_LINK_START))
            continue;
        const ldomNode* link = enclosingLink(text.sourceOf(word).node);
        if (!link)
            continue;
        const String32 target = link->attributeValue(AttributeId::href);
        if (target.view().starts_with(U'#'))
            context.addLink(target.substr(1));
    }
}

FootnoteScope::FootnoteScope(PageSplitContext& context, const String32& id)
    : _context(id.isEmpty() ? nullptr : &context)
{
    if (_context)
        _context->enterFootNote(id);
}

FootnoteScope::~FootnoteScope()
{
    if (_context)
        _context->leaveFootNote();
}
