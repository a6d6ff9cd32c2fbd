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
    curl_easy_setopt(handle, CURLOPT_URL, url.c_str());
    curl_easy_setopt(handle, CURLOPT_FAILONERROR, 1L);
    curl_easy_setopt(handle, CURLOPT_FOLLOWLOCATION, 1L);
    curl_easy_setopt(handle, CURLOPT_MAXREDIRS, kMaxRedirects);
    curl_easy_setopt(handle, CURLOPT_CONNECTTIMEOUT, kConnectSeconds);
    curl_easy_setopt(handle, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(handle, CURLOPT_SSL_VERIFYHOST, kHostMustMatch);
    curl_easy_setopt(handle, CURLOPT_SSL_VERIFYPEER, 1L);
    if (const char* certificates = getenv("SSL_CERT_FILE"); certificates && *certificates)
        curl_easy_setopt(handle, CURLOPT_CAINFO, certificates);
}

} // namespace web
