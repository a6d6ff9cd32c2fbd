// FictionBook 3: a package with a description and a body, whose elements become their twins of FictionBook 2.
#pragma once

#include "formats/book_formats.h"

DocFormat recogniseFb3Book(const LVStreamRef& stream);
ImportResult importFb3Book(const BookImport& book);
