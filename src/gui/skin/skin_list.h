// ZRSkinList: the skins that were found on the device, for the reader to choose from.
#pragma once

#include <deque>

#include "gui/skin/skin_container.h"

class ZRSkinListItem {
public:
    ZRSkinListItem(const String32& label, const String32& name, const String32& path)
        : _label(label), _name(name), _path(path)
    {
    }

    const String32& getLabel() const { return _label; } // to show: "SD:dark"
    const String32& getName() const { return _name; }   // to store in the settings: "SD_dark"
    const String32& getPath() const { return _path; }
    ZRSkinRef openSkin(int panelWidth = 0) const;

private:
    String32 _label;
    String32 _name;
    String32 _path;
};

class ZRSkinList {
public:
    // Appends every "*.zrqskin" of the directory; the prefix, which may be null, tells apart those of the same name.
    // False when the directory can't be read or the list is still empty; an empty path is no failure.
    bool scanDirectory(const char* prefix, const String32& directory);

    const ZRSkinListItem* findByName(const String32& name) const; // the first; null when there is none

    int length() const { return int(_items.size()); }
    auto begin() const { return _items.begin(); }
    auto end() const { return _items.end(); }

private:
    std::deque<ZRSkinListItem> _items; // stay where they are while more are added
};
