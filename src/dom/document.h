// ldomDocument: one book as a tree, with all that belongs to it: contents, pictures, fonts, layout and cache file.
// A writer or the cache file fills it, renderDocument lays it out, and the view owns it. At most 16 live at a time.
#pragma once

#include <cstdint>
#include <memory>
#include <utility>

#include "core/pack_buffer.h"
#include "dom/cache/blob_cache.h"
#include "dom/render_settings.h"
#include "dom/section_list.h"
#include "dom/toc.h"
#include "dom/tree/document_base.h"
#include "graphics/fonts/document_font_list.h"
#include "graphics/fonts/font.h"
#include "graphics/images/image_source.h"
#include "stream/container.h"

class FormulaTwins;
class PageList;
class StyleMemo;
class ldomXRangeList;
struct TextSearch;
struct ldomWordRef;
struct ListMarkerWidths;

// What a layout was made for. Its pages are good as long as all of this stays the same.
struct RenderContext {
    static constexpr uint32_t kUnknownHash = 0xFFFFFFFF;

    uint32_t hash() const;
    void log(const char* action) const;
    // "ZRQ\n", the six values and a CRC-32.
    [[nodiscard]] bool serialize(PackBuffer& buffer) const;
    [[nodiscard]] bool deserialize(PackBuffer& buffer);

    uint32_t pageWidth = 0;
    uint32_t pageHeight = 0;
    uint32_t docFlags = 0;
    uint32_t styleHash = 0;
    uint32_t stylesheetHash = 0;
    uint32_t nodeDisplayStyleHash = kUnknownHash; // at the first layout, which gave the tree its boxes
};

// How selections and bookmarks are marked on the page.
struct HighlightOptions {
    Color32 selectionColor = 0x80AAAAAA;
    Color32 commentColor = 0xC0FFFF00;
    Color32 correctionColor = 0xC0FF8000;
    int32_t bookmarkHighlightMode = 1;
};

// The pictures that were opened, by the reference in their element. They know their size and hold no pixels.
using ObjectImageCache = LVBucketMap<String32, ImageSourceRef>;

// What the pages are to be like.
struct RenderRequest {
    int width = 0;
    int pageHeight = 0;
    bool showCover = false;
    int topOffset = 0; // where the text starts
    FontRef font{};
    PropsHandle properties{};
    int leftOverflow = 0; // how far the text may reach out of the width
    int rightOverflow = 0;
};

class ldomDocument final : public lxmlDocBase {
public:
    ldomDocument();
    ldomDocument(const ldomDocument& other); // its names, settings and container; no nodes, not even a root
    ~ldomDocument() override;                // completes its cache file

    static bool canCreate(); // false while the registry is full: making a document then is a fatal error

    // -- what belongs to the book -------------------------------------------------------------------------------------

    TocEntry* toc() { return &_toc; } // the root
    LVPageMap* pageMap() { return &_pageMap; }
    const std::vector<BookSection>& sections() const { return _sections.items; } // as of the last layout
    ldomXRangeList& selections() { return *_selections; }
    DocumentFontList& embeddedFonts() { return _embeddedFonts; }
    ldomBlobCache& blobCache() { return _blobCache; }
    bool addBlob(const uint8_t* data, int size, const String32& name); // also marks the document as changed

    // Where the book's pictures, fonts and stylesheets are read from; may be null.
    const LVContainerRef& container() const { return _container; }
    void setContainer(const LVContainerRef& container) { _container = container; }
    String32 codeBase() const; // the folder of the book's file in it
    const String32& styleSheetFileName() const { return _styleSheetFileName; }
    void setStyleSheetFileName(const String32& name) { _styleSheetFileName = name; }

    // Prints the warning; under a number from 1 to 32 only once for this document.
    void warnOnce(const char* message, int number);

    // -- while a writer builds it -------------------------------------------------------------------------------------

    bool isBuilding() const { return _isBuilding; }
    void setBuilding(bool building) { _isBuilding = building; }
    // An element was styled before all that its style depends on was there.
    bool stylesReinitNeeded() const { return _stylesReinitNeeded; }
    void setStylesReinitNeeded(bool needed) { _stylesReinitNeeded = needed; }
    // Told of each such element, so that the writer knows which of a book's files have any.
    void noteUnsettledStyle() { _hasUnsettledStyles = true; }
    bool takeUnsettledStyles() { return std::exchange(_hasUnsettledStyles, false); } // whether any came since the last
    // Quotation marks were chosen before the book's language was known.
    bool hasQuotesWithoutLanguage() const { return _hasQuotesWithoutLanguage; }
    void noteQuotesWithoutLanguage() { _hasQuotesWithoutLanguage = true; }
    void forceRestyle(); // drops all styles and the layout: the next renderDocument makes them anew

    // -- layout (document_render.cpp) ---------------------------------------------------------------------------------

    // True when something changed that shapes the layout. A width or height below 1 leaves the old one. From the first
    // call on, writers style the elements that they build.
    bool setRenderProps(int width, int height, const FontRef& font, const PropsHandle& properties);

    // Fills the page list. True after a new layout, false when the last one, or that of the cache file, was still good.
    bool renderDocument(PageList* pages, LVDocViewCallback* callback, const RenderRequest& request);

    bool isRendered() const { return _isRendered; }
    int pageWidth() const { return _pageWidth; }
    int pageHeight() const { return _pageHeight; }
    const LVCountedRef<StyleRecord>& defaultStyle() const { return _defaultStyle; } // null before setRenderProps
    const FontRef& defaultFont() const { return _defaultFont; }
    bool hasDefaultStyle() const { return !_defaultStyle.isNull(); }

    const DocumentImageScaling& imageScaling() const { return _imageScaling; }
    bool updateImageScaling(ZRPropAccessor& properties, int fontSize); // true when it changed
    const TextSpacing& textSpacing() const { return _textSpacing; }
    bool setTextSpacing(const TextSpacing& spacing); // true when it changed
    void setHighlightOptions(const HighlightOptions& options) { _highlightOptions = options; }

    uint32_t renderContextHash() const { return _renderContext.hash(); } // changes whenever the pages may have
    void updateRenderContext(); // notes that the elements' styles are those of the present settings
    bool checkRenderContext();  // whether they still are
    uint32_t calcStyleHash(bool rendered);
    // The page numbers in the table of contents came with the layout from the cache file.
    bool hasTocPagesFromCache() const { return _hasTocPagesFromCache; }

    void dropRenderCaches(); // formatted text, pictures, embedded fonts and the layout
    void releaseUnusedFonts();

    // -- pictures and other objects (object_stream.cpp, node_image.cpp), fonts (embedded_fonts.cpp) -------------------

    // By the name of a blob, a data URL, "#" and the id of a Base64 element, or a path in the container. Null when
    // nothing opens.
    LVStreamRef openObjectStream(const String32& name);
    ImageSourceRef imageSourceByRef(const String32& name);
    ObjectImageCache& objectImageCache() { return _objectImages; }

    // A picture is decoded each time it is drawn, and a small file can show thousands of large ones on one screen:
    // those that would take minutes are left out.
    void beginScreen() { _decodingCostOfScreen = 0; }
    bool mayDecode(const LVImageSource& picture);

    void loadEmbeddedFontFaces(); // registers embeddedFonts() with the font manager, for this document alone
    void dropEmbeddedFonts();

    // -- a table of contents from the text itself (heading_toc.cpp) ---------------------------------------------------

    void makeHeadingToc(); // of h1 to h6
    void makeHintedToc();  // of these and of what the styles mark; without any, of the book's fragments

    // -- the cache file (document_save.cpp, document_load.cpp) --------------------------------------------------------
    // The book is known by the properties "doc.file.name" and "doc.file.crc32".

    // After a failure the document is partly filled and good for nothing: parse the book into a new one.
    bool loadFromCacheFile(CacheLoadingCallback* loading = nullptr, LVDocViewCallback* progress = nullptr) override;
    bool createCacheFile() override;
    void forbidCacheFile() { _cacheFailed = true; } // for a part of a book, which would come back as the whole
    // Gives the document a cache file and saves it. With a limited timer the saving is left to updateCacheFile.
    SaveResult swapToCache(const DeadlineTimer& timer) override;
    // Saves what has changed, if there is a cache file, going on where the last call ran out of time.
    SaveResult updateCacheFile(const DeadlineTimer& timer, LVDocViewCallback* callback = nullptr) override;
    SaveResult saveChanges(const DeadlineTimer& timer, LVDocViewCallback* callback = nullptr);
    bool saveChangesAll();
    bool isMapped() const { return _isMapped; } // a cache file stands behind it

    // -- defined in tree/render_box.cpp and xml_output.cpp ------------------------------------------------------------

    int totalRenderedHeight() const;
    bool writeXmlDump(const LVStreamRef& stream, bool indent) const;

    // -- defined in place/position_path.cpp ---------------------------------------------------------------------------

    // Of "#" and an id, or of a path in the form of the document's DOM version; unset when it leads nowhere.
    ldomXPointerBase positionFromString(const String32& text) const;
    ldomXPointerBase parsePath(ldomNode* start, const String32& path) const;
    ldomXPointerBase parsePathLegacy(ldomNode* start, const String32& path) const;

    // -- defined in page/hit_test.cpp and page/text_search.cpp --------------------------------------------------------

    ldomXPointerBase positionAtPoint(Point point, PointDirection direction = {}, bool strictBounds = false,
                                     ldomNode* boxNode = nullptr);
    bool findText(const TextSearch& search, int minY, int maxY, LVValueArray<ldomWordRef>& words);

    // -- defined in style/: document_styles.cpp and node_styles.cpp ---------------------------------------------------

    void loadStyleSheetText(const Char8* text, bool clearFirst);
    void applyDocumentStyleSheet();
    void storeNodeStyle(uint32_t elementIndex, LVCountedRef<StyleRecord> record);
    void rebuildStyleCachesAfterLoad(bool stylesRestored);

    // -- defined in render/text/: final_block.cpp and list_marker.cpp -------------------------------------------------

    FormattedText* createFormattedText(); // the caller's
    LVRef<ListMarkerWidths> findListMarkerWidths(uint32_t nodeIndex) const;
    void storeListMarkerWidths(uint32_t nodeIndex, LVRef<ListMarkerWidths> widths);

    struct NumberedItem {
        uint32_t nodeIndex = 0;
        int number = 0;
    };
    // By the node index of a list: the item whose number was counted last.
    LVBucketMap<uint32_t, NumberedItem>& lastNumberedItems() { return _lastNumberedItems; }
    std::shared_ptr<StyleMemo>& styleMemo() { return _styleMemo; } // null until the first element is styled
    FormulaTwins* formulaTwins() const { return _formulaTwins; }   // null but while the document is laid out

    void clearNodeAuxData() override;
    std::unique_ptr<DocStyleSheet>& mathStyleSheet() { return _mathStyleSheet; } // null until the first formula

private:
    void enterRegistry();
    void rebuildTocFromHeadings(bool useHints);

    RenderContext currentRenderContext();
    uint32_t stylesheetHash() const;
    void hashNodeStyles();
    void restyle(LVDocViewCallback* callback);
    void layOut(PageList& pages, LVDocViewCallback* callback, const RenderRequest& request);
    void forgetPageNumbers();
    void rememberLayout(const PageList& pages);
    bool recallLayout(PageList& pages, bool showCover);

    bool makeCacheFile();
    uint32_t bookFileCrc() const;
    void useCacheFile(std::unique_ptr<CacheFile> file, const String32& path);
    void closeCacheFile();
    SaveResult runSaveStages(const DeadlineTimer& timer, LVDocViewCallback* callback);
    SaveResult runSaveStage(const DeadlineTimer& timer, LVDocViewCallback* callback);
    SaveResult failSaving();
    bool saveProperties();
    bool savePageData();
    bool saveLayoutRecords(LVDocViewCallback* callback);
    bool saveStyleData();
    bool saveEmbeddedFonts();

    bool openCacheFile();
    bool loadCacheFileContent(CacheLoadingCallback* loading, LVDocViewCallback* progress);
    bool loadProperties(CacheLoadingCallback* loading);
    bool loadPageData();
    bool loadRenderContext();
    bool loadNodes(LVDocViewCallback* progress);
    bool loadStyleData();

    TocEntry _toc{this};
    LVPageMap _pageMap{this};
    SectionList _sections;
    std::unique_ptr<ldomXRangeList> _selections;
    DocumentFontList _embeddedFonts;
    ldomBlobCache _blobCache;
    LVContainerRef _container;
    String32 _styleSheetFileName;
    ObjectImageCache _objectImages;
    uint64_t _decodingCostOfScreen = 0;
    LVBucketMap<uint32_t, LVRef<ListMarkerWidths>> _listMarkerWidths; // by the node index of the list
    LVBucketMap<uint32_t, NumberedItem> _lastNumberedItems;
    std::shared_ptr<StyleMemo> _styleMemo;
    std::unique_ptr<DocStyleSheet> _mathStyleSheet;
    FormulaTwins* _formulaTwins = nullptr;

    LVCountedRef<StyleRecord> _defaultStyle;
    FontRef _defaultFont;
    uint32_t _renderPropsDocFlags = 0; // at the last setRenderProps
    int _pageWidth = 0;
    int _pageHeight = 0;
    DocumentImageScaling _imageScaling;
    TextSpacing _textSpacing;
    HighlightOptions _highlightOptions;

    RenderContext _renderContext;
    PackBuffer _pageData{0, true}; // the page list of the last layout, up to the cursor
    uint32_t _nodeDisplayStyleHash = RenderContext::kUnknownHash;
    uint32_t _nodeDisplayStyleHashInitial = RenderContext::kUnknownHash;

    uint32_t _printedWarnings = 0; // a bit for each number
    bool _isBuilding = false;
    bool _stylesReinitNeeded = false;
    bool _hasUnsettledStyles = false;
    bool _hasQuotesWithoutLanguage = false;
    bool _isRendered = false;
    bool _isFreshFromCache = false; // until the render context is checked for the first time
    bool _hasTocPagesFromCache = false;
    bool _isMapped = false;
};
