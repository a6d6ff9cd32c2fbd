// Numbers in texts: decimal and hexadecimal, the same in every locale.
#include <charconv>
#include <limits>
#include <type_traits>

#include "core/text/string_classes.h"
#include "core/text/string_convert.h"

namespace {

// -- writing ----------------------------------------------------------------------------------------------------------

template <class Unit, class Number>
void appendInBase(BasicString<Unit>& text, Number value, int base)
{
    Char8 digits[20]; // the longest: 2^64 - 1, and -2^63 with its sign
    // to_chars writes no terminating 0, so the count comes from the pointer it returns. Its error
    // code isn't looked at: 20 units hold every 64-bit number in base 10 or 16, while base 2 would
    // need up to 64.
    const int count = int(std::to_chars(std::begin(digits), std::end(digits), value, base).ptr - digits);
    if constexpr (IsChar8<Unit>)
        text.appendCharsN(digits, count);
    else
        text.appendAsciiN(digits, count);
}

template <class Unit, class Number>
BasicString<Unit> decimalText(Number value)
{
    BasicString<Unit> text;
    appendInBase(text, value, 10);
    return text;
}

// -- reading ----------------------------------------------------------------------------------------------------------

template <class Unit>
bool isDecimalDigit(Unit unit)
{
    return unit >= Unit('0') && unit <= Unit('9');
}

template <class Unit>
bool isSign(Unit unit)
{
    return unit == Unit('-') || unit == Unit('+');
}

template <class Unit>
bool isBlank(Unit unit)
{
    return unit == Unit(' ') || unit == Unit('\t');
}

// What follows a blank isn't looked at: "12 px" passes as 12, while "12px" fails with 12 read. A
// line break is no blank, so it fails too.
template <class Unit>
bool isEndOfNumber(Unit unit)
{
    return unit == 0 || isBlank(unit);
}

template <class Unit>
const Unit* skipBlanks(const Unit* text)
{
    while (isBlank(*text))
        ++text;
    return text;
}

// `value` holds the digits read even when the result is false; a number too large for it is left at the digit that
// would go too far.
template <class Unit, class Number>
bool parseDecimal(const Unit* text, Number& value)
{
    using Magnitude = std::make_unsigned_t<Number>;

    // Set first, so that a text without digits leaves 0 and not the caller's old value.
    value = 0;
    text = skipBlanks(text);
    // Noted before the sign is skipped. One sign is taken and a digit must follow at once: "--5"
    // and "- 5" fail.
    const bool isNegative = *text == Unit('-');
    if (isSign(*text))
        ++text;
    if (!isDecimalDigit(*text))
        return false;

    // The negative range reaches one further: for int32_t the limit is 2147483647, or 2147483648
    // behind a minus. The unsigned type holds both.
    const Magnitude largest = Magnitude(std::numeric_limits<Number>::max()) + isNegative;
    Magnitude magnitude = 0;
    for (; isDecimalDigit(*text); ++text) {
        const Magnitude digit = Magnitude(*text - Unit('0'));
        // Tested before multiplying, so that nothing overflows. With 214748364 read and a limit of
        // 2147483647, a 7 passes since (2147483647 - 7) / 10 is 214748364; an 8 makes that
        // 214748363 and is refused.
        if (magnitude > (largest - digit) / 10) {
            value = Number(magnitude);
            return false;
        }
        magnitude = magnitude * 10 + digit;
    }
    // Negated while unsigned, where wrapping is defined: 2147483648 keeps its bits and becomes the
    // lowest int32_t.
    value = Number(isNegative ? 0 - magnitude : magnitude);
    return isEndOfNumber(*text);
}

// The digits behind "0x". Other units between them don't count. All 32 bits may be used: flags are stored this way, and
// the topmost one comes back as a negative number.
template <class Unit>
bool parseHexadecimal(const Unit* digits, int32_t& value)
{
    uint32_t bits = 0;
    for (; *digits; ++digits) {
        const int digit = hexDigitValue(uint32_t(*digits));
        if (digit < 0)
            continue;
        // One more digit would shift set bits out at the top. Leading zeros don't use up the eight
        // digits, and "0x80000000" still passes, as 0x08000000 is held when its last digit comes.
        if (bits > UINT32_MAX >> 4) {
            value = int32_t(bits);
            return false;
        }
        bits = bits << 4 | uint32_t(digit);
    }
    value = int32_t(bits);
    return true;
}

const Char32* copyDigits(const Char32* text, String8& number)
{
    for (; isDecimalDigit(*text); ++text)
        number.append(static_cast<Char8>(*text));
    return text;
}

// Copies the well-formed start of `text` in the form that std::from_chars reads. True when that is the whole number.
bool copyFloatingNumber(const Char32* text, Char32 decimalPoint, String8& number)
{
    // std::from_chars accepts no leading plus, so a minus is copied and a plus is dropped.
    if (*text == U'-')
        number.append('-');
    if (isSign(*text))
        ++text;
    if (!isDecimalDigit(*text))
        return false;
    text = copyDigits(text, number);

    // The copy gets '.' whatever the text uses. With ',' as the decimal point, "1.5" stops at its
    // '.' and gives false with "1" copied.
    if (*text == decimalPoint) {
        if (!isDecimalDigit(text[1]))
            return false;
        number.append('.');
        text = copyDigits(text + 1, number);
    }
    if (*text == U'e' || *text == U'E') {
        ++text;
        const bool isNegative = *text == U'-';
        if (isSign(*text))
            ++text;
        // The 'e' is held back until a digit has been seen: "2e" leaves "2" in the copy, which
        // still reads as a number.
        if (!isDecimalDigit(*text))
            return false;
        number.appendChars(isNegative ? "e-" : "e");
        text = copyDigits(text, number);
    }
    return isEndOfNumber(*text);
}

// Gives -1 for a unit that is no digit in this base and for a value above INT32_MAX; a count of 0
// gives 0. As the value is at most INT32_MAX before each step, the 64-bit product can't overflow.
int parseDigits(const Char32* units, int count, int base)
{
    int64_t value = 0;
    for (int i = 0; i < count; ++i) {
        const int digit = hexDigitValue(units[i]);
        if (digit < 0 || digit >= base)
            return -1;
        value = value * base + digit;
        if (value > INT32_MAX)
            return -1;
    }
    return int(value);
}

} // namespace

template <class Unit>
BasicString<Unit> BasicString<Unit>::fromInt(int32_t value)
{
    return decimalText<Unit>(value);
}

template <class Unit>
BasicString<Unit> BasicString<Unit>::fromUInt(uint32_t value)
{
    return decimalText<Unit>(value);
}

template <class Unit>
BasicString<Unit> BasicString<Unit>::fromInt64(int64_t value)
{
    return decimalText<Unit>(value);
}

template <class Unit>
BasicString<Unit> BasicString<Unit>::fromUInt64(uint64_t value)
{
    return decimalText<Unit>(value);
}

template <class Unit>
void BasicString<Unit>::appendNumber(int64_t value)
{
    appendInBase(*this, value, 10);
}

template <class Unit>
void BasicString<Unit>::appendHexNumber(uint64_t value)
{
    appendInBase(*this, value, 16);
}

// Hexadecimal needs a lowercase "0x" without a sign. "0X1F" and "-0x1F" go to parseDecimal, which
// stops at the x and gives false with 0.
template <class Unit>
bool BasicString<Unit>::parseInt(int32_t& value) const requires IsWideChar<Unit>
{
    const Unit* text = skipBlanks(data());
    if (text[0] == Unit('0') && text[1] == Unit('x'))
        return parseHexadecimal(text + 2, value);
    return parseDecimal(text, value);
}

template <class Unit>
bool BasicString<Unit>::parseInt64(int64_t& value) const requires IsWideChar<Unit>
{
    return parseDecimal(data(), value);
}

// Even when the result is false, the value is the number that the text begins with: "1.5abc" gives
// 1.5. Without a leading digit it is 0.
template <class Unit>
bool BasicString<Unit>::parseDouble(double& value, Unit decimalPoint) const requires IsChar32<Unit>
{
    String8 number;
    number.reserve(length());
    const bool isWellFormed = copyFloatingNumber(skipBlanks(data()), decimalPoint, number);
    value = 0; // stays when the number is too large or too small for a double
    const std::from_chars_result result = std::from_chars(number.begin(), number.end(), value);
    return isWellFormed && result.ec == std::errc();
}

// The widths differ on a bad text: "12px" is 12 for String8 and String16, which keep the digits
// read, and 0 for String32. String8 doesn't know hexadecimal, so "0x10" is 0 there and 16 in the
// wide strings.
template <class Unit>
int32_t BasicString<Unit>::toInt() const
{
    int32_t value = 0;
    if constexpr (IsChar8<Unit>)
        parseDecimal(data(), value);
    else if (!parseInt(value) && IsChar32<Unit>)
        return 0;
    return value;
}

template <class Unit>
int64_t BasicString<Unit>::toInt64() const requires IsChar8<Unit>
{
    int64_t value = 0;
    parseDecimal(data(), value);
    return value;
}

template <class Unit>
double BasicString<Unit>::toDouble() const requires IsChar32<Unit>
{
    double value = 0;
    return parseDouble(value) ? value : 0;
}

// The members are defined in this .cpp, so other files link with the instantiations listed here; a
// new member needs its own line.
#define INSTANTIATE_FOR_ALL(String)                                                                                    \
    template String String::fromInt(int32_t);                                                                          \
    template String String::fromUInt(uint32_t);                                                                        \
    template String String::fromInt64(int64_t);                                                                        \
    template String String::fromUInt64(uint64_t);                                                                      \
    template void String::appendNumber(int64_t);                                                                       \
    template void String::appendHexNumber(uint64_t);                                                                   \
    template int32_t String::toInt() const;
INSTANTIATE_FOR_ALL(String8)
INSTANTIATE_FOR_ALL(String16)
INSTANTIATE_FOR_ALL(String32)

#define INSTANTIATE_FOR_WIDE(String)                                                                                   \
    template bool String::parseInt(int32_t&) const;                                                                    \
    template bool String::parseInt64(int64_t&) const;
INSTANTIATE_FOR_WIDE(String16)
INSTANTIATE_FOR_WIDE(String32)

template int64_t String8::toInt64() const;
template bool String32::parseDouble(double&, Char32) const;
template double String32::toDouble() const;

// Takes no blanks, sign or prefix. -1 can mark failure because a result is never negative;
// 0x7FFFFFFF is the largest value accepted.
int parseHexChars32(const Char32* units, int count)
{
    return parseDigits(units, count, 16);
}

int parseDecimalChars32(const Char32* units, int count)
{
    return parseDigits(units, count, 10);
}
