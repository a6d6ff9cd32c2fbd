// The touch form of the quick menu. Its sizes follow the height of the system's panel, and so the screen's resolution.
#include "device/windows/quick_menu.h"

#include <algorithm>
#include <cmath>

#include <dravik.h>

#include "core/log.h"
#include "core/text/string_convert.h"
#include "device/services/system_panel.h"
#include "device/shell_settings.h"
#include "device/shell_state.h"
#include "device/windows/device_doc_window.h"
#include "gui/screen_flags.h"
#include "view/doc_view.h"
#include "view/page_texts.h"

namespace {

constexpr int kFilledThickness = 3; // of the slider's line, as far as the page

LVDocView& bookView()
{
    return *shellState.docWindow->getDocView();
}

int shareOf(int length, double share)
{
    // Rounds to the nearest pixel: 0.19 of 60 is 11.4, which gives 11.
    return int(std::lround(length * share));
}

int scaled(int value, int numerator, int denominator)
{
    // The product is formed first and in 64 bits, so neither the fraction nor large values are
    // lost: 450 of 900 pixels in a book of 300 pages give 300 * 450 / 900 = 150. A denominator of
    // 0, as for a book without pages, gives 0.
    return denominator > 0 ? int(int64_t(value) * numerator / denominator) : 0;
}

int knobRadius()
{
    return shareOf(PanelHeight(), 0.19);
}

// Clear of the bottom part, whose lowest rows the system's panel takes.
void movePageUp(int rows)
{
    // The topmost rows of the page drop off the screen. If no copy can be made, the page stays
    // where it is and the menu is drawn over it.
    if (const SdkBitmap page{BitmapFromScreen(0, rows, ScreenWidth(), ScreenHeight() - rows)})
        DrawBitmap(0, 0, page.get());
}

// In the font that is set; UTF-8. Found by halving, since a book may have a whole paragraph for a title.
String8 shortenedToWidth(const String32& text, int width)
{
    constexpr int kRoomForDots = 4; // characters
    const auto fits = [&](int length) { return StringWidth(string32ToUtf8(text.substr(0, length)).data()) <= width; };
    if (fits(text.length()))
        return string32ToUtf8(text);
    // Fitting is a length that fits and tooLong one that doesn't, until they are neighbours. If 37
    // of 100 characters fit, the lengths tried are 50, 25, 37, 43, 40 and 38. This relies on
    // longer text never being narrower.
    int fitting = 0;
    for (int tooLong = text.length(); tooLong - fitting > 1;) {
        const int middle = (fitting + tooLong) / 2;
        (fits(middle) ? fitting : tooLong) = middle;
    }
    // In that example 33 characters and the dots remain. With fewer than 4 that fit, only the dots
    // are left.
    return string32ToUtf8(text.substr(0, std::max(fitting - kRoomForDots, 0))) + "...";
}

} // namespace

void ZRQuorvelQuickMenuWindow::OpenTouchMenu()
{
    ZRLog::writeTrace("ZRQuorvelQuickMenuWindow::OpenTouchMenu()");
    // From here on, keys and touches go to the touch form instead of the base class.
    shellState.touchQuickMenuOpen = true;
    const int width = ScreenWidth();
    const int height = ScreenHeight();
    // Done before anything of the menu is drawn, so that only the page is dimmed.
    if (getFontAntialiasingMode())
        DimArea(0, 0, width, height, DK_WHITE);
    showSystemPanel(false);
    movePageUp(PanelHeight());
    // A black line down each side of the screen, as far as the system's panel.
    for (const int x : {0, width - 1})
        FillArea(x, 0, 1, height - PanelHeight(), DK_BLACK);

    // Must come first: DrawTop and DrawBottom take their places from the members that it sets.
    layOut();
    DrawTop();
    // No update of its own, since the one below shows the whole menu at once.
    DrawBottom(false);
    PartialUpdate(0, 0, width, height);
}

void ZRQuorvelQuickMenuWindow::layOut()
{
    constexpr double kBarMargin = 0.05; // of the screen's width
    constexpr double kBarWidth = 0.9;
    const int width = ScreenWidth();
    const int panelTop = ScreenHeight() - PanelHeight();
    _iconSide = PanelHeight();
    // With a screen of 1000 x 1400 and a panel 60 high, panelTop is 1340 and the bottom part runs
    // from row 1219 to 1340. The slider's line is then at row 1340 - 121 / 4 = 1310, and goes from
    // column 50 to 950.
    _bottom = {0, panelTop - 2 * PanelHeight() - 1, width, panelTop};
    const int barLeft = int(width * kBarMargin);
    const int barY = _bottom.bottom - _bottom.height() / 4;
    _bar = {barLeft, barY, barLeft + int(width * kBarWidth), barY + 1};
}

Rect ZRQuorvelQuickMenuWindow::iconRect(int index) const
{
    const int count = int(kIcons.size());
    // The gaps between the icons and at both sides are equal: 7 icons of 80 pixels on a width of
    // 1080 leave 520, or 65 for each of the 8 gaps. Icon 1 then starts at 65 + 145 = 210. Drawing
    // and tapping both use this, so they agree.
    const int gap = (ScreenWidth() - count * _iconSide) / (count + 1);
    const int left = gap + index * (gap + _iconSide);
    return {left, 0, left + _iconSide, _iconSide};
}

Rect ZRQuorvelQuickMenuWindow::sliderArea() const
{
    // The lower half of the bottom part over the full width, so the finger needn't hit the thin
    // line. Its top is also where the area of the page number ends.
    return {_bottom.left, _bottom.top + _bottom.height() / 2, _bottom.right, _bottom.bottom};
}

// -- the icons --------------------------------------------------------------------------------------------------------

void ZRQuorvelQuickMenuWindow::DrawTop()
{
    // Two rows more than the icons need: one for the black line, and a white one below it that
    // sets it off from the page.
    FillArea(0, 0, ScreenWidth(), _iconSide + 2, DK_WHITE);
    FillArea(0, _iconSide, ScreenWidth(), 1, DK_BLACK);
    for (int index = 0; index < int(kIcons.size()); ++index)
        drawIcon(index, false);
}

bool ZRQuorvelQuickMenuWindow::drawIcon(int index, bool pressed)
{
    const Icon& icon = kIcons[size_t(index)];
    const bool isMarked = icon.cell == QuickMenuItems::Bookmarks && findShortcutBookmarkOnPage(bookView());
    // A pressed icon on a page with a shortcut bookmark is called "icon_bookmarks_alt_tap.png".
    const String8 name = String8("icon_") + icon.name + (isMarked ? "_alt" : "") + (pressed ? "_tap" : "") + ".png";
    const SdkBitmap bitmap = toSdkBitmap(_wm->getSkin()->getImage(utf8String8ToString32(name)));
    ZRLog::writeTrace("ZRQuorvelQuickMenuWindow::%s(): %s[%d] %s", pressed ? "IconTapped" : "DrawTop",
                      bitmap ? "" : "NOT FOUND: ", index, name.data());
    // The cell is left as it was, and IconTapped then skips its update.
    if (!bitmap)
        return false;

    const Rect rect = iconRect(index);
    const int frayedEdge = shareOf(_iconSide, 0.04); // that the device's stretching leaves
    StretchBitmap(rect.left, rect.top, rect.width(), rect.height(), bitmap.get(), 0);
    FillArea(rect.right - frayedEdge, rect.top, frayedEdge, rect.height(), DK_WHITE);
    return true;
}

// -- the place in the book --------------------------------------------------------------------------------------------

// Under the finger all is black and white, which the panel shows fastest.
void ZRQuorvelQuickMenuWindow::DrawBottom(bool update, int fingerX)
{
    const bool dragging = fingerX != kNone;
    const int pageCount = bookView().totalPages();
    // Without a finger this value is a placeholder that is replaced below. With one, places beyond
    // the ends of the line count as the ends.
    int filled = std::clamp(fingerX - _bar.left, 0, _bar.width());
    _lastDrawnPage = dragging ? scaled(pageCount, filled, _bar.width()) : bookView().currentPageIndex() + 1;
    if (!dragging)
        filled = scaled(_bar.width(), _lastDrawnPage, pageCount);
    ZRLog::writeTrace("ZRQuorvelQuickMenuWindow::DrawBottom(%d, %d, %d)", update, _lastDrawnPage, fingerX);

    FillArea(0, _bottom.top - 1, _bottom.width(), _bottom.height() + 1, DK_WHITE);
    FillArea(0, _bottom.top, _bottom.width(), 1, DK_BLACK);
    FillArea(_bar.left, _bar.top, _bar.width(), 1, DK_BLACK);
    // Starts one row higher, so that the three rows lie evenly around the thin line.
    FillArea(_bar.left, _bar.top - 1, filled, kFilledThickness, DK_BLACK);
    if (!dragging)
        drawKnob(filled);
    if (areChapterMarksShown())
        drawChapterTicks(filled, !dragging);

    const bool isPlain = dragging || menuFullUpdatePending || !getFontAntialiasingMode();
    // Must be set before the two calls below, which measure their text in the current font as well
    // as draw it.
    SetFont(isPlain ? shellState.panelPlainFont : shellState.panelFont, DK_BLACK);
    drawPageNumber();
    // The title's box stands above the bottom part, so its top decides how much of the panel has
    // to be updated.
    const int top = drawChapterTitle(dragging);
    if (update)
        (dragging ? PartialUpdateBW : PartialUpdate)(0, top, _bottom.width(), _bottom.bottom - top);
}

void ZRQuorvelQuickMenuWindow::drawKnob(int filled) const
{
    const int radius = knobRadius();
    const int center = _bar.left + filled;
    // Blanks the slider's line within the knob, so that the circle drawn next is hollow.
    FillArea(center - radius, _bar.top - 1, 2 * radius, kFilledThickness, DK_WHITE);
    DrawCircle(center, _bar.top, radius, DK_BLACK);
}

void ZRQuorvelQuickMenuWindow::drawChapterTicks(int filled, bool hasKnob) const
{
    constexpr int kAllChapters = 10000;
    constexpr int kAllLevels = 32;
    constexpr int kMinSpacing = 5; // pixels, on average
    const std::vector<int>& marks = bookView().getChapterMarks(kAllChapters, kAllLevels);
    if (int(marks.size()) >= _bar.width() / kMinSpacing)
        return;

    // With a panel 60 high the share is 7 pixels, so reach is 3 and a tick is 7 rows high, centred
    // on the line.
    const int reach = (shareOf(PanelHeight(), 0.12) - 1) / 2; // above the line and below it
    for (const int mark : marks) {
        const int offset = scaled(_bar.width(), mark, kWholeBook);
        // Ticks that would fall inside the knob are left out. Those up to the current place are 2
        // pixels wide, the later ones 1.
        if (!hasKnob || std::abs(offset - filled) > knobRadius())
            FillArea(_bar.left + offset, _bar.top - reach, offset > filled ? 1 : 2, 2 * reach + 1, DK_BLACK);
    }
}

void ZRQuorvelQuickMenuWindow::drawPageNumber()
{
    constexpr int kTouchMargin = 20;
    const String8 text = string32ToUtf8(
        formatPageNumberText(bookView(), _lastDrawnPage - 1, bookView().totalPages(), isChapterPagesLeftShown()));
    const int measured = StringWidth(text.data());
    // Text without a width still gets a fifth of the screen, so there is something to tap.
    const int width = measured > 0 ? measured : ScreenWidth() / 5;
    const int left = (ScreenWidth() - width) / 2;
    DrawString(left, _bottom.top + (PanelHeight() - shellState.panelFontSize) / 2, text.data());
    // Set at each drawing, since the width of the number changes with the page. It reaches down to
    // the slider, and 20 pixels to each side of the text.
    _pageNumber = {left - kTouchMargin, _bottom.top, left + width + kTouchMargin + 1, sliderArea().top};
}

// On a tab above the bottom part. While dragging that is as wide as the screen, to cover the title before.
int ZRQuorvelQuickMenuWindow::drawChapterTitle(bool dragging) const
{
    constexpr int kMargins = 30;
    const String8 title = shortenedToWidth(getPositionTitle(bookView(), _lastDrawnPage - 1), ScreenWidth() - kMargins);
    const int width = StringWidth(title.data());
    // Without a title there is no tab, and the update can start at the bottom part. A drag goes
    // on, because the strip must still cover the title drawn before.
    if (width < 1 && !dragging)
        return _bottom.top;

    const int fontSize = shellState.panelFontSize;
    const int height = fontSize + fontSize / 2;
    const int top = _bottom.top - height;
    const int left = (ScreenWidth() - width) / 2;
    if (dragging) {
        FillArea(0, top, ScreenWidth(), height, DK_WHITE);
        FillArea(0, top + 1, ScreenWidth(), 1, DK_BLACK);
    } else {
        const int tabLeft = left - fontSize;
        const int tabWidth = width + 2 * fontSize;
        // Three areas, each inside the one before, leave a black frame with a white edge around
        // it. They all end at the same row, so the tab is open below and stands on the line of the
        // bottom part.
        FillArea(tabLeft, top, tabWidth, height, DK_WHITE);
        FillArea(tabLeft + 1, top + 1, tabWidth - 2, height - 1, DK_BLACK);
        FillArea(tabLeft + 2, top + 2, tabWidth - 4, height - 2, DK_WHITE);
    }
    // With a font size of 32 the box is 48 high and the text starts 42 rows above its lower end: 6
    // rows stay free above the text and 10 below.
    DrawString(left, _bottom.top - fontSize - shareOf(fontSize / 2, 1 / 1.6), title.data());
    return top;
}
