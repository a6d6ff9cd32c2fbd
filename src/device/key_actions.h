// The actions that the device's settings and theme can put on keys and on the quick menu, by the device's names for
// them, and the commands that carry them out.
#pragma once

class KeyAcceleratorTable;

struct KeyAction {
    static constexpr int kNoCommand = -1;

    bool doesSomething() const { return command != kNoCommand; }

    const char* name;
    int command;
    int param;
};

// Both give "@KA_none", which does nothing, for what they don't know.
const KeyAction& keyActionNamed(const char* name);
const KeyAction& keyActionOf(int command, int param);

// Binds the keys that the device's settings give an action, in place of what the table had for them.
void applyDeviceKeyMapping(KeyAcceleratorTable& table);
