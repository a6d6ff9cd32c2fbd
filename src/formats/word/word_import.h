// Word binary documents (DOC): the reader in worddoc/ reads them from a stream, and the hooks here build the book.
#pragma once

#include "formats/book_formats.h"

// By the first bytes and the size; any compound file passes.
bool isWordBinary(const LVStreamRef& stream);
[[nodiscard]] bool importWordBinary(const LVStreamRef& stream, ldomDocument& document);

// The same as a BookFormat.
DocFormat recogniseWordBook(const LVStreamRef& stream);
ImportResult importWordBook(const BookImport& book);
