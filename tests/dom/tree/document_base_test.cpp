/*
 * Checks the tables in which a document keeps ids for names and attribute values, and the block
 * they are saved in. The first tests look names up and add new ones. The later ones write the
 * tables with mapsOf() and load them with readMaps(), which must take the block whole or refuse
 * it. Ids have to stay as they are throughout, since stored books rely on them.
 */
#include "dom/tree/document_base.h"

#include <gtest/gtest.h>

#include "style/style_codes.h"
#include "support/parsed_document.h"
#include "support/temporary_directory.h"
#include "support/texts.h"

namespace {

TEST(DocumentNames, BuiltinNamesHaveTheIdsOfStoredBooks)
{
    const auto document = emptyDocument();
    EXPECT_EQ(document->elementIdForName(U"DocFragment"), 8);
    EXPECT_EQ(document->elementIdForName8("image"), 157);
    EXPECT_EQ(document->elementIdForName8("annotation-xml"), 232);
    EXPECT_EQ(document->attributeIdForName8("StyleSheet"), 31);
    EXPECT_EQ(document->attributeIdForName(U"rowlines"), 124);
    EXPECT_EQ(document->namespaceIdForName(U"epub"), 6);
    // The ids run from 1 without a gap, each being the entry's place in the table plus one, and an
    // entry with id 0 closes the table.
    for (const ElementNameEntry* entry = builtinElementNames; entry->id; ++entry)
        EXPECT_EQ(document->findElementId8(entry->name), entry - builtinElementNames + 1) << entry->name;
}

TEST(DocumentNames, UnknownNamesGetTheNextIdOnceAndOnlyInTheirDocument)
{
    const auto document = emptyDocument();
    // Finding adds nothing and gives 0 for an unknown name; asking for the id is what makes one,
    // for elements from 512 up.
    EXPECT_EQ(document->findElementId8("P"), 0);
    EXPECT_EQ(document->elementIdForName(U"P"), 512);
    EXPECT_EQ(document->elementIdForName8("глава"), 513);
    EXPECT_EQ(document->elementIdForName8("глава"), 513);
    EXPECT_EQ(document->elementIdForName8("P"), 512);
    EXPECT_EQ(document->namespaceIdForName8("dc"), 32);
    EXPECT_EQ(emptyDocument()->findElementId8("P"), 0);
    EXPECT_EQ(utf8(document->unknownNames()[0]), "P глава");

    const TemporaryDirectory folder;
    document->dumpUnknownNames(folder.file("names").c_str());
    const std::string rule = std::string(31, '-') + "\n";
    EXPECT_EQ(readFile(folder.file("names")), "Unknown elements:\n512 P\n513 глава\n" + rule + "Unknown attributes:\n" +
                                                  rule + "Unknown namespaces:\n32 dc\n" + rule);
}

TEST(DocumentNames, EndlessNewNamesNeverBecomeBuiltinOnes)
{
    const auto document = emptyDocument();
    // 16 bits leave 65024 ids from 512 up, so 70000 names use them up. A counter that simply ran
    // on would wrap to 0 and then into the builtin ids.
    for (int i = 0; i < 70000; ++i) {
        const uint16_t id = document->elementIdForName8(("n" + std::to_string(i)).c_str());
        ASSERT_TRUE(id >= 512 && id != NamespaceId::any) << i;
    }
    EXPECT_EQ(document->findElementId8("n40000"), 40512);
}

TEST(DocumentNames, ATakenIdKeepsItsName)
{
    ldomNameTable table(64);
    EXPECT_TRUE(table.addItem(3, U"first"));
    EXPECT_FALSE(table.addItem(3, U"second"));
    EXPECT_FALSE(table.addItem(0, U"nothing"));
    EXPECT_EQ(table.findByName(U"second"), nullptr);
    EXPECT_EQ(table.count(), 1);
}

TEST(DocumentNames, ATableWithAnImpossibleItemIsNotReadBack)
{
    const auto readsBack = [](uint16_t id, int display, int whiteSpace) {
        ldomNameTable table(1024);
        const ElementDefaultProps defaults{true, false, Display(display), WhiteSpace(whiteSpace)};
        table.addItem(id, U"x", &defaults);
        PackBuffer buffer(0, true);
        table.packInto(buffer);
        buffer.reset();
        // The entry is looked up only when the table has been read, as after a refusal there may
        // be none to compare.
        return table.unpackFrom(buffer) && *table.findByName8("x")->defaults == defaults;
    };
    // The highest values that pass: a table of 1024 takes ids up to 1023, display goes up to 18
    // and white space to 6. Each line below goes one too far in one of the three.
    EXPECT_TRUE(readsBack(1023, 18, 6));
    EXPECT_FALSE(readsBack(1024, 4, 0));
    EXPECT_FALSE(readsBack(5, 19, 0));
    EXPECT_FALSE(readsBack(5, 4, 7));
}

std::string mapsOf(const ldomDocument& document)
{
    PackBuffer buffer(0, true);
    document.serializeMaps(buffer);
    // An error gives an empty block, which readMaps() refuses.
    return {reinterpret_cast<const char*>(buffer.data()), size_t(buffer.hasError() ? 0 : buffer.position())};
}

bool readMaps(ldomDocument& document, std::string bytes)
{
    PackBuffer buffer(bytes.data(), int(bytes.size()));
    return document.deserializeMaps(buffer);
}

TEST(DocumentNames, NamesValuesAndIdsComeBackFromTheirBlock)
{
    const auto original = parseXml("<dc:book own='я'><p id='b'/><p id='a'/></dc:book>");
    const auto reopened = parseXml("<q><i/><b/></q>");
    ASSERT_TRUE(readMaps(*reopened, mapsOf(*original)));
    EXPECT_EQ(mapsOf(*reopened), mapsOf(*original));
    EXPECT_EQ(reopened->elementById(U"a")->nodeIndex(), original->elementById(U"a")->nodeIndex());
    EXPECT_EQ(reopened->elementIdForName8("book"), 512);
    // What is read also settles where new ids go on, so a new name does not get the 512 of book.
    EXPECT_EQ(reopened->elementIdForName8("next"), 513);
}

TEST(DocumentNames, ABlockCutOrChangedAnywhereIsRefused)
{
    ldomDocument document;
    ldomNode* element = document.rootElement()->appendChildElement(document.elementIdForName8("p"));
    element->assignAttribute(NamespaceId::none, document.attributeIdForName8("id"), U"a");
    const std::string whole = mapsOf(document);
    for (size_t i = 0; i < whole.size(); ++i) {
        std::string changed = whole;
        changed[i] ^= 0x40;
        // One flipped bit in any byte must be noticed, and so must any missing end.
        EXPECT_FALSE(readMaps(document, changed)) << i;
        EXPECT_FALSE(readMaps(document, whole.substr(0, i))) << i;
    }
    // After all those refusals the same document still takes the whole block and finds its
    // element.
    ASSERT_TRUE(readMaps(document, whole));
    EXPECT_EQ(document.elementById(U"a"), element);
}

TEST(DocumentNames, PicturesInAttributesComeBackToo)
{
    const auto original = emptyDocument();
    // Longer than the 65535 characters a 16-bit length can count.
    const std::u32string picture(70000, 'x');
    const uint32_t id = original->valueIdFor(picture.c_str());
    const auto reopened = emptyDocument();
    ASSERT_TRUE(readMaps(*reopened, mapsOf(*original)));
    EXPECT_TRUE(reopened->attributeValueOf(id) == picture.c_str());
}

} // namespace
