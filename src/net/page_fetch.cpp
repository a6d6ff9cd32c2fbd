/*
 * Fetches a page into a string with one libcurl call, which may block for up to a minute. A
 * missing library, a failed handle and a failed transfer all give an empty string, just as an
 * empty page does.
 */
#include "net/page_fetch.h"

#include <algorithm>
#include <cstdio>
#include <memory>

#include "core/device_path.h"
#include "core/log.h"
#include "net/curl_options.h"

namespace web {

namespace {

constexpr size_t kMaxPageSize = 1024 * 1024;
constexpr long kPageSeconds = 60;

size_t writeToString(char* data, size_t, size_t count, void* target)
{
    std::string& page = *static_cast<std::string*>(target);
    // Reporting the full count keeps libcurl going, so a long page is cut, not failed. With
    // 1,048,000 bytes held and 1,000 offered, 576 are added.
    page.append(data, std::min(count, kMaxPageSize - page.size()));
    return count;
}

void applyPageOptions(CURL* handle, const std::string& url)
{
    const std::string server = updateServerUrl();
    // Every address starts with an empty string, so without the first test all pages would count
    // as the server's and lose redirects to plain HTTP.
    const bool isOnUpdateServer = !server.empty() && url.starts_with(server);
    const String8 cookies = devicePath("/mnt/ext1/system/config/zrq/zrq_cookies.txt");
    applyCommonOptions(handle, url);
    curl()->setOption(handle, CURLOPT_PROTOCOLS_STR, "http,https");
    curl()->setOption(handle, CURLOPT_REDIR_PROTOCOLS_STR, isOnUpdateServer ? "https" : "http,https");
    curl()->setOption(handle, CURLOPT_TIMEOUT, kPageSeconds);
    curl()->setOption(handle, CURLOPT_USERAGENT, "Lorivanter/Quorvel");
    curl()->setOption(handle, CURLOPT_COOKIEFILE, cookies.data());
    curl()->setOption(handle, CURLOPT_COOKIEJAR, cookies.data());
}

} // namespace

std::string getPage(const std::string& url)
{
    ZRLog::writeTrace("web::easycurl(%s)", url.c_str());
    std::string page;
    char error[CURL_ERROR_SIZE] = "";
    ZRLog::writeTrace("web::easycurl(): Create curl handle");
    if (!curl())
        return {};
    // Declared after the page and the error buffer, so it is freed before them; freeing it also
    // writes the cookie file.
    const std::unique_ptr<CURL, void (*)(CURL*)> handle(curl()->easyInit(), curl()->easyCleanup);
    if (!handle)
        return {};
    applyPageOptions(handle.get(), url);
    curl()->setOption(handle.get(), CURLOPT_ERRORBUFFER, error);
    curl()->setOption(handle.get(), CURLOPT_WRITEFUNCTION, writeToString);
    curl()->setOption(handle.get(), CURLOPT_WRITEDATA, &page);

    ZRLog::writeTrace("web::easycurl(): Attempt to retrieve the remote page");
    if (curl()->easyPerform(handle.get()) != CURLE_OK) {
        ZRLog::writeTrace("web::easycurl(): Couldn't get page");
        fprintf(stderr, "error:%s\n", error);
        return {};
    }
    ZRLog::writeTrace("web::easycurl(): Got page");
    return page;
}

} // namespace web
