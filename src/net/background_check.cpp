// The schedule lasts from one start to the next in "ota-check.txt", three lines: the time of the next check, the time
// of the last offer (both in seconds since 1970), and the version offered then, or "-".
#include "net/background_check.h"

#include <chrono>
#include <ctime>
#include <fstream>
#include <memory>
#include <utility>

#include <dravik.h>

#include "core/device_path.h"
#include "core/files.h"
#include "core/text/string_convert.h"
#include "net/addresses.h"
#include "net/ota_transfer.h"
#include "net/update_host.h"
#include "net/update_manifest.h"
#include "net/update_staging.h"
#include "net/updater.h"
#include "stream/stream_tools.h"

using namespace std::chrono_literals;

namespace {

using Pause = std::chrono::milliseconds;
constexpr Pause kWhileBusy = 30s;
constexpr Pause kUntilCheckTime = 60s;
constexpr Pause kWhileTransferring = 200ms;
constexpr Pause kAfterFailure = 30min;

// As long as kAfterFailure, but this one is saved, so it also holds after a restart.
constexpr int64_t kSecondsBetweenTries = 1800;
constexpr int64_t kSecondsPerDay = 86400;

struct Schedule {
    int64_t nextCheckTime = 0;
    int64_t lastPromptTime = 0;
    std::string lastPromptedVersion;
};

// The timer's function takes no arguments, so what one step leaves for the next is kept here.
struct Background {
    bool isEnabled = false;
    bool isScheduleLoaded = false;
    Schedule schedule;
    std::unique_ptr<OtaTransfer> transfer;
    Release found; // and not yet offered
} background;

void OTA_background();

// OTA_background arms the timer again after a step through this function; once the checks are
// switched off, the chain ends here.
void comeBackIn(Pause pause)
{
    if (background.isEnabled)
        SetWeakTimer("OTA_background", OTA_background, int(pause.count()));
}

String8 schedulePath()
{
    return devicePath("/mnt/ext1/system/config/zrq/ota-check.txt");
}

// Times that only a wrong clock can have written are left out, so that they hold up no check.
void OTA_loadCheckState()
{
    // The flag is set before reading, so a missing file isn't tried again, and switching the
    // checks on later can't overwrite the newer schedule in memory.
    if (std::exchange(background.isScheduleLoaded, true))
        return;
    removeAbandonedUpdate();
    Schedule saved;
    // All three values must be readable, or the defaults stay: a next check time of 0, which makes
    // a check due at once.
    if (!(std::ifstream(schedulePath().data()) >> saved.nextCheckTime >> saved.lastPromptTime >>
          saved.lastPromptedVersion))
        return;

    const int64_t now = time(nullptr);
    Schedule& schedule = background.schedule;
    // takeManifest plans at most one day ahead, so a later time came from another clock. With now
    // at 1,000,000, a saved 1,086,400 is kept and 1,086,401 is dropped.
    if (saved.nextCheckTime > 0 && saved.nextCheckTime <= now + kSecondsPerDay)
        schedule.nextCheckTime = saved.nextCheckTime;
    ReleaseVersion version;
    // Time and version are taken over together or not at all, because isWorthOffering judges them
    // as a pair.
    if (saved.lastPromptTime >= 0 && saved.lastPromptTime <= now &&
        OTA_parseVersion(saved.lastPromptedVersion, version)) {
        schedule.lastPromptTime = saved.lastPromptTime;
        schedule.lastPromptedVersion = saved.lastPromptedVersion;
    }
}

void OTA_saveCheckState()
{
    const Schedule& schedule = background.schedule;
    // The "-" stands in for an empty version: with a blank line the third read would fail, and
    // both times would be lost with it.
    const std::string text = std::to_string(schedule.nextCheckTime) + "\n" + std::to_string(schedule.lastPromptTime) +
                             "\n" + (schedule.lastPromptedVersion.empty() ? "-" : schedule.lastPromptedVersion) + "\n";
    // A failure is in the log, and costs no more than an early check.
    (void)LVSaveFileAtomically(utf8String8ToString32(schedulePath()), LVMemoryStreamFromArray(text.c_str()), false);
}

void scheduleNextCheck(int64_t time)
{
    background.schedule.nextCheckTime = time;
    OTA_saveCheckState();
}

Pause startCheck(int64_t now)
{
    // Saved before the request starts, so a try that fails or is cut short by an exit still
    // counts. Begun at 10,000, it bars the next until 11,800; a good manifest then moves that to a
    // day after its arrival.
    scheduleNextCheck(now + kSecondsBetweenTries);
    background.transfer = std::make_unique<OtaTransfer>();
    if (background.transfer->start(web::manifestUrl(), "", kMaxManifestSize))
        return kWhileTransferring;
    background.transfer.reset();
    return kAfterFailure;
}

bool takeManifest(int64_t now)
{
    // Taking the transfer out of the shared state ends it on both ways out, and lets the next
    // advance go on to the schedule instead of polling it again.
    const std::unique_ptr<OtaTransfer> transfer = std::move(background.transfer);
    Release latest;
    if (!transfer->succeeded() || !OTA_checkManifest(transfer->body(), latest.version, latest.sha256))
        return false;
    scheduleNextCheck(now + kSecondsPerDay);
    if (isNewerThanInstalled(latest.version))
        background.found = latest;
    return true;
}

bool isWorthOffering(const std::string& version, int64_t now)
{
    const Schedule& schedule = background.schedule;
    // A version offered at 100,000 is held back until 186,400, while a different one may be
    // offered at once.
    const bool wasOfferedToday =
        version == schedule.lastPromptedVersion && now - schedule.lastPromptTime < kSecondsPerDay;
    return !version.empty() && !wasOfferedToday && readReadyMarker() != version;
}

void offerFoundRelease(int64_t now)
{
    // The exchange empties what was found, so the next step doesn't offer it again. The offer is
    // recorded and saved before the dialog opens, so it counts whatever the answer is.
    updaterState.offered = std::exchange(background.found, {});
    background.schedule.lastPromptedVersion = updaterState.offered.version;
    background.schedule.lastPromptTime = now;
    OTA_saveCheckState();
    OTA_showOfferDialog(true);
}

// Does what is due and says when to look again.
Pause advance(int64_t now)
{
    if (background.transfer) {
        if (!background.transfer->poll())
            return kWhileTransferring;
        if (!takeManifest(now))
            return kAfterFailure;
    }
    if (isWorthOffering(background.found.version, now)) {
        if (updateHost->isIdle())
            offerFoundRelease(now);
        return kWhileBusy;
    }
    background.found = {};
    if (now < background.schedule.nextCheckTime)
        return kUntilCheckTime;
    return updateHost->isIdle() ? startCheck(now) : kWhileBusy;
}

void OTA_background()
{
    if (!background.isEnabled)
        return;
    // An updater that is at work itself also ends the check, so the two don't run side by side.
    // The reset arms the timer again, whereas an unsupported device leaves it unset.
    if (!updateHost->isShown() || !updateHost->wantsDailyChecks() || updaterState.state != OTA_IDLE)
        OTA_resetBackground();
    else if (OTA_isSupportedDevice())
        comeBackIn(advance(time(nullptr)));
}

} // namespace

void OTA_setBackground(bool enabled)
{
    // Must be set before comeBackIn, which does nothing while it is false.
    background.isEnabled = enabled;
    if (enabled) {
        OTA_loadCheckState();
        comeBackIn(kWhileBusy);
    } else {
        ClearTimer(OTA_background);
        // A running check is dropped, but a release already found is kept and can be offered once
        // the checks are on again.
        background.transfer.reset();
    }
}

void OTA_resetBackground()
{
    ClearTimer(OTA_background);
    background.transfer.reset();
    background.found = {};
    comeBackIn(kWhileBusy);
}
