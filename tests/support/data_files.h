// What the build gathers for the device, from data/ and from Debian's packages: see cmake/data.cmake.
#pragma once

#include <string>
#include <string_view>

// The path of an installed file or folder: dataFile("fb2.css"), dataFile("hyph").
std::string dataFile(std::string_view name);

// The flat folder of the fonts that books are set in.
std::string fontsFolder();
