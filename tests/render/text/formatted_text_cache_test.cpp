#include "render/text/formatted_text_cache.h"

#include <gtest/gtest.h>

#include "dom/tree/node.h"
#include "render/text/formatted_text.h"

namespace {

LVRef<FormattedText> textOf(size_t bytes)
{
    LVRef<FormattedText> text(new FormattedText);
    textFormatterAddText(text->formatter(), std::u32string(bytes / sizeof(Char32), U'a'), {});
    return text;
}

// The device would run out of memory in a book whose chapters are one paragraph each.
TEST(FormattedTextCacheTest, LongTextsMakeRoomForEachOther)
{
    constexpr size_t kQuarter = FormattedTextCache::kMaxBytes / 4;
    const std::array<ldomNode, 6> nodes{};
    FormattedTextCache cache;
    cache.store(&nodes[0], textOf(100));
    cache.store(&nodes[1], textOf(10 * kQuarter)); // is kept however long
    for (size_t i = 2; i < 5; ++i)
        cache.store(&nodes[i], textOf(kQuarter));
    EXPECT_EQ(cache.count(), 5);

    cache.find(&nodes[1]);
    cache.store(&nodes[5], textOf(2 * kQuarter));
    EXPECT_FALSE(cache.find(&nodes[0]));
    EXPECT_FALSE(cache.find(&nodes[2]));
    EXPECT_TRUE(cache.find(&nodes[1]));
    EXPECT_TRUE(cache.find(&nodes[5]));
}

} // namespace
