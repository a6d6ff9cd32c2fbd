#include "device/ini_file.h"

#include <string>

#include "core/log.h"
#include "core/text/string_convert.h"
#include "stream/open_path.h"

namespace {

std::string contentOf(LVStream& stream)
{
    std::string content;
    char block[4096];
    while (const uint32_t count = stream.ReadFully(block, sizeof block))
        content.append(block, count);
    return content;
}

bool readProperty(std::string_view line, ZRPropAccessor& section)
{
    const size_t equals = line.find('=');
    if (equals == line.npos)
        return false;
    String8 name(line.substr(0, equals));
    String8 value(line.substr(equals + 1));
    name.trim();
    value.trim();
    if (name.isEmpty() || value.isEmpty())
        return false;
    section.putUtf8Text(name.data(), value);
    return true;
}

} // namespace

bool ZRQvIniFile::load(const char* utf8Path)
{
    const LVStreamRef file = LVOpenPathStreamUtf8(utf8Path, OpenRead);
    if (!file) {
        ZRLog::writeError("cannot open ini file %s", utf8Path);
        return false;
    }
    return loadFromStream(*file);
}

bool ZRQvIniFile::loadFromStream(LVStream& stream)
{
    const std::string content = contentOf(stream);
    std::string_view rest = content;
    PropsHandle section;
    // CR LF reads as two line ends, with an empty line between them.
    for (size_t end; (end = rest.find_first_of("\r\n")) != rest.npos; rest.remove_prefix(end + 1)) {
        const std::string_view line = rest.substr(0, end);
        if (line.empty() || line.front() == '#')
            continue;
        if (line.front() == '[')
            section = openSection(line);
        else if (section && !readProperty(line, *section))
            ZRLog::writeError("Invalid property in line %s", String8(line).data());
    }
    return true;
}

PropsHandle ZRQvIniFile::openSection(std::string_view header)
{
    header.remove_prefix(1);
    const String8 name(header.substr(0, header.find(']')));
    if (name.isEmpty())
        return {};
    PropsHandle section = createEmptyProps();
    _sections.set(name, section);
    return section;
}

String32 ZRQvIniFile::getValue(const char* section, const String8& key, const char* defaultValue) const
{
    const PropsHandle properties = _sections.get(section);
    String32 value;
    return properties && properties->lookupText(key.data(), value) ? value : utf8String8ToString32(defaultValue);
}
