// The update that a person asks for: check, offer, download, staging and restart, driven by the SDK's timers and
// dialogs. It leaves a verified copy beside the installation; the launcher installs that at the next start.
#pragma once

inline constexpr char kMasterChannel[] = "master";
inline constexpr char kDevChannel[] = "dev"; // has no updates

// Starts a check a moment later, when the menu that asked for it has gone.
void OTA_requestCheck(const char* channel);

// Offers the release `updaterState.offered`.
void OTA_showOfferDialog(bool fromBackground);

void showVersionDialog();
