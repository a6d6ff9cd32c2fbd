// From bytes to characters: one decoder for each family of encodings that books come in.
// LVTextFileBase feeds it block by block; it keeps no state between calls, so a caller may decode any piece again.
#pragma once

#include <cstdint>

#include "core/basic_types.h"

enum class TextDecoderMode {
    Utf8 = 1,
    Utf16BE,
    Utf16LE,
    Utf32BE,
    Utf32LE,
    ByteTable,  // one byte a character; without a table the text counts as UTF-8
    Vietnamese, // the same, but a vowel and the mark of its tone are two bytes
    Gbk,
    EucJp,
    ShiftJis,
    Big5,
    EucKr,
    EucJis2004,
    ShiftJis2004,
};

class TextDecoder {
public:
    // By the name of a decoder or a code page, whatever the case of its letters; the names that the encoding detector
    // gives ("utf8", "koi8r") all belong to one. False, and nothing changed, when the name is unknown.
    bool select(const Char32* name);
    // Copies the characters of the bytes 0x80 to 0xFF and switches to ByteTable; null drops the table.
    void setByteTable(const Char32* table);

    TextDecoderMode mode() const { return _mode; }
    const Char32* byteTable() const { return _hasByteTable ? _byteChars + 0x80 : nullptr; }
    bool isWide() const; // UTF-16 or UTF-32

    struct Decoded {
        int bytesRead;
        int charsWritten;
    };
    // Decodes until the bytes end or the room is used up. A character whose bytes are not all there is left unread, so
    // a call with room for two characters or more that writes none has met the cut-off end of a text. When more bytes
    // follow than these, the last one may wait for them as well: they can change what it means.
    Decoded decode(const uint8_t* bytes, int byteCount, Char32* out, int room, bool moreFollows = false) const;

private:
    TextDecoderMode _mode = TextDecoderMode::ByteTable;
    bool _hasByteTable = false;
    Char32 _byteChars[256] = {}; // with a table: the character of every byte
};
