// Verifies a downloaded package and unpacks it into the staging directory beside the installation, for the launcher
// to move into place. Only the ready marker, which is written last and removed first, says that the copy is whole.
#pragma once

#include <cstdint>
#include <string>

#include "net/updater_state.h"

constexpr uint32_t kMaxPackageSize = 64 * 1024 * 1024;

std::string downloadedPackagePath();
std::string stagingDirectory();

// Tells a failure in `error`, in words for the person. Touches nothing outside the staging directory.
[[nodiscard]] bool OTA_verifyAndStage(const Release& release, const std::string& model, const std::string& firmware,
                                      std::string& error);

[[nodiscard]] bool writeReadyMarker(const std::string& version); // once all that was staged is on the disk
std::string readReadyMarker();                                   // empty when there is none
bool isStagedProgramExecutable();
bool removeStagedUpdate();
// What a reader that was killed has left of an update: its download, and a copy that is not whole.
void removeAbandonedUpdate();

// Follows no link. True when the path is gone.
bool OTA_removeTree(const std::string& path);
