// The package file (OPF) of an EPUB book: what the book is, which files it has and in which order they are read.
#pragma once

#include <optional>
#include <vector>

#include "formats/book_metadata.h"
#include "stream/container.h"

struct EpubItem {
    bool isMarkup() const;
    bool isPicture() const; // of a kind that we decode
    bool isSvg() const { return mediaType == "image/svg+xml"; }

    String32 path; // from the book's root
    String32 mediaType;
};

struct EpubSpineItem : EpubItem {
    bool isLinear = true;
};

struct EpubPackage {
    static std::optional<EpubPackage> read(LVContainer& parts); // none when the book has no package file

    BookMetadata metadata;
    std::vector<String32> identifiers; // the unique one first
    // An item that can't be shown has given way to its fallback; where there is none, the path is empty.
    std::vector<EpubSpineItem> spine;
    std::vector<String32> styleSheets;
    String32 navPath;    // the contents of EPUB 3
    String32 ncxPath;    // those of EPUB 2
    String32 pageSource; // the printed edition whose page numbers the book has
};

constexpr Char32 kEpubContainerFile[] = U"META-INF/container.xml";

// The path from the book's root of what `href` names in the file at `path`.
String32 resolveEpubPath(const String32& path, const String32& href);
