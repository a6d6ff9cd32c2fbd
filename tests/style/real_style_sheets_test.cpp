// The stylesheets that the reader is shipped with, alone and under those of a real book.
#include <filesystem>
#include <regex>
#include <sstream>

#include "bench/support/book_viewer.h"
#include "core/setting_keys.h"
#include "dom/document.h"
#include "style/css/style_selector.h"
#include "style/css/style_sheet_import.h"
#include "style/language/text_language.h"
#include "style/style_metrics.h"
#include "style/style_record.h"
#include "support/data_files.h"
#include "support/parsed_document.h"
#include "support/shared_files.h"
#include "support/texts.h"

namespace {

constexpr StyleLength kZero = {StyleLengthUnit::px, 0};

// The count is stored as a whole number of 1/kOne parts, and what is left below one part is cut
// off.
constexpr StyleLength ems(double count)
{
    return {StyleLengthUnit::em, int32_t(count * StyleLength::kOne)};
}

// Of the first element of that name whose text begins so.
const StyleRecord& styleOf(BookViewer& viewer, const Char32* name, std::string_view textStart)
{
    // Styles must be up to date before the search, also after a test has changed the settings.
    viewer.view.checkRender();
    ldomDocument& document = *viewer.view.document();
    const uint16_t nameId = document.elementIdForName(name);
    const StyleRecord* found = nullptr;
    document.forEachElement([&](ldomNode* element) {
        // The walk can't be stopped early, so the elements after the first match are passed over
        // here.
        if (found || element->nameId() != nameId)
            return;
        const std::string text = utf8(element->textContent());
        // Text of nothing but blanks gives npos, which substr() would throw on; the min() turns it
        // into the empty string. An empty textStart fits the first element of that name.
        if (text.substr(std::min(text.find_first_not_of(" \t\n"), text.size())).starts_with(textStart))
            found = element->style();
    });
    // When nothing is found the test fails but goes on with a default record, so callers need no
    // null check. It is static because a reference to it is returned.
    static const StyleRecord none;
    EXPECT_TRUE(found) << textStart;
    return found ? *found : none;
}

// A view applies its settings to the whole engine; the other tests of this program expect none.
class RealStyleSheets : public testing::Test {
protected:
    ~RealStyleSheets() override
    {
        renderDpi = kCssDpi;
        setBaseFontWeight(400);
        TextLanguageManager::setEmbeddedLanguagesEnabled(false);
    }
};

// A rule with a selector that the parser doesn't know is dropped without a word.
TEST_F(RealStyleSheets, EverySelectorThatWeShipIsUnderstood)
{
    // Takes out comments, imports and each block from its opening brace up to the closing one,
    // which stays. From "h1, h2 { margin: 0 } p { color: red }" this leaves "h1, h2} p}", so that
    // every '}' ends one group of selectors.
    static const std::regex noSelector(R"(/\*[^]*?\*/|@import[^;]*;|\s*\{[^}]*)");
    const auto document = emptyDocument();
    int ruleCount = 0;
    for (const auto& file : std::filesystem::directory_iterator(dataFile(""))) {
        String8 css;
        if (file.path().extension() != ".css" || !readStyleSheetFile(text32(file.path().string()), css))
            continue;
        std::istringstream rules(std::regex_replace(css.data(), noSelector, ""));
        // std::ws drops the blanks before a group. After the last '}' it runs into the end of the
        // text, so getline() fails and the loop ends.
        for (std::string group; std::getline(rules >> std::ws, group, '}'); ++ruleCount) {
            // Gives the parser the brace that normally ends a selector; a group that is wholly
            // understood leaves the cursor on it.
            group += '{';
            const Char8* cursor = group.c_str();
            // Each selector of a group gets a fresh StyleSelector. The first one that fails stops
            // the loop with the cursor short of the brace, and the message then shows the rest of
            // the text.
            while (StyleSelector().parse(cursor, *document) && *cursor == ',')
                ++cursor;
            EXPECT_STREQ(cursor, "{") << file.path().filename() << ": " << group;
        }
    }
    // Without this the test would also pass if no style sheet had been found at all.
    EXPECT_GT(ruleCount, 0);
}

TEST_F(RealStyleSheets, ATableWithABorderAttributeGetsLines)
{
    BookViewer viewer;
    ASSERT_TRUE(viewer.open(streamOf("<html><body><table border='1'><tr><td>lined</td></tr></table>"
                                     "<table border='0'><tr><td>plain</td></tr></table></body></html>"),
                            U"tables.html"));
    EXPECT_EQ(styleOf(viewer, U"td", "lined").borderStyleBottom, BorderStyle::Solid);
    // The attribute is present here too, so its value has to be looked at.
    EXPECT_EQ(styleOf(viewer, U"td", "plain").borderStyleBottom, BorderStyle::None);
}

TEST_F(RealStyleSheets, APageOfFramesShowsWhatItHasInstead)
{
    const auto displayOf = [](const char* html) {
        BookViewer viewer;
        EXPECT_TRUE(viewer.open(streamOf(html), U"frames.html"));
        // Returns the value and not the record, because the viewer is gone once the lambda
        // returns.
        return styleOf(viewer, U"noframes", "a").display;
    };
    // With a frameset the page has nothing else to show, whether the noframes element stands
    // inside it or after it. Beside an ordinary body text, as in the last case, it stays hidden.
    EXPECT_EQ(displayOf("<html><head></head><frameset><frame><noframes><body>a</body></noframes></frameset></html>"),
              Display::Block);
    EXPECT_EQ(displayOf("<html><head></head><frameset><frame></frameset><noframes>a</noframes></html>"),
              Display::Block);
    EXPECT_EQ(displayOf("<html><body>b<noframes>a</noframes></body></html>"), Display::None);
}

TEST_F(RealStyleSheets, CellsAreAlignedAsTheirRowIs)
{
    BookViewer viewer;
    ASSERT_TRUE(viewer.open(streamOf("<html><head><style>.low { vertical-align: bottom }</style></head><body>"
                                     "<table><tr><td>plain</td></tr><tr valign='MIDDLE'><td>attribute</td></tr>"
                                     "<tr class='low'><td>row</td><td valign='top'>own</td></tr></table>"
                                     "<table><tbody class='low'><tr><th>group</th></tr></tbody></table></body></html>"),
                            U"rows.html"));
    const auto alignmentOf = [&](const Char32* name, const char* text) {
        return styleOf(viewer, name, text).verticalAlignKeyword();
    };
    EXPECT_EQ(alignmentOf(U"td", "plain"), VerticalAlign::Top);
    // The attribute is written in capitals and must be understood all the same.
    EXPECT_EQ(alignmentOf(U"td", "attribute"), VerticalAlign::Middle);
    EXPECT_EQ(alignmentOf(U"td", "row"), VerticalAlign::Bottom);
    // The cell's own attribute holds over the class of its row.
    EXPECT_EQ(alignmentOf(U"td", "own"), VerticalAlign::Top);
    // The alignment is set on the tbody and has to pass through the row to reach the cell.
    EXPECT_EQ(alignmentOf(U"th", "group"), VerticalAlign::Bottom);
}

TEST_F(RealStyleSheets, ABookDoesNotAddToThePagesSideMargins)
{
    BookViewer viewer;
    ASSERT_TRUE(viewer.open(streamOf("<html><head><style>body { margin: 5em } p { margin: 1em }</style></head>"
                                     "<body><p>text</p></body></html>"),
                            U"margins.html"));
    const StyleRecord& body = styleOf(viewer, U"body", "");
    // The book asks for 5em on all four sides; only left and right are dropped, and only on the
    // body, since the paragraph below keeps its 1em. The unit of the zero doesn't matter, so just
    // the value is compared.
    EXPECT_EQ(body.margin[kSideLeft].value, 0);
    EXPECT_EQ(body.margin[kSideRight].value, 0);
    EXPECT_EQ(body.margin[kSideTop], ems(5));
    EXPECT_EQ(styleOf(viewer, U"p", "text").margin[kSideLeft], ems(1));
}

TEST_F(RealStyleSheets, ABooksRuleForAClassHoldsOverTheReadersForIt)
{
    BookViewer viewer;
    ASSERT_TRUE(viewer.open(streamOf("<html><head><style>.subtitle { font-style: normal }</style></head><body>"
                                     "<p class='subtitle'>text</p><p class='epigraph'>other</p></body></html>"),
                            U"classes.html"));
    EXPECT_EQ(styleOf(viewer, U"p", "text").fontStyle, FontStyle::Normal);
    // The book's rule sets nothing but the font style, so the alignment still comes from the
    // reader's rule for the same class. The epigraph, which the book doesn't mention, keeps the
    // reader's italics.
    EXPECT_EQ(styleOf(viewer, U"p", "text").textAlign, TextAlign::Center);
    EXPECT_EQ(styleOf(viewer, U"p", "other").fontStyle, FontStyle::Italic);
}

TEST_F(RealStyleSheets, AShortRuleStandsInTheMiddle)
{
    BookViewer viewer;
    ASSERT_TRUE(viewer.open(streamOf("<html><body><p id='p'>text</p><hr id='r' style='width: 40%'></body></html>"),
                            U"rule.html"));
    // The rectangles come from the layout, so it must be done before they are asked for.
    viewer.view.checkRender();
    Rect text;
    Rect rule;
    viewer.view.document()->elementById(U"p")->computeAbsoluteRect(text);
    viewer.view.document()->elementById(U"r")->computeAbsoluteRect(rule);
    EXPECT_LT(rule.width(), text.width() / 2);
    // The space left over can be an odd number of pixels: beside a rule of 40 in a width of 101
    // there are 61, which split into 30 and 31.
    EXPECT_NEAR(rule.left - text.left, text.right - rule.right, 1);
}

TEST_F(RealStyleSheets, ABooksOwnLieOverTheReadersUntilTheyAreSwitchedOff)
{
    SKIP_WITHOUT_SHARED_FILES();
    constexpr int32_t kSmallCaps = 0x100;
    constexpr int32_t kOldStyleNumbers = 0x20000;
    BookViewer viewer;
    ASSERT_TRUE(viewer.open(sharedFile("books/epub/sherlock-holmes.epub")));
    // These lambdas search anew on each call, so the same expression shows the styles before and
    // after the settings change below. With auto& they pass on the reference from styleOf(), where
    // a plain auto would return a copy.
    const auto paragraph = [&](const char* start) -> auto&
    {
        return styleOf(viewer, U"p", start);
    };
    const auto quote = [&](const char* start) -> auto&
    {
        return styleOf(viewer, U"blockquote", start);
    };
    const auto heading = [&]() -> auto&
    {
        return styleOf(viewer, U"h2", "A Scandal in Bohemia");
    };
    const auto bold = [&]() -> auto&
    {
        return styleOf(viewer, U"b", "To the Redheaded League");
    };

    // Of two equal rules the book's wins; what the book doesn't set is the reader's.
    EXPECT_EQ(heading().margin[kSideTop], ems(3));
    // The record holds the finished size in whole pixels: 33 * 130 is 4290, and a hundredth of
    // that is cut to 42.
    EXPECT_EQ(heading().fontSize, StyleLength::pixels(33 * 130 / 100));
    EXPECT_EQ(bold().fontWeight, FontWeight::W400);
    EXPECT_EQ(styleOf(viewer, U"em", "the").fontStyle, FontStyle::Italic);

    // "h3 + p" is more specific than "p".
    EXPECT_EQ(paragraph("To Sherlock Holmes she is").textIndent, kZero);
    EXPECT_EQ(paragraph("I had seen little of Holmes").textIndent, ems(1));

    // The chapter's second file has "#the-redheaded-league blockquote:last-of-type"; its paragraph inherits from that
    // and from the body.
    EXPECT_EQ(quote("“To the Redheaded League").margin[kSideLeft], ems(2.5));
    EXPECT_EQ(quote("“To the Redheaded League").textAlign, TextAlign::Justify);
    EXPECT_EQ(paragraph("The Redheaded League is dissolved").textAlign, TextAlign::Center);
    // Both bits must be set together, 0x20100 in all, and no others.
    EXPECT_EQ(paragraph("The Redheaded League is dissolved").fontFeatures.value, kSmallCaps | kOldStyleNumbers);

    const PropsHandle settings = createEmptyProps();
    settings->putInt(Setting::kEmbeddedStyles, 0);
    viewer.view.propsApply(settings);
    // Only the reader's rules are left now. The heading's top margin falls from 3em to 1em, the
    // bold text gets its weight of 700, and the centred paragraph is justified.
    EXPECT_EQ(heading().margin[kSideTop], ems(1));
    EXPECT_EQ(bold().fontWeight, FontWeight::W700);
    EXPECT_EQ(paragraph("The Redheaded League is dissolved").textAlign, TextAlign::Justify);
}

} // namespace
