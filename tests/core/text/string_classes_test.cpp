/*
 * Checks the string classes, whose copies share one block of text until one of them is changed.
 * The tests cover this sharing, operations whose source lies in the string being changed, counts
 * and positions outside the text, and searching. They also pin down how bytes above 0x7F compare
 * and widen, which must not depend on whether the platform's char is signed.
 */
#include "core/text/string_classes.h"

#include <gtest/gtest.h>

#include "core/text/string_convert.h"
#include "core/text/string_literals.h"

TEST(StringClasses, CopiesShareUntilOneIsChanged)
{
    const String32 original(U"chapter");
    String32 copy(original);
    EXPECT_TRUE(copy.sharesBlockWith(original));

    copy += U" one";
    EXPECT_TRUE(copy == U"chapter one");
    EXPECT_TRUE(original == U"chapter");

    // Asking for writable data must separate the string from its block first, or the new capital
    // would show in the original too.
    String32 upper(original);
    upper.mutableData()[0] = 'C';
    EXPECT_TRUE(original == U"chapter");
    EXPECT_TRUE(upper == U"Chapter");
}

TEST(StringClasses, AnEmptyStringNeverWritesTheBlockThatAllShare)
{
    String8 text;
    text += 'a';
    EXPECT_TRUE(String8().isEmpty());
    // Erasing the last character returns the string to the common empty block instead of keeping
    // one of its own.
    text.erase(0, 1);
    EXPECT_TRUE(text.sharesBlockWith(String8()));
}

TEST(StringClasses, TakesInItsOwnUnits)
{
    // The source of each change lies in the string's own block, which may be moved or overwritten
    // on the way. Inserting "abcd" into itself at 2 must give "ab", "abcd", "cd", built from the
    // text as it was before.
    const auto changed = [](auto change) {
        String32 text(U"abcd");
        change(text);
        return string32ToUtf8(text);
    };
    EXPECT_STREQ("abcdabcd", changed([](String32& s) { s.append(s); }).data());
    EXPECT_STREQ("abcdcd", changed([](String32& s) { s.appendChars(s.data() + 2); }).data());
    EXPECT_STREQ("ababcdcd", changed([](String32& s) { s.insert(2, s); }).data());
    EXPECT_STREQ("abcdabcd", changed([](String32& s) { s.insertCharsN(4, s.data(), 4); }).data());
    EXPECT_STREQ("bc", changed([](String32& s) { s.assignRange(s, 1, 2); }).data());
    EXPECT_STREQ("cd", changed([](String32& s) { s.assignChars(s.data() + 2); }).data());
}

TEST(StringClasses, ErasesInsertsAndCuts)
{
    // Removing three characters from index 2 takes out "234". An insert position past the end,
    // such as 100, means the end.
    String8 text("0123456789");
    text.erase(2, 3);
    EXPECT_STREQ("0156789", text.data());
    text.insertRepeated(1, '-', 2);
    EXPECT_STREQ("0--156789", text.data());
    text.insertRepeated(100, '!', 1);
    EXPECT_STREQ("0--156789!", text.data());
    EXPECT_STREQ("89!", text.substr(7).data());
    EXPECT_TRUE(text.substr(10).isEmpty());
    text.erase(3, 0); // no range: nothing is left, and callers rely on it
    EXPECT_TRUE(text.isEmpty());
}

TEST(StringClasses, CountsStopAtTheEndOfTheText)
{
    // A count is an upper limit: the 5 stops at the zero after "ab", and of "c\0d" just the 'c' is
    // added. A null pointer gives an empty string.
    String32 text(U"ab", 5);
    EXPECT_EQ(2, text.length());
    text.appendCharsN(U"c\0d", 3);
    EXPECT_EQ(3, text.length());
    EXPECT_EQ(0, String32(U"ab", 0).length());
    EXPECT_EQ(0, String8(static_cast<const Char8*>(nullptr)).length());
}

// A position read from a file, or the -1 of a search, may lie before the text.
TEST(StringClasses, PositionsBeforeTheTextHoldNothing)
{
    String32 text(U"abc");
    EXPECT_TRUE(text.substr(-1).isEmpty());
    // This range starts and ends before the text, so nothing is added, whereas the insertion at -5
    // moves to the start.
    text.appendRange(text, INT32_MIN, INT32_MAX);
    text.insertRepeated(-5, '>', 1);
    EXPECT_TRUE(text == U">abc");
}

TEST(StringClasses, TrimsOnlyBlanks)
{
    // Trimming removes spaces and tabs from the ends but stops at a newline, so the "\n" stays and
    // shields nothing before it.
    String32 text(U" \t a b\n\t ");
    text.trim();
    EXPECT_TRUE(text == U"a b\n");
    String32 word(U"«word!»");
    word.trimNonLetters();
    EXPECT_TRUE(word == U"word");
    String8 blanks(" \t ");
    blanks.trim();
    EXPECT_TRUE(blanks.isEmpty());
}

TEST(StringClasses, BytesCountAsSignedOnEveryMachine)
{
    // The byte 0xC3 is 195, or -61 as a signed number. It is therefore less than 'a', and the hash
    // of this single byte is -61 in 32 unsigned bits.
    EXPECT_EQ(uint32_t(-61), String8("\xC3").hashCode());
    EXPECT_TRUE(String8("\xC3") < String8("a"));

    String32 text;
    // Appending widens the byte as unsigned, to 0xE9, but assigning widens it as signed, to 233 -
    // 256 = -23. Comparing with an 8-bit text uses the signed form as well.
    text.appendAscii("\xE9");
    EXPECT_EQ(Char32(0xE9), text[0]);
    text.assignAscii("\xE9");
    EXPECT_EQ(Char32(-23), text[0]);
    EXPECT_TRUE(text == "\xE9");
}

TEST(StringClasses, Finds)
{
    // The second "one" starts at 10, so a search from 11 misses it. An empty pattern is found at 0
    // in a 32-bit string, but gives -1 in an 8-bit one.
    const String32 text(U"one, two, one");
    EXPECT_EQ(0, text.find(String32(U"one")));
    EXPECT_EQ(10, text.findFrom(String32(U"one"), 1));
    EXPECT_EQ(10, text.findLast(String32(U"one")));
    EXPECT_EQ(-1, text.findLast(String32(U"three")));
    EXPECT_EQ(3, text.findAscii(", "));
    EXPECT_EQ(8, text.findAsciiFrom(", ", 4));
    EXPECT_EQ(-1, text.findAsciiFrom("one", 11));
    EXPECT_EQ(4, text.findCharFrom(' ', 2));
    EXPECT_EQ(-1, text.findCharFrom(' ', 50));
    EXPECT_EQ(0, text.findChars(U""));
    EXPECT_EQ(-1, String8("one").findChars(""));
    EXPECT_TRUE(text.startsWithAscii("one,"));
    EXPECT_FALSE(text.startsWithAscii("one, two, one, two"));
    EXPECT_TRUE(text.endsWithAscii("one"));
    EXPECT_FALSE(String32(U"ne").endsWithAscii("one"));
    EXPECT_TRUE(text.startsWithIgnoreCase(String32(U"ONE")));
}

TEST(StringClasses, LiteralsBecomeStringsOnce)
{
    // The addresses are compared, not just the texts: the second call must return the very object
    // that the first one made.
    static const Char8 literal[] = "Größe";
    const String32& first = constString32FromUtf8(literal);
    EXPECT_TRUE(first == U"Größe");
    EXPECT_EQ(&first, &constString32FromUtf8(literal));
    EXPECT_STREQ("Größe", constString8(literal).data());
}
