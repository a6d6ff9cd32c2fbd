// The operations that stores and views share: typed values on top of named texts.

#include <algorithm>
#include <cstdio>
#include <initializer_list>

#include "core/properties/properties.h"
#include "core/text/string_convert.h"

namespace {

bool isOneOf(const String32& text, std::initializer_list<const Char8*> words)
{
    for (const Char8* word : words) {
        if (text == word)
            return true;
    }
    return false;
}

// The buffer must hold the longest text, or snprintf cuts it short. That is a rectangle of four
// numbers with 11 characters each, such as -2147483648: 44, and 5 for braces and commas, make 49
// and the closing NUL.
String32 formatted(const char* format, auto... values)
{
    char text[64];
    snprintf(text, sizeof text, format, values...);
    return String32(text);
}

} // namespace

// Replaces all entries with those of `other`, which must not be null. A view as the source gives
// its names without their prefix, and a view as the target puts its own prefix before them and
// clears only its own entries.
void ZRPropAccessor::assignFrom(const PropsHandle& other)
{
    const PropsHandle source = other->cloneAll(); // `other` may be this store, or a view of it
    removeAll();
    for (int i = 0; i < source->entryCount(); ++i)
        putText(source->nameAt(i), source->valueAt(i));
}

// -- texts ------------------------------------------------------------------------------------------------------------

String32 ZRPropAccessor::textOr(const Char8* name, const Char8* utf8Default) const
{
    String32 value;
    // The default stands in only for an absent name; a value that is there but empty is returned
    // as it is.
    return lookupText(name, value) ? value : String32(utf8Default);
}

void ZRPropAccessor::putTextIfAbsent(const Char8* name, const String32& value)
{
    // Here the name alone counts: a value that is present stays, whatever its text.
    // putBoolIfAbsent and putColorIfAbsent differ, as they ask whether the text can be read.
    if (!contains(name))
        putText(name, value);
}

void ZRPropAccessor::putTextIfAbsent8(const Char8* name, const Char8* utf8Text)
{
    if (!contains(name))
        putText(name, String32(utf8Text));
}

void ZRPropAccessor::putUtf8Text(const Char8* name, const String8& utf8Text)
{
    putText(name, utf8String8ToString32(utf8Text));
}

void ZRPropAccessor::putCharsText(const Char8* name, const Char8* utf8Text)
{
    putText(name, String32(utf8Text));
}

// -- integers ---------------------------------------------------------------------------------------------------------

bool ZRPropAccessor::lookupInt(const Char8* name, int& out) const
{
    String32 text;
    // Parsed into a local, so that a text which is no number can't disturb `out`. intOr relies on
    // this.
    int value = 0;
    if (!lookupText(name, text) || !text.parseInt(value))
        return false;
    out = value;
    return true;
}

int ZRPropAccessor::intOr(const Char8* name, int defaultValue) const
{
    // The parameter is the caller's default in a copy of its own. A successful lookup overwrites
    // it and a failed one leaves it, so the result of the call needn't be checked.
    lookupInt(name, defaultValue);
    return defaultValue;
}

void ZRPropAccessor::putInt(const Char8* name, int value)
{
    putText(name, String32::fromInt(value));
}

void ZRPropAccessor::putIntIfAbsent(const Char8* name, int value)
{
    if (!contains(name))
        putInt(name, value);
}

void ZRPropAccessor::putHex(const Char8* name, int value)
{
    // As unsigned, a negative number shows its bit pattern: -1 is stored as "0xFFFFFFFF".
    putText(name, formatted("0x%08X", unsigned(value)));
}

void ZRPropAccessor::putHexIfAbsent(const Char8* name, int value)
{
    if (!contains(name))
        putHex(name, value);
}

bool ZRPropAccessor::lookupInt64(const Char8* name, int64_t& out) const
{
    String32 text;
    int64_t value = 0;
    if (!lookupText(name, text) || !text.parseInt64(value))
        return false;
    out = value;
    return true;
}

int64_t ZRPropAccessor::int64Or(const Char8* name, int64_t defaultValue) const
{
    lookupInt64(name, defaultValue);
    return defaultValue;
}

void ZRPropAccessor::putInt64(const Char8* name, int64_t value)
{
    putText(name, String32::fromInt64(value));
}

// -- booleans ---------------------------------------------------------------------------------------------------------

bool ZRPropAccessor::lookupBool(const Char8* name, bool& out) const
{
    String32 text;
    if (!lookupText(name, text))
        return false;
    const bool isTrue = isOneOf(text, {"true", "TRUE", "yes", "YES", "1"});
    // A text in neither list is no boolean: the lookup fails and the caller's default holds,
    // rather than false.
    if (!isTrue && !isOneOf(text, {"false", "FALSE", "no", "NO", "0"}))
        return false;
    out = isTrue;
    return true;
}

bool ZRPropAccessor::boolOr(const Char8* name, bool defaultValue) const
{
    lookupBool(name, defaultValue);
    return defaultValue;
}

void ZRPropAccessor::putBool(const Char8* name, bool value)
{
    // Both texts must stay in the word lists of lookupBool, which reads them back.
    putText(name, String32(value ? "1" : "0"));
}

void ZRPropAccessor::putBoolIfAbsent(const Char8* name, bool value)
{
    // Never read; only whether the lookup succeeds decides.
    bool present;
    if (!lookupBool(name, present))
        putBool(name, value);
}

// -- colours ----------------------------------------------------------------------------------------------------------

bool parseHexColorText(const String32& text, uint32_t& out)
{
    // The number of characters to pass over; 0 means that neither prefix is there.
    const int start = text.startsWithAscii("#") ? 1 : text.startsWithAscii("0x") ? 2 : 0;
    if (start == 0)
        return false;
    uint32_t value = 0;
    for (int i = start; i < text.length(); ++i) {
        const int digit = hexDigitValue(text[i]);
        if (digit < 0)
            return false;
        // Each digit moves the earlier ones up by four bits: "#1f" gives 1, then 1 * 16 + 15 = 31.
        // Eight digits fill the value, and a ninth pushes the first one out.
        value = value << 4 | uint32_t(digit);
    }
    // Set only after the last digit has passed, since lookupColor hands its caller's variable
    // straight in.
    out = value;
    return true;
}

bool ZRPropAccessor::lookupColor(const Char8* name, Color32& out) const
{
    String32 text;
    return lookupText(name, text) && parseHexColorText(text, out);
}

Color32 ZRPropAccessor::colorOr(const Char8* name, Color32 defaultValue) const
{
    lookupColor(name, defaultValue);
    return defaultValue;
}

void ZRPropAccessor::putColor(const Char8* name, Color32 value)
{
    // Six digits are the least, not the most: 0xff comes out as "#0000ff", and 0x80ff0000 as
    // "#80ff0000". parseHexColorText reads both back.
    putText(name, formatted("#%06x", unsigned(value)));
}

void ZRPropAccessor::putColorIfAbsent(const Char8* name, Color32 value)
{
    Color32 present;
    if (!lookupColor(name, present))
        putColor(name, value);
}

// -- rectangles and points --------------------------------------------------------------------------------------------

bool ZRPropAccessor::lookupRect(const Char8* name, Rect& out) const
{
    String32 text;
    // sscanf fills the fields as it goes: "{1,2}" would set left and top before the count of 2
    // shows that the text is no rectangle. The local keeps such halves away from `out`.
    Rect value;
    if (!lookupText(name, text) ||
        sscanf(string32ToUtf8(text).data(), "{%d,%d,%d,%d}", &value.left, &value.top, &value.right, &value.bottom) != 4)
        return false;
    out = value;
    return true;
}

Rect ZRPropAccessor::rectOr(const Char8* name, const Rect& defaultValue) const
{
    // The default comes by reference to const, so the lookup needs a copy to write over.
    Rect value(defaultValue);
    lookupRect(name, value);
    return value;
}

void ZRPropAccessor::putRect(const Char8* name, const Rect& value)
{
    putText(name, formatted("{%d,%d,%d,%d}", value.left, value.top, value.right, value.bottom));
}

bool ZRPropAccessor::lookupPoint(const Char8* name, Point& out) const
{
    String32 text;
    Point value;
    if (!lookupText(name, text) || sscanf(string32ToUtf8(text).data(), "{%d,%d}", &value.x, &value.y) != 2)
        return false;
    out = value;
    return true;
}

Point ZRPropAccessor::pointOr(const Char8* name, const Point& defaultValue) const
{
    Point value(defaultValue);
    lookupPoint(name, value);
    return value;
}

void ZRPropAccessor::putPoint(const Char8* name, const Point& value)
{
    putText(name, formatted("{%d,%d}", value.x, value.y));
}

// -- keeping values valid ---------------------------------------------------------------------------------------------

void ZRPropAccessor::restrictToTexts(const Char8* name, const Char8* const texts[])
{
    // The list needs at least one text before its null, because texts[0] is stored when the name
    // is absent or its value matches none.
    String32 value;
    if (lookupText(name, value)) {
        for (const Char8* const* text = texts; *text; ++text) {
            if (value == String32(*text))
                return;
        }
    }
    putCharsText(name, texts[0]);
}

void ZRPropAccessor::restrictToInts(const Char8* name, const int values[], int count, int defaultIndex)
{
    String32 value;
    if (lookupText(name, value)) {
        for (int i = 0; i < count; ++i) {
            // Texts are compared, not numbers: a stored "+7" doesn't match 7 and is replaced by
            // the default.
            if (value == String32::fromInt(values[i]))
                return;
        }
    }
    // An index outside the list is moved to its nearer end: with three values, 5 picks the last
    // and -1 the first. `count` must be at least 1, as std::clamp needs a lower bound that isn't
    // above the upper one.
    putInt(name, values[std::clamp(defaultIndex, 0, count - 1)]);
}

// With the limits 0 and 10, -3 becomes 0, 12 becomes 10, and 5 isn't written again. An absent name
// or a text that is no number gets the default just as it is passed, so the caller has to choose
// one within the limits.
void ZRPropAccessor::clampInt(const Char8* name, int min, int max, int defaultValue)
{
    int value = 0;
    if (!lookupInt(name, value))
        putInt(name, defaultValue);
    else if (value < min)
        putInt(name, min);
    else if (value >= max)
        putInt(name, max);
}
