/*
 * Sets the options that page fetches and update transfers share; the callers add protocols, time
 * limits and the receiving function. The table from curl() must be known to exist by then.
 */
#include "net/curl_options.h"

#include <cstdlib>

namespace web {

namespace {

constexpr long kMaxRedirects = 5;
constexpr long kConnectSeconds = 15;
constexpr long kHostMustMatch = 2;

} // namespace

void applyCommonOptions(CURL* handle, const std::string& url)
{
    curl()->setOption(handle, CURLOPT_URL, url.c_str());
    curl()->setOption(handle, CURLOPT_FAILONERROR, 1L);
    curl()->setOption(handle, CURLOPT_FOLLOWLOCATION, 1L);
    curl()->setOption(handle, CURLOPT_MAXREDIRS, kMaxRedirects);
    curl()->setOption(handle, CURLOPT_CONNECTTIMEOUT, kConnectSeconds);
    // Keeps libcurl from using signals for its timeouts.
    curl()->setOption(handle, CURLOPT_NOSIGNAL, 1L);
    curl()->setOption(handle, CURLOPT_SSL_VERIFYHOST, kHostMustMatch);
    curl()->setOption(handle, CURLOPT_SSL_VERIFYPEER, 1L);
    // An empty variable counts as unset, which leaves libcurl's own certificates in force.
    if (const char* certificates = getenv("SSL_CERT_FILE"); certificates && *certificates)
        curl()->setOption(handle, CURLOPT_CAINFO, certificates);
}

} // namespace web
