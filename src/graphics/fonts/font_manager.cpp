/*
 * Holds the one global manager and those parts of it that need no knowledge of the font engine:
 * choosing a typeface from a list, the drawing modes and the gamma. A change of mode or gamma
 * takes the same path: the new value is stored, fonts that nobody holds are dropped, and then the
 * drawn glyphs are flushed.
 */
#include "graphics/fonts/font_manager.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/log.h"
#include "core/text/string_list.h"
#include "graphics/fonts/freetype_font_manager.h"
#include "graphics/fonts/gamma.h"
#include "style/css/font_family_list.h"

constinit LVFontManager* globalFontManager = nullptr;

bool createGlobalFontManager(const String8& fontDirectory)
{
    if (globalFontManager)
        return true;
    globalFontManager = new LVFreeTypeFontManager;
    return globalFontManager->initWithDataDir(fontDirectory);
}

bool destroyGlobalFontManager()
{
    if (!globalFontManager)
        return false;
    // The global pointer is already null while the destructor runs, so code called from there
    // doesn't find a half-destroyed manager.
    delete std::exchange(globalFontManager, nullptr);
    return true;
}

String8 LVFontManager::resolveFamilyList(const String8& typefaces, GenericFontFamily family)
{
    String8List names;
    splitFontFamilyList(typefaces.data(), names);
    String32List registered;
    typefaceNameList(registered);
    for (const String8& name : names) {
        if (registered.contains(String32(name.data())))
            return name;
    }
    // Just the name of the font found is used. The result is empty when there is no font at all.
    const FontRef font = findOrCreateFont(10, kRegularWeight, false, family, "Arial");
    return font ? font->typefaceName() : String8();
}

// -- modes ------------------------------------------------------------------------------------------------------------

template <class Mode>
void LVFontManager::replaceMode(Mode& mode, Mode newMode)
{
    // The value isn't compared with the old one, so setting the same mode again also flushes the
    // glyphs.
    mode = newMode;
    collectGarbage();
    flushGlyphCache();
}

void LVFontManager::changeAntialiasMode(AntialiasMode mode)
{
    replaceMode(_antialiasMode, mode);
}

void LVFontManager::changeKerningMode(KerningMode mode)
{
    replaceMode(_kerningMode, mode);
}

void LVFontManager::changeShapingMode(ShapingMode mode)
{
    replaceMode(_shapingMode, mode);
}

void LVFontManager::changeHintingMode(HintingMode mode)
{
    replaceMode(_hintingMode, mode);
}

// -- gamma ------------------------------------------------------------------------------------------------------------

std::span<const double> LVFontManager::gammaLevels() const
{
    // Without the leading colons the method would call itself without end.
    return ::gammaLevels();
}

int LVFontManager::gammaIndex() const
{
    return currentGammaIndex();
}

double LVFontManager::gammaValue() const
{
    return ::gammaLevels()[size_t(currentGammaIndex())];
}

void LVFontManager::changeGammaIndex(int index)
{
    // With 10 levels, 99 becomes 9 and -1 becomes 0.
    const int newIndex = std::clamp(index, 0, int(::gammaLevels().size()) - 1);
    if (newIndex == currentGammaIndex())
        return;
    ZRLog::writeTrace("FontManager gamma index changed from %d to %d", currentGammaIndex(), newIndex);
    setCurrentGammaIndex(newIndex);
    collectGarbage();
    flushGlyphCache();
}

void LVFontManager::changeGammaValue(double value)
{
    const std::span<const double> levels = ::gammaLevels();
    size_t nearest = size_t(currentGammaIndex()); // stays unless another one is nearer
    for (size_t i = 0; i < levels.size(); ++i) {
        // Equal distances don't replace the choice. With levels 1.0, 1.5 and 2.0, the current one
        // 2.0 and a value of 1.25, 1.0 is taken first and 1.5, just as near, doesn't displace it.
        if (std::abs(levels[i] - value) < std::abs(levels[nearest] - value))
            nearest = i;
    }
    changeGammaIndex(int(nearest));
}
