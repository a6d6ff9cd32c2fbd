// The table of contents of a MOBI book, which is kept as an index: a record "INDX" that describes the entries, records
// of entries, and records of their labels.
#pragma once

#include <vector>

#include "formats/palm/mobi_header.h"

struct MobiIndexEntry {
    uint32_t textOffset = 0; // in bytes of the unpacked text
    uint32_t depth = 0;
    String32 label;
};

// In the order of the text. Empty when the book has no index, or one that makes no sense.
std::vector<MobiIndexEntry> readMobiContents(const PalmDatabase& database, const MobiHeader& header);
