// What every request has in common: the peer is verified, redirects are few, and an HTTP error is a failure.
#pragma once

#include <curl/curl.h>

#include <string>

namespace web {

void applyCommonOptions(CURL* handle, const std::string& url);

} // namespace web
