/*
 * Leads the person through an update in short steps, each started by a timer or by the answer to a
 * dialog. A request leads to OTA_runCheck(), which starts a transfer; OTA_poll() follows it and,
 * by the state in updaterState, passes the result to onManifestReceived() or onPackageReceived().
 * The same state tells late timers and answers whether they still apply. Failures and cancelling
 * end in OTA_finish(), which drops the transfer and returns the state to idle.
 */
#include "net/updater.h"

#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <ctime>
#include <memory>
#include <utility>

#include <dravik.h>

#include "core/device_path.h"
#include "core/log.h"
#include "core/translation/translator.h"
#include "core/version.h"
#include "net/addresses.h"
#include "net/background_check.h"
#include "net/ota_transfer.h"
#include "net/update_host.h"
#include "net/update_manifest.h"
#include "net/update_staging.h"

namespace {

constexpr char kDialogTitle[] = "Lorivanter OTA Update";
constexpr char kProgressTitle[] = "OTA Update";
constexpr char kUnchanged[] = "\nYour installation is unchanged.";
constexpr int kFirstButton = 1;
constexpr int kPollMs = 100;
constexpr int kAfterBoxMs = 150; // lets the box before leave the screen
constexpr int kKilobyte = 1024;

struct Flow {
    // Set from a request until OTA_start() takes it; meanwhile further requests are ignored.
    const char* pendingChannel = nullptr;
    std::unique_ptr<OtaTransfer> transfer;
    bool progressShown = false;
    time_t lastProgressTime = 0;
    // No real percentage is -1, so the first one counts as news even when it is 0.
    int lastProgressPercent = -1;
} flow;

void OTA_poll();
void OTA_download();

void redraw()
{
    updateHost->redraw();
}

// Takes a button it does not use, so that it can serve as the handler of a dialog as well as be
// called directly.
void OTA_scheduleRestore(int /*button*/ = kFirstButton)
{
    SetHardTimer("OTA_restore", redraw, kAfterBoxMs);
}

void openProgress(const char* text, int percent, void (*cancel)())
{
    OpenProgressbar(ICON_INFORMATION, kProgressTitle, text, percent, cancel);
    flow.progressShown = true;
}

void closeProgress()
{
    // Clears the flag while reading it, so a second call does nothing. OTA_finish() can therefore
    // call this whether or not a bar is open.
    if (!std::exchange(flow.progressShown, false))
        return;
    CloseProgressbar();
    redraw();
}

void OTA_finish(int icon, const std::string& text)
{
    // Both timers are stopped before the state changes, so no step of the ended update runs behind
    // the dialog.
    ClearTimer(OTA_poll);
    ClearTimer(OTA_download);
    flow.transfer.reset(); // and with it a package that is not complete
    updaterState.state = OTA_IDLE;
    closeProgress();
    ZRLog::writeInfo("OTA result: %s", text.c_str());
    Dialog(icon, kDialogTitle, text.c_str(), translateUiText("OK"), nullptr, OTA_scheduleRestore);
}

void OTA_onProgressCancel()
{
    // In other states a cancel comes too late to mean anything, for instance when the transfer has
    // already ended and its bar is gone.
    if (updaterState.state == OTA_CHECKING || updaterState.state == OTA_DOWNLOADING)
        OTA_finish(ICON_INFORMATION, "Update cancelled. Your installation is unchanged.");
}

// At exit a connection must be closed before the TLS library shuts itself down, and exit handlers run in reverse.
void closeTransferAtExit()
{
    // The static variable is initialised once, so the handler is registered a single time however
    // many transfers follow. It closes whichever one is held at exit.
    [[maybe_unused]] static const int once = atexit([] { flow.transfer.reset(); });
}

void startTransfer(const std::string& url, const std::string& path, uint32_t limit, const char* textOfFailure)
{
    flow.transfer = std::make_unique<OtaTransfer>();
    // The message is joined into a string of its own before OTA_finish() destroys the transfer
    // that supplied the error.
    if (!flow.transfer->start(url, path, limit))
        return OTA_finish(ICON_ERROR, textOfFailure + flow.transfer->error());
    // Comes after start(), not before it: of the exit handlers, the one registered last runs
    // first.
    closeTransferAtExit();
    SetHardTimer("OTA_poll", OTA_poll, kPollMs);
}

void OTA_onReadyDialog(int button)
{
    // Idle after either answer. "Later" leaves the copy and its marker in place, and the next
    // check offers them again through offerStagedUpdate().
    updaterState.state = OTA_IDLE;
    if (button != kFirstButton)
        return OTA_scheduleRestore();
    ZRLog::writeTrace("OTA_DL_dialog_handler(%d)", button);
    updateHost->restart();
}

void OTA_showReadyDialog()
{
    updaterState.state = OTA_READY_OFFERED;
    const std::string text = "Version " + updaterState.offered.version +
                             " is verified and ready.\nRestart now to install it, or choose Later to install it the "
                             "next time Lorivanter starts.";
    Dialog(ICON_INFORMATION, kDialogTitle, text.c_str(), "Restart now", "Later", OTA_onReadyDialog);
}

bool offerStagedUpdate()
{
    const std::string version = readReadyMarker();
    // Without a marker the version is empty, which is no version and so not newer. A copy of the
    // version already installed is not offered either.
    if (!isNewerThanInstalled(version) || !isStagedProgramExecutable())
        return false;
    updaterState.offered.version = version;
    OTA_showReadyDialog();
    return true;
}

void OTA_runCheck(std::string_view channel)
{
    if (updaterState.state != OTA_IDLE)
        return;
    OTA_resetBackground();
    if (web::updateServerUrl().empty())
        return OTA_finish(ICON_INFORMATION, "This version of the reader was built without an update server.");
    if (channel != kMasterChannel || !OTA_isSupportedDevice())
        return OTA_finish(ICON_WARNING, "No update for this model, firmware or channel.\nModel: " + deviceModelText() +
                                            "\nFirmware: " + deviceFirmwareText());
    // A copy that is ready needs no network, so it is offered before the Wi-Fi is asked for.
    if (offerStagedUpdate())
        return;
    if (!updateHost->connect())
        return OTA_finish(ICON_ERROR, "Couldn't connect to Wi-Fi. Check the reader's network settings and try again.");

    // Set before the transfer starts, since the cancel handler and OTA_poll() both go by it. If
    // the start fails, OTA_finish() puts it back to idle.
    updaterState.state = OTA_CHECKING;
    redraw();
    openProgress("Checking for updates...", 0, OTA_onProgressCancel);
    startTransfer(web::manifestUrl(), "", kMaxManifestSize, "Could not check for updates.\n");
}

void OTA_start()
{
    OTA_runCheck(std::exchange(flow.pendingChannel, nullptr));
}

void onManifestReceived(const std::string& manifest)
{
    closeProgress();
    Release& offered = updaterState.offered;
    // On failure OTA_checkManifest() leaves both fields as they were, so the release offered
    // before is not half overwritten.
    if (!OTA_checkManifest(manifest, offered.version, offered.sha256))
        OTA_finish(ICON_ERROR, "The update server returned invalid release information or no compatible update for "
                               "this reader. Please try again later.");
    else if (isNewerThanInstalled(offered.version))
        OTA_showOfferDialog(false);
    else
        OTA_finish(ICON_INFORMATION, std::string("You have the latest version (") + kApplicationVersion + ").");
}

void OTA_onOfferDialog(int button)
{
    if (updaterState.state != OTA_OFFERED)
        return;
    // The state changes at once, though the download begins a moment later. A check requested in
    // between finds it not idle and returns.
    updaterState.state = button == kFirstButton ? OTA_DOWNLOADING : OTA_IDLE;
    if (button == kFirstButton)
        SetHardTimer("OTA_download", OTA_download, kAfterBoxMs);
    else
        OTA_scheduleRestore();
}

void OTA_download()
{
    if (updaterState.state != OTA_DOWNLOADING)
        return;
    flow.lastProgressTime = 0;
    flow.lastProgressPercent = -1;
    redraw();
    openProgress("Connecting to the download server...", 0, OTA_onProgressCancel);
    startTransfer(web::packageUrl(updaterState.offered.version), downloadedPackagePath(), kMaxPackageSize,
                  "Could not start the download.\n");
}

// At most once a second, and only when there is news: every change costs an update of the panel.
void showDownloadProgress(const OtaTransfer& transfer, bool isDone)
{
    const int64_t total = transfer.total();
    // With 3000 of 8000 bytes this gives 37, rounded down, and it stops at 100 should more arrive
    // than announced. While the total is unknown it stays 0, and the text shows just the kilobytes
    // received.
    const int percent = total > 0 ? int(std::min<int64_t>(transfer.received() * 100 / total, 100)) : 0;
    const time_t now = time(nullptr);
    // With a known total the percentage must have changed as well; without one, a new second is
    // enough. The final call passes both tests, so the bar ends on the last figures.
    if (!isDone && (now == flow.lastProgressTime || (total > 0 && percent == flow.lastProgressPercent)))
        return;
    flow.lastProgressTime = now;
    flow.lastProgressPercent = percent;

    std::string text =
        "Downloading " + updaterState.offered.version + ": " + std::to_string(transfer.received() / kKilobyte) + " KB";
    if (total > 0)
        text += " / " + std::to_string(total / kKilobyte) + " KB (" + std::to_string(percent) + "%)";
    UpdateProgressbar(text.c_str(), percent);
}

void giveUpStaging(const std::string& error)
{
    removeStagedUpdate();
    OTA_finish(ICON_ERROR, error + kUnchanged);
}

void onPackageReceived()
{
    updaterState.state = OTA_STAGING;
    closeProgress();
    // No cancel handler: verifying and unpacking run in this one call.
    openProgress("Verifying and preparing the update...", 100, nullptr);
    std::string error;
    const bool isStaged = OTA_verifyAndStage(updaterState.offered, deviceModelText(), deviceFirmwareText(), error);
    // The download is of no use after staging, whatever the outcome: a success has its files
    // unpacked, and a failure has to be downloaded anew.
    unlink(downloadedPackagePath().c_str());
    if (!isStaged)
        return giveUpStaging(error);
    // Until the marker is written the copy does not count. If that fails, the whole copy is
    // removed rather than left without one.
    if (!writeReadyMarker(updaterState.offered.version))
        return giveUpStaging("Could not save the staged update. Check available storage.");
    closeProgress();
    OTA_showReadyDialog();
}

void OTA_poll()
{
    if (!flow.transfer)
        return;
    const bool isChecking = updaterState.state == OTA_CHECKING;
    const bool isDone = flow.transfer->poll();
    if (!isChecking)
        showDownloadProgress(*flow.transfer, isDone);
    if (!isDone)
        return SetHardTimer("OTA_poll", OTA_poll, kPollMs);

    // Taken out of `flow` because the handlers below may call OTA_finish(), which resets
    // flow.transfer while the error or the body is still needed here. It also leaves the place
    // free for the next transfer.
    const std::unique_ptr<OtaTransfer> transfer = std::move(flow.transfer);
    if (!transfer->succeeded()) {
        unlink(downloadedPackagePath().c_str());
        const char* what = isChecking ? "Could not check for updates.\n" : "Could not download the update.\n";
        OTA_finish(ICON_ERROR, what + transfer->error() + kUnchanged);
    } else if (isChecking) {
        onManifestReceived(transfer->body());
    } else {
        onPackageReceived();
    }
}

} // namespace

void OTA_requestCheck(const char* channel)
{
    if (flow.pendingChannel)
        return;
    // Keeps a pointer to one of the two constants, not to the caller's text, which may be gone
    // when the timer fires. Anything but "master" becomes the channel without updates.
    flow.pendingChannel = std::string_view(channel) == kMasterChannel ? kMasterChannel : kDevChannel;
    SetHardTimer("OTA_start", OTA_start, kAfterBoxMs);
}

void OTA_showOfferDialog(bool fromBackground)
{
    // The version and checksum must be in updaterState.offered by now: the download takes its
    // address from the one and staging checks against the other.
    updaterState.state = OTA_OFFERED;
    const std::string text = std::string("Installed: ") + kApplicationVersion +
                             "\nAvailable: " + updaterState.offered.version +
                             "\nDownload this update? Your settings and reading history will be preserved. You can "
                             "choose when to restart after verification.";
    Dialog(ICON_INFORMATION, kDialogTitle, text.c_str(), "Download", fromBackground ? "Later" : "Cancel",
           OTA_onOfferDialog);
}

void showVersionDialog()
{
    const std::string text = std::string("Lorivanter ") + kApplicationVersion;
    Dialog(ICON_INFORMATION, translateUiText("Version"), text.c_str(), translateUiText("OK"), nullptr,
           OTA_scheduleRestore);
}
