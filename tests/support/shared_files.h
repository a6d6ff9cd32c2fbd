// Real books and texts for tests. They lie in the folder "shared" beside the checkout, which not everybody has: a test
// that needs them begins with SKIP_WITHOUT_SHARED_FILES().
#pragma once

#include <gtest/gtest.h>

#include <string>
#include <string_view>

// The path of one of them: sharedFile("books/txt/x.txt").
std::string sharedFile(std::string_view name);

bool hasSharedFiles();

// A macro, because it returns from the test.
#define SKIP_WITHOUT_SHARED_FILES()                                                                                    \
    if (!hasSharedFiles())                                                                                             \
    GTEST_SKIP() << "no folder " << sharedFile("books")
