// The stylesheets. A style stores only how it differs from its base, which may stand before or behind it.
#include "worddoc/formatting/property_readers.h"

#include "worddoc/formatting/modifiers.h"

namespace {

struct StyleDifference {
    uint16_t styleIndex;
    uint16_t baseIndex;
    uint16_t nextIndex;
    WordBytes paragraph;
    WordBytes character;
};

// Some files name a character style as the base, from which a paragraph has nothing to inherit.
bool hasBase(const WordStyleSheet& sheet, uint16_t baseIndex)
{
    return !wordMeansNoStyle(baseIndex) && !wordFindCharacterStyle(sheet, baseIndex);
}

// False while its base is not there.
bool addStyle(WordDocument& document, WordVersion version, const StyleDifference& difference, const WordStyle& defaults)
{
    const WordStyle* base = hasBase(document.styles, difference.baseIndex)
                                ? wordFindStyle(document.styles, difference.baseIndex)
                                : &defaults;
    if (!base)
        return false;
    WordStyle style = *base;
    style.paragraph.styleIndex = difference.styleIndex;
    style.paragraph.nextStyleIndex = difference.nextIndex;
    wordApplyParagraphModifiers(document, version, difference.paragraph, style.paragraph);
    wordApplyCharacterModifiers(document, version, kWordNoStyle, difference.character, style.character);
    wordAddStyle(document.styles, style);
    return true;
}

// Styles whose base is missing, or is built on themselves, are left out.
void addStyles(WordDocument& document, WordVersion version, std::vector<StyleDifference> waiting,
               const WordStyle& defaults)
{
    const auto add = [&](const StyleDifference& difference) {
        return addStyle(document, version, difference, defaults);
    };
    while (std::erase_if(waiting, add) > 0) {
    }
}

// -- Word 6 and later -------------------------------------------------------------------------------------------------
// After a header come the descriptions of the styles, each behind its 16-bit length: a fixed part, the name, and at
// even offsets blocks with a 16-bit length. A paragraph style has two: its index with paragraph modifiers, and
// character modifiers. A character style has only the latter, and its place for an index.

constexpr uint32_t kStyleSheetField6 = 0x60;
constexpr uint32_t kStyleSheetField8 = 0xA2;
constexpr uint32_t kStyleCountField = 2;
constexpr uint32_t kFixedPartSizeField = 4;
constexpr uint32_t kDefaultFontField = 14;
constexpr uint32_t kMaxStyles = 4096;            // an index has 12 bits
constexpr uint32_t kMaxRunModifiers = UINT8_MAX; // bytes

enum class StyleKind : uint8_t { Paragraph = 1, Character = 2 };

struct StyleDescription {
    StyleKind kind;
    uint16_t baseIndex;
    uint16_t nextIndex;
    WordBytes firstBlock;
    WordBytes secondBlock;
};

uint32_t roundedToEven(uint32_t offset)
{
    return offset + offset % 2;
}

WordBytes lengthPrefixed(WordBytes bytes)
{
    return bytes.holds(2, bytes.u16(0)) ? bytes.part(2, bytes.u16(0)) : WordBytes();
}

StyleDescription parseDescription(WordVersion version, WordBytes description, uint32_t fixedPartSize)
{
    const uint16_t kindAndBase = description.u16(2);
    const uint16_t blocksAndNext = description.u16(4);
    const int blockCount = blocksAndNext & 0x0F;

    const WordBytes name = description.from(fixedPartSize);
    const uint32_t nameSize = version == Word97 ? 2 * (name.u16(0) + 2) : name.u8(0) + 2; // with its length and a 0
    const WordBytes blocks = description.from(roundedToEven(fixedPartSize + nameSize));
    const WordBytes first = blockCount > 0 ? lengthPrefixed(blocks) : WordBytes();
    return {.kind = StyleKind(kindAndBase & 0x0F),
            .baseIndex = uint16_t(kindAndBase >> 4),
            .nextIndex = uint16_t(blocksAndNext >> 4),
            .firstBlock = first,
            .secondBlock = blockCount > 1 ? lengthPrefixed(blocks.from(roundedToEven(2 + first.size()))) : WordBytes()};
}

// -- Word 1 and 2 -----------------------------------------------------------------------------------------------------
// The number of built-in styles, three tables of strings (names, character differences, paragraph differences), the
// number of styles, and for each the codes of its next style and its base.

constexpr uint32_t kStyleSheetField2 = 0x5E;
constexpr uint32_t kStyleAndHeightSize = 7; // before the paragraph modifiers

// A 16-bit size that counts itself, then strings behind a length byte.
class StringTable {
public:
    explicit StringTable(WordBytes start) : _rest(start.from(2)), _behind(start.from(start.u16(0))) {}

    WordBytes behind() const { return _behind; }

    std::optional<WordBytes> next()
    {
        constexpr uint8_t kAbsent = 255;
        const WordBytes entry = _rest;
        const bool isAbsent = entry.u8(0) == kAbsent;
        _rest = entry.from(isAbsent ? 1 : 1 + entry.u8(0));
        if (isAbsent)
            return std::nullopt;
        return entry.part(1, entry.u8(0));
    }

private:
    WordBytes _rest;
    WordBytes _behind;
};

struct BuiltInStyle {
    uint8_t firstCode;
    uint8_t lastCode;
    int16_t spaceBefore;
    int16_t leftIndent; // of the last code
    int16_t indentStep; // more for each code below it
    int16_t rightIndent;
    WordCharacterInfo character;
};

constexpr BuiltInStyle kBuiltInStyles[] = {
    {255, 255, 0, 720, 0, 0, {}}, // indented text
    {254, 254, 240, 0, 0, 0, {.styleFlags = WordBold | WordUnderline, .fontSize = 24, .fontNumber = 2}}, // headings
    {253, 253, 120, 0, 0, 0, {.styleFlags = WordBold, .fontSize = 24, .fontNumber = 2}},
    {252, 252, 0, 360, 0, 0, {.styleFlags = WordBold, .fontSize = 24}},
    {251, 251, 0, 360, 0, 0, {.styleFlags = WordUnderline, .fontSize = 24}},
    {250, 250, 0, 720, 0, 0, {.styleFlags = WordBold}},
    {249, 249, 0, 720, 0, 0, {.styleFlags = WordUnderline}},
    {246, 248, 0, 720, 0, 0, {.styleFlags = WordItalic}},
    {244, 244, 0, 0, 0, 0, {.fontSize = 16}}, // footnote reference
    {233, 239, 0, 0, 360, 0, {}},             // index
    {225, 232, 0, 0, 720, 720, {}},           // contents
    {223, 223, 0, 0, 0, 0, {.fontSize = 16}}, // annotation reference
};

WordStyle builtInStyle(uint8_t code, uint8_t nextCode)
{
    WordStyle style;
    style.paragraph.styleIndex = wordStyleOfCode2(code);
    style.paragraph.nextStyleIndex = wordStyleOfCode2(nextCode);
    for (const BuiltInStyle& builtIn : kBuiltInStyles) {
        if (code < builtIn.firstCode || code > builtIn.lastCode)
            continue;
        style.paragraph.spaceBefore = builtIn.spaceBefore;
        style.paragraph.leftIndent = int16_t(builtIn.leftIndent + (builtIn.lastCode - code) * builtIn.indentStep);
        style.paragraph.rightIndent = builtIn.rightIndent;
        style.character = builtIn.character;
    }
    return style;
}

} // namespace

void wordReadStyleSheet6(WordDocument& document, const WordSource& source)
{
    const std::vector<uint8_t> bytes = source.tableAt(source.version == Word97 ? kStyleSheetField8 : kStyleSheetField6);
    const WordBytes sheet = bytes;
    const uint32_t count = std::min<uint32_t>(sheet.u16(kStyleCountField), kMaxStyles);

    std::vector<StyleDifference> differences;
    WordBytes rest = sheet.from(2 + sheet.u16(0));
    for (uint32_t i = 0; i < count; ++i, rest = rest.from(2 + rest.u16(0))) {
        const StyleDescription style =
            parseDescription(source.version, lengthPrefixed(rest), sheet.u16(kFixedPartSizeField));
        const WordBytes first = style.firstBlock;
        if (style.kind == StyleKind::Character)
            document.styles.characterStyles.try_emplace(
                uint16_t(i), WordCharacterStyle{style.baseIndex, first.part(0, kMaxRunModifiers).copy()});
        else if (style.kind == StyleKind::Paragraph && first.size() >= 2)
            differences.push_back({first.u16(0), style.baseIndex, style.nextIndex, first.from(2), style.secondBlock});
    }

    WordStyle defaults;
    defaults.character.setFont(sheet.u16(kDefaultFontField));
    addStyles(document, source.version, std::move(differences), defaults);
}

void wordReadStyleSheet2(WordDocument& document, const WordSource& source)
{
    const std::vector<uint8_t> bytes = source.tableAt(kStyleSheetField2);
    const WordBytes sheet = bytes;
    StringTable names(sheet.from(2));
    StringTable characters(names.behind());
    StringTable paragraphs(characters.behind());
    const uint32_t count = std::min<uint32_t>(paragraphs.behind().u16(0), UINT8_MAX + 1);
    const WordBytes links = paragraphs.behind().from(2);

    std::vector<StyleDifference> differences;
    for (uint32_t i = 0; i < count && links.holds(2 * i, 2); ++i) {
        const uint8_t code = uint8_t(i - sheet.u16(0));
        const uint8_t nextCode = links.u8(2 * i);
        const bool isUsed = names.next().has_value();
        const std::optional<WordBytes> character = characters.next();
        const std::optional<WordBytes> paragraph = paragraphs.next();
        if (isUsed && character && paragraph)
            differences.push_back({wordStyleOfCode2(code), wordStyleOfCode2(links.u8(2 * i + 1)),
                                   wordStyleOfCode2(nextCode), paragraph->from(kStyleAndHeightSize), *character});
        else if (isUsed)
            wordAddStyle(document.styles, builtInStyle(code, nextCode));
    }
    addStyles(document, source.version, std::move(differences), {});
}
