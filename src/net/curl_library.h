// libcurl, loaded at the first request. It brings some thirty libraries along, which would otherwise take a third of
// every start of the reader, and their memory, though most people never go online with it.
#pragma once

#include <curl/curl.h>

namespace web {

struct CurlLibrary {
    decltype(&curl_easy_init) easyInit;
    decltype(&curl_easy_setopt) setOption;
    decltype(&curl_easy_perform) easyPerform;
    decltype(&curl_easy_getinfo) getInfo;
    decltype(&curl_easy_strerror) easyErrorText;
    decltype(&curl_easy_cleanup) easyCleanup;
    decltype(&curl_multi_init) multiInit;
    decltype(&curl_multi_add_handle) multiAdd;
    decltype(&curl_multi_perform) multiPerform;
    decltype(&curl_multi_info_read) multiReadMessage;
    decltype(&curl_multi_strerror) multiErrorText;
    decltype(&curl_multi_remove_handle) multiRemove;
    decltype(&curl_multi_cleanup) multiCleanup;
};

// Null, and logged, when it isn't installed.
const CurlLibrary* curl();

} // namespace web
