// EPUB 2 and 3: a ZIP archive of XHTML files, which a package file lists in their reading order.
#pragma once

#include "formats/book_formats.h"

DocFormat recogniseEpubBook(const LVStreamRef& stream);
LVContainerRef openEpubParts(const LVStreamRef& stream);
// A book whose text is protected opens as one page that says so.
ImportResult importEpubBook(const BookImport& book);
