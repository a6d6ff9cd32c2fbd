/*
 * Checks the list of fonts a document brings along: how entries are added, updated and merged, and
 * how the list is written to a PackBuffer and read back. An entry is known by its URL together
 * with its face name, while bold and italic are details that can change. The tests share a list of
 * two fonts with opposite styles, so mixed-up flags are noticed.
 */
#include "graphics/fonts/document_font_list.h"

#include <gtest/gtest.h>

#include <string_view>

#include "core/pack_buffer.h"

namespace {

DocumentFontList twoFonts()
{
    DocumentFontList fonts;
    fonts.addOrUpdate(U"fonts/\u00E9.ttf", "Body", false, true);
    fonts.addOrUpdate(U"b", "F", true, false);
    return fonts;
}

} // namespace

TEST(DocumentFontList, KnowsEachFileOnceForAFace)
{
    DocumentFontList fonts = twoFonts();
    EXPECT_FALSE(fonts.addOrUpdate(U"b", "F", true, false));
    // The result is false for an entry that is new as well as for one that is already there
    // unchanged, so the count has to tell them apart. URLs differ by case.
    EXPECT_FALSE(fonts.addOrUpdate(U"B", "F", true, false)); // another file
    EXPECT_EQ(fonts.count(), 3);
    EXPECT_FALSE(fonts.mergeFrom({}));
    EXPECT_FALSE(fonts.mergeFrom(twoFonts()));

    DocumentFontList others;
    // Same URL and face but now italic: the entry is updated in place, and only "c" adds to the
    // count.
    others.addOrUpdate(U"b", "F", true, true);
    others.addOrUpdate(U"c", "G", false, false);
    EXPECT_TRUE(fonts.mergeFrom(others));
    EXPECT_EQ(fonts.count(), 4);
    EXPECT_TRUE(fonts.entryForUrl(U"b")->italic);
    EXPECT_FALSE(fonts.addOrUpdate(U"b", "H", false, false));
    EXPECT_EQ(fonts.count(), 5);
    // Two entries now have this URL, and the earlier one is found.
    EXPECT_STREQ(fonts.entryForUrl(U"b")->face.data(), "F");
    EXPECT_FALSE(fonts.entryForUrl(U"d"));
}

TEST(DocumentFontList, IsKeptInACacheFile)
{
    PackBuffer buffer(0, true);
    DocumentFontList oneFont;
    oneFont.addOrUpdate(U"b", "F", true, false);
    ASSERT_TRUE(oneFont.serialize(buffer));
    // "FNTL" and a count of four bytes, then for each font "FNTD", two strings with a length of
    // two bytes before them, and one byte each for bold and italic. The length is given because
    // the text contains zeros.
    const std::string_view expected("FNTL\1\0\0\0FNTD\1\0b\1\0F\1\0", 20);
    EXPECT_EQ(std::string_view(reinterpret_cast<const char*>(buffer.data()), size_t(buffer.position())), expected);

    const DocumentFontList fonts = twoFonts();
    buffer.reset();
    ASSERT_TRUE(fonts.serialize(buffer));
    // Taken before rewinding, which moves the position back to the start for reading.
    const int length = buffer.position();
    buffer.rewind();
    DocumentFontList read;
    ASSERT_TRUE(read.deserialize(buffer));
    ASSERT_EQ(read.count(), 2);
    EXPECT_TRUE(read[0].url == U"fonts/\u00E9.ttf");
    EXPECT_TRUE(read[0].face == "Body");
    EXPECT_FALSE(read[0].bold);
    EXPECT_TRUE(read[0].italic);
    EXPECT_TRUE(read[1].bold);

    // Cut off within the second font: the first one stays.
    PackBuffer cut(buffer.data(), length - 1);
    read.clear();
    EXPECT_FALSE(read.deserialize(cut));
    EXPECT_EQ(read.count(), 1);

    // One letter of the signature differs. The list must be refused before it is touched, so the
    // font read earlier remains.
    PackBuffer foreign(const_cast<char*>("FNTX\1\0\0\0"), 8);
    EXPECT_FALSE(read.deserialize(foreign));
    EXPECT_EQ(read.count(), 1);
}
