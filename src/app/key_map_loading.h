// Reads the key maps of several folders into the window manager; those of a later folder are laid over the earlier.
#pragma once

class ZRGUIWindowManager;

// `keyMapFile` is a bare file name, and `dirs` ends with null. True when a folder held that file and "keydefs.ini".
bool loadKeyMaps(ZRGUIWindowManager* windowManager, const char* keyMapFile, const char* const* dirs);

// For when no folder has a key map that binds the keys of reading.
void loadBuiltInKeyMaps(ZRGUIWindowManager& windowManager);
