// Whatever a book nests into whatever, boxing must leave a tree that layout can take, with all of its text.
#include <gtest/gtest.h>

#include <random>

#include "support/styled_document.h"
#include "support/texts.h"

namespace {

using Names = std::vector<std::string>;

// Cells are listed twice, so they come up twice as often as other tags.
const Names kTags{"div", "p",  "span", "b",  "table", "tbody", "tr", "td", "td",  "caption", "colgroup",
                  "col", "li", "img",  "br", "ruby",  "rt",    "rb", "rp", "rtc", "rbc",     "unknown"};
// Boxing uses these names for its own elements. A book may contain them as well, and such elements
// must not be mistaken for boxes that are sound.
const Names kBoxTags{"autoBoxing", "tabularBox", "rubyBox", "mathBox", "floatBox", "inlineBox", "pseudoElem"};
const Names kDeclarations{"display: inline",
                          "display: block",
                          "display: none",
                          "display: inherit",
                          "display: ruby",
                          "display: run-in",
                          "display: list-item",
                          "display: -zr-list-item-final",
                          "display: inline-block",
                          "display: inline-table",
                          "display: table",
                          "display: table-row-group",
                          "display: table-footer-group",
                          "display: table-row",
                          "display: table-cell",
                          "display: table-column",
                          "display: table-column-group",
                          "display: table-caption",
                          "float: left",
                          "float: right; display: table-row-group",
                          "float: left; display: inline-block",
                          "white-space: pre"};
const Names kTexts{" ", " ", "word ", "x"};

// The full set is listed twice and so is taken for one choice in four.
constexpr uint32_t kFlagSets[] = {
    BRF_FULL_FEATURED,
    BRF_FULL_FEATURED,
    BRF_LEGACY,
    BRF_ENHANCED_LAYOUT,
    BRF_ENHANCED_LAYOUT | BRF_WRAP_FLOATS,
    BRF_FULL_FEATURED & ~BRF_FLOAT_BOXES,
    BRF_FULL_FEATURED & ~BRF_BOX_INLINE_BLOCKS,
    BRF_FULL_FEATURED & ~BRF_COMPLETE_TABLES,
};
constexpr int kBookCount = 1500;
constexpr int kClassCount = 8;

// Makes markup, stylesheets and flags from one random generator. Each call moves the generator on,
// so a seed gives the same book again only if the calls are made in the same order, and another
// pick() or below() anywhere changes what follows it.
class WildBook {
public:
    explicit WildBook(int seed) : _random(uint32_t(seed)) {}

    uint32_t flags() { return kFlagSets[below(std::size(kFlagSets))]; }

    std::string css()
    {
        std::string text;
        for (int i = 0; i < kClassCount; ++i)
            text += ".c" + std::to_string(i) + " { " + pick(kDeclarations) + " } ";
        // One stylesheet in eight puts a single declaration on every element, such as a table cell
        // inside table cells, or a tree that is hidden altogether.
        if (below(8) == 0)
            text += "* { " + pick(kDeclarations) + " } ";
        // Generated content adds pseudo-elements, which boxing has to place among the other
        // children.
        return text + ".c0::before, .c1::after { content: '*'; " + pick(kDeclarations) + " }";
    }

    std::string markup(bool withBoxTags) { return "<body>" + content(5, withBoxTags) + "</body>"; }

private:
    size_t below(size_t limit) { return _random() % limit; }
    const std::string& pick(const Names& names) { return names[below(names.size())]; }

    // Gives up to four pieces, each a text or an element with content one level less deep. At
    // depth 0 there are only texts, which ends the recursion. An empty result is possible and
    // leaves an element without children.
    std::string content(int depth, bool withBoxTags)
    {
        std::string text;
        for (size_t count = below(5); count > 0; --count) {
            if (depth == 0 || below(3) == 0) {
                text += pick(kTexts);
                continue;
            }
            const std::string tag = pick(withBoxTags && below(4) == 0 ? kBoxTags : kTags);
            // The numbers go up to 15 but the stylesheet has rules only up to 7, so about half of
            // the elements keep their usual style.
            text += "<" + tag + " class='c" + std::to_string(below(2 * kClassCount)) + "'>";
            text += content(depth - 1, withBoxTags) + "</" + tag + ">";
        }
        return text;
    }

    std::mt19937 _random;
};

// Follows layout through the tree, and names the first thing that it would stop at or leave out.
class LayoutWalk {
public:
    // Returns an empty string if the walk meets no fault.
    static std::string faultIn(const ldomDocument& document)
    {
        LayoutWalk walk;
        walk.block(document.rootElement());
        return walk._fault;
    }

private:
    // The first fault is kept, as later ones may only follow from it. The outline is of the
    // parent, since a fault lies in how a node fits among its siblings.
    void fail(const char* what, const ldomNode* node)
    {
        if (_fault.empty())
            _fault = what + (" " + boxOutline(node->parentNode()));
    }

    // Visits a node where layout expects blocks. Blank text may stand there, and methods up to
    // killed are passed over without looking inside. What remains, such as an inline element or a
    // row without a table, is a fault. This rests on the order of the RenderMethod values.
    void block(const ldomNode* node)
    {
        const RenderMethod method = node->renderMethod();
        if (node->isText()) {
            if (!node->isWhitespaceText())
                fail("text among blocks in", node);
        } else if (method == RenderMethod::block) {
            eachChild(node, &LayoutWalk::block);
        } else if (method == RenderMethod::final) {
            eachChild(node, &LayoutWalk::inlineContent);
        } else if (method == RenderMethod::table) {
            eachChild(node, &LayoutWalk::tablePart);
        } else if (method > RenderMethod::killed) {
            fail("inline content or a table part among blocks in", node);
        }
    }

    // Visits a node inside a final block. The content of inline elements is inline again, but an
    // active float box is itself a block, and an inline-box wrapper holds blocks, so there the
    // walk changes back to block().
    void inlineContent(const ldomNode* node)
    {
        if (node->renderMethod() == RenderMethod::invisible)
            return;
        if (node->isActiveFloatBox())
            block(node);
        else
            eachChild(node, node->isInlineBoxWrapper() ? &LayoutWalk::block : &LayoutWalk::inlineContent);
    }

    // Row groups and rows are searched for cells, which have to be block or final. With completed
    // tables, another block-level method below tableColumnGroup means that a box is missing, for
    // example where a table stands directly in a row. Without completion such content is let pass.
    void tablePart(const ldomNode* node)
    {
        const RenderMethod method = node->renderMethod();
        if (isRowGroup(method) || method == RenderMethod::tableRow)
            eachChild(node, &LayoutWalk::tablePart);
        else if (method == RenderMethod::block || method == RenderMethod::final)
            block(node);
        else if (node->document()->hasBlockRenderingFlag(BRF_COMPLETE_TABLES) && isBlockLevel(method) &&
                 method < RenderMethod::tableColumnGroup)
            fail("a table in place of a cell in", node);
    }

    // Boxing moves nodes to new parents, so the link back is checked as well as the list of
    // children. The loop ends at the null that childAt() gives after the last child.
    void eachChild(const ldomNode* node, void (LayoutWalk::*visit)(const ldomNode*))
    {
        for (int i = 0; const ldomNode* child = node->childAt(i); ++i) {
            if (child->parentNode() != node)
                fail("a child with another parent in", child);
            (this->*visit)(child);
        }
    }

    std::string _fault;
};

std::string visibleCharacters(const ldomDocument& document)
{
    std::u32string text(document.rootElement()->textContent().view());
    // Boxing may drop blanks and supplies a zero-width space for an empty ruby base, so neither
    // can be compared.
    std::erase_if(text, [](Char32 code) { return code == ' ' || code == U'\u200B'; });
    return utf8(String32(text.c_str()));
}

TEST(WildMarkupTest, BoxingSatisfiesLayoutThroughChangesOfStylesAndFlags)
{
    for (int seed = 0; seed < kBookCount; ++seed) {
        WildBook wild(seed);
        // Every third book contains box tags, and every fourth is parsed as HTML rather than XML,
        // which lets the two mix in different ways.
        const std::string markup = wild.markup(seed % 3 == 0);
        const std::string css = wild.css();
        SCOPED_TRACE("seed " + std::to_string(seed));
        StyledDocument book(markup, css, {.blockRenderingFlags = wild.flags(), .isXml = seed % 4 != 0});
        ASSERT_EQ(LayoutWalk::faultIn(book.document()), "");
        // Taken after the first boxing, so the later comparison shows whether changing styles and
        // flags loses or repeats text.
        const std::string text = visibleCharacters(book.document());

        for (int change = 0; change < 3; ++change) {
            book->loadStyleSheetText(wild.css().c_str(), true);
            // The old boxes were made under other flags, so the restyle has to adapt them and not
            // only add new ones.
            book->setBlockRenderingFlags(wild.flags());
            book.restyle();
            ASSERT_EQ(LayoutWalk::faultIn(book.document()), "") << "after change " << change;
        }
        ASSERT_EQ(visibleCharacters(book.document()), text);
    }
}

// Else the tree would grow with every change of the font size.
TEST(WildMarkupTest, RestylingAddsNoMoreBoxes)
{
    for (int seed = 0; seed < kBookCount; ++seed) {
        WildBook wild(seed);
        const std::string markup = wild.markup(false);
        const std::string css = wild.css();
        StyledDocument book(markup, css, {.blockRenderingFlags = wild.flags(), .isXml = true});
        book.restyle();
        // The first restyle may still change the tree, so the comparison starts after it. From
        // then on the outline has to stay the same.
        const std::string settled = boxOutline(book->rootElement());
        book.restyle();
        ASSERT_EQ(boxOutline(book->rootElement()), settled) << "seed " << seed << ": " << css;
    }
}

TEST(WildMarkupTest, LayoutComesToAnEnd)
{
    int laidOut = 0;
    testing::internal::CaptureStdout(); // warnings about tables without room
    for (int seed = 0; seed < kBookCount; ++seed) {
        WildBook wild(seed);
        const std::string markup = wild.markup(seed % 3 == 0);
        const std::string css = wild.css();
        StyledDocument book("<html><p>start</p>" + markup + "</html>", css,
                            {.blockRenderingFlags = wild.flags(), .isXml = true});
        book.layOut(600, 200);
        // The second layout is only 1 to 60 wide, so that words, cells and floats find hardly any
        // room.
        book.layOut(seed % 60 + 1, 50);
        laidOut += book->isRendered();
    }
    // The capture has to end before the check, or the message of a failure would be captured and
    // thrown away.
    testing::internal::GetCapturedStdout();
    EXPECT_EQ(laidOut, kBookCount);
}

} // namespace
