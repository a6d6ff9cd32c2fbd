// The code tables of ISO 639, 15924 and 3166, each one text of sorted lines. Only LanguageTag reads them.
// The fields of a line are parted by single spaces and may be empty; the name comes last and has spaces of its own.
#pragma once

#include <string_view>

// ISO 639-3: "deu German"
extern const std::string_view kIsoLanguages;
// ISO 639-3, 639-2/B and 639-1: "deu ger de"
extern const std::string_view kIsoLanguageCodes;
// The ISO 639-2 codes that 639-3 lacks, and 639-1: "ber  Berber languages"
extern const std::string_view kIsoLanguageGroups;
// ISO 15924 with the script's number and Unicode's name for it: "Latn 215 Latin Latin"
extern const std::string_view kIsoScripts;
// ISO 3166-1: "DE DEU 276 Germany"
extern const std::string_view kIsoRegions;
