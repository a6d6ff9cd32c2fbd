/*
 * Runs selectors over the elements of small parsed documents and compares the hits with an
 * expected string. matchesOf parses one selector, sends the elements through a quick test and then
 * the full check, and joins the "n" values of those that pass. A selector that does not parse
 * gives "invalid", while one that matches nothing gives an empty string. The later tests use very
 * wide and very deep trees, where the cost matters as much as the answer.
 */
#include "style/css/style_selector.h"

#include <gtest/gtest.h>

#include <chrono>
#include <string>

#include "style/css/selector_memory.h"
#include "support/parsed_document.h"
#include "support/texts.h"

namespace {

// The "n" attributes of the matching elements, in document order.
std::string matchesOf(const std::string& text, ldomDocument& document)
{
    const std::string rule = text + " {";
    const char* cursor = rule.c_str();
    StyleSelector selector;
    if (!selector.parse(cursor, document))
        return "invalid";
    std::string names;
    // The elements share one memory, so an answer wrongly remembered for one of them shows as a
    // wrong name for a later one.
    RememberedSearches searches;
    document.rootElement()->visitElements([&](ldomNode* element) {
        // mayMeet comes first and can only rule an element out; were it too strict, a name would
        // be missing from the result.
        if (ElementSurroundings(*element).mayMeet(selector.needs()) && selector.check(*element, searches))
            names += utf8(element->attributeValueByName8("", "n"));
    });
    return names;
}

std::string repeated(const std::string& text, int count)
{
    std::string result;
    while (count-- > 0)
        result += text;
    return result;
}

} // namespace

TEST(StyleSelector, MatchesTheElementsItDescribes)
{
    // Element 6 lists its classes in the other order with two blanks between them, and 3 has the
    // single word xy, so "*.x.y" must find 2 and 6 but not 3.
    const auto document = parseXml(R"(<html n="H"><body n="B"><stylesheet/>
        <h1 n="1" id="part2 top" lang="EN-gb">Title</h1>
        <p n="2" class="x y" title="">a</p> text
        <div n="3" class="xy" dir="RTL"><p n="4" class="ab a" id="top2"><b n="5"/></p></div>
        <p n="6" class="y  x" lang="english">b</p>
        <p n="7" class="b a Ü_1">c</p></body></html>)");
    // The stylesheet element and loose text take no place among the children of body, so 1, 2, 3,
    // 6 and 7 stand at places one to five. Thus nth-child(-2n+3) finds places 3 and 1, and
    // nth-last-child(4) finds element 2.
    const std::pair<const char*, const char*> cases[] = {
        {"P", "2467"},
        {"div *", "45"},
        {"* .a", "47"},
        {"*.x.y", "26"},
        {".X", ""},
        {"p.Ü_1", "7"},
        {"#top", "1"},
        {"body > p", "267"},
        {"body p>b", "5"},
        {"html > p", ""},
        {"h1 + p", "2"},
        {"div ~ p", "67"},
        {"h1~div.xy /* c */ b", "5"},
        {"[title]", "2"},
        {"[title=\"\"]", "2"},
        {"[ lang =english]", "6"},
        {"[class='b a Ü_1']", "7"},
        {"[epub|lang|='EN' i]", "1"},
        {"[*|title]", "2"},
        {"[class~=a]", "7"},
        {"[lang|=en]", ""},
        {"[lang|=en i]", "1"},
        {"[lang^=\"En\" I ]", "16"},
        {"[class$=y]", "23"},
        {"[id*=p2]", "4"},
        {":root", "B"},
        {"p:dir(rtl)", "4"},
        {"body > :first-child", "1"},
        {"p:first-of-type", "24"},
        {"p:last-child", "47"},
        {"body > :last-of-type", "137"},
        {"body *:only-child", "45"},
        {"body > :only-of-type", "13"},
        {":empty", "5"},
        {"body > :nth-child(odd)", "137"},
        {"body > :nth-child(2N)", "26"},
        {"body > :nth-child(n+4)", "67"},
        {"body > :nth-child(-2n+3)", "13"},
        {"p:nth-of-type(2)", "6"},
        {"p:nth-last-child(4)", "2"},
        {"p:nth-last-of-type(even)", "6"},
        {"p:nth-child(2n-1)", ""},
        {"p:nth-child(-1)", ""},
        {"p:nth-child(99999999999999n+2)", "2"},
        {"h1::BEFORE", "1"},
        {"div:after", "3"},
        {"p :first-child", "5"},
        {"div :empty", "5"},
        {".xy [class]", "4"},
        {".xy/* no blank */[dir]", "3"},
        {"body :before", "1234567"},
        {"p::first-line", ""},
        {"p:not([class='(x)']):hover::before", ""},
        {"p:not(:x", ""},
        {"p:-x-any-link", "invalid"},
        {"p >", "invalid"},
        {"[a=]", "invalid"},
        {"[a!=b]", "invalid"},
        {"p.", "invalid"},
    };
    for (const auto& [selector, names] : cases)
        EXPECT_EQ(matchesOf(selector, *document), names) << selector;
}

TEST(StyleSelector, LooksThroughBoxesUnlessItNamesThem)
{
    const auto document = parseXml(R"(<div n="d"><u id="A" n="A"><i n="1"/></u><p n="2"/>
        <u id="F" n="F"><i n="3"/></u></div>)");
    document->elementById(U"A")->setNameId(ElementId::autoBoxing);
    document->elementById(U"F")->setNameId(ElementId::floatBox);
    // The children i, p and i count as neighbours although two of them sit in boxes, so
    // i:nth-child(3) finds 3 and "*" leaves out A and F. A selector that names a box sees it: "div
    // > floatBox" finds F.
    const std::pair<const char*, const char*> cases[] = {
        {"*", "d123"},         {"div > i", "13"},       {"i + p + i", "3"},      {"i:nth-child(3)", "3"},
        {"floatBox > i", "3"}, {"autoBoxing + p", "2"}, {"div > floatBox", "F"},
    };
    for (const auto& [selector, names] : cases)
        EXPECT_EQ(matchesOf(selector, *document), names) << selector;
}

TEST(StyleSelector, EachOfTheFilesJoinedIsAPage)
{
    const auto document = parseXml(R"(<body n="B"><DocFragment n="1" lang="en"><body n="2"><p n="3"/></body>
        </DocFragment></body>)");
    // The fragment lies in the outer body, yet that body is no ancestor to a selector. The
    // fragment itself answers to the name html.
    EXPECT_EQ(matchesOf("body [lang]", *document), "");
    EXPECT_EQ(matchesOf("body > html", *document), "");
    EXPECT_EQ(matchesOf("html > body > p", *document), "3");
}

TEST(StyleSelector, TakesLinearTimeAmongManySiblings)
{
    constexpr int kHalf = 20000;
    const auto document = parseXml("<body>" + repeated("<p n='a'/>", kHalf) + "<h1/>" + repeated("<p n='b'/>", kHalf) +
                                   "<p n='z'/></body>");
    // Started after the parse, so that only the selectors below are timed.
    const auto start = std::chrono::steady_clock::now();
    EXPECT_TRUE(matchesOf("h1 ~ p", *document) == repeated("b", kHalf) + "z");
    EXPECT_EQ(matchesOf("h2 ~ p ~ p ~ p", *document), "");
    // There are 40002 children, 40001 of them p, so z is the last child and the 40001st p from the
    // end is the first one.
    EXPECT_EQ(matchesOf("p:nth-child(40002)", *document), "z");
    EXPECT_EQ(matchesOf("p:nth-last-of-type(40001)", *document), "a");
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(30)); // the square would take minutes
}

TEST(StyleSelector, DoesNotTryEveryCombinationOfAncestors)
{
    const auto document = parseXml(repeated("<div>", 60) + "<p n='p'/>" + repeated("</div>", 60));
    // There are about 1.2e17 ways to pick 30 of the 60 divs, and with no h1 above them a plain
    // backtracking search would try them all before giving up.
    EXPECT_EQ(matchesOf("h1 " + repeated("div ", 30) + "p", *document), "");
    EXPECT_EQ(matchesOf(repeated("div ", 30) + "p", *document), "p");
    // A selector with this many parts is refused by the parser instead of being matched.
    EXPECT_EQ(matchesOf(repeated("div ", 100000) + "p", *document), "invalid");
}
