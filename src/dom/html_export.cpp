/*
 * Writes a node, or the part of the tree that a range covers, as HTML text, and collects the
 * stylesheets it comes across in the caller's list. Each entry function makes a FragmentExport and
 * calls its htmlOf once. From there writeNode descends the tree, decides what is wanted, and
 * appends tags and texts to a single buffer, which is converted to UTF-8 at the end. The line
 * breaks around an element are chosen before its tags are written. The buffer isn't cleared, so an
 * exporter is good for one call of htmlOf.
 */
#include "dom/html_export.h"

#include <algorithm>
#include <string>
#include <vector>

#include "core/paths.h"
#include "core/text/char_classes.h"
#include "core/text/string_convert.h"
#include "dom/document.h"
#include "dom/xml_output.h"
#include "style/css/style_sheet_import.h"
#include "style/language/text_language.h"
#include "style/render_method.h"
#include "style/style_record.h"

namespace {

using Text = std::u32string;

// -- texts ------------------------------------------------------------------------------------------------------------

Text escaped(std::u32string_view text)
{
    Text result;
    for (const Char32 c : text) {
        if (c == '&' || c == '<' || c == '>')
            result += c == '&' ? U"&amp;" : c == '<' ? U"&lt;" : U"&gt;";
        else
            result += c;
    }
    return result;
}

Text withCharCodes(std::u32string_view text)
{
    Text result;
    for (const Char32 c : text) {
        String32 code;
        code.appendHexNumber(c);
        result.append(1, c).append(U"⟨U+").append(code.view()).append(U"⟩");
    }
    return result;
}

// Finds the words from the end of the text to its start and lets the method flag the places where
// each may be divided; a second pass copies the text and puts a soft hyphen after each flagged
// character. Words shorter than 4 characters and right-to-left ones are left as they are.
Text withSoftHyphens(const Text& text, HyphMethod& method)
{
    constexpr int kMinWordLength = 4;
    constexpr int kMaxWordLength = 64;
    constexpr uint16_t kNoWidths[kMaxWordLength] = {};

    std::vector<uint8_t> flags(text.size());
    const int length = int(text.size());
    for (int position = length - 1; position > 0;) {
        int start = 0;
        int end = 0;
        bool hasRtl = false;
        locateWordSpan(text.data(), length, position, start, end, hasRtl);
        if (end - start >= kMinWordLength && !hasRtl) {
            // The widths are all zero and the limit is the highest possible, so width doesn't rule
            // out any point. The word is cut to the 64 entries of kNoWidths, and what lies beyond
            // gets no hyphens.
            method.markHyphenationPoints(text.data() + start, std::min(end - start, kMaxWordLength), kNoWidths,
                                         flags.data() + start, 0, UINT16_MAX);
        }
        // Goes on before the word just found. Taking the smaller of the two makes the position
        // fall by at least one each time, so the loop ends even if no word was found.
        position = std::min(start, position) - 1;
    }

    Text result;
    for (size_t i = 0; i < text.size(); ++i) {
        result += text[i];
        if ((flags[i] & CHARFLAG_HYPHENATION) && text[i] != kSoftHyphen)
            result += kSoftHyphen;
    }
    return result;
}

const Char32* letterOf(RenderMethod method)
{
    // The letters are picked by the value of the render method, so they must stay in the order of
    // that enumeration. A value beyond the table shows as a question mark.
    constexpr const Char32* kLetters[] = {U"X",   U"K",   U"B",   U"F",  U"i",   U"T",
                                          U"TRG", U"THG", U"TFG", U"TR", U"TCG", U"TC"};
    return size_t(method) < std::size(kLetters) ? kLetters[size_t(method)] : U"?";
}

// -- the tree ---------------------------------------------------------------------------------------------------------

bool holds(const ldomNode* ancestor, const ldomNode* node)
{
    // A node holds itself as well. If the climb passes the top without meeting the ancestor, the
    // node ends up null.
    while (node && node != ancestor)
        node = node->parentNode();
    return node != nullptr;
}

int siblingsAfter(const ldomNode& node)
{
    return node.isTopNode() ? 0 : node.parentNode()->childCount() - 1 - node.indexInParent();
}

const ldomNode* styleSheetChildOf(const ldomNode* element)
{
    return element ? element->childElementAt(0, ElementId::stylesheet) : nullptr;
}

String32 tagNameOf(const ldomNode& element)
{
    String32 name = element.elementName();
    // A tag is never left without a name: the nameless top node becomes RootNode, and another
    // nameless element gets its namespace and question marks.
    if (name.isEmpty())
        name = element.isTopNode() ? String32(U"RootNode") : element.namespaceName() + U"???";
    return prefixedName(&element, element.namespaceId(), name);
}

// -- lines ------------------------------------------------------------------------------------------------------------

// Where the lines break around an element's tags. The indentation applies only when it is asked for.
struct LineLayout {
    bool breakBefore = false;
    bool indentStartTag = false;
    bool ownLinesInside = false; // a break after the start tag, and the end tag indented
    bool breakAfter = false;
    bool resumesLine = false; // the text around the element goes on, on an indented line
};

constexpr LineLayout kInlineLayout;
// A paragraph has no break inside its tags, because that would add white space to its text; a
// block holds other elements, where a break does no harm.
constexpr LineLayout kParagraphLayout{.indentStartTag = true, .breakAfter = true};
constexpr LineLayout kBlockLayout{.indentStartTag = true, .ownLinesInside = true, .breakAfter = true};

bool isBoxInText(const ldomNode* node)
{
    return node && (node->isActiveFloatBox() || node->isInlineBoxWrapper());
}

// A box interrupts the line that it stands in, unless the box before it has just done so.
LineLayout boxLayoutOf(const ldomNode& box)
{
    // Of two boxes side by side, the first ends its line and leaves an indented new one behind.
    // The second starts on that line, so another break and indentation before it would be too
    // much.
    const bool followsBox = !box.isTopNode() && isBoxInText(box.parentNode()->childAt(box.indexInParent() - 1));
    return {!followsBox, !followsBox, true, true, true};
}

LineLayout layoutByRendering(const ldomNode& element)
{
    const ldomNode* parent = element.parentNode();
    const RenderMethod outer = parent ? parent->renderMethod() : RenderMethod::block;
    const bool inText = outer == RenderMethod::final || outer == RenderMethod::inlined;

    RenderMethod method = element.renderMethod();
    // An invisible element has no layout of its own to go by, so its surroundings decide: within
    // text, or within another invisible element, it is written inline, and elsewhere as a
    // paragraph.
    if (method == RenderMethod::invisible && parent)
        method = inText || outer == RenderMethod::invisible ? RenderMethod::inlined : RenderMethod::final;
    if (method == RenderMethod::final)
        return kParagraphLayout;
    // The test for a wrapper has to come before the one for inlined, or a wrapper that is itself
    // inlined would not get the lines of a box.
    if (element.style() && element.isInlineBoxWrapper())
        return boxLayoutOf(element);
    if (method == RenderMethod::inlined)
        return kInlineLayout;
    return inText && element.isActiveFloatBox() ? boxLayoutOf(element) : kBlockLayout;
}

// -- the writer -------------------------------------------------------------------------------------------------------

// `depth` counts the levels below the outermost node.
class FragmentExport {
public:
    FragmentExport(String32List& styleSheets, uint32_t options, const ldomXPointerEx& start, const ldomXPointerEx& end)
        : _styleSheets(styleSheets), _options(options)
    {
        // The range is set only if both ends are. With one end missing it stays unset, and
        // everything is exported.
        if (start.isSet() && end.isSet())
            _range = {start, end};
    }

    String8 htmlOf(ldomNode* node)
    {
        writeNode(node, 0);
        // The outer sheets are looked up only if the list is still empty after the node is
        // written. As the list is the caller's, sheets that it held before the call also keep this
        // from running.
        if (node->isElement() && has(kHtmlFindOuterStyleSheets) && _styleSheets.isEmpty())
            collectOuterStyleSheets(*node);
        return chars32ToUtf8(_html.data(), int(_html.size()));
    }

private:
    bool has(HtmlExportOption option) const { return _options & option; }

    bool holdsStart(const ldomNode& node) const { return !_range.isSet() || holds(&node, _range.start().node()); }
    bool holdsEnd(const ldomNode& node) const { return !_range.isSet() || holds(&node, _range.end().node()); }
    bool isInRange(ldomNode* node) const
    {
        // Compares the starts of nodes, not the exact positions. If the range starts at offset 5
        // of a text, offset 0 of that text lies before it, and the text would be left out; with
        // the offsets set to 0 the two are equal. The lambda changes its own copy, not the range.
        if (!_range.isSet())
            return true;
        const auto atStartOfNode = [](ldomXPointerEx position) {
            position.setOffset(0);
            return position;
        };
        const ldomXPointerEx here(node, 0);
        return atStartOfNode(_range.start()).comparePosition(here) <= 0 &&
               here.comparePosition(atStartOfNode(_range.end())) <= 0;
    }

    void writeNode(ldomNode* node, int depth)
    {
        if (node->isText()) {
            if (isInRange(node))
                writeText(node, depth);
            return;
        }
        const bool holdsAnEnd = holdsStart(*node) || holdsEnd(*node);
        // An element that holds an end of the range is written even if it starts before the range,
        // so that the tags around the content are complete. A stylesheet element is different: the
        // option alone is enough to write it, even outside the range, and without the option it is
        // written only if it holds an end and starts outside the range.
        const bool isWanted = node->nameId() == ElementId::stylesheet
                                  ? has(kHtmlWriteStyleSheetElements) || (holdsAnEnd && !isInRange(node))
                                  : holdsAnEnd || isInRange(node);
        if (isWanted)
            writeElement(*node, depth);
    }

    void writeElement(const ldomNode& element, int depth)
    {
        const LineLayout layout = has(kHtmlLineForEachNode)    ? kBlockLayout
                                  : has(kHtmlLinesByRendering) ? layoutByRendering(element)
                                                               : kInlineLayout;
        if (holdsStart(element)) {
            // A stylesheet that is shown was written already and must not count as skipped. For
            // the child at index 4 this makes 3 skipped siblings; for the sheet itself, at index
            // 0, it makes -1, and nothing is written.
            const bool sheetIsShown = has(kHtmlWriteStyleSheetElements) && styleSheetChildOf(element.parentNode());
            writeSkippedSiblings(element.indexInParent() - sheetIsShown, layout.indentStartTag ? depth : 0,
                                 layout.breakAfter);
        }
        breakLineIf(layout.breakBefore);
        indent(layout.indentStartTag ? depth : 0);
        writeTagsAndContent(element, depth, layout.ownLinesInside);
        breakLineIf(layout.breakAfter);
        // The line after a box is indented for what comes next: one level less if that is the end
        // tag of its parent, else the level of the box.
        if (layout.resumesLine)
            indent(endsParentLine(element) ? depth - 1 : depth);
        if (holdsEnd(element))
            writeSkippedSiblings(siblingsAfter(element), layout.ownLinesInside ? depth : 0, layout.breakAfter);
    }

    // What follows the box belongs to the line of its parent's tags.
    bool endsParentLine(const ldomNode& box) const
    {
        const int following = siblingsAfter(box);
        if (!box.isTopNode() && (following == 0 || (following == 1 && box.parentNode()->lastChildNode()->isText())))
            return true;
        return holdsEnd(box);
    }

    void writeTagsAndContent(const ldomNode& element, int depth, bool ownLinesInside)
    {
        const String32 name = tagNameOf(element);
        _html.append(U"<").append(name.view());
        // Direction and language may be set on ancestors that are not exported, so the outermost
        // element takes them over. The elements below it have no need of that.
        if (depth == 0 && has(kHtmlInheritDirAndLang)) {
            writeInheritedAttribute(element, AttributeId::dir, U"dir");
            writeInheritedAttribute(element, AttributeId::lang, U"lang");
        }
        writeAttributes(element);
        if (has(kHtmlShowRenderMethods))
            _html.append(U" ~").append(letterOf(element.renderMethod()));
        if (element.childCount() == 0) {
            // An element whose name starts with a question mark is a processing instruction and
            // closes as one, as in <?xml ... ?>.
            _html += name[0] == '?' ? U"?>" : U"/>";
            return;
        }

        _html += '>';
        breakLineIf(ownLinesInside);
        writeContent(element, depth);
        indent(ownLinesInside ? depth : 0);
        _html.append(U"</").append(name.view()).append(U">");
        // The space keeps a run-in apart from the text that goes on after it.
        if (has(kHtmlSoftHyphens) && element.style() && element.style()->display == Display::RunIn)
            _html += ' ';
    }

    void writeContent(const ldomNode& element, int depth)
    {
        // The rules are written as they are, without escaping, so that a selector such as "p > a"
        // stays valid. Imports are collected here too, since they don't appear in any attribute.
        if (element.nameId() == ElementId::stylesheet && has(kHtmlWriteStyleSheetElements)) {
            const String32 rules = element.textContent();
            _html += rules.view();
            breakLineIf(!rules.isEmpty() && rules.lastChar() != '\n');
            collectImports(element);
            return;
        }
        for (int i = 0; ldomNode* child = element.childAt(i); ++i)
            writeNode(child, depth + 1);
    }

    // -- attributes ---------------------------------------------------------------------------------------------------

    void writeAttribute(std::u32string_view name, std::u32string_view value)
    {
        _html.append(U" ").append(name);
        if (!value.empty())
            _html.append(U"=\"").append(value).append(U"\"");
    }

    void writeInheritedAttribute(const ldomNode& element, uint16_t id, const Char32* name)
    {
        const ldomNode* holder = &element;
        // Stops at the nearest element that has the attribute. If that is the element itself,
        // writeAttributes will write it, and doing so here would give it twice. An empty value at
        // that holder ends the search as well, and nothing is inherited.
        while (!holder->isTopNode() && !holder->hasAttribute(id))
            holder = holder->parentNode();
        if (holder != &element && !holder->attributeValue(id).isEmpty())
            writeAttribute(name, holder->attributeValue(id).view());
    }

    void writeAttributes(const ldomNode& element)
    {
        const bool showsContent =
            has(kHtmlShowGeneratedContent) && element.nameId() == ElementId::pseudoElem && element.style();
        for (int i = 0; i < element.attributeCount(); ++i) {
            const uint16_t id = element.attributeAt(i)->nameId;
            Text value(element.attributeValueAt(i).view());
            // For a pseudo-element, the generated text is shown as the value of its Before or
            // After attribute. In a Unicode dump it is added, with codes, behind the value that is
            // there.
            if (showsContent && (id == AttributeId::Before || id == AttributeId::After)) {
                const String32 content = element.getContentPropertyText();
                value = has(kHtmlUnicodeDump) ? value + withCharCodes(content.view()) : Text(content.view());
            }
            writeAttribute(prefixedAttributeName(&element, i).view(), value);
            if (id == AttributeId::StyleSheet)
                collectStyleSheet(element.attributeValueAt(i));
        }
    }

    // -- texts --------------------------------------------------------------------------------------------------------

    void writeText(ldomNode* node, int depth)
    {
        const bool isStart = node == _range.start().node();
        const bool isEnd = node == _range.end().node();
        const String32 text = node->textContent();
        // The end is clamped first and the start then to the end, so the length can't be negative.
        // In a text of 10 characters with a range from 4 to 7, characters 4 to 6 are written, and
        // 4 before and 3 after them count as skipped.
        const int end = isEnd ? std::clamp(_range.end().offset(), 0, text.length()) : text.length();
        const int start = isStart ? std::clamp(_range.start().offset(), 0, end) : 0;
        const bool ownLine = has(kHtmlLineForEachNode);
        const int indentation = ownLine ? depth : 0;

        if (isStart)
            writeSkippedSiblings(node->indexInParent(), indentation, ownLine);
        indent(indentation);
        if (has(kHtmlMarkTextNodes))
            _html += U'⟪';
        writeSkippedChars(start);
        _html += decorated(text.view().substr(size_t(start), size_t(end - start)), node);
        writeSkippedChars(text.length() - end);
        if (has(kHtmlMarkTextNodes))
            _html += U'⟫';
        breakLineIf(ownLine);
        if (isEnd)
            writeSkippedSiblings(siblingsAfter(*node), indentation, ownLine);
    }

    Text decorated(std::u32string_view chars, ldomNode* node) const
    {
        // Escaping comes first, so in a Unicode dump the codes are those of the escaped text: "<"
        // shows up as the four characters of "&lt;". The dump returns before soft hyphens are
        // considered.
        const Text text = has(kHtmlUnescapedText) ? Text(chars) : escaped(chars);
        if (has(kHtmlUnicodeDump))
            return withCharCodes(text);
        if (has(kHtmlSoftHyphens) && TextLanguageManager::isHyphenationEnabled())
            return withSoftHyphens(text, TextLanguageManager::getConfigForNode(node)->hyphMethodInEffect());
        return text;
    }

    // -- marks and white space ----------------------------------------------------------------------------------------

    void writeSkippedChars(int count)
    {
        if (has(kHtmlCountSkippedChars) && count > 0)
            _html.append(U"(…").append(String32::fromInt(count).view()).append(U"…)");
    }

    void writeSkippedSiblings(int count, int indentation, bool endsLine)
    {
        if (!has(kHtmlCountSkippedSiblings) || count <= 0)
            return;
        indent(indentation);
        _html.append(U"[…").append(String32::fromInt(count).view()).append(U"…]");
        breakLineIf(endsLine);
    }

    void indent(int depth)
    {
        // Two spaces a level, so depth 3 gives 6.
        if (has(kHtmlIndent) && depth > 0)
            _html.append(2 * size_t(depth), ' ');
    }

    void breakLineIf(bool wanted)
    {
        if (wanted)
            _html += '\n';
    }

    // -- stylesheets --------------------------------------------------------------------------------------------------

    void collectStyleSheet(const String32& path)
    {
        // Each path is listed once, in the order in which it was first met.
        if (!path.isEmpty() && !_styleSheets.contains(path))
            _styleSheets.add(path);
    }

    void collectImports(const ldomNode& sheet)
    {
        // The cursor points into these bytes and is moved on by each parsed rule, so the string
        // has to outlive the loop. An import is relative to its sheet, hence the join with the
        // sheet's href.
        const String8 rules = sheet.textContent8();
        const Char8* cursor = rules.data();
        for (String8 url; parseImportRule(cursor, url);)
            collectStyleSheet(LVJoinRelativePath(sheet.attributeValue(AttributeId::href), utf8String8ToString32(url)));
    }

    void collectOuterStyleSheets(const ldomNode& element)
    {
        // Goes from the inside outwards, so the sheets of the nearest body or DocFragment come
        // first in the list.
        for (const ldomNode* outer = element.parentNode(); outer; outer = outer->parentNode()) {
            if (outer->nameId() != ElementId::DocFragment && outer->nameId() != ElementId::body)
                continue;
            collectStyleSheet(outer->attributeValue(AttributeId::StyleSheet));
            if (const ldomNode* sheet = styleSheetChildOf(outer))
                collectImports(*sheet);
        }
    }

    // The caller owns the list, which must live as long as the exporter.
    String32List& _styleSheets;
    uint32_t _options;
    ldomXRange _range; // unset: everything
    Text _html;
};

} // namespace

bool writeNodeFragment(LVStream& stream, ldomNode* node, String32List& styleSheets, uint32_t options,
                       const ldomXPointerEx& start, const ldomXPointerEx& end)
{
    // The whole text is made before anything is written, and a stream that takes only a part of it
    // counts as a failure.
    const String8 html = FragmentExport(styleSheets, options, start, end).htmlOf(node);
    return stream.WriteFully(html.data(), uint32_t(html.length())) == uint32_t(html.length());
}

String8 nodeToHtml(const ldomXPointerBase& position, String32List& styleSheets, uint32_t options)
{
    // Two unset ends make the exporter write the whole subtree of the position.
    return position.isSet() ? FragmentExport(styleSheets, options, {}, {}).htmlOf(position.node()) : String8();
}

String8 rangeToHtml(const ldomXRange& range, String32List& styleSheets, uint32_t options, bool fromDocumentTop)
{
    if (!range.isSorted())
        return {};
    ldomNode* root = range.start().document()->rootElement();
    // A root with a single child adds nothing, so the export starts at that child; with several
    // children it starts at the root, to take in all of them.
    ldomNode* top = root->childCount() == 1 ? root->firstChildNode() : root;
    FragmentExport fragment(styleSheets, options, range.start(), range.end());
    return fragment.htmlOf(fromDocumentTop ? top : range.findCommonAncestor());
}
