// LVDocView: one open book as the windows see it: loading, pages, the reading position, marks, settings and images.
// Layout is lazy: a setter only notes that the pages are out of date, and the next question about them makes new ones.
// What the reader reads is a position in the document, never a page number, so it outlasts every new layout.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "core/docview_callback.h"
#include "core/properties/properties.h"
#include "dom/cache/save_result.h"
#include "dom/page/highlight.h"
#include "dom/page/hit_test.h"
#include "dom/place/range.h"
#include "graphics/fonts/font.h"
#include "graphics/images/image_source.h"
#include "render/pages/page_list.h"
#include "view/book_file.h"
#include "view/doc_view_commands.h"
#include "view/drawing/page_header.h"
#include "view/history/exported_notes.h"
#include "view/history/file_history.h"
#include "view/page_images.h"

class AnchorTargets;
class TocEntry;

enum class ViewMode : int { Scroll = 0, Pages = 1 };

// For a scroll bar: in screens in page mode, else in pixels shifted right by `scale`.
struct ScrollInfo {
    int pos = 0;
    int maxPos = 0;
    int pageSize = 0;
    int scale = 1;
    String32 text;
};

class LVDocView : public CacheLoadingCallback {
public:
    static constexpr int kDefaultDepth = -1;              // as bits per pixel: that of setDefaultImageDepth
    static constexpr int kCurrentScreen = -1;             // as a page index
    static constexpr Color32 kNoHeaderColor = 0xFF000000; // the header takes the colour of the text

    explicit LVDocView(int bitsPerPixel = kDefaultDepth, bool noDefaultDocument = false);
    ~LVDocView() override;
    LVDocView(const LVDocView&) = delete;
    LVDocView& operator=(const LVDocView&) = delete;

    LVDocViewCallback* callback() const { return _callback; }
    void setCallback(LVDocViewCallback* callback) { _callback = callback; } // not owned; may be null

    // -- the book (view_loading.cpp) ----------------------------------------------------------------------------------

    // When the file can't be opened the open book stays; a file that is no readable book leaves a page that says so.
    bool LoadDocumentFromArchive(const String32& path, bool headerOnly = false);
    bool LoadDocument(const LVStreamRef& stream, const String32& fileName, bool headerOnly = false);
    void buildMessageDocument(const String32& title, const String32& message);
    void buildBlankDocument();
    void createEmptyDocument();
    void closeDocument();

    bool hasOpenDocument() const; // a book, as opposed to a message or nothing
    ldomDocument* document() const { return _document.get(); }
    const PropsHandle& docProps() const { return _docProps; }
    const String32& fileName() const { return _book.path(); }
    uint32_t fileSize() const { return _book.size(); }
    DocFormat docFormat() const { return _docFormat; }
    void setDocFormat(DocFormat format);
    String32 bookTitle() const;
    String32 bookAuthors() const;
    String32 bookSeries() const; // "Name #3"
    ImageSourceRef getCoverImageSource() const;

    // Its file could not be read to the end while it was opened. Such a book leaves the stored place as it was, and has
    // no cache file.
    bool isBookCutShort() const { return _isBookCutShort; }

    // Moves the book into its cache file, as far as the time allows; saveCacheStep goes on from there.
    SaveResult swapToCache(const DeadlineTimer& budget);
    SaveResult swapToCacheUnbounded() { return swapToCache(DeadlineTimer()); }
    void swapToCacheAndMark();
    SaveResult saveCacheStep(const DeadlineTimer& budget);
    void onCachedFormatKnown(int formatId) override;

    // -- settings (view_defaults.cpp, view_settings.cpp, view_commands.cpp) -------------------------------------------

    // Adds the default of every setting that is missing, and brings values back into their ranges.
    void fillDefaultProps(const PropsHandle& props) const;
    const PropsHandle& getViewProps() const { return _props; }
    // Keeps all the entries and gives back those that mean nothing to the view.
    PropsHandle propsApply(const PropsHandle& changed);
    bool applyOneProp(const Char8* name, const String32& value); // true when it means something
    bool doCommand(int command, int parameter = 0);              // true when something happened

    // -- single settings (view_setters.cpp) ---------------------------------------------------------------------------

    const Rect& margins() const { return _margins; }
    void setViewMargins(int left, int top, int right, int bottom);
    void applyPageMarginProps();
    void setPagesPerScreen(int count);
    ViewMode currentViewMode() const { return _viewMode; }
    bool isPageMode() const { return _viewMode == ViewMode::Pages; }
    void setViewMode(ViewMode mode, int pagesPerScreen = 0); // 0 keeps their number
    void setInterlineSpace(int percent);
    void setStyleSheetText(const String8& css);

    int fontSize() const { return _fontSize; }
    void setMainFontFace(const String8& faces);
    void setFontSizeList(std::span<const int> sizes, bool cycle); // ascending
    void requestFontSize(int size);                               // takes the nearest of the list
    void stepFontSize(int delta);

    Color32 textColor() const { return _textColor; }
    Color32 backgroundColor() const { return _backgroundColor; }
    void setColors(Color32 text, Color32 background, Color32 header = kNoHeaderColor);
    void setDefaultImageDepth(int bitsPerPixel);
    const ImageSourceRef& defaultCoverImage() const { return _defaultCoverImage; }
    void setDefaultCoverImage(const ImageSourceRef& image) { _defaultCoverImage = image; }

    PageHeader& header() { return _header; }
    const PageHeader& header() const { return _header; }
    void repaintHeader(); // on the images that are there, when it shows something new

    // -- layout (view_layout.cpp) -------------------------------------------------------------------------------------

    int width() const { return _width; }
    int height() const { return _height; }
    void Resize(int width, int height);

    bool isRendered() const { return _isRendered; }
    void requestRender();
    void checkRender();
    // A width or height of 0 is that of the page's text; a null list is the view's own.
    void Render(int width = 0, int height = 0, PageList* pages = nullptr);
    void updateRenderProps(int width = 0, int height = 0);

    const PageList& pages() const { return _pages; }
    int totalPages() const { return _pages.count(); } // of the last layout
    int pageHeightAt(int index) const;                // 0 in scroll mode
    int docFullHeight();
    int pagesOnScreen() const;
    Rect effectivePageMargins(int pageIndex) const; // the page's rectangle in the window
    Rect pageMarginsFor(int pageIndex) const;       // that of its header; empty for a cover

    // -- the reading position (view_paging.cpp) -----------------------------------------------------------------------

    void jumpToPointer(const ldomXPointerBase& position);
    // False for an index outside the book, which shows the nearest page.
    bool jumpToPage(int index, bool updatePosition = true, bool alignToSpread = true);
    void jumpToY(int y, bool updatePosition = true, bool allowPastEnd = false);
    bool jumpToScrollPos(int scrollPos);
    bool moveByScreens(int count); // true when the screen has changed
    void syncPosition();

    int currentPageIndex();
    int getDocY();
    int prevScreenY();
    int nextScreenY();
    int scrollPosToY(int scrollPos);
    Rect getVisibleDocRect();
    ScrollInfo scrollInfo();
    int positionPercent(); // like the next, in hundredths
    int positionEndPercent();

    ldomXPointerBase topPositionPointer(bool precise = true);
    ldomXPointerBase midScreenBlockPointer();
    ldomXPointerBase pageStartPointer(int index);
    int pageOfPointer(const ldomXPointerBase& position); // 0 for one that isn't shown
    bool isPointerOnPage(const ldomXPointerBase& position, int page);
    int pageIndexOfNode(ldomNode* node);                       // -1 for one that isn't shown
    LVRef<ldomXRange> rangeOfPage(int index = kCurrentScreen); // empty for a cover
    std::vector<ldomXRange> rangesOnScreen();                  // of each page that has one
    String32 pageText(int index = kCurrentScreen);
    int pageCharCount();

    // -- contents (view_contents.cpp) ---------------------------------------------------------------------------------

    TocEntry* getToc(); // with the pages filled in; null without a document
    bool collectTocItems(std::vector<TocEntry*>& items);
    bool jumpToChapter(int direction); // false for a book without contents
    // Where chapters begin, in hundredths of a percent, between a 0 and kWholeBook: whole levels while they fit.
    const std::vector<int>& getChapterMarks(int maxCount, int maxDepth);
    // A 0, then the page where each section begins.
    const std::vector<int>& getSectionPages();

    // -- links, and the way back (view_links.cpp) ---------------------------------------------------------------------

    bool goLink(const String32& link, bool storePosition = true); // true when the view has moved
    bool followSelectedLink();
    bool saveCurrentPosToNavigationHistory();
    bool savePosToNavigationHistory(const String32& positionText);
    bool navigateBack();
    bool navigateForward();
    bool canNavigateBack() const { return _navigation.index > 0; }
    bool canNavigateForward() const { return !_navigation.isAtLiveEnd(); }

    // -- the selection and points of the window (view_marks.cpp, view_sentences.cpp) ----------------------------------

    void markNode(ldomNode* node);
    void markRange(const ldomXRange& range);
    void markWordList(std::span<const ldomWordRef> words);
    void markRangeList(const ldomXRangeList& ranges);
    void unmarkAll();
    void updateSelections();

    // The selected link is null when there is none, and good until the selection changes.
    void getCurrentPageLinks(ldomXRangeList& links);
    ldomXRange* pickFirstPageLink();
    ldomXRange* stepLinkSelection(int direction, bool wrap);
    ldomXRange* stepLinkForward(bool wrap) { return stepLinkSelection(1, wrap); }
    ldomXRange* stepLinkBackward(bool wrap) { return stepLinkSelection(-1, wrap); }
    ldomXRange* currentLinkSelection() { return stepLinkSelection(0, false); }

    bool moveSelection(DocViewCommand command, int distance);
    bool selectNextSentence();

    bool windowToDocPoint(Point& point); // false outside the text of the pages
    bool docPointToScreen(Point& point, bool countPageEnd = false, bool clamp = false);
    ldomXPointerBase positionAtPoint(Point windowPoint, bool strict = false);
    ImageSourceRef getImageByPoint(Point windowPoint);
    bool positionRect(const ldomXPointerBase& position, Rect& rect); // in the document
    bool positionScreenRect(const ldomXPointerBase& position, Rect& rect, bool moveIntoView = false);
    int getPageImageCount();

    // -- the book's entry in the reading history (history/view_bookmarks.cpp, history/bookmark_export.cpp) ------------
    // Without a book, these give null or false.

    ZRFileHist& history() { return _history; }
    ZRHistoryEntry* currentHistoryRecord(); // brought up to date
    ZRHistoryEntry* savePosition() { return currentHistoryRecord(); }
    void restorePosition();

    bool getBookmarkPosText(const ldomXPointerBase& position, String32& headerText, String32& positionText);
    ZRHistoryBookmark* addRangeBookmark(const ldomXRange& range, BookmarkKind kind, const String32& comment);
    ZRHistoryBookmark* addPositionBookmark(const String32& comment);
    ZRHistoryBookmark* saveShortcutBookmark(int number); // 0: the first free one
    bool goToShortcutBookmark(int number);               // false also for one whose place isn't found
    bool hasShortcutBookmark(int number);
    ZRHistoryBookmark* bookmarkAtPoint(Point windowPoint);
    void replaceBookmarks(std::span<ZRHistoryBookmark* const> bookmarks);
    bool dropBookmark(ZRHistoryBookmark* bookmark);
    void refreshBookmarkHighlights();
    // Into a file, into a folder that ends with its delimiter, or, for the empty text, beside the book.
    bool exportBookmarks(const String32& target);

    // -- images (page_images.cpp, drawing/) ---------------------------------------------------------------------------
    // An offset of -1 is the screen before the current one, +1 the screen behind it.

    LVRef<PageImageHolder> pageImageFor(int offset); // empty where the book has no such screen
    void preparePageImage(int offset);
    bool prefetchNeighbourPage(int direction); // true when it has drawn one
    bool hasCachedPageImage(int offset);
    bool hasCachedCurrentPageImage() { return hasCachedPageImage(0); }
    void dropPageImageCache();

    // The screen at y in scroll mode; in page mode that of the page, or for ScreenKey::kNone of the page at y.
    void drawScreenTo(LVDrawBuf& buffer, int y, int pageIndex, bool resize);
    void drawCoverTo(LVDrawBuf& buffer, const Rect& area);
    void drawPageHeader(LVDrawBuf& buffer, int pageIndex);
    void paintBackground(LVDrawBuf& buffer, int transparency = 0);

private:
    // The places that the reader has jumped away from, each a file's link name, ":" and a position.
    struct NavigationHistory {
        bool isAtLiveEnd() const { return index == entries.size(); }

        std::vector<String32> entries;
        size_t index = 0; // of the entry that the last step went to; behind them all after a jump
    };

    // The text of a bookmark, and the rows of the document that its paragraphs take.
    struct MarkedRange {
        int top;
        int bottom;
        ldomXPointerBase start;
        ldomXPointerBase end;
        uint32_t flags;
    };

    // view_loading.cpp
    bool loadBook(BookFile book, bool headerOnly);
    void prepareDocument(const FoundFormat& format);
    bool loadFromCache(const FoundFormat& format);
    bool failLoading(const String32& reason);
    bool isLargeEnoughToCache() const;
    void forbidUnsoundCacheFile();
    void reloadBook(); // the place and the way back stay

    // view_settings.cpp
    void applyFontModes();
    void applyFonts();
    void applyColors();
    void applyStatusLine();
    void applyPageGeometry();
    void applyDocumentOptions();
    void applyResolution();
    void applyLanguage();
    void applyHighlights();
    void applyStyles();
    void applyCacheChecks();
    void reloadText();
    void setDocumentOptions();
    bool applyIntProp(const Char8* name, int value);
    bool applyBaseWeight(int weight);

    // view_setters.cpp
    int nearestFontSize(int size) const;
    void updateFontSize();
    bool canRepaintHeaderAlone() const;

    // view_layout.cpp
    void updatePageRects();
    void updateFonts();
    void updateDocStyleSheet();
    void forgetChapters();
    void startCachingWhenLarge();
    int textWidth() const;
    int textHeight() const;
    Rect scrollBand() const;

    // view_paging.cpp
    bool isPageIndex(int index) const { return index >= 0 && index < _pages.count(); }
    int firstPageOfScreen(int index) const { return index - index % pagesOnScreen(); }
    int topOnItsPage(const ldomXPointerBase& position) const; // or that of its paragraph; -1 when it isn't shown
    int pageSlots() const;
    int pageStartY(int index) const;
    int lastScrollY();
    void scrollTo(int y, int maxY, bool updatePosition);
    void showPageAt(int y, bool updatePosition);
    void showPlace(int y, int pageIndex, bool updatePosition);
    ldomXPointerBase positionAtY(int y, PointDirection direction);
    ldomXPointerBase firstPositionOn(const PageEntry& page);
    ldomXPointerBase firstPositionOnRows(DocRows rows, ldomXPointerBase* later = nullptr);
    ldomXPointerBase endPositionOnRows(DocRows rows);
    LVRef<ldomXRange> rangeBetween(int top, int bottom);

    // view_contents.cpp
    bool numberToc(const DeadlineTimer& timer); // gives the entries their pages; false when time ran out before the end
    void numberTocEntry(TocEntry& entry, AnchorTargets& targets);
    int chapterMarkAt(int y);

    // view_links.cpp
    bool goToAnchor(const String32& anchor, bool storePosition);
    bool goToFile(const String32& link, bool storePosition);
    bool navigateTo(String32 entry); // by value: the list changes on the way

    // view_marks.cpp, view_sentences.cpp
    void replaceSelection(ldomXRangeList ranges);
    Rect textAreaOf(int pageOnScreen) const;
    ldomXRange selectionToMove(bool onlyOnScreen, bool& isNew);
    int selectionRoom() const;
    void keepStartInView(const ldomXRange& selection);
    void keepEndInView(const ldomXRange& selection);

    // history/
    ldomXPointerBase readingPosition();
    String32 sampleText();
    std::optional<MarkedRange> rangeOfBookmark(const ZRHistoryBookmark& bookmark) const;
    const std::vector<MarkedRange>& markedRanges();
    ldomHighlightSpanList bookmarkSpansIn(int top, int bottom);
    void followTextForm(ZRHistoryEntry& book);
    void learnExportedNotes(const ZRHistoryEntry& book);
    String32 exportFileName() const;

    // page_images.cpp, drawing/
    ScreenKey screenKeyAt(int offset);
    void drawPages(LVDrawBuf& buffer, int firstIndex);
    void drawScroll(LVDrawBuf& buffer, int y);
    void DrawDocument(LVDrawBuf& buffer, const PageEntry& page, const Rect& pageRect);
    void drawBand(LVDrawBuf& buffer, const Rect& band, int documentY);
    void drawFootnotes(LVDrawBuf& buffer, const PageEntry& page, const Rect& textBand);

    LVDocViewCallback* _callback = nullptr;
    const PropsHandle _props = createEmptyProps();
    ZRFileHist _history;

    // The book.
    BookFile _book;
    uint32_t _failedReadsAtStart = 0; // of the book's file, before it was opened
    bool _isBookCutShort = false;
    LVContainerRef _parts;
    std::unique_ptr<ldomDocument> _document;
    const PropsHandle _docProps = createEmptyProps(); // shared with the document
    DocFormat _docFormat = DocFormatNone;
    bool _isSwappedToCache = false;
    ExportedNotes _exportedNotes;

    // What shapes the layout.
    int _width = 400;
    int _height = 200;
    Rect _margins{8, 4, 8, 4};
    ViewMode _viewMode = ViewMode::Pages;
    int _pagesSetting = 2; // on a screen that is wide enough
    int _interlineSpace = 100;
    std::vector<int> _fontSizes{18, 20, 22, 24, 29, 33, 39, 44};
    bool _cycleFontSizes = false;
    int _requestedFontSize = 32;
    int _fontSize = 0; // the requested one, scaled by the resolution when the settings say so
    String8 _fontFace = "Arial, DejaVu Sans";
    FontRef _mainFont;
    String8 _styleSheetText;
    bool _stylesChanged = true;

    // The layout.
    bool _isRendered = false;
    bool _showCover = true;
    Rect _pageRects[2];
    PageList _pages;
    std::map<std::pair<int, int>, std::vector<int>> _chapterMarks; // by the count and depth that were asked for
    std::vector<int> _sectionPages;                                // empty until it is asked for
    size_t _numberedTocEntries = 0;                                // when time ran out

    // The place. The y and the page follow from the position, and are good while _isPosValid.
    ldomXPointerBase _position;
    int _posY = 0;
    int _pageIndex = 0;
    bool _isPosValid = false;
    NavigationHistory _navigation;

    PageHeader _header{*this};

    // The images.
    const int _bitsPerPixel;
    int _defaultImageDepth = 2;
    Color32 _textColor = kBlackColor;
    Color32 _backgroundColor = kWhiteColor;
    ImageSourceRef _defaultCoverImage;
    bool _highlightsBookmarks = true;
    ldomHighlightSpanList _selectionSpans;
    std::optional<std::vector<MarkedRange>> _markedRanges; // those of the bookmarks, once a page is drawn
    PageImageCache _pageImages;
};
