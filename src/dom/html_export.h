// A node, or the part of a tree that a range covers, as UTF-8 HTML: to show it elsewhere, or to see what styles and
// layout made of it. Attribute values are written as they are stored.
// Nothing in the reader calls it.
#pragma once

#include <cstdint>

#include "core/text/string_list.h"
#include "dom/place/range.h"

class LVStream;

enum HtmlExportOption : uint32_t {
    kHtmlSoftHyphens = 0x0001, // at every break that hyphenation allows; and a blank after run-in elements
    kHtmlMarkTextNodes = 0x0002,
    kHtmlUnicodeDump = 0x0004, // every character of a text is followed by its code
    kHtmlUnescapedText = 0x0008,
    kHtmlIndent = 0x0010,           // with one of the next two
    kHtmlLinesByRendering = 0x0020, // blocks stand on lines of their own
    kHtmlLineForEachNode = 0x0040,
    kHtmlCountSkippedChars = 0x0100,    // where the range cuts a text
    kHtmlCountSkippedSiblings = 0x0200, // where it leaves out nodes
    kHtmlShowRenderMethods = 0x0400,
    kHtmlShowGeneratedContent = 0x0800,
    kHtmlInheritDirAndLang = 0x1000,    // the outermost element gets those of its ancestors
    kHtmlFindOuterStyleSheets = 0x2000, // when the fragment names none, those of the book's part around it
    kHtmlWriteStyleSheetElements = 0x4000,
};

// Each adds to `styleSheets` the files that the fragment depends on. With an unset start or end the whole node is
// written; false when the stream refused it.
bool writeNodeFragment(LVStream& stream, ldomNode* node, String32List& styleSheets, uint32_t options,
                       const ldomXPointerEx& start = {}, const ldomXPointerEx& end = {});
String8 nodeToHtml(const ldomXPointerBase& position, String32List& styleSheets, uint32_t options);
// From the innermost node that holds the range, or from the top of the document. Empty for a reversed range.
String8 rangeToHtml(const ldomXRange& range, String32List& styleSheets, uint32_t options, bool fromDocumentTop);
