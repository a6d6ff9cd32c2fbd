// Where the reader goes on the network. Only the build chooses that (the CMake variables ZRQ_UPDATE_SERVER and
// ZRQ_ONLINE_PAGE) or, below a DRAVIK_ROOT, the environment variables of these names, where they are set. Settings
// never do: a settings file beside a book would choose the code that is installed.
#pragma once

#include <string>

inline constexpr char kPackageFamily[] = "quorvel-armv7-softfp";

namespace web {

// Each is empty when there is none.
std::string updateServerUrl(); // ends with "/"
std::string onlinePageUrl();   // a page to try whether the reader is online

std::string manifestUrl();
std::string packageUrl(const std::string& version);

} // namespace web
