/*
 * Hashes a computed style, writes it as bytes and reads it back. The three jobs share one walk
 * over one list of member pointers, each with its own visitor, so they can't disagree about the
 * fields or their order. The hash closes the written form; reading computes it again from the
 * fields just filled and reports an error when the two differ.
 */
#include "style/style_record.h"

#include <tuple>
#include <type_traits>

#include "core/hash.h"
#include "core/pack_buffer.h"

// The binary form: the tag, the fields in the order of visitStoredFields, the hash. A code takes one byte, a length a
// byte for its unit and 32 bits for its value, a text 16 bits for its size and then its UTF-8.

namespace {

constexpr char kRecordTag[] = "ZRQSTYLE";

using P = StyleProperties;

// All of them, in the order in which they are stored.
// clang-format off
constexpr std::tuple kProperties{
    &P::display, &P::whiteSpace, &P::textAlign, &P::textAlignLast, &P::textDecoration, &P::textTransform,
    &P::verticalAlign, &P::fontFamily, &P::fontName, &P::fontSize, &P::fontStyle, &P::fontWeight, &P::fontFeatures,
    &P::textIndent, &P::lineHeight, &P::width, &P::height, &P::minWidth, &P::minHeight, &P::maxWidth, &P::maxHeight,
    &P::margin, &P::padding, &P::color, &P::backgroundColor, &P::letterSpacing, &P::pageBreakBefore, &P::pageBreakAfter,
    &P::pageBreakInside, &P::hyphenate, &P::listStyleType, &P::listStylePosition, &P::borderStyleTop,
    &P::borderStyleRight, &P::borderStyleBottom, &P::borderStyleLeft, &P::borderWidth, &P::borderColor,
    &P::backgroundImage, &P::backgroundRepeat, &P::backgroundPosition, &P::backgroundSize, &P::borderCollapse,
    &P::borderSpacing, &P::orphans, &P::widows, &P::floatSide, &P::clear, &P::direction, &P::visibility, &P::lineBreak,
    &P::wordBreak, &P::content, &P::zrHint};
// clang-format on

struct AnyValue {
    template <class T>
    operator T() const;
};

// Counts fields by trial: adds one more AnyValue to the braces until the aggregate no longer takes
// them. A struct of two fields accepts two values but not three, and so gives 2.
template <class Aggregate, class... Values>
consteval size_t fieldCount()
{
    if constexpr (requires { Aggregate{Values()..., AnyValue()}; })
        return fieldCount<Aggregate, Values..., AnyValue>();
    else
        return sizeof...(Values);
}
static_assert(std::tuple_size_v<decltype(kProperties)> == fieldCount<StyleProperties>(),
              "A property that is not in the list is lost when its book comes from the cache");

// Record is const for writing and hashing, but not for reading. The fold goes from left to right,
// so moving a property in the list changes the binary form.
template <class Record, class Visitor>
void visitStoredFields(Record& record, Visitor visit)
{
    visit(record.important);
    visit(record.importance);
    std::apply([&](auto... property) { (visit(record.*property), ...); }, kProperties);
}

template <class T>
concept Code = std::is_enum_v<T>;

struct FieldWriter {
    PackBuffer& buffer;

    // A code has to fit in a byte: 256 would be stored as 0, and the hash, which takes in the full
    // code, would no longer match on reading.
    void operator()(Code auto code) { buffer.putUInt8(uint8_t(code)); }
    void operator()(uint32_t word) { buffer.putUInt32(word); }
    void operator()(StyleLength length) { buffer.putUInt8(uint8_t(length.unit)).putInt32(length.value); }
    void operator()(const String8& text) { buffer.putString8(text); }
    void operator()(const String32& text) { buffer.putString32(text); }
    template <class T, size_t N>
    void operator()(const std::array<T, N>& fields)
    {
        for (const T& field : fields)
            (*this)(field);
    }
};

struct FieldReader {
    PackBuffer& buffer;

    template <Code T>
    void operator()(T& code)
    {
        uint8_t byte = uint8_t(code);
        buffer.getUInt8(byte);
        code = T(byte);
    }
    void operator()(uint32_t& word) { buffer.getUInt32(word); }
    void operator()(StyleLength& length)
    {
        (*this)(length.unit);
        buffer.getInt32(length.value);
    }
    void operator()(String8& text) { buffer.getString8(text); }
    void operator()(String32& text) { buffer.getString32(text); }
    template <class T, size_t N>
    void operator()(std::array<T, N>& fields)
    {
        for (T& field : fields)
            (*this)(field);
    }
};

struct FieldHasher {
    uint32_t& hash;

    void operator()(uint32_t word) { hash = mixHash(hash, word); }
    void operator()(Code auto code) { (*this)(uint32_t(code)); }
    // The value starts at bit 4, above the unit: unit 3 with value 5 gives 83. The arithmetic is
    // unsigned, so a negative value wraps instead of overflowing.
    void operator()(StyleLength length) { (*this)(uint32_t(length.unit) + uint32_t(length.value) * 16); }
    void operator()(const String8& text) { (*this)(text.hashCode()); }
    void operator()(const String32& text) { (*this)(text.hashCode()); }
    template <class T, size_t N>
    void operator()(const std::array<T, N>& fields)
    {
        for (const T& field : fields)
            (*this)(field);
    }
};

} // namespace

// Mixes straight into the cached field, which starts from 0. A style whose hash comes out as 0 is
// merely computed anew at each call.
uint32_t StyleRecord::computeHash() const
{
    if (hash == 0)
        visitStoredFields(*this, FieldHasher{hash});
    return hash;
}

// Leaves the hash out, so the answer is right even when a cached hash is out of date. The base's
// operator compares the properties alone, without reference count and pseudo-element styles.
bool StyleRecord::equals(const StyleRecord& other) const
{
    return important == other.important && importance == other.importance && StyleProperties::operator==(other);
}

bool StyleRecord::writeTo(PackBuffer& buffer) const
{
    buffer.putMagic(kRecordTag);
    visitStoredFields(*this, FieldWriter{buffer});
    buffer.putUInt32(computeHash());
    return !buffer.hasError();
}

bool StyleRecord::readFrom(PackBuffer& buffer)
{
    if (!buffer.checkMagic(kRecordTag))
        return false;
    visitStoredFields(*this, FieldReader{buffer});

    uint32_t storedHash = 0;
    buffer.getUInt32(storedHash);
    // Makes computeHash go over the fields just read; a hash cached before would be returned as it
    // is.
    hash = 0;
    if (storedHash != computeHash())
        buffer.setError();
    return !buffer.hasError();
}
