// Which encoding, and most likely which language, a text is in that does not say so: byte-order marks, a UTF-8 test,
// then the statistics of its letters. LVTextFileBase asks once for every text, with the first 128 KiB.
#pragma once

#include "core/text/string_classes.h"

struct DetectedEncoding {
    String8 codePage; // a name that TextDecoder::select() knows
    String8 language; // empty when the text declares its encoding
};

// Always finds something. What markup declares replaces the detected code page where that is plausible.
bool autodetectCodePage(const uint8_t* bytes, int length, DetectedEncoding& found, bool isMarkup);

// Unicode: a byte-order mark, UTF-16 without one, or valid UTF-8 (plain ASCII is). False leaves `found` unchanged.
bool detectByteOrderMark(const uint8_t* bytes, int length, DetectedEncoding& found);

bool isValidUtf8(const uint8_t* bytes, int length); // but for a little damage

// What an XML declaration or an HTML meta element says. False leaves `codePage` unchanged.
bool parseDeclaredEncoding(const uint8_t* bytes, int length, String8& codePage);

// What the characters outside ASCII tell of a text; None without any.
enum class Utf8Evidence { None, For, Against };
Utf8Evidence findUtf8Evidence(const uint8_t* bytes, int length);

// Whether a text that declares this encoding, in words that could be read byte by byte, can be in it. Converted texts
// often keep the declaration of their former encoding.
bool isPlausibleDeclaration(const Char32* name, Utf8Evidence evidence);
