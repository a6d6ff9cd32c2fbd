#include "device/reader_timers.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

#include <dravik.h>

#include "core/log.h"
#include "core/perf_timer.h"
#include "core/setting_keys.h"
#include "device/activity.h"
#include "device/device_globals.h"
#include "device/device_screen.h"
#include "device/device_window_manager.h"
#include "device/services/front_light.h"
#include "device/services/rotation.h"
#include "device/shell_settings.h"
#include "device/shell_state.h"
#include "device/windows/device_doc_window.h"
#include "net/background_check.h"
#include "stream/deadline_timer.h"
#include "view/doc_view.h"

namespace {

LVDocView& view()
{
    return *shellState.docWindow->getDocView();
}

// -- the reading checkpoint -------------------------------------------------------------------------------------------

constexpr int kCheckpointRestMs = 1500;
constexpr int kCheckpointLimitMs = 15000;
constexpr int kCheckpointRetryMs = 5000;

struct Place {
    bool operator==(const Place&) const = default;

    const ldomDocument* document = nullptr; // only compared
    int y = 0;
};

Place lastSeenPlace;
std::optional<DeadlineTimer> checkpointDeadline; // runs from the first move that isn't saved

void ReaderCheckpoint();

void armCheckpoint(int ms)
{
    SetWeakTimer("ReaderCheckpoint", ReaderCheckpoint, ms);
}

void ReaderCheckpoint()
{
    if (!isTaskActive() || !shellState.docWindow)
        return;
    if (!view().hasCachedCurrentPageImage() || isDeviceBoxOpen()) {
        armCheckpoint(kCheckpointRestMs);
        return;
    }
    saveReadingCheckpoint();
    if (shellState.docWindow->hasFailedSave())
        armCheckpoint(kCheckpointRetryMs);
}

// -- the neighbouring page --------------------------------------------------------------------------------------------

constexpr int kFirstPrefetchMs = 350;
constexpr int kNextPrefetchMs = 150;

// Which way the reader is going: backward after a turn back, forward after any other move.
class ReadingDirection {
public:
    int get() const { return _direction; }

    void follow(const ldomDocument* document, int page)
    {
        if (document != _document || page != _page)
            _direction = document == _document && page == _page - 1 ? -1 : 1;
        _document = document;
        _page = page;
    }

private:
    const ldomDocument* _document = nullptr;
    int _page = 0;
    int _direction = 1;
};

ReadingDirection readingDirection;

void PagePrefetch()
{
    const PerfTimer timer("page.prefetch");
    if (!isIdleForeground() || shellState.touchQuickMenuOpen)
        return;
    if (view().prefetchNeighbourPage(readingDirection.get()))
        SetWeakTimer("PagePrefetch", PagePrefetch, kNextPrefetchMs);
    else
        view().prefetchNeighbourPage(-readingDirection.get());
}

// -- the cache file ---------------------------------------------------------------------------------------------------

constexpr int kCacheRestMs = 1500;
constexpr int kCacheSliceMs = 20;
constexpr int kBetweenCacheSlicesMs = 250;

void cache_timer();

void armCacheTimer(int ms)
{
    SetWeakTimer("UpdateCacheTimer", cache_timer, ms);
}

void updateCacheStep(ZRGUIWindowManager& manager)
{
    if (manager.peekEvent() || shellState.touchQuickMenuOpen || !isIdleForeground()) {
        armCacheTimer(kCacheRestMs);
        return;
    }
    const PerfTimer timer("cache.save-slice");
    if (view().saveCacheStep(DeadlineTimer(kCacheSliceMs)) == SaveResult::TimedOut)
        armCacheTimer(kBetweenCacheSlicesMs);
}

void cache_timer()
{
    ZRLog::writeTrace("cache_timer()");
    if (shellState.docWindow && isTaskActive())
        updateCacheStep(*shellState.windowManager);
}

// -- the front light in the status line -------------------------------------------------------------------------------

constexpr int kShownLightMs = 1000;
constexpr int kUnshownLightMs = 5000;

bool statusLineShowsLight()
{
    return settingValue(Setting::kStatusLine) != StatusMode::Hidden &&
           (settingValue(Setting::kShowFrontLight) || settingValue(Setting::kShowBrightness) ||
            settingValue(Setting::kShowTemperature));
}

void Frontlight_status()
{
    if (!shellState.statusTimersOn || !shellState.docWindow)
        return;
    const bool shown = statusLineShowsLight();
    if (shown && isIdleForeground() && updateFrontLightStatus(view())) {
        shellState.docWindow->setDirty();
        updateUncounted(false);
    }
    SetWeakTimer("Frontlight_status", Frontlight_status, shown ? kShownLightMs : kUnshownLightMs);
}

} // namespace

void scheduleReaderCheckpoint()
{
    if (!shellState.docWindow || !isTaskActive() || !view().hasCachedCurrentPageImage())
        return;

    const Place place{view().document(), view().getDocY()};
    const bool changed = std::exchange(lastSeenPlace, place) != place || shellState.docWindow->hasFailedSave();
    if (changed && !checkpointDeadline)
        checkpointDeadline.emplace(kCheckpointLimitMs);
    if (!checkpointDeadline) {
        cancelReaderCheckpoint();
        return;
    }
    const int64_t msLeft = kCheckpointLimitMs - checkpointDeadline->elapsedMilliseconds();
    armCheckpoint(int(std::clamp<int64_t>(msLeft, 1, kCheckpointRestMs)));
}

void noteUnsavedBookmarks()
{
    lastSeenPlace = {};
}

void cancelReaderCheckpoint()
{
    ClearTimer(ReaderCheckpoint);
}

void saveReadingCheckpoint()
{
    const PerfTimer timer("state.checkpoint");
    if (shellState.exiting || !shellState.docWindow || !shellState.docWindow->saveHistoryAndSettings(false))
        return;
    checkpointDeadline.reset();
    shellState.globals->markReadingProgress(view());
}

void schedulePagePrefetch()
{
    static const bool disabled = getenv("ZRQ_DISABLE_PAGE_PREFETCH") != nullptr;
    cancelPagePrefetch();
    if (disabled || !isIdleForeground())
        return;
    if (view().hasCachedCurrentPageImage())
        readingDirection.follow(view().document(), view().currentPageIndex());
    SetWeakTimer("PagePrefetch", PagePrefetch, kFirstPrefetchMs);
}

void cancelPagePrefetch()
{
    ClearTimer(PagePrefetch);
}

void scheduleCacheSaving()
{
    armCacheTimer(kCacheRestMs);
}

void cancelCacheSaving()
{
    ClearTimer(cache_timer);
}

void startStatusTimers()
{
    OTA_setBackground(true);
    shellState.statusTimersOn = true;
    SetWeakTimer("Frontlight_status", Frontlight_status, kShownLightMs);
    scheduleCacheSaving();
    if (isDocumentOnTop())
        startTiltWatch();
}

void stopStatusTimers()
{
    OTA_setBackground(false);
    shellState.statusTimersOn = false;
    ClearTimer(Frontlight_status);
    cancelCacheSaving();
}
