// The bars of the settings screens on a touch panel: the title with its way back and "Done", and the navigation row.
#include <algorithm>

#include "core/translation/translator.h"
#include "gui/ellipsized_text.h"
#include "gui/frames.h"
#include "gui/menu/menu.h"
#include "gui/menu/settings_row.h"
#include "gui/settings_buttons.h"

namespace {

constexpr int kTitleRuleHeight = 2;
constexpr int kButtonLabelPadding = 32;
constexpr int kGap = 8;
constexpr int kButtonInsetY = 12;

int titleButtonWidth(const Rect& title, LVFont& font, const String32& back, const String32& done)
{
    // Both buttons get the width that the longer label needs, which keeps the title between them
    // centred. For a title of 600 by 80, labels of 70 give max(120, 102) = 120; labels of 200
    // would need 232 and are held to a third, 200.
    const int labelWidth = std::max(font.textWidth(back), font.textWidth(done));
    return std::min(std::max(title.height() * 3 / 2, labelWidth + kButtonLabelPadding), title.width() / 3);
}

void drawGround(LVDrawBuf& buffer, const ZRRectSkin& skin, const Rect& rect, const Rect& rule)
{
    buffer.fillRectangle(rect, skin.getBackgroundColor());
    // The rule lies inside the ground's rectangle, so it has to be painted second.
    buffer.fillRectangle(rule, skin.getTextColor());
}

} // namespace

void ZRMenu::drawTitleBar()
{
    if (!hasSettingsBars()) {
        ZRGUIWindowBase::drawTitleBar();
        return;
    }
    Rect rect;
    // The value font is missing without a settings root or a font manager, and
    // drawSettingsTitleBar uses it unchecked, so the bar is drawn only when there is one.
    if (getTitleRect(rect) && getSkin()->getTitleSkin() && getMenuFont(true))
        drawSettingsTitleBar(*getSkin()->getTitleSkin(), rect);
}

void ZRMenu::drawSettingsTitleBar(ZRRectSkin& titleSkin, const Rect& rect)
{
    const Color32 ink = titleSkin.getTextColor();
    const FontRef smallFont = getMenuFont(true);
    drawGround(canvas(), titleSkin, rect, {rect.left, rect.bottom - kTitleRuleHeight, rect.right, rect.bottom});

    // Only a sub-menu has a _menu to go back to; at the root the same button leaves the settings
    // and says so.
    const String32 back = translateToString32(_menu ? N_("Back") : N_("Cancel"));
    const String32 done = translateToString32("Done");
    const int width = titleButtonWidth(rect, *smallFont, back, done);
    const auto drawButton = [&](int left, const String32& label, NavigationButton button) {
        // The whole corner takes the touches, while the visible box is smaller by the gaps around
        // it.
        const Rect area{left, rect.top, left + width, rect.bottom};
        const Rect box = inset(area, kGap, kButtonInsetY);
        // "Done" is passed as selected, which fills it with the ink and makes it stand out from
        // the way back.
        const LVRef<ZRButtonSkin> skin(new ZRSettingsTextButtonSkin(
            smallFont, label, ink, titleSkin.getBackgroundColor(), button == NAV_DONE, true));
        drawSettingsButton(*this, canvas(), skin, {box, area, ACMD_TOOLBAR_BUTTON, button, true});
    };
    drawButton(rect.left, back, NAV_BACK);
    drawButton(rect.right - width, done, NAV_DONE);

    const int left = rect.left + width + kGap;
    const int right = rect.right - width - kGap;
    const int firstLineTop = rect.top + kGap;
    // The upper line ends where the lower one begins: with a baseline of 24 that is 8 + 24 + 8 =
    // 40 below the top of the bar.
    const int secondLineTop = firstLineTop + smallFont->fontBaseline() + kGap;
    // The small line tells where this menu belongs: the parent's label in a sub-menu, the name of
    // the whole settings at the root.
    const String32& above = _menu ? _menu->getLabel() : _propsRootName;
    drawEllipsizedText(canvas(), {left, firstLineTop, right, secondLineTop}, above, smallFont, ink, true);
    drawEllipsizedText(canvas(), {left, secondLineTop, right, rect.bottom - kGap}, _label, getMenuFont(false), ink,
                       true);
}

void ZRMenu::createControls(const LVCountedRef<ZRScrollSkin>& skin, const Rect& rect, bool vertical, int firstIndex,
                            int count, int pageSize)
{
    const ZRRectSkinRef titleSkin = getSkin() ? getSkin()->getTitleSkin() : nullptr;
    // Vertical bars, other devices and skins without a title part keep the ordinary controls; from
    // here on titleSkin can be used unchecked.
    if (vertical || !isTouchSettings() || !titleSkin) {
        ZRGUIWindowBase::createControls(skin, rect, vertical, firstIndex, count, pageSize);
        return;
    }

    const Rect rule{rect.left, rect.top, rect.right, rect.top + 1};
    const Color32 ink = titleSkin->getTextColor();
    const String32 pageText = scrollPageText(firstIndex, count, pageSize);
    drawGround(canvas(), *titleSkin, rect, rule);

    // A menu outside the settings shows its page buttons even for a single page. Its text uses the
    // title skin's font, since getMenuFont gives nothing without a settings root.
    if (!getRootPropsMenu()) {
        drawPageButtons(titleSkin, rect, navigationButtonWidth(rect));
        drawEllipsizedText(canvas(), rect, pageText, titleSkin->getFont(), ink, true);
    } else if (count > pageSize) {
        // In the settings the buttons appear only when the rows need them: 12 rows on pages of 10
        // get buttons, while 8 rows leave the bar to the hint below.
        drawPageButtons(titleSkin, rect, rect.height() * 3 / 2);
        drawEllipsizedText(canvas(), rect, pageText, getMenuFont(true), ink, true);
    } else {
        // The comparison is made anew at each drawing, so a value that is changed back brings the
        // first hint back too.
        const char* hint = propertiesChangedSinceSnapshot() ? N_("Done applies changes") : N_("Changes apply on Done");
        drawEllipsizedText(canvas(), rect, translateToString32(hint), getMenuFont(true), ink, true);
    }
}

// Below the bar's rule, which their background would cover.
void ZRMenu::drawPageButtons(const ZRRectSkinRef& titleSkin, const Rect& rect, int buttonWidth)
{
    for (const bool forward : {false, true}) {
        const int left = forward ? rect.right - buttonWidth : rect.left;
        const Rect box{left, rect.top + 1, left + buttonWidth, rect.bottom};
        const LVRef<ZRButtonSkin> skin(new ZRSettingsNavigationButtonSkin(titleSkin, forward));
        // The look is chosen at each drawing, but the control is added only on the first round, or
        // every redraw would add another pair. It is added for a disabled button too, as scrolling
        // may enable that one later.
        skin->drawButton(canvas(), box, canScroll(forward) ? kButtonEnabled : kButtonDisabled);
        if (!_controlsCreated)
            addControl(std::make_unique<ZRScrollButtonControl>(this, box, skin, forward));
    }
}
