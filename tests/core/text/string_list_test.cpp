#include "core/text/string_list.h"

#include <gtest/gtest.h>

#include "core/pack_buffer.h"
#include "core/text/indexed_list.h"
#include "core/text/string_convert.h"

namespace {

// The items, each followed by a "|".
template <class List>
std::string joined(const List& list)
{
    std::string text;
    for (const auto& item : list) {
        if constexpr (std::is_same_v<decltype(item), const String8&>)
            text += item.data();
        else
            text += string32ToUtf8(item).data();
        text += '|';
    }
    return text;
}

} // namespace

TEST(StringList, AddsInsertsAndRemoves)
{
    String32List list;
    for (int i = 0; i < 66; ++i)
        EXPECT_EQ(i, list.add(String32::fromInt(i)));
    EXPECT_EQ(130, list.capacity());
    list.removeRange(3, 63);
    list.insertAt(1, String32(U"x"));
    list.insertAt(-1, String32(U"end"));
    EXPECT_EQ("0|x|1|2|end|", joined(list));
    list.removeRange(3, 3);
    EXPECT_EQ(5, list.count());
    list.add(list[0]);
    EXPECT_TRUE(list.contains(String32(U"end")));
    list.removeRange(0, 6);
    EXPECT_EQ(0, list.capacity());
}

TEST(StringList, SortsByCodePoints)
{
    String32List list;
    for (const Char32* text : {U"é", U"a", U"B", U"ab"})
        list.add(String32(text));
    list.sort();
    EXPECT_EQ("B|a|ab|é|", joined(list));
    list.sortWith([](const String32& a, const String32& b) { return b.length() - a.length(); });
    EXPECT_EQ("ab|B|a|é|", joined(list));
}

TEST(StringList, Splits)
{
    enum Kind { ByString, ByChar, Trimmed };
    struct {
        Kind kind;
        const char* text;
        const char* separator;
        bool compact;
        const char* parts;
    } const cases[] = {
        {ByString, "a,b,", ",", false, "a|b|"},
        {ByString, "a,,b", ",", false, "a||b|"},
        {ByString, "", ",", false, ""},
        {ByChar, "a,b,", ",", false, "a|b||"},
        {ByChar, " a , , b ", ",", true, "a|b|"},
        {ByChar, "", ",", false, "|"},
        {ByChar, "", ",", true, ""},
        {Trimmed, "a--b", "--", false, "a|b|"},
        {Trimmed, "a--", "--", false, "a||"},
        {Trimmed, "a--", "--", true, "a|"},
        {Trimmed, "a-", "--", false, "a|"},
        {Trimmed, "a--b-", "--", false, "a|b|"},
        {Trimmed, " ab ", "--", true, "ab|"},
        {Trimmed, "", "--", true, "|"},
    };
    for (const auto& c : cases) {
        String32List list;
        const String32 text(c.text), separator(c.separator);
        if (c.kind == ByString)
            list.splitByString(text, separator);
        else if (c.kind == ByChar)
            list.splitByChar(text, separator[0], c.compact);
        else
            list.splitByStringTrimmed(text, separator, c.compact);
        EXPECT_EQ(c.parts, joined(list)) << c.kind << " \"" << c.text << '"';
    }
}

TEST(StringList, BytesAreComparedAndHashed)
{
    String8List a, b;
    a.splitByString(String8("x;y"), String8(";"));
    b.add(String8("x"));
    EXPECT_TRUE(a.differs(b));
    b.add(String8("y"));
    EXPECT_TRUE(a.equals(b));
    EXPECT_EQ(a.hashCode(), b.hashCode());
}

TEST(IndexedList, KeepsEachTextOnce)
{
    String32IndexedList list(32);
    for (int i = 0; i < 1000; ++i)
        EXPECT_EQ(i, list.add(String32::fromInt(i * 7).data()));
    EXPECT_EQ(500, list.add(U"3500"));
    EXPECT_EQ(999, list.find(U"6993"));
    EXPECT_EQ(String32(U"3500"), list[500]);
    EXPECT_EQ(-1, list.find(U"none"));
    EXPECT_GE(list.bucketCount(), 2 * 999);

    const String32IndexedList copy(list);
    list.clear();
    EXPECT_EQ(-1, list.find(U"0"));
    EXPECT_EQ(0, list.add(U"again"));
    EXPECT_EQ(500, copy.find(U"3500"));
}

TEST(IndexedList, APartOfItComesBackWithItsTexts)
{
    String32IndexedList list;
    for (int i = 0; i < 3000; ++i)
        list.add((String32(U"nāsti ") + String32::fromInt(i)).data());
    PackBuffer buffer(0, true);
    list.packRangeInto(buffer, 1000, 2100);
    buffer.rewind();
    String32IndexedList part;
    ASSERT_TRUE(part.unpackFrom(buffer));
    EXPECT_EQ(1100, part.count());
    EXPECT_EQ(1024, part.find(U"nāsti 2024"));
    EXPECT_EQ(String32(U"nāsti 2099"), part[1099]);
}

TEST(IndexedList, ComesBackFromItsBlock)
{
    String32List list;
    list.add(String32(U"a"));
    list.add(String32(U"bc"));
    PackBuffer written(0, true);
    list.packInto(written);
    const std::string bytes(reinterpret_cast<const char*>(written.data()), size_t(written.position()));
    EXPECT_EQ(std::string("STRS\2\0\0\0\1\0a\2\0bc", 15), bytes.substr(0, 15));

    for (size_t damaged = 0; damaged <= bytes.size(); ++damaged) {
        std::string copy(bytes);
        if (damaged < bytes.size())
            copy[damaged] ^= 0x20;
        PackBuffer buffer(copy.data(), int(copy.size()));
        String32IndexedList read;
        EXPECT_EQ(damaged == bytes.size(), read.unpackFrom(buffer)) << damaged;
        if (damaged == bytes.size()) {
            EXPECT_EQ(2, read.count());
            EXPECT_EQ(String32(U"bc"), read[1]);
        }
    }
}

// A growable buffer gives zeros behind its end, and each two of them are an empty text.
TEST(IndexedList, RefusesACountThatTheBlockCannotHold)
{
    PackBuffer buffer(8, true);
    buffer.putMagic("STRS").putInt32(10'000'000);
    buffer.rewind();
    String32IndexedList list;
    EXPECT_FALSE(list.unpackFrom(buffer));
    EXPECT_EQ(8, buffer.size());
}
