/*
 * Gives the rest of the library its environment variables, paths under the root, device facts and
 * log. The facts are read on first use and kept until a reload; log calls end in logLine, which
 * writes one line and then hands the same text to the listener.
 */
#include "environment.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <memory>

namespace dravik {

namespace {

std::unique_ptr<DravikConfig, void (*)(DravikConfig*)> facts(nullptr, CloseConfigNoSave);
bool areFactsLoaded = false;
std::function<void(const std::string&)> logListener;

std::string onOneLine(std::string text)
{
    for (size_t at = 0; (at = text.find('\n', at)) != std::string::npos;)
        text.replace(at, 1, "\\n");
    return text;
}

} // namespace

std::string environmentText(const char* name)
{
    const char* value = getenv(name);
    return value ? value : "";
}

std::string pathInRoot(const std::string& path)
{
    return environmentText("DRAVIK_ROOT") + "/" + path;
}

void makeParentFolders(const std::string& path)
{
    std::error_code toldByTheWrite;
    std::filesystem::create_directories(std::filesystem::path(path).parent_path(), toldByTheWrite);
}

DravikConfig* deviceFacts()
{
    if (!areFactsLoaded)
        reloadDeviceFacts();
    return facts.get();
}

void reloadDeviceFacts()
{
    // Frees the previous configuration, and with it the strings that ReadString gave from it.
    facts.reset(OpenConfig(pathInRoot("dravik.ini").c_str(), nullptr));
    // Set even if nothing could be opened, so deviceFacts does not try again at each call.
    areFactsLoaded = true;
}

void logLine(const std::string& line)
{
    const std::string text = onOneLine(line);
    // Opened and closed for each line, so that a line is in the file before the program goes on.
    FILE* file = fopen(environmentText("DRAVIK_LOG").c_str(), "a");
    fprintf(file ? file : stderr, "%s\n", text.c_str());
    if (file)
        fclose(file);
    if (logListener)
        logListener(text);
}

void logCall(const std::string& call)
{
    logLine("call " + call);
}

void setLogListener(std::function<void(const std::string&)> listener)
{
    logListener = std::move(listener);
}

} // namespace dravik
