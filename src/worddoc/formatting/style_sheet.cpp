#include "worddoc/formatting/style_sheet.h"

#include <map>

namespace {

using WordStyleSheet = std::map<uint16_t, WordStyle>;

WordStyleSheet styleSheet;
std::map<uint16_t, WordCharacterStyle> characterStyles;

template <class Style>
const Style* find(const std::map<uint16_t, Style>& styles, uint16_t index)
{
    const auto found = styles.find(index);
    return found == styles.end() ? nullptr : &found->second;
}

} // namespace

void wordAddStyle(const WordStyle& style)
{
    if (!wordMeansNoStyle(style.paragraph.styleIndex))
        styleSheet.try_emplace(style.paragraph.styleIndex, style);
}

const WordStyle* wordFindStyle(uint16_t styleIndex)
{
    return find(styleSheet, styleIndex);
}

void wordAddCharacterStyle(uint16_t styleIndex, const WordCharacterStyle& style)
{
    characterStyles.try_emplace(styleIndex, style);
}

const WordCharacterStyle* wordFindCharacterStyle(uint16_t styleIndex)
{
    return find(characterStyles, styleIndex);
}

void wordFreeStyleSheet()
{
    styleSheet.clear();
    characterStyles.clear();
}

WordParagraphInfo wordGetStyleParagraph(uint16_t styleIndex)
{
    const WordStyle* style = wordFindStyle(styleIndex);
    return style ? style->paragraph : WordParagraphInfo{.styleIndex = styleIndex};
}

WordCharacterInfo wordGetStyleCharacter(uint16_t styleIndex)
{
    const WordStyle* style = wordFindStyle(styleIndex);
    return style ? style->character : WordCharacterInfo();
}

uint16_t wordStyleOfCode2(uint8_t code)
{
    constexpr uint8_t kNoStyleCode = 222;
    if (code == kNoStyleCode)
        return 0xFFF;
    const uint8_t mirrored = uint8_t(255 - code);
    const uint8_t lower = std::min(code, mirrored);
    return lower >= 1 && lower <= kWordListLevels ? mirrored : code;
}
