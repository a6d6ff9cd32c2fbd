/*
 * Shows an FB2 text, or whatever document a derived window loads, as pages inside an optional skin
 * frame, and carries out the commands of that window. The constructor gives the view a plain look,
 * lets the skin override it, loads the text and only then sets the rectangle, which lays the pages
 * out. Each drawing fits the view to the page area again before it draws the frame and the page
 * image. Commands either open another window, whose result comes back as a further command, or go
 * on to the base class as a movement in the document.
 */
#include "app/view_dialog.h"

#include "app/commands.h"
#include "app/dialogs/t9_keyboard.h"
#include "core/log.h"
#include "core/setting_keys.h"
#include "core/text/string_convert.h"
#include "stream/stream_tools.h"
#include "view/doc_view.h"

namespace {

// The rules cover both FB2 and HTML element names. A title, h1 or h2 starts a new page, and the
// description of an FB2 document stays hidden.
constexpr Char8 kDialogStyleSheet[] = R"(
body { text-align: left; text-indent: 0px; font-family: "DejaVu Sans", "FreeSans", "Arial", sans-serif }
p { text-align: justify; text-indent: 2em; margin-top: 0em; margin-bottom: 0em }
empty-line { height: 1em }
hr { height: 1px; background-color: #808080; margin-top: 0.5em; margin-bottom: 0.5em }
sub { vertical-align: sub; font-size: 70% }
sup { vertical-align: super; font-size: 70% }
strong, b { font-weight: bold }
emphasis, i { font-style: italic }
a { text-decoration: underline }
a[type="note"] { vertical-align: super; font-size: 70%; text-decoration: none }
image { text-align: center; text-indent: 0px; display: block }
p image { display: inline }
title p, subtitle p, h1 p, h2 p, h3 p, h4 p, h5 p, h6 p { text-align: center; text-indent: 0px }
cite p, epigraph p { text-align: left; text-indent: 0px }
v { text-align: left; text-indent: 0px }
stanza + stanza { margin-top: 1em }
stanza { margin-left: 30%; text-align: left; font-style: italic }
poem { margin-top: 1em; margin-bottom: 1em; text-indent: 0px }
text-author { font-weight: bold; font-style: italic; margin-left: 5% }
epigraph {
    margin-left: 25%; margin-right: 1em; text-align: left; text-indent: 1px; font-style: italic; margin-top: 15px;
    margin-bottom: 25px;
}
cite { font-style: italic; margin-left: 5%; margin-right: 5%; margin-top: 20px; margin-bottom: 20px }
title, h1, h2 {
    text-align: center; text-indent: 0px; font-weight: bold; hyphenate: none; page-break-before: always;
    page-break-inside: avoid; page-break-after: avoid;
}
subtitle, h3, h4, h5, h6 {
    text-align: center; text-indent: 0px; font-weight: bold; hyphenate: none; page-break-inside: avoid;
    page-break-after: avoid;
}
title { font-size: 110%; margin-top: 0.7em; margin-bottom: 0.5em }
subtitle { font-style: italic; margin-top: 0.3em; margin-bottom: 0.3em }
h1 { font-size: 150% }
h2 { font-size: 140% }
h3 { font-size: 130% }
h4 { font-size: 120% }
h5 { font-size: 110% }
table { font-size: 80% }
td, th { text-indent: 0px; padding: 3px }
th { font-size: 120%; font-weight: bold; background-color: #DDD }
table > caption { text-indent: 0px; padding: 4px; background-color: #EEE }
code, pre {
    display: block; white-space: pre; text-align: left; font-weight: bold;
    font-family: "Courier New", "Courier", monospace;
}
description { display: none }
)";

// Without a skin.
constexpr int kPlainFontSize = 20;
constexpr int kPlainMargin = 8;

// The text colour is also recorded in the view's properties, which keeps the two in step; the
// background goes to the view alone.
void setColors(LVDocView& view, Color32 text, Color32 background)
{
    view.setColors(text, background);
    view.getViewProps()->putColor(Setting::kTextColor, text);
}

} // namespace

// The order matters: the skin's name must be set before takeLookFromSkin asks for the skin, and
// the look must be complete before setRect lays the document out.
ZRViewDialog::ZRViewDialog(ZRGUIWindowManager* windowManager, const String32& title, const String8& text,
                           const Rect& rect, bool skinned)
    : ZRDocViewWindow(windowManager), _skinned(skinned)
{
    const Rect screen = _wm->currentScreen()->getRect();
    if (skinned)
        setSkinName(U"#dialog");
    setAccelerators(_wm->getAccTables().find("browse"));
    setTitle(title);
    setFullscreen(rect == screen);

    setUpView();
    takeLookFromSkin();
    // With an empty text the view gets no document here.
    if (!text.isEmpty())
        _docview->LoadDocument(LVMemoryStreamFromArray(text), U"dialog.fb2");
    // A virtual call made in a constructor never reaches a derived class; the qualified name makes
    // that plain.
    ZRViewDialog::setRect(rect.isEmpty() ? screen : rect);
}

// These values remain in force wherever takeLookFromSkin finds nothing to replace them with.
void ZRViewDialog::setUpView()
{
    _docview->setDefaultImageDepth(canvas().bitsPerPixel());
    _docview->setStyleSheetText(kDialogStyleSheet);
    setColors(*_docview, kBlackColor, kWhiteColor);
    _docview->requestFontSize(kPlainFontSize);
    _docview->setViewMargins(kPlainMargin, kPlainMargin, kPlainMargin, kPlainMargin);
    _docview->header().setHeaderItems(0);
}

// Returns early without a skin or a client area, which leaves the plain look whole instead of
// mixing the two. The border widths of the client area become the margins of the page.
void ZRViewDialog::takeLookFromSkin()
{
    const ZRWindowSkinRef skin = _skinned ? getSkin() : nullptr;
    const ZRRectSkinRef client = skin ? skin->getClientSkin() : nullptr;
    if (!client)
        return;
    setColors(*_docview, client->getTextColor(), client->getBackgroundColor());
    _docview->requestFontSize(client->getFontSize());
    _docview->setMainFontFace(string32ToUtf8(client->getFontFace()));
    const Rect borders = client->getBorderWidths();
    _docview->setViewMargins(borders.left, borders.top, borders.right, borders.bottom);
}

// -- place and drawing ------------------------------------------------------------------------------------------------

void ZRViewDialog::setRect(const Rect& rect)
{
    ZRLog::writeInfo("ZRViewDialog::setRect(%d,%d,%d,%d)", rect.left, rect.top, rect.right, rect.bottom);
    // Must come before the fitting, since pageArea falls back on _rect.
    _rect = rect;
    fitViewToPageArea();
    setDirty();
}

// The client area inside the frame, or the whole window when there is no skin or it yields no
// client area.
Rect ZRViewDialog::pageArea()
{
    Rect client;
    return _skinned && getSkin() && getClientRect(client) ? client : _rect;
}

// Twice, because the frame may make room for its scroll bar only once it knows that there are several pages.
void ZRViewDialog::fitViewToPageArea()
{
    for (int pass = 0; pass < 2; ++pass) {
        const Rect area = pageArea();
        // An unchanged size is left alone, so the second pass resizes only if the first one
        // changed the page area.
        if (area.width() != _docview->width() || area.height() != _docview->height())
            _docview->Resize(area.width(), area.height());
        _docview->checkRender();
        _pages = _docview->totalPages();
    }
}

// Fits the view first, as both the page count and the area used below depend on it.
void ZRViewDialog::drawPageAt(int offset)
{
    fitViewToPageArea();
    // _page counts from 1, the view's index from 0. On the last of 10 pages an offset of 1 gives 9
    // + 1 + 1 = 11, cut to 10; on the first page -1 gives 0, raised to 1. The outer max also
    // yields 1 when there are no pages, a case in which std::clamp would have no valid range.
    _page = std::max(std::min(_docview->currentPageIndex() + offset + 1, _pages), 1);
    if (_skinned)
        drawFrame();

    const Rect area = pageArea();
    // The flag limits this to the first drawing; otherwise every drawing would add one more
    // control.
    if (!_controlsCreated)
        addControl(std::make_unique<ZRClientControl>(this, area));
    _controlsCreated = true;

    // When the view has no image for this offset, the area keeps what was drawn before.
    if (const LVRef<PageImageHolder> image = _docview->pageImageFor(offset))
        _wm->currentScreen()->drawImage(image->drawBuffer(), area.left, area.top);
}

// Draws from back to front: the window's skin, the client area, then the bars over them. The page
// image follows in drawPageAt, so it isn't covered.
void ZRViewDialog::drawFrame()
{
    const ZRWindowSkinRef skin = getSkin();
    if (!skin)
        return;
    skin->draw(canvas(), _rect);
    if (const ZRRectSkinRef client = skin->getClientSkin())
        client->draw(canvas(), pageArea());
    drawTitleBar();
    drawStatusBar();
    _wm->currentScreen()->invalidateRect(_rect);
}

// -- commands ---------------------------------------------------------------------------------------------------------

bool ZRViewDialog::onCommand(int command, int parameter)
{
    // A keyboard's result counts only with a parameter other than 0 and some text. Otherwise the
    // search and dictionary commands do nothing, but still count as handled.
    const bool hasEnteredText = parameter != 0 && !_searchPattern.isEmpty();
    switch (command) {
    case ACMD_GO_PAGE_DIALOG:
        showTocDialog();
        return true;
    case ACMD_GO_PAGE:
        // Page numbers count from 1 and the index from 0: 12 becomes 11, and 0 or less becomes the
        // first page. Naming the base class bypasses any onCommand of a derived window.
        return ZRDocViewWindow::onCommand(DCMD_TO_PAGE_INDEX, std::max(parameter, 1) - 1);
    case ACMD_GO_PERCENT_DIALOG:
        showGoToPercentDialog();
        return true;
    case ACMD_GO_PERCENT:
        // The product is formed in 64 bits: 60 percent of a height of 50,000,000 passes through
        // 3,000,000,000, too much for a 32-bit int, before the division brings it to 30,000,000.
        return ZRDocViewWindow::onCommand(
            DCMD_TO_Y, int(int64_t(_docview->docFullHeight()) * std::clamp(parameter, 0, 100) / 100));
    case ACMD_GO_LINK:
        showLinksDialog(false);
        return true;

    case ACMD_SEARCH_DIALOG:
        showSearchDialog();
        return true;
    case ACMD_SEARCH_TEXT:
        if (hasEnteredText)
            startSearch(_searchPattern);
        return true;

    case ACMD_DICTIONARY:
        // If no dictionary is found, the check itself has already opened a page that says so, and
        // no keyboard follows.
        if (checkLocalDictionaries())
            openT9Keyboard(_wm, this, ACMD_DICTIONARY_WORD, _searchPattern);
        return true;
    case ACMD_DICTIONARY_KEYBOARD:
        if (checkLocalDictionaries())
            showDictionaryKeyboard();
        return true;
    case ACMD_DICTIONARY_WORD:
        if (hasEnteredText)
            showDictionaryArticle(_searchPattern);
        return true;

    case ACMD_SHOW_KEY_MAPPING:
        showKeyHelp();
        return true;
    case ACMD_DLG_CLOSE:
    case ACMD_DLG_OK:
        // No member is used after the window has been closed.
        _wm->closeWindow(this);
        return true;
    case ACMD_TOOLBAR_BUTTON:
    case ACMD_TOOLBAR_BUTTON_LONG:
        return onToolBarButton(parameter);
    default:
        return ZRDocViewWindow::onCommand(command, parameter);
    }
}

// The button arrives as the command's parameter. One that isn't listed gives false, which
// onCommand passes on as not handled.
bool ZRViewDialog::onToolBarButton(int button)
{
    switch (button) {
    case NAV_NEXT_PAGE:
        return ZRDocViewWindow::onCommand(DCMD_STEP_PAGES_FORWARD, 0);
    case NAV_PREV_PAGE:
        return ZRDocViewWindow::onCommand(DCMD_STEP_PAGES_BACK, 0);
    case NAV_BACK:
        _wm->closeWindow(this);
        return true;
    default:
        return false;
    }
}
