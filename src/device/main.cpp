// The program: opens the book that its argument names and hands over to the device's event loop.

#include <csignal>
#include <cstdio>

#include <dravik.h>
#include <ucontext.h>
#include <unistd.h>

#include "app/device_model.h"
#include "app/messages.h"
#include "core/device_path.h"
#include "core/log.h"
#include "core/version.h"
#include "device/event_handler.h"
#include "device/services/front_light.h"
#include "device/start_up.h"

namespace {

enum ExitStatus : int {
    ExitOk = 0,
    ExitNoBook = 1,
    ExitStartFailed = 2,
    ExitSignalBase = 128, // plus the signal's number
};

struct CodePlace {
    unsigned long programCounter = 0;
    unsigned long linkRegister = 0; // only ARM has one
};

CodePlace codePlaceOf([[maybe_unused]] const mcontext_t& machine)
{
#if defined(__arm__)
    return {machine.arm_pc, machine.arm_lr};
#elif defined(__aarch64__)
    return {static_cast<unsigned long>(machine.pc)};
#elif defined(__x86_64__)
    return {static_cast<unsigned long>(machine.gregs[REG_RIP])};
#else
    return {};
#endif
}

// Neither locks nor flushes a stream: the fault may have come from inside one.
void fatalSignalHandler(int signal, siginfo_t* info, void* context)
{
    const CodePlace place = codePlaceOf(static_cast<ucontext_t*>(context)->uc_mcontext);
    char line[192];
    const int length = snprintf(line, sizeof line, "[zrq-fw6-r5] signal=%d address=%p pc=0x%08lx lr=0x%08lx\n", signal,
                                info->si_addr, place.programCounter, place.linkRegister);
    if (length > 0 && length < int(sizeof line)) {
        [[maybe_unused]] const ssize_t written = write(STDERR_FILENO, line, size_t(length));
    }
    _exit(ExitSignalBase + signal);
}

void installFatalSignalHandler()
{
    struct sigaction action = {};
    action.sa_sigaction = fatalSignalHandler;
    sigemptyset(&action.sa_mask);
    action.sa_flags = int(SA_SIGINFO | SA_RESETHAND);
    for (const int signal : {SIGSEGV, SIGBUS, SIGABRT})
        sigaction(signal, &action, nullptr);
}

void openDevice()
{
    loadOptionalSdkFunctions();
    fputs("[zrq-fw6-r5] opening Dravik screen\n", stderr);
    OpenScreen();
    installFatalSignalHandler();
    fputs("[zrq-fw6-r5] screen ready\n", stderr);
    fprintf(stderr, "[zrq] device=%s firmware=%s\n", orUnknown(GetDeviceModel()), orUnknown(GetSoftwareVersion()));
    fprintf(stderr, "[zrq] selected firmware API=%u\n", firmwareApi(GetSoftwareVersion()));
}

} // namespace

int main(int argc, char** argv)
{
    fprintf(stderr, "[zrq-fw6-r5] main entered, argc=%d\n", argc);
    fprintf(stderr, "[zrq] ZREngine %s (%s)\n", kEngineVersion, kEngineDate);
    openDevice();

    if (argc < 2 || argv[1][0] == '\0') {
        constexpr char kNoBook[] = "No book to open!";
        showMessage(ICON_WARNING, kNoBook);
        puts(kNoBook);
        return ExitNoBook;
    }

    const String8 bookPath = devicePath(argv[1]);
    fprintf(stderr, "[zrq-fw6-r5] initializing document: %s\n", bookPath.data());
    if (!InitDoc(argv[0], bookPath.data())) {
        showMessage(ICON_WARNING, "@Cant_open_file");
        return ExitStartFailed;
    }

    fprintf(stderr, "[zrq-fw6-r5] document ready, header_font=%p\n", static_cast<void*>(header_font));
    if (header_font)
        header_font->color = DK_WHITE;
    ZRLog::changeLevel(ZRLog::WARN);
    fputs("[zrq-fw6-r5] entering Dravik event loop\n", stderr);
    DravikMain(main_handler);
    return ExitOk;
}
