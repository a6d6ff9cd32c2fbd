/*
 * Checks what becomes of bookmarks, citations and reading positions when they are saved, drawn,
 * exported, or met by a book file that was changed, renamed or exchanged. Many of the Bookmarks
 * tests follow one path: open a text, set a mark or save the position, open another text, call
 * restorePosition() and look at what has arrived. The TwoReaders tests need no view. Their readers
 * share one string that stands for the history file, and save() takes over what the other reader
 * wrote there before it writes the string anew.
 */
#include <algorithm>
#include <filesystem>
#include <random>
#include <set>
#include <sstream>

#include "core/setting_keys.h"
#include "dom/document.h"
#include "stream/stream_tools.h"
#include "support/zip_writer.h"
#include "view/history/book_letters.h"
#include "view/history/moved_marks.h"
#include "view/page_texts.h"
#include "view/view_fixture.h"

namespace {

// The history as the bytes of its file, so that two histories can be compared by them. Writing
// leaves the stream at its end, hence the step back to 0 before reading.
std::string fileOf(const ZRFileHist& history)
{
    const LVStreamRef file = LVMemoryStreamFor(nullptr, 0, false, OpenReadWrite);
    EXPECT_TRUE(history.writeToStream(file.get()));
    std::string bytes(file->GetLength(), 0);
    file->MoveTo(0);
    file->ReadFully(bytes.data(), uint32_t(bytes.size()));
    return bytes;
}

class Bookmarks : public ViewFixture {
protected:
    ZRHistoryBookmark* citeSentence(const String32& comment)
    {
        // Starts from the page of chapter 3 and steps the sentence selection twice. The export
        // test shows what this reaches in the usual novel: "Paragraph c3p1 begins here."
        view.goLink(U"#c3");
        for (const int command : {DCMD_SENTENCE_SELECT_FIRST, DCMD_SENTENCE_SELECT_NEXT, DCMD_SENTENCE_SELECT_NEXT})
            view.doCommand(command);
        // A copy, because unmarkAll() drops the selection before the range is used for the
        // bookmark.
        const ldomXRange sentence = *view.document()->selections()[0];
        view.unmarkAll();
        return view.addRangeBookmark(sentence, BookmarkKind::Comment, comment);
    }
    int booksInHistory() // without the files that others have replaced
    {
        const ZRFileHist& history = view.history();
        return int(std::ranges::count_if(history.entries(), [&](auto* entry) { return !history.isReplaced(*entry); }));
    }
};

} // namespace

TEST_F(Bookmarks, ShortcutsAreSavedFoundAndReplaced)
{
    view.goLink(U"#c2");
    const ZRHistoryBookmark* first = view.saveShortcutBookmark(0);
    // Saving under 0 asks for a free number, and the first one is 1.
    EXPECT_EQ(first->shortcut, 1);
    EXPECT_EQ(utf8(first->headerText), "Chapter 2");
    EXPECT_EQ(utf8(first->selectionText), "See the next or more.");
    EXPECT_EQ(findShortcutBookmarkOnPage(view), first);

    view.goLink(U"#c4");
    EXPECT_FALSE(findShortcutBookmarkOnPage(view));
    EXPECT_TRUE(view.doCommand(DCMD_SHORTCUT_MARK_GO, 7)); // a free number is saved
    // Number 1 exists, so the same command goes to it instead of saving. The view is then back at
    // chapter 2.
    EXPECT_TRUE(view.doCommand(DCMD_SHORTCUT_MARK_GO, 1));
    EXPECT_TRUE(shows("Chapter 2"));
    // Number 7 was saved at chapter 4 and is now saved again at chapter 2. It replaces the former
    // one, so the count stays at 2.
    view.saveShortcutBookmark(7);
    const ZRHistoryEntry& entry = *view.currentHistoryRecord();
    EXPECT_EQ(entry.bookmarks.count(), 2);
    view.replaceBookmarks({entry.bookmarks.begin(), entry.bookmarks.end()});
    // Both marks are on this page now, and one call drops just one of them: 1 becomes free while 7
    // stays in use.
    dropShortcutBookmarkOnPage(view);
    EXPECT_EQ(entry.firstFreeShortcut(), 1);
    EXPECT_EQ(entry.lastUsedShortcut(), 7);
}

TEST_F(Bookmarks, AreHeadedByTheTitlesThatThereAre)
{
    // Of three nested sections only the middle one has a title. The levels without one leave no
    // gap or separator in the heading.
    ASSERT_TRUE(open("untitled.fb2",
                     "<FictionBook><body><section><section><title><p>Chapter</p></title><section><p>a</p>"
                     "</section></section></section></body></FictionBook>"));
    EXPECT_EQ(utf8(view.saveShortcutBookmark(0)->headerText), "Chapter");
}

TEST_F(Bookmarks, ACitationIsMarkedOnItsPageAndFoundByATap)
{
    // With no items in the header, the pictures compared below differ by the page itself.
    view.header().setHeaderItems(0);
    view.goLink(U"#c3");
    const std::string plain = pixels();
    ZRHistoryBookmark* citation = citeSentence({});
    // Not EXPECT_NE, which would print both whole pictures when it fails.
    EXPECT_TRUE(pixels() != plain);
    Rect rect;
    ASSERT_TRUE(view.positionScreenRect(view.document()->positionFromString(citation->startText), rect));
    // The point lies a little inside the first line of the citation; 200 pixels further down there
    // is no citation.
    EXPECT_EQ(view.bookmarkAtPoint({rect.left + 20, rect.top + 5}), citation);
    EXPECT_FALSE(view.bookmarkAtPoint({rect.left + 20, rect.top + 200}));
    ASSERT_TRUE(view.dropBookmark(citation));
    EXPECT_TRUE(pixels() == plain);
}

TEST_F(Bookmarks, TheHistoryFileGivesBackEverythingOrNothing)
{
    // Outer blanks, markup characters, a line break and a letter beyond ASCII must all survive the
    // file, and so must a length of more than 9000 characters.
    String32 comment = U"  a <b> & \"c\"\nё ";
    comment.appendRepeated('x', 9000);
    ZRHistoryBookmark& cited = *citeSentence(comment);
    // The highest bit is set, so a number that went through a signed 32-bit value would come back
    // different.
    cited.correctedFingerprint = 0xFEDCBA98;
    // A copy to compare with, independent of what happens to the entry when the second book is
    // opened.
    const ZRHistoryBookmark citation = cited;
    ASSERT_TRUE(open("second.fb2", novel(2)));
    view.savePosition();
    const std::string file = fileOf(view.history());

    ZRFileHist history;
    ASSERT_TRUE(history.readFromStream(streamOf(file)));
    ASSERT_EQ(history.entries().count(), 2);
    EXPECT_EQ(utf8(history.entries()[0]->fullPath()), folder.file("second.fb2"));
    // The book read last comes first, so the cited one is at index 1.
    EXPECT_TRUE(*history.entries()[1]->bookmarks[0] == citation);
    // Writing what was read gives the same bytes again, so nothing is lost or reordered.
    EXPECT_EQ(fileOf(history), file);

    // A file that breaks off must be refused at whatever length. The lengths up to 900 are tried
    // one by one, then every 97th to keep the test quick; the last three bytes are left out.
    for (size_t length = 0; length < file.size() - 3; length += length < 900 ? 1 : 97)
        ASSERT_FALSE(history.readFromStream(streamOf(file.substr(0, length)))) << length;
    // The failed reads have not touched the two entries that the good one brought.
    EXPECT_EQ(history.entries().count(), 2);
}

TEST_F(Bookmarks, ABookKeepsThemWhenItsFileIsReplacedOrRenamed)
{
    // ASSERT_TRUE returns from the lambda alone, so a failure here does not end the test.
    const auto reopen = [&](const std::string& name, const std::string& bytes) {
        ASSERT_TRUE(open(name, bytes));
        view.restorePosition();
    };
    view.goLink(U"#c3");
    view.saveShortcutBookmark(5);
    std::string corrected = novel();
    // The new title is longer, so the file differs in size as well as in content.
    corrected.replace(corrected.find("Tides"), 5, "The Tides");
    reopen("tides.fb2", corrected);
    EXPECT_TRUE(shows("Chapter 3"));

    // Renamed before it is opened, so that nothing is left under the old name and the entry can
    // move to the new one.
    std::filesystem::rename(folder.file("tides.fb2"), folder.file("Tides by Lee.fb2"));
    reopen("Tides by Lee.fb2", corrected);
    EXPECT_TRUE(shows("Chapter 3"));
    EXPECT_TRUE(view.savePosition()->findShortcutBookmark(5));
    EXPECT_EQ(booksInHistory(), 1);

    // The two names differ in case alone. The entry follows although a file with the former
    // spelling may still exist, unlike with copy.fb2 below.
    reopen("tides by lee.fb2", corrected); // on a memory card, the old name still leads to the file
    EXPECT_TRUE(shows("Chapter 3"));
    EXPECT_EQ(booksInHistory(), 1);

    reopen("copy.fb2", corrected); // the other file is still there
    EXPECT_TRUE(shows("Chapter 1"));
    std::string another = novel();
    another.replace(another.find("Tides"), 5, "Tales");
    // Another title under the name of the copy: this is a third text, and it starts at chapter 1
    // too.
    reopen("copy.fb2", another);
    EXPECT_TRUE(shows("Chapter 1"));
    view.savePosition();
    EXPECT_EQ(booksInHistory(), 2);
}

TEST_F(Bookmarks, AFileThatTookTheNameOfABookLeavesItEverythingAndGetsNothing)
{
    view.goLink(U"#c3");
    view.saveShortcutBookmark(5);
    std::string other = novel();
    // The search goes on from the place of the last replacement. It ends because "Moor" does not
    // contain the word searched for.
    for (size_t at = 0; (at = other.find("Paragraph", at)) != other.npos;)
        other.replace(at, 9, "Moor");
    // Two files take the name in turn: the first third of the same novel, then a novel with other
    // words. Neither may get the mark, and each is read to chapter 2 so that it leaves a position
    // of its own.
    for (const std::string& bytes : {novel().substr(0, novel().size() / 3), other}) {
        ASSERT_TRUE(open("tides.fb2", bytes));
        view.restorePosition();
        EXPECT_TRUE(shows("Chapter 1"));
        EXPECT_TRUE(view.savePosition()->bookmarks.isEmpty());
        view.goLink(U"#c2");
        view.savePosition();

        // The whole novel returns under its name and finds its place and its shortcut again,
        // unharmed by the file that came between.
        ASSERT_TRUE(open("tides.fb2", novel()));
        view.restorePosition();
        EXPECT_TRUE(shows("Chapter 3"));
        EXPECT_TRUE(view.savePosition()->findShortcutBookmark(5));
    }
    // This text resembles both the whole novel, left at chapter 3, and the broken copy, left at
    // chapter 2. Chapter 3 shows which of them it follows.
    ASSERT_TRUE(open("tides.fb2", novel() + "<!-- corrected -->")); // not from the broken copy
    view.restorePosition();
    EXPECT_TRUE(shows("Chapter 3"));
    // The other novel has kept the place that it was left at in the second round.
    ASSERT_TRUE(open("tides.fb2", other));
    view.restorePosition();
    EXPECT_TRUE(shows("Chapter 2"));
    // Here tides.fb2 exists but holds the other novel, so the entry of the first one is free to
    // follow its text to the new name.
    ASSERT_TRUE(open("tides, old.fb2", novel())); // renamed before the other came
    view.restorePosition();
    EXPECT_TRUE(shows("Chapter 3"));
}

TEST_F(Bookmarks, BooksThatExchangeTheirNamesKeepTheirPlaces)
{
    const std::string books[] = {novel(4), novel(5)};
    const char* names[] = {"1.fb2", "2.fb2"};
    const Char32* chapters[] = {U"#c3", U"#c4"};
    for (int i : {0, 1}) {
        ASSERT_TRUE(open(names[i], books[i]));
        view.goLink(chapters[i]);
        view.savePosition();
    }
    // Both files are exchanged before either is opened. The second loop therefore calls
    // viewer.open(), which is given no bytes to write.
    for (int i : {0, 1})
        writeFile(folder.file(names[i]), books[1 - i]);
    for (int i : {0, 1}) {
        ASSERT_TRUE(viewer.open(folder.file(names[i])));
        view.restorePosition();
        // 1.fb2 now holds novel(5), which was left at chapter 4 as 2.fb2, so the place must go
        // with the text and not with the name.
        EXPECT_TRUE(shows(i == 0 ? "Chapter 4" : "Chapter 3"));
    }
}

TEST_F(Bookmarks, AnotherIssueOfAPaperIsANewOneThoughItBeginsAndEndsAlike)
{
    // The first and the last paragraph are the same for every day, while the 90 between them begin
    // with the day and so differ throughout.
    const auto issue = [](const char* day) {
        std::string book =
            "<FictionBook><body><section><p>The Daily Tide, founded by fishermen.</p></section><section>";
        for (int i = 0; i < 90; ++i)
            book +=
                "<p>" + std::string(day) + std::to_string(i) + " brought news from the harbour and from the hills.</p>";
        return book + "</section><section><p>The Daily Tide is printed on the shore by the brothers Lee.</p>"
                      "</section></body></FictionBook>";
    };
    ASSERT_TRUE(open("paper.fb2", issue("Monday")));
    // The mark is set at the end, in or near the paragraph that both issues share. A comparison of
    // the ends alone would carry it over.
    view.doCommand(DCMD_TO_FINISH);
    view.saveShortcutBookmark(1);
    ASSERT_TRUE(open("paper.fb2", issue("Tuesday")));
    view.restorePosition();
    EXPECT_EQ(view.currentPageIndex(), 0);
    EXPECT_TRUE(view.savePosition()->bookmarks.isEmpty());
}

namespace {

// Words in no order, so that no two passages are alike.
std::vector<std::string> story(const std::string& words)
{
    std::vector<std::string> list;
    std::istringstream in(words);
    for (std::string word; in >> word;)
        list.push_back(word);
    std::vector<std::string> paragraphs(120);
    // The seed is fixed, so lists with equally many words give texts that match word for word. The
    // spelling test depends on this: its two lists must have the same length, or `after` would be
    // a different story and not another edition.
    std::minstd_rand random(7);
    for (std::string& paragraph : paragraphs) {
        for (int i = 0; i < 50; ++i)
            paragraph += list[random() / 64 % list.size()] + (i < 49 ? " " : ".");
    }
    return paragraphs;
}

std::string bookOf(const std::vector<std::string>& paragraphs, size_t pictureSize = 0)
{
    std::string book = "<FictionBook><body>";
    // A section begins at every 20th paragraph. Paragraph i is found at section[i / 20 + 1]/p[i %
    // 20 + 1], so number 64 is section[4]/p[5], and the 120 paragraphs of a story fill six
    // sections.
    for (size_t i = 0; i < paragraphs.size(); ++i)
        book += (i % 20 == 0 ? i > 0 ? "</section><section>" : "<section>" : "") + ("<p>" + paragraphs[i] + "</p>");
    // The picture changes the size of the file but not the text that is read.
    return book + "</section></body><binary id='c.png' content-type='image/png'>" + std::string(pictureSize, 'A') +
           "</binary></FictionBook>";
}

} // namespace

TEST_F(Bookmarks, HoldInAnEditionOfAnotherSpelling)
{
    const struct {
        const char* before;
        const char* after;
    } spellings[] = {
        {"ещё чёрный берег вечер тишина фонарь", "еще черный берег вечер тишина фонарь"},
        {"домъ вѣтеръ рѣка линія берегъ міръ вечеръ", "дом ветер река линия берег мир вечер"},
        {"příliš žluťoučký kůň večer řeka šíp dům", "prilis zlutoucky kun vecer reka sip dum"},
        {"ştiinţă oraş viaţă noapte apă", "știință oraș viață noapte apă"},
        {"“ﬁne” oﬃce ‘ﬂower’ Straße river", "\"fine\" office 'flower' Strasse river"},
        {"đường biển rất đẹp và người ta", "đương biên rât đep va ngươi ta"},
    };
    // Resolves the stored paths in the document that is open now, so it must be called after
    // restorePosition().
    const auto citedRange = [&] {
        const ZRHistoryBookmark& mark = *view.currentHistoryRecord()->bookmarks[0];
        return ldomXRange(view.document()->positionFromString(mark.startText),
                          view.document()->positionFromString(mark.endText));
    };
    for (const auto& [before, after] : spellings) {
        // Every round uses the same file name; without this the marks of the former spelling could
        // take part.
        view.history().removeAllEntries();
        ASSERT_TRUE(open("tides.fb2", bookOf(story(before))));
        // Paragraph 64 of the story, the one that is changed in the edition below.
        const ldomXPointerBase start =
            view.document()->positionFromString(U"/FictionBook/body/section[4]/p[5]/text().0");
        view.jumpToPointer(start);
        view.addRangeBookmark(ldomXRange(start, {start.node(), start.nodeText().length()}), BookmarkKind::Comment, {});

        std::vector<std::string> edition = story(after);
        // rfind() begins 44 bytes before the end and stops at a space, so the extra word goes
        // between two others and no UTF-8 letter is split.
        edition[64].insert(edition[64].rfind(' ', edition[64].size() - 44), " X"); // a word more near its end
        // Taken before the preface is inserted. After that, this paragraph has the index 84 and is
        // section[5]/p[5], while the stored path leads to another paragraph.
        const std::string cited = edition[64];
        edition.insert(edition.begin(), 20, "A preface.");
        ASSERT_TRUE(open("tides.fb2", bookOf(edition)));
        view.restorePosition();
        EXPECT_TRUE(shows(cited.substr(0, 12))) << after;
        ASSERT_EQ(view.currentHistoryRecord()->bookmarks.count(), 1) << after;
        EXPECT_EQ(utf8(citedRange().collectText()), cited);
    }
}

TEST_F(Bookmarks, HoldWhenTheMiddleOfTheBookIsDeletedWithTheirPassage)
{
    std::vector<std::string> text = story("water stones shore evening silence lantern harbour window letter");
    ASSERT_TRUE(open("tides.fb2", bookOf(text)));
    // Paragraph 61 of the story, in the middle of the 20 that are deleted below.
    view.jumpToPointer(view.document()->positionFromString(U"/FictionBook/body/section[4]/p[2]/text().0"));
    view.saveShortcutBookmark(0);
    text.erase(text.begin() + 50, text.begin() + 70);
    ASSERT_TRUE(open("tides.fb2", bookOf(text)));
    view.restorePosition();
    EXPECT_EQ(view.savePosition()->bookmarks.count(), 1);
    // With its passage gone, the place is kept where the text goes on: index 61 is now the former
    // paragraph 81, under the same section[4]/p[2].
    EXPECT_TRUE(shows(text[61].substr(0, 12)));
}

TEST_F(Bookmarks, OfAStoryDoNotAppearInAnotherWithTheSameLicence)
{
    const std::vector<std::string> licence = story("copy work terms agreement owner refund paragraph access");
    const auto storyOf = [&](const std::string& words) {
        std::vector<std::string> text = story(words);
        // 60 paragraphs of story stand before 120 of licence, so two thirds of the book are the
        // same in both files. Sharing that much must not make them one book.
        text.resize(60);
        text.insert(text.end(), licence.begin(), licence.end());
        return bookOf(text);
    };
    ASSERT_TRUE(open("story.fb2", storyOf("water stones shore evening silence lantern harbour")));
    // Paragraph 21, which belongs to the story and not to the licence.
    view.jumpToPointer(view.document()->positionFromString(U"/FictionBook/body/section[2]/p[2]/text().0"));
    view.saveShortcutBookmark(0);
    ASSERT_TRUE(open("story.fb2", storyOf("window letter garden winter morning captain sister")));
    view.restorePosition();
    EXPECT_EQ(view.savePosition()->bookmarks.count(), 0);
}

TEST_F(Bookmarks, APlaceIsKnownByTheTextThatIsSeen)
{
    ASSERT_TRUE(open("a.html", "<html><body><p>Tides</p><p style='display: none'>p {}</p><p>Water</p></body></html>"));
    // The hidden paragraph is left out, and the two visible ones are joined without a space
    // between them.
    EXPECT_EQ(view.savePosition()->lastPosition.selectionText, String32(U"TidesWater"));
}

TEST_F(Bookmarks, OfAFewLinesHoldWhenThoseAreEdited)
{
    const struct {
        const char* before;
        const char* after;
        // Also the number of bookmarks expected after the change: true compares as 1, false as 0.
        bool isSameText;
    } texts[] = {
        {"milk\nbread\n6 eggs\nbutter\nsoap\n", "milk\nbread\nsoap\n", true},
        {"Call Anna at 9 about the boat\n", "Call Anna at 10 about the boat\n", true},
        {"[ ] pay rent\n[ ] buy seeds\n[ ] mend bicycle\n", "[done] pay rent\n[x] buy seeds\n[x] mend bicycle\n", true},
        {"milk\nbread\n6 eggs\nbutter\nsoap\n", "hammer\nnails\nglue\n", false},
        {"I would have written to you before, but the boat was late.\n",
         "They would have come by train if it had not been for the snow.\n", false},
    };
    for (const auto& [before, after, isSameText] : texts) {
        // All the rounds use list.txt, so what an earlier one left must go first.
        view.history().removeAllEntries();
        ASSERT_TRUE(open("list.txt", before));
        view.saveShortcutBookmark(0);
        ASSERT_TRUE(open("list.txt", after));
        view.restorePosition();
        EXPECT_EQ(view.savePosition()->bookmarks.count(), isSameText) << after;
    }
}

TEST_F(Bookmarks, TheThirdEditionFollowsTheSecondThoughThatHadSmallerPictures)
{
    const std::vector<std::string> text = story("water stones shore evening silence lantern harbour window letter");
    int chapter = 2;
    // The third file is close to the first in size and far from the second. It must still follow
    // the second, which has the newer marks.
    for (const size_t pictureSize : {30000, 5, 31000}) {
        ASSERT_TRUE(open("tides.fb2", bookOf(text, pictureSize)));
        view.restorePosition();
        // The expected count grows by one a round: 0, 1, 2. Had the third edition followed the
        // first, it would have 1 mark instead of 2.
        EXPECT_EQ(view.savePosition()->bookmarks.count(), chapter - 2);
        const std::string path = "/FictionBook/body/section[" + std::to_string(chapter++) + "]/p[2]/text().0";
        view.jumpToPointer(view.document()->positionFromString(text32(path)));
        view.saveShortcutBookmark(0);
    }
}

TEST_F(Bookmarks, ACorrectedEditionDoesNotFollowACopyThatWasCutBeforeThePlace)
{
    const std::string book = bookOf(story("water stones shore evening silence lantern harbour window letter"));
    ASSERT_TRUE(open("tides.fb2", book));
    // Paragraph 101 of 120, which lies behind the cut at three quarters of the book.
    view.jumpToPointer(view.document()->positionFromString(U"/FictionBook/body/section[6]/p[2]/text().0"));
    view.saveShortcutBookmark(0);
    ASSERT_TRUE(open("tides.fb2", book.substr(0, book.size() / 4 * 3)));
    view.restorePosition();
    // The cut copy has no such passage and starts without marks. savePosition() gives it a record,
    // which the corrected edition below must not take for its own history.
    EXPECT_TRUE(view.savePosition()->bookmarks.isEmpty());
    ASSERT_TRUE(open("tides.fb2", book + "<!-- corrected -->"));
    view.restorePosition();
    EXPECT_EQ(view.savePosition()->bookmarks.count(), 1);
}

TEST_F(Bookmarks, ACorrectedPassageIsSearchedForOnce)
{
    ZRHistoryBookmark& citation = *citeSentence({});
    const String32 place = citation.startText;
    // A text that the book does not contain, so the search fails and the path must stay as it was.
    citation.selectionText = U"Where is it gone?";
    ZRHistoryEntry& book = *view.currentHistoryRecord();
    BookLetters letters(*view.document());
    findMovedMarks(book, *view.document(), letters);
    EXPECT_EQ(utf8(citation.startText), utf8(place));

    // This second book does contain the sentence. If the mark were searched for again, it would be
    // found in these letters and its path would change; that it does not shows that the first
    // search settled the matter.
    BookViewer other{400, 600, 20};
    writeFile(folder.file("other.fb2"), "<FictionBook><body><p>Here.</p><p>Where is it gone?</p></body></FictionBook>");
    ASSERT_TRUE(other.open(folder.file("other.fb2")));
    BookLetters lettersWithIt(*other.view.document());
    findMovedMarks(book, *view.document(), lettersWithIt);
    EXPECT_EQ(utf8(citation.startText), utf8(place));
}

TEST_F(Bookmarks, AreFoundAgainByTheirTextWhereTheirPathLeadsElsewhere)
{
    const std::string cited = utf8(citeSentence(U"why?")->selectionText);
    // Checks the position and the citation together. It restores first, so the paths spoiled
    // before a call must be repaired by that call.
    const auto expectAllInPlace = [&] {
        view.restorePosition();
        EXPECT_TRUE(shows("Chapter 3"));
        const ZRHistoryBookmark& citation = *view.currentHistoryRecord()->bookmarks[0];
        const ldomXRange range(view.document()->positionFromString(citation.startText),
                               view.document()->positionFromString(citation.endText));
        EXPECT_EQ(utf8(range.collectText()), cited);
    };
    std::string corrected = novel();
    // A chapter more before chapter 2 moves the later ones by one section, so the old paths still
    // exist but lead to other text.
    corrected.insert(corrected.find("<section id='c2'"), "<section><p>A new chapter.</p></section>");
    ASSERT_TRUE(open("tides.fb2", corrected));
    expectAllInPlace();

    ZRHistoryEntry& book = *view.currentHistoryRecord();
    // Now the start names a span that the tree does not have, and afterwards the end does. Either
    // of them must be found again while the other is sound.
    book.bookmarks[0]->startText = U"/FictionBook/body/section[4]/p/span[7]/text().3"; // as of an older tree
    expectAllInPlace();
    book.bookmarks[0]->endText = U"/FictionBook/body/section[4]/p/span[8]/text().5";
    expectAllInPlace();

    // This path can be resolved but leads to an earlier section, and there is no text to expose
    // it. The page must still be that of chapter 3.
    book.lastPosition.startText = U"/FictionBook/body/section[2]/p"; // older versions stored no text with it
    book.lastPosition.selectionText.clear();
    expectAllInPlace();
}

TEST_F(Bookmarks, APlaceWithoutItsTextIsWhereTheShareOfTheBookSays)
{
    std::string lines, longParagraph;
    for (int i = 0; i < 600; ++i) {
        const std::string sentence = "Sentence " + std::to_string(i) + " is as long as a line of a book, or longer.";
        lines += sentence + "\n\n";
        // The same sentences in a single paragraph: here the pages begin within one text, so
        // finding the right paragraph would not be enough.
        longParagraph += sentence + " ";
    }
    const struct {
        const char* file;
        std::string text;
        const Char32* otherPath; // of an older tree
    } books[] = {
        {"sea.txt", lines, U"/FictionBook/body/p[9]/text().0"},
        {"sea.fb2", "<FictionBook><body><p>" + longParagraph + "</p></body></FictionBook>",
         U"/FictionBook/body/p/span[7]/text().3"},
    };
    for (const auto& [file, text, otherPath] : books) {
        ASSERT_TRUE(open(file, text));
        for (const int page : {5, 12, 20}) {
            view.jumpToPage(page);
            // A reference into the history: the changes below are made to the stored place itself,
            // which leaves neither a usable path nor a text.
            ZRHistoryBookmark& place = view.savePosition()->lastPosition;
            place.startText = otherPath;
            place.selectionText.clear();
            // Moves away first, so that restorePosition() has to do the work.
            view.jumpToPage(0);
            view.restorePosition();
            EXPECT_EQ(view.currentPageIndex(), page) << file;
        }
    }
}

TEST_F(Bookmarks, APlaceWithoutItsTextHoldsInATextThatHasGrown)
{
    std::string diary;
    for (int day = 0; day < 600; ++day)
        diary += "On day " + std::to_string(day) + " nothing happened at the harbour.\n\n";
    ASSERT_TRUE(open("diary.txt", diary));
    view.jumpToPage(12);
    ZRHistoryEntry& entry = *view.savePosition(); // as older versions stored it
    // The sample of the book goes too, so no stored text helps to recognise the place.
    entry.sampleText.clear();
    entry.lastPosition.selectionText.clear();
    // The text is twice as long now. The share of the book alone would lead to about page 24,
    // while the place is still on page 12, because the old text stands unchanged at the beginning.
    ASSERT_TRUE(open("diary.txt", diary + diary));
    view.restorePosition();
    EXPECT_EQ(view.currentPageIndex(), 12);
}

TEST_F(Bookmarks, ALongBookThatWasNotBegunOpensAtItsTitlePage)
{
    std::string book = "<html><body><p style='page-break-after: always'>Title</p>";
    for (int i = 0; i < 15000; ++i)
        book += "<p>x</p>";
    ASSERT_TRUE(open("long.html", book));
    ZRHistoryBookmark& place = view.savePosition()->lastPosition;
    // Neither a path nor a text is left. The title has a page to itself, so a place that is even
    // slightly too far in this long book would show as page 1.
    place.startText.clear(); // as when the card was out
    place.selectionText.clear();
    view.restorePosition();
    EXPECT_EQ(view.currentPageIndex(), 0);
}

TEST_F(Bookmarks, AShortCitationMovesWithTheTextAroundIt)
{
    const std::string book = novel(5, 90);
    ASSERT_TRUE(open("tides.fb2", book));
    view.goLink(U"#c4");
    const ldomXPointerBase title = view.topPositionPointer();
    // The range ends with the text of its node, so the whole title is cited and nothing else.
    const ldomXPointerBase end(title.node(), title.nodeText().length());
    view.addRangeBookmark(ldomXRange(title, end), BookmarkKind::Comment, {});

    std::string corrected = book;
    // A section inserted before the first chapter shifts the others. The citation is just "Chapter
    // 4", and the other titles look much like it, so the text around it has to tell where it
    // belongs.
    corrected.insert(corrected.find("<section id='c1'"), "<section><p>A preface.</p></section>");
    ASSERT_TRUE(open("tides.fb2", corrected));
    view.restorePosition();
    const ldomXPointerBase cited =
        view.document()->positionFromString(view.currentHistoryRecord()->bookmarks[0]->startText);
    EXPECT_EQ(utf8(cited.nodeText()), "Chapter 4");
}

TEST_F(Bookmarks, MarksOfAPlainTextHoldInBothOfItsForms)
{
    std::string text = "The Sea\n\n";
    // Adding 100 gives numbers of three digits from 100 to 399, which keeps the lines equally long
    // from paragraph to paragraph.
    for (int i = 0; i < 300; ++i)
        text += "Paragraph " + std::to_string(i + 100) +
                " was wrapped to lines of an equal length by some pro-\n"
                "gram of old, which put a hyphen wherever it thought that there must\nbe one, and so it ends here.\n\n";
    ASSERT_TRUE(open("sea.txt", text));
    view.jumpToY(view.docFullHeight() / 2);
    view.saveShortcutBookmark(1);
    // The citation runs from the top of the page to the end of that text, so it may begin in the
    // middle of a paragraph.
    const ldomXPointerBase start = view.topPositionPointer();
    const ldomXPointerBase end(start.node(), start.nodeText().length());
    view.addRangeBookmark(ldomXRange(start, end), BookmarkKind::Comment, U"why?");
    const auto marks = [&] {
        String32 all;
        for (const ZRHistoryBookmark* mark : view.currentHistoryRecord()->bookmarks)
            all += mark->startText + U" " + mark->endText + U" ";
        return utf8(all);
    };
    // One form keeps the lines and the other joins them, so spaces and the hyphens at line ends
    // differ. Without both, the cited words can be compared.
    const auto citedText = [&] {
        const ZRHistoryBookmark& mark = *view.currentHistoryRecord()->bookmarks[1];
        const ldomXRange range(view.document()->positionFromString(mark.startText),
                               view.document()->positionFromString(mark.endText));
        std::string words = utf8(range.collectText(' '));
        std::erase_if(words, [](char c) { return c == ' ' || c == '-'; });
        return words;
    };
    const std::string marksBefore = marks();
    const std::string cited = citedText();
    // Makes sure that the citation reaches the end of a paragraph, since the comparison below
    // would mean little for a few words.
    ASSERT_TRUE(cited.ends_with("here.")) << cited;

    set(Setting::kPreformattedText, "1");
    // The paths have changed with the form of the text, but they still enclose the same words.
    EXPECT_NE(marks(), marksBefore);
    EXPECT_EQ(citedText(), cited);
    view.jumpToPage(0);
    EXPECT_TRUE(view.goToShortcutBookmark(1));
    view.savePosition();

    // The setting is changed back while another book is open. The marks of sea.txt are thus
    // converted when it is opened again, not at the moment of the change.
    ASSERT_TRUE(open("other.txt", text + "End"));
    set(Setting::kPreformattedText, "0");
    ASSERT_TRUE(open("sea.txt", text));
    view.restorePosition();
    // There and back gives the very same paths, so the marks do not drift with the number of
    // changes.
    EXPECT_EQ(marks(), marksBefore);
    const ZRHistoryEntry& book = *view.currentHistoryRecord();
    // The position was saved right after the jump to shortcut 1, so both must have come back to
    // one place.
    EXPECT_EQ(utf8(book.lastPosition.startText), utf8(book.bookmarks[0]->startText));
}

TEST_F(Bookmarks, ABookmarkThatIsNotFoundStaysAsItWas)
{
    view.saveShortcutBookmark(1)->startText = U"/FictionBook/body/gone";
    // A free number would be saved here, as in the first test. This one is taken, so the command
    // fails and leaves the mark alone instead of putting it on the present page.
    EXPECT_FALSE(view.doCommand(DCMD_SHORTCUT_MARK_GO, 1));
    EXPECT_EQ(utf8(view.currentHistoryRecord()->bookmarks[0]->startText), "/FictionBook/body/gone");
}

TEST_F(Bookmarks, ABookDoesNotInheritThoseOfAnotherOfItsSize)
{
    // The letter changes but not the count, so the three files have the same size and no title,
    // and can be told apart by their text alone.
    const auto textOf = [](char letter) {
        std::string text;
        for (int i = 0; i < 3000; ++i)
            text += std::string(40, letter) + (i % 5 ? " " : "\n\n");
        return "<html><body><p>" + text + "</p></body></html>"; // without a title
    };
    const auto readHalf = [&](const std::string& name, const std::string& bytes) {
        ASSERT_TRUE(open(name, bytes));
        view.restorePosition();
        // Page 0 shows that nothing was inherited. The book is then left at page 9, a place that
        // the next one could wrongly take over.
        EXPECT_EQ(view.currentPageIndex(), 0) << name;
        view.jumpToPage(9);
        view.savePosition();
    };
    view.history().removeAllEntries();
    readHalf("one.html", textOf('a'));
    // With its file gone, one.html looks like a book that was renamed, and two.html has the same
    // size.
    std::filesystem::remove(folder.file("one.html"));
    readHalf("two.html", textOf('b'));
    std::filesystem::create_directory(folder.file("in"));
    readHalf("in/two.html", textOf('c')); // with the other's name, too
    EXPECT_EQ(view.history().entries().count(), 3);

    // A real renaming, for contrast: the text is the same, so page 9 goes with it.
    std::filesystem::rename(folder.file("in/two.html"), folder.file("three.html"));
    ASSERT_TRUE(viewer.open(folder.file("three.html")));
    view.restorePosition();
    EXPECT_EQ(view.currentPageIndex(), 9);
}

TEST_F(Bookmarks, AnotherBookOfTheSameNameAndSizeDoesNotShowTheCitations)
{
    view.header().setHeaderItems(0);
    view.goLink(U"#c3");
    const std::string plain = pixels();
    citeSentence({});
    std::string another = novel();
    // "Tales" is as long as "Tides", so name and size agree with the cited book; the folder and
    // the title do not.
    another.replace(another.find("Tides"), 5, "Tales");
    std::filesystem::create_directory(folder.file("in"));
    ASSERT_TRUE(open("in/tides.fb2", another));
    view.restorePosition();
    view.goLink(U"#c3");
    EXPECT_TRUE(pixels() == plain);
}

// -- two readers at once: each with a history, and what it has seen in the file ---------------------------------------

namespace {

class TwoReaders : public testing::Test {
protected:
    struct Reader {
        ZRFileHist history;
        // What this reader has found in the file or written to it. It lets takeOver() tell a mark
        // that the other has added from one that was deleted here.
        ZRHistoryMemory seen;
    };

    void save(Reader& reader)
    {
        // An empty string stands for a file that does not exist yet; stored() would fail on it.
        if (!file.empty())
            reader.history.takeOver(stored(), reader.seen);
        file = fileOf(reader.history);
        // Comes after the merge. Learnt earlier, the news of the other would pass for something
        // known here and deleted since.
        reader.seen.learn(reader.history);
    }
    void load(Reader& reader)
    {
        // Replaces the history of the reader and drops what was not saved; save() merges instead.
        reader.history = stored();
        reader.seen.learn(reader.history);
    }
    ZRFileHist stored() const
    {
        ZRFileHist history;
        EXPECT_TRUE(history.readFromStream(streamOf(file)));
        return history;
    }
    static ZRHistoryEntry& read(Reader& reader, const Char32* book, const Char32* place, int64_t clock)
    {
        // Every book has the size 1000, so lookups by path must be given 1000 too. The time is
        // overwritten below, which makes the tests independent of the real clock.
        ZRHistoryEntry* entry = reader.history.savePosition(book, 1000, {}, {}, {}, {});
        entry->lastPosition.startText = place;
        entry->lastPosition.timestamp = clock;
        return *entry;
    }
    static void addMark(ZRHistoryEntry& book, const Char32* place, int64_t clock)
    {
        auto* mark = new ZRHistoryBookmark;
        mark->kind = BookmarkKind::Position;
        // The list may have no free number and say so with a negative one; the mark then has 0.
        mark->shortcut = std::max(book.firstFreeShortcut(), 0);
        mark->timestamp = clock;
        mark->startText = place;
        book.bookmarks.add(mark);
    }
    // "BOOK PLACE MARK..., " for each, in the order of their names.
    static std::string contentOf(const ZRFileHist& history)
    {
        // The set sorts the lines, so the order of the history does not show here, and two equal
        // lines would appear as one.
        std::set<std::string> books;
        for (const ZRHistoryEntry* book : history.entries()) {
            std::string line = utf8(book->fileName) + " " + utf8(book->lastPosition.startText);
            for (const ZRHistoryBookmark* mark : book->bookmarks)
                line += " " + std::to_string(mark->shortcut) + utf8(mark->startText);
            books.insert(line);
        }
        std::string content;
        for (const std::string& book : books)
            content += book + ", ";
        return content;
    }

    std::string file;
};

} // namespace

TEST_F(TwoReaders, AMarkOfTheOtherGetsAFreeNumber)
{
    Reader one, two;
    addMark(read(one, U"/b/tides", U"/1", 100), U"/here", 100);
    addMark(read(two, U"/b/tides", U"/1", 100), U"/there", 100);
    save(one);
    // Both marks were made as number 1. After the first exchange the numbers are settled, and the
    // second round shows that they stay so and that no mark is doubled.
    for (int i = 0; i < 2; ++i) {
        save(two);
        save(one);
    }
    EXPECT_EQ(contentOf(one.history), "tides /1 1/here 2/there, ");
}

TEST_F(TwoReaders, OnlyAReaderWhoseHistoryCouldNotBeReadGetsAWayBack)
{
    for (const bool isRead : {false, true}) {
        file.clear();
        Reader ahead, behind;
        // Learning an empty history counts as having read one, which is the whole difference
        // between the two rounds.
        if (isRead)
            behind.seen.learn(behind.history);
        read(ahead, U"/b/tides", U"/9", 100).lastPosition.percent = 900;
        read(behind, U"/b/tides", U"/1", 100);
        save(ahead);
        save(behind);
        // The reader that had read the file puts its own place /1 over /9. The one that had not
        // also gets /9 as a mark, so the place further on is not lost.
        EXPECT_EQ(contentOf(behind.history), isRead ? "tides /1, " : "tides /1 1/9, ");
    }
}

TEST_F(TwoReaders, ABookThatIsRenamedWhileOneHasItOpenIsJoinedWhenItIsOpenedAgain)
{
    constexpr uint32_t kCheckSum = 7;
    Reader one, two;
    ZRHistoryEntry& old = read(one, U"/b/tides", U"/1", 100);
    old.checkSum = kCheckSum;
    addMark(old, U"/m", 100);
    save(one);
    load(two);
    // The same size and check sum under another path: to the history this is the old file with a
    // new name.
    const auto reopen = [&](const Char32* path) { two.history.followFile(path, 1000, kCheckSum, U"", U""); };
    reopen(U"/b/waves");
    addMark(*two.history.entries()[0], U"/n", 200);
    save(two);
    // The first reader knows nothing of the new name and goes on under the old one, so the file
    // ends up with two entries for one book.
    addMark(old, U"/late", 300);
    old.lastPosition.startText = U"/2";
    save(one);

    load(two);
    // Opened from another folder, the two entries stay apart.
    reopen(U"/card/waves"); // the old name may be there, too
    EXPECT_EQ(contentOf(two.history), "tides /2 1/m 2/late, waves /1 1/m 2/n, ");
    reopen(U"/b/waves");
    // At the path of the entry they are joined: the place /2 comes from the old name, and /late
    // gets 3 because 2 is taken by /n.
    EXPECT_EQ(contentOf(two.history), "waves /2 1/m 2/n 3/late, ");
    save(two);
    EXPECT_EQ(contentOf(stored()), "waves /2 1/m 2/n 3/late, ");
}

TEST_F(TwoReaders, WhatTheOtherWroteIsToldFromWhatWasDeletedHereUnderAnyClock)
{
    // The clock of the second reader is ahead of the first, equal to it, or far behind. The result
    // must be the same, so times cannot decide what is new.
    for (const int64_t clock : {2'000'000'000, 1'000'000'000, 5}) { // the first reader began at 1'000'000'000
        file.clear();
        Reader one, two;
        addMark(read(one, U"/b/gone", U"/1", 1'000'000'000), U"/m", 1'000'000'000);
        addMark(read(one, U"/b/tides", U"/1", 1'000'000'000), U"/m", 1'000'000'000);
        read(one, U"/b/moors", U"/1", 1'000'000'000);
        save(one);
        load(two);

        addMark(read(two, U"/b/tides", U"/2", clock), U"/n", clock);
        read(two, U"/b/new", U"/2", clock);
        save(two);
        one.history.getRecord(U"/b/tides", 1000)->bookmarks.remove(0);
        // The newest book comes first, which puts "gone" at index 2 behind moors and tides.
        one.history.entries().remove(2);
        // More than one exchange, because a deleted mark or book could also come back with the
        // second one.
        for (int i = 0; i < 2; ++i) {
            save(one);
            EXPECT_EQ(contentOf(one.history), "moors /1, new /2, tides /2 2/n, ") << clock;
            save(two);
        }
    }
}

TEST_F(TwoReaders, AMarkThatOneDeletesDoesNotComeBackFromTheOther)
{
    Reader one, two;
    ZRHistoryEntry& book = read(one, U"/b/tides", U"/1", 100);
    addMark(book, U"/m", 100);
    addMark(book, U"/n", 100);
    save(one);
    load(two);
    read(two, U"/b/moors", U"/1", 100);
    book.bookmarks.remove(0);
    save(one);
    // The second reader still holds /m, but has seen it in the file, where it is missing now. So
    // it was deleted and must not be written again; /n keeps its number 2.
    save(two);
    EXPECT_EQ(contentOf(stored()), "moors /1, tides /1 2/n, ");
}

TEST_F(TwoReaders, ANoteOutlastsAnOlderFileThatIsPutBack)
{
    Reader reader;
    ZRHistoryEntry& book = read(reader, U"/b/tides", U"/1", 100);
    save(reader);
    // Holds the book without the note and without moors, although the reader will have seen both
    // in the file by the time this is put back.
    const std::string backup = file;
    addMark(book, U"/n", 100);
    book.bookmarks[0]->kind = BookmarkKind::Comment;
    read(reader, U"/b/moors", U"/1", 100);
    save(reader);
    file = backup;
    save(reader);
    // To the reader this looks as if another had deleted them, as in the test above, yet the note
    // and the book are kept.
    EXPECT_EQ(contentOf(stored()), "moors /1, tides /1 1/n, ");
}

TEST_F(TwoReaders, TheBookThatOneHasReadLastIsAmongTheFirstOfTheOther)
{
    Reader one, two;
    for (const Char32* book : {U"/b/oldest", U"/b/old", U"/b/open"})
        read(one, book, U"/1", 100);
    save(one);
    // The order at this point is open, old, oldest.
    load(two);
    read(two, U"/b/oldest", U"/2", 200);
    save(two);
    save(one);
    // Built here because contentOf() sorts its lines. The book that the first reader has open
    // stays in front, and the one read elsewhere comes next.
    std::string order;
    for (const ZRHistoryEntry* book : one.history.entries())
        order += utf8(book->fileName) + " ";
    EXPECT_EQ(order, "open oldest old ");
}

TEST_F(Bookmarks, AnEntryWithoutACheckSumFollowsOnlyABookWithATitle)
{
    ZRFileHist history;
    const auto add = [&](const Char32* name, const Char32* title) {
        // The folder does not exist, so the files may pass for renamed ones. No check sum is
        // given, which leaves size, title and authors to go by.
        history.savePosition(text32(folder.file("gone/")) + name, 1000, title, U"Lee", {}, {});
    };
    add(U"a.doc", U"");
    add(U"b.doc", U"Tides");
    // The authors and the size agree with a.doc, but two empty titles are no match. The next
    // attempt has the title and another author, and the third has both right.
    history.followFile(U"/new/c.doc", 1000, 7, U"", U"Lee");
    EXPECT_FALSE(history.getRecord(U"/new/c.doc", 1000, 7));
    history.followFile(U"/new/c.doc", 1000, 7, U"Tides", U"Moor");
    EXPECT_FALSE(history.getRecord(U"/new/c.doc", 1000, 7));
    history.followFile(U"/new/c.doc", 1000, 7, U"Tides", U"Lee");
    EXPECT_TRUE(history.getRecord(U"/new/c.doc", 1000, 7));
}

TEST_F(Bookmarks, NotesAreExportedAsATextThatOpensAsABook)
{
    const std::string path = folder.file("notes/tides.fb2.bmk.txt");
    const String32 target = text32(folder.file("notes/"));
    view.saveShortcutBookmark(0);
    EXPECT_TRUE(view.exportBookmarks(target));
    // A shortcut without a citation is nothing to export: the call succeeds and makes no file.
    EXPECT_FALSE(std::filesystem::exists(path));

    ZRHistoryBookmark* citation = citeSentence(U"why?");
    ASSERT_TRUE(view.exportBookmarks(target));
    const std::string text = readFile(path);
    EXPECT_TRUE(text.ends_with("% - comment\r\n## Chapter 3\r\n<< Paragraph c3p1 begins here.\r\n>> why?\r\n\r\n"))
        << text;
    view.dropBookmark(citation);
    view.exportBookmarks(target);
    // With the last citation gone, the exported file is removed as well, since it held nothing
    // else.
    EXPECT_FALSE(std::filesystem::exists(path));

    ASSERT_TRUE(open("exported.bmk.txt", text));
    EXPECT_EQ(view.docFormat(), DocFormatBookmarks);
    EXPECT_NE(viewer.visibleText().find("why?"), std::string::npos);
}

TEST_F(Bookmarks, NotesGetANameThatAMemoryCardTakes)
{
    // With the volume and ".fb2" the name has 255 characters, as many as common file systems take,
    // so there is no room for ".bmk.txt" and it has to be shortened.
    const std::string longest(250, 'x');
    ASSERT_TRUE(open("two.zip", makeZip({{"Why? \"2:1\".fb2", novel()}, {"read.me"}})));
    citeSentence(U"why?");
    EXPECT_TRUE(view.exportBookmarks({}));
    // The name joins that of the archive and that of the book in it, with question mark, quotes
    // and colon replaced by underscores.
    EXPECT_TRUE(std::filesystem::exists(folder.file("two.zip.Why_ _2_1_.fb2.bmk.txt")));
    for (const char* volume : {"1", "2"}) {
        ASSERT_TRUE(open(longest + volume + ".fb2", novel()));
        citeSentence(U"why?");
        EXPECT_TRUE(view.exportBookmarks({}));
    }
    const auto isExported = [](const auto& file) { return file.path().native().ends_with(".bmk.txt"); };
    // One file for the archive and one for each volume. The long names differ only after 250 equal
    // characters, so cutting them must not make them the same.
    EXPECT_EQ(std::ranges::count_if(std::filesystem::directory_iterator(folder.path()), isExported), 3);
}

TEST_F(Bookmarks, ExportedNotesOutlastTheHistoryThatHeldThem)
{
    const std::string path = folder.file("tides.fb2.bmk.txt");
    citeSentence(U"why?");
    ASSERT_TRUE(view.exportBookmarks({}));
    const std::string notes = readFile(path);
    for (const Char32* comment : {U"new", U"newer"}) {
        view.history().removeAllEntries();
        ASSERT_TRUE(viewer.open(folder.file("tides.fb2")));
        view.restorePosition();
        view.exportBookmarks({});
        // The history is empty, so the notes in the file are unknown to it. An export without any
        // marks must leave them in place.
        EXPECT_TRUE(readFile(path).starts_with(notes));
        citeSentence(comment);
        ASSERT_TRUE(view.exportBookmarks({}));
    }
    const std::string all = readFile(path);
    EXPECT_TRUE(all.starts_with(notes));
    // The \r keeps ">> new" from matching ">> newer".
    EXPECT_LT(all.find(">> new\r"), all.find(">> newer\r"));

    view.replaceBookmarks({});
    view.exportBookmarks({});
    // ">> new\r" has 7 characters, and 3 more take in the line feed and the empty line. So
    // everything up to the end of that note is left.
    EXPECT_EQ(readFile(path), all.substr(0, all.find(">> new\r") + 10)); // only the last one was known still
}

TEST_F(Bookmarks, WhatAPersonWritesIntoTheExportedNotesStaysThere)
{
    const std::string path = folder.file("tides.fb2.bmk.txt");
    citeSentence(U"why?");
    ASSERT_TRUE(view.exportBookmarks({}));
    std::string edited = readFile(path) + "MINE";
    std::erase(edited, '\r'); // as an editor saves it
    writeFile(path, edited);

    ASSERT_TRUE(viewer.open(folder.file("tides.fb2")));
    view.restorePosition();
    EXPECT_TRUE(view.exportBookmarks({}));
    // There is no new note, so the file stays byte for byte as the person saved it, with its
    // changed line ends.
    EXPECT_EQ(readFile(path), edited);

    citeSentence(U"new");
    // The first bookmark is the "why?" that was exported before; it must vanish from the file
    // although the line ends there are no longer those of the export.
    view.dropBookmark(view.currentHistoryRecord()->bookmarks[0]);
    EXPECT_TRUE(view.exportBookmarks({}));
    const std::string notes = readFile(path);
    EXPECT_EQ(notes.find("why?"), notes.npos);
    EXPECT_LT(notes.find("MINE"), notes.find(">> new"));
    view.replaceBookmarks({});
    view.exportBookmarks({});
    // Unlike a file with nothing but exported notes, this one is not removed when the last note
    // goes.
    EXPECT_TRUE(readFile(path).ends_with("\n\nMINE\r\n\r\n"));
}

TEST_F(Bookmarks, BooksOfOneFileNameHaveNotesOfTheirOwn)
{
    const String32 notes = text32(folder.file("notes/"));
    // In the second round both books have a file already. They must find their own again instead
    // of starting a third.
    for (int round = 0; round < 2; ++round) {
        for (const char* name : {"a/tides.fb2", "b/tides.fb2"}) {
            std::filesystem::create_directories(folder.file(name).substr(0, folder.file(name).rfind('/')));
            // The comment makes the two files differ, since the novel in them is the same.
            ASSERT_TRUE(open(name, novel() + "<!--" + name + "-->"));
            view.restorePosition();
            citeSentence(text32(name));
            EXPECT_TRUE(view.exportBookmarks(notes));
        }
    }
    const std::string first = readFile(folder.file("notes/tides.fb2.bmk.txt"));
    const std::string second = readFile(folder.file("notes/tides.fb2-2.bmk.txt"));
    EXPECT_NE(first.find(">> a/tides"), first.npos);
    EXPECT_EQ(first.find(">> b/tides"), first.npos);
    EXPECT_NE(second.find(">> b/tides"), second.npos);
    EXPECT_FALSE(std::filesystem::exists(folder.file("notes/tides.fb2-3.bmk.txt")));
}
