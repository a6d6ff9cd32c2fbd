// The modifiers of paragraphs, and of the table rows and sections that paragraphs form.
#include "worddoc/formatting/modifiers.h"

#include "worddoc/formatting/list_text.h"
#include "worddoc/formatting/modifier_walk.h"
#include "worddoc/word_document.h"

namespace {

using enum WordModifier;

// Sums and differences of 16-bit measures can leave the 16-bit range: 32000 + 1440 becomes 32767
// here, where a plain cast would wrap to -32096.
int16_t saturated(int twips)
{
    return int16_t(std::clamp<int>(twips, INT16_MIN, INT16_MAX));
}

// -- paragraphs -------------------------------------------------------------------------------------------------------

// The list definition that a paragraph carries itself (ANLD).
void applyListDefinition(WordVersion version, WordBytes definition, WordParagraphInfo& paragraph)
{
    constexpr uint32_t kStartField = 10;
    constexpr uint32_t kTextField = 20;
    // Without a definition the paragraph keeps the number format that a modifier of its own may
    // have set.
    if (definition.size() == 0)
        return;
    paragraph.numberFormat = definition.u8(0);
    if (definition.holds(kStartField, 2))
        paragraph.listStart = definition.u16(kStartField);

    // With WordNoNumber the second byte is not taken as a count, and the text starts with the list
    // character itself.
    const uint32_t charactersBefore = paragraph.numberFormat == WordNoNumber ? 0 : definition.u8(1);
    const uint32_t characterSize = version == Word97 ? 2 : 1;
    if (charactersBefore > 0)
        paragraph.listOpening = definition.part(kTextField, characterSize).u16(0);
    // The list character follows the text before the number. With 2 characters before it, it is at
    // byte 22 in Word 6 and at byte 24 in Word 97.
    const WordBytes character = definition.part(kTextField + charactersBefore * characterSize, characterSize);
    // A definition that is cut off here leaves the earlier list character in place.
    if (character.size() == characterSize)
        paragraph.listCharacter = character.u16(0);
}

void applyListLevel(const WordDocument& document, WordParagraphInfo& paragraph)
{
    // Levels count from 0, so kWordListLevels is no level and stands for one that was not named.
    if (paragraph.listOverride != 0 && paragraph.listLevel == kWordListLevels)
        paragraph.listLevel = 0; // the first level need not be named
    const WordListLevel* level = wordFindListLevel(document.lists, paragraph.listOverride, paragraph.listLevel);
    if (!level)
        return;
    paragraph.listStart = level->startAt;
    paragraph.noRestart = level->noRestart;
    paragraph.listCharacter = level->character;
    paragraph.numberFormat = level->numberFormat;
    // An indent of at least 1 from the paragraph wins over that of the level, so its own modifiers
    // must have been applied before.
    if (paragraph.leftIndent < 1)
        paragraph.leftIndent = level->leftIndent;
}

// Takes removed tabs as two bytes each and finds the count of added ones behind them. The stated
// length must cover both count bytes and at least two bytes a tab: 1 removed and 2 added need 8.
// Lengths 0 and 1 fail even without tabs.
bool areTabChangesWellFormed(WordBytes operand)
{
    const uint32_t removed = operand.u8(1);
    const uint32_t added = operand.u8(2 + 2 * removed);
    return 2 * (removed + added + 1) <= operand.u8(0);
}

void applyToParagraph(WordModifier meaning, WordBytes operand, WordParagraphInfo& paragraph)
{
    switch (meaning) {
    case Alignment:
        paragraph.alignment = WordAlignment(operand.u8(0));
        break;
    case NumberFormat:
        paragraph.numberFormat = operand.u8(0);
        break;
    case NumberingLevel:
        paragraph.numberingLevel = operand.u8(0);
        paragraph.isBullet = wordNumberFormatKind(paragraph.numberingLevel) == WordNumberingKind::Bullet;
        break;
    case ListLevel:
        paragraph.numberingLevel = paragraph.listLevel = operand.u8(0);
        break;
    case ListOverride:
        paragraph.listOverride = operand.u16(0);
        break;
    case RightIndent:
        paragraph.rightIndent = operand.s16(0);
        break;
    case LeftIndent:
        paragraph.leftIndent = operand.s16(0);
        break;
    // Relative to the indent reached so far, so the order of the modifiers counts. 720 with a nest
    // of -1440 gives 0, not -720.
    case Nest:
        paragraph.leftIndent = saturated(std::max(paragraph.leftIndent + operand.s16(0), 0));
        break;
    case FirstLineIndent:
        paragraph.firstLineIndent = operand.s16(0);
        break;
    // Only the low three bits tell: 0x18 is no drop cap, 0x19 is one.
    case DropCap:
        paragraph.isDropCap = (operand.u8(0) & 7) != 0;
        break;
    case SpaceBefore:
        paragraph.spaceBefore = operand.s16(0);
        break;
    case SpaceAfter:
        paragraph.spaceAfter = operand.s16(0);
        break;
    default:
        break;
    }
}

// -- rows -------------------------------------------------------------------------------------------------------------

// A group may set and clear the same switch.
struct Switch {
    bool set = false;
    bool cleared = false;

    // Bit 0 decides, and an earlier finding is kept: operands 1 and then 0 leave both flags true.
    void note(WordBytes operand) { (operand.u8(0) & 1 ? set : cleared) = true; }
};

// Collected over the whole group, because the kind of row follows from the combination and not
// from the last modifier.
struct RowFindings {
    Switch inTable;
    Switch rowEnd;
    bool hasDefinition = false;
};

bool hasBorderLine(WordVersion version, const WordModifierWalk& walk)
{
    // The two ranges keep their line in different bits of the operand, hence the two masks.
    constexpr uint16_t kFirstWord2Border = 38; // the codes below carry the borders of Word 1
    if (version == Word97)
        return walk.operand().u8(1) != 0;
    return walk.operand().u16(0) & (walk.code() < kFirstWord2Border ? 0x01FF : 0x0018);
}

void applyBorder(WordVersion version, const WordModifierWalk& walk, WordRowInfo& row)
{
    // Needs the border meanings in the same order as the bits that start at WordBorderTop:
    // BorderBottom is two after BorderTop, so its bit is shifted by two. A border without a line
    // clears its bit.
    const int side = WordBorderTop << (int(walk.meaning()) - int(BorderTop));
    row.borders = uint8_t(hasBorderLine(version, walk) ? row.borders | side : row.borders & ~side);
}

// A 16-bit length, the number of columns, and their boundaries.
bool applyTableDefinition(WordBytes operand, WordRowInfo& row)
{
    // One column needs its count byte and two boundaries, 5 bytes, and the stated length is one
    // more.
    constexpr uint32_t kMinLength = 6;
    const uint8_t columns = operand.u8(2);
    const WordBytes boundaries = operand.from(3);
    // Checked before anything is written, so a refused definition leaves the row as it was.
    if (operand.u16(0) < kMinLength || columns == 0 || !boundaries.holds(0, 2 * (columns + 1)))
        return false;
    if (columns > kWordMaxColumns)
        wordErrorMessage("The number of columns is corrupt");

    row.columnCount = std::min(columns, kWordMaxColumns);
    for (uint32_t i = 0; i < row.columnCount; ++i) {
        // If 5 columns were cut to 3, the third would reach from boundary 2 to boundary 5.
        const uint32_t right = i + 1 == row.columnCount ? columns : i + 1; // the last takes the rest of the row
        row.columnWidth[i] = saturated(boundaries.s16(2 * right) - boundaries.s16(2 * i));
    }
    return true;
}

WordRowKind kindByTableSwitch(const Switch& inTable)
{
    if (inTable.set)
        return WordRowKind::InTable;
    return inTable.cleared ? WordRowKind::NotInTable : WordRowKind::Unknown;
}

// Before Word 6 the row end counts only together with the table switch of the same sense. A row
// end also needs a table definition, and its denial needs the lack of one; other combinations fall
// back to the table switch, where set wins over cleared.
WordRowKind rowKind(WordVersion version, const RowFindings& found)
{
    const bool needsBothSwitches = version < Word6;
    const bool ends = found.rowEnd.set && (!needsBothSwitches || found.inTable.set);
    const bool goesOn = found.rowEnd.cleared && (!needsBothSwitches || found.inTable.cleared);
    if (ends && found.hasDefinition)
        return WordRowKind::RowEnd;
    if (goesOn && !found.hasDefinition)
        return WordRowKind::NotRowEnd;
    return kindByTableSwitch(found.inTable);
}

// -- sections ---------------------------------------------------------------------------------------------------------

void applyHeadingNumbers(WordBytes levels, WordSectionInfo& section)
{
    constexpr uint32_t kLevelSize = 16;
    constexpr uint32_t kFlagsField = 3;
    constexpr uint8_t kIncludesPrevious = 0x04;
    constexpr uint8_t kHangs = 0x08;
    // An incomplete level at the end is left out, and the levels after it keep their values.
    for (uint32_t i = 0; i < kWordListLevels && levels.holds(i * kLevelSize, kLevelSize); ++i) {
        const WordBytes level = levels.from(i * kLevelSize);
        section.levelNumberFormat[i] = level.u8(0);
        // Bits are only added: flags of 0x0C in the third level set bit 2 in both masks.
        if (level.u8(kFlagsField) & kIncludesPrevious)
            section.includePreviousLevels |= uint16_t(1 << i);
        if (level.u8(kFlagsField) & kHangs)
            section.hangingLevels |= uint16_t(1 << i);
    }
}

} // namespace

// Applies the modifiers in their order and the list last, since the list override may stand
// anywhere in the group and decides whether the list's level or the paragraph's own definition
// counts. Of several definitions the last is used.
void wordApplyParagraphModifiers(const WordDocument& document, WordVersion version, WordBytes group,
                                 WordParagraphInfo& paragraph)
{
    WordBytes listDefinition;
    for (WordModifierWalk walk(version, group); walk.next();) {
        const WordBytes operand = walk.operand();
        // The first byte of the operand is the length of the definition. A malformed tab change,
        // in the next branch, moves the walk on by one byte only.
        if (walk.meaning() == ListDefinition)
            listDefinition = operand.part(1, operand.u8(0));
        else if (walk.meaning() == TabChanges && !areTabChangesWellFormed(operand))
            walk.skipOnly(1);
        else
            applyToParagraph(walk.meaning(), operand, paragraph);
    }

    if (version == Word97 && paragraph.listOverride != kWordOldStyleList)
        applyListLevel(document, paragraph);
    else
        applyListDefinition(version, listDefinition, paragraph);
}

// Borders and column widths go into the row as they are met; only the kind of row waits for the
// end of the group.
WordRowKind wordApplyRowModifiers(WordVersion version, WordBytes group, WordRowInfo& row)
{
    RowFindings found;
    for (WordModifierWalk walk(version, group); walk.next();) {
        switch (walk.meaning()) {
        case InTable:
            found.inTable.note(walk.operand());
            break;
        case RowEnd:
            found.rowEnd.note(walk.operand());
            break;
        case BorderTop:
        case BorderLeft:
        case BorderBottom:
        case BorderRight:
            applyBorder(version, walk, row);
            break;
        case TableDefinition:
            // After a refused definition only its code is skipped, so the walk goes on within what
            // would have been its operand.
            if (applyTableDefinition(walk.operand(), row))
                found.hasDefinition = true;
            else
                walk.skipOnly(walk.codeSize());
            break;
        default:
            break;
        }
    }
    return rowKind(version, found);
}

void wordApplySectionModifiers(WordVersion version, WordBytes group, WordSectionInfo& section)
{
    constexpr uint8_t kNewColumn = 1; // and 0 is a continuous section
    for (WordModifierWalk walk(version, group); walk.next();) {
        const WordBytes operand = walk.operand();
        // 0 and 1 stay on the page, 2 and above start a new one. Without this modifier the section
        // keeps its setting.
        if (walk.meaning() == SectionBreak)
            section.newPage = operand.u8(0) > kNewColumn;
        else if (walk.meaning() == HeadersAndFooters)
            section.headerFooterBits = operand.u8(0);
        else if (walk.meaning() == HeadingNumbers)
            applyHeadingNumbers(operand.part(1, operand.u8(0)), section);
    }
}
