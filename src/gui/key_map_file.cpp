/*
 * Turns two text streams into accelerator tables. The definitions are read first, into a map from
 * names to numbers, which KeyMapReader then uses to resolve the bindings. It collects one section
 * at a time and hands the table over when the next section begins or the stream ends. For
 * definitions, keys and commands the number 0 means unknown.
 */
#include "gui/key_map_file.h"

#include <optional>
#include <string>

#include "core/log.h"
#include "core/text/char_classes.h"
#include "core/text/string_convert.h"
#include "gui/key_accelerators.h"
#include "stream/stream.h"

namespace {

using KeyDefinitionMap = LVBucketMap<String32, int>;

// The next line that is neither empty nor a comment.
bool readKeyMapLine(LVStream& stream, String32& line)
{
    // Bytes are gathered up to the line break and decoded only then, so a character of several
    // bytes isn't split. A carriage return before a line feed just yields an empty line, which is
    // skipped.
    std::string bytes;
    for (int byte = stream.GetByte(); byte >= 0; byte = stream.GetByte()) {
        if (byte != '\n' && byte != '\r') {
            bytes += char(byte);
            continue;
        }
        // Left in place, the mark would hide a '#' or '[' that begins the first line, or become
        // part of a name.
        if (bytes.starts_with(kUtf8ByteOrderMark))
            bytes.erase(0, kUtf8ByteOrderMark.size());
        if (!bytes.empty() && bytes.front() != '#') {
            line = utf8ToString32N(bytes.data(), int(bytes.size()));
            return true;
        }
        bytes.clear();
    }
    return false;
}

struct TextPair {
    String32 left;
    String32 right;
};

// At the first separator; nothing unless there is more than blanks on both sides.
std::optional<TextPair> splitTrimmed(const String32& text, Char32 separator)
{
    // Only the first separator counts, so KEY_EQUALS='=' still splits into the name and the quoted
    // character.
    const int at = text.findChar(separator);
    if (at <= 0)
        return std::nullopt;
    TextPair pair{text.substr(0, at), text.substr(at + 1)};
    pair.left.trim();
    pair.right.trim();
    if (pair.left.isEmpty() || pair.right.isEmpty())
        return std::nullopt;
    return pair;
}

// A number, a character, or a character between single quotes; 0 for everything else.
int parseKeyCode(const String32& text)
{
    // A leading digit, or one after a minus sign, makes it a number: 7 is 7, but '7' in quotes is
    // the character code 55. Empty text gives 0, which is how omitted flags and parameters are
    // read.
    const Char32 firstDigit = text[text[0] == '-' ? 1 : 0];
    if (firstDigit >= '0' && firstDigit <= '9')
        return text.toInt();
    if (text.length() == 1)
        return int(text[0]);
    if (text.length() == 3 && text[0] == '\'' && text[2] == '\'')
        return int(text[1]);
    return 0;
}

KeyDefinitionMap readDefinitions(LVStream& stream)
{
    KeyDefinitionMap definitions(256);
    for (String32 line; readKeyMapLine(stream, line);) {
        // The right side isn't looked up among the names read so far, and a value of 0 is rejected
        // like an unreadable one.
        const std::optional<TextPair> definition = splitTrimmed(line, '=');
        if (!definition)
            ZRLog::writeError("Invalid definition in line %s", string32ToUtf8(line).data());
        else if (const int value = parseKeyCode(definition->right))
            definitions.set(definition->left, value);
        else
            ZRLog::writeError("Unknown key definition in line %s", string32ToUtf8(line).data());
    }
    return definitions;
}

class KeyMapReader {
public:
    KeyMapReader(const KeyDefinitionMap& definitions, KeyAcceleratorTableList& tables)
        : _definitions(definitions), _tables(tables)
    {
    }

    void read(LVStream& stream)
    {
        for (String32 line; readKeyMapLine(stream, line);) {
            if (line[0] == '[')
                beginSection(line);
            else if (!_sectionName.isEmpty())
                readBinding(line);
        }
        endSection();
    }

private:
    void beginSection(const String32& line)
    {
        // The finished table must be stored before _sectionName changes, or it would end up under
        // the new name.
        endSection();
        const int closing = line.findChar(']');
        // In "[main]" the bracket is at 5, which leaves 4 characters from position 1. Without a
        // closing bracket the rest of the line is the name.
        _sectionName = String32(line.data() + 1, (closing < 0 ? line.length() : closing) - 1);
    }

    void endSection()
    {
        // A section without bindings stores nothing. The exchange leaves an empty table for the
        // next section.
        if (_table.count() > 0)
            _tables.set(_sectionName, LVRef<KeyAcceleratorTable>(new KeyAcceleratorTable(std::exchange(_table, {}))));
    }

    void readBinding(const String32& line)
    {
        const std::optional<TextPair> sides = splitTrimmed(line, '=');
        if (!sides)
            return;
        // KEY_NEXT,1=PAGE_FORWARD,10 gives KEY_NEXT with 1 and PAGE_FORWARD with 10. A side
        // without a comma goes whole to the left, with nothing on the right.
        const TextPair key = splitTrimmed(sides->left, ',').value_or(TextPair{sides->left, {}});
        const TextPair command = splitTrimmed(sides->right, ',').value_or(TextPair{sides->right, {}});
        // Flags and parameter aren't tested, because 0 is an ordinary value for them.
        if (isKnown("key", key.left, line) && isKnown("command", command.left, line))
            _table.add(valueOf(key.left), valueOf(key.right), valueOf(command.left), valueOf(command.right));
    }

    bool isKnown(const char* kind, const String32& text, const String32& line) const
    {
        if (valueOf(text) != 0)
            return true;
        ZRLog::writeError("unknown %s definition %s in line %s", kind, string32ToUtf8(text).data(),
                          string32ToUtf8(line).data());
        return false;
    }

    int valueOf(const String32& text) const
    {
        const int code = parseKeyCode(text);
        // Literals go before names, so a definition can't give a single letter another meaning.
        return code != 0 ? code : _definitions.get(text, 0);
    }

    const KeyDefinitionMap& _definitions;
    KeyAcceleratorTableList& _tables;
    String32 _sectionName; // empty outside a section
    KeyAcceleratorTable _table;
};

} // namespace

void readKeyMapFiles(LVStream& definitions, LVStream& map, KeyAcceleratorTableList& tables)
{
    const KeyDefinitionMap names = readDefinitions(definitions);
    // Without definitions the map isn't read and the tables stay as they were, even if it binds
    // plain numbers.
    if (names.count() == 0) {
        ZRLog::writeError("No definitions read from defFile");
        return;
    }
    KeyMapReader(names, tables).read(map);
}
