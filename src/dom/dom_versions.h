// The DOM versions at which the making of a tree changed. A book keeps the version it was first opened with, since its
// reading positions are paths into the tree of that time.
#pragma once

#include <cstdint>

// Up to and with it, the line breaks of an old library's page become paragraphs.
constexpr uint32_t kDomVersionBreaksAsParagraphs = 20180502;
// Before it, display is inherited, and a list item is one paragraph with its marker in the text.
constexpr uint32_t kDomVersionInlineByDefault = 20180524;
// `article` and its kin are blocks, `code` is not preformatted, and inline elements can be hidden.
constexpr uint32_t kDomVersionHtmlBlocks = 20180528;
// Paths pass over the boxes that layout inserts, and ruby is laid out.
constexpr uint32_t kDomVersionPathsThroughBoxes = 20200223;
// Tags are opened and closed by the rules of HTML, and `details` to `wbr` have their own display.
constexpr uint32_t kDomVersionHtmlRules = 20200824;
