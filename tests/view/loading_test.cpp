// From a path to an open book, or to a page that says why there is none; settings; covers.
#include <filesystem>

#include "core/doc_properties.h"
#include "core/setting_keys.h"
#include "dom/cache/cache_directory.h"
#include "dom/document.h"
#include "graphics/fonts/font_manager.h"
#include "graphics/gray_draw_buf.h"
#include "stream/deadline_timer.h"
#include "style/style_metrics.h"
#include "support/shared_files.h"
#include "support/zip_writer.h"
#include "view/drawing/book_cover.h"
#include "view/view_fixture.h"
#include "view/view_style_sheet.h"
#include "worddoc/word_files.h"

using Loading = ViewFixture;

// The names and contents disagree on purpose: novel.txt holds a FictionBook and must open as one,
// while Notes.txt has no title inside and takes it from its name.
TEST_F(Loading, FindsTheFormatByTheContent)
{
    const std::string html =
        "<html><head><title>Shore</title></head><body><h1>One</h1><p>The water rose.</p></body></html>";
    const struct {
        const char* name;
        std::string bytes;
        DocFormat format;
        const char* title;
    } cases[] = {
        {"novel.txt", novel(), DocFormatFb2, "Tides"},
        {"page.htm", html, DocFormatHtml, "Shore"},
        {"Notes.txt", "The water rose over the stones.\nNobody spoke.\n", DocFormatText, "Notes"},
        {"packed.zip", makeZip({{"__MACOSX/._a.fb2", "x"}, {"cover.png", "x"}, {"in/A.FB2", novel()}}), DocFormatFb2,
         "Tides"},
    };
    // Each open replaces the book before it, so after the loop the view still holds packed.zip.
    // The checks below read that last case, which is why it has to stay last.
    for (const auto& c : cases) {
        ASSERT_TRUE(open(c.name, c.bytes)) << c.name;
        EXPECT_EQ(view.docFormat(), c.format) << c.name;
        EXPECT_EQ(utf8(view.bookTitle()), c.title);
        EXPECT_TRUE(shows("The water rose")) << c.name;
    }
    EXPECT_EQ(utf8(view.bookAuthors()), "Ann Lee");
    EXPECT_EQ(utf8(view.bookSeries()), "Sea #2");
    // For a book in an archive the path property is the folder inside the archive, not the one on
    // disk.
    EXPECT_EQ(utf8(view.docProps()->textOr(DocProperty::kFilePath, "")), "in/");
    // The "@/" parts the archive's path from the path of the entry in it.
    EXPECT_TRUE(viewer.open(folder.file("packed.zip@/in/A.FB2")));
}

TEST_F(Loading, AMissingFileLeavesTheBookAndAnUnreadableOneAMessage)
{
    // Neither of these gives the view a book to load, so the one that was open before must still
    // be on the page.
    EXPECT_FALSE(viewer.open(folder.file("missing.fb2")));
    EXPECT_FALSE(open("pictures.zip", makeZip({{"a.png", "x"}})));
    EXPECT_TRUE(shows("Chapter 1"));

    // This file exists but can't be read as a book. By then the old book is gone, so the page
    // shows a message and there is no position to save.
    EXPECT_FALSE(open("broken.epub", std::string(100, '\1')));
    EXPECT_FALSE(view.hasOpenDocument());
    EXPECT_TRUE(shows("Cannot open document"));
    EXPECT_FALSE(view.savePosition());

    open("empty.txt", "");
    EXPECT_TRUE(view.pageImageFor(0));
    view.closeDocument();
    EXPECT_TRUE(view.pageImageFor(0));
    // The results are ignored: the point is that a command returns when no document is open. The
    // range runs by number, so a command added after the last one named here needs a new bound.
    for (int command = DCMD_TO_START; command <= DCMD_TO_PAGE_INDEX_QUIET; ++command) {
        if (command != DCMD_BASE_WEIGHT_SET)
            view.doCommand(command, 1);
    }
}

TEST_F(Loading, LinksLeadIntoOtherFilesAndBack)
{
    // The paragraph's id is the target of the "#p" links below.
    const auto page = [](const std::string& text) {
        return "<html><head><title>t</title></head><body><p id='p'>" + text + "</p></body></html>";
    };
    // A colon in a link ends its scheme, so a folder named like this shows whether a path is
    // mistaken for an address.
    std::filesystem::create_directory(folder.file("a:b"));
    writeFile(folder.file("a:b/two.html"), page("second file"));
    writeFile(folder.file("a:b/bad.epub"), std::string(100, '\1'));
    writeFile(folder.file("site.zip"),
              makeZip({{"d/one.html", page("first file")}, {"d/two.html", page("second file")}}));
    writeFile(folder.file("a:b/one.html"), page("first file"));
    // The same steps run inside an archive and in a plain folder. "two.html" must be found beside
    // the open file in both: as d/two.html in site.zip and as a:b/two.html on disk.
    for (const char* start : {"site.zip", "a:b/one.html"}) {
        ASSERT_TRUE(viewer.open(folder.file(start)));
        ASSERT_TRUE(view.goLink(U"two.html#p"));
        EXPECT_TRUE(shows("second file"));
        ASSERT_TRUE(view.navigateBack());
        EXPECT_TRUE(shows("first file"));
        ASSERT_TRUE(view.navigateForward());
        // In the archive there is no such entry, and in the folder it is unreadable. Either way a
        // link that fails keeps the current page, unlike a failed open of a broken file, which
        // replaces it with a message.
        EXPECT_FALSE(view.goLink(U"bad.epub"));
        EXPECT_TRUE(shows("second file"));
    }
    writeFile(folder.file("a:b/map.JPG"), std::string(100, '\1'));
    EXPECT_FALSE(view.goLink(U"map.JPG"));
    // "%6F" is the letter o, so the link reaches one.html only once it has been decoded.
    EXPECT_TRUE(view.goLink(U"%6Fne.html#p"));
    EXPECT_TRUE(shows("first file"));
}

TEST_F(Loading, ABookIsHyphenatedInTheLanguageOfItsMetadata)
{
    // The words are the same each time and just the language differs. EXPECT_TRUE is needed here
    // because the ASSERT macros return nothing and so can't be used in a lambda that returns a
    // height.
    const auto heightIn = [&](const std::string& language) {
        std::string words;
        for (int i = 0; i < 100; ++i)
            words += "вода поднималась над прибрежными камнями ";
        EXPECT_TRUE(
            open("ru.fb2", "<?xml version='1.0' encoding='utf-8'?><FictionBook><description><title-info><lang>" +
                               language + "</lang></title-info></description><body><section><p>" + words +
                               "</p></section></body></FictionBook>"));
        return view.docFullHeight();
    };
    // Russian rules can split these long words at the line ends, so the lines fill better and the
    // text is shorter than under English rules.
    EXPECT_LT(heightIn("ru"), heightIn("en"));
}

// The layout goes by the same attribute.
TEST_F(Loading, AWebPageNamesItsLanguageInItsFirstTag)
{
    // The words are plainly English, so a guess from the text would contradict the attribute. The
    // attribute has to win.
    ASSERT_TRUE(open("a.html", "<html lang='de-AT'><body><p>The man who was in the house and the dog that it had is "
                               "not here. He was the one and the only of the lot.</p></body></html>"));
    EXPECT_EQ(utf8(view.docProps()->textOr(DocProperty::kLanguage, "")), "de-AT");
}

std::string rtfOf(const String32& text)
{
    std::string rtf = "{\\rtf1\\ansi\\deflang1033 ";
    for (const Char32 c : text.view())
        rtf += c == '\n' ? "\\par " : "\\u" + std::to_string(int16_t(c)) + "?";
    return rtf + "}";
}

// One record of text that is not packed.
std::string palmDocOf(const std::string& text)
{
    // Writes the highest byte first: number(4096, 2) shifts by 8 and then by 0, which gives the
    // bytes 0x10 and 0x00.
    const auto number = [](size_t value, int size) {
        std::string bytes;
        while (size-- > 0)
            bytes += char(value >> 8 * size);
        return bytes;
    };
    // The name, the type, the padding and the record count take 60 + 8 + 8 + 2 = 78 bytes, and two
    // record entries of 8 bytes follow. The header record therefore starts at 94 and the text at
    // 94 + 16 = 110.
    constexpr size_t kHeaderOffset = 78 + 2 * 8;
    constexpr size_t kHeaderSize = 16;
    // The pieces must add up to the offsets above, since the record entries point at them. A field
    // added or resized here has to be counted in the constants too.
    return std::string(60, 'n') + "TEXtREAd" + number(0, 8) + number(2, 2) + number(kHeaderOffset, 4) + number(0, 4) +
           number(kHeaderOffset + kHeaderSize, 4) + number(0, 4) + number(1, 2) + number(0, 2) +
           number(text.size(), 4) + number(1, 2) + number(4096, 2) + number(0, 4) + text;
}

TEST_F(Loading, ATextThatNamesNoLanguageHasThatOfItsWords)
{
    SKIP_WITHOUT_SHARED_FILES();
    for (const auto& file : std::filesystem::directory_iterator(sharedFile("languages/declaration"))) {
        // The expected language is the first two letters of the file's name.
        const std::string language = file.path().stem().string().substr(0, 2);
        // The cut is made in characters after decoding, so it can't split a letter of several
        // bytes.
        const String32 text = text32(readFile(file.path())).substr(0, 1300);
        const std::u16string units(text.view().begin(), text.view().end());
        const std::string html = "<html><body><p>" + utf8(text) + "</p></body></html>";
        // One text in five formats, so that a wrong guess in just one of them points to its reader
        // and not to the detection.
        const std::pair<const char*, std::string> books[] = {
            {"a.txt", utf8(text)},      {"a.html", html},
            {"a.rtf", rtfOf(text)},     {"a.doc", word_files::Word97File().paragraph(units + u"\r").bytes()},
            {"a.pdb", palmDocOf(html)},
        };
        for (const auto& [name, bytes] : books) {
            ASSERT_TRUE(open(name, bytes)) << name;
            // The mark is expected on the root's first child whatever the format. The property is
            // then compared with it in full, so the two can't drift apart.
            const String32 marked = view.document()->rootElement()->childAt(0)->attributeValue(AttributeId::lang);
            EXPECT_EQ(utf8(marked).substr(0, 2), language) << file.path() << " as " << name;
            EXPECT_EQ(view.docProps()->textOr(DocProperty::kLanguage, ""), marked);
        }
    }
}

TEST_F(Loading, ABookComesBackFromItsCacheFileAlsoWhenItHasMoved)
{
    // The cache directory is shared by the whole process, so the test closes it again at its end.
    ASSERT_TRUE(ldomDocCache::openDirectory(text32(folder.file("cache")), 1 << 24));
    set(Setting::kShowClock, "0");
    ASSERT_TRUE(open("long.fb2", novel(12)));
    view.jumpToPage(30);
    const std::string page = pixels();
    view.savePosition();
    // With no time at all, each step does a little and reports that it timed out. This drives the
    // save through its many interruptions instead of in one go.
    const DeadlineTimer noTime(0);
    ASSERT_EQ(view.swapToCache(noTime), SaveResult::TimedOut);
    // The work is done in the condition; the loop ends with the first result other than a timeout.
    while (view.saveCacheStep(noTime) == SaveResult::TimedOut) {
    }
    view.closeDocument();

    // The same bytes under another folder: the cache file and the saved position must be found by
    // the book and not by its path.
    std::filesystem::create_directory(folder.file("read"));
    ASSERT_TRUE(open("read/long.fb2", novel(12)));
    view.restorePosition();
    EXPECT_TRUE(view.document()->hasTocPagesFromCache()); // neither parsed nor laid out again
    EXPECT_TRUE(pixels() == page);
    // The folder must be the new one, not the one that was current when the cache file was
    // written.
    EXPECT_EQ(utf8(view.docProps()->textOr(DocProperty::kFilePath, "")), folder.file("read/"));
    ASSERT_EQ(view.document()->toc()->childCount(), 12);
    EXPECT_GT(view.document()->toc()->childAt(11)->page(), 30); // the first menu needn't look for it
    view.closeDocument();
    ldomDocCache::close();
}

TEST_F(Loading, ASmallBookLeavesNoCacheFileAlsoWhenItHadToSwap)
{
    const std::string cache = folder.file("cache");
    ASSERT_TRUE(ldomDocCache::openDirectory(text32(cache), 1 << 24));
    // Counts the books' cache files by their extension, so other files in the directory don't
    // matter.
    const auto cacheFiles = [&] {
        return std::ranges::count_if(std::filesystem::directory_iterator(cache),
                                     [](const auto& file) { return file.path().extension() == ".zrq"; });
    };
    const std::string small = novel(2, 20);
    ASSERT_TRUE(open("small.fb2", small));
    view.swapToCacheAndMark();
    view.saveCacheStep(DeadlineTimer());
    EXPECT_EQ(cacheFiles(), 0);

    // With storage this small even a short book has to swap, which makes a cache file while it is
    // open. Closing the book must remove it.
    setStorageSizeMultiplier(0.001f);
    ASSERT_TRUE(open("small.fb2", small));
    EXPECT_TRUE(shows("Chapter 1"));
    view.saveCacheStep(DeadlineTimer());
    EXPECT_EQ(cacheFiles(), 1);
    view.closeDocument();
    // The multiplier is global, so it is put back for the tests that follow.
    setStorageSizeMultiplier(1);
    EXPECT_EQ(cacheFiles(), 0);
    ldomDocCache::close();
}

TEST_F(Loading, ABookThatBreaksOffIsToldAndLeavesNoTrace)
{
    // The file loses its second half when all of it has been summed up: the card was pulled out.
    struct Card : LVDocViewCallback {
        void OnLoadFileFormatDetected(int) override
        {
            // An empty path turns the cutting off, so the same callback can stay in place for the
            // last, whole opening.
            if (!path.empty())
                std::filesystem::resize_file(path, std::filesystem::file_size(path) / 2);
        }
        void OnLoadFileCutShort() override { ++warnings; }
        std::string path;
        int warnings = 0;
    } card;
    ASSERT_TRUE(ldomDocCache::openDirectory(text32(folder.file("cache")), 1 << 24));
    ASSERT_TRUE(open("long.fb2", novel(12)));
    view.goLink(U"#c9");
    view.savePosition();
    view.closeDocument();
    // Without this the next open could take the book from its cache file and never read the
    // shortened one.
    ldomDocCache::clear();

    view.setCallback(&card);
    card.path = folder.file("long.fb2");
    ASSERT_TRUE(viewer.open(card.path));
    EXPECT_EQ(card.warnings, 1);
    // Chapter 9 of 12 lies in the half that was cut away.
    EXPECT_FALSE(view.goLink(U"#c9"));
    // Chapter 9 can't be restored here, and saving now must not overwrite the place that was kept
    // for the whole book. The check for "Chapter 9" below depends on that.
    view.restorePosition();
    view.savePosition();
    EXPECT_EQ(view.swapToCacheUnbounded(), SaveResult::Failed);

    card.path.clear();
    ASSERT_TRUE(open("long.fb2", novel(12)));
    view.restorePosition();
    EXPECT_TRUE(shows("Chapter 9"));
    EXPECT_EQ(card.warnings, 1);
    // The callback is a local object, so the view must let go of it before the test returns.
    view.setCallback(nullptr);
    view.closeDocument();
    ldomDocCache::close();
}

// As blocks the two spans stand on lines of their own and the space between them doesn't show.
// Once the styles are off they share a line, and that space must be there again.
TEST_F(Loading, WordsStayApartWhenTheBooksStylesAreTurnedOff)
{
    std::string html = "<html><head><style>span { display: block }</style></head><body>";
    for (int i = 0; i < 1000; ++i)
        html += "<p><span>Sentence " + std::to_string(i) + ".</span> <span>Next.</span></p>";
    ASSERT_TRUE(ldomDocCache::openDirectory(text32(folder.file("cache")), 1 << 24));
    // The first round switches the styles in the open book. The second closes it first, so the
    // change meets a cache file that was saved with the styles on.
    for (const bool isReopened : {false, true}) {
        set(Setting::kEmbeddedStyles, "1");
        ASSERT_TRUE(open("spans.html", html));
        view.jumpToY(view.docFullHeight() / 2);
        ASSERT_TRUE(shows("Sentence 500.\nNext."));
        ASSERT_EQ(view.swapToCacheUnbounded(), SaveResult::Done);
        if (isReopened) {
            view.savePosition();
            view.closeDocument();
        }
        set(Setting::kEmbeddedStyles, "0");
        if (isReopened) {
            ASSERT_TRUE(viewer.open(folder.file("spans.html")));
            view.restorePosition();
        }
        EXPECT_TRUE(shows("Sentence 500. Next.")) << utf8(view.pageText());
    }
    view.closeDocument();
    ldomDocCache::close();
}

TEST_F(Loading, TheReadersLettersReplaceABooksOwnAlsoFromItsCacheFile)
{
    std::string html = "<html><head><style>p { font-size: 11pt }</style></head><body>";
    for (int i = 0; i < 1000; ++i)
        html += "<p>Sentence " + std::to_string(i) + " of a text in letters of eleven points.</p>";
    ASSERT_TRUE(ldomDocCache::openDirectory(text32(folder.file("cache")), 1 << 24));
    set(Setting::kShowClock, "0");
    ASSERT_TRUE(open("points.html", html));
    view.checkRender();
    const int height = view.docFullHeight();
    ASSERT_EQ(view.swapToCacheUnbounded(), SaveResult::Done);
    view.closeDocument();

    set(Setting::kFontSize, "50");
    ASSERT_TRUE(viewer.open(folder.file("points.html")));
    const std::string reopened = pixels();
    // Going by the file's own 11 points would leave the height as it was. The half more shows that
    // the new size reached the text from the cache.
    EXPECT_GT(view.docFullHeight(), height * 3 / 2);
    view.closeDocument();
    // Clearing the cache forces a fresh reading, whose page must match the one from the cache file
    // to the pixel.
    ldomDocCache::clear();
    ASSERT_TRUE(viewer.open(folder.file("points.html")));
    EXPECT_TRUE(pixels() == reopened);
    view.closeDocument();
    ldomDocCache::close();
}

TEST_F(Loading, PlainTextIsReadAgainWhenItsFormatIsToggled)
{
    std::string text;
    for (int i = 0; i < 300; ++i)
        text +=
            "   Line " + std::to_string(i) + " of a text that was wrapped by somebody\nlong ago, at a narrow width.\n";
    ASSERT_TRUE(open("wrapped.txt", text));
    view.jumpToY(view.docFullHeight() / 2);
    ASSERT_TRUE(view.doCommand(DCMD_TEXT_FORMAT_TOGGLE));
    EXPECT_TRUE(view.document()->docFlag(DOC_FLAG_PREFORMATTED_TEXT));
    // The position counts in hundredths of a percent, so this allows 45 to 55 percent. The two
    // layouts break lines differently and can't agree exactly.
    EXPECT_NEAR(view.positionPercent(), 5000, 500);
}

TEST_F(Loading, ThePlaceInPlainTextOutlastsItsFormat)
{
    std::string text;
    for (int i = 0; i < 200; ++i)
        text += "   Verse " + std::to_string(i) + ".\n";
    for (int i = 0; i < 200; ++i)
        text += "   Line " + std::to_string(i) + " of\na text\nthat was\nwrapped\nby somebody\nlong ago.\n";
    ASSERT_TRUE(open("verses.txt", text));
    view.jumpToY(view.docFullHeight() / 2);
    const std::string page = utf8(view.pageText());
    const std::string line = page.substr(page.find("Line"), strlen("Line 100 "));
    for (const char* isPreformatted : {"1", "0"}) {
        set(Setting::kPreformattedText, isPreformatted);
        EXPECT_TRUE(shows(line)) << line << " in " << utf8(view.pageText());
    }
}

using Settings = ViewFixture;

TEST_F(Settings, DefaultsRepairWhatIsOutOfRange)
{
    // Usable values such as 75 stay, and others are replaced: a margin of 500 by 300, the
    // unreadable "abc" by 8, a missing font by one that exists.
    const struct {
        const Char8* key;
        const char* stored;
        const char* repaired;
    } cases[] = {
        {Setting::kMarginLeft, "500", "300"},        {Setting::kMarginTop, "abc", "8"},
        {Setting::kInterlineSpace, "123", "100"},    {Setting::kInterlineSpace, "75", "75"},
        {Setting::kFullUpdateInterval, "45", "45"},  {Setting::kHinting, "3", "3"},
        {Setting::kFontFace, "Gone", "DejaVu Sans"}, {Setting::kFontSize, "21", "33"},
    };
    for (const auto& c : cases) {
        const PropsHandle settings = createEmptyProps();
        settings->putCharsText(c.key, c.stored);
        LVDocView(8, true).fillDefaultProps(settings);
        EXPECT_EQ(utf8(settings->textOr(c.key, "")), c.repaired) << c.key;
    }
}

TEST_F(Settings, EachOneIsSeenOnThePageAndCanBeTakenBack)
{
    set(Setting::kShowClock, "0");
    set(Setting::kEmbolden, "0");
    set(Setting::kTracking, "0");
    set(Setting::kSpaceExpanding, "100");
    set(Setting::kHeaderEmbolden, "0");
    const std::pair<const Char8*, const char*> changes[] = {
        {Setting::kFontFace, "DejaVu Serif"},
        {Setting::kEmbolden, "1"},
        {Setting::kKerning, "0"},
        {Setting::kGamma, "2"},
        {Setting::kAntialiasing, "0"},
        {Setting::kHinting, "2"},
        {Setting::kInverse, "1"},
        {Setting::kInterlineSpace, "120"},
        {Setting::kMarginTop, "50"},
        {Setting::kStatusLine, "1"},
        {Setting::kShowTitle, "0"},
        {Setting::kHeaderEmbolden, "1"},
        {Setting::kTracking, "100"},
        {Setting::kSpaceExpanding, "200"},
        {Setting::kHyphenationDictionary, "@none"},
        {Setting::kFloatingPunctuation, "0"},
        {"styles.def.align", "text-align: right"},
    };
    // The settings above fix the starting values, so that each change below differs from them, and
    // hide the clock, which would alter the pixels by itself.
    const std::string usual = pixels();
    for (const auto& [key, value] : changes) {
        const std::string old = utf8(view.getViewProps()->textOr(key, ""));
        set(key, value);
        EXPECT_TRUE(pixels() != usual) << key;
        set(key, old.c_str());
        // Besides testing the way back, this restores the usual page for the next setting.
        EXPECT_TRUE(pixels() == usual) << key;
    }
    // An unknown key is refused as a setting of the view but still kept among its properties.
    EXPECT_FALSE(view.applyOneProp("app.unknown", U"1"));
    EXPECT_TRUE(view.getViewProps()->contains("app.unknown"));
}

TEST_F(Settings, FontSizesStepThroughTheList)
{
    view.setFontSizeList(std::array{18, 20, 22, 44}, false);
    // 21 is as far from 20 as from 22, and the smaller one is taken.
    view.requestFontSize(21);
    EXPECT_EQ(view.fontSize(), 20);
    for (const int expected : {22, 44, 44}) {
        view.doCommand(DCMD_FONT_STEP_UP);
        EXPECT_EQ(view.fontSize(), expected);
    }
    // With true the list is a ring: a step up from 44 leads to 18, where before it stayed at 44.
    view.setFontSizeList(std::array{18, 20, 22, 44}, true);
    view.stepFontSize(1);
    EXPECT_EQ(view.fontSize(), 18);
}

TEST(StyleSheetVariables, GiveWayToTheSettings)
{
    const PropsHandle styles = createEmptyProps();
    styles->putCharsText("def.align", "text-align: justify");
    styles->putCharsText("def.color.night", "color: white");
    styles->putCharsText("def.indent", "text-indent: 0;");
    // A value without a final semicolon gets one, and the one after the variable is swallowed.
    // "def.all" joins the values but leaves out "def.color.night". Unknown names, also those in
    // the wrong case, and a lone "$" become nothing.
    const std::pair<const char*, const char*> cases[] = {
        {"p { $def.align }", "p { text-align: justify; }"},
        {"p { $def.all; }", "p { text-align: justify; text-indent: 0;  }"},
        {"p { $absent; $Def.align;}", "p {  }"},
        {"p { $", "p { "},
    };
    for (const auto& [css, expanded] : cases)
        EXPECT_STREQ(expandStyleSheetVariables(css, *styles).data(), expanded);
}

TEST(BookCover, ALongTitleStaysInsideItsPanel)
{
    setUpEngine();
    LVGrayDrawBuf cover(300, 400, 8);
    // The title is a single word of 120 wide letters, so there is no space to break it at.
    paintBookCover(cover, {}, true, "DejaVu Sans", text32(std::string(120, 'W')), U"Ann Lee", U"Sea #2");
    int darkest = 255;
    for (int y = 0; y < 400; ++y) {
        // This column is 12 pixels from the right edge; letters running out of the panel would
        // darken it.
        EXPECT_GT(cover.pixelAt(288, y), 128u) << y;
        for (int x = 0; x < 300; ++x)
            darkest = std::min(darkest, int(cover.pixelAt(x, y)));
    }
    // A cover with no text would pass the check above, so something nearly black must have been
    // drawn.
    EXPECT_LT(darkest, 32);
}

TEST(ShippedFonts, HaveEveryLetterOfEveryLanguage)
{
    SKIP_WITHOUT_SHARED_FILES();
    constexpr Char32 kInNoFont = 0x10FFFF; // as the default character: a look-alike counts, a question mark would not
    const BookViewer viewer;
    const FontRef font = globalFontManager->findOrCreateFont(33, 400, false, GenericFontFamily::Any, "PT Serif");
    for (const auto& file : std::filesystem::directory_iterator(sharedFile("languages/declaration"))) {
        for (const Char32 c : text32(readFile(file.path()))) {
            GlyphMetrics metrics;
            // Spaces, line breaks and other control characters are let through, as they need no
            // picture.
            ASSERT_TRUE(c <= ' ' || font->glyphMetrics(c, metrics, kInNoFont))
                << file.path() << " U+" << std::hex << uint32_t(c);
        }
    }
}
