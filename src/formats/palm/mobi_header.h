// Record 0 of a PalmDoc or MOBI book: 16 bytes that both have, then the header "MOBI" and the list "EXTH".
#pragma once

#include <string_view>

#include "formats/book_metadata.h"
#include "formats/palm/palm_text.h"

struct MobiHeader {
    static constexpr uint32_t kNone = 0xFFFFFFFF;

    explicit MobiHeader(const PalmDatabase& database);

    String32 decode(std::string_view bytes) const; // a title or another short text

    PalmTextLayout text;
    bool isEncrypted = false;
    bool isKf8 = false;
    const Char32* encoding = nullptr; // null when the book doesn't say
    uint32_t firstImageRecord = kNone;
    uint32_t indexRecord = kNone;
    BookMetadata metadata;

private:
    void readMobiFields(std::string_view record);
    void readExtendedEntries(std::string_view list);
};

// The name among the book's parts of the picture in that record, counted from 1 at the first image record.
String32 mobiImageName(uint32_t number);

String32 decodeWindows1252(std::string_view bytes);
