// Where the device's directories are. On a desktop the environment variable DRAVIK_ROOT names a folder that stands for
// the device's "/"; every fixed path goes through devicePath() where it is named, and all code behind gets the real
// one.
#pragma once

#include "core/text/string_classes.h"

// The path below DRAVIK_ROOT when that is set and the path lies in "/mnt/ext1", "/mnt/ext2" or "/ebrmain"; otherwise,
// and so always on the device, the path as it is.
String8 devicePath(const char* path);
String32 devicePath32(const char* path);

bool hasDeviceRoot();
