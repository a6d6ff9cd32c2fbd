// The text of a file of name=value lines: property files and language files.
// Lines end with a line feed, alone or behind a carriage return. The first "=" ends the name; nothing is trimmed,
// nothing is a comment, and lines without a name are passed over. A NUL ends the text.
#pragma once

#include <string>
#include <string_view>

class LVStream;

class KeyValueText {
public:
    // From where the stream stands to its end; false when nothing is there or it isn't open for reading.
    bool read(LVStream* stream);

    // The next entry; false at the end. The views are good as long as this object.
    bool next(std::string_view& name, std::string_view& value);

private:
    std::string_view takeLine();

    std::string _bytes;
    std::string_view _rest;
};
