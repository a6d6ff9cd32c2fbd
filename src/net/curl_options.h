// What every request has in common: the peer is verified, redirects are few, and an HTTP error is a failure.
#pragma once

#include <string>

#include "net/curl_library.h"

namespace web {

void applyCommonOptions(CURL* handle, const std::string& url);

} // namespace web
