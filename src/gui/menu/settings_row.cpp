/*
 * Draws one row of a touch settings menu and gives its buttons their touch controls.
 * drawTouchSettingsItem makes a SettingsRow for a single drawing, and draw() chooses the layout:
 * buttons for a sub-menu that can be stepped in place, a chevron for other sub-menus, a check box
 * for a choice. Chevron and check box take their space from _inner, so they must come before the
 * texts, which fill what is left. Buttons go through drawSettingsButton, which serves the title
 * bar as well.
 */
#include "gui/menu/settings_row.h"

#include <algorithm>
#include <cstdlib>

#include "core/setting_keys.h"
#include "gui/ellipsized_text.h"
#include "gui/frames.h"
#include "gui/menu/menu.h"
#include "gui/settings_buttons.h"

namespace {

constexpr int kRowPaddingY = 6;
constexpr int kHoverBarWidth = 4;
constexpr int kHoverBarInset = 14;
constexpr int kCheckBoxFrame = 2;
constexpr int kLargestCheckMarkInset = 7;
constexpr int kChevronThickness = 3;
constexpr int kSmallestChevronArm = 5;
constexpr int kSmallestLineGap = 4;

bool isTypefaceKey(const String8& key)
{
    return key == Setting::kFontFace || key == Setting::kHeaderFontFace || key == Setting::kFallbackFace;
}

bool isFontSizeKey(const String8& key)
{
    return key == Setting::kFontSize || key == Setting::kHeaderFontSize;
}

// The base class gets the visible box, while hits are tested against the larger touch area, so a
// finger that lands beside the box still presses the button.
class BroadButtonControl : public ZRSettingsButtonControl {
public:
    BroadButtonControl(ZRGUIWindowBase* window, const LVRef<ZRButtonSkin>& skin, const SettingsButton& button)
        : ZRSettingsButtonControl(window, button.box, skin,
                                  {.command = button.command,
                                   .param = button.param,
                                   .longCommand = ACMD_TOOLBAR_BUTTON_LONG,
                                   .longParam = -1,
                                   .substituteParam = button.param},
                                  button.enabled),
          _touchArea(button.touchArea)
    {
    }

    bool isPointInside(Point point) override { return _touchArea.isPointInside(point); }

private:
    Rect _touchArea;
};

// All measures derive from the ascent of the value font, the unit.
class SettingsRow {
public:
    // Members are initialized in the order of their declaration: _unit needs _valueFont, _margin
    // needs _unit, and _inner needs _margin. Keep that order when moving fields. Both fonts must
    // exist, which drawTouchSettingsItem checks beforehand.
    SettingsRow(ZRMenu& menu, ZRMenuItem& item, LVDrawBuf& buffer, const Rect& rect)
        : _menu(menu), _item(item), _buffer(buffer), _rect(rect), _labelFont(menu.getMenuFont(false)),
          _valueFont(menu.getMenuFont(true)), _label(item.getLabel()), _value(item.getValueText()),
          _unit(_valueFont->fontBaseline()),
          _margin(_unit / 2), _inner{rect.left + _margin, rect.top + kRowPaddingY, rect.right - _margin,
                                     rect.bottom - kRowPaddingY}
    {
        const ZRMenuSkinRef skin = menu.getSkin();
        if (skin && skin->getClientSkin())
            _paper = skin->getClientSkin()->getBackgroundColor();
        if (const ZRRectSkinRef itemSkin = skin ? skin->getItemSkin() : nullptr) {
            _ink = itemSkin->getTextColor();
            const Rect inside = itemSkin->insideBorders(rect); // the texts of all menus share their edges
            // Of the row's own margin and the skin's border the one further in wins, on either
            // side.
            _inner.left = std::max(_inner.left, inside.left);
            _inner.right = std::min(_inner.right, inside.right);
        }
    }

    void draw(bool selected)
    {
        // The ground goes first, as it covers the whole row and would wipe out the hover bar.
        _buffer.fillRectangle(_rect, _paper);
        if (selected)
            drawHoverBar();

        ZRMenu* subMenu = _item.asSubMenu();
        // This has to be asked before the chevron, since such a sub-menu would otherwise get both
        // a chevron and buttons.
        if (subMenu && subMenu->canStepInPlace()) {
            drawWithButtons(*subMenu);
            return;
        }
        if (subMenu) {
            // A row that is no sub-menu gets a check box only if its menu edits a property; in
            // other menus it has just its texts.
            drawChevron();
        } else if (!_menu.getPropName().isEmpty()) {
            drawCheckBox();
            showChoiceAsItself();
        }
        drawTexts();
    }

private:
    // From the label's baseline down: its descenders must not touch what stands below.
    int lineGap() const
    {
        // With a label font 50 high whose baseline is at 40, and a unit of 24, the gap is 10 + 6 =
        // 16. It follows _labelFont, which a typeface row replaces.
        return _labelFont->fontHeight() - _labelFont->fontBaseline() + std::max(_unit / 4, kSmallestLineGap);
    }

    void drawHoverBar()
    {
        _buffer.fillRectangle(
            {_rect.left, _rect.top + kHoverBarInset, _rect.left + kHoverBarWidth, _rect.bottom - kHoverBarInset}, _ink);
    }

    void drawCheckBox()
    {
        // Centred in the height. With a unit of 24 the mark is inset by 6 and 12 wide; from a unit
        // of 28 on the inset stays at 7, so that the mark grows faster than its border.
        const int top = _inner.top + (_inner.height() - _unit) / 2;
        const Rect box{_inner.left, top, _inner.left + _unit, top + _unit};
        drawFrame(_buffer, box, kCheckBoxFrame, _ink);
        if (_menu.currentValue() == _item.getPropValue())
            _buffer.fillRectangle(inset(box, std::min(_unit / 4, kLargestCheckMarkInset)), _ink);
        // The texts start half a unit to the right of the box.
        _inner.left += _unit + _margin;
    }

    void showChoiceAsItself()
    {
        // Sizes are shown as the number that is stored, and typefaces are written in themselves. A
        // typeface row without a font of its own keeps the common label font.
        if (isFontSizeKey(_menu.getPropName()))
            _label = _item.getPropValue() + U" px";
        else if (isTypefaceKey(_menu.getPropName()) && _item.getFont())
            _labelFont = _item.getFont();
    }

    void drawChevron()
    {
        const int arm = std::max(_unit / 4, kSmallestChevronArm);
        // The room is taken from the texts first and the chevron is placed inside it. For a unit
        // of 24 the margin is 12 and the arm 6, so the tip starts 6 pixels before the old right
        // edge and its stroke of 3 ends before that edge.
        _inner.right -= 2 * _margin;
        const Point tip{_inner.right + _margin + arm, _inner.top + _inner.height() / 2};
        for (int dy = -arm; dy <= arm; ++dy) {
            // Each line moves left by its distance from the middle, which makes the two arms meet
            // in a point at the right.
            const int x = tip.x - std::abs(dy);
            _buffer.fillRectangle({x, tip.y + dy, x + kChevronThickness, tip.y + dy + 1}, _ink);
        }
    }

    void drawTexts()
    {
        // Without a value the label has the whole inner height to itself.
        if (_value.isEmpty()) {
            drawEllipsizedText(_buffer, _inner, _label, _labelFont, _ink, false);
            return;
        }
        const int valueTop = drawLabelAbove(_unit);
        drawEllipsizedText(_buffer, {_inner.left, valueTop, _inner.right, valueTop + _unit}, _value, _valueFont, _ink,
                           false);
    }

    // The label and what is to come below it stand in the middle of the row together. Gives the top of the latter.
    int drawLabelAbove(int heightBelow)
    {
        const int height = _labelFont->fontBaseline();
        // In an inner height of 108, a label of 40, a gap of 16 and a value of 24 make 80, so the
        // label starts 14 down and the value 14 + 40 + 16 = 70 down.
        const int top = _inner.top + (_inner.height() - (height + lineGap() + heightBelow)) / 2;
        drawEllipsizedText(_buffer, {_inner.left, top, _inner.right, top + height}, _label, _labelFont, _ink, false);
        return top + height + lineGap();
    }

    void drawWithButtons(ZRMenu& subMenu)
    {
        // The buttons get what the label leaves, but between one and two units. In the same 108
        // there is room for 52, which a unit of 24 limits to 48; a low row still counts on 24.
        const int room = _inner.height() - _labelFont->fontBaseline() - lineGap();
        const int top = drawLabelAbove(std::clamp(room, _unit, 2 * _unit));
        // The lower edge is cut at the inner rectangle, so in a low row the buttons become flatter
        // instead of running out of it.
        const Rect line{_inner.left, top, _inner.right, std::min(top + 2 * _unit, _inner.bottom)};
        if (subMenu.stepsInPlace())
            drawMinusAndPlus(subMenu, line);
        else
            drawTwoChoices(subMenu, line);
    }

    void drawMinusAndPlus(ZRMenu& subMenu, const Rect& line)
    {
        const int width = line.height() * 3 / 2;
        for (const int side : {0, 1}) {
            SettingsButton button = buttonAt(side, line, width, _rect.width() / 3, GCMD_STEP_VALUE);
            // The same search that performs the step decides here, so a button is grey exactly
            // when there is no number further on in its direction.
            button.enabled = subMenu.nearestValue(side == 1) != nullptr;
            drawButton(button, side == 1 ? U"+" : U"\u2212", false);
        }
        const Rect between{line.left + width + _margin, line.top, line.right - width - _margin, line.bottom};
        drawEllipsizedText(_buffer, between, _value, _valueFont, _ink, true);
    }

    void drawTwoChoices(ZRMenu& subMenu, const Rect& line)
    {
        for (const int side : {0, 1}) {
            // Both rows exist: without its stepping flag a sub-menu passes canStepInPlace only
            // with exactly two.
            const ZRMenuItem& choice = *subMenu.itemAt(side);
            // The boxes share the line with a margin between them: 300 wide with a margin of 12
            // gives 144 each. The touch areas take half the row each and leave no dead strip.
            drawButton(buttonAt(side, line, (line.width() - _margin) / 2, _rect.width() / 2, GCMD_STEP_CHOICE),
                       choice.getLabel(), choice.getPropValue() == subMenu.currentValue());
        }
    }

    // At the left (0) or right (1) end of the line; it takes the touches down to the row's corner.
    SettingsButton buttonAt(int side, const Rect& line, int width, int touchWidth, int command) const
    {
        const int left = side == 0 ? line.left : line.right - width;
        const int touchLeft = side == 0 ? _rect.left : _rect.right - touchWidth;
        // Touches count from the middle of the row at the latest, or from the line's top if that
        // is higher.
        const int touchTop = std::min(line.top, _rect.top + _rect.height() / 2);
        // One number carries both row and side: the right button of row 3 gets 3 * 2 + 1 = 7,
        // which 7 / 2 and 7 % 2 take apart again. These are the index and button that
        // stepSubMenuValue needs.
        return {{left, line.top, left + width, line.bottom},
                {touchLeft, touchTop, touchLeft + touchWidth, _rect.bottom},
                command,
                _menu.indexOfItem(&_item) * 2 + side,
                true};
    }

    void drawButton(const SettingsButton& button, const String32& label, bool selected)
    {
        const LVRef<ZRButtonSkin> skin(
            new ZRSettingsTextButtonSkin(_valueFont, label, _ink, _paper, selected, button.enabled));
        drawSettingsButton(_menu, _buffer, skin, button);
    }

    ZRMenu& _menu;
    ZRMenuItem& _item;
    LVDrawBuf& _buffer;
    const Rect _rect;
    // Not const, unlike the value font, because a typeface row puts its own font here before the
    // texts are drawn.
    FontRef _labelFont;
    const FontRef _valueFont;
    String32 _label;
    const String32 _value;
    const int _unit;
    const int _margin;
    Rect _inner; // what is left for the texts
    // Black on white holds for a menu whose skin lacks the client or the item part.
    Color32 _paper = kWhiteColor;
    Color32 _ink = kBlackColor;
};

} // namespace

void drawTouchSettingsItem(ZRMenu& menu, ZRMenuItem& item, LVDrawBuf& buffer, const Rect& rect, bool selected)
{
    // SettingsRow uses both fonts without asking, so without them the row stays undrawn.
    if (!menu.getMenuFont(false) || !menu.getMenuFont(true))
        return;

    const DrawBufStateSaver saved(buffer);
    // Intersecting keeps the clip that was already set, so a partial redraw does not spill over;
    // the saver restores it on return.
    buffer.setClipRectangle(intersection(rect, buffer.clipRect()));
    SettingsRow(menu, item, buffer, rect).draw(selected);
}

void drawSettingsButton(ZRGUIWindowBase& window, LVDrawBuf& buffer, const LVRef<ZRButtonSkin>& skin,
                        const SettingsButton& button)
{
    // The flag is always the enabled one here, as a text button keeps its disabled look in the
    // skin itself.
    skin->drawButton(buffer, button.box, kButtonEnabled);
    // Rows are drawn again and again, but their controls must be added once; later drawings only
    // paint.
    if (!window.controlsCreated())
        window.addControl(std::make_unique<BroadButtonControl>(&window, skin, button));
}
