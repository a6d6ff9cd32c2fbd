// Short messages in a box of the device's. A call returns when the box has gone.
#pragma once

#include <dravik.h>

inline constexpr int kUsualMessageMs = 2000;

// Under the reader's name. A text that begins with "@" is one of the device's own.
inline void showMessage(int icon, const char* text, int ms = kUsualMessageMs)
{
    Message(icon, "Lorivanter", text, ms);
}
