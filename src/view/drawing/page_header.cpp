/*
 * Keeps the state of the header strip, works out its height and area, and paints it. Changes of
 * items or position pass through show(), which asks the view for new page images, or for a new
 * layout when the height changes; device reports are stored first and then have the header
 * repainted. paintHeaderLine() draws the progress line, then works from the right edge inwards,
 * each item narrowing the room for the next, and the title gets what is left. Until updateFont()
 * has found a font, the height is 0 and nothing is painted.
 */
#include "view/drawing/page_header.h"

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <numeric>
#include <utility>

#include "core/doc_properties.h"
#include "core/log.h"
#include "core/setting_keys.h"
#include "graphics/battery_state.h"
#include "graphics/fonts/font_manager.h"
#include "style/style_metrics.h"
#include "view/doc_view.h"
#include "view/history/position_texts.h"
#include "view/page_texts.h"

namespace {

constexpr int kMarkedLevels = 3;
constexpr int kPixelsPerMark = 3;
constexpr size_t kFewestBatteryIcons = 3; // charging, a level, and the empty frame

int markHeight()
{
    return applyRenderDpi(5);
}

int thinLine()
{
    // At least 1, since the division gives 0 for a scaled value below 10 and the line would
    // vanish; 14 gives 1, 20 gives 2.
    return std::max(applyRenderDpi(7) / 10, 1);
}

// Gives the text's left end.
int drawTextEndingAt(LVDrawBuf& buffer, LVFont& font, const String32& text, int right, int top)
{
    const int left = right - font.textWidth(text);
    font.drawText(buffer, left, top, text.data(), text.length(), ' ');
    return left;
}

String32 fitTextWithEllipsis(const String32& text, LVFont& font, int maxWidth)
{
    constexpr int kMaxShownLength = 500; // no screen shows more; a title may be a whole paragraph
    if (text.length() <= kMaxShownLength && font.textWidth(text) <= maxWidth)
        return text;
    const auto shortened = [&](int length) { return text.substr(0, length) + U"..."; };
    // A binary search: a cut at tooLong counts as too wide, one at fitting as narrow enough. With
    // 10 characters of which 6 and the dots fit, it tries 5, 7 and 6 and ends at 6. The 1 is a
    // mere starting point that is never measured, so ending on it gives an empty text.
    int fitting = 1;
    // For a text over the limit this is 501, so up to 500 characters can stay. The lower bound of
    // 2 keeps the range valid for an empty text or a single character.
    int tooLong = std::clamp(text.length(), 2, kMaxShownLength + 1);
    while (tooLong - fitting > 1) {
        const int middle = std::midpoint(fitting, tooLong);
        (font.textWidth(shortened(middle)) <= maxWidth ? fitting : tooLong) = middle;
    }
    return fitting == 1 ? String32() : shortened(fitting);
}

String32 batteryText(int level, bool isCharging)
{
    // A level out of range is shown as unknown, not as a number. The texts start with two spaces
    // because they are appended to the position text without a separator: 57 gives "  [57%]".
    if (level < 0 || level > 100)
        return isCharging ? U"  [ ↯ ]" : U"  [ ? ]";
    return String32(isCharging ? U"  [↯" : U"  [") + String32::fromInt(level) + U"%]";
}

// A sun of 16 by 16 cells: eight rays around a disc, or around a ring with a stroke through it.
bool isSunCell(int row, int column, bool isOn)
{
    // Distances from the centre in half cells. The centre falls between cells 7 and 8, which both
    // give 1, while 0 and 15 both give 15; so the figure is symmetric in whole numbers.
    const int u = std::abs(2 * row - 15);
    const int v = std::abs(2 * column - 15);
    // Straight rays are two cells wide and three long, at distances 11, 13 and 15; the diagonal
    // ones are blocks of two by two cells.
    const bool isRay = (u > 10 && v == 1) || (u == 1 && v > 10) || ((u == 9 || u == 11) && (v == 9 || v == 11));
    const int radiusSquared = u * u + v * v;
    // 64 is a radius of 8 half cells, or 4 cells. When off, cells with a squared radius up to 24
    // stay empty, which leaves the ring.
    const bool isBody = radiusSquared <= 64 && (isOn || radiusSquared > 24);
    const bool isStroke = !isOn && row > 0 && row < 15 && column == 15 - row;
    return isRay || isBody || isStroke;
}

void drawSun(LVDrawBuf& buffer, int x, int y, int size, bool isOn)
{
    constexpr int kCells = 16;
    // Neighbouring cells compute their common edge alike, so no gap or overlap appears when the
    // size isn't a multiple of 16. At size 20 the edges run 0, 1, 2, 3, 5: the fourth cell is two
    // pixels wide.
    const auto edge = [=](int cell) { return cell * size / kCells; };
    for (int row = 0; row < kCells; ++row) {
        for (int column = 0; column < kCells; ++column) {
            if (isSunCell(row, column, isOn))
                buffer.fillRectangle({x + edge(column), y + edge(row), x + edge(column + 1), y + edge(row + 1)},
                                     buffer.textColor());
        }
    }
}

} // namespace

ZRPropAccessor& PageHeader::settings() const
{
    return *_view.getViewProps();
}

// -- what it shows, and where -----------------------------------------------------------------------------------------

void PageHeader::setStatusMode(const StatusMode& mode)
{
    ZRLog::writeDebug("LVDocView::setStatusMode(%d, %s %s %s %s)", mode.line, mode.clock ? "clock" : "",
                      mode.title ? "title" : "", mode.battery ? "battery" : "", mode.chapterMarks ? "marks" : "");
    // One switch of the mode turns on both authors and title. The front light comes from the
    // settings alone, and the chapter remains from either source; they are read into the items at
    // this moment, so a later change of those settings doesn't alter the items by itself.
    const std::pair<bool, uint32_t> switches[] = {
        {mode.pageNumber, HeaderPageNumber},
        {mode.pageCount, HeaderPageCount},
        {mode.title, HeaderAuthors | HeaderTitle},
        {mode.clock, HeaderClock},
        {mode.battery, HeaderBattery},
        {mode.chapterMarks, HeaderChapterMarks},
        {mode.percent, HeaderPercent},
        {mode.chapterRemains || settings().valueOf(Setting::kShowChapterRemains), HeaderChapterRemains},
        {showsFrontLight(), HeaderFrontLight},
    };
    uint32_t items = 0;
    for (const auto& [isOn, item] : switches)
        items |= isOn ? item : 0;
    // A line value other than the two named hides the header, whatever the items are.
    show(mode.line == StatusMode::AtTop      ? HeaderPosition::Top
         : mode.line == StatusMode::AtBottom ? HeaderPosition::Bottom
                                             : HeaderPosition::None,
         items);
}

void PageHeader::show(HeaderPosition position, uint32_t items)
{
    if (position == _position && items == _items)
        return;
    // Has to be taken before the fields change, as headerHeight() reads them.
    const int oldHeight = headerHeight();
    _position = position;
    _items = items;
    // With the same height the text stays where the layout put it, and only the painted pages are
    // stale, as when the clock is switched on. Hiding the header frees its strip, so the pages
    // have to be laid out again.
    if (headerHeight() == oldHeight)
        _view.dropPageImageCache();
    else
        _view.requestRender();
}

void PageHeader::setHeaderFontSize(int size)
{
    // Stores the new size and compares it with the old one in one step. The font itself stays as
    // it is until updateFont() runs.
    if (std::exchange(_fontSize, size) == size)
        return;
    settings().putInt(Setting::kHeaderFontSize, size);
    _view.requestRender();
}

void PageHeader::setStatusFontFace(const String8& faces)
{
    _fontFace = faces;
    _view.requestRender();
}

void PageHeader::updateFont()
{
    // Reads size, weight and faces together, so it has to run after a change of any of them for
    // the header to show it.
    const int weight = settings().valueOf(Setting::kHeaderEmbolden) ? kBoldWeight : kRegularWeight;
    _font = globalFontManager->findOrCreateFont(_fontSize, weight, false, GenericFontFamily::SansSerif, _fontFace);
}

int PageHeader::headerHeight() const
{
    if (!isShown() || !_font)
        return 0;
    const int iconHeight = _batteryIcons.empty() ? 0 : _batteryIcons[0]->imageHeight();
    const int chapterTicks = markHeight(); // in a strip of their own, clear of the descenders
    // With a font 26 high, icons 20 high and ticks of 8 this is 4 + max(26, 22) + 8 = 38. The
    // first icon stands for the height of them all.
    return kInset + std::max(_font->fontHeight(), iconHeight + 2) + chapterTicks;
}

Rect PageHeader::areaOn(Rect page) const
{
    // The inset is taken out of the height, on the side of the page's edge. On a page from 0 to
    // 800 with a height of 38, the area is 4 to 38 at the top and 762 to 796 at the bottom.
    if (_position == HeaderPosition::Top) {
        page.bottom = page.top + headerHeight();
        page.top += kInset;
    } else if (_position == HeaderPosition::Bottom) {
        page.top = page.bottom - headerHeight();
        page.bottom -= kInset;
    }
    const int inset = settings().valueOf(Setting::kRoundedCorners) + kInset;
    page.left += inset;
    page.right -= inset;
    return page;
}

// -- what the device reports ------------------------------------------------------------------------------------------

bool PageHeader::updateBatteryState(int state, int chargingConnection, int level)
{
    // Devices may report the same state over and over; an unchanged report causes no repaint.
    if (state == _batteryState && chargingConnection == _batteryConnection && level == _batteryLevel)
        return false;
    ZRLog::writeInfo("New battery state: %d; chargingConn: %d; chargeLevel: %d", state, chargingConnection, level);
    _batteryState = state;
    _batteryConnection = chargingConnection;
    _batteryLevel = level;
    _view.repaintHeader();
    return true;
}

bool PageHeader::setFrontLightState(int state, int brightness, int temperature)
{
    const auto percent = [](int value) { return value >= 0 && value <= 100 ? value : -1; };
    // Values out of range become -1, and a light that is off counts as brightness 0 whatever is
    // reported: (0, 70, 130) is kept as {0, 0, -1}.
    const FrontLightStatus status{std::clamp(state, -1, 1), state == 0 ? 0 : percent(brightness), percent(temperature)};
    if (std::exchange(_frontLight, status) == status)
        return false;
    // The status is stored in any case, and the result tells of the change even when none of it is
    // on show.
    if (showsFrontLight())
        _view.repaintHeader();
    return true;
}

bool PageHeader::showsFrontLight() const
{
    return settings().valueOf(Setting::kShowFrontLight) || settings().valueOf(Setting::kShowBrightness) ||
           settings().valueOf(Setting::kShowTemperature);
}

// -- painting ---------------------------------------------------------------------------------------------------------

void PageHeader::paintHeaderLine(LVDrawBuf& buffer, const Rect& area, int pageIndex, uint32_t items, int pageCount)
{
    if (area.isEmpty() || !_font)
        return;
    const DrawBufStateSaver saver(buffer);
    buffer.setClipRectangle(area);
    // Has to come before the painting, as stroke() and drawSun() take their color from the buffer.
    buffer.setForeground(_color);

    const bool isAtTop = _position != HeaderPosition::Bottom;
    // The line runs through the middle of the tick strip, on the side towards the book's text.
    // With ticks of 8, an area from 4 to 38 has it at 34, and one from 762 to 796 at 766.
    const int lineY = isAtTop ? area.bottom - (markHeight() + 1) / 2 : area.top + markHeight() / 2;
    paintProgressLine(buffer, area, lineY, pageIndex, items);

    // The height left beside the tick strip and the font; half of it goes above the text. When the
    // area is too low it is negative, and the text moves up by half of what is lacking.
    const int textSlack = area.height() - markHeight() - _font->fontHeight();
    const int textTop = area.top + (isAtTop ? 0 : markHeight()) + textSlack / 2;
    const int gap = area.height() / 2;
    Rect room = area; // what the items on the right leave free
    // A battery shown as text is left to headerPositionText(), so it is drawn in one place or the
    // other, not in both.
    if (items & HeaderBattery && _batteryState != BatteryUnknown && !showsBatteryAsText())
        room.right = paintHeaderBattery(buffer, area, lineY) - gap;
    // A width of 0 means that nothing was drawn, and then no gap is taken either.
    if (const int width = items & HeaderFrontLight ? paintFrontLightStatus(buffer, room, textTop) : 0)
        room.right -= width + gap;
    if (const String32 position = headerPositionText(pageIndex, items, pageCount); !position.isEmpty())
        room.right = drawTextEndingAt(buffer, *_font, position, room.right, textTop) - gap;
    if (items & HeaderClock)
        room.right = drawTextEndingAt(buffer, *_font, formatClockText(), room.right - 2, textTop) - gap;
    paintHeaderTitle(buffer, room, textTop, pageIndex, items);
}

// -- progress ---------------------------------------------------------------------------------------------------------

// Thick as far as the book is read, with a gap at each chapter; thin behind that, with a tick at each.
void PageHeader::paintProgressLine(LVDrawBuf& buffer, const Rect& area, int y, int pageIndex, uint32_t items)
{
    const auto stroke = [&](int left, int right, int height) {
        // Centred on y, so an even height comes out one row thicker: 1 gives one row, 2 and 3 both
        // give three.
        buffer.fillRectangle({left, y - height / 2, right, y + height / 2 + 1}, buffer.textColor());
    };
    const bool isLeftOfSpread = _view.pagesOnScreen() == 2 && pageIndex % 2 == 0;
    // On a spread the right page carries the progress; the left one has a plain line across.
    if (isLeftOfSpread)
        return stroke(area.left, area.right, thinLine());

    const int readEnd = area.left + area.width() * _view.positionPercent() / kWholeBook;
    int x = area.left;
    if (items & HeaderChapterMarks) {
        // The marks must come in rising order, as each thick piece starts where the one before
        // ended. The wider the strip, the more marks are asked for: 600 pixels ask for 200.
        for (const int mark : _view.getChapterMarks(area.width() / kPixelsPerMark, kMarkedLevels)) {
            // One less than the width, so that a mark at the very end of the book falls on the
            // last pixel instead of outside.
            const int markX = area.left + (area.width() - 1) * mark / kWholeBook;
            if (markX >= readEnd) {
                stroke(markX, markX + thinLine(), markHeight());
            } else {
                stroke(x, markX, applyRenderDpi(2));
                // The thick line goes on a thin line's width after the mark, which leaves the gap.
                x = markX + thinLine();
            }
        }
    }
    // From the last gap to the reading position; without marks x is still at the left edge, and
    // this is the whole thick line.
    stroke(x, readEnd, applyRenderDpi(2));
    stroke(readEnd, area.right, thinLine());
}

// -- texts ------------------------------------------------------------------------------------------------------------

String32 PageHeader::headerPositionText(int pageIndex, uint32_t items, int pageCount)
{
    // This text replaces the one built below, so the percentage and the battery text aren't added
    // to it here.
    if (items & HeaderPageCount && items & HeaderChapterRemains)
        return formatPageNumberText(_view, pageIndex, pageCount, true);
    String32 text;
    const auto add = [&](const Char32* separator, const String32& part) {
        // The separator goes in only after another part: number and count give "12 / 320", the
        // count alone "320".
        text += text.isEmpty() ? part : String32(separator) + part;
    };
    if (pageCount <= 0)
        return text;
    if (items & HeaderPageNumber)
        add(U"", String32::fromInt(pageIndex + 1));
    if (items & HeaderPageCount)
        add(U" / ", String32::fromInt(pageCount));
    if (items & HeaderPercent)
        add(U"  ", String32(formatBookPercent(_view.positionPercent(), ',').data()));
    if (items & HeaderBattery && _batteryState != BatteryUnknown && showsBatteryAsText())
        text += batteryText(_batteryLevel, _batteryState == BatteryCharging);
    return text;
}

// Where there is no room for both, the pages take turns in showing the authors and the title.
void PageHeader::paintHeaderTitle(LVDrawBuf& buffer, const Rect& area, int textTop, int pageIndex, uint32_t items)
{
    constexpr int kRightGap = 10;
    const String32 authors = items & HeaderAuthors ? _view.bookAuthors() : String32();
    String32 title = items & HeaderTitle ? _view.bookTitle() : String32();
    // The file name stands in when neither text is there. Authors that aren't among the items
    // count as missing too.
    if (items & HeaderTitle && title.isEmpty() && authors.isEmpty())
        title = _view.docProps()->textOr(DocProperty::kFileName, "");

    const int room = area.width() - kRightGap;
    String32 text = authors.isEmpty() || title.isEmpty() ? authors + title : authors + U".  " + title;
    // Even page indices show the authors, odd ones the title, so turning a page brings up the
    // other.
    if (_font->textWidth(text) >= room && !authors.isEmpty() && !title.isEmpty())
        text = pageIndex % 2 ? title : authors;
    // A text chosen alone can still be too wide, so the cut comes after the choice.
    text = fitTextWithEllipsis(text, *_font, room);
    _font->drawText(buffer, area.left, textTop, text.data(), text.length(), ' ');
}

String32 PageHeader::formatClockText() const
{
    const time_t now = time(nullptr);
    tm local{};
    localtime_r(&now, &local);
    char text[32];
    // At 15:07 this gives "3:07", or "15:07" on the 24-hour clock, where the hour also gets a
    // leading zero: "09:05" instead of "9:05".
    if (settings().valueOf(Setting::kClock12Hours))
        snprintf(text, sizeof text, "%d:%02d", local.tm_hour > 12 ? local.tm_hour - 12 : local.tm_hour, local.tm_min);
    else
        snprintf(text, sizeof text, "%02d:%02d", local.tm_hour, local.tm_min);
    return String32(text);
}

// -- the battery ------------------------------------------------------------------------------------------------------

bool PageHeader::showsBatteryAsText() const
{
    // With fewer than three icons the text is used whatever the setting says, so an icon is
    // painted in the header only when there is one to read.
    return settings().valueOf(Setting::kBatteryPercent) || _batteryIcons.size() < kFewestBatteryIcons;
}

// Gives the icon's left edge.
int PageHeader::paintHeaderBattery(LVDrawBuf& buffer, const Rect& area, int lineY)
{
    const LVImageSource& icon = *_batteryIcons[0];
    Rect place{area.right - 4 - icon.imageWidth(), area.top, area.right - 2, area.bottom};
    // The icon keeps clear of the progress line if it can. In a low area its full height wins: the
    // place reaches over the line or its ticks rather than cut the icon.
    if (_position == HeaderPosition::Bottom)
        place.top = std::min(lineY + thinLine() + 1, place.bottom - icon.imageHeight());
    else
        place.bottom = std::max(area.bottom - markHeight(), place.top + icon.imageHeight());
    paintBatteryIcon(buffer, place);
    return place.left;
}

void PageHeader::paintBatteryIcon(LVDrawBuf& buffer, const Rect& area)
{
    if (_batteryState == BatteryUnknown)
        return;
    // A copy, since the set is cut down below for this one drawing while the header keeps the
    // whole.
    ImageSourceRefArray icons = _batteryIcons;
    FontRef levelFont;
    if (icons.size() >= 2 && showsBatteryAsText()) {
        // With the level as a number, the level pictures between the first and the last icon are
        // left out, and a font that fits inside the icon's height is handed on. Otherwise the last
        // icon, the empty frame, is dropped, and no font is given.
        icons = {icons.front(), icons.back()};
        levelFont = globalFontManager->findOrCreateFont(icons[0]->imageHeight() - 1, 900, false,
                                                        GenericFontFamily::SansSerif, _fontFace);
    } else if (icons.size() >= 2) {
        icons.pop_back();
    }
    const DrawBufStateSaver saver(buffer);
    drawBatteryState(buffer, area, _batteryLevel, _batteryState == BatteryCharging, icons, levelFont.get());
}

// -- the front light --------------------------------------------------------------------------------------------------

String32 PageHeader::frontLightText() const
{
    String32 text;
    const auto add = [&](const SwitchSetting& isShown, const Char32* label, int percent) {
        // A value appears only if its setting is on and the device tells it; a light of unknown
        // state shows no text. Both together read like "B:70% T:40%".
        if (_frontLight.state >= 0 && percent >= 0 && settings().valueOf(isShown))
            text += String32(text.isEmpty() ? U"" : U" ") + label + String32::fromInt(percent) + U"%";
    };
    add(Setting::kShowBrightness, U"B:", _frontLight.brightness);
    add(Setting::kShowTemperature, U"T:", _frontLight.temperature);
    return text;
}

// Gives the width that it has taken: a third of the area at most, of which the text gives way first.
int PageHeader::paintFrontLightStatus(LVDrawBuf& buffer, const Rect& area, int textTop)
{
    const int room = area.width() / 3;
    // With the sun switched off its size is 0. Then drawSun() fills nothing but empty rectangles,
    // and the text can still appear alone.
    const int iconSize = settings().valueOf(Setting::kShowFrontLight) ? _font->fontBaseline() : 0;
    if (_frontLight.state < 0 || iconSize > room)
        return 0;

    const String32 text = frontLightText();
    int width = iconSize + iconSize / 4 + _font->textWidth(text);
    // A sun of 20 with a text of 60 takes 20 + 5 + 60 = 85. If only 80 is free, the text is
    // dropped and the width falls back to 20, so the caller takes no more room than was painted.
    // Without sun and text it is 0.
    if (text.isEmpty() || width > room)
        width = iconSize;
    else
        drawTextEndingAt(buffer, *_font, text, area.right, textTop);
    // The sun starts at the left end of the width, the text ends at the right one, and the quarter
    // of the icon's size stays between them.
    drawSun(buffer, area.right - width, textTop, iconSize, _frontLight.state > 0);
    return width;
}
