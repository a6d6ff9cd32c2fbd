/*
 * Joins names to the folder that the build defines, and looks for "books".
 */
#include "support/shared_files.h"

#include <filesystem>

std::string sharedFile(std::string_view name)
{
    return std::string(SHARED_FILES_FOLDER "/").append(name);
}

bool hasSharedFiles()
{
    return std::filesystem::is_directory(sharedFile("books"));
}
