// Configuration files: lines of name=value. Those without "=" are dropped.
#include <charconv>
#include <fstream>
#include <map>

#include "environment.h"

// The map sorts by name, so a saved file has its lines in that order and not in the one they were
// read in.
struct DravikConfig {
    std::string path;
    std::map<std::string, std::string> values;
    bool isChanged = false;
};

namespace {

std::string trimmed(const std::string& text)
{
    // The "\r" is there for files with Windows line ends, where getline leaves it on the line.
    constexpr char kBlanks[] = " \t\r";
    const size_t first = text.find_first_not_of(kBlanks);
    return first == std::string::npos ? "" : text.substr(first, text.find_last_not_of(kBlanks) + 1 - first);
}

} // namespace

// A file that can't be read gives an empty configuration, not null. The first "=" divides a line,
// so "a=b=c" sets a to "b=c", and of two lines with one name the later counts.
DravikConfig* OpenConfig(const char* path, void*)
{
    auto* config = new DravikConfig;
    config->path = path;
    std::ifstream file(path);
    for (std::string line; std::getline(file, line);)
        if (const size_t equals = line.find('='); equals != std::string::npos)
            config->values[trimmed(line.substr(0, equals))] = trimmed(line.substr(equals + 1));
    return config;
}

// The text belongs to the configuration, or is the caller's default. It must not be used after
// that name is written again or the configuration closed.
const char* ReadString(DravikConfig* config, const char* name, const char* defaultValue)
{
    if (!config)
        return defaultValue;
    const auto found = config->values.find(name);
    return found == config->values.end() ? defaultValue : found->second.c_str();
}

int ReadInt(DravikConfig* config, const char* name, int defaultValue)
{
    const std::string_view text = ReadString(config, name, "");
    int value = defaultValue;
    // Without a number at the start, from_chars leaves the default in place; "12px" gives 12.
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value;
}

void WriteString(DravikConfig* config, const char* name, const char* value)
{
    if (!config)
        return;
    config->values[name] = value;
    config->isChanged = true;
}

void SaveConfig(DravikConfig* config)
{
    if (!config || !config->isChanged)
        return;
    dravik::makeParentFolders(config->path);
    std::ofstream file(config->path);
    for (const auto& [name, value] : config->values)
        file << name << '=' << value << '\n';
    config->isChanged = false;
    if (!file.flush())
        dravik::logLine("error cannot save " + config->path);
}

// Frees the configuration, so neither the pointer nor texts read from it may be used afterwards.
// Null is accepted.
void CloseConfig(DravikConfig* config)
{
    SaveConfig(config);
    CloseConfigNoSave(config);
}

void CloseConfigNoSave(DravikConfig* config)
{
    delete config;
}

void NotifyConfigChanged()
{
    dravik::logCall("NotifyConfigChanged");
}
