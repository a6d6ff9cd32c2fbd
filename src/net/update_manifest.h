// The release manifest: which version is the latest, the checksum of its package, and the devices it is built for.
//
//     ZRQ-OTA-SHARED-2 quorvel-armv7-softfp 1.0.7 <SHA-256, 64 lower-case hexadecimal digits>
//     100A 610
//
// Any white space divides the words. The entries, 1 to 128, give each model its lowest firmware API or, behind the
// marker ZRQ-OTA-SHARED-1, one exact firmware version ("100A U100A.6.11.1").
#pragma once

#include <compare>
#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <string_view>

inline constexpr char kFirmwarePairsMarker[] = "ZRQ-OTA-SHARED-1";
inline constexpr char kFirmwareApisMarker[] = "ZRQ-OTA-SHARED-2";
constexpr uint32_t kMaxManifestSize = 16384;

struct ReleaseVersion {
    uint32_t major = 0;
    uint32_t minor = 0;
    uint32_t patch = 0;

    auto operator<=>(const ReleaseVersion&) const = default;
};

// Three numbers of up to six digits, without leading zeros: "1.0.6".
[[nodiscard]] bool OTA_parseVersion(std::string_view text, ReleaseVersion& version);
bool isNewerThanInstalled(std::string_view version); // false for what is no version

class UpdateManifest {
public:
    [[nodiscard]] bool parse(const std::string& text); // after a failure the fields mean nothing
    bool isCompatible(const std::string& wantedFamily, const std::string& model, const std::string& firmware) const;

    std::string family;
    std::string version;
    std::string sha256;

private:
    bool addFirmwarePair(const std::string& model, const std::string& firmware);
    bool addFirmwareApi(const std::string& model, const std::string& api);

    std::set<std::pair<std::string, std::string>> _firmwarePairs;
    std::map<std::string, uint32_t> _firmwareApis;
};

// Of this device.
std::string deviceModelText();
std::string deviceFirmwareText();

// Gives the version and the checksum only when the text is a manifest for this device.
[[nodiscard]] bool OTA_checkManifest(const std::string& text, std::string& version, std::string& sha256);

// False also when the reader knows no update server.
bool OTA_isSupportedDevice();
