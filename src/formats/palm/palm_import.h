// Books in Palm databases: PalmDoc (plain text), MOBI (HTML) and eReader (Palm Markup Language).
#pragma once

#include "formats/book_formats.h"

DocFormat recognisePalmBook(const LVStreamRef& stream); // as HTML or as plain text, for the sake of the stylesheet
LVContainerRef openPalmParts(const LVStreamRef& stream);
ImportResult importPalmBook(const BookImport& book);
