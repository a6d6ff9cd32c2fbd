/*
 * Edits small document trees and checks what comes out, often as an XML dump. Each test calls
 * parse(), which builds a document in the fixture, persists it and hands out a node, so edits
 * start from persistent nodes unless a test makes some mutable with modify(). The node pointers
 * lead into that document and last only while the fixture holds it. Child ranges include both
 * ends.
 */
#include <gtest/gtest.h>

#include "core/fatal_error.h"
#include "dom/cache/cache_directory.h"
#include "stream/deadline_timer.h"
#include "style/render_method.h"
#include "style/style_tables.h"
#include "support/parsed_document.h"
#include "support/temporary_directory.h"
#include "support/texts.h"

namespace {

class NodeEdit : public testing::Test {
protected:
    ldomNode* parse(std::string_view xml)
    {
        document = parseXml(xml);
        document->persist(DeadlineTimer());
        return document->rootElement()->lastChildNode();
    }

    std::unique_ptr<ldomDocument> document;
};

TEST_F(NodeEdit, InsertsChildrenWhereItIsTold)
{
    ldomNode* div = parse("<div/>");
    div->appendChildText8("1", true);
    // Index 7 lies past the only child, and such an index appends, as -1 does below.
    div->addChildElement(7, NamespaceId::none, ElementId::b);
    div->addChildElement(0, NamespaceId::epub, ElementId::a);
    // The count is in characters, though these take 2, 3 and 4 bytes in UTF-8. With true the text
    // goes in front of the trailing b, which gives a, 1, the new text, b; the 0 then lands at
    // index 1.
    div->appendChildChars(U"é€𝄞", 3, true);
    div->insertChildText(1, U"0");
    div->addChildElement(-1, NamespaceId::none, ElementId::i);
    EXPECT_EQ(xmlDump(div), "<div><epub:a/>01é€𝄞<b/><i/></div>");
}

TEST_F(NodeEdit, KeepsEverythingThroughAChangeOfForm)
{
    ldomNode* p = parse("<div><l:p a='1' l:b='2'>x<b/></l:p></div>")->firstChildNode();
    p->assignRenderMethod(RenderMethod::final);
    const uint32_t index = p->nodeIndex();
    for (const bool persistent : {false, true}) {
        p->visitNodes([=](ldomNode* node) { persistent ? node->makePersistent() : node->modify(); });
        EXPECT_EQ(p->isPersistent(), persistent);
        EXPECT_EQ(p->nodeIndex(), index);
        EXPECT_EQ(p->renderMethod(), RenderMethod::final);
        EXPECT_EQ(xmlDump(p->firstChildNode()->parentNode()->parentNode()),
                  R"(<div><l:p a="1" l:b="2">x<b/></l:p></div>)");
        // Only p and b count: the text is no element, and the div above them was left alone.
        EXPECT_EQ(document->mutableElementCount(), persistent ? 0 : 2);
    }
}

TEST_F(NodeEdit, ChangesAStoredAttributeInPlaceAndAddsANewOne)
{
    ldomNode* a = parse("<a l:href='old'/>");
    // Any namespace matches the stored l:href, which keeps its prefix. The later call with none
    // does not match it and so adds a second href.
    a->assignAttribute(NamespaceId::any, AttributeId::href, U"new");
    a->setNameId(ElementId::b);
    EXPECT_TRUE(a->isPersistent());
    a->assignAttribute(NamespaceId::none, AttributeId::href, U"plain");
    EXPECT_EQ(xmlDump(a), R"(<b l:href="new" href="plain"/>)");
}

TEST_F(NodeEdit, IdsAndAnchorNamesLeadToTheirElementWhileItLives)
{
    ldomNode* div = parse("<div><p id='one' name='no'><a name='two'/></p><p id='twice'/><b id='twice'/></div>");
    EXPECT_EQ(document->elementById(U"one"), div->childAt(0));
    EXPECT_EQ(document->elementById(U"two"), div->childAt(0)->childAt(0));
    EXPECT_EQ(document->elementById(U"no"), nullptr);

    // Frees three elements: p, the a in it, and the second p. An id entry left behind would then
    // lead to one of the new i elements.
    div->deleteChildRange(0, 1);
    for (int i = 0; i < 3; ++i)
        div->appendChildElement(ElementId::i); // these take the freed slots
    EXPECT_EQ(document->elementById(U"one"), nullptr);
    EXPECT_EQ(document->elementById(U"two"), nullptr);
    EXPECT_EQ(document->elementById(U"twice"), div->childAt(0));
}

TEST_F(NodeEdit, ATextTooLongForOneNodeIsSplitBetweenCharacters)
{
    String32 text(U"a");
    // With the a this is 150001 bytes of UTF-8, and each € starts one byte after a multiple of
    // three, so a cut at such a multiple would split a character. The text takes three nodes,
    // which with x and b makes five children.
    text.appendRepeated(U'€', 50000);
    ldomNode* p = parse("<p>x<b/></p>");
    p->appendChildChars(text.data(), text.length(), true);
    EXPECT_EQ(p->childCount(), 5);
    EXPECT_EQ(p->lastChildNode()->nameId(), ElementId::b);
    EXPECT_TRUE(p->textContent() == String32(U"x") + text);

    p->firstChildNode()->setText(text);
    document->persist(DeadlineTimer());
    EXPECT_TRUE(p->textContent() == text + text);
}

TEST_F(NodeEdit, MovesARangeOfChildren)
{
    ldomNode* div = parse("<div>1<b>2</b>3<i/><p>0</p></div>");
    ldomNode* p = div->lastChildNode();
    div->childAt(1)->modify();
    div->moveChildrenTo(p, 0, 2);
    EXPECT_EQ(xmlDump(div), "<div><i/><p>01<b>2</b>3</p></div>");
    EXPECT_TRUE(p->isPersistent());
    for (int i = 0; i < p->childCount(); ++i)
        EXPECT_EQ(p->childAt(i)->parentNode(), p);
}

TEST_F(NodeEdit, AddsEachPseudoElementOnceEvenWhenItIsBoxed)
{
    ldomNode* p = parse("<p>x</p>");
    p->addPseudoElementChild(true);
    p->addPseudoElementChild(false);
    // The box is created first, as an argument, which shifts the three children to 1 to 3. The
    // calls after the move must find the pseudo elements inside the box.
    p->moveChildrenTo(p->addChildElement(0, NamespaceId::none, ElementId::autoBoxing), 1, 3);
    p->addPseudoElementChild(true);
    p->addPseudoElementChild(false);
    EXPECT_EQ(xmlDump(p), R"(<p><autoBoxing><pseudoElem Before=""/>x<pseudoElem After=""/></autoBoxing></p>)");
}

TEST_F(NodeEdit, DestroyingLeavesNothingBehindForTheNextNode)
{
    ldomNode* div = parse("<div>a<p>b<i>c</i></p>d</div>");
    const int nodes = document->liveNodeCount();
    ldomNode* p = div->childAt(1);
    p->visitElements([](ldomNode* element) { element->assignStyle(new StyleRecord); });
    p->writeRenderBox({.y = 5});
    p->lastChildNode()->visitNodes([](ldomNode* node) { node->modify(); });

    div->deleteChildRange(1, 1);
    EXPECT_EQ(xmlDump(div), "<div>ad</div>");
    EXPECT_FALSE(p->isInUse());
    EXPECT_EQ(document->liveNodeCount(), nodes - 4);
    EXPECT_EQ(document->mutableElementCount(), 1);
    EXPECT_EQ(document->styleTable().itemCount(), 0);

    // Slots freed last are reused first, so getting p back shows that it was freed after i. Its
    // old style and box must not show through.
    EXPECT_EQ(div->appendChildElement(ElementId::q), p);
    EXPECT_EQ(p->style(), nullptr);
    EXPECT_EQ(ldomRenderBoxAccess(p).getY(), 0);
}

TEST_F(NodeEdit, EditsATreeWhoseChunksKeepBeingSwappedOut)
{
    const TemporaryDirectory folder;
    ASSERT_TRUE(ldomDocCache::openDirectory(text32(folder.path()), 64 << 20));
    // The factor has to be small while parse() creates the document, and is put back right after.
    setStorageSizeMultiplier(0.02f);
    std::string paragraphs;
    for (int i = 0; i < 3000; ++i)
        paragraphs += "<p><b>" + std::to_string(i) + "</b></p>";
    ldomNode* body = parse("<body><div>" + paragraphs + "</div><div>" + paragraphs + "</div></body>");
    setStorageSizeMultiplier(1);
    EXPECT_TRUE(document->hasCacheFile());

    const int nodes = document->liveNodeCount();
    body->deleteChildRange(0, 0);
    EXPECT_EQ(document->liveNodeCount(), nodes - 9001);
    body->firstChildNode()->moveChildrenTo(body, 0, 2999);
    EXPECT_TRUE(xmlDump(body) == "<body><div/>" + paragraphs + "</body>");

    // As a fixture member the document would outlive folder, so it is destroyed before the cache
    // is closed and the folder goes.
    document.reset();
    ldomDocCache::close();
}

TEST_F(NodeEdit, PersistingWithoutTimeConvertsOneNodeEachCall)
{
    ldomNode* p = parse("<p>x<b/></p>");
    p->visitNodes([](ldomNode* node) { node->modify(); });
    // Three nodes are mutable, p, x and b, so the third call is the one that finishes.
    EXPECT_EQ(document->persist(DeadlineTimer(0)), SaveResult::TimedOut);
    EXPECT_EQ(document->persist(DeadlineTimer(0)), SaveResult::TimedOut);
    EXPECT_EQ(document->persist(DeadlineTimer(0)), SaveResult::Done);
    p->visitNodes([](ldomNode* node) { EXPECT_TRUE(node->isPersistent()); });
}

TEST_F(NodeEdit, AChildForATextNodeIsFatal)
{
    // Static, so that the handler can reach it without a capture. The handler returns, and the
    // failed call then goes on to give back null.
    static int fatalCode = 0;
    ldomNode* text = parse("<p>x</p>")->firstChildNode();
    setFatalHandler([](int code, const char*) { fatalCode = code; });
    EXPECT_EQ(text->appendChildElement(ElementId::b), nullptr);
    setFatalHandler(nullptr);
    EXPECT_EQ(fatalCode, 125);
}

} // namespace
