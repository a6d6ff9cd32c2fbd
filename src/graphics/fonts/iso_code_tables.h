// The code tables of ISO 639, 15924 and 3166, each one text of sorted lines. Only LanguageTag reads them.
// The fields of a line are parted by single spaces and may be empty; the name comes last and has spaces of its own.
#pragma once

#include <string_view>

extern const std::string_view kIsoLanguages;     // "deu German": ISO 639-3
extern const std::string_view kIsoLanguageCodes; // "deu ger de": ISO 639-3, 639-2/B and 639-1
extern const std::string_view
    kIsoLanguageGroups;                    // "ber  Berber languages": the ISO 639-2 codes that 639-3 lacks, 639-1
extern const std::string_view kIsoScripts; // "Latn 215 Latin Latin": code, number, Unicode's name
extern const std::string_view kIsoRegions; // "DE DEU 276 Germany"
