// eReader books: Palm Markup Language in windows-1252, pictures by name, and a record with title and author.
#pragma once

#include "formats/book_formats.h"

class PalmDatabase;

void nameEReaderImages(PalmDatabase& database);
ImportResult importEReaderBook(const PalmDatabase& database, const BookImport& book);
