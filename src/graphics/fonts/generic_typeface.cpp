/*
 * Picks an installed typeface of the wanted serif or sans-serif family whose name starts most like
 * that of the reader's font. The installed names are sorted by that likeness, then opened in turn
 * until a font's own face tells the wanted family. The search stops at the first match, so the
 * less similar names after it are not opened.
 */
#include "graphics/fonts/generic_typeface.h"

#include <algorithm>
#include <vector>

#include "core/text/string_convert.h"
#include "core/text/string_list.h"
#include "graphics/fonts/face_description.h"
#include "graphics/fonts/font_manager.h"

namespace {

// Any when the face doesn't tell.
GenericFontFamily familyOf(const LVFont& font)
{
    if (font.fontFamily() == GenericFontFamily::Monospace)
        return GenericFontFamily::Monospace;
    return font.faceHandle() ? serifsOfFace(font.faceHandle()) : GenericFontFamily::Any;
}

auto lengthOfCommonStart(const String8& a, const String8& b)
{
    // Counted in bytes: "PT Sans" and "PT Serif" share "PT S", which gives 4.
    return std::ranges::mismatch(a, b).in1 - a.begin();
}

} // namespace

String8 genericTypefaceLike(const LVFont& readersFont, GenericFontFamily family)
{
    const bool isTextFamily = family == GenericFontFamily::Serif || family == GenericFontFamily::SansSerif;
    const GenericFontFamily readersFamily = familyOf(readersFont);
    // A reader's face that doesn't tell its family is left to serve itself.
    if (!isTextFamily || readersFamily == family || readersFamily == GenericFontFamily::Any)
        return {};

    String32List installed;
    globalFontManager->typefaceNameList(installed);
    std::vector<String8> names;
    for (const String32& name : installed)
        names.push_back(string32ToUtf8(name));
    const String8 readers = readersFont.typefaceName();
    // Stable, so names equally alike keep the order of typefaceNameList().
    std::ranges::stable_sort(names, std::greater(),
                             [&](const String8& name) { return lengthOfCommonStart(name, readers); });
    const auto found = std::ranges::find_if(names, [&](const String8& name) {
        const FontRef font =
            globalFontManager->findOrCreateFont(readersFont.fontSize(), kRegularWeight, false, family, name);
        return font && familyOf(*font) == family;
    });
    return found == names.end() ? String8() : *found;
}
