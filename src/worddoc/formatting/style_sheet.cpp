/*
 * Keeps paragraph and character styles in two maps by index, where the first style of an index
 * stays, and gives callers copies to build on, or defaults if there is none.
 */
#include "worddoc/formatting/style_sheet.h"

namespace {

// The pointer stays valid while styles are added, as std::map does not move its entries.
template <class Style>
const Style* find(const std::map<uint16_t, Style>& styles, uint16_t index)
{
    const auto found = styles.find(index);
    return found == styles.end() ? nullptr : &found->second;
}

} // namespace

void wordAddStyle(WordStyleSheet& sheet, const WordStyle& style)
{
    if (!wordMeansNoStyle(style.paragraph.styleIndex))
        sheet.styles.try_emplace(style.paragraph.styleIndex, style);
}

const WordStyle* wordFindStyle(const WordStyleSheet& sheet, uint16_t styleIndex)
{
    return find(sheet.styles, styleIndex);
}

const WordCharacterStyle* wordFindCharacterStyle(const WordStyleSheet& sheet, uint16_t styleIndex)
{
    return find(sheet.characterStyles, styleIndex);
}

WordParagraphInfo wordGetStyleParagraph(const WordStyleSheet& sheet, uint16_t styleIndex)
{
    const WordStyle* style = wordFindStyle(sheet, styleIndex);
    // The index asked for is kept, even though no style has it.
    return style ? style->paragraph : WordParagraphInfo{.styleIndex = styleIndex};
}

WordCharacterInfo wordGetStyleCharacter(const WordStyleSheet& sheet, uint16_t styleIndex)
{
    const WordStyle* style = wordFindStyle(sheet, styleIndex);
    return style ? style->character : WordCharacterInfo();
}

// Swaps the codes at both ends of the range: 254 becomes 1 and 1 becomes 254, so no two styles
// meet. 0 and 255 stay as they are.
uint16_t wordStyleOfCode2(uint8_t code)
{
    constexpr uint8_t kNoStyleCode = 222;
    if (code == kNoStyleCode)
        return 0xFFF;
    const uint8_t mirrored = uint8_t(255 - code);
    const uint8_t lower = std::min(code, mirrored);
    return lower >= 1 && lower <= kWordListLevels ? mirrored : code;
}
