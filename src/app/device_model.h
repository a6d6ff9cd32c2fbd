// Which device the reader runs on, and whether it was made for it.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "core/text/string_classes.h"

constexpr unsigned kFirmwareApi610 = 610; // firmware 6.10
constexpr unsigned kFirmwareApi611 = 611; // all later ones

struct SupportedModel {
    const char* modelNumber; // as normalizeModelName gives it
    const char* marketingName;
    int dpi;
    int screenWidth;
    int screenHeight;
    const char* defaultSkinFile; // without ".zrqskin"
    const char* firmwareBuild;   // that the row was made for
    unsigned minFirmwareApi;
};

inline constexpr std::array<SupportedModel, 4> kSupportedModels = {{
    {"100A", "Quorvel 100", 300, 1072, 1448, "touch", "U100A.6.11.1", kFirmwareApi610},
    {"200A", "Quorvel 200", 300, 1264, 1680, "touch", "U200A.6.11.1", kFirmwareApi610},
    {"300A", "Quorvel 300", 300, 1072, 1448, "classic", "U300A.6.10.1", kFirmwareApi610},
    {"400A", "Quorvel 400", 300, 1404, 1872, "classic", "U400A.6.10.1", kFirmwareApi610},
}};

struct SoftwareVersion {
    int major = 0;
    int minor = 0;
    uint32_t build = 0;
};

// Every text here may be null.

// "100A" for "Quorvel 100A", "QV100A" and "Quorvel Reader (QV100a)".
String8 normalizeModelName(const char* model);
const SupportedModel* findSupportedModel(const char* model); // null when there is none
String32 getQvModelNumber();                                 // of this device, normalised

// A prefix and three numbers, with dots between them: "U100A.6.11.20".
bool parseSoftwareVersion(const char* text, SoftwareVersion& version);
bool parseDecimal(std::string_view text, uint32_t& value); // 1 to 10 digits and nothing else
unsigned firmwareApi(const char* versionText);             // 0 for an older firmware, or what is no version

bool isSupportedDevice(const char* model, const char* versionText);

// For a line of diagnosis.
inline const char* orUnknown(const char* text)
{
    return text ? text : "(unknown)";
}
