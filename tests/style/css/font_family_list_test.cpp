/*
 * Splits font-family values into names, joins names into a value, and checks that the two fit
 * together. The splitter returns the offset where it stopped, so a caller can go on with the rest
 * of the declaration.
 */
#include "style/css/font_family_list.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

TEST(FontFamilyList, IsSplitAsInStylesheets)
{
    struct Case {
        const char* text;
        std::vector<std::string> names;
        // The default of -1 stands for the whole length. In "'a;b}c,d' } p { x" the quoted signs
        // don't end the list, and the free brace at offset 10 does.
        int end = -1; // of the text
    };
    const Case cases[] = {
        {"Times  New Roman, serif", {"Times New Roman", "serif"}},
        {"\"Two  Spaces\", 'It''s'", {"Two  Spaces", "It", "s"}},
        {"\"Rock'n'Roll\"", {"Rock'n'Roll"}},
        {"Arial; color: red", {"Arial"}, 5},
        {"'a;b}c,d' } p { x", {"a;b}c,d"}, 10},
        {" , Foo ,, 'Bar' ,", {"Foo", "Bar"}},
        {"Foo \"Bar\"", {"Foo", "Bar"}},
        {"'open to the end, all", {"open to the end, all"}},
        {"Georgia,\r\n\tLiberation\n  Serif,\n\"PT Serif\"\n", {"Georgia", "Liberation Serif", "PT Serif"}},
        {"Foo /* Bob's; */, 'a/*b*/' /* , Bar */; x", {"Foo", "a/*b*/"}, 38},
        {"", {}},
    };
    for (const Case& c : cases) {
        String8List names;
        const int end = splitFontFamilyList(c.text, names);
        EXPECT_EQ(end, c.end < 0 ? int(std::string(c.text).size()) : c.end) << c.text;
        std::vector<std::string> texts;
        for (const String8& name : names)
            texts.emplace_back(name.data());
        EXPECT_EQ(texts, c.names) << c.text;
    }
}

TEST(FontFamilyList, IsKeptQuoted)
{
    String8List names;
    EXPECT_STREQ(joinFontFamilyList(names).data(), "");
    names.add("Times New Roman");
    // Without quotes the comma would make two names of this one when the text is split again.
    names.add("B, C");
    const String8 text = joinFontFamilyList(names);
    EXPECT_STREQ(text.data(), "\"Times New Roman\", \"B, C\"");
    String8List again;
    splitFontFamilyList(text.data(), again);
    EXPECT_TRUE(again.equals(names));
}

TEST(FontFamilyList, HasAnEnd)
{
    std::string text;
    for (int i = 0; i < 1000; ++i)
        text += "a,";
    String8List names;
    // All 2000 characters are read although only the first 256 names are kept, so the cursor still
    // reaches the end of the value.
    EXPECT_EQ(splitFontFamilyList(text.data(), names), 2000);
    EXPECT_EQ(names.count(), 256);
}
