// Word documents since 2007: a package whose main part holds the paragraphs, with styles, numbering and notes beside.
#pragma once

#include "formats/book_formats.h"

DocFormat recogniseDocxBook(const LVStreamRef& stream);
ImportResult importDocxBook(const BookImport& book);
