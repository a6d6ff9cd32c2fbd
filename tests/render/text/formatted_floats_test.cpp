// Text with things in it that have a layout of their own: floats, boxes, blocks and pictures.
#include "graphics/color_draw_buf.h"
#include "support/book_picture.h"
#include "support/page_dump.h"
#include "support/styled_document.h"
#include "text_fixture.h"

namespace {

const std::string kFloats = ".l, .r { width: 100px; height: 30px } .l { float: left } .r { float: right }"
                            ".high { height: 80px } .clear { clear: both } .box { display: inline-block }";

struct Paragraph200 {
    explicit Paragraph200(const std::string& content, const std::string& css = {})
        : book("<p id='p'>" + content + "</p>", kFloats + css, {.pageHeight = 500})
    {
        book.layOut();
        text = formattedTextOf(book.byId("p"));
    }

    // Of the lines with words.
    std::vector<Point> lineCorners() const
    {
        std::vector<Point> corners;
        for (const FormattedLine& line : text->lines()) {
            if (line.wordCount > 0)
                corners.push_back({line.x, line.y});
        }
        return corners;
    }
    size_t lineCountInLayout()
    {
        text->formatter()->skipAlignment = true;
        text->format(200, 500);
        return text->lines().size();
    }
    Numbers floatCorners() const
    {
        Numbers values;
        for (const FormattedFloat& placed : text->floats())
            values.insert(values.end(), {placed.x, placed.y});
        return values;
    }
    Lines drawnWords()
    {
        LVColorDrawBuf buffer(200, 200, 32);
        text->draw(buffer, 0, 0);
        Lines words;
        for (const DrawnText& each : FixedFont::takeDrawnTexts())
            words.push_back(each.text + "@" + std::to_string(each.x) + "," + std::to_string(each.y));
        return words;
    }

    StyledDocument book;
    LVRef<FormattedText> text;
};

TEST(FloatsInText, LinesFlowAroundAFloatAndStayWithItOnAPage)
{
    Paragraph200 paragraph("<span class='l'>f</span> aaaa bbbb cccc dddd eeee ffff gggg");
    EXPECT_EQ(linesOf(*paragraph.text), (Lines{"aaaa bbbb", "cccc dddd", "eeee ffff gggg"}));
    EXPECT_EQ(paragraph.lineCorners(), (std::vector<Point>{{100, 0}, {100, 20}, {0, 40}}));
    EXPECT_EQ(paragraph.text->lines()[1].flags, LINE_AVOID_BREAK_BEFORE);
    EXPECT_EQ(paragraph.text->lines()[2].flags, 0);
    EXPECT_EQ(paragraph.drawnWords().back(), "f@0,0");
}

TEST(FloatsInText, FindTheirPlaces)
{
    const struct {
        const char* why;
        const char* content;
        Numbers corners;
    } cases[] = {
        {"room in the line", "aaaa<span class='r'>f</span>", {100, 0}},
        {"no room: below the line", "aaaaaaaaaaa<span class='r'>f</span>", {100, 20}},
        {"one waits, so all do",
         "aaaaaaaaaaa<span class='l'>f</span><span class='l' style='width: 10px'>g</span>",
         {0, 20, 100, 20}},
        {"a third goes below",
         "a<span class='l'>f</span><span class='r'>g</span><span class='l'>h</span>",
         {0, 0, 100, 20, 0, 30}},
        {"clear", "a<span class='l high'>f</span><span class='r clear'>g</span>", {0, 0, 100, 80}},
    };
    for (const auto& each : cases)
        EXPECT_EQ(Paragraph200(each.content).floatCorners(), each.corners) << each.why;
}

TEST(FloatsInText, ASecondFormatPlacesThemAgain)
{
    Paragraph200 paragraph("a<span class='r'>f</span>");
    EXPECT_EQ(paragraph.text->format(300, 500), 30);
    EXPECT_EQ(paragraph.floatCorners(), (Numbers{200, 0}));
}

TEST(FloatsInText, TextGoesBelowWhereItIsClearedOrTooNarrow)
{
    Paragraph200 cleared("<span class='l high'>f</span>a<br class='clear'/>b");
    EXPECT_EQ(cleared.lineCorners(), (std::vector<Point>{{100, 0}, {0, 80}}));
    EXPECT_EQ(cleared.lineCountInLayout(), 62u); // a page may end at any pixel between

    Paragraph200 narrow("a<br/><span class='l' style='width: 150px'>f</span>b<br/>c");
    EXPECT_EQ(narrow.lineCorners(), (std::vector<Point>{{0, 0}, {0, 50}, {0, 70}}));

    EXPECT_EQ(Paragraph200("a<span class='l high'>f</span><br class='clear'/>").book.rectOf("p").height(), 80);
}

TEST(FloatsInText, ADropCapIsNotIndentedNorIsTheTextBesideIt)
{
    Paragraph200 dropCap("<b class='c'>O</b>nce", "p { text-indent: 20px } .c { float: left }");
    EXPECT_EQ(dropCap.drawnWords(), (Lines{"nce@10,0", "O@0,0"}));
    Paragraph200 number("<b class='c'>12</b>a", "p { text-indent: 20px } .c { float: left }");
    EXPECT_EQ(number.drawnWords().front(), "a@60,0");
}

TEST(FloatsInText, AFloatHigherThanAPageEndsItBetweenItsLines)
{
    std::string lines;
    for (int i = 0; i < 12; ++i)
        lines += "x<br/>";
    StyledDocument book("<p>a</p><div class='f'>" + lines + "</div>", ".f { float: left }", {.pageHeight = 110});
    book.layOut();
    EXPECT_EQ(pageDump(book.pages()), "0-100 100-200 200-260");
}

TEST(FloatsInText, PagesAreFullAlsoWhenAWholeChapterStandsInAFloatOrABox)
{
    std::string lines;
    for (int i = 0; i < 2000; ++i)
        lines += "x<br/>";
    for (const std::string& chapter :
         {"<p>a</p><div class='f'>" + lines + "</div>", "<p>a<b class='f'>" + lines + "</b></p>",
          "<p><b class='box'>" + lines + "</b></p>"}) {
        StyledDocument book(chapter, kFloats + ".f { float: left }", {.pageHeight = 110});
        book.layOut();
        const PageList& pages = book.pages();
        ASSERT_GE(pages.count(), 400);
        for (int i = 0; i < 399; ++i)
            ASSERT_EQ(pages[i].height, 100) << chapter.substr(0, 20) << i;
    }
}

TEST(FloatsInText, AnAbsurdGapIsNotFilledPixelByPixel)
{
    Paragraph200 paragraph("a<span class='l' style='height: 5000000px'>f</span><br class='clear'/>b");
    EXPECT_LT(paragraph.text->lines().size(), 10u); // only layout looks for the ends of pages in it
    EXPECT_LT(paragraph.lineCountInLayout(), 10000u);
}

TEST(BoxesInText, AnInlineBlockStandsOnItsLastLine)
{
    Paragraph200 paragraph("a<span class='box' id='box'>bb<br/>c</span>d", "p { text-align: right }");
    EXPECT_EQ(paragraph.book.rectOf("box"), (Rect{170, 0, 190, 40}));
    EXPECT_EQ(paragraph.drawnWords(), (Lines{"a@160,20", "bb@170,0", "c@180,20", "d@190,20"}));
}

TEST(BoxesInText, AnEmbeddedBlockIsCutIntoPagesByItsLinesAndDrawnWhole)
{
    const std::string content = "<span>a<span class='block'>b<br/>c<br/>d</span>e</span>";
    Paragraph200 paragraph(content, ".block { display: block }");
    EXPECT_EQ(ofEachLine(*paragraph.text, &FormattedLine::height), (Numbers{20, 60, 20}));
    EXPECT_EQ(paragraph.drawnWords(), (Lines{"a@0,0", "b@0,20", "c@0,40", "d@0,60", "e@0,80"}));

    ldomNode* block = paragraph.book.byId("p");
    block->resetRenderBoxesRecursive();
    EXPECT_EQ(paragraph.text->format(200, 500), 100);
    EXPECT_EQ(ofEachLine(*paragraph.text, &FormattedLine::y), (Numbers{0, 20, 40, 60, 80}));
    EXPECT_FALSE(paragraph.text->formatter()->reusable);
}

TEST(BoxesInText, HiddenTextKeepsItsRoom)
{
    EXPECT_EQ(Paragraph200("a<b>b</b>c", "b { visibility: hidden }").drawnWords(), (Lines{"a@0,0", "c@20,0"}));
}

TEST(PicturesInText, AreScaledToTheirRoom)
{
    constexpr ImageScalingOptions kNone{ImageScalingOptions::kModeNone, 2};
    const struct {
        Point size;
        ImageScalingOptions options;
        uint32_t flags;
        Point scaled;
    } cases[] = {
        {{100, 50}, kNone, 0, {100, 50}},
        {{100, 50}, {ImageScalingOptions::kModeWholeSteps, 2}, 0, {200, 100}},
        {{250, 50}, {ImageScalingOptions::kModeWholeSteps, 9}, 0, {500, 100}},
        {{250, 50}, {ImageScalingOptions::kModeFree, 9}, 0, {600, 120}},
        {{2000, 1000}, kNone, 0, {600, 300}},
        {{100, 1592}, kNone, 0, {50, 796}}, // the page, less what the line has below its baseline
        {{100, 50}, kNone, LSRC_STRUT_CONFINED, {40, 20}},
    };
    for (const auto& each : cases) {
        StyledDocument book("<img id='i' src='picture'/>");
        book->objectImageCache().set(U"picture", ImageSourceRef(new BookPicture(each.size.x, each.size.y)));
        FormattedText text;
        text.formatter()->strutHeight = 20;
        text.formatter()->strutBaseline = 16;
        text.setImageScaling(
            {.zoomInInline = kNone, .zoomInBlock = each.options, .zoomOutInline = {}, .zoomOutBlock = {}});
        text.addObject(each.flags, 20, 0, 0, book.byId("i"), nullptr);
        if (each.flags)
            textFormatterAddText(text.formatter(), U"a", {.lineHeight = 20, .font = book.fonts().font().get()});
        text.format(600, 800);
        EXPECT_EQ((Point{text.sources()[0].width, text.sources()[0].height}), each.scaled) << &each - cases;
    }
}

} // namespace
