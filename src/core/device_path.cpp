/*
 * Puts an optional root, read from the environment at each call, in front of the device's fixed
 * paths.
 */
#include "core/device_path.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>

#include "core/text/string_convert.h"

namespace {

constexpr std::string_view kDeviceDirectories[] = {"/mnt/ext1", "/mnt/ext2", "/ebrmain"};

bool liesInDeviceDirectory(std::string_view path)
{
    return std::ranges::any_of(kDeviceDirectories, [path](std::string_view directory) {
        // The prefix must be followed by a slash or by nothing: "/mnt/ext1/a" matches,
        // "/mnt/ext10" doesn't.
        return path.starts_with(directory) && (path.size() == directory.size() || path[directory.size()] == '/');
    });
}

const char* deviceRoot()
{
    // Unset and empty mean the same here: no root.
    const char* root = getenv("DRAVIK_ROOT");
    return root ? root : "";
}

} // namespace

String8 devicePath(const char* path)
{
    return liesInDeviceDirectory(path) ? String8(deviceRoot()) + path : String8(path);
}

String32 devicePath32(const char* path)
{
    return utf8String8ToString32(devicePath(path));
}

bool hasDeviceRoot()
{
    return *deviceRoot() != '\0';
}
