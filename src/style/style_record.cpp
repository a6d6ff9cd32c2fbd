#include "style/style_record.h"

#include <type_traits>

#include "core/hash.h"
#include "core/pack_buffer.h"

// The binary form: the tag, the fields in the order of visitStoredFields, the hash. A code takes one byte, a length a
// byte for its unit and 32 bits for its value, a text 16 bits for its size and then its UTF-8.

namespace {

constexpr char kRecordTag[] = "ZRQSTYLE";

template <class Record, class Visitor>
void visitStoredFields(Record& s, Visitor visit)
{
    const auto fields = [&](auto&... field) { (visit(field), ...); };
    fields(s.important, s.importance);
    fields(s.display, s.whiteSpace, s.textAlign, s.textAlignLast, s.textDecoration, s.textTransform, s.verticalAlign);
    fields(s.fontFamily, s.fontName, s.fontSize, s.fontStyle, s.fontWeight, s.fontFeatures, s.textIndent, s.lineHeight);
    fields(s.width, s.height, s.minWidth, s.minHeight, s.maxWidth, s.maxHeight, s.margin, s.padding);
    fields(s.color, s.backgroundColor, s.letterSpacing);
    fields(s.pageBreakBefore, s.pageBreakAfter, s.pageBreakInside, s.hyphenate, s.listStyleType, s.listStylePosition);
    fields(s.borderStyleTop, s.borderStyleRight, s.borderStyleBottom, s.borderStyleLeft, s.borderWidth, s.borderColor);
    fields(s.backgroundImage, s.backgroundRepeat, s.backgroundPosition, s.backgroundSize);
    fields(s.borderCollapse, s.borderSpacing, s.orphans, s.widows, s.floatSide, s.clear, s.direction, s.visibility);
    fields(s.lineBreak, s.wordBreak, s.content, s.zrHint);
}

template <class T>
concept Code = std::is_enum_v<T>;

struct FieldWriter {
    PackBuffer& buffer;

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

class HashFold {
public:
    template <class... Terms>
    void add(const Terms&... terms)
    {
        (fold(terms), ...);
    }
    uint32_t value() const { return _hash; }

private:
    void fold(uint32_t term) { _hash = mixHash(_hash, term); }
    void fold(Code auto code) { fold(uint32_t(code)); }
    void fold(StyleLength length) { fold(uint32_t(length.unit) + uint32_t(length.value) * 16); }
    template <class T, size_t N>
    void fold(const std::array<T, N>& terms)
    {
        for (const T& term : terms)
            fold(term);
    }

    uint32_t _hash = 0;
};

} // namespace

// Stored with each record: the terms and their order belong to the file format.
uint32_t StyleRecord::computeHash() const
{
    if (hash != 0)
        return hash;

    const uint32_t pageBreaks =
        uint32_t(pageBreakInside) << 8 | uint32_t(pageBreakAfter) << 4 | uint32_t(pageBreakBefore);
    HashFold fold;
    fold.add(important, importance, display, whiteSpace, textAlign, textAlignLast, textDecoration, textTransform);
    fold.add(hyphenate, listStyleType, letterSpacing, listStylePosition, pageBreaks, verticalAlign);
    fold.add(fontSize.unit, uint32_t(fontSize.value), fontStyle, fontWeight, fontFeatures, lineHeight);
    fold.add(color, backgroundColor, width, height, minWidth, minHeight, maxWidth, maxHeight, textIndent);
    fold.add(margin, padding, borderStyleTop, borderStyleRight, borderStyleBottom, borderStyleLeft);
    fold.add(borderWidth, borderColor, backgroundRepeat, backgroundPosition, backgroundSize, fontFamily);
    fold.add(borderCollapse, borderSpacing, orphans, widows, floatSide, clear, direction, visibility);
    fold.add(lineBreak, wordBreak, zrHint, fontName.hashCode() + backgroundImage.hashCode() + content.hashCode());
    hash = fold.value();
    return hash;
}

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
    hash = 0;
    if (storedHash != computeHash())
        buffer.setError();
    return !buffer.hasError();
}
