/*
 * Cleans up text taken from documents and links: decodes percent escapes, drops soft hyphens and
 * collapses white space. The first two return the text as it is when there is nothing to change,
 * and the last works inside the caller's buffer.
 */
#include "core/text/text_tools.h"

#include <algorithm>

#include "core/text/char_classes.h"
#include "core/text/string_convert.h"

// The second digit is read only behind a valid first one, so a '%' at the end stops at the
// terminating 0. "%2F" gives 2 * 16 + 15 = 47.
int hexPairValue(const Char32* percentSign)
{
    const int high = hexDigitValue(percentSign[1]);
    const int low = high < 0 ? -1 : hexDigitValue(percentSign[2]);
    return low < 0 ? 0 : high * 16 + low;
}

String32 percentDecode(const String32& text)
{
    const Char32* units = text.data();
    const auto isEscape = [units](int i) { return units[i] == '%' && hexPairValue(units + i) != 0; };

    // Runs without an escape become UTF-8 in one piece each.
    String8 bytes;
    int runStart = 0;
    for (int i = 0; i < text.length(); ++i) {
        if (!isEscape(i))
            continue;
        bytes += chars32ToUtf8(units + runStart, i - runStart);
        bytes += Char8(hexPairValue(units + i));
        // Together with the loop's own step this passes all three units of the escape.
        i += 2;
        runStart = i + 1;
    }
    // An escape sets runStart to 3 or more, so 0 means that none was found.
    if (runStart == 0)
        return text;
    bytes += chars32ToUtf8(units + runStart, text.length() - runStart);
    return utf8String8ToString32(bytes);
}

String32 dropSoftHyphens(const String32& text)
{
    if (text.findChar(kSoftHyphen) < 0)
        return text;
    String32 result(text);
    Char32* units = result.mutableData();
    result.truncate(int(std::remove(units, units + result.length(), kSoftHyphen) - units));
    return result;
}

// At most one unit is written for each one read, so writing never overtakes reading and the same
// buffer can serve for both.
int compactSpacesChars32(Char32* text, int length, bool keepLeading, bool keepTrailing, bool joinHyphen)
{
    enum { AtStart, AfterSpace, AfterText } state = AtStart;
    int written = 0;
    for (int i = 0; i < length; ++i) {
        const Char32 unit = text[i];
        const bool isLineEnd = unit == '\n' || unit == '\r';
        if (!isLineEnd && unit != ' ' && unit != '\t') {
            text[written++] = unit;
            state = AfterText;
            continue;
        }
        if (state == AfterText) {
            const bool isBrokenWord = written >= 2 && text[written - 1] == '-' && isAlphaChar(text[written - 2]);
            if (isLineEnd && joinHyphen && isBrokenWord)
                --written;
            if (keepTrailing || text[i + 1] != 0)
                text[written++] = ' ';
        } else if (state == AtStart && keepLeading) {
            text[written++] = ' ';
        }
        state = AfterSpace;
    }
    return written;
}
