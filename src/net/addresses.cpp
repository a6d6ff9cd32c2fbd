/*
 * Builds the updater's web addresses from one base, so an empty base leaves a bare relative path,
 * which OtaTransfer::start rejects.
 */
#include "net/addresses.h"

#include <cstdlib>

#include "core/device_path.h"

#ifndef ZRQ_UPDATE_SERVER
#define ZRQ_UPDATE_SERVER ""
#define ZRQ_ONLINE_PAGE ""
#endif

namespace web {

namespace {

std::string address(const char* variable, const char* ofTheBuild)
{
    const char* chosen = hasDeviceRoot() ? getenv(variable) : nullptr;
    // A variable that is set but empty still replaces the build's address.
    return chosen ? chosen : ofTheBuild;
}

} // namespace

std::string updateServerUrl()
{
    const std::string url = address("ZRQ_UPDATE_SERVER", ZRQ_UPDATE_SERVER);
    // Both "a" and "a/" become "a/"; an empty base stays empty, as a lone "/" would look like a
    // server.
    return url.empty() || url.ends_with('/') ? url : url + '/';
}

std::string onlinePageUrl()
{
    return address("ZRQ_ONLINE_PAGE", ZRQ_ONLINE_PAGE);
}

std::string manifestUrl()
{
    return updateServerUrl() + "ota/" + kPackageFamily + "-api.txt";
}

std::string packageUrl(const std::string& version)
{
    return updateServerUrl() + "downloads/lorivanter-shared/" + version + "/lorivanter-" + kPackageFamily + ".zip";
}

} // namespace web
