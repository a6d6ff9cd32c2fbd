#include "device/translate_timer.h"

#include <dravik.h>

#include "app/commands.h"
#include "core/log.h"
#include "device/command_callbacks.h"
#include "device/device_globals.h"
#include "device/shell_state.h"

namespace {

constexpr int kRestMs = 1000;

void setTranslatePending(bool pending)
{
    if (shellState.globals)
        shellState.globals->translatePending = pending;
}

void translate_timer()
{
    ZRLog::writeTrace("translate_timer()");
    setTranslatePending(false);
    sendCommandAndProcess(QV_CMD_DICTIONARY_DONE, 0);
}

} // namespace

void startTranslateTimer()
{
    SetHardTimer("TranslateTimer", translate_timer, kRestMs);
    setTranslatePending(true);
}

void cancelTranslateTimer()
{
    ClearTimer(translate_timer);
    setTranslatePending(false);
}
