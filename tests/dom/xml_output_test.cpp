/*
 * Builds a small tree by hand and compares the XML that comes out of it, for the whole document
 * and for a single node. Stored text goes out unescaped, so & and < stay as they are, and the xml
 * element turns into the declaration.
 */
#include "dom/xml_output.h"

#include <gtest/gtest.h>

#include "support/faulty_device.h"
#include "support/parsed_document.h"

namespace {

class XmlOutput : public testing::Test {
protected:
    void fill()
    {
        ldomNode* root = document->rootElement();
        root->appendChildElement(ElementId::xml)->assignAttribute(NamespaceId::none, AttributeId::version, U"1.0");
        ldomNode* p = root->addChildElement(-1, NamespaceId::epub, ElementId::p);
        p->assignAttribute(NamespaceId::l, AttributeId::href, U"a&b");
        p->addChildText(U"1 < 2");
        p->appendChildElement(ElementId::br);
    }

    std::unique_ptr<ldomDocument> document = emptyDocument();
    LVCountedRef<FaultyDevice> device = new FaultyDevice;
};

TEST_F(XmlOutput, WritesTheTreeAsItIsStored)
{
    fill();
    ASSERT_TRUE(document->writeXmlDump(device, false));
    EXPECT_EQ(device->bytes, "\xEF\xBB\xBF<?xml version=\"1.0\"?><epub:p l:href=\"a&b\">1 < 2<br/></epub:p>");
}

TEST_F(XmlOutput, IndentsByTheLevelInTheDocument)
{
    fill();
    // The indent counts from the document's root, not from the node handed in: p begins at four
    // spaces and its children at six.
    EXPECT_EQ(nodeTreeText(document->rootElement()->lastChildNode(), true).view(),
              "    <epub:p l:href=\"a&b\">\n      1 < 2\n      <br/>\n    </epub:p>\n");
}

TEST_F(XmlOutput, TellsWhenNothingWasWritten)
{
    // The tree is still empty here, so this line has to come before fill().
    EXPECT_FALSE(document->writeXmlDump(device, false));
    fill();
    EXPECT_FALSE(document->writeXmlDump(nullptr, false));
    device->room = 0;
    EXPECT_FALSE(writeNodeTree(*device, document->rootElement(), false));
}

} // namespace
