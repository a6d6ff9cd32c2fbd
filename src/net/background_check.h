// Looks for a newer release about once a day while the reader is idle, and offers it once. It never connects Wi-Fi
// itself and never shows an error.
#pragma once

// On while the reader is shown; off in the background, in standby and at exit.
void OTA_setBackground(bool enabled);

// Stops a check that is under way and forgets what it found.
void OTA_resetBackground();
