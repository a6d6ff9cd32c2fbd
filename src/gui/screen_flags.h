// What open menus ask of the panel's next updates. Menus set the flags, the device's screen reads them.
#pragma once

// Partial updates become full ones.
inline bool forceFullUpdate = false;

// A menu has opened whose full update comes a moment later: until then black and white is enough.
inline bool menuFullUpdatePending = false;
