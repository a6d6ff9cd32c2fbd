/*
 * Splits a language id into the number of a language and that of a country and looks the language
 * up by its number. Both public functions go through findLanguage(), so they agree on which ids
 * are known. The code page is that of the language unless the whole id is among the exceptions for
 * certain countries.
 */
#include "stream/encoding/language_ids.h"

#include <iterator>

namespace {

// A language id is a language in its low ten bits and a country in the six above.
constexpr int kCountryShift = 10;
// 1033 is 1 << 10 | 9: country 1 of language 9, "en".
constexpr int kLanguageMask = (1 << kCountryShift) - 1;

// The place in the table is the number of the language, so entries can't be moved or left out. A
// gap has no countries and isn't known without one, so findLanguage() rejects it and its null code
// never gets out.
struct Language {
    const Char8* code;
    uint8_t countries; // known ones: 1 to this
    uint16_t codePage;
    // With it, the bare id 9 is "en"; without it, the bare id 7 is unknown and "de" needs a
    // country, as in 1031.
    bool knownWithoutCountry = false;
};

// By the number of the language.
constexpr Language kLanguages[] = {
    {nullptr, 0, 0},  {"ar", 16, 1256, true}, {"bg", 1, 1251},  {"ca", 1, 1252},  {"zh", 4, 950, true},
    {"cs", 1, 1250},  {"da", 1, 1252},        {"de", 5, 1252},  {"el", 1, 1253},  {"en", 13, 1252, true},
    {"es", 20, 1252}, {"fi", 1, 1252},        {"fr", 13, 1252}, {"he", 1, 1255},  {"hu", 1, 1250},
    {"is", 1, 1252},  {"it", 2, 1252},        {"ja", 1, 932},   {"ko", 2, 949},   {"nl", 2, 1252},
    {"nb", 2, 1252},  {"pl", 1, 1250},        {"pt", 2, 1252},  {"rm", 1, 1252},  {"ro", 2, 1250},
    {"ru", 2, 1251},  {"hr", 4, 1250},        {"sk", 1, 1250},  {"sq", 1, 1250},  {"sv", 2, 1252},
    {"th", 1, 874},   {"tr", 1, 1254},        {"ur", 2, 1256},  {"id", 1, 1252},  {"uk", 1, 1251},
    {"be", 1, 1251},  {"sl", 1, 1250},        {"et", 1, 1257},  {"lv", 1, 1257},  {"lt", 2, 1257},
    {"tg", 1, 1251},  {"fa", 1, 1256},        {"vi", 1, 1258},  {"hy", 1, 1252},  {"az", 2, 1252},
    {"eu", 1, 1252},  {"hsb", 1, 1252},       {nullptr, 0, 0},  {"st", 1, 1252},  {"ts", 1, 1252},
    {"tn", 1, 1252},  {"ve", 1, 1252},        {"xh", 1, 1252},  {"zu", 1, 1252},  {"af", 1, 1252},
    {"ka", 1, 1252},  {"fo", 1, 1252},        {"hi", 1, 1252},  {"mt", 1, 1252},  {"se", 1, 1252},
    {"ga", 2, 1252},  {"yi", 1, 1252},        {"ms", 2, 1252},  {"kk", 1, 1251},  {"ky", 1, 1251},
    {"sw", 1, 1252},  {"tk", 1, 1251},        {"uz", 2, 1252},  {"tt", 1, 1251},  {"bn", 1, 1252},
    {"pa", 1, 1252},  {"gu", 1, 1252},        {"or", 1, 1252},  {"ta", 1, 1252},  {"te", 1, 1252},
    {"kn", 1, 1252},  {"ml", 1, 1252},        {"as", 1, 1252},  {"mr", 1, 1252},  {"sa", 1, 1252},
    {"mn", 1, 1251},  {"bo", 1, 1252},        {"cy", 1, 1252},  {"km", 1, 1252},  {"lo", 1, 1252},
    {"my", 1, 1252},  {"gl", 1, 1252},        {"kok", 1, 1252}, {"mni", 1, 1252}, {"sd", 1, 1252},
    {nullptr, 0, 0},  {nullptr, 0, 0},        {nullptr, 0, 0},  {nullptr, 0, 0},  {nullptr, 0, 0},
    {nullptr, 0, 0},  {"ks", 2, 1252},        {"ne", 2, 1252},  {"fy", 1, 1252},
};

// Countries that write the language in another script than the rest.
struct CountryCodePage {
    int lcid;
    int codePage;
};

// Looked at only after findLanguage() has accepted the id, so the country must be within the range
// of its language. 2052 is country 2 of language 4 and gets 936 instead of 950.
constexpr CountryCodePage kCountryCodePages[] = {
    {2052, 936},  // Chinese, simplified
    {4100, 936},  // the same in Singapore
    {2092, 1251}, // Azerbaijani, Cyrillic
    {2115, 1251}, // Uzbek, Cyrillic
    {3098, 1251}, // Serbian, Cyrillic
};

const Language* findLanguage(int lcid)
{
    // A negative id could pass the tests below: -1020 has the low bits of language 4 and the
    // country -1, which is under the limit.
    if (lcid < 0)
        return nullptr;
    const int index = lcid & kLanguageMask;
    // Bits above the country stay in the number: 0x10407 gives country 65, which is too high for
    // "de", so the id is unknown.
    const int country = lcid >> kCountryShift;
    if (index >= int(std::size(kLanguages)))
        return nullptr;
    const Language& language = kLanguages[index];
    const bool isKnown = country == 0 ? language.knownWithoutCountry : country <= language.countries;
    return isKnown ? &language : nullptr;
}

} // namespace

int langIdToCodePage(int lcid)
{
    // A known language with an unknown country, such as 6151 for "de", also ends at the default.
    const Language* language = findLanguage(lcid);
    if (!language)
        return 1251;
    for (const CountryCodePage& special : kCountryCodePages) {
        if (special.lcid == lcid)
            return special.codePage;
    }
    return language->codePage;
}

// The string belongs to the table and lives as long as the program.
const Char8* langIdToLanguageCode(int lcid)
{
    const Language* language = findLanguage(lcid);
    return language ? language->code : nullptr;
}
