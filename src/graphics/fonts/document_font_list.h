// The fonts that a book brings along, as its stylesheets name them.
// Filled by the importer, registered by the document, and kept in the document's cache file.
#pragma once

#include <vector>

#include "core/text/string_classes.h"

class PackBuffer;

struct DocumentFontEntry {
    String32 url; // where the book has the font, compared exactly; listed once for each face
    String8 face;
    bool bold = false;
    bool italic = false;
};

class DocumentFontList {
public:
    int count() const { return int(_entries.size()); }
    bool isEmpty() const { return _entries.empty(); }
    const DocumentFontEntry& operator[](int index) const { return _entries[size_t(index)]; }
    auto begin() const { return _entries.begin(); }
    auto end() const { return _entries.end(); }
    void clear() { _entries.clear(); }

    // True when an entry that was there before has changed.
    bool addOrUpdate(const String32& url, const String8& face, bool bold, bool italic);

    // Nothing in the reader calls these two.
    const DocumentFontEntry* entryForUrl(const String32& url) const; // null when it isn't listed
    bool mergeFrom(const DocumentFontList& other);                   // addOrUpdate of each

    // "FNTL", the count, and for each font "FNTD", URL, face, bold and italic. Reading appends; after an error the
    // entries read until then stay.
    bool serialize(PackBuffer& buffer) const;
    bool deserialize(PackBuffer& buffer);

private:
    std::vector<DocumentFontEntry> _entries;
};
