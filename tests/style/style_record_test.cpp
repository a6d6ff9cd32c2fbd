/*
 * Checks that comparison, hash and stored form of a StyleRecord cover the same fields, and that
 * damaged data is refused. changesOfEachField() lists the changes; each is made to a fresh record,
 * which is then compared, hashed, written by bytesOf() and restored by read(). Other tests fix the
 * positions of some stored bytes and try cut data, altered data and a buffer that is too small. A
 * field that is added to the record needs a change in that list, or the first test says nothing
 * about it.
 */
#include "style/style_record.h"

#include <gtest/gtest.h>

#include <functional>
#include <set>

#include "core/pack_buffer.h"

namespace {

// Being negative and too large for one byte, it shows a sign or a higher byte that gets lost in
// storing.
constexpr StyleLength kEm{StyleLengthUnit::em, -384};

using Change = std::function<void(StyleRecord&)>;

// One change for every stored field.
std::vector<Change> changesOfEachField()
{
    using P = StyleProperties;
    std::vector<Change> changes;
    // The 2 is cast to each field's own type. It must not be the default of any field listed, or
    // the changed record would still equal a plain one. Fields are captured by value because the
    // changes run after these lambdas are gone.
    const auto codes = [&](auto... field) {
        (changes.push_back([field](StyleRecord& s) { s.*field = std::decay_t<decltype(s.*field)>(2); }), ...);
    };
    const auto lengths = [&](auto... field) { (changes.push_back([field](StyleRecord& s) { s.*field = kEm; }), ...); };
    const auto sides = [&](auto field, size_t count) {
        // Each side gets a change of its own, so a side that is left out or mixed up with another
        // is noticed.
        for (size_t i = 0; i < count; ++i)
            changes.push_back([field, i](StyleRecord& s) { (s.*field)[i] = kEm; });
    };
    codes(&P::display, &P::whiteSpace, &P::textAlign, &P::textAlignLast, &P::textDecoration, &P::textTransform,
          &P::fontFamily, &P::fontStyle, &P::fontWeight, &P::pageBreakBefore, &P::pageBreakAfter, &P::pageBreakInside,
          &P::hyphenate, &P::listStyleType, &P::listStylePosition, &P::borderStyleTop, &P::borderStyleBottom,
          &P::borderStyleRight, &P::borderStyleLeft, &P::backgroundRepeat, &P::backgroundPosition, &P::borderCollapse,
          &P::orphans, &P::widows, &P::floatSide, &P::clear, &P::direction, &P::visibility, &P::lineBreak,
          &P::wordBreak);
    lengths(&P::verticalAlign, &P::fontSize, &P::fontFeatures, &P::textIndent, &P::lineHeight, &P::width, &P::height,
            &P::minWidth, &P::minHeight, &P::maxWidth, &P::maxHeight, &P::color, &P::backgroundColor, &P::letterSpacing,
            &P::zrHint);
    for (const auto field : {&P::margin, &P::padding, &P::borderWidth, &P::borderColor})
        sides(field, 4);
    for (const auto field : {&P::backgroundSize, &P::borderSpacing})
        sides(field, 2);
    for (size_t word = 0; word < 3; ++word) {
        changes.push_back([word](StyleRecord& s) { s.important[word] = 1; });
        changes.push_back([word](StyleRecord& s) { s.importance[word] = 1; });
    }
    changes.push_back([](StyleRecord& s) { s.fontName = "\"Literata\""; });
    changes.push_back([](StyleRecord& s) { s.backgroundImage = "images/paper.png"; });
    // The text holds a control character and one beyond ASCII, and both must survive the storing.
    changes.push_back([](StyleRecord& s) { s.content = U"s\x02«"; });
    return changes;
}

std::vector<uint8_t> bytesOf(const StyleRecord& record)
{
    // Starts with 16 bytes and has to grow, since a record takes more than 200.
    PackBuffer buffer(16, true);
    EXPECT_TRUE(record.writeTo(buffer));
    return {buffer.data(), buffer.data() + buffer.position()};
}

bool read(std::vector<uint8_t> bytes, StyleRecord& record)
{
    PackBuffer buffer(bytes.data(), int(bytes.size()));
    return record.readFrom(buffer);
}

TEST(StyleRecordTest, EveryFieldIsComparedHashedAndStored)
{
    const StyleRecord plain;
    std::set<uint32_t> hashes{plain.computeHash()};
    for (const Change& change : changesOfEachField()) {
        // Names the change that failed: the set starts with the plain record's hash and gains one
        // per change, so the first change shows as 1.
        SCOPED_TRACE(hashes.size());
        StyleRecord changed;
        change(changed);
        EXPECT_FALSE(changed.equals(plain));
        // The hash must differ from those of all earlier changes too, so the same value in two
        // different fields, such as two border sides, may not hash alike.
        EXPECT_TRUE(hashes.insert(changed.computeHash()).second);

        StyleRecord restored;
        ASSERT_TRUE(read(bytesOf(changed), restored));
        EXPECT_TRUE(restored.equals(changed));
    }
}

TEST(StyleRecordTest, WorkingFieldsDoNotCount)
{
    // These two fields are left out of both the comparison and the stored bytes, so setting them
    // must change neither.
    StyleRecord working;
    working.pseudoFlags = kPseudoDisplayReset;
    working.beforeStyle = std::make_unique<StyleRecord>();
    EXPECT_TRUE(working.equals(StyleRecord()));
    EXPECT_EQ(bytesOf(working), bytesOf(StyleRecord()));
}

TEST(StyleRecordTest, KeepsTheLayoutOfCacheFiles)
{
    StyleRecord record;
    record.borderStyleRight = BorderStyle::Dashed;
    record.margin[kSideLeft] = {StyleLengthUnit::em, 0x0102};
    const std::vector<uint8_t> bytes = bytesOf(record);
    const auto part = [&](int start, int count) { return std::vector<int>(&bytes[start], &bytes[start] + count); };

    // Checked first because part() reads without looking at the length.
    ASSERT_GE(bytes.size(), 247u);
    EXPECT_EQ(std::string(bytes.begin(), bytes.begin() + 8), "ZRQSTYLE");
    EXPECT_EQ(part(32, 11), (std::vector{3, 0, 0, 0, 0, 0, 1, 1, 0, 0, 0})); // inline, on the baseline
    // A length takes five bytes: the unit, which is 8 for em, then the value with its lowest byte
    // first, so 0x0102 is stored as 2, 1, 0, 0.
    EXPECT_EQ(part(98, 5), (std::vector{8, 2, 1, 0, 0}));                    // the left margin
    // Only the right side was set, and its 2 stands second.
    EXPECT_EQ(part(159, 4), (std::vector{8, 2, 8, 8}));                      // border styles, clockwise
}

TEST(StyleRecordTest, RefusesEveryCutAndEveryDamagedByte)
{
    const std::vector<uint8_t> bytes = bytesOf(StyleRecord());
    for (size_t i = 0; i < bytes.size(); ++i) {
        StyleRecord cut;
        // Tries every length from no bytes at all to one byte short of the whole.
        EXPECT_FALSE(read({bytes.begin(), bytes.begin() + ptrdiff_t(i)}, cut)) << i;

        std::vector<uint8_t> changed = bytes;
        // One flipped bit must be noticed wherever it falls, in the contents as much as in the
        // header.
        changed[i] ^= 1;
        StyleRecord damaged;
        EXPECT_FALSE(read(changed, damaged)) << i;
    }
}

TEST(StyleRecordTest, WritingIntoAFullBufferFails)
{
    // This buffer may not grow, and 100 bytes are too few for a record, so the write has to report
    // failure.
    PackBuffer buffer(100, false);
    EXPECT_FALSE(StyleRecord().writeTo(buffer));
}

} // namespace
