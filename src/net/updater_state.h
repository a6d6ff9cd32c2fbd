// What the interactive update and the background check share.
#pragma once

#include <string>

enum OtaState {
    OTA_IDLE,
    OTA_CHECKING,      // the manifest is on its way
    OTA_OFFERED,       // the person is asked whether to download
    OTA_DOWNLOADING,   // the package is on its way, or about to be
    OTA_STAGING,       // it is verified and unpacked
    OTA_READY_OFFERED, // the person is asked whether to restart
};

// A version with the checksum of its package.
struct Release {
    std::string version;
    std::string sha256;
};

struct UpdaterState {
    OtaState state = OTA_IDLE;
    Release offered;
};

inline UpdaterState updaterState;
