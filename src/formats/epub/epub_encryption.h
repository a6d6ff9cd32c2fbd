// The parts of an EPUB book as the document reads them. META-INF/encryption.xml lists those that are not stored as they
// are: fonts mangled by Adobe's rule come out sound, all others don't open.
#pragma once

#include "formats/book_parts.h"
#include "formats/epub/epub_package.h"

class EpubParts : public BookParts {
public:
    explicit EpubParts(const LVContainerRef& archive);

    using BookParts::OpenItemStream;
    LVStreamRef OpenItemStream(const Char32* name, StreamOpenMode mode) override;

    // Read when it is first asked for: a book that comes from its cache file seldom needs it. Null when there is none.
    const EpubPackage* package();
    bool isProtected(const String32& path) const { return schemeOf(path) == Scheme::Protection; }

    enum class Scheme { None, AdobeFont, IdpfFont, Protection };

private:
    Scheme schemeOf(String32 path) const;
    LVStreamRef unmangle(const LVStreamRef& font);

    std::map<String32, Scheme> _schemes; // by the path in lower case
    std::optional<EpubPackage> _package;
    bool _isPackageRead = false;
};
