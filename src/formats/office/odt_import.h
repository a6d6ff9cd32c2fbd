// OpenDocument texts: a ZIP archive with the text and its own styles in content.xml, the named styles in styles.xml.
#pragma once

#include "formats/book_formats.h"

DocFormat recogniseOdtBook(const LVStreamRef& stream);
ImportResult importOdtBook(const BookImport& book);
