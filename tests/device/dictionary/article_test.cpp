#include "device/dictionary/article.h"

#include <gtest/gtest.h>

#include "support/texts.h"

TEST(DictionaryArticle, CodesBecomeMarkup)
{
    const std::pair<const char*, std::string> cases[] = {
        {"", ""},
        {"plain, <sup>2</sup>", "plain, <sup>2</sup>"},
        {"\2n.\1 кот", "<emphasis>n.</emphasis> кот"},
        {"a < b > c <OE", "a &lt; b > c &lt;OE"},
        {"one\ntwo", "one</p><p>two"},
        {"\1never \3closed", "never <strong>closed</strong>"},
    };
    for (const auto& [article, markup] : cases) {
        EXPECT_EQ(formatArticle({"R&D", article}).view(),
                  "<title><p>R&amp;D</p></title><section><p>" + markup + "</p></section>");
    }
}

TEST(DictionaryArticle, PreviewIsOneShortLine)
{
    EXPECT_EQ(utf8(articlePreview("\n\2n.\1 a\n\3cat")), " n. a cat");

    String8 article;
    for (int i = 0; i < 300; ++i)
        article += "я";
    EXPECT_EQ(articlePreview(article).length(), 256);
}

TEST(DictionaryArticle, OnlyABareReferenceIsOne)
{
    const std::pair<const char*, const char*> cases[] = {
        {"\n (n.) See Color.\n", "Color"},
        {" (imp. & p. p.) of Go\n", "Go"},
        {" (n.) pl. of Foot.", "Foot"},
        {"(n.) See Color.", ""},
        {" (n.) See Color and Hue.", ""},
        {" (n.) A kind of bird.", ""},
        {"", ""},
    };
    for (const auto& [article, word] : cases)
        EXPECT_EQ(utf8(websterReference(article)), word) << article;
}
