// Fetches a small page with one blocking call: how the reader finds out whether it is online.
#pragma once

#include <string>

#include "net/addresses.h"

namespace web {

// The first MiB of the page; empty on any failure.
std::string getPage(const std::string& url);

} // namespace web
