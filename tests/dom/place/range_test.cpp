/*
 * Checks ranges between two positions, and lists of them, over one small book. VisitLog turns a
 * visit into a string and offsetsAndFlags() does so for a list, so that whole results are compared
 * at once. between() makes ranges across nodes from paths, chars() makes them within the one text
 * of the pre, where spaces count as written. Neither puts the ends in order, as reversed ranges
 * are among the cases.
 */
#include "dom/place/range.h"

#include <gtest/gtest.h>

#include "placed_document.h"

namespace {

// Skips what is hidden.
class VisitLog : public ldomNodeCallback {
public:
    void visitText(const ldomXRange& part) override
    {
        const int start = part.start().offset();
        log += "'" + utf8(part.start().nodeText().substr(start, part.end().offset() - start)) + "' ";
    }
    bool visitElement(const ldomXPointerEx& position) override
    {
        // Logged before the check, so a hidden element leaves its name but not its text: the del
        // gives "del" without 'h'.
        log += utf8(position.node()->elementName()) + " ";
        return position.isVisible();
    }

    std::string log;
};

std::string visited(const ldomXRange& range)
{
    VisitLog visits;
    range.visitNodes(visits);
    return visits.log;
}

class RangeTest : public testing::Test {
protected:
    ldomXRange between(std::string_view start, std::string_view end) const
    {
        return {positionAt(_book, start), positionAt(_book, end)};
    }
    ldomXRange chars(int start, int end, uint32_t flags = 0) const
    {
        ldomNode* text = positionAt(_book, "/body/pre/text()").node();
        return {{text, start}, {text, end}, flags};
    }

    std::unique_ptr<ldomDocument> _book = parseWithRenderMethods(
        "<body><p>one <a href='#n'>two</a><del>h</del></p><p>three<br/></p><pre> ab  cd efghijklmnop</pre></body>");
};

// "0-5:1 5-10:3"
std::string offsetsAndFlags(const ldomXRangeList& ranges)
{
    std::string text;
    for (const ldomXRange* range : ranges) {
        text += (text.empty() ? "" : " ") + std::to_string(range->start().offset()) + "-" +
                std::to_string(range->end().offset()) + ":" + std::to_string(range->flags());
    }
    return text;
}

TEST_F(RangeTest, VisitsWhatLiesBetweenItsEnds)
{
    // The first p is not visited, as the range starts inside it, while the second is entered on
    // the way to its text.
    EXPECT_EQ(visited(between("/body/p[1]/text().2", "/body/p[2]/text().3")), "'e ' a 'two' del p 'thr' ");
    EXPECT_EQ(visited(between("/body/p[1]/a/text()", "/body/p[2]/text().0")), "'two' del p ");
    EXPECT_EQ(visited(between("/body/p[2]/text().1", "/body/p[2]/text().3")), "'hr' ");
    EXPECT_EQ(visited(chars(3, 3)), "");
    EXPECT_EQ(visited(chars(5, 3)), "");
    EXPECT_EQ(visited({}), "");
}

TEST_F(RangeTest, CoversANode)
{
    ldomNode* paragraph = positionAt(_book, "/body/p[2]").node();
    EXPECT_EQ(visited(ldomXRange(paragraph)), "p 'three' br ");
    EXPECT_EQ(visited(ldomXRange(paragraph->firstChildNode())), "'three' ");
    // With true the end goes to the last thing inside the node: here the br, which is empty, and
    // for the link below the end of its text.
    EXPECT_EQ(utf8(ldomXRange(paragraph, true).end().toPathString()), "/body/p[2]/br.0");

    const ldomXRange link(positionAt(_book, "/body/p[1]/a").node(), true);
    EXPECT_EQ(utf8(link.end().toPathString()), "/body/p[1]/a/text().3");
    EXPECT_EQ(utf8(link.getLinkHref()), "#n");
    EXPECT_FALSE(ldomXRange(nullptr).isSet());
}

TEST_F(RangeTest, FindsWhatHoldsBothEnds)
{
    const auto holder = [](const ldomXRange& range) { return utf8(nodePathStep(range.findCommonAncestor())); };
    EXPECT_EQ(holder(between("/body/p[1]/a/text().1", "/body/p[2]/text().1")), "body[1]");
    EXPECT_EQ(holder(between("/body/p[1]/text().1", "/body/p[1]/a/text().1")), "p[1]");
    EXPECT_EQ(holder(chars(1, 2)), "text()[1]");
}

TEST_F(RangeTest, SortsAndIntersects)
{
    // Sharing one end is enough to intersect, while a reversed range meets nothing, even one that
    // lies around it.
    EXPECT_TRUE(chars(0, 5).intersects(chars(5, 9)));
    EXPECT_FALSE(chars(0, 4).intersects(chars(5, 9)));
    EXPECT_FALSE(chars(0, 9).intersects(chars(5, 3)));
    EXPECT_TRUE(ldomXRange(chars(0, 6), chars(4, 9)) == chars(4, 6));
    ldomXRange reversed = between("/body/p[2]/text().1", "/body/p[1]/text().2");
    reversed.sort();
    EXPECT_TRUE(reversed.isSorted() && reversed == between("/body/p[1]/text().2", "/body/p[2]/text().1"));
}

TEST_F(RangeTest, SelectsTheWordAtAPosition)
{
    // Offset 3, just behind ab, still gives ab. At 4, between the two spaces, the range runs from
    // the start of ab to 4, and at 0, before the first space, it is empty. 99 is past the end and
    // gives the last word, 8 to 20.
    const std::array<int, 3> cases[] = {{0, 0, 0}, {2, 1, 3}, {3, 1, 3}, {4, 1, 4}, {5, 5, 7}, {99, 8, 20}};
    for (const auto& [offset, start, end] : cases) {
        ldomXRange word = chars(0, 0, 7);
        EXPECT_TRUE(ldomXRange::selectWordAt(word, chars(offset, offset).start()) && word == chars(start, end, 7))
            << offset;
    }
    ldomXRange none;
    EXPECT_FALSE(ldomXRange::selectWordAt(none, positionAt(_book, "/body/p")));
}

TEST_F(RangeTest, FlattenedMarksCarryTheFlagsOfAllThatCoverThem)
{
    // Marks are cut wherever one starts or ends, and flags 1 and 2 make 3 where both cover the
    // text. Marks that only touch give an empty piece with both flags, as 5-5:3. Unset and
    // reversed marks drop out.
    const std::pair<std::vector<ldomXRange>, const char*> cases[] = {
        {{}, ""},
        {{chars(0, 10, 1), chars(5, 15, 2)}, "0-5:1 5-10:3 10-15:2"},
        {{chars(8, 9, 2), chars(0, 4, 1)}, "0-4:1 8-9:2"},
        {{chars(0, 5, 1), chars(5, 10, 2)}, "0-5:1 5-5:3 5-10:2"},
        {{chars(0, 9, 1), chars(3, 5, 2)}, "0-3:1 3-5:3 5-9:1"},
        {{ldomXRange(), chars(1, 2, 1), chars(9, 5, 2)}, "1-2:1"},
    };
    for (const auto& [marks, flattened] : cases) {
        ldomXRangeList list;
        for (const ldomXRange& mark : marks)
            list.add(new ldomXRange(mark));
        EXPECT_EQ(offsetsAndFlags(ldomXRangeList(list, true)), flattened);
        EXPECT_EQ(ldomXRangeList(list, false).count(), list.count());
    }
}

TEST_F(RangeTest, AListIsSplitAndFiltered)
{
    ldomXRangeList list;
    list.add(new ldomXRange(chars(2, 4, 1)));
    list.add(new ldomXRange(chars(8, 12, 2)));
    list.split(chars(0, 10, 4));
    // The range with flag 4 ends at 10, so 8-12 falls into 8-10 with 2 + 4 = 6 and 10-12 with its
    // own 2.
    EXPECT_EQ(offsetsAndFlags(list), "2-4:5 8-10:6 10-12:2");
    // The filter keeps a range that intersects as a whole: 8-10 is not cut down to 8-9.
    EXPECT_EQ(offsetsAndFlags(ldomXRangeList(list, chars(5, 9))), "8-10:6");
}

} // namespace
