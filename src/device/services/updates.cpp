/*
 * Gives the updater its view of this reader: each question or request of UpdateHost is passed on
 * to a function of the device's shell.
 */
#include "device/services/updates.h"

#include "device/activity.h"
#include "device/services/device_apps.h"
#include "device/shell_settings.h"
#include "net/update_host.h"

namespace {

class ReaderAroundUpdater : public UpdateHost {
public:
    bool isShown() const override { return isTaskActive(); }
    bool isIdle() const override { return isIdleForeground(); }
    bool wantsDailyChecks() const override { return isOtaAutoCheckEnabled(); }
    bool connect() const override { return qvNetwork("connect"); }
    void redraw() const override { refreshIfActive(); }
    void restart() const override { restartReader(); }
};

constinit const ReaderAroundUpdater reader;

} // namespace

void setUpUpdates()
{
    // The object is static, so the pointer stays valid while the program runs.
    updateHost = &reader;
}
