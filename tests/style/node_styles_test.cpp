/*
 * Builds small styled documents and checks the bookkeeping between elements, the style table and
 * the font table. Most tests change a style through giveFontSize(), then compare the use counts of
 * both tables with a count made by walking the elements, or look at the font that an element ends
 * up with. The paragraphs a and b match no rule of kCss, so they start with one shared style
 * record and part only when a test changes one of them.
 */
#include <gtest/gtest.h>

#include "style/node_style.h"
#include "style/style_tables.h"
#include "support/recording_log.h"
#include "support/styled_document.h"

namespace {

constexpr char kMarkup[] = "<p id='a'>a</p><p id='b'>b</p><h1 id='c'>c <b class='left'>d</b></h1>";
constexpr char kCss[] = "h1 { font-size: 30px } .left { float: left }";

void giveFontSize(ldomNode* element, int size)
{
    // Elements with equal styles share one record, so writing into it directly would change the
    // others as well.
    StyleRef style = workingCopyOf(*element->style());
    style->fontSize = StyleLength::pixels(size);
    element->assignStyle(style);
    EXPECT_TRUE(element->lookupStyleAndFont());
}

// Counts the uses that the elements really have and expects the tables to hold exactly these. A
// use that is leaked or given back twice shows up, and an entry that no element uses must stand at
// 0.
void expectOneUseForEachElement(ldomDocument& document)
{
    std::vector<int> styleUses(size_t(document.styleTable().entryCount()));
    std::vector<int> fontUses(size_t(document.fontTable().entryCount()));
    document.forEachElement([&](const ldomNode* element) {
        ++styleUses.at(document.styleIndexOf(element->nodeIndex()));
        ++fontUses.at(document.fontIndexOf(element->nodeIndex()));
    });
    for (size_t i = 0; i < styleUses.size(); ++i)
        EXPECT_EQ(document.styleTable().useCount(int(i)), styleUses[i]) << "style " << i;
    for (size_t i = 0; i < fontUses.size(); ++i)
        EXPECT_EQ(document.fontTable().useCount(int(i)), fontUses[i]) << "font " << i;
}

TEST(NodeStylesTest, EachElementHoldsOneUseWhateverHappensToIt)
{
    StyledDocument book(kMarkup, kCss);
    EXPECT_EQ(book.byId("a")->style(), book.byId("b")->style());
    expectOneUseForEachElement(book.document());

    book.body()->restyleSubtree(nullptr);
    giveFontSize(book.byId("a"), 30);
    // Setting the font that the element already has must not add a second use.
    book.byId("b")->setFont(book.byId("b")->fontRef());
    expectOneUseForEachElement(book.document());

    // Deleted elements are no longer visited by the count, so their uses must have been given
    // back.
    book.body()->deleteChildRange(1, 2);
    expectOneUseForEachElement(book.document());
    book.restyle();
    expectOneUseForEachElement(book.document());
}

TEST(NodeStylesTest, AStyleThatReusesAnIndexGetsItsOwnFont)
{
    const StyledDocument book(kMarkup, kCss);
    giveFontSize(book.byId("b"), 41);
    // At 41 the element shares the style of b. From 42 on it is the only user of its style, so
    // each change leaves an index free for a later style, which must not show the earlier one's
    // font.
    for (const int size : {41, 42, 43, 44}) {
        giveFontSize(book.byId("a"), size);
        EXPECT_EQ(book.byId("a")->font()->fontSize(), size);
    }
    book.byId("b")->assignStyle(book.byId("c")->computedStyle()); // frees a style while its font lives on
    giveFontSize(book.byId("a"), 45);
    EXPECT_EQ(book.byId("a")->font()->fontSize(), 45);
}

TEST(NodeStylesTest, AFreedFontIsNotFoundByItsStyleAgain)
{
    StyledDocument book(kMarkup, kCss);
    giveFontSize(book.byId("a"), 41);
    // The font of size 41 loses its only use here, while the style that asks for 41 stays in use.
    book.byId("a")->setFont(book.fonts().font(20));
    giveFontSize(book.byId("b"), 42);

    ASSERT_TRUE(book.byId("a")->lookupStyleAndFont());
    EXPECT_EQ(book.byId("a")->font()->fontSize(), 41);
    expectOneUseForEachElement(book.document());
}

TEST(NodeStylesTest, ElementsKeepAStyleWhenTheTableIsFull)
{
    const StyledDocument book(kMarkup, kCss);
    // Index 0 counts as an entry too, so the loop ends when kMaxIndex itself is taken.
    for (int width = 0; book->styleTable().entryCount() <= StyleRefTable::kMaxIndex; ++width) {
        StyleRef filler(new StyleRecord);
        filler->width = StyleLength::pixels(width);
        book->styleTable().findOrAdd(filler);
    }
    const RecordingLog log(ZRLog::ERROR);
    giveFontSize(book.byId("a"), 41);
    // The changed style found no place, so the element still has the record that it shares with b.
    EXPECT_EQ(book.byId("a")->style(), book.byId("b")->style());

    ldomNode* added = book.byId("c")->appendChildElement(ElementId::td);
    added->initStyleFromParent();
    EXPECT_TRUE(added->style() && added->font());
    EXPECT_EQ(log.lines().size(), 1u);
}

TEST(NodeStylesTest, FontsAreFoundAgainForRestoredStyles)
{
    const StyledDocument book(kMarkup, kCss);
    std::vector<StyleRef> stored = book->styleTable().toIndexedList();
    const int lostIndex = book->styleIndexOf(book.byId("c")->nodeIndex());
    // Leaves a gap in the restored table at the index that c still refers to.
    stored[size_t(lostIndex)] = nullptr;
    book->styleTable().rebuildFrom(stored);
    book->fontTable().clear();

    const RecordingLog log(ZRLog::ERROR);
    book->rebuildStyleCachesAfterLoad(true);
    EXPECT_EQ(book.byId("a")->font()->fontSize(), 20);
    // An element whose style is lost falls back to index 0, which has no style, so the lookup
    // below fails.
    EXPECT_EQ(book->styleIndexOf(book.byId("c")->nodeIndex()), 0);
    EXPECT_TRUE(log.has("ERROR Loaded style index " + std::to_string(lostIndex) + " not found in style collection"));
    EXPECT_FALSE(book.byId("c")->lookupStyleAndFont());

    book->rebuildStyleCachesAfterLoad(false);
    EXPECT_EQ(book.byId("a")->style(), nullptr);
}

} // namespace
