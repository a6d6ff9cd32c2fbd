// Property files: UTF-8 text behind a byte-order mark, one line an entry in the order of the names: name, "=", value,
// and a carriage return with a line feed. In a value "\0", "\n", "\r" and "\\" stand for a NUL, the two line ends and
// the backslash. On reading nothing is trimmed and there are no comments; a line without a name before its "=" is
// passed over.
//
// Packed properties: a block "PRPS" of the entry count and, for each entry, "n=", the name, "v=" and the value.

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "core/pack_buffer.h"
#include "core/properties/key_value_text.h"
#include "core/properties/properties.h"
#include "core/text/char_classes.h"
#include "core/text/string_convert.h"
#include "stream/stream.h"

namespace {

constexpr std::string_view kLineEnd = "\r\n";
constexpr std::string_view kEscapedBytes("\0\n\r\\", 4);
constexpr std::string_view kEscapeLetters = "0nr\\";

void appendEscaped(std::string& out, std::string_view value)
{
    for (char byte : value) {
        const size_t escape = kEscapedBytes.find(byte);
        if (escape == std::string_view::npos) {
            out += byte;
        } else {
            out += '\\';
            out += kEscapeLetters[escape];
        }
    }
}

// A backslash at the very end stands for a NUL.
std::string unescaped(std::string_view value)
{
    std::string result;
    result.reserve(value.size());
    for (size_t i = 0; i < value.size(); ++i) {
        char byte = value[i];
        if (byte == '\\') {
            byte = ++i < value.size() ? value[i] : '0';
            const size_t escape = kEscapeLetters.find(byte);
            if (escape != std::string_view::npos)
                byte = kEscapedBytes[escape];
        }
        result += byte;
    }
    return result;
}

} // namespace

bool ZRPropAccessor::readFromStream(LVStream* stream)
{
    KeyValueText text;
    if (!text.read(stream))
        return false;
    // In the store's own order each new entry goes to its end. Of equal names the last line counts.
    std::vector<std::pair<String8, std::string_view>> lines;
    for (std::string_view name, value; text.next(name, value);)
        lines.emplace_back(String8(name.data(), int(name.size())), value);
    std::stable_sort(lines.begin(), lines.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    for (const auto& [name, value] : lines)
        putText(name.data(), String32(unescaped(value).c_str()));
    return true;
}

bool ZRPropAccessor::writeToStream(LVStream* stream) const
{
    if (!stream || (stream->GetOpenMode() != OpenWrite && stream->GetOpenMode() != OpenReadWrite))
        return false;
    std::string text(kUtf8ByteOrderMark);
    for (int i = 0; i < entryCount(); ++i) {
        text += pathPrefix().view();
        text += nameAt(i);
        text += '=';
        appendEscaped(text, string32ToUtf8(valueAt(i)).view());
        text += kLineEnd;
    }
    return stream->WriteFully(text.data(), uint32_t(text.size())) == text.size();
}

void ZRPropAccessor::packInto(PackBuffer& buffer) const
{
    const int start = buffer.position();
    buffer.putMagic("PRPS").putInt32(entryCount());
    for (int i = 0; i < entryCount(); ++i) {
        buffer.putMagic("n=").putString8(String8(nameAt(i)));
        buffer.putMagic("v=").putString32(valueAt(i));
    }
    buffer.putCrc(buffer.position() - start);
}

bool ZRPropAccessor::unpackFrom(PackBuffer& buffer)
{
    removeAll();
    const int start = buffer.position();
    int32_t count = 0;
    if (!buffer.checkMagic("PRPS"))
        return false;
    buffer.getInt32(count);
    for (int32_t i = 0; i < count; ++i) {
        String8 name;
        String32 value;
        if (buffer.checkMagic("n="))
            buffer.getString8(name);
        if (!buffer.checkMagic("v="))
            return false;
        buffer.getString32(value);
        if (buffer.hasError())
            return false;
        putText(name.data(), value);
    }
    return buffer.checkCrc(buffer.position() - start);
}
