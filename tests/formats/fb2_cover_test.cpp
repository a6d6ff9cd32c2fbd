/*
 * Builds small FictionBook streams in memory and checks which binary is handed out as the cover.
 * Title-info wins over src-title-info, even when it comes second. A FictionBook without a usable
 * cover still yields a stream, but an empty one, while another kind of file yields null. Either
 * way the source stream must be back at position 0.
 */
#include "formats/fb2_cover.h"

#include <gtest/gtest.h>

#include "formats/book_parts.h"
#include "support/texts.h"

namespace {

std::string infoWithCover(const std::string& info, const std::string& id)
{
    return "<" + info + "><coverpage><image l:href='#" + id + "'/></coverpage></" + info + ">";
}

TEST(Fb2Cover, IsTheBinaryThatTheDescriptionNames)
{
    std::string longText;
    // Four base64 letters make three bytes, so 3000 lines decode to the 9000 expected in the first
    // case.
    for (int i = 0; i < 3000; ++i)
        longText += "YWFh\n";
    const std::pair<std::string, std::string> cases[] = {
        {infoWithCover("src-title-info", "b") + infoWithCover("title-info", "a"), std::string(9000, 'a')},
        {infoWithCover("src-title-info", "b"), "bbb"},
        {infoWithCover("title-info", "lost"), ""},
        {"<title-info><annotation><image l:href='#a'/></annotation></title-info>", ""},
    };
    for (const auto& [description, expected] : cases) {
        const LVStreamRef book = streamOf("<FictionBook><description>" + description +
                                          "</description><body/><binary id='b'>YmJi</binary><binary id='a'>" +
                                          longText + "</binary></FictionBook>");
        const LVStreamRef cover = openFb2CoverImageStream(book);
        ASSERT_TRUE(cover) << description;
        EXPECT_EQ(readStreamBytes(cover, 10000), expected) << description;
        EXPECT_EQ(book->GetPosition(), 0u);
    }
}

TEST(Fb2Cover, OfAnotherKindOfFileIsNull)
{
    const LVStreamRef page = streamOf("<html><body><p>A page that is no FictionBook.</p></body></html>");
    EXPECT_FALSE(openFb2CoverImageStream(page));
    EXPECT_EQ(page->GetPosition(), 0u);
}

} // namespace
