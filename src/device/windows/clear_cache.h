// The command that empties the folder of cache files.
#pragma once

class ldomDocument;

// Spares the index, the files that the reader has marked with ".keep" and the file of this document, which may be
// null. Tells in a message how it went.
void clearCacheExceptFor(const ldomDocument* openDocument);
