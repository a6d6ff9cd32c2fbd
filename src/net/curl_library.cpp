/*
 * Opens libcurl when curl() is first called and fills one table with its functions, looked up by
 * name. The outcome is kept for the rest of the run, so a failed load isn't tried again.
 */
#include "net/curl_library.h"

#include <dlfcn.h>

#include <optional>

#include "core/log.h"

namespace web {

namespace {

std::optional<CurlLibrary> load()
{
    void* const library = dlopen("libcurl.so.4", RTLD_NOW);
    const auto find = [library]<class Function>(Function& function, const char* name) {
        // The cast takes its type from the table's member, and so from curl's own header.
        function = reinterpret_cast<Function>(dlsym(library, name));
        return function != nullptr;
    };

    CurlLibrary curl{};
    // One missing function rejects the whole table, so callers test one pointer, not its members.
    // The chain stops at the first failure, which is the one dlerror then describes.
    if (library && find(curl.easyInit, "curl_easy_init") && find(curl.setOption, "curl_easy_setopt") &&
        find(curl.easyPerform, "curl_easy_perform") && find(curl.getInfo, "curl_easy_getinfo") &&
        find(curl.easyErrorText, "curl_easy_strerror") && find(curl.easyCleanup, "curl_easy_cleanup") &&
        find(curl.multiInit, "curl_multi_init") && find(curl.multiAdd, "curl_multi_add_handle") &&
        find(curl.multiPerform, "curl_multi_perform") && find(curl.multiReadMessage, "curl_multi_info_read") &&
        find(curl.multiErrorText, "curl_multi_strerror") && find(curl.multiRemove, "curl_multi_remove_handle") &&
        find(curl.multiCleanup, "curl_multi_cleanup"))
        return curl;
    ZRLog::writeError("Cannot load libcurl: %s", dlerror());
    return std::nullopt;
}

} // namespace

const CurlLibrary* curl()
{
    static const std::optional<CurlLibrary> library = load();
    return library ? &*library : nullptr;
}

} // namespace web
