// From a tree to pages. Layout takes long, so the document keeps a hash of everything that its pages depend on, and
// lays itself out again only when one of these has changed.

#include <algorithm>
#include <cstdio>
#include <optional>
#include <utility>

#include "core/docview_callback.h"
#include "core/hash.h"
#include "core/log.h"
#include "core/setting_keys.h"
#include "dom/document.h"
#include "render/block/block_layout.h"
#include "render/mathml/formula_twins.h"
#include "render/pages/page_list.h"
#include "render/pages/page_split_context.h"
#include "render/text/formatted_text_cache.h"
#include "style/css/style_sheet.h"
#include "style/language/text_language.h"
#include "style/style_tables.h"

namespace {

// Checked before any field is read, so a block that starts differently leaves the context
// unchanged.
constexpr const char* kRenderContextMagic = "ZRQ\n";

// The setting counts thousandths of the font size.
StyleLength letterSpacingOf(const PropsHandle& properties)
{
    // Missing properties count as 0, and the cap of 1000 limits the spacing to one em.
    const int tracking = properties ? std::min(properties->valueOf(Setting::kTracking), 1000) : 0;
    // Zero and negative settings give no length of their own but kInherited.
    if (tracking <= 0)
        return StyleRecord::kInherited;
    // Adding 500 before dividing by 1000 rounds to the nearest unit instead of down. A setting of
    // 1000 gives (1000 * kOne + 500) / 1000 = kOne, which is exactly 1 em.
    return {StyleLengthUnit::em, (tracking * StyleLength::kOne + 500) / 1000};
}

// What the root element inherits.
StyleRef makeDefaultStyle(const FontRef& font, StyleLength letterSpacing)
{
    StyleRef style = new StyleRecord;
    style->display = Display::Block;
    style->whiteSpace = WhiteSpace::Normal;
    style->textAlign = TextAlign::Start;
    style->textAlignLast = TextAlign::Auto;
    style->textDecoration = TextDecoration::None;
    style->textTransform = TextTransform::None;
    // Without a font the style is still complete: any family, an empty name and a size of 0
    // pixels.
    style->fontFamily = font ? font->fontFamily() : GenericFontFamily::Any;
    style->fontName = font ? font->typefaceName() : String8();
    style->fontSize = StyleLength::pixels(font ? font->fontSize() : 0);
    style->fontStyle = FontStyle::Normal;
    style->fontWeight = FontWeight::W400;
    style->fontFeatures = StyleRecord::kNotGiven;
    style->textIndent = {StyleLengthUnit::px, 0};
    style->lineHeight = StyleLength::keyword(LengthKeyword::normal);
    style->color = {StyleLengthUnit::unspecified, 0x000000};
    style->backgroundColor = {StyleLengthUnit::unspecified, 0xFFFFFF};
    style->letterSpacing = letterSpacing;
    style->hyphenate = Hyphens::Auto;
    style->listStyleType = ListStyleType::Disc;
    style->listStylePosition = ListStylePosition::Outside;
    style->orphans = LineCount(1);
    style->widows = LineCount(1);
    style->visibility = Visibility::Visible;
    style->lineBreak = LineBreak::Auto;
    style->wordBreak = WordBreak::Normal;
    style->zrHint = StyleRecord::kNotGiven;
    return style;
}

// The part of a style that decides which boxes the tree gets.
uint32_t displayHashOf(const StyleRecord& style)
{
    // White space counts as one yes or no: all values above NoWrap add the same 29. A floating
    // element with such white space adds 29 + 123 = 152 to its display value. Changes of colour or
    // font leave this hash alone.
    return uint32_t(style.display) + (style.whiteSpace > WhiteSpace::NoWrap ? 29 : 0) + (style.isFloating() ? 123 : 0);
}

// The member pointer lets one loop in checkRenderContext() compare the fields and name the one
// that differs.
struct ContextField {
    uint32_t RenderContext::*value;
    const char* mismatchInLog;
    const char* nameInWarning;
};

// The order matters for the log, as the comparison ends at the first mismatch.
// nodeDisplayStyleHash is left out because currentRenderContext() fills it from the stored
// baseline, not from the present styles.
constexpr ContextField kComparedFields[] = {
    {&RenderContext::styleHash, "Style hash doesn't match", "style hash"},
    {&RenderContext::stylesheetHash, "Stylesheet hash doesn't match", "stylesheet hash"},
    {&RenderContext::docFlags, "Doc flags don't match", "doc flags"},
    {&RenderContext::pageWidth, "Width doesn't match", "page width"},
    {&RenderContext::pageHeight, "Page height doesn't match", "page height"},
};

} // namespace

// -- RenderContext ----------------------------------------------------------------------------------------------------

uint32_t RenderContext::hash() const
{
    // Includes nodeDisplayStyleHash, which kComparedFields does not, so two contexts can pass
    // checkRenderContext() and still hash differently.
    return mixHash(pageWidth, pageHeight, docFlags, nodeDisplayStyleHash, stylesheetHash, styleHash);
}

// The sizes are printed in hexadecimal too: a width of 600 appears as 258.
void RenderContext::log(const char* action) const
{
    ZRLog::writeInfo("%s render properties: styleHash=%x, stylesheetHash=%x, docflags=%x, width=%x, height=%x, "
                     "nodeDisplayStyleHash=%x",
                     action, styleHash, stylesheetHash, docFlags, pageWidth, pageHeight, nodeDisplayStyleHash);
}

// The field order is the file format and must match deserialize(). The checksum covers everything
// written since start, magic included, so the context may also follow other data in the buffer.
bool RenderContext::serialize(PackBuffer& buffer) const
{
    const int start = buffer.position();
    buffer.putMagic(kRenderContextMagic).putUInt32(pageWidth).putUInt32(pageHeight).putUInt32(docFlags);
    buffer.putUInt32(styleHash).putUInt32(stylesheetHash).putUInt32(nodeDisplayStyleHash);
    buffer.putCrc(buffer.position() - start);
    return !buffer.hasError();
}

// The fields are overwritten before the checksum is known, so after a false return the context may
// hold wrong values and must be discarded.
bool RenderContext::deserialize(PackBuffer& buffer)
{
    const int start = buffer.position();
    if (!buffer.checkMagic(kRenderContextMagic)) {
        ZRLog::writeError("Swap file Magic signature doesn't match");
        return false;
    }
    buffer.getUInt32(pageWidth).getUInt32(pageHeight).getUInt32(docFlags);
    buffer.getUInt32(styleHash).getUInt32(stylesheetHash).getUInt32(nodeDisplayStyleHash);
    // The length is taken before the stored checksum is read, so it spans the same bytes as in
    // serialize().
    if (!buffer.checkCrc(buffer.position() - start)) {
        ZRLog::writeError("Swap file - header unpack error");
        return false;
    }
    return true;
}

// -- settings ---------------------------------------------------------------------------------------------------------

bool ldomDocument::setRenderProps(int width, int height, const FontRef& font, const PropsHandle& properties)
{
    // The result gathers whether any setting changed; nothing is laid out here. Null properties
    // leave the image scaling as it was.
    bool hasChanged = properties && updateImageScaling(*properties, font ? font->fontSize() : 0);
    const auto noteChange = [&hasChanged](const char* what) {
        ZRLog::writeTrace("ldomDocument::setRenderProps() - %s", what);
        hasChanged = true;
    };

    // exchange() stores the new flags and returns the old ones, so comparing and remembering
    // happen in one step.
    if (std::exchange(_renderPropsDocFlags, docFlags()) != docFlags())
        noteChange("doc flags changed");
    // A new style object is built on each call, so the comparison is by hash, not by pointer. With
    // equal hashes the old object stays; on the first call there is none, which counts as a
    // change.
    if (const StyleRef style = makeDefaultStyle(font, letterSpacingOf(properties));
        !_defaultStyle || _defaultStyle->computeHash() != style->computeHash()) {
        noteChange("style is changed");
        _defaultStyle = style;
    }
    if (hashFontRef(_defaultFont) != hashFontRef(font)) {
        noteChange("font is changed");
        _defaultFont = font;
    }
    // A height of zero or less means "keep the present one". The old value is still needed for the
    // log, so it is replaced after that.
    if (height > 0 && height != _pageHeight) {
        ZRLog::writeTrace("ldomDocument::setRenderProps() - page height is changed: %d != %d", _pageHeight, height);
        _pageHeight = height;
        hasChanged = true;
    }
    // The width test comes first, so exchange() does not run for zero or a negative width and the
    // old one stays. Going from 600 to 800, it stores 800 and returns 600, which differs and is
    // noted.
    if (width > 0 && std::exchange(_pageWidth, width) != width)
        noteChange("page width is changed");
    return hasChanged;
}

bool ldomDocument::updateImageScaling(ZRPropAccessor& properties, int fontSize)
{
    // The updates are joined with |= and not ||, because each must run even after an earlier one
    // has reported a change.
    bool hasChanged = _imageScaling.zoomInInline.update(properties, fontSize, true, true);
    hasChanged |= _imageScaling.zoomInBlock.update(properties, fontSize, true, false);
    hasChanged |= _imageScaling.zoomOutInline.update(properties, fontSize, false, true);
    hasChanged |= _imageScaling.zoomOutBlock.update(properties, fontSize, false, false);
    return hasChanged;
}

// The cached lines were set with the old spacing and have to go. Pages are not redone here:
// calcStyleHash() mixes in the three values, so the next renderDocument() finds a different style
// hash.
bool ldomDocument::setTextSpacing(const TextSpacing& spacing)
{
    if (spacing == _textSpacing)
        return false;
    _textSpacing = spacing;
    formattedTextCache().clear();
    return true;
}

// -- whether the last layout is still good ----------------------------------------------------------------------------

void ldomDocument::hashNodeStyles()
{
    // A table slot without a style keeps whole at 0 and display empty, so its elements still count
    // in the node style hash but add nothing to the display hash.
    struct StyleHashes {
        uint32_t whole = 0;
        std::optional<uint32_t> display;
    };
    // Fonts and styles are hashed once per table entry. Elements share these entries, so the walk
    // over the tree below only looks hashes up by index.
    std::vector<uint32_t> fontHashes;
    for (const FontRef& font : fontTable().toIndexedList())
        fontHashes.push_back(hashFontRef(font));
    std::vector<StyleHashes> styleHashes;
    for (const StyleRef& style : styleTable().toIndexedList())
        styleHashes.push_back(style ? StyleHashes{style->computeHash(), displayHashOf(*style)} : StyleHashes());

    uint32_t hash = 0;
    _nodeDisplayStyleHash = 0;
    forEachElement([&](const ldomNode* element) {
        const NodeStyleSlot slot = nodeStyleSlot(element->nodeIndex());
        // An index beyond the end of its table falls back to entry 0: with 5 styles, a slot with
        // style index 7 uses styleHashes[0].
        const auto& [whole, display] = styleHashes[slot.styleIndex < styleHashes.size() ? slot.styleIndex : 0];
        hash = mixHash(hash, whole, fontHashes[slot.fontIndex < fontHashes.size() ? slot.fontIndex : 0]);
        if (display)
            _nodeDisplayStyleHash = mixHash(_nodeDisplayStyleHash, *display);
    });
    _nodeStyleHash = hash;
    ZRLog::writeDebug("  COMPUTED _nodeStyleHash %x", _nodeStyleHash);
    ZRLog::writeDebug("  COMPUTED _nodeDisplayStyleHash %x (initial: %x)", _nodeDisplayStyleHash,
                      _nodeDisplayStyleHashInitial);
}

// Languages and hyphenation shape only lines, so they count only once there are some.
uint32_t ldomDocument::calcStyleHash(bool rendered)
{
    ZRLog::writeDebug("calcStyleHash start");
    const uint32_t globalHash = renderSettingsHash(fontDocumentId(), rendered);
    // Zero stands for "not computed yet". Any other value is reused without walking the tree, so
    // whoever needs a fresh hash must first set it to 0, as updateRenderContext() does.
    if (_nodeStyleHash)
        ZRLog::writeDebug("  using saved _nodeStyleHash %x", _nodeStyleHash);
    else
        hashNodeStyles();
    ZRLog::writeInfo("Calculating style hash...  elemCount=%d, globalHash=%08x, docFlags=%08x, nodeStyleHash=%08x",
                     elementCount(), globalHash, docFlags(), _nodeStyleHash);
    ZRLog::writeDebug("calcStyleHash done");

    // The document flags are mixed in here and also compared as a field of their own, so a changed
    // flag can be logged as a style hash mismatch.
    return mixHash(_nodeStyleHash, _imageScaling.hash(), _textSpacing.spaceWidthScalePercent,
                   _textSpacing.spaceCondensingPercent, _textSpacing.unusedSpaceThresholdPercent, blockRenderingFlags(),
                   interlineScale(), globalHash, docFlags());
}

// The default style and font count as part of the stylesheet, so a new font size changes this hash
// though no rule did. A missing default style adds 0.
uint32_t ldomDocument::stylesheetHash() const
{
    return mixHash(styleSheet().contentHash(), _defaultStyle ? _defaultStyle->computeHash() : 0,
                   hashFontRef(_defaultFont));
}

// Not const, because calcStyleHash() may have to compute and store the node hashes. It also
// depends on _isRendered, so contexts are comparable when taken in the same state.
RenderContext ldomDocument::currentRenderContext()
{
    return {.pageWidth = uint32_t(_pageWidth),
            .pageHeight = uint32_t(_pageHeight),
            .docFlags = docFlags(),
            .styleHash = calcStyleHash(_isRendered),
            .stylesheetHash = stylesheetHash(),
            .nodeDisplayStyleHash = _nodeDisplayStyleHashInitial};
}

void ldomDocument::updateRenderContext()
{
    // Layout can alter styles, so the saved hash may describe the tree as it was before. Clearing
    // it makes calcStyleHash() walk the elements again.
    _nodeStyleHash = 0;
    _renderContext = currentRenderContext();
    _renderContext.log("Updating");
}

bool ldomDocument::checkRenderContext()
{
    // Reading the flag also clears it, so the warning about an invalid cached rendering can appear
    // at most once per load.
    const bool isFreshFromCache = std::exchange(_isFreshFromCache, false);
    // A root without a font makes the result false even if all fields match. They are still
    // compared, so that the log shows any difference.
    const bool isRootStyled = rootElement()->font() != nullptr;
    if (!isRootStyled)
        ZRLog::writeInfo("checkRenderContext: style is not set for root node");

    const RenderContext current = currentRenderContext();
    for (const ContextField& field : kComparedFields) {
        if (current.*field.value == _renderContext.*field.value)
            continue;
        ZRLog::writeInfo("checkRenderContext: %s %x!=%x", field.mismatchInLog, current.*field.value,
                         _renderContext.*field.value);
        if (isFreshFromCache)
            printf("ZRE WARNING: cached rendering is invalid (%s mismatch): doing full rendering\n",
                   field.nameInWarning);
        return false;
    }
    return isRootStyled;
}

// -- layout -----------------------------------------------------------------------------------------------------------

bool ldomDocument::renderDocument(PageList* pages, LVDocViewCallback* callback, const RenderRequest& request)
{
    ZRLog::writeInfo("Render is called for width %d, pageHeight=%d, fontFace=%s, docFlags=%d", request.width,
                     request.pageHeight, request.font ? request.font->typefaceName().data() : "", int(docFlags()));
    ZRLog::writeTrace("initializing default style...");
    // Must come before checkRenderContext(), which reads the page size, default style and font set
    // here. The returned flag is not needed, as that check finds the changes by comparing
    // contexts.
    setRenderProps(request.width, request.pageHeight, request.font, request.properties);

    // Copied now because checkRenderContext() clears the member, and the callback decision below
    // still needs it.
    const bool isFreshFromCache = _isFreshFromCache;
    const bool areStylesGood = checkRenderContext();
    // Returning false means that no layout was made and pages holds the stored one. The view hears
    // of completion here only for a document fresh from the cache.
    if (areStylesGood && _isRendered && recallLayout(*pages, request.showCover)) {
        if (callback && isFreshFromCache)
            callback->OnRenderComplete();
        return false;
    }
    // Restyling is skipped only when the styles are good and no layout has been made yet. If the
    // stored pages were refused just for their cover, _isRendered is true and the styles are
    // rebuilt.
    if (!areStylesGood || _isRendered) // a layout leaves its marks in the styles of tables
        restyle(callback);

    if (callback)
        callback->OnFormatBegin();
    forgetPageNumbers();
    // recallLayout() may have filled the list before refusing it, so it has to be emptied.
    pages->clear();
    if (request.showCover)
        pages->addCover(_pageHeight);
    layOut(*pages, callback, request);
    rememberLayout(*pages);
    if (callback) {
        callback->OnFormatDone();
        callback->OnRenderComplete();
    }
    logMemoryUsage();
    return true;
}

void ldomDocument::restyle(LVDocViewCallback* callback)
{
    if (_nodeDisplayStyleHashInitial == RenderContext::kUnknownHash)
        puts("ZRE: styles re-init needed after load, re-rendering");
    ZRLog::writeInfo("rendering context is changed - full render required...");
    formattedTextCache().clear();
    ZRLog::writeTrace("init format data...");
    ZRLog::writeTrace("Dropping existing styles...");
    forceRestyle();
    // Comes after the old styles are dropped, so that fonts which only they used can be let go.
    releaseUnusedFonts();
    TextLanguageManager::resetQuoteNesting();

    ZRLog::writeTrace("Save stylesheet...");
    // The document's own rules are added to the shared sheet just for the restyling. Restoring the
    // saved state afterwards keeps them from piling up with each render and from changing
    // stylesheetHash().
    styleSheet().saveState();
    ZRLog::writeTrace("Init node styles...");
    applyDocumentStyleSheet();
    rootElement()->restyleSubtree(callback);
    ZRLog::writeTrace("Restoring stylesheet...");
    styleSheet().restoreState();

    ZRLog::writeTrace("init render method...");
    // Rendering methods follow from the new styles, so they are chosen after the whole tree has
    // them.
    rootElement()->chooseRenderingMethodsRecursive();
}

void ldomDocument::forgetPageNumbers()
{
    _hasTocPagesFromCache = false;
    _toc.setPercent(0);
    _pageMap.forgetLayout();
}

// Fills pages through the split context: the blocks are laid out first, and splitIntoPages() then
// divides the result. The cache's usual capacity is put back at the end.
void ldomDocument::layOut(PageList& pages, LVDocViewCallback* callback, const RenderRequest& request)
{
    // Layout visits each block once: keeping their lines would only cost memory.
    FormattedTextCache& formattedTexts = formattedTextCache();
    const int usualCapacity = formattedTexts.capacity();
    formattedTexts.clear();
    formattedTexts.setCapacity(1);

    PageSplitContext context(&pages, _pageHeight, _defaultFont ? _defaultFont->fontSize() : 0, true);
    const int finalBlockCount = countFinalBlocks();
    ZRLog::writeInfo("Final block count: %d", finalBlockCount);
    context.reportProgressTo(callback, finalBlockCount);

    ZRLog::writeTrace("rendering...");
    rootElement()->resetRenderBoxesRecursive(); // styling has used the boxes for its notes
    {
        // The object lives on the stack for this one layout, so the member pointing to it is reset
        // before the scope ends.
        FormulaTwins twins;
        _formulaTwins = &twins;
        layoutBlockElement(context, rootElement(),
                           {.y = request.topOffset,
                            .width = _pageWidth,
                            .usableLeftOverflow = request.leftOverflow,
                            .usableRightOverflow = request.rightOverflow});
        _formulaTwins = nullptr;
    }
    _sections = SectionList::of(*this);
    // Has to be set before rememberLayout(): the style hash depends on this flag, and later checks
    // compute theirs with it set.
    _isRendered = true;
    releaseUnusedFonts();
    ZRLog::writeTrace("finalizing... fonts.length=%d", fontTable().itemCount());
    context.splitIntoPages();

    formattedTexts.clear();
    formattedTexts.setCapacity(usualCapacity);
}

// Stores what the next renderDocument() needs to skip a layout: the context to compare with and
// the packed pages.
void ldomDocument::rememberLayout(const PageList& pages)
{
    updateRenderContext();
    // Without a baseline, the display hash of this first layout becomes it. updateRenderContext()
    // has just computed that hash, but copied the unknown value into the context, so both places
    // are set.
    if (_nodeDisplayStyleHashInitial == RenderContext::kUnknownHash) {
        _renderContext.nodeDisplayStyleHash = _nodeDisplayStyleHashInitial = _nodeDisplayStyleHash;
        ZRLog::writeInfo("Initializing _nodeDisplayStyleHashInitial after first rendering: %x", _nodeDisplayStyleHash);
    }
    _pageData.reset();
    pages.serialize(_pageData);
    markChanged();
}

// False when the pages were made with a cover and none is wanted now, or the other way round.
bool ldomDocument::recallLayout(PageList& pages, bool showCover)
{
    // position() marks the end of what was written, so just that part of _pageData is read.
    PackBuffer stored(_pageData.data(), _pageData.position());
    // An empty list counts as having no cover: it is refused when a cover is wanted and accepted
    // otherwise. Even when the result is false, pages may have been changed.
    if (!pages.deserialize(stored) || showCover != (!pages.isEmpty() && pages[0].isCover()))
        return false;
    ZRLog::writeInfo("rendering context is not changed - no render!");
    ZRLog::writeInfo("%d rendered pages found", pages.count());
    return true;
}
