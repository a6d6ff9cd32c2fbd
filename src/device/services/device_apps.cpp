#include "device/services/device_apps.h"

#include <algorithm>
#include <cerrno>

#include <dravik.h>
#include <sys/wait.h>
#include <unistd.h>

#include "app/messages.h"
#include "core/device_path.h"
#include "core/log.h"
#include "core/text/string_convert.h"
#include "core/translation/translator.h"
#include "device/device_window_manager.h"
#include "device/services/standby.h"
#include "device/services/system_panel.h"
#include "device/shell_state.h"
#include "device/windows/device_doc_window.h"
#include "net/page_fetch.h"
#include "stream/encoding/ascii_chars.h"

namespace {

String8 applicationPath(const char* name)
{
    return devicePath("/ebrmain/bin/") + name;
}

bool isInstalled(const char* name)
{
    return access(applicationPath(name).data(), F_OK) == 0;
}

bool hasBrowserScript()
{
    return isInstalled("run_script") && isInstalled("webbrowser.sh");
}

bool runAndWait(const char* path, const char* first, const char* second, const char* third)
{
    const pid_t child = fork();
    if (child < 0) {
        ZRLog::writeError("qvLaunchWaitBinary(): Fork failed!");
        return false;
    }
    if (child == 0) {
        execl(path, path, first, second, third, static_cast<char*>(nullptr));
        _exit(0); // this copy of the reader must neither run exit handlers nor write buffered output again
    }
    ZRLog::writeTrace("qvLaunchWaitBinary(): Child: PID %d", int(child));
    ZRLog::writeTrace("qvLaunchWaitBinary(): Child: Launch %s", path);
    ZRLog::writeTrace("qvLaunchWaitBinary(): Parent: Waiting for %d to finish", int(child));
    while (waitpid(child, nullptr, 0) < 0 && errno == EINTR) {
    }
    ZRLog::writeTrace("qvLaunchWaitBinary(): Parent: Returned from %s", path);
    return true;
}

// "pt" for "pt-BR"; empty when that isn't all letters, since it becomes a part of a host name.
String32 plainLanguageOf(const String32& tag)
{
    const int dash = tag.findChar('-');
    const String32 language = dash < 0 ? tag : tag.substr(0, dash);
    return std::ranges::all_of(language, isAsciiLetter) ? language : String32();
}

String32 searchLanguage(const String32& bookLanguage)
{
    ZRLog::writeTrace("launchDictBrowser(): main_win->getBookLanguage() = %s", string32ToUtf8(bookLanguage).data());
    if (const String32 language = plainLanguageOf(bookLanguage); !language.isEmpty())
        return language;
    ZRLog::writeTrace("launchDictBrowser(): zrCurrentLang = %s", string32ToUtf8(interfaceLanguage).data());
    if (const String32 language = plainLanguageOf(interfaceLanguage); !language.isEmpty())
        return language;
    ZRLog::writeTrace("launchDictBrowser(): default to en");
    return U"en";
}

String32 percentEncoded(const String32& text)
{
    String32 encoded;
    for (const uint8_t byte : string32ToUtf8(text)) {
        if (isAsciiLetter(byte) || isAsciiDigit(byte)) {
            encoded += Char32(byte);
            continue;
        }
        char escape[sizeof "%FF"];
        snprintf(escape, sizeof escape, "%%%02X", byte);
        encoded.appendAscii(escape);
    }
    return encoded;
}

void runNetworkApplication(const char* name, const char* argument)
{
    const String8 path = applicationPath(name);
    ZRLog::writeTrace("qvNetwork(): Connect using '%s'", path.data());
    qvLaunchWaitBinary(path.data(), argument);
}

} // namespace

void qvLaunchWaitBinary(const char* path, const char* first, const char* second, const char* third)
{
    if (!runAndWait(path, first, second, third))
        return;
    resetStandbyTimer(); // it may have run out meanwhile
    // On the firmware that has this script, an application may leave the panel otherwise than it found it.
    if (hasBrowserScript()) {
        ZRLog::writeTrace("qvLaunchWaitBinary(): Parent: Restore system panel state (failsafe)");
        toggleSystemPanel(false);
        toggleSystemPanel(false);
    }
    if (shellState.windowManager)
        shellState.windowManager->update(true);
}

void launchBrowser(const String32& url)
{
    const auto launch = [&](const char* starter, const char* browser) {
        qvLaunchWaitBinary(applicationPath(starter).data(), applicationPath(browser).data(),
                           string32ToUtf8(url).data());
    };
    if (hasBrowserScript()) {
        launch("run_script", "webbrowser.sh");
    } else if (isInstalled("browser.app")) {
        launch("openbook", "browser.app");
    } else {
        ZRLog::writeTrace("launchBrowser(): The browser binary is not present @ %s",
                          applicationPath("browser.app").data());
        showMessage(ICON_WARNING, "Couldn't find the browser binary @ /ebrmain/bin/browser.app");
    }
}

String32 searchUrl(const String32& urlTemplate, const String32& bookLanguage, const String32& word)
{
    String32 url = urlTemplate;
    url.replaceFirst(U"[LANG]", searchLanguage(bookLanguage));
    return url + percentEncoded(word);
}

void launchSearchBrowser(const String32& urlTemplate, const String32& word)
{
    const String32 bookLanguage = shellState.docWindow ? shellState.docWindow->getDocLanguage() : String32();
    launchBrowser(searchUrl(urlTemplate, bookLanguage, word));
}

bool isNetworkConnected()
{
    constexpr size_t kLongestNonAnswer = 100;
    const std::string url = web::onlinePageUrl();
    return !url.empty() && web::getPage(url).size() > kLongestNonAnswer;
}

bool qvNetwork(const char* mode)
{
    ZRLog::writeTrace("qvNetwork(%s)", mode);
    if (isInstalled("auto_connect.app")) {
        runNetworkApplication("auto_connect.app", "");
    } else if (isInstalled("netagent")) {
        runNetworkApplication("netagent", mode);
    } else {
        ZRLog::writeError("qvNetwork(): Network isn't supported! You shouldn't be able to get here.");
        showMessage(ICON_WARNING, "Couldn't find the network binary  @ /ebrmain/bin/netagent");
    }

    if (!isNetworkConnected()) {
        ZRLog::writeError("qvNetwork(): Couldn't connect");
        return false;
    }
    ZRLog::writeTrace("qvNetwork(): Conected");
    return true;
}
