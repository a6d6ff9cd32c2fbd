/*
 * Gives the tests the paths of their data and font folders, which are set by macros.
 */
#include "support/data_files.h"

std::string dataFile(std::string_view name)
{
    return DATA_FOLDER "/" + std::string(name);
}

std::string fontsFolder()
{
    return FONTS_FOLDER;
}
