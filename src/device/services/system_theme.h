// The reader's own variant of the device's default theme, for large screens. A change of the theme ends the reader,
// to be started again; a device with any other theme is left alone.
#pragma once

void setCustomSystemTheme();
void removeCustomSystemTheme();
