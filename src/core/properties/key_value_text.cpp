/*
 * Loads the rest of a stream in one go and hands out its entries one by one without copying them.
 * read() fills _bytes and lays _rest over them; next() then cuts lines off the front of _rest
 * until one has a name. The views handed out point into _bytes, so another read() ends their use.
 */
#include "core/properties/key_value_text.h"

#include <algorithm>

#include "core/text/char_classes.h"
#include "stream/stream.h"

bool KeyValueText::read(LVStream* stream)
{
    if (!stream || stream->GetOpenMode() != OpenRead)
        return false;
    const uint32_t length = stream->GetLength();
    const uint32_t position = stream->GetPosition();
    if (position >= length)
        return false;
    _bytes.resize(length - position);
    if (stream->ReadFully(_bytes.data(), uint32_t(_bytes.size())) != _bytes.size())
        return false; // half of the settings would be saved in the place of all

    _rest = _bytes;
    _rest = _rest.substr(0, _rest.find('\0'));
    if (_rest.starts_with(kUtf8ByteOrderMark))
        _rest.remove_prefix(kUtf8ByteOrderMark.size());
    return true;
}

bool KeyValueText::next(std::string_view& name, std::string_view& value)
{
    while (!_rest.empty()) {
        const std::string_view line = takeLine();
        const size_t equals = line.find('=');
        if (equals == 0 || equals == std::string_view::npos)
            continue;
        name = line.substr(0, equals);
        value = line.substr(equals + 1);
        return true;
    }
    return false;
}

std::string_view KeyValueText::takeLine()
{
    // Passes over blank lines and the line feed that the previous call left in place. With only
    // line ends remaining, _rest becomes empty.
    _rest.remove_prefix(std::min(_rest.find_first_not_of("\r\n"), _rest.size()));
    const size_t lineFeed = _rest.find('\n');
    std::string_view line = _rest.substr(0, lineFeed);
    if (lineFeed != std::string_view::npos && line.ends_with('\r'))
        line.remove_suffix(1);
    _rest.remove_prefix(std::min(lineFeed, _rest.size()));
    return line;
}
