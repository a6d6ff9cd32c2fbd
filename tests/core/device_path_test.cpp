/*
 * Checks that devicePath() puts the directory from DRAVIK_ROOT before certain device paths and
 * leaves others alone.
 */
#include "core/device_path.h"

#include <gtest/gtest.h>

#include "support/scoped_variable.h"

TEST(DevicePath, MovesOnlyTheDevicesDirectoriesBelowTheRoot)
{
    const ScopedVariable root("DRAVIK_ROOT", "/r");
    for (const std::string path : {"/mnt/ext1", "/mnt/ext1/a.epub", "/mnt/ext2/", "/ebrmain/bin"})
        EXPECT_EQ(devicePath(path.c_str()).view(), "/r" + path);
    // "/mnt/ext10" shows that whole directory names are compared, and "/r/mnt/ext1" that a moved
    // path isn't moved again.
    for (const char* path : {"", "a.epub", "/mnt/ext10/a.epub", "/home/mnt/ext1", "/r/mnt/ext1"})
        EXPECT_EQ(devicePath(path).view(), path);

    const ScopedVariable none("DRAVIK_ROOT", "");
    EXPECT_EQ(devicePath("/mnt/ext1/a.epub").view(), "/mnt/ext1/a.epub");
}
