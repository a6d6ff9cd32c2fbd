/*
 * Shows and hides the device's status panel by its panel type, which is also what tells whether it
 * is shown, so no flag is kept here. The fonts for the panel are kept in ShellState.
 */
#include "device/services/system_panel.h"

#include <cmath>
#include <utility>

#include <dravik.h>

#include "core/log.h"
#include "device/device_window_manager.h"
#include "device/shell_state.h"

void openPanelFonts()
{
    constexpr double kShareOfPanelHeight = 0.32;
    // Fonts from an earlier call are closed first, or their pointers would be lost.
    closePanelFonts();
    SetPanelType(PANEL_MEASURING);
    // A panel 100 pixels high gives a font size of 32.
    shellState.panelFontSize = int(std::lround(PanelHeight() * kShareOfPanelHeight));
    shellState.panelFont = OpenFont(dk_get_default_font(0), shellState.panelFontSize, true);
    shellState.panelPlainFont = OpenFont(dk_get_default_font(0), shellState.panelFontSize, false);
    SetPanelType(PANEL_DISABLED);
}

void closePanelFonts()
{
    // Each pointer is cleared as its font is closed, so a second call finds nothing to close.
    for (DravikFont** font : {&shellState.panelFont, &shellState.panelPlainFont}) {
        if (*font)
            CloseFont(std::exchange(*font, nullptr));
    }
}

bool isSystemPanelShown()
{
    return GetPanelType() != PANEL_DISABLED;
}

void showSystemPanel(bool updateScreen)
{
    if (isSystemPanelShown())
        return;
    ZRLog::writeTrace("showSystemPanel(): PANEL_ENABLED");
    SetPanelType(PANEL_ENABLED);
    DrawPanel(nullptr, "", "", 0);
    if (updateScreen)
        PartialUpdate(0, 0, ScreenWidth(), ScreenHeight());
}

void hideSystemPanel(bool redraw)
{
    if (!isSystemPanelShown())
        return;
    ZRLog::writeTrace("hideSystemPanel(): PANEL_DISABLED");
    // Disabled before the redraw, so that the windows are drawn with the panel already gone.
    SetPanelType(PANEL_DISABLED);
    if (redraw)
        shellState.windowManager->update(true);
}

void toggleSystemPanel(bool redraw)
{
    if (isSystemPanelShown())
        hideSystemPanel(redraw);
    else
        showSystemPanel(redraw);
}
