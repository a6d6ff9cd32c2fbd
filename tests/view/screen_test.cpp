// What the view tells and shows of the current screen: its place in the book, what stands on it, its header and cover.
#include <cstring>
#include <set>

#include "core/setting_keys.h"
#include "dom/document.h"
#include "graphics/gray_draw_buf.h"
#include "view/page_texts.h"
#include "view/screen_word_picker.h"
#include "view/view_fixture.h"

namespace {

// Each test starts with the novel that SetUp opens, and openPage puts a small HTML page into the
// same view instead. The helpers read the result back from the view: marked() from the selections
// of the document, coverIsBlank() from a picture that is drawn for this purpose.
class CurrentScreen : public ViewFixture {
protected:
    // The assertion leaves only this helper when opening fails. The test is then marked as failed
    // but goes on in its own body.
    void openPage(const std::string& body) { ASSERT_TRUE(open("page.html", "<html><body>" + body + "</body></html>")); }
    ldomNode* elementAt(const Char32* path) { return view.document()->positionFromString(path).node(); }
    // The texts of several selected ranges are joined with nothing between them, so a comparison
    // with one word also shows that no second range is marked.
    std::string marked() const
    {
        std::string text;
        for (const ldomXRange* range : view.document()->selections())
            text += utf8(range->collectText('/'));
        return text;
    }
    // The buffer is made white before the cover is drawn, so a byte other than 0xFF must come from
    // the drawing.
    bool coverIsBlank()
    {
        LVGrayDrawBuf cover(400, 600, 8);
        cover.clearTo(0xFFFFFF);
        view.drawCoverTo(cover, cover.fullRect());
        return std::all_of(cover.rowPointer(0), cover.rowPointer(599), [](uint8_t gray) { return gray == 0xFF; });
    }
};

TEST_F(CurrentScreen, KnowsWhereItsNeighboursBeginAndWhereTheScrollBarStands)
{
    for (const ViewMode mode : {ViewMode::Pages, ViewMode::Scroll}) {
        SCOPED_TRACE(int(mode));
        view.setViewMode(mode, 1);
        // From the middle of the book there is a screen on either side, and the scroll bar has to
        // stand near one half.
        view.jumpToY(view.docFullHeight() / 2);
        const int here = view.getDocY();
        const int next = view.nextScreenY();
        const int end = view.positionEndPercent();
        const ScrollInfo bar = view.scrollInfo();
        EXPECT_GT(end, view.positionPercent());
        EXPECT_NEAR(double(bar.pos) / bar.maxPos, 0.5, 0.1);

        // All values of the old screen were read before this jump, because the view answers for
        // its current position. The end of the old screen has to be about where the next one
        // begins, and the way back has to reach exactly the old position.
        view.jumpToY(next);
        EXPECT_GT(view.getDocY(), here);
        EXPECT_EQ(view.prevScreenY(), here);
        EXPECT_NEAR(view.positionPercent(), end, 100);
        view.jumpToScrollPos(bar.pos);
        EXPECT_EQ(view.getDocY(), here);
    }
}

TEST_F(CurrentScreen, PagesAndNodesFindEachOther)
{
    // The first paragraph of a section holds the links and the one of the title lies deeper, so
    // p[12] is the numbered paragraph 11 of chapter 3.
    const int page = view.pageIndexOfNode(elementAt(U"/FictionBook/body/section[3]/p[12]"));
    ASSERT_TRUE(view.jumpToPage(page));
    EXPECT_TRUE(shows("c3p11 "));
    EXPECT_EQ(view.pageOfPointer(view.pageStartPointer(page)), page);
    // Pages are numbered from 0, so totalPages() is the first number without a page and has to
    // give an unset pointer.
    EXPECT_FALSE(view.pageStartPointer(view.totalPages()).isSet());
}

TEST_F(CurrentScreen, CountsItsLettersAndFindsItsPictures)
{
    const std::string gif = "data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7";
    openPage("<p>One, two.</p><p><img style='width: 90px; height: 90px' src='" + gif + "'/></p>");
    // Three letters of "One" and three of "two" make 6; the comma, the space and the full stop do
    // not count.
    EXPECT_EQ(view.pageCharCount(), 6);
    EXPECT_EQ(view.getPageImageCount(), 1);
    // The same spot, two pixels from the left edge at half height, is tried on the text and on the
    // picture, so a lookup that finds an image everywhere fails too.
    for (const auto& [path, isPicture] :
         {std::pair{U"/html/body/p[1]/text().1", false}, {U"/html/body/p[2]/img.0", true}}) {
        Rect rect;
        ASSERT_TRUE(view.positionScreenRect(view.document()->positionFromString(path), rect));
        EXPECT_EQ(bool(view.getImageByPoint({rect.left + 2, rect.top + rect.height() / 2})), isPicture);
    }
}

TEST_F(CurrentScreen, IsReadSentenceBySentence)
{
    openPage("<p>One is here. Is <i>two</i> there?</p><p>Three!</p>");
    // The second sentence runs through an element of its own, so it is put together from three
    // text nodes.
    for (const char* sentence : {"One is here.", "Is two there?", "Three!"}) {
        ASSERT_TRUE(view.selectNextSentence()) << sentence;
        EXPECT_TRUE(marked().starts_with(sentence)) << marked();
        // One more character than the sentence is allowed, such as the space behind it; a longer
        // mark would reach into the next sentence.
        EXPECT_LE(marked().size(), strlen(sentence) + 1) << marked();
    }
    EXPECT_FALSE(view.selectNextSentence());
}

TEST_F(CurrentScreen, AWordIsPickedByItsFirstLetters)
{
    openPage("<p>Stone sea salt water</p>");
    ScreenWordPicker picker(view);
    // Each call gives the letters that may stand at the next place of the word. After "rs" all of
    // Stone, sea and salt still fit, and "abc" for the second letter leaves salt.
    ASSERT_TRUE(picker.narrowByPrefix(U"rs"));
    ASSERT_TRUE(picker.narrowByPrefix(U"abc"));
    EXPECT_EQ(marked(), "salt");
    // Letters that fit no word are refused, and the mark and the prefix stay as they were.
    // Widening then drops "abc", so that "T" is again tried as the second letter and finds Stone
    // regardless of case.
    EXPECT_FALSE(picker.narrowByPrefix(U"x"));
    EXPECT_EQ(marked(), "salt");
    ASSERT_TRUE(picker.widenPrefix());
    ASSERT_TRUE(picker.narrowByPrefix(U"T"));
    EXPECT_EQ(marked(), "Stone");
}

TEST_F(CurrentScreen, ATapOnEitherHalfOfACharacterPicksItsWord)
{
    // The bodies differ in how words lie beside each other: Chinese text without spaces, two cells
    // of a table, and text beside a float. In the last two, words of different blocks share a
    // height, so the height of the tap alone cannot decide.
    for (const std::string body :
         {"<p>天地玄黃宇宙洪荒日月盈昃辰宿列張寒來暑往</p>",
          "<table><tr><td style='width: 40%; padding-right: 20px'>Incomprehensibilities notwithstanding</td>"
          "<td>Short words of the other one, as far down as it goes</td></tr></table>",
          "<p><span style='float: left; width: 40%; padding-right: 20px'>Incomprehensibilities notwithstanding</span>"
          "Short words beside the float, as far down as it goes</p>"}) {
        openPage(body);
        ldomPageWordList words;
        for (const ldomXRange& range : view.rangesOnScreen())
            words.fillFromRange(range);
        // Without this check a page on which no words are found would pass, as the loop below
        // would not run.
        ASSERT_GT(words.count(), 10);
        ScreenWordPicker picker(view);
        for (int index = 0; index < words.count(); ++index) {
            const ldomWordRef& word = words.wordAt(index)->word();
            for (int offset = word.start; offset < word.end; ++offset) {
                Rect letter;
                ASSERT_TRUE(ldomXPointerBase(word.node, offset).computeRect(letter, true));
                // One quarter and three quarters of the width lie in the left and the right half:
                // in a letter that begins at 100 and is 8 wide, the taps are at 102 and 106.
                for (const int quarter : {1, 3}) {
                    Point finger{letter.left + letter.width() * quarter / 4, (letter.top + letter.bottom) / 2};
                    // The rectangle is in coordinates of the document, while the picker expects
                    // those of the screen; the point is converted in place.
                    ASSERT_TRUE(view.docPointToScreen(finger));
                    ASSERT_TRUE(picker.pickWordUnder(finger));
                    ASSERT_EQ(picker.selectedWord()->word(), word) << utf8(word.text()) << ", quarter " << quarter;
                }
            }
        }
    }
}

TEST_F(CurrentScreen, ATapBetweenTwoWordsPicksTheNearerOne)
{
    openPage("<p style='word-spacing: 20px'>Stone sea</p>");
    ScreenWordPicker picker(view);
    // Offset 4 is the last letter of "Stone" and offset 6 the first of "sea". The wide word
    // spacing leaves room for two different taps between them: in a gap from 100 to 128 they are
    // at 107 and 121.
    ldomNode* text = elementAt(U"/html/body/p/text()");
    Rect before, behind;
    ASSERT_TRUE(ldomXPointerBase(text, 4).computeRect(before, true));
    ASSERT_TRUE(ldomXPointerBase(text, 6).computeRect(behind, true));
    for (const auto& [quarter, word] : {std::pair(1, "Stone"), {3, "sea"}}) {
        Point finger{before.right + (behind.left - before.right) * quarter / 4, (before.top + before.bottom) / 2};
        ASSERT_TRUE(view.docPointToScreen(finger));
        ASSERT_TRUE(picker.pickWordUnder(finger));
        EXPECT_EQ(marked(), word);
    }
}

TEST_F(CurrentScreen, AMarkInsideABoxOfTheLineIsDrawnOnItsText)
{
    for (const std::string box : {"display: inline", "display: inline-block", "display: block", "float: right"}) {
        SCOPED_TRACE(box);
        openPage("<p>First</p><p style='margin-left: 40px'>Before <b><span style='" + box +
                 "'>boxed</span></b> behind</p>");
        // The page is drawn once without the mark, so that the first byte that differs afterwards
        // shows where the mark begins.
        const std::string plain = pixels();
        ldomNode* text = elementAt(U"/html/body/p[2]/b/span/text()");
        ASSERT_TRUE(text);
        view.markRange({{text, 0}, {text, 5}, ldomXRange::kPlainMark});
        const std::string withMark = pixels();
        // Bytes run row by row, so the first difference lies in the topmost changed row, at its
        // leftmost changed place. If nothing was drawn, it equals the size.
        const auto first = size_t(std::ranges::mismatch(plain, withMark).in1 - plain.begin());
        ASSERT_LT(first, plain.size());

        Rect letter;
        ASSERT_TRUE(view.positionScreenRect({text, 0}, letter));
        // The byte index is split into a row and a place in it, which is scaled to pixels for
        // whatever depth the buffer has: with 400 pixels in 200 bytes, byte 30 is pixel 60.
        const size_t rowBytes = plain.size() / size_t(view.height());
        EXPECT_NEAR(int(first / rowBytes), letter.top, letter.height() / 2); // the line is a little higher
        EXPECT_NEAR(int(first % rowBytes * size_t(view.width()) / rowBytes), letter.left, 2);
    }
}

TEST_F(CurrentScreen, ARaisedInitialReachesIntoTheMarginOfAPage)
{
    // A line height of 0 keeps the large letter from making its line higher, so its top sticks out
    // above the text.
    openPage("<p style='margin: 0'><b style='font-size: 2em; line-height: 0'>H</b>igh</p>");
    for (const ViewMode mode : {ViewMode::Pages, ViewMode::Scroll}) {
        view.setViewMode(mode, 1);
        Rect letter;
        ASSERT_TRUE(view.positionScreenRect({elementAt(U"/html/body/p/b/text()"), 0}, letter));
        const LVRef<PageImageHolder> image = view.pageImageFor(0);
        // The row just above the rectangle of the letter has dark pixels if the overhanging part
        // was drawn, which is expected with pages but not when scrolling.
        const uint8_t* rowAbove = image->drawBuffer()->rowPointer(letter.top - 1);
        const bool hasInk = std::any_of(rowAbove, rowAbove + view.width(), [](uint8_t gray) { return gray < 0x80; });
        EXPECT_EQ(hasInk, mode == ViewMode::Pages);
    }
}

TEST_F(CurrentScreen, ALabelOnABoxStaysOnThePageOfTheBox)
{
    // Opens the same page with the given label and returns the pictures of its two pages. The
    // negative margin pulls the label above the top of the box, which begins the second page.
    const auto pagesWith = [this](const std::string& label) {
        openPage(
            "<p>One</p><p>Two</p><div style='page-break-before: always'><b style='float: left; margin-top: -10px'>" +
            label + "</b><p>Three</p></div>");
        view.jumpToPage(0);
        const std::string first = pixels();
        view.jumpToPage(1);
        return std::pair(first, pixels());
    };
    const auto [firstPage, secondPage] = pagesWith("Note");
    const auto [firstPageWithout, secondPageWithout] = pagesWith("");
    // An equal first page shows that no part of the label slipped back onto it, and a different
    // second page that the label is there. Comparing inside EXPECT_TRUE keeps the bytes of whole
    // pictures out of a failure message.
    EXPECT_TRUE(firstPage == firstPageWithout);
    EXPECT_FALSE(secondPage == secondPageWithout);
}

TEST_F(CurrentScreen, TheHeaderFollowsTheFrontLight)
{
    view.Resize(1200, 1300); // the light takes a third of the header at most
    set(Setting::kShowClock, "0");
    for (const Char8* key : {Setting::kShowFrontLight, Setting::kShowBrightness, Setting::kShowTemperature})
        set(key, "1");
    view.jumpToPage(2);
    // A state of -1 or a brightness of -1 gives no text, a temperature of -1 leaves out its part,
    // and state 0 shows 0% whatever the brightness is.
    const std::pair<FrontLightStatus, std::string> cases[] = {
        {{-1, 40, 70}, ""},           {{1, -1, -1}, ""},     {{1, 40, -1}, "B:40%"},
        {{1, 40, 70}, "B:40% T:70%"}, {{0, 40, -1}, "B:0%"},
    };
    // A picture that was seen before is not inserted again, so all five have to differ, even the
    // first two, which both have no text. The clock is off because its time could change a picture
    // too.
    std::set<std::string> pictures;
    for (const auto& [light, text] : cases) {
        view.header().setFrontLightState(light.state, light.brightness, light.temperature);
        EXPECT_EQ(utf8(view.header().frontLightText()), text);
        EXPECT_TRUE(pictures.insert(pixels()).second) << text;
    }
}

TEST_F(CurrentScreen, ABookWithoutAPictureGetsACoverOfWords)
{
    // The novel has no picture of its own, so without a default image the cover has to be drawn
    // from its words.
    view.setDefaultCoverImage({});
    EXPECT_FALSE(coverIsBlank());
}

TEST_F(CurrentScreen, WithHardlyAnyContentsAPlaceIsNamedByItsSection)
{
    ASSERT_TRUE(open("short.fb2", novel(2)));
    // Page indexes begin at 0. The page behind the start of the second section is still inside it,
    // and its name there is "Section 1".
    const int second = view.pageIndexOfNode(elementAt(U"/FictionBook/body/section[2]"));
    EXPECT_EQ(utf8(getPositionTitle(view, 0)), "Ann Lee - Tides - Start");
    EXPECT_EQ(utf8(getPositionTitle(view, second + 1)), "Ann Lee - Tides - Section 1");
    EXPECT_EQ(utf8(getPositionTitle(view, view.totalPages() - 1)), "Ann Lee - Tides - Section 1 - End");
}

} // namespace
