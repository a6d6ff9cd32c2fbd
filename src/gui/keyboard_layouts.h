// The named layouts that on-screen keyboards switch between. While the list is empty they show rows of their own.
#pragma once

#include <vector>

#include "core/bucket_map.h"
#include "core/ref.h"
#include "core/text/string_classes.h"
#include "core/text/string_list.h"

struct KeyboardLayoutBundle {
    String32 _location;
    LVRef<String32List> _keyRows; // of the full keyboard
    LVRef<String32List> _txRows;  // of the keyboard with several letters a key
};

class KeyboardLayoutList {
public:
    void set(const String32& name, LVRef<KeyboardLayoutBundle> layout) { _layouts.set(name, std::move(layout)); }

    // All give the empty reference when there are no layouts.
    LVRef<KeyboardLayoutBundle> getCurrentLayout(); // at first "english", or else the first
    LVRef<KeyboardLayoutBundle> nextLayout();       // becomes current; after the last comes the first
    LVRef<KeyboardLayoutBundle> prevLayout();

private:
    std::vector<LVRef<KeyboardLayoutBundle>> distinctLayouts() const;

    LVBucketMap<String32, LVRef<KeyboardLayoutBundle>> _layouts{16};
    LVRef<KeyboardLayoutBundle> _current;
};
