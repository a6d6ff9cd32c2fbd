// What a menu does with the property that it edits, and what the root of a settings screen keeps for its chain.
#include <algorithm>
#include <cstring>

#include "core/text/string_convert.h"
#include "graphics/fonts/font_manager.h"
#include "gui/menu/menu.h"

namespace {

// attachProperties clamps the requested scale to these two bounds, so the fonts made from it keep
// a usable size whatever number the caller passes.
constexpr int kSmallestFontScale = 120;
constexpr int kLargestFontScale = 600;
constexpr int kLabelFontSize = 42; // at the design scale
constexpr int kValueFontSize = 32;

// Compares by position, so the same entries in another order count as a difference. The counts are
// compared first, which keeps the index valid for both sides.
bool haveSameEntries(const ZRPropAccessor& a, const ZRPropAccessor& b)
{
    if (a.entryCount() != b.entryCount())
        return false;
    for (int i = 0; i < a.entryCount(); ++i) {
        if (std::strcmp(a.nameAt(i), b.nameAt(i)) != 0 || a.valueAt(i) != b.valueAt(i))
            return false;
    }
    return true;
}

} // namespace

String32 ZRMenu::currentValue() const
{
    return hasProperty() ? _props->textOr(_propName.data(), "") : String32();
}

int ZRMenu::indexOfCurrentValue() const
{
    const String32 value = currentValue();
    // An empty value gives -1 at once; otherwise a row that itself carries an empty value would
    // pass for the current one.
    return value.isEmpty() ? -1 : findItem([&value](const ZRMenuItem& row) { return row.getPropValue() == value; });
}

String32 ZRMenu::getValueText()
{
    // The index may be -1 here, so this relies on itemAt giving null for it, and the text is then
    // empty.
    const ZRMenuItem* current = itemAt(indexOfCurrentValue());
    return current ? current->getLabel() : String32();
}

void ZRMenu::cycleValue()
{
    // The remainder wraps from the last row to the first: with 3 rows, index 2 leads to 3 % 3 = 0.
    // A value that belongs to no row is left as it is.
    if (const int index = indexOfCurrentValue(); index >= 0)
        _props->putText(_propName.data(), itemAt((index + 1) % itemCount())->getPropValue());
}

// -- stepping a value from its row ------------------------------------------------------------------------------------

bool ZRMenu::canStepInPlace()
{
    // Two rows are enough even without _stepInPlace, because each of them can then have a button
    // of its own.
    return getRootPropsMenu() && hasProperty() && (_stepInPlace || itemCount() == 2);
}

ZRMenuItem* ZRMenu::nearestValue(bool above) const
{
    // Swapping the comparison lets one loop serve both directions. It is strict, so the current
    // number is never its own neighbour, and of equal numbers the first row wins.
    const auto isBefore = [above](int a, int b) { return above ? a < b : a > b; };
    const int current = currentValue().toInt();

    ZRMenuItem* nearest = nullptr;
    int nearestNumber = 0;
    // The rows may stand in any order, as the numbers decide. With 16, 28, 18 and 24 and a current
    // value of 20, above finds 28 first and then the closer 24, while below ends at 18. Past the
    // last number the result stays null.
    for (const auto& item : _items) {
        const int number = item->getPropValue().toInt();
        if (isBefore(current, number) && (!nearest || isBefore(number, nearestNumber))) {
            nearest = item.get();
            nearestNumber = number;
        }
    }
    return nearest;
}

void ZRMenu::stepSubMenuValue(int index, int button, bool numeric)
{
    ZRMenu* subMenu = itemAt(index) ? itemAt(index)->asSubMenu() : nullptr;
    if (!subMenu || !subMenu->canStepInPlace())
        return;

    // For numbers, button 1 looks upwards and 0 downwards; otherwise the button is itself the
    // index of the chosen row in the sub-menu.
    const ZRMenuItem* target = numeric ? subMenu->nearestValue(button == 1) : subMenu->itemAt(button);
    // At the end of the range, or on the choice that is already set, nothing is written and no new
    // layout is asked for.
    if (!target || target->getPropValue() == subMenu->currentValue())
        return;

    subMenu->_props->putText(subMenu->_propName.data(), target->getPropValue());
    invalidateLayout(); // the buttons change their state, and previews their looks
}

// -- the root of a settings screen ------------------------------------------------------------------------------------

void ZRMenu::attachProperties(const PropsHandle& props, const String32& rootName, int fontScale)
{
    _editsProperties = true;
    _props = props;
    _propsRootName = rootName;
    _fontScale = std::clamp(fontScale, kSmallestFontScale, kLargestFontScale);
}

ZRMenu* ZRMenu::getRootPropsMenu()
{
    return root()._editsProperties ? &root() : nullptr;
}

void ZRMenu::snapshotProperties()
{
    if (ZRMenu* settings = getRootPropsMenu(); settings && settings->_props) {
        // The entries go into a container of their own, since a second handle to the edited
        // properties would follow each change and never differ.
        settings->_snapshot = createEmptyProps();
        settings->_snapshot->assignFrom(settings->_props);
    }
}

bool ZRMenu::propertiesChangedSinceSnapshot()
{
    const ZRMenu* settings = getRootPropsMenu();
    return settings && settings->_snapshot && !haveSameEntries(*settings->_snapshot, *settings->_props);
}

FontRef ZRMenu::getMenuFont(bool valueFont)
{
    ZRMenu* settings = getRootPropsMenu();
    if (!settings)
        return {};

    FontRef& font = valueFont ? settings->_settingsValueFont : settings->_settingsLabelFont;
    // Made on first demand and kept in the root, so that a whole chain of menus shares one label
    // font and one value font.
    if (!font && globalFontManager) {
        const int designSize = valueFont ? kValueFontSize : kLabelFontSize;
        // Adding half the divisor rounds to the nearest size instead of down; at the design scale
        // itself a label gets exactly 42.
        const int size = (settings->_fontScale * designSize + kDesignFontScale / 2) / kDesignFontScale;
        const ZRSkinRef skin = _wm->getSkin();
        // The face is asked of the root and not of this menu, so the shared font does not depend
        // on which menu needs it first.
        font = globalFontManager->findOrCreateFont(skin ? skin->scale()(size) : size, kRegularWeight, false,
                                                   GenericFontFamily::SansSerif, settings->getItemFontFace());
    }
    return font;
}

String8 ZRMenu::getItemFontFace()
{
    const ZRRectSkinRef skin = itemSkin();
    return skin ? string32ToUtf8(skin->getFontFace()) : String8();
}
