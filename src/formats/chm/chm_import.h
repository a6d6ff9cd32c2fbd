// CHM books: HTML pages, a file that lists them as contents (".hhc"), and the file "#SYSTEM" with title and language.
#pragma once

#include "formats/book_formats.h"

DocFormat recogniseChmBook(const LVStreamRef& stream);
LVContainerRef openChmParts(const LVStreamRef& stream);
ImportResult importChmBook(const BookImport& book);
