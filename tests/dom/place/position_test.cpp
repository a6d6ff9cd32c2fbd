/*
 * Moves positions through document trees, compares them, and turns them into path strings and
 * back. The first half steps through elements, texts and blocks and checks order; the second half
 * covers the path forms: current, legacy and purely numbered. Since paths are worked out from the
 * tree, several tests change the tree while they hold a position and expect the path to follow.
 */
#include "dom/place/position.h"

#include <gtest/gtest.h>

#include "placed_document.h"
#include "support/styled_document.h"

namespace {

// What the position meets until the step fails: the names of elements and the text of text nodes.
template <class Step>
std::string walk(ldomXPointerEx position, Step step)
{
    // The position is a copy, so the caller's stays put; the step must take its argument by
    // reference and return false when it cannot move.
    std::string met;
    while (step(position)) {
        // A position built afresh from the same node and offset must compare equal, which shows
        // that stepping left nothing stale behind.
        EXPECT_EQ(position.comparePosition(ldomXPointerEx(position.node(), position.offset())), 0);
        met += utf8(position.atTextNode() ? position.nodeText() : position.node()->elementName()) + " ";
    }
    return met;
}

// Texts 3 and 5 are inside hidden elements, the second with a final block of its own, so the
// visible walks meet 1, 2, 4 and 6.
constexpr char kBook[] = "<body><p>1<b>2</b><del>3</del>4</p><hr/><del><p>5</p></del><div><p><i>6</i></p></div></body>";

TEST(Position, WalksInDocumentOrder)
{
    const auto book = parseWithRenderMethods(kBook);
    const ldomXPointerEx first = positionAt(book, "/body");
    const ldomXPointerEx last = positionAt(book, "/body/div/p/i/text()");
    EXPECT_EQ(walk(first, [](auto& p) { return p.stepToNextElement(); }), "p b del hr del p div p i ");
    // The walk ends at the root, whose name is empty, hence the two spaces at the end.
    EXPECT_EQ(walk(last, [](auto& p) { return p.stepToPrevElement(); }), "p div p del hr del b p body  ");
    EXPECT_EQ(walk(positionAt(book, "/body/p/b"), [](auto& p) { return p.stepToNextElementSkippingChildren(); }),
              "del hr del div ");
    EXPECT_EQ(walk(first, [](auto& p) { return p.stepToNextText(); }), "1 2 3 4 5 6 ");
    EXPECT_EQ(walk(last, [](auto& p) { return p.stepToPrevText(); }), "5 4 3 2 1 ");
    EXPECT_EQ(walk(first, [](auto& p) { return p.stepToNextVisibleText(); }), "1 2 4 6 ");
    EXPECT_EQ(walk(last, [](auto& p) { return p.stepToPrevVisibleText(); }), "4 2 1 ");
    // The argument keeps the walk in its block: 4 is the last visible text of the first paragraph,
    // and 6 belongs to another.
    EXPECT_EQ(walk(positionAt(book, "/body/p"), [](auto& p) { return p.stepToNextVisibleText(true); }), "1 2 4 ");
    // There are three paragraphs, but the one under the hidden element is passed over.
    EXPECT_EQ(walk(first, [](auto& p) { return p.stepToNextFinalBlock(); }), "p p ");

    std::string elements;
    // The element itself is visited first, then those below it, and the walk does not go on to hr.
    positionAt(book, "/body/p").forEachElement([&](const auto& p) { elements += utf8(p.node()->elementName()) + " "; });
    EXPECT_EQ(elements, "p b del ");
}

TEST(Position, KnowsItsBlock)
{
    const auto book = parseWithRenderMethods(kBook);
    ldomXPointerEx lastInBlock = positionAt(book, "/body/p/text()[2].1");
    EXPECT_TRUE(lastInBlock.isLastTextInBlock());
    EXPECT_FALSE(lastInBlock.isFirstTextInBlock());
    // A step that fails leaves the position as it was, which the path in the next line confirms.
    EXPECT_FALSE(lastInBlock.stepToNextVisibleText(true));
    EXPECT_EQ(utf8(lastInBlock.toPathString()), "/body/p/text()[2].1");
    // Levels count from the root as 1, so body is 2 and p is 3. An element that is no ancestor
    // gives 0.
    EXPECT_EQ(lastInBlock.ancestorLevel(ElementId::p), 3);
    EXPECT_EQ(lastInBlock.ancestorLevel(ElementId::div), 0);

    // The inner p is final by its own rendering method but sits inside another final block, so it
    // is a final node and not the block. Climbing goes to the outermost one and sets the offset to
    // 0; under the bare div there is none to reach.
    const auto nested = parseWithRenderMethods("<div><p><b><p>x</p></b></p></div>");
    ldomXPointerEx inner = positionAt(nested, "/div/p/b/p");
    EXPECT_TRUE(inner.atFinalNode());
    EXPECT_FALSE(inner.atFinalBlock());
    EXPECT_TRUE(inner.climbToFinalBlock() && inner.atFinalBlock());
    EXPECT_EQ(utf8(inner.toPathString()), "/div/p.0");
    EXPECT_FALSE(positionAt(nested, "/div").climbToFinalBlock());
}

TEST(Position, ABlockGoesOnBehindTheBoxesInItsText)
{
    // Floats, ruby, inline blocks and formulas within a paragraph do not end its block: the walk
    // goes through them and on to the text behind. Where a box or caption holds paragraphs or
    // cells of its own, the first of them is the whole block.
    const struct {
        const char* markup;
        const char* texts; // of the first block that holds any
    } cases[] = {
        {"<p><span style='float: left'>O</span>nce upon</p>", "O nce upon "},
        {"<p>a<ruby>b<rt>c</rt></ruby>d</p><p>e</p>", "a b c d "},
        {"<p>a <span style='display: inline-block'>b</span> c</p>", "a  b  c "},
        {"<p>a<math><msub><mn>1</mn><mn>2</mn></msub><mo>=</mo><mn>3</mn></math>b</p>", "a 1 2 = 3 b "},
        {"<div style='display: inline-block'><p>a</p><p>b</p></div>", "a "},
        {"<div><div style='float: left'><p>a</p><p>b</p></div>c</div>", "a "},
        {"<div><p style='float: left'>a</p><p style='float: left'>b</p><p>c</p></div>", "a "},
        {"<table style='display: inline-table'><tr><td>a</td><td>b</td></tr></table>", "a "},
        {"<table><caption><p>a</p><p>b</p></caption><tr><td>c</td></tr></table>", "a "},
    };
    for (const auto& c : cases) {
        const StyledDocument book(c.markup);
        ldomXPointerEx first(book.body(), 0);
        ASSERT_TRUE(first.stepToNextVisibleText());
        // walk gets its own copy of first, so it does not matter which side of the sum is
        // evaluated first.
        EXPECT_EQ(utf8(first.nodeText()) + " " + walk(first, [](auto& p) { return p.stepToNextVisibleText(true); }),
                  c.texts)
            << c.markup;
    }
}

TEST(Position, FindsTheLastDescendant)
{
    const auto document = parseWithRenderMethods("<p>a<b>bc</b><i><br/></i></p>");
    ldomXPointerEx deepest = positionAt(document, "/p");
    ldomXPointerEx text = deepest;
    // The deepest last node is br, inside i. The search for text has to turn back from i, which
    // has none, and ends behind "bc" at offset 2.
    EXPECT_TRUE(deepest.stepToLastDescendant(true) && text.stepToLastTextDescendant(true));
    EXPECT_EQ(utf8(deepest.toPathString()), "/p/i/br.0");
    EXPECT_EQ(utf8(text.toPathString()), "/p/b/text().2");
    EXPECT_FALSE(positionAt(document, "/p/i").stepToLastTextDescendant(true));
}

TEST(Position, IsOrdered)
{
    const auto book = parseWithRenderMethods(kBook);
    // Both directions are listed because one does not follow from the other: an element's position
    // against one of its descendants can answer -1 either way, as /body.3 and /body/p/b do. The
    // end of b still comes before the start of the text behind it.
    const std::tuple<const char*, const char*, int, int> cases[] = {
        {"/body/p/text()[1].0", "/body/p/text()[1].1", -1, 1},
        {"/body/p/b/text().1", "/body/p/text()[2].0", -1, 1},
        {"/body/hr.0", "/body/hr.0", 0, 0},
        {"/body.0", "/body/p/b", -1, 1},
        {"/body.3", "/body/p/b", -1, -1},
    };
    for (const auto& [a, b, forward, backward] : cases) {
        EXPECT_EQ(positionAt(book, a).comparePosition(positionAt(book, b)), forward) << a << " " << b;
        EXPECT_EQ(positionAt(book, b).comparePosition(positionAt(book, a)), backward) << b << " " << a;
    }
}

TEST(Position, FindsTheLinkAroundIt)
{
    const auto document = parseXml("<p><a href='a%20b'><b>1</b></a><a l:href='#a%20b'>2</a>3</p>");
    ldomXPointerBase link;
    // The link is found from a text two levels below it. Its target is decoded, "a%20b" to "a b",
    // whereas one that starts with # is returned as written.
    EXPECT_EQ(utf8(positionAt(document, "/p/a[1]/b/text()").getLinkHrefAndElement(link)), "a b");
    EXPECT_EQ(utf8(link.toPathString()), "/p/a[1].0");
    EXPECT_EQ(utf8(positionAt(document, "/p/a[2]").getLinkHref()), "#a%20b");
    EXPECT_EQ(utf8(positionAt(document, "/p/text()").getLinkHref()), "");
}

TEST(Position, AnUnsetOneGoesNowhere)
{
    ldomXPointerEx none;
    // Every call must fail for the whole expression to be false, so the short circuit does not
    // skip any of them.
    EXPECT_FALSE(none.stepToFirstChild() || none.stepToLastChild() || none.stepToParent() || none.stepToNextElement() ||
                 none.stepToPrevElement() || none.stepToNextText() || none.stepToPrevVisibleText(true) ||
                 none.stepToLastDescendant(true) || none.climbToFinalBlock() || none.stepToNextChar() ||
                 none.stepToPrevWordEnd() || none.seekSentenceStart() || none.stepToNextSentenceEnd());
    EXPECT_TRUE(none.toPathString().isEmpty() && none.toStoredPathString().isEmpty() && none.nodeText().isEmpty());
}

TEST(Position, WalksAndIsOrderedAtAnyDepth)
{
    std::string xml = "<body><hr/><p>";
    std::string numbers;
    // The 300 divs are left open and closed together by the end of p, so each text is one level
    // deeper than the one before, and "after" is back in body.
    for (int i = 0; i < 300; ++i) {
        xml += "<div>" + std::to_string(i);
        numbers += std::to_string(i) + " ";
    }
    const auto document = parseXml(xml + "</p>after</body>");
    EXPECT_EQ(walk(positionAt(document, "/body"), [](auto& p) { return p.stepToNextText(); }), numbers + "after ");

    const ldomXPointerEx last = positionAt(document, "/body/text().0");
    ldomXPointerEx later = last;
    // "later" trails one step behind: the body compares the new position with the previous one
    // before the loop copies it over. At the end it holds the first text, which proves that the
    // walk went all the way.
    for (ldomXPointerEx earlier = last; earlier.stepToPrevText(); later = earlier) {
        ASSERT_EQ(ldomXPointerEx(earlier.node(), 0).comparePosition(later), -1);
        ASSERT_TRUE(document->positionFromString(earlier.toPathString()) == earlier);
    }
    EXPECT_EQ(utf8(later.nodeText()), "0");
}

// -- as text ----------------------------------------------------------------------------------------------------------

// <div><p>1</p><autoBoxing>t<p>2</p></autoBoxing><x.y>3</x.y>u<floatBox/></div>
std::unique_ptr<ldomDocument> boxedDocument()
{
    // Children are counted with the texts: 0 is p, 1 the first box, 2 x.y, 3 the text u and 4 the
    // second box. The boxes are parsed under a plain name and renamed afterwards.
    auto document = parseXml("<div><p id='one'>1</p><box>t<p>2</p></box><x.y>3</x.y>u<box/></div>");
    const ldomNode* div = document->rootElement()->firstChildNode();
    div->childAt(1)->setNameId(ElementId::autoBoxing);
    div->childAt(4)->setNameId(ElementId::floatBox);
    return document;
}

TEST(PositionPath, FollowsEveryChangeOfTheTree)
{
    const auto document = parseXml("<div><p/><q/><p/><p/><p/></div>");
    ldomNode* div = document->rootElement()->firstChildNode();
    const ldomXPointerBase last(div->lastChildNode(), ldomXPointerBase::kWholeNode);
    // The changes build on each other, so their order matters. Renaming q makes the last p the
    // fifth, deleting children 0 to 1 takes away two, adding one in front gives 4, and removing
    // that again gives 3.
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"/div/p[4]", [] {}},
        {"/div/p[5]", [&] { div->childAt(1)->setNameId(ElementId::p); }},
        {"/div/p[3]", [&] { div->deleteChildRange(0, 1); }},
        {"/div/p[4]", [&] { div->addChildElement(0, NamespaceId::none, ElementId::p); }},
        {"/div/p[3]", [&] { div->detachChildAt(0)->destroySubtree(); }},
    };
    for (const auto& [path, change] : changes) {
        change();
        EXPECT_EQ(utf8(last.toPathString()), path);
        EXPECT_EQ(document->positionFromString(text32(path)), last);
    }
}

TEST(PositionPath, EveryFormLeadsBackToTheSameCharacter)
{
    const auto document = boxedDocument();
    // The current form looks through boxes: t counts as a text of div, which makes u text()[2].
    // The legacy form names the box, and u is then the sole text. The numbered form counts
    // children as if the box were not there: 1 is p, 2 is t, 3 the boxed p, 4 x.y and 5 u.
    const std::array<const char*, 3> forms[] = {
        {"/div/p[1]/text().1", "/div/p/text().1", "/1/1/1.1"},
        {"/div/text()[1].1", "/div/autoBoxing/text().1", "/1/2.1"},
        {"/div/p[2]/text().1", "/div/autoBoxing/p/text().1", "/1/3/1.1"},
        {"/div/x.y/text().1", "/div/x.y/text().1", "/1/4/1.1"},
        {"/div/text()[2].1", "/div/text().1", "/1/5.1"},
    };
    ldomNode* root = document->rootElement();
    ldomXPointerEx position(root, 0);
    for (const auto& [current, legacy, numbered] : forms) {
        // The five texts are met in document order, so the rows of the table have to stay in that
        // order.
        ASSERT_TRUE(position.stepToNextText());
        position.setOffset(1);
        EXPECT_EQ(utf8(position.toPathString()), current);
        EXPECT_EQ(utf8(position.toPathStringLegacy()), legacy);
        EXPECT_EQ(utf8(position.toIndexPathString()), numbered);
        EXPECT_TRUE(document->parsePath(root, text32(current)) == position) << current;
        EXPECT_TRUE(document->parsePathLegacy(root, text32(legacy)) == position) << legacy;
        EXPECT_TRUE(document->parsePath(root, text32(numbered)) == position) << numbered;
    }
}

TEST(PositionPath, APlaceInASpanThatIsGoneIsThatOfItsParagraph)
{
    const auto document = parseXml("<p/><p><span>a b</span></p>");
    const ldomXPointerBase paragraph(document->rootElement()->childAt(1), ldomXPointerBase::kWholeNode);
    // There is no third span, and offset 9 is beyond the three letters of "a b". Both fall back to
    // the paragraph as a whole, but a missing paragraph leaves the position unset.
    EXPECT_EQ(document->positionFromString(U"/p[2]/span[3]/text().1"), paragraph);
    EXPECT_EQ(document->positionFromString(U"/p[2]/span/text().9"), paragraph);
    EXPECT_FALSE(document->positionFromString(U"/p[3]/span/text().1").isSet());
}

TEST(PositionPath, ABoxIsWrittenAsItsContentOrItsParent)
{
    const auto document = boxedDocument();
    const ldomNode* div = document->rootElement()->firstChildNode();
    // The offset in a box picks one of its children: 1 is the second, the boxed p. Offset 2 is
    // behind the last child and the other box is empty, so these are written as the parent.
    EXPECT_EQ(utf8(ldomXPointerBase(div->childAt(1), 1).toPathString()), "/div/p[2]");
    EXPECT_EQ(utf8(ldomXPointerBase(div->childAt(1), 2).toPathString()), "/div");
    EXPECT_EQ(utf8(ldomXPointerBase(div->childAt(4), 0).toPathString()), "/div");
    // A single step counts among the node's direct siblings, so u is text()[1] here, although its
    // full path says text()[2].
    EXPECT_EQ(utf8(nodePathStep(div->childAt(3))), "text()[1]");
}

TEST(PositionPath, ContentAfterAnElementIsWrittenAsTheEndOfItsText)
{
    const auto document = parseWithRenderMethods("<div><p>one</p><p>two</p><hr/></div>");
    const auto pathOfAfter = [&](const char* owner) {
        ldomNode* element = positionAt(document, owner).node();
        element->addPseudoElementChild(false);
        return utf8(ldomXPointerBase(element->lastChildNode(), 0).toPathString());
    };
    // hr has no text to point to, so its own path is used. For div, the last text before the added
    // content is "two", and its end is offset 3.
    EXPECT_EQ(pathOfAfter("/div/hr"), "/div/hr");
    EXPECT_EQ(pathOfAfter("/div"), "/div/p[2]/text().3");
}

TEST(PositionPath, NamesThatLookLikeNumbersOrOffsetsLeadBack)
{
    const auto document = parseXml("<div><p/><o:1><v1.0>x</v1.0></o:1></div>");
    ldomNode* root = document->rootElement();
    root->visitNodes([&](ldomNode* node) {
        // A whole node is written without an offset, so the ".0" that ends the name v1.0 must be
        // read as part of the name.
        const ldomXPointerBase position(node, node == root ? 0 : ldomXPointerBase::kWholeNode);
        EXPECT_TRUE(document->parsePath(root, position.toPathString()) == position) << utf8(position.toPathString());
        EXPECT_TRUE(document->parsePathLegacy(root, position.toPathStringLegacy()) == position);
    });
}

TEST(PositionPath, ReadsIdsRelativePathsAndNoNonsense)
{
    const auto document = boxedDocument();
    EXPECT_EQ(utf8(positionAt(document, "#one").toPathString()), "/div/p[1]");
    // Ids are decoded before they are looked up: %6F is the letter o.
    EXPECT_EQ(utf8(positionAt(document, "#%6Fne").toPathString()), "/div/p[1]");
    // A path without a leading slash starts at the root, and a step without an index takes the
    // first match.
    EXPECT_EQ(utf8(positionAt(document, "div/p.1").toPathString()), "/div/p[1].1");
    EXPECT_EQ(utf8(positionAt(document, "/div").resolveRelativePath(U"p[2]/text().0").toPathString()),
              "/div/p[2]/text().0");
    // Indexes start at 1, so p[0] and /div/0 lead nowhere. Offsets may reach the end but not pass
    // it: this p has one child and its text one letter, so 2 is too far. An offset is allowed only
    // in the last step, a huge index must not wrap round to a valid one, and the current form does
    // not accept the name of a box.
    for (const char* path : {"", "#two", "/div/p[3]", "/div/p[0]", "/div/p[]", "/div/p[1", "/div/p[1]x", "/div/0",
                             "/div/1x", "/div//p", "/div/", "/div/p.2", "/div/p/text().2", "/div/p.-1", "/div.0/p",
                             "/div/p[99999999999]", "/div/p/text()/p", "/div/autoBoxing"})
        EXPECT_FALSE(positionAt(document, path).isSet()) << path;
}

TEST(PositionPath, OldVersionsKeepTheLegacyForm)
{
    const auto document = parseXml("<div><box><p>1<br/>2</p></box></div>");
    // The version is set before the first path is read, since it decides how paths are written and
    // understood.
    document->setRequestedDomVersion(20200222);
    document->rootElement()->firstChildNode()->firstChildNode()->setNameId(ElementId::autoBoxing);
    EXPECT_EQ(utf8(positionAt(document, "/div/p/text()[2].1").toStoredPathString()), "/div/autoBoxing/p/text()[2].1");
    // With two texts in p, a step without an index finds none under this version.
    EXPECT_FALSE(positionAt(document, "/div/p/text()").isSet());
}

} // namespace
