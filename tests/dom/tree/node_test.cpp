/*
 * Asks nodes about their names, neighbours, attributes, text and styles without caring how they
 * are stored: each NodeQuery test runs once on mutable and once on persistent nodes. parse()
 * builds the document, gives internal elements their real names back and then converts the nodes
 * to the form under test. Tests find nodes by id or by position, and each new parse() destroys the
 * nodes of the one before. The test of the document registry stands apart and needs no form.
 */
#include "dom/tree/node.h"

#include <gtest/gtest.h>
#include <strings.h>

#include "style/render_method.h"
#include "style/style_record.h"
#include "support/parsed_document.h"
#include "support/texts.h"

namespace {

// The parser lower-cases names, so that no book can name an internal element.
void restoreInternalName(ldomNode* element)
{
    // Only the first ElementId::pseudoElem entries of the table are tried, without regard to case,
    // so a parsed autoboxing becomes autoBoxing again.
    for (const ElementNameEntry& entry : std::span(builtinElementNames, ElementId::pseudoElem)) {
        if (strcasecmp(entry.name, utf8(element->elementName()).c_str()) == 0)
            element->setNameId(entry.id);
    }
}

// Every question is asked of both forms of the nodes.
class NodeQuery : public testing::TestWithParam<bool> {
protected:
    ldomNode* parse(std::string_view xml)
    {
        document = parseXml(xml);
        document->rootElement()->visitElements(restoreInternalName);
        document->rootElement()->visitNodes(
            [](ldomNode* node) { GetParam() ? node->makePersistent() : node->modify(); });
        return document->rootElement()->lastChildNode();
    }
    ldomNode* byId(const Char32* id) const { return document->elementById(id); }
    // Null becomes a word, so that a missing node can be compared like the others.
    static std::string dump(ldomNode* node) { return node ? xmlDump(node) : "none"; }

    static void style(ldomNode* element, Display display, FloatSide side = FloatSide::None)
    {
        StyleRef record = new StyleRecord;
        record->display = display;
        record->floatSide = side;
        element->assignStyle(record);
    }

    std::unique_ptr<ldomDocument> document;
};

INSTANTIATE_TEST_SUITE_P(Persistent, NodeQuery, testing::Bool());

TEST_P(NodeQuery, KnowsItsNamesAndFamily)
{
    ldomNode* div = parse("<div>a<p>b</p><epub:note/><p>c</p></div>");
    EXPECT_EQ(div->nameId(), ElementId::div);
    EXPECT_TRUE(div->hasElementName8("div"));
    EXPECT_TRUE(div->parentNode()->isTopNode());
    EXPECT_EQ(div->parentNode()->indexInParent(), 0);
    EXPECT_EQ(div->childAt(4), nullptr);
    EXPECT_EQ(div->childAt(-1), nullptr);

    ldomNode* note = div->childAt(2);
    EXPECT_EQ(utf8(note->namespaceName() + U":" + note->elementName()), "epub:note");
    EXPECT_EQ(note->elementDefaults(), nullptr);
    // The top node is at level 1 and div at 2.
    EXPECT_EQ(note->nodeLevel(), 3);

    ldomNode* text = div->firstChildNode();
    EXPECT_TRUE(div->isChildTextAt(0));
    EXPECT_EQ(text->parentNode(), div);
    EXPECT_EQ(text->nameId() + text->childCount() + text->attributeCount(), 0);
    EXPECT_FALSE(text->hasElementName8("unheard-of"));
    EXPECT_EQ(div->childElementAt(0), nullptr);

    // An index of -1 gives the first match. Index 1 counts matches, not children, and so gives the
    // second p.
    EXPECT_EQ(dump(div->matchingChildElement(NamespaceId::any, ElementId::p, -1)), "<p>b</p>");
    EXPECT_EQ(dump(div->matchingChildElement(NamespaceId::none, ElementId::p, 1)), "<p>c</p>");
    EXPECT_EQ(dump(div->matchingChildElement(NamespaceId::epub, ElementId::p, 0)), "none");
    // The path ends with 0 and starts below the node that is asked: the root element finds div and
    // then its first p, while div has no div child.
    const uint16_t path[] = {ElementId::div, ElementId::p, 0};
    EXPECT_EQ(document->rootElement()->elementAtIdPath(path), div->childAt(1));
    EXPECT_EQ(div->elementAtIdPath(path), nullptr);
}

TEST_P(NodeQuery, FindsItsPlaceInALongListInAnyOrder)
{
    ldomNode* div = parse("<div/>");
    for (int i = 0; i < 101; ++i)
        i % 2 ? div->addChildText(U"t") : div->appendChildElement(ElementId::p);
    // 101 is prime, so i * 37 % 101 visits each position once, out of order: 0, 37, 74, 10 and so
    // on.
    for (int i = 0; i < 101; ++i)
        ASSERT_EQ(div->childAt(i * 37 % 101)->indexInParent(), i * 37 % 101);

    ldomNode* last = div->lastChildNode();
    EXPECT_EQ(last->indexInParent(), 100);
    // Takes away 80 children, so the last one moves from 100 to 20, and a position remembered from
    // before would be wrong.
    div->deleteChildRange(20, 99);
    EXPECT_EQ(last->indexInParent(), 20);
    EXPECT_EQ(div->detachChildAt(20)->indexInParent(), -1);
}

TEST_P(NodeQuery, LooksThroughBoxes)
{
    ldomNode* div = parse("<div>x<autoBoxing><a id='a'/><floatBox><inlineBox/></floatBox>y</autoBoxing>"
                          "<pseudoElem/><floatBox id='f'><b id='b'/></floatBox><autoBoxing/></div>");
    ldomNode* a = byId(U"a");
    ldomNode* b = byId(U"b");
    // Boxes are stepped over unless their kind is named: b lies in f, yet its parent is div until
    // floatBox is asked for.
    EXPECT_EQ(b->parentThroughBoxes(), div);
    EXPECT_EQ(b->parentThroughBoxes(ElementId::floatBox), byId(U"f"));
    EXPECT_EQ(dump(div->firstChildThroughBoxes()), "x");
    EXPECT_EQ(div->firstChildThroughBoxes(true), a);
    // The last child is an empty box, so the search goes back into f.
    EXPECT_EQ(div->lastChildThroughBoxes(), b);
    EXPECT_EQ(div->lastChildThroughBoxes(false, ElementId::floatBox), byId(U"f"));

    EXPECT_EQ(dump(a->nextSiblingThroughBoxes()), "y");
    // The text y is skipped because true asks for elements only, and the pseudo element is passed
    // over too.
    EXPECT_EQ(a->nextSiblingThroughBoxes(true), b);
    EXPECT_EQ(b->nextSiblingThroughBoxes(), nullptr);
    EXPECT_EQ(b->previousSiblingThroughBoxes(true), a);
    EXPECT_EQ(dump(a->previousSiblingThroughBoxes()), "x");
    EXPECT_EQ(a->previousSiblingThroughBoxes(true), nullptr);
    EXPECT_EQ(byId(U"f")->nextSiblingThroughBoxes(), b);

    int counter = 0;
    // Positions count from 1, without boxes or the pseudo element: x is 1, a 2, y 3 and b 4. The
    // counter has to start at 0 for each question.
    EXPECT_EQ(div->positionThroughBoxes(b, isAnyNodeFilter, counter), 4);
    EXPECT_EQ(div->positionByIdThroughBoxes(b, ElementId::b, counter = 0), 1);
    EXPECT_EQ(a->positionThroughBoxes(b, isAnyNodeFilter, counter = 0), -1);
    EXPECT_EQ(dump(div->findChildThroughBoxes(2, isTextNodeFilter, counter = 0)), "y");
    EXPECT_EQ(div->findChildByIdThroughBoxes(-1, ElementId::b, counter = 0), b);
    EXPECT_EQ(div->findChildByIdThroughBoxes(2, ElementId::b, counter = 0), nullptr);
}

TEST_P(NodeQuery, WalksInDocumentOrder)
{
    ldomNode* div = parse("<div><p id='p'><b>1</b>2<i><u/></i></p><q>3</q></div>");
    std::string seen;
    const auto note = [&seen](ldomNode* node) {
        seen += utf8(node->isText() ? node->textContent() : node->elementName()) + " ";
    };

    div->visitNodes(note);
    EXPECT_EQ(std::exchange(seen, ""), "div p b 1 2 i u q 3 ");
    div->visitElementsPostOrder(note);
    EXPECT_EQ(std::exchange(seen, ""), "b u i p q div ");
    // Refusing i leaves out its whole subtree, so u is not visited either.
    div->visitMatchingElements(note, [](ldomNode* element) { return element->nameId() != ElementId::i; });
    EXPECT_EQ(std::exchange(seen, ""), "div p b q ");
    // nextInSubtree() itself moves node on. Starting at p, it gives what lies below p and stops
    // before q.
    for (ldomNode* node = byId(U"p"); ldomNode::nextInSubtree(node, byId(U"p"));)
        note(node);
    EXPECT_EQ(seen, "b 1 2 i u ");

    // The last child i holds no text, so the answer comes from before it.
    EXPECT_EQ(dump(byId(U"p")->lastTextDescendant()), "2");
    div->insertChildText(0, U" \n");
    EXPECT_EQ(dump(div->firstTextDescendant()), " \n");
    EXPECT_EQ(dump(div->firstTextDescendant(true)), "1");
}

TEST_P(NodeQuery, ReadsAttributesByNamespace)
{
    ldomNode* div = parse("<div l:href='one' href='two' title=''><p><b lang='de'/></p><i lang='fr'/></div>");
    // When no namespace is given, the first href wins, whatever its prefix.
    EXPECT_EQ(utf8(div->attributeValue(AttributeId::href)), "one");
    EXPECT_EQ(utf8(div->attributeValueById(NamespaceId::none, AttributeId::href)), "two");
    EXPECT_EQ(utf8(div->attributeValueByName8("", "href")), "one");
    EXPECT_EQ(utf8(div->attributeValueByName(U"xlink", U"href")), "");
    EXPECT_TRUE(div->hasAttribute(AttributeId::title));
    EXPECT_FALSE(div->hasAttribute(AttributeId::lang));
    // Document order decides, not depth: b is deeper than i but comes first.
    EXPECT_EQ(utf8(div->attributeValueInSubtree(NamespaceId::any, AttributeId::lang)), "de");
    EXPECT_EQ(div->attributeAt(3), nullptr);
}

TEST_P(NodeQuery, NamesThePictureOfAnImage)
{
    // An xlink:href goes before l:href, and that before a plain href. Names from src are
    // percent-decoded, and a recindex is read as a number, so 00012 becomes 12.
    const std::pair<const char*, const char*> cases[] = {
        {"<image href='#c' l:href='#b' xlink:href='#a'/>", "#a"},
        {"<image href='#c' l:href='#b'/>", "#b"},
        {"<img href='' src='my%20cat.png'/>", "my cat.png"},
        {"<img recindex='00012'/>", "mobi_image_12"},
        {"<img src='a'/>", ""},
        {"<img/>", ""},
        {"<a href='page.html'/>", ""},
    };
    for (const auto& [xml, name] : cases)
        EXPECT_EQ(utf8(parse(xml)->imageReferenceName()), name) << xml;
}

TEST_P(NodeQuery, JoinsTextWithADelimiterAfterBlocks)
{
    ldomNode* div = parse("<div><p id='a'>яб</p>cd<b>e</b><p id='b'>fg</p></div>");
    style(byId(U"a"), Display::Block);
    style(byId(U"b"), Display::Block);
    EXPECT_EQ(utf8(div->textContent()), "ябcdefg");
    EXPECT_EQ(utf8(div->textContent('\n')), "яб\ncdefg");
    // The limit is tested between text nodes, which are not cut: after яб the count is 2, below 3,
    // so cd is still added whole. The 8-bit form counts bytes, and яб already has 4.
    EXPECT_EQ(utf8(div->textContent(0, 3)), "ябcd");
    EXPECT_EQ(div->textContent8('|').view(), "яб|cdefg");
    EXPECT_EQ(div->textContent8(0, 3).view(), "яб");
}

TEST_P(NodeQuery, TellsWhatStylesMakeOfItsChildren)
{
    ldomNode* div = parse("<div><floatBox/><p>x</p><td/></div>");
    const auto kinds = [div](bool checkFloats) {
        bool blocks = false, inlines = false, tableParts = false, floats = false;
        classifyChildNodes(div, blocks, inlines, tableParts, floats, checkFloats);
        return std::string(blocks, 'B') + std::string(inlines, 'i') + std::string(tableParts, 'T') +
               std::string(floats, 'F');
    };
    style(div->childAt(0), Display::Inline, FloatSide::Left);
    style(div->childAt(1), Display::None);
    style(div->childAt(2), Display::TableCell);
    div->visitElements(inlineRenderMethodVisitor);
    EXPECT_EQ(div->childAt(1)->renderMethod(), RenderMethod::invisible);
    // The box and td are inline, and the hidden p counts as nothing. Once td is final it shows up
    // as block and table part, and with floats checked the box is F and no longer i.
    EXPECT_EQ(kinds(false), "i");
    div->childAt(2)->assignRenderMethod(RenderMethod::final);
    EXPECT_EQ(kinds(true), "BTF");
    EXPECT_EQ(document->countFinalBlocks(), 1);

    EXPECT_TRUE(div->childAt(1)->firstChildNode()->isInHiddenSubtree());
    EXPECT_FALSE(div->isInHiddenSubtree());
    EXPECT_TRUE(div->childAt(0)->isActiveFloatBox());
    document->setBlockRenderingFlags(1);
    EXPECT_FALSE(div->childAt(0)->isActiveFloatBox());
}

TEST(DocumentRegistry, HoldsSixteenDocumentsWhoseNodesFindTheirOwn)
{
    std::vector<std::unique_ptr<ldomDocument>> documents;
    // The registry has 16 places for all documents alive, so reaching that number here needs those
    // of earlier tests to be destroyed.
    while (ldomDocument::canCreate())
        documents.push_back(parseXml("<p>" + std::to_string(documents.size()) + "</p>"));
    ASSERT_EQ(documents.size(), 16u);
    EXPECT_EQ(ldomNode::registerDocument(documents[0].get()), -1);
    for (size_t i = 0; i < documents.size(); ++i)
        EXPECT_EQ(utf8(documents[i]->rootElement()->textContent()), std::to_string(i));

    const int freed = documents[5]->registryIndex();
    documents[5].reset();
    // Only one place is free, so the new document must get it.
    EXPECT_EQ(emptyDocument()->registryIndex(), freed);
}

} // namespace
