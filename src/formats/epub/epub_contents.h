// The table of contents of an EPUB book and the page numbers of its printed edition: from the navigation document of
// EPUB 3, and what that lacks from the NCX file of EPUB 2.
#pragma once

class JoinedBook;
class ldomDocument;
struct EpubPackage;

// When the book's parts are in the document.
void importEpubContents(const EpubPackage& package, JoinedBook& joined, ldomDocument& document);
