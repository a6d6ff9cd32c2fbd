/*
 * Reads the text of a release manifest and decides whether its release suits this device and is
 * newer than the installed one. parse() splits the text into words, checks them against fixed
 * character sets and lengths, and files the entries in one of two containers, chosen by the
 * marker. isCompatible() then looks a device up there. OTA_checkManifest() joins both steps for
 * this device and hands out the version and checksum after both have succeeded.
 */
#include "net/update_manifest.h"

#include <algorithm>
#include <sstream>

#include <dravik.h>

#include "app/device_model.h"
#include "core/text/string_convert.h"
#include "core/version.h"
#include "net/addresses.h"

namespace {

constexpr size_t kMaxVersionDigits = 6;
constexpr size_t kMaxFamilyLength = 64;
constexpr size_t kChecksumLength = 64;
constexpr size_t kMaxModelLength = 16;
constexpr size_t kMaxFirmwareLength = 64;
constexpr size_t kMaxEntries = 128;
constexpr uint32_t kHighestFirmwareApi = 9999;

constexpr char kChecksumCharacters[] = "0123456789abcdef";
constexpr char kModelCharacters[] = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ";
constexpr char kFirmwareCharacters[] = "0123456789abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ_.";

bool isMadeOf(std::string_view word, std::string_view characters, size_t maxLength)
{
    // An empty word passes too. The words of a manifest come from >>, which yields no empty ones,
    // and the checksum has its exact length checked apart.
    return word.size() <= maxLength && word.find_first_not_of(characters) == std::string_view::npos;
}

bool parseVersionNumber(std::string_view digits, uint32_t& number)
{
    // "0" passes but "07" does not, so a version has one spelling and can be compared as text. Six
    // digits end at 999999, well inside 32 bits.
    return digits.size() <= kMaxVersionDigits && (digits == "0" || !digits.starts_with('0')) &&
           parseDecimal(digits, number);
}

} // namespace

bool OTA_parseVersion(std::string_view text, ReleaseVersion& version)
{
    const size_t firstDot = text.find('.');
    const size_t lastDot = text.rfind('.');
    // Without a dot both positions are npos, and with one dot they are equal, so both cases fail
    // here. In "1.0.7" the dots are at 1 and 3, and the middle number is the one character from 2.
    // A failure may leave the first numbers already written.
    return firstDot != lastDot && parseVersionNumber(text.substr(0, firstDot), version.major) &&
           parseVersionNumber(text.substr(firstDot + 1, lastDot - firstDot - 1), version.minor) &&
           parseVersionNumber(text.substr(lastDot + 1), version.patch);
}

bool isNewerThanInstalled(std::string_view version)
{
    ReleaseVersion other, installed;
    return OTA_parseVersion(version, other) && OTA_parseVersion(kApplicationVersion, installed) && other > installed;
}

bool UpdateManifest::parse(const std::string& text)
{
    *this = UpdateManifest();
    if (text.size() > kMaxManifestSize)
        return false;

    std::istringstream words(text);
    std::string marker;
    ReleaseVersion release;
    if (!(words >> marker >> family >> version >> sha256) ||
        (marker != kFirmwarePairsMarker && marker != kFirmwareApisMarker) || family.size() > kMaxFamilyLength ||
        !OTA_parseVersion(version, release) || sha256.size() != kChecksumLength ||
        !isMadeOf(sha256, kChecksumCharacters, kChecksumLength))
        return false;

    size_t count = 0;
    for (std::string model, value; words >> model; ++count) {
        if (!(words >> value) || !isMadeOf(model, kModelCharacters, kMaxModelLength))
            return false;
        if (!(marker == kFirmwarePairsMarker ? addFirmwarePair(model, value) : addFirmwareApi(model, value)))
            return false;
    }
    // Counted after the loop: a manifest without entries fails, and so does one with 129, although
    // its entries were stored by then.
    return count >= 1 && count <= kMaxEntries;
}

bool UpdateManifest::addFirmwarePair(const std::string& model, const std::string& firmware)
{
    return firmware.starts_with('U') && isMadeOf(firmware, kFirmwareCharacters, kMaxFirmwareLength) &&
           _firmwarePairs.emplace(model, firmware).second;
}

bool UpdateManifest::addFirmwareApi(const std::string& model, const std::string& api)
{
    uint32_t lowest;
    // The map is keyed by the model alone, so a second entry for a model fails the manifest.
    // Firmware pairs are keyed by both words, and there a model may return with another firmware.
    return parseDecimal(api, lowest) && lowest >= kFirmwareApi610 && lowest <= kHighestFirmwareApi &&
           _firmwareApis.emplace(model, lowest).second;
}

bool UpdateManifest::isCompatible(const std::string& wantedFamily, const std::string& model,
                                  const std::string& firmware) const
{
    if (family != wantedFamily)
        return false;
    // One marker governs a whole manifest, so at most one of the containers has entries. With
    // "100A 610" the reader's firmware API must be 610 or higher; a pair asks for the very same
    // firmware text.
    if (const auto lowest = _firmwareApis.find(model); lowest != _firmwareApis.end())
        return firmwareApi(firmware.c_str()) >= lowest->second;
    return _firmwarePairs.contains({model, firmware});
}

std::string deviceModelText()
{
    return string32ToUtf8(getQvModelNumber()).data();
}

std::string deviceFirmwareText()
{
    const char* firmware = GetSoftwareVersion();
    // A std::string must not be built from null. The empty text matches no firmware pair, since
    // those begin with 'U'.
    return firmware ? firmware : "";
}

bool OTA_checkManifest(const std::string& text, std::string& version, std::string& sha256)
{
    UpdateManifest manifest;
    if (!manifest.parse(text) || !manifest.isCompatible(kPackageFamily, deviceModelText(), deviceFirmwareText()))
        return false;
    version = manifest.version;
    sha256 = manifest.sha256;
    return true;
}

bool OTA_isSupportedDevice()
{
    return !web::updateServerUrl().empty() && !web::onlinePageUrl().empty() &&
           isSupportedDevice(GetDeviceModel(), GetSoftwareVersion());
}
