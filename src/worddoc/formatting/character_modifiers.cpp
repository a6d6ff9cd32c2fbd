// The modifiers of character runs, and the structures that Word 1 and 2 have in their place.
#include "worddoc/formatting/modifiers.h"

#include <optional>

#include "worddoc/formatting/modifier_walk.h"
#include "worddoc/text/character_map.h"
#include "worddoc/word_document.h"

namespace {

using enum WordModifier;

// -- Word 1 and 2 -----------------------------------------------------------------------------------------------------

constexpr uint32_t kDifferenceSize1 = 12;
constexpr uint32_t kDifferenceSize2 = 18;

// Pairs a bit of the stored flags with the style flag it toggles. The two versions need separate
// tables because some bits differ: strike is 0x0004 in Word 1 but 0x0400 in Word 2.
struct InvertingBit {
    uint16_t bit;
    WordStyleFlag flag;
};

constexpr InvertingBit kInvertingBits1[] = {{0x0001, WordBold},          {0x0002, WordItalic},   {0x0004, WordStrike},
                                            {0x0020, WordSmallCapitals}, {0x0040, WordCapitals}, {0x0080, WordHidden}};
constexpr InvertingBit kInvertingBits2[] = {{0x0001, WordBold},          {0x0002, WordItalic},   {0x0008, WordDeleted},
                                            {0x0020, WordSmallCapitals}, {0x0040, WordCapitals}, {0x0080, WordHidden},
                                            {0x0400, WordStrike}};

// A set bit means "the opposite of what the character has now", not "on". Bold text with the bold
// bit set becomes plain, so the character must already hold the values it is to differ from.
void invertFlags(std::span<const InvertingBit> table, uint16_t bits, WordCharacterInfo& character)
{
    for (const InvertingBit& entry : table)
        if (bits & entry.bit)
            character.invert(entry.flag);
}

// Bits 0x0400 to 0x2000 of the flags tell which of the other fields count; a field without its bit
// is left alone. The raise has no such bit and counts whenever it isn't zero.
void wordApplyCharacter1(WordBytes difference, WordCharacterInfo& character)
{
    enum : uint16_t { HasColour = 0x0400, HasFont = 0x0800, HasSize = 0x1000, HasUnderline = 0x2000 };
    const uint16_t flags = difference.u16(0);
    // The byte is signed: 0xFA is -6 and gives a subscript, 6 gives a superscript. The distance
    // itself is dropped.
    const int8_t raise = int8_t(difference.u8(5));
    const uint8_t colourIndex = difference.u8(7) & 0x0F;
    const uint8_t underline = difference.u8(7) & 0x70;

    invertFlags(kInvertingBits1, flags, character);
    if (raise != 0)
        character.set(raise > 0 ? WordSuperscript : WordSubscript, true);
    if (flags & HasFont)
        character.setFont(difference.u16(2));
    if (flags & HasSize)
        character.fontSize = difference.u8(4);
    // Stored colours count from 0, those of the character from 1, with 0 for no particular colour.
    // Index 0 becomes 1 and 7 becomes 8, while 8 to 15 fall back to 0.
    if (flags & HasColour)
        character.colour = colourIndex < 8 ? colourIndex + 1 : 0;
    if (flags & HasUnderline)
        character.set(WordUnderline, underline != 0);
}

// Unlike Word 1, this structure has a separate word at offset 2 that tells which fields count, so
// the word at offset 0 is left to the inverting bits.
void wordApplyCharacter2(WordBytes difference, WordCharacterInfo& character)
{
    enum : uint16_t { HasColour = 0x0001, HasFont = 0x0002, HasSize = 0x0004, HasUnderline = 0x0008 };
    constexpr uint8_t kLastColour = 16;
    const uint16_t fields = difference.u16(2);
    // One byte holds both values: 0x43 is colour 3 in the low five bits and underline kind 2 in
    // the high three. Only whether the kind is zero matters later.
    const uint8_t colour = difference.u8(9) & 0x1F;
    const uint8_t underline = difference.u8(9) >> 5;

    invertFlags(kInvertingBits2, difference.u16(0), character);
    if (fields & HasFont)
        character.setFont(difference.u16(4));
    if (fields & HasSize)
        character.fontSize = difference.u16(6);
    if (fields & HasColour)
        character.colour = colour <= kLastColour ? colour : 0;
    if (fields & HasUnderline)
        character.set(WordUnderline, underline != 0);
}

// It is the last field of the structure.
uint32_t pictureLocationOfDifference(WordVersion version, WordBytes difference)
{
    constexpr uint32_t kMaxLocation = 0x1FFFFFF;
    // The last four bytes start at 12 - 4 = 8 in Word 1 and at 18 - 4 = 14 in Word 2. Zero and
    // values above the limit count as "no picture".
    const uint32_t location = difference.u32((version == Word1 ? kDifferenceSize1 : kDifferenceSize2) - 4);
    return location >= 1 && location <= kMaxLocation ? location : kWordNoOffset;
}

// -- Word 6 and later -------------------------------------------------------------------------------------------------

void applySwitch(WordStyleFlag flag, uint8_t operand, WordCharacterInfo& character)
{
    constexpr uint8_t kOppositeOfStyle = 0x81;
    // 0 and 1 switch the flag off and on, and 0x81 turns round the value the character has at this
    // moment, so what was applied before matters. Any other operand leaves the flag as it is.
    if (operand <= 1)
        character.set(flag, operand == 1);
    else if (operand == kOppositeOfStyle)
        character.invert(flag);
}

void applyUnderline(uint8_t kind, WordCharacterInfo& character)
{
    enum : uint8_t { None = 0, Invisible = 5, Thick = 6 };
    // Every visible kind of line becomes the one underline flag. A thick line is told apart by
    // making the text bold as well.
    character.set(WordUnderline, kind != None && kind != Invisible);
    if (kind == Thick)
        character.set(WordBold, true);
}

void applyScript(uint8_t kind, WordCharacterInfo& character)
{
    enum : uint8_t { Raised = 1, Lowered = 2 };
    // Other kinds change nothing, so a script flag that is already set stays set.
    if (kind == Raised || kind == Lowered)
        character.set(kind == Raised ? WordSuperscript : WordSubscript, true);
}

void increaseSize(int16_t halfPoints, WordCharacterInfo& character)
{
    constexpr int kMaxSize = 32766;
    // The sum is made in int, so it can't wrap before it is clamped. A size of 24 with a change of
    // -30 gives -6, which becomes the minimum instead of a huge unsigned number.
    character.fontSize = uint16_t(std::clamp(character.fontSize + halfPoints, kWordMinFontSize, kMaxSize));
}

// Behind the number of its font. Word 6 puts a length first, and has one byte for the character.
char16_t symbolOf(const WordDocument& document, WordVersion version, WordBytes operand)
{
    constexpr uint16_t kSymbolPage = 0xF000;
    // Word 97 stores the font at 0 and a 16-bit code at 2. Word 6 has the length at 0, the font at
    // 1 and one byte at 3, which is moved to the symbol page: 0x41 becomes 0xF041. Control codes
    // give 0 rather than a symbol.
    const uint16_t code = version == Word97 ? operand.u16(2) : uint16_t(kSymbolPage | operand.u8(3));
    return code < ' ' ? char16_t(0) : wordSymbolToUnicode(document, operand.u16(version == Word97 ? 0 : 1), code);
}

void applyToCharacter(const WordDocument& document, WordVersion version, const WordModifierWalk& walk,
                      WordCharacterInfo& character)
{
    const WordBytes operand = walk.operand();
    const uint8_t byte = operand.u8(0);
    switch (walk.meaning()) {
    case Bold:
        return applySwitch(WordBold, byte, character);
    case Italic:
        return applySwitch(WordItalic, byte, character);
    case Strike:
        return applySwitch(WordStrike, byte, character);
    case SmallCapitals:
        return applySwitch(WordSmallCapitals, byte, character);
    case Capitals:
        return applySwitch(WordCapitals, byte, character);
    case Hidden:
        return applySwitch(WordHidden, byte, character);
    case Deleted:
        return character.set(WordDeleted, byte != 0);
    case Underline:
        return applyUnderline(byte, character);
    case Script:
        // Only the low three bits hold the kind.
        return applyScript(byte & 7, character);
    case SizeIncrease:
        return increaseSize(operand.s16(version == Word97 ? 1 : 0), character); // Word 97 puts a length first
    case Symbol:
        character.symbol = symbolOf(document, version, operand);
        break;
    case Size:
        character.fontSize = operand.u16(0);
        break;
    case SizeAndPosition:
        // A size of zero means that the modifier leaves the size unchanged.
        if (byte != 0)
            character.fontSize = byte;
        break;
    case Colour:
        character.colour = byte;
        break;
    case DefaultCharacter:
        // Hidden is the one flag that survives, so hidden text doesn't become visible here. Font
        // and size are not touched.
        character.styleFlags &= WordHidden;
        character.colour = 0;
        break;
    default:
        break;
    }
}

// Word 97 names a font for each of three groups of scripts.
class FontChoice {
public:
    // Numbers from 0x8000 on don't name a font and are skipped, so they can't displace one noted
    // earlier. Within a group the last valid number wins.
    void note(WordModifier script, uint16_t number)
    {
        constexpr uint16_t kAbsent = 0x8000;
        if (number < kAbsent)
            (script == Font ? _ascii : script == OtherFont ? _other : _eastAsian) = number;
    }
    // The optionals keep font number 0 apart from "none": a noted 0 is still preferred to the
    // fonts of the other groups.
    std::optional<uint16_t> preferred() const { return _ascii ? _ascii : _other ? _other : _eastAsian; }

private:
    std::optional<uint16_t> _ascii, _other, _eastAsian;
};

void applyModifiers(const WordDocument& document, WordVersion version, uint16_t plainStyle, WordBytes group,
                    WordCharacterInfo& character)
{
    FontChoice fonts;
    // Modifiers take effect in their stored order, since some depend on the current value. Fonts
    // are only collected, because the choice among the three groups can't be made before the walk
    // has seen them all.
    for (WordModifierWalk walk(version, group); walk.next();) {
        const WordModifier meaning = walk.meaning();
        // Everything applied so far gives way to the character of the plain style, and the
        // modifiers that follow build on that.
        if (meaning == PlainCharacter)
            character = wordGetStyleCharacter(document.styles, plainStyle);
        else if (meaning == Font || meaning == OtherFont || meaning == EastAsianFont)
            fonts.note(meaning, walk.operand().u16(0));
        else
            applyToCharacter(document, version, walk, character);
    }
    if (const std::optional<uint16_t> font = fonts.preferred())
        character.setFont(*font);
}

// The style that a run names among its modifiers comes first, so that the others can change it.
void applyCharacterStyle(const WordDocument& document, WordVersion version, uint16_t plainStyle, WordBytes group,
                         WordCharacterInfo& character)
{
    constexpr size_t kMaxBases = 10; // ends the circles of a damaged stylesheet
    const WordCharacterStyle* style = nullptr;
    // The walk doesn't stop at the first match, so the last style named in the group counts. With
    // none, the lineage stays empty and the character unchanged.
    for (WordModifierWalk walk(version, group); walk.next();)
        if (walk.meaning() == CharacterStyle)
            style = wordFindCharacterStyle(document.styles, walk.operand().u16(0));

    std::vector<const WordCharacterStyle*> lineage;
    // Collects the style and then its bases, at most 1 + 10 entries. A style based on itself would
    // otherwise be followed for ever.
    for (; style && lineage.size() <= kMaxBases; style = wordFindCharacterStyle(document.styles, style->baseIndex))
        lineage.push_back(style);
    // Taken from the back, the most distant base comes first and the named style last, so that
    // each style can override the ones it is based on.
    for (; !lineage.empty(); lineage.pop_back())
        applyModifiers(document, version, plainStyle, lineage.back()->modifiers, character);
}

} // namespace

void wordApplyCharacterModifiers(const WordDocument& document, WordVersion version, uint16_t plainStyle,
                                 WordBytes group, WordCharacterInfo& character)
{
    // From Word 6 on, the group is a list of modifiers. Before that it is a single structure, and
    // a group longer than the structure of its version is ignored, which leaves the character as
    // it was.
    if (version >= Word6) {
        applyCharacterStyle(document, version, plainStyle, group, character);
        applyModifiers(document, version, plainStyle, group, character);
    } else if (version == Word2 && group.size() <= kDifferenceSize2) {
        wordApplyCharacter2(group, character);
    } else if (version == Word1 && group.size() <= kDifferenceSize1) {
        wordApplyCharacter1(group, character);
    }
}

uint32_t wordPictureLocation(WordVersion version, WordBytes group)
{
    if (version < Word6)
        return pictureLocationOfDifference(version, group);

    uint32_t location = kWordNoOffset;
    for (WordModifierWalk walk(version, group); walk.next();) {
        // An embedded object rules out a picture wherever it stands in the group, even behind a
        // location that was already found. Otherwise the last location counts.
        if (walk.meaning() == EmbeddedObject && walk.operand().u8(0) == 1)
            return kWordNoOffset;
        if (walk.meaning() == PictureLocation)
            location = walk.operand().u32(version == Word97 ? 0 : 1); // Word 6 puts a length first
    }
    return location;
}
