/*
 * Fills the links bar with loaded buttons, or with four default ones when none load, and lets the
 * dialog switch off those that lead nowhere.
 */
#include "app/dialogs/links_toolbar.h"

#include "app/commands.h"

LinksToolbar::LinksToolbar(ZRGUIWindowBase* window, const ZRToolBarSkinRef& skin)
    : ZRToolBar(window, U"links-toolbar", skin, false)
{
    if (!loadButtons(_name))
        LinksToolbar::createDefaultButtons();
}

void LinksToolbar::createDefaultButtons()
{
    constexpr int kCommands[] = {DCMD_HISTORY_BACK, DCMD_HISTORY_FORWARD, ACMD_LINKS_TOGGLE, ACMD_DLG_CLOSE};
    for (const int command : kCommands)
        addButton({._index = buttonCount(), ._command = command});
}

void LinksToolbar::enableHistory(bool back, bool forward)
{
    // A bar may hold the history command that keeps the dialog open or the one that closes it; the
    // first is preferred, and a negative index means it is absent.
    const auto enable = [this](int stayingOpen, int closing, bool isEnabled) {
        const int index = findButton(stayingOpen, 0);
        setEnabled(index >= 0 ? index : findButton(closing, 0), isEnabled);
    };
    enable(DCMD_HISTORY_BACK, ACMD_LINKS_HISTORY_BACK, back);
    enable(DCMD_HISTORY_FORWARD, ACMD_LINKS_HISTORY_FORWARD, forward);
}

void LinksToolbar::disableToggle()
{
    setEnabled(findButton(ACMD_LINKS_TOGGLE, 0), false);
}
