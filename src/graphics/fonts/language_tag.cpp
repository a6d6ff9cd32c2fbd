/*
 * Splits a tag at its hyphens and looks the pieces up in the ISO tables, filling the fields as it
 * goes. The first non-empty piece is the language; later ones are tried as script or region. The
 * lookups return views into the tables, empty when nothing matches, and the fields are made from
 * those. Tags are compared by the normalised language code and by the script and region numbers,
 * so different spellings of a language score alike.
 */
#include "graphics/fonts/language_tag.h"

#include <algorithm>
#include <charconv>

#include "graphics/fonts/iso_code_tables.h"
#include "stream/encoding/ascii_chars.h"

namespace {

// An empty field gives 0, which matchScore() takes as unknown; "008" gives 8.
int toNumber(std::string_view digits)
{
    int number = 0;
    std::from_chars(digits.data(), digits.data() + digits.size(), number);
    return number;
}

// Cuts the text at the separator: returns what stands before it and leaves what follows.
std::string_view takeUntil(std::string_view& text, char separator)
{
    size_t length = std::min(text.find(separator), text.size());
    std::string_view taken = text.substr(0, length);
    // Drops the separator, too. Without one the text is left empty, which ends the callers' loops.
    text.remove_prefix(std::min(length + 1, text.size()));
    return taken;
}

std::string_view takeField(std::string_view& row)
{
    return takeUntil(row, ' ');
}

// The first row that `accepts`, or an empty one.
template <class Predicate>
std::string_view findRow(std::string_view table, Predicate accepts)
{
    while (!table.empty()) {
        std::string_view row = takeUntil(table, '\n');
        if (accepts(row))
            return row;
    }
    return {};
}

// The row that begins with the code, found by bisecting the sorted text; or an empty one.
std::string_view findRowOfCode(std::string_view table, std::string_view code)
{
    while (!table.empty()) {
        size_t middle = table.size() / 2;
        size_t start = middle == 0 ? 0 : table.rfind('\n', middle - 1) + 1; // npos + 1 is 0
        // The last row needs its newline as well: otherwise end is npos here, end + 1 wraps to 0
        // and the table would stop shrinking.
        size_t end = table.find('\n', middle);
        std::string_view row = table.substr(start, end - start);
        std::string_view found = row.substr(0, row.find(' '));
        if (found == code)
            return row;
        table = found < code ? table.substr(end + 1) : table.substr(0, start);
    }
    return {};
}

} // namespace

LanguageTag::LanguageTag(const String8& tag) : text(tag)
{
    parse();
}

void LanguageTag::parse()
{
    bool languageFound = false;
    bool scriptOk = true;
    bool regionOk = true;
    bool expectsRegion = false; // after a script

    String8 hyphenated = text;
    hyphenated.replaceChar('_', '-');
    std::string_view rest = hyphenated.view();
    while (!rest.empty()) {
        std::string_view subtag = takeUntil(rest, '-');
        // Doubled separators are passed over: "sr--RS" reads as "sr-RS".
        if (subtag.empty())
            continue;
        if (language.isEmpty()) {
            languageFound = takeLanguage(subtag);
            continue;
        }
        if (!expectsRegion && subtag.size() == 4) {
            scriptOk = takeScript(subtag);
            if (scriptOk) {
                expectsRegion = true;
                continue;
            }
        }
        // takeRegion() stands first so that it runs even after a failure; one failure keeps the
        // tag invalid.
        regionOk = takeRegion(subtag) && regionOk;
        expectsRegion = false;
    }
    valid = languageFound && scriptOk && regionOk;
}

// Tries the ISO 639-3 code, then the other codes, then the name, then the language groups: "deu",
// "ger", "de" and "German" all end at the row of "deu". The subtag must not be empty, or it would
// match rows with empty fields.
bool LanguageTag::takeLanguage(std::string_view subtag)
{
    String8 lowered(subtag);
    lowered.toLowerCase();
    std::string_view code = lowered.view();

    std::string_view row = findRowOfCode(kIsoLanguages, code);
    if (row.empty()) {
        std::string_view codes = findRow(kIsoLanguageCodes, [code](std::string_view fields) {
            takeField(fields);
            return takeField(fields) == code || fields == code;
        });
        if (!codes.empty())
            row = findRowOfCode(kIsoLanguages, takeField(codes));
    }
    if (row.empty()) {
        row = findRow(kIsoLanguages, [code](std::string_view name) {
            takeField(name);
            return equalIgnoringCase(name, code);
        });
    }
    if (!row.empty()) {
        assignLanguage(row);
        return true;
    }

    std::string_view group = findRow(kIsoLanguageGroups, [code](std::string_view fields) {
        return takeField(fields) == code || takeField(fields) == code;
    });
    if (!group.empty()) {
        language = String8(takeField(group));
        language1 = String8(takeField(group));
        languageName = String8(group);
        return true;
    }

    // Gives the language a value on failure, too, so that parse() doesn't take the next subtag for
    // the language.
    assignLanguage(findRowOfCode(kIsoLanguages, "und"));
    return false;
}

void LanguageTag::assignLanguage(std::string_view row)
{
    std::string_view code = takeField(row);
    language = String8(code);
    languageName = String8(row);

    std::string_view codes = findRowOfCode(kIsoLanguageCodes, code);
    takeField(codes);
    language2B = String8(takeField(codes));
    // Where a bibliographic code exists, the terminology code is the ISO 639-3 one: "deu ger de"
    // gives "ger" and "deu".
    language2T = language2B.isEmpty() ? String8() : language;
    language1 = String8(codes);
}

bool LanguageTag::takeScript(std::string_view subtag)
{
    // Goes row by row because findRowOfCode() compares case, and "latn" must find "Latn".
    std::string_view row = findRow(
        kIsoScripts, [subtag](std::string_view fields) { return equalIgnoringCase(takeField(fields), subtag); });
    if (row.empty())
        return false;
    script = String8(takeField(row));
    scriptNumber = toNumber(takeField(row));
    scriptAlias = String8(takeField(row));
    scriptName = String8(row);
    return true;
}

bool LanguageTag::takeRegion(std::string_view subtag)
{
    std::string_view row = findRow(kIsoRegions, [subtag](std::string_view fields) {
        if (equalIgnoringCase(takeField(fields), subtag) || equalIgnoringCase(takeField(fields), subtag))
            return true;
        // Steps over the number, which isn't compared, so that only the name is left.
        takeField(fields);
        return equalIgnoringCase(fields, subtag);
    });
    if (row.empty())
        return false;
    region2 = String8(takeField(row));
    region3 = String8(takeField(row));
    regionNumber = toNumber(takeField(row));
    regionName = String8(row);
    return true;
}

String8 LanguageTag::toString() const
{
    // The two-letter code is preferred: "srp-latn-srb" becomes "sr-Latn-RS".
    String8 tag = language1.isEmpty() ? language : language1;
    for (const String8* part : {&script, &region2}) {
        if (!part->isEmpty()) {
            tag += '-';
            tag += *part;
        }
    }
    return tag;
}

int LanguageTag::matchScore(const LanguageTag& other) const
{
    if (language != other.language)
        return 0;

    int score = 100;
    // Script outweighs region: against "sr-Latn-RS", "sr-Latn-ME" scores 109, "sr-RS" 101 and
    // "sr-Cyrl-RS" 91. A part that either side lacks changes nothing.
    if (scriptNumber != 0 && other.scriptNumber != 0)
        score = scriptNumber == other.scriptNumber ? 110 : 90;
    if (regionNumber != 0 && other.regionNumber != 0)
        score += regionNumber == other.regionNumber ? 1 : -1;
    return score;
}
