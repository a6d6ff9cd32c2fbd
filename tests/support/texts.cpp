/*
 * Converts between UTF-8 and the engine's strings, and moves bytes between strings, streams and
 * files.
 */
#include "support/texts.h"

#include <fstream>
#include <sstream>

#include "core/text/string_convert.h"
#include "stream/stream_tools.h"

std::string utf8(const String32& text)
{
    return string32ToUtf8(text).data();
}

String32 text32(std::string_view utf8Text)
{
    // The copy adds the closing zero that a string_view may lack.
    return utf8ToString32(std::string(utf8Text).c_str());
}

LVStreamRef streamOf(std::string_view bytes, const Char32* name)
{
    LVStreamRef stream = LVMemoryStreamFor(bytes.data(), uint32_t(bytes.size()), true, OpenRead);
    stream->SetObjectName(name);
    return stream;
}

std::string readFile(const std::string& path)
{
    std::stringstream bytes;
    // For a missing file nothing is inserted, and the result is empty.
    bytes << std::ifstream(path, std::ios::binary).rdbuf();
    return bytes.str();
}

void writeFile(const std::string& path, std::string_view bytes)
{
    // An existing file is replaced; the temporary closes it at the end of the statement.
    std::ofstream(path, std::ios::binary) << bytes;
}
