// The view's side of the reading history: the open book's last position and its bookmarks.
#include "view/doc_view.h"

#include <optional>

#include "core/log.h"
#include "core/text/string_convert.h"
#include "dom/document.h"
#include "dom/page/shown_place.h"
#include "view/history/book_letters.h"
#include "view/history/moved_marks.h"
#include "view/history/position_texts.h"
#include "view/history/text_forms.h"

namespace {

// The marking flag that gives a bookmark its colour.
uint32_t markFlagOf(BookmarkKind kind)
{
    return 1u << int(kind);
}

// How far a point lies from the middle of the line of the bookmark that it is in; nothing for a point outside.
std::optional<int> distanceTo(BookmarkKind kind, const Rect& first, const Rect& last, Point point)
{
    const auto fromMiddle = [](int value, int from, int to) { return std::abs(value - (from + to) / 2); };
    if (point.y < first.top || point.y >= last.bottom)
        return {};
    if (kind == BookmarkKind::Position)
        return std::abs(point.x);
    if (first.top == last.top) {
        const bool isInside = point.x >= first.left && point.x < last.right;
        return isInside ? std::optional(fromMiddle(point.x, first.left, last.right)) : std::nullopt;
    }
    if (point.y < first.bottom && point.x >= first.left)
        return fromMiddle(point.x, first.left, first.right);
    if (point.y < last.top || point.x >= last.right)
        return fromMiddle(point.y, first.top, last.bottom);
    return fromMiddle(point.x, last.left, last.right);
}

// Older versions stored no text for the last position. Its section is known all the same, and how far it lay in the
// book: `y`. Of a paragraph whose inner elements have changed, the path finds no more than the beginning.
bool isPlaceOf(const ZRHistoryBookmark& last, const ldomXPointerBase& position, int y, int reach)
{
    if (!last.selectionText.isEmpty())
        return true;
    Rect block;
    const bool isInside =
        position.atElement() && computeBlockRect(position, block) && y > block.top && y < block.bottom;
    return !isInside && std::abs(position.screenPoint().y - y) <= reach &&
           positionHeaderText(position) == last.headerText;
}

// Those with few letters stand in other texts, too.
std::vector<std::string> samplesOf(const ZRHistoryEntry& book)
{
    std::vector<std::string> samples;
    for (int start = 0; start < book.sampleText.length(); start += kPlaceTextLength)
        samples.push_back(lettersOf(book.sampleText.substr(start, kPlaceTextLength)));
    std::erase_if(samples, [](const std::string& letters) { return letters.size() < kTellingLetters; });
    return samples;
}

// A list or a note may have changed in each line. Two that have nothing in common share a few words by chance.
bool holdsManyWords(std::string_view text, BookLetters& letters)
{
    constexpr size_t kWordLetters = 6;
    int total = 0, held = 0;
    for (size_t start = 0; start == 0 || start + kWordLetters <= text.size(); ++start, ++total)
        held += letters.find(text.substr(start, kWordLetters), 0, letters.count()).has_value();
    return held * 5 >= total;
}

// Another issue of a paper begins and ends alike, another volume has the same preface, and a long licence may follow
// each story: only samples from the whole text tell. A title may be corrected, too. It counts only where an older
// version has stored no text.
bool isEditionOf(const ZRHistoryEntry& earlier, BookLetters& letters, const String32& title)
{
    constexpr int kMostLettersOfNote = 1000;
    const std::string place = lettersOf(earlier.lastPosition.selectionText);
    const std::vector<std::string> samples = samplesOf(earlier);
    if (place.empty() && samples.empty())
        return earlier.title == title;
    if (letters.count() <= kMostLettersOfNote)
        return holdsManyWords(place + lettersOf(earlier.sampleText), letters);
    const auto isHeld = [&](std::string_view text) { return letters.find(text, 0, letters.count()).has_value(); };
    if (!isHeld(place)) // its passage was deleted, or it is another text
        return !samples.empty() && isHeld(samples.front()) && isHeld(samples.back());
    return std::ranges::count_if(samples, isHeld) * 2 > std::ssize(samples);
}

// Of a file whose copying was interrupted, the middle lies before that of the whole one.
bool isBrokenCopy(const ZRHistoryEntry& earlier, BookLetters& letters)
{
    const std::vector<std::string> samples = samplesOf(earlier);
    const int middle = letters.count() / 2;
    return !samples.empty() &&
           letters.find(samples[samples.size() / 2], middle, middle).value_or(middle) < middle / 10 * 9;
}

// A corrected edition goes on where the book was left. Another text that has only the name in common is a new one.
const ZRHistoryEntry* findEarlierEdition(const ZRFileHist& history, const String32& path, BookLetters& letters,
                                         const String32& title)
{
    const ZRHistoryEntry* latest = nullptr;
    for (const ZRHistoryEntry* entry : history.entries()) {
        if (entry->fullPath() != path || !isEditionOf(*entry, letters, title))
            continue;
        if (!isBrokenCopy(*entry, letters))
            return entry;
        if (!latest)
            latest = entry;
    }
    return latest;
}

} // namespace

// -- the last position ------------------------------------------------------------------------------------------------

ZRHistoryEntry* LVDocView::currentHistoryRecord()
{
    if (fileName().isEmpty())
        return nullptr;
    const uint32_t checkSum = _book.checkSum();
    if (ZRHistoryEntry* stored = _isBookCutShort ? _history.getRecord(fileName(), fileSize(), checkSum) : nullptr)
        return stored;
    const ldomXPointerBase position = _isBookCutShort ? ldomXPointerBase() : readingPosition();
    ZRHistoryEntry* entry =
        _history.savePosition(fileName(), fileSize(), bookTitle(), bookAuthors(), bookSeries(), position, checkSum);
    if (position.isSet()) {
        entry->lastPosition.page = _pageIndex;
        entry->lastPosition.selectionText = textAtPlace(position);
        if (entry->sampleText.isEmpty())
            entry->sampleText = sampleText();
    }
    return entry;
}

// Nothing for a text of a few lines.
String32 LVDocView::sampleText()
{
    String32 samples;
    for (const int eighth : {1, 4, 7}) {
        const int y = int(int64_t(docFullHeight()) * eighth / 8);
        const String32 text = textAtPlace(positionAtY(y, kPointForwardToLineStart));
        if (text.length() == kPlaceTextLength)
            samples += text;
    }
    return samples;
}

// After a new layout the reader's place lies somewhere on the page. Keeping the page's top in its stead would move them
// back a little with every change of font or orientation.
ldomXPointerBase LVDocView::readingPosition()
{
    const Rect shown = getVisibleDocRect();
    const int y = _position.screenPoint().y;
    return y >= shown.top && y < shown.bottom ? _position : topPositionPointer();
}

void LVDocView::restorePosition()
{
    if (fileName().isEmpty())
        return;
    checkRender(); // the layout may add the boxes that an old path counts
    BookLetters letters(*_document);
    const uint32_t checkSum = _book.checkSum();
    _history.followFile(fileName(), fileSize(), checkSum, bookTitle(), bookAuthors());
    const ZRHistoryEntry* earlier = _history.getRecord(fileName(), fileSize(), checkSum)
                                        ? nullptr
                                        : findEarlierEdition(_history, fileName(), letters, bookTitle());
    if (earlier)
        _history.goOnFrom(*earlier, fileName(), fileSize(), checkSum);
    ZRHistoryEntry* entry = _history.getRecord(fileName(), fileSize(), checkSum);
    if (entry) {
        learnExportedNotes(*entry);
        followTextForm(*entry);
        if (!_isBookCutShort)
            findMovedMarks(*entry, *_document, letters);
    }
    const ldomXPointerBase position = _history.restorePosition(_document.get(), fileName(), fileSize(), checkSum);
    const int height = docFullHeight();
    const int share = entry ? entry->lastPosition.percent : 0;
    // It was rounded down, and the end of the page before is not the place; but a book that wasn't begun has none.
    const int y = share > 0 ? int(int64_t(height) * (share + 1) / kWholeBook) : 0;
    const int reach = _docFormat == DocFormatText ? textHeight() * 3 / 2 : height; // tables and pictures change theirs
    // Of another edition the share would be another.
    if (!position.isSet() || (!earlier && !isPlaceOf(entry->lastPosition, position, y, reach))) {
        ZRLog::writeInfo("LVDocView::restorePosition() - last position not found for file %s, size %d",
                         string32ToUtf8(fileName()).data(), int(fileSize()));
        // A later version may build another tree from the same book. The share of it that was read still holds.
        if (entry)
            jumpToY(y);
        return;
    }
    ZRLog::writeInfo("LVDocView::restorePosition() - last position is found");
    jumpToPointer(position);

    // A page without text of its own, such as the cover, borrows a neighbour's position: its number tells them apart.
    const ZRHistoryBookmark& last = entry->lastPosition;
    if (isPageMode() && isPageIndex(last.page) && last.page != pageOfPointer(position) &&
        firstPositionOn(_pages[last.page]).toStoredPathString() == last.startText)
        jumpToPage(last.page);
    refreshBookmarkHighlights();
}

// The marks of a plain text that was last read in the other form get their paths in this one.
void LVDocView::followTextForm(ZRHistoryEntry& book)
{
    if (!hasMarksOfOtherForm(book, *_document) || !ldomDocument::canCreate())
        return;
    ldomDocument other;
    other.registerBuiltinNames();
    other.setContainer(_parts);
    other.setDocFlag(DOC_FLAG_PREFORMATTED_TEXT, !_document->docFlag(DOC_FLAG_PREFORMATTED_TEXT));
    other.forbidCacheFile();
    const FoundFormat format = _book.findFormat();
    _book.stream()->MoveTo(0);
    if (format.reader && format.reader->import({_book.stream(), other, nullptr, false}) == ImportResult::Done)
        moveMarksOfOtherForm(book, other, *_document);
}

// -- bookmarks --------------------------------------------------------------------------------------------------------

bool LVDocView::getBookmarkPosText(const ldomXPointerBase& position, String32& headerText, String32& positionText)
{
    ZRLog::writeTrace("getBookmarkPosText() : getting position text");
    headerText = positionHeaderText(position);
    positionText = positionExcerpt(position);
    return position.isSet();
}

ZRHistoryBookmark* LVDocView::addRangeBookmark(const ldomXRange& range, BookmarkKind kind, const String32& comment)
{
    const bool holdsText = range.isSorted() && !(range.start() == range.end());
    ZRHistoryEntry* entry = holdsText ? currentHistoryRecord() : nullptr;
    if (!entry)
        return nullptr;
    auto* bookmark = new ZRHistoryBookmark(kind, range.start());
    bookmark->endText = range.end().toStoredPathString();
    bookmark->selectionText = range.collectText();
    bookmark->commentText = comment;
    entry->bookmarks.add(bookmark);
    refreshBookmarkHighlights();
    return bookmark;
}

ZRHistoryBookmark* LVDocView::addPositionBookmark(const String32& comment)
{
    ZRHistoryEntry* entry = currentHistoryRecord();
    const ldomXPointerBase top = topPositionPointer();
    if (!entry || !top.isSet())
        return nullptr;
    auto* bookmark = new ZRHistoryBookmark(BookmarkKind::Position, top);
    bookmark->selectionText = positionExcerpt(top);
    bookmark->commentText = comment;
    entry->bookmarks.add(bookmark);
    refreshBookmarkHighlights();
    return bookmark;
}

ZRHistoryBookmark* LVDocView::saveShortcutBookmark(int number)
{
    ZRHistoryEntry* entry = currentHistoryRecord();
    const ldomXPointerBase top = topPositionPointer();
    if (!entry || !top.isSet())
        return nullptr;
    if (number == 0)
        number = entry->firstFreeShortcut();
    if (number < 0) {
        ZRLog::writeError("Cannot add bookmark: no space left in bookmarks storage.");
        return nullptr;
    }
    ZRHistoryBookmark* bookmark = entry->setShortcutBookmark(number, top);
    bookmark->selectionText = positionExcerpt(top);
    refreshBookmarkHighlights();
    return bookmark;
}

bool LVDocView::hasShortcutBookmark(int number)
{
    const ZRHistoryEntry* entry = currentHistoryRecord();
    return entry && entry->findShortcutBookmark(number);
}

bool LVDocView::goToShortcutBookmark(int number)
{
    const ZRHistoryEntry* entry = currentHistoryRecord();
    const ZRHistoryBookmark* bookmark = entry ? entry->findShortcutBookmark(number) : nullptr;
    const ldomXPointerBase target = bookmark ? _document->positionFromString(bookmark->startText) : ldomXPointerBase();
    if (!target.isSet())
        return false;
    if (pageOfPointer(target) != currentPageIndex())
        saveCurrentPosToNavigationHistory();
    jumpToPointer(target);
    return true;
}

void LVDocView::replaceBookmarks(std::span<ZRHistoryBookmark* const> bookmarks)
{
    ZRHistoryEntry* entry = currentHistoryRecord();
    if (!entry)
        return;
    LVOwnedPtrList<ZRHistoryBookmark> copies; // first: the given ones may be the entry's own
    for (const ZRHistoryBookmark* bookmark : bookmarks)
        copies.add(new ZRHistoryBookmark(*bookmark));
    entry->bookmarks.swap(copies);
    refreshBookmarkHighlights();
}

bool LVDocView::dropBookmark(ZRHistoryBookmark* bookmark)
{
    ZRHistoryEntry* entry = currentHistoryRecord();
    if (!entry)
        return false;
    const auto found = std::ranges::find(entry->bookmarks, bookmark);
    if (found == entry->bookmarks.end())
        return false;
    entry->bookmarks.remove(int(found - entry->bookmarks.begin()));
    refreshBookmarkHighlights();
    return true;
}

// -- bookmarks on the page --------------------------------------------------------------------------------------------

// Nothing when the book has no such place any more. Its ends may be the wrong way round: to compare them costs more
// than to find them, and most bookmarks lie on other pages.
std::optional<LVDocView::MarkedRange> LVDocView::rangeOfBookmark(const ZRHistoryBookmark& bookmark) const
{
    const ldomXPointerBase start = _document->positionFromString(bookmark.startText);
    const bool hasEnd = bookmark.kind != BookmarkKind::Position;
    const ldomXPointerBase end = hasEnd ? _document->positionFromString(bookmark.endText) : start;
    Rect first, last;
    if (!computeBlockRect(start, first) || !computeBlockRect(end, last))
        return {};
    return MarkedRange{first.top, last.bottom, start, end, markFlagOf(bookmark.kind)};
}

void LVDocView::refreshBookmarkHighlights()
{
    dropPageImageCache();
    _markedRanges.reset();
}

const std::vector<LVDocView::MarkedRange>& LVDocView::markedRanges()
{
    if (_markedRanges)
        return *_markedRanges;
    _markedRanges.emplace();
    const ZRHistoryEntry* entry =
        hasOpenDocument() ? _history.getRecord(fileName(), fileSize(), _book.checkSum()) : nullptr;
    if (!entry || !_highlightsBookmarks)
        return *_markedRanges;
    for (const ZRHistoryBookmark* bookmark : entry->bookmarks) {
        if (const std::optional<MarkedRange> range = rangeOfBookmark(*bookmark))
            _markedRanges->push_back(*range);
    }
    return *_markedRanges;
}

// A reader may have marked hundreds of paragraphs. Only those that reach into these rows are laid out for it.
ldomHighlightSpanList LVDocView::bookmarkSpansIn(int top, int bottom)
{
    ldomXRangeList ranges;
    for (const MarkedRange& marked : markedRanges()) {
        if (marked.top >= bottom || marked.bottom <= top)
            continue;
        const ldomXRange range(marked.start, marked.end, marked.flags);
        if (range.isSorted() && marked.start.screenPoint().y >= 0 && marked.end.screenPoint().y >= 0)
            ranges.add(new ldomXRange(range));
    }
    ldomHighlightSpanList spans;
    ranges.buildHighlightSpans(spans);
    return spans;
}

ZRHistoryBookmark* LVDocView::bookmarkAtPoint(Point point)
{
    const ZRHistoryEntry* entry = currentHistoryRecord();
    if (!entry || !windowToDocPoint(point))
        return nullptr;
    ZRHistoryBookmark* nearest = nullptr;
    int leastDistance = INT32_MAX;
    for (ZRHistoryBookmark* bookmark : entry->bookmarks) {
        const std::optional<MarkedRange> range = rangeOfBookmark(*bookmark);
        const bool isNear = range && range->top <= point.y && range->bottom > point.y;
        Rect first, last;
        if (!isNear || !positionRect(range->start, first) || !positionRect(range->end, last))
            continue;
        if (const auto distance = distanceTo(bookmark->kind, first, last, point);
            distance && *distance < leastDistance) {
            nearest = bookmark;
            leastDistance = *distance;
        }
    }
    return nearest;
}
