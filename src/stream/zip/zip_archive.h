// LVZipArc: the members of a ZIP archive: EPUB, DOCX, ODT, books packed in ZIP files, skins.
// LVOpenArchiveFromStream makes it. An archive without a sound directory, as one that was cut off, gives the members
// that are found from its start. Folders are listed like files, with a "/" at the end of their name.
#pragma once

#include "stream/container.h"

struct ZipLocalHeader;

class LVZipArc : public LVArcContainerBase {
public:
    static LVContainerRef createFromStream(const LVStreamRef& stream); // null when it's no archive

    LVStreamRef OpenItemStream(const Char32* name, StreamOpenMode mode) override; // a leading "/" doesn't count
    int ReadTableOfContents() override; // 0 when there's none to use, -1 when the archive is beyond reading

private:
    explicit LVZipArc(const LVStreamRef& stream) : LVArcContainerBase(stream) {}

    int readDirectory(LVStream& archive, uint32_t offset);
    int readLocalHeaders(LVStream& archive);
    bool measureMember(uint32_t dataStart, ZipLocalHeader& header, uint64_t& budget) const;

    bool _usesLocalHeaders = false;
};

LVContainerRef LVOpenArchiveFromStream(const LVStreamRef& stream); // null when it is no archive
