/*
 * Turns the raw characters of a text or an attribute value into what a receiver shall see, and
 * escapes text again for writing. decodeTextRunInPlace() works on one buffer with a read and a
 * write position: skipPlainText() finds the stretches to copy as they are, and what stops it is
 * handled singly, a "&" by decodeReference(). Decoding can't lengthen the text and so needs no
 * second buffer. Expanding tabs can, so normalizeParsedText() does it afterwards, through another
 * string.
 */
#include "stream/parser/text_references.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "core/text/char_classes.h"
#include "stream/encoding/ascii_chars.h"
#include "stream/parser/named_references.h"
#include "stream/parser/parser_callback.h"

namespace {

constexpr int kMaxNameLength = 31;
constexpr int kTabWidth = 8;

// Indexed by the value less 0x80: reference 128 takes entry 0 and gives 0x20AC. 0x81, 0x8D, 0x8F,
// 0x90 and 0x9D stand for themselves.
constexpr Char32 kCp1252Controls[32] = {
    0x20AC, 0x81,   0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x8D,   0x017D, 0x8F,   0x90,   0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x9D,   0x017E, 0x0178,
};

// The value of a decimal or hexadecimal digit; anything else gives 16 or more.
constexpr uint32_t digitValue(Char32 c)
{
    if (isAsciiDigit(c))
        return c - '0';
    // The bit 0x20 makes a letter lower case, so "E" and "e" give 14. From "g" on the result is 16
    // or more, which ends a hexadecimal number.
    return isAsciiLetter(c) ? (c | 0x20) - 'a' + 10 : 0xFF;
}

// A binary search: kNamedReferences has to stay sorted by character values, capitals before small
// letters, or names are missed.
const NamedReference* findNamedReference(std::u32string_view name)
{
    auto isBefore = [](const NamedReference& reference, std::u32string_view name) {
        return std::lexicographical_compare(reference.name.begin(), reference.name.end(), name.begin(), name.end());
    };
    const NamedReference* end = std::end(kNamedReferences);
    const NamedReference* found = std::lower_bound(std::begin(kNamedReferences), end, name, isBefore);
    bool isFound = found != end && std::equal(found->name.begin(), found->name.end(), name.begin(), name.end());
    return isFound ? found : nullptr;
}

// Control characters and "&" need a closer look, and so does the second of two spaces.
constexpr bool needsLook(Char32 previous, Char32 c)
{
    // The last test is also true for a space behind a 0, as at the start of a text. That space
    // takes the slower way and comes out the same.
    return (c < ' ') | (c == '&') | ((c | previous) == ' ');
}

// Without a branch for the single character: a processor can't foresee where the next space comes.
constexpr int kBlockLength = 8;
// Reads block[-1] too, so a character has to stand in front of the block.
bool isPlainBlock(const Char32* block)
{
    unsigned looks = 0;
    for (int i = 0; i < kBlockLength; ++i)
        looks |= needsLook(block[i - 1], block[i]);
    return looks == 0;
}

// Passes over what stays as it is: nearly everything. The text is not empty.
const Char32* skipPlainText(const Char32* text, const Char32* end, bool isAfterSpace)
{
    // At the start of the text nothing stands in front, and later the last character written may
    // differ from the one in the buffer. So isAfterSpace judges the first character, and text[-1]
    // serves from the second on.
    if (needsLook(isAfterSpace ? ' ' : 0, *text))
        return text;
    ++text;
    while (end - text >= kBlockLength && isPlainBlock(text))
        text += kBlockLength;
    while (text < end && !needsLook(text[-1], *text))
        ++text;
    return text;
}

// What a reference comes to, and where the text goes on behind it.
struct DecodedReference {
    const Char32* next;
    Char32 first = 0; // 0: nothing
    Char32 second = 0;
    bool isBroken = false; // `next` is the character that no reference goes on with
};

// "#233;" or "#xE9;"
DecodedReference decodeNumber(const Char32* text, const Char32* end)
{
    ++text;
    uint32_t base = 10;
    if (text < end && (*text == 'x' || *text == 'X')) {
        base = 16;
        ++text;
    }
    // Held at kLastCodePoint + 1 once it gets that far, so that a long row of digits can't
    // overflow and wrap round to a valid character.
    uint32_t value = 0;
    for (; text < end && digitValue(*text) < base; ++text)
        value = std::min(value * base + digitValue(*text), kLastCodePoint + 1);

    if (text == end || *text != ';')
        return {.next = text, .isBroken = true};
    // Too large a value gives 0 and writes nothing; so does "&#0;".
    return {.next = text + 1, .first = value > kLastCodePoint ? 0 : remapCp1252Reference(value)};
}

// "eacute;" or "eacute "; what is no such name stays in the text together with its "&".
DecodedReference decodeName(const Char32* text, const Char32* end, const Char32* byteTable)
{
    // One more than the longest name, to see the character that ends it. If none does by then,
    // nameEnd equals limit and the lookup is left out.
    const Char32* limit = text + std::min<ptrdiff_t>(end - text, kMaxNameLength + 1);
    const Char32* nameEnd = std::find_if(text, limit, [](Char32 c) { return c == ';' || c == ' ' || c == 0; });
    const NamedReference* found = nullptr;
    if (nameEnd != limit && *nameEnd != 0)
        found = findNamedReference({text, size_t(nameEnd - text)});
    // Going on at the start of the name lets it be read as ordinary text, so an unknown "&foo;"
    // comes out unchanged.
    if (!found)
        return {.next = text, .first = '&'};

    bool isByte = byteTable && found->first >= 0x80 && found->first <= 0xFF;
    return {
        .next = nameEnd + 1, .first = isByte ? byteTable[found->first - 0x80] : found->first, .second = found->second};
}

// The text begins behind the "&".
DecodedReference decodeReference(const Char32* text, const Char32* end, const Char32* byteTable)
{
    if (text < end && *text == '#')
        return decodeNumber(text, end);
    if (text < end && isAsciiLetter(*text))
        return decodeName(text, end, byteTable);
    return {.next = text, .first = '&'}; // "Tom & Jerry"
}

// Takes a reference because the default case gives a view of the caller's own character; a view of
// a copy would outlive it.
std::u32string_view escapedForm(const Char32& c)
{
    switch (c) {
    case '&':
        return U"&amp;";
    case '<':
        return U"&lt;";
    case '>':
        return U"&gt;";
    default:
        return {&c, 1};
    }
}

} // namespace

Char32 remapCp1252Reference(Char32 value)
{
    return value >= 0x80 && value <= 0x9F ? kCp1252Controls[value - 0x80] : value;
}

// Line ends go first, then spaces by fours, then the rest singly: a line feed and ten spaces are
// taken as 1, 4, 4, 1 and 1.
const Char32* skipWhitespaceRun(const Char32* text, const Char32* end)
{
    constexpr Char32 kSpaces[] = {' ', ' ', ' ', ' '};
    while (text < end && isLineEnd(*text))
        ++text;
    while (end - text >= std::ssize(kSpaces) && std::memcmp(text, kSpaces, sizeof kSpaces) == 0)
        text += std::size(kSpaces);
    while (text < end && isWhitespace(*text))
        ++text;
    return text;
}

// write never gets ahead of read: a run of white space leaves one space at most, and a name that
// gives two characters uses up at least three. Writing more than was read would destroy text still
// to come. Spaces are joined within one call, not across two.
int decodeTextRunInPlace(Char32* text, int length, uint32_t flags, const Char32* byteTable)
{
    // Together with TF_PRE_PARA_SPLIT, TF_PRE doesn't keep spaces and line ends here.
    const bool isPreformatted = (flags & (TF_PRE | TF_PRE_PARA_SPLIT)) == TF_PRE;
    const bool joinsSpaces = !isPreformatted && !(flags & TF_ATTRIBUTE);
    const bool hasReferences = !(flags & TF_NO_ENTITIES);
    const Char32* read = text;
    const Char32* const end = text + length;
    Char32* write = text;
    bool isAfterSpace = false;
    const auto joinSpaces = [&] {
        if (!isAfterSpace)
            *write++ = ' ';
        read = skipWhitespaceRun(read, end);
        isAfterSpace = true;
    };

    while (read < end) {
        const Char32* plain = read;
        read = skipPlainText(read, end, isAfterSpace);
        if (read != plain) {
            isAfterSpace = read[-1] == ' ';
            write = std::copy(plain, read, write);
            continue;
        }
        const Char32 c = *read++;
        if (c == '&' && hasReferences) {
            const DecodedReference reference = decodeReference(read, end, byteTable);
            read = reference.next;
            if (joinsSpaces && isWhitespace(reference.first)) {
                joinSpaces();
                continue;
            }
            if (reference.first)
                *write++ = reference.first;
            if (reference.second)
                *write++ = reference.second;
            // A reference that wrote nothing leaves the state alone, so "a &#0; b" gets one space,
            // not two.
            isAfterSpace = isAfterSpace && !reference.first;
            // A broken reference is lost together with the character that broke it, unless that one has a job.
            if (reference.isBroken && read < end && *read != '&' && !(isPreformatted && isLineEnd(*read)))
                ++read;
        } else if (isPreformatted && isLineEnd(c)) {
            // Two different line ends in a row count as one, so CR LF gives one line feed; two
            // equal ones give two.
            if (read < end && isLineEnd(*read) && *read != c)
                ++read;
            *write++ = '\n';
            isAfterSpace = false;
        } else if (joinsSpaces && isWhitespace(c)) {
            joinSpaces();
        } else {
            *write++ = c;
            isAfterSpace = false;
        }
    }
    return int(write - text);
}

void normalizeParsedText(String32& text, uint32_t flags, const Char32* byteTable)
{
    text.truncate(decodeTextRunInPlace(text.mutableData(), text.length(), flags, byteTable));
    if (flags & TF_PRE)
        expandTabsInPlace(text);
}

void appendExpandingTabs(String32& target, const Char32* text, int length)
{
    const int tabs = int(std::count(text, text + length, U'\t'));
    const int oldLength = target.length();
    // Room for the worst case, 7 more characters for each tab, filled with spaces. A tab then just
    // moves write on, and truncate() cuts off what was not needed.
    target.resize(oldLength + length + tabs * (kTabWidth - 1), ' ');
    Char32* const start = target.mutableData();
    Char32* write = start + oldLength;

    int column = 0;
    for (const Char32* read = text; read != text + length; ++read) {
        if (*read == '\t') {
            // From column 3 a tab takes 5 columns, from column 8 a full 8.
            const int width = kTabWidth - column % kTabWidth;
            write += width; // over spaces
            column += width;
        } else {
            *write++ = *read;
            column = isLineEnd(*read) ? 1 : column + 1;
        }
    }
    target.truncate(int(write - start));
}

void expandTabsInPlace(String32& text)
{
    if (text.findChar('\t') < 0)
        return;
    String32 expanded;
    appendExpandingTabs(expanded, text.data(), text.length());
    text = expanded;
}

String32 escapeMarkup(const String32& text)
{
    size_t length = 0;
    for (const Char32& c : text)
        length += escapedForm(c).size();
    // An escaped form is longer than its character, so an equal length means there is nothing to
    // escape. "a<b" gives 1 + 4 + 1 = 6 against 3.
    if (length == size_t(text.length()))
        return text;

    String32 escaped;
    escaped.resize(int(length), 0);
    Char32* write = escaped.mutableData();
    for (const Char32& c : text)
        write = std::ranges::copy(escapedForm(c), write).out;
    return escaped;
}
