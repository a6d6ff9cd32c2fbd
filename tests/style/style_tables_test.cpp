/*
 * Checks the table that shares equal style records and counts their uses: how it finds, frees,
 * refills and rebuilds its indexes. The records differ only in width, and add() makes a new one
 * each time, so a match rests on equal contents and not on the same pointer.
 */
#include "style/style_tables.h"

#include <gtest/gtest.h>

namespace {

StyleRef styleOfWidth(int width)
{
    StyleRef style(new StyleRecord);
    style->width = StyleLength::pixels(width);
    return style;
}

int add(StyleRefTable& table, int width)
{
    StyleRef style = styleOfWidth(width);
    return table.findOrAdd(style);
}

TEST(StyleTablesTest, EqualRecordsShareOneEntry)
{
    StyleRefTable table;
    StyleRef first = styleOfWidth(1);
    StyleRef second = styleOfWidth(1);
    const int index = table.findOrAdd(first);

    EXPECT_EQ(table.findOrAdd(second), index);
    // findOrAdd() also points the caller's reference at the record already stored.
    EXPECT_EQ(second, first);
    EXPECT_EQ(table.useCount(index), 2);
    EXPECT_NE(add(table, 2), index);
}

TEST(StyleTablesTest, TheLastUseFreesTheIndexForTheNextRecord)
{
    StyleRefTable table(1);
    // The widths 10, 20 and 30 get the indexes 1, 2 and 3; the second 20 is another use of index
    // 2.
    for (const int width : {10, 20, 30, 20})
        add(table, width);

    EXPECT_FALSE(table.release(2));
    EXPECT_TRUE(table.release(2));
    EXPECT_TRUE(table.release(1));
    EXPECT_FALSE(table.valueAt(2));
    // Index 0, a freed one, one past the end and a negative one are all ignored, and addUse() must
    // not revive the freed one.
    for (const int unused : {0, 2, 4, -1}) {
        table.addUse(unused);
        EXPECT_FALSE(table.release(unused));
    }

    // The 30 is still there and is found. The 20 is new again and takes the lowest free index, 1,
    // then 40 takes 2, and only then does the table grow.
    EXPECT_EQ(add(table, 30), 3);
    EXPECT_EQ(add(table, 20), 1);
    EXPECT_EQ(add(table, 40), 2);
    EXPECT_EQ(add(table, 50), 4);
}

TEST(StyleTablesTest, ARebuiltTableKeepsIndexesAndFillsItsGaps)
{
    const std::vector<StyleRef> list{{}, styleOfWidth(1), {}, styleOfWidth(3), styleOfWidth(4)};
    StyleRefTable table;
    add(table, 99);
    table.rebuildFrom(list);

    EXPECT_EQ(table.toIndexedList(), list);
    EXPECT_EQ(add(table, 3), 3);
    // The first gap is 2, since index 0 is not given out; after it comes 5, behind the list.
    EXPECT_EQ(add(table, 99), 2);
    EXPECT_EQ(add(table, 100), 5);
}

TEST(StyleTablesTest, GrowsFromTheSmallestTableUntilTheIndexesRunOut)
{
    StyleRefTable table;
    table.rebuildFrom({{}});
    table.clear(-1);
    for (int width = 1; width <= StyleRefTable::kMaxIndex; ++width)
        ASSERT_EQ(add(table, width), width);

    // A full table answers 0 for a new record but still finds those it has, and a released index
    // can be filled again.
    EXPECT_EQ(add(table, 0), 0);
    EXPECT_EQ(add(table, 77), 77);
    table.release(500);
    EXPECT_EQ(add(table, 0), 500);
}

} // namespace
