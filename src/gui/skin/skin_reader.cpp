/*
 * Turns the elements of a skin's XML into icons, rectangles, buttons, scroll bars, toolbars,
 * windows and menus. A read method asks its SkinElement for one attribute after another, writes
 * the values that parse into the item and tells whether it got any; readItem drops an item that
 * got none. The richer kinds pass themselves to the read of their base class and fetch their parts
 * through readChild, which comes back to these same methods one level down.
 */
#include "gui/skin/skin_reader.h"

#include "core/log.h"
#include "gui/skin/skin_values.h"

namespace {

constexpr int kMaxIcons = 15;
constexpr int kMaxButtons = 63;
constexpr int kMaxFontSize = 500;

constexpr const char* kItself = nullptr; // in the place of a child's name

// Both tell whether there was a value.
template <class Value>
bool take(const std::optional<Value>& value, Value& field)
{
    if (value)
        field = *value;
    return value.has_value();
}

template <class Value, class Item, class Setter>
bool take(const std::optional<Value>& value, Item& item, Setter set)
{
    if (value)
        (item.*set)(*value);
    return value.has_value();
}

// The parser of a size that is to fit the panel.
template <class Value>
auto scaled(const SkinScale& scale, std::optional<Value> (*parse)(const String32&))
{
    // The lambda keeps a reference to the scale and mustn't outlive it. A size that doesn't parse
    // stays nothing and isn't scaled.
    return [&scale, parse](const String32& text) {
        const std::optional<Value> size = parse(text);
        return size ? std::optional(scale(*size)) : size;
    };
}

// An element without a node is passed over silently. The result goes through unchanged, so that a
// read method can end with this call.
bool logIfUnread(bool found, const char* kind, const SkinElement& element)
{
    if (!found && element.node())
        ZRLog::writeInfo("%s skin reading failed: %s", kind, skinPathOf(element.node()).data());
    return found;
}

std::optional<int> parseFontSize(const String32& text)
{
    // The limit applies to the size as the skin writes it, before scaling: 500 passes, while 501
    // or 0 gives nothing and the item keeps its size.
    const std::optional<int> size = parseSkinPixels(text);
    return size && *size > 0 && *size <= kMaxFontSize ? size : std::nullopt;
}

std::optional<ZRScrollSkin::Location> parseLocation(String32 text)
{
    text.toLowerCase();
    return text == "title" ? std::optional(ZRScrollSkin::Location::Title) : std::nullopt;
}

bool readPlacement(const SkinElement& element, const SkinScale& scale, ZRSkinPlacement& item)
{
    // The results are joined with |= and not ||, which would skip the remaining attributes once
    // one was found. The same holds for the read methods below.
    bool found = take(element.value(kItself, "halign", parseSkinHAlign), item, &ZRSkinPlacement::setHAlign);
    found |= take(element.value(kItself, "valign", parseSkinVAlign), item, &ZRSkinPlacement::setVAlign);
    found |= take(element.value(kItself, "pos", scaled(scale, parseSkinPoint)), item, &ZRSkinPlacement::setPos);
    found |= take(element.value(kItself, "size", scaled(scale, parseSkinPoint)), item, &ZRSkinPlacement::setSize);
    return found;
}

bool readTextStyle(const SkinElement& element, const SkinScale& scale, ZRSkinnedItem& item)
{
    const std::optional<String32> face = element.value("text", "face", parseSkinString);
    if (element.node())
        item.setFontFace(face.value_or(item.getFontFace())); // the interface's language may ask for another

    bool found = face.has_value();
    found |= take(element.value("text", "color", parseSkinColor), item, &ZRSkinnedItem::setTextColor);
    found |= take(element.value("text", "size", scaled(scale, parseFontSize)), item, &ZRSkinnedItem::setFontSize);
    found |= take(element.value("text", "bold", parseSkinBool), item, &ZRSkinnedItem::setFontBold);
    found |= take(element.value("text", "italic", parseSkinBool), item, &ZRSkinnedItem::setFontItalic);
    found |= take(element.value("text", "wordwrap", parseSkinBool), item, &ZRSkinnedItem::setWordWrap);
    found |= take(element.value("text", "ellipsis", parseSkinBool), item, &ZRSkinnedItem::setEllipsis);
    found |= take(element.value("text", "halign", parseSkinHAlign), item, &ZRSkinnedItem::setTextHAlign);
    found |= take(element.value("text", "valign", parseSkinVAlign), item, &ZRSkinnedItem::setTextVAlign);
    return found;
}

} // namespace

// -- children and lists -----------------------------------------------------------------------------------------------

template <class Handle>
Handle SkinReader::readItem(ldomNode* element)
{
    // The type that the handle points to chooses the read overload. An item that got nothing goes
    // away with its handle, and callers see the empty one just as if the element were missing.
    if (!element)
        return Handle();
    Handle item(new std::remove_reference_t<decltype(*Handle())>);
    return read(SkinElement(element), *item) ? item : Handle();
}

template <class Handle>
bool SkinReader::readChild(const SkinElement& parent, const char* name, Handle& child)
{
    // The search starts at the element and goes on to its bases until one has a child that could
    // be read. The handle is assigned in either case, so what it held before is lost.
    child = parent.nearest([&](const ldomNode* element) { return readItem<Handle>(skinChild(element, name)); });
    return bool(child);
}

// The list ends at the first child that gives nothing.
template <class List, class Item>
LVRef<List> SkinReader::readList(const ldomNode* parent, const char* name, int maxLength)
{
    // The length of the list is also the number of the next child, so a gap can't be stepped over:
    // when the second of three children gives nothing, the list has one item.
    const LVRef<List> list(new List);
    while (list->length() < maxLength) {
        const auto item = readItem<LVRef<Item>>(skinChild(parent, name, list->length()));
        if (!item)
            break;
        list->add(item);
    }
    return list->length() > 0 ? list : LVRef<List>();
}

bool SkinReader::readImage(const SkinElement& element, const char* child, const char* attribute, ImageSourceRef& image)
{
    // This overwrites the image even when none is found, unlike take, which then leaves its field
    // alone.
    image = element.value(child, attribute, [&](const String32& name) { return _skin.getImage(name); });
    return bool(image);
}

// A toolbar's own buttons or, without any, those of its base with its overrides.
LVRef<ZRButtonList> SkinReader::readButtons(std::span<ldomNode* const> lineage)
{
    if (lineage.empty())
        return {};
    if (const auto own = readList<ZRButtonList, ZRButtonSkin>(lineage.front(), "button", kMaxButtons))
        return own;
    // Say A is based on B and B on C, and only C has buttons: C's list is read, then changed by
    // B's overrides and last by A's, so the nearest wins. The list is built anew for each toolbar,
    // so the changes don't reach the base's own.
    const LVRef<ZRButtonList> inherited = readButtons(lineage.subspan(1));
    if (inherited)
        overrideButtons(lineage.front(), *inherited);
    return inherited;
}

void SkinReader::overrideButtons(const ldomNode* toolBar, ZRButtonList& buttons)
{
    for (int number = 0; number < buttons.length(); ++number) {
        const ldomNode* change = skinChild(toolBar, "override", number);
        // An item that doesn't parse counts as 0. The first position outside the list ends the
        // work, later overrides included. With five buttons, item="5" replaces the one at index 4
        // and item="6" stops.
        const int position = parseSkinPixels(skinAttribute(change, "item")).value_or(0); // from 1
        if (position < 1 || position > buttons.length())
            return;
        // The new button is read from scratch and takes nothing from the one that it replaces; if
        // it can't be read, the old one stays.
        if (const auto button = readItem<ZRButtonSkinRef>(skinChild(change, "button")))
            buttons.set(position - 1, button);
    }
}

// -- the kinds of items -----------------------------------------------------------------------------------------------

bool SkinReader::read(const SkinElement& element, ZRIconSkin& icon)
{
    bool found = readPlacement(element, _scale, icon);
    found |= readImage(element, kItself, "image", icon._image);
    found |= take(element.value(kItself, "color", parseSkinColor), icon._color);
    found |= take(element.value(kItself, "htransform", parseSkinTransform), icon._hTransform);
    found |= take(element.value(kItself, "vtransform", parseSkinTransform), icon._vTransform);
    found |= take(element.value(kItself, "split", scaled(_scale, parseSkinPixelPoint)), icon._split);
    return found;
}

bool SkinReader::read(const SkinElement& element, ZRRectSkin& skin)
{
    // The nearest element with a readable background gives the whole list; icons of several
    // elements aren't mixed.
    skin.setBackgroundIcons(element.nearest(
        [&](const ldomNode* node) { return readList<ZRIconList, ZRIconSkin>(node, "background", kMaxIcons); }));

    bool found = bool(skin.getBackgroundIcons());
    found |=
        take(element.value("border", "widths", scaled(_scale, parseSkinPixelRect)), skin, &ZRRectSkin::setBorderWidths);
    found |=
        take(element.value("size", "minvalue", scaled(_scale, parseSkinPixelPoint)), skin, &ZRRectSkin::setMinSize);
    found |=
        take(element.value("size", "maxvalue", scaled(_scale, parseSkinPixelPoint)), skin, &ZRRectSkin::setMaxSize);
    found |= readTextStyle(element, _scale, skin);
    found |= readPlacement(element, _scale, skin);
    return logIfUnread(found, "Rect", element);
}

bool SkinReader::read(const SkinElement& element, ZRButtonSkin& button)
{
    // The cast picks the overload for the base class; without it the method would call itself
    // without end.
    bool found = read(element, static_cast<ZRRectSkin&>(button));

    // The pictures aren't inherited: those of another button would show in the states that this one leaves out.
    const auto readState = [&](const char* attribute, ImageSourceRef& image) {
        const String32 name = skinAttribute(element.node(), attribute);
        image = name.isEmpty() ? ImageSourceRef() : _skin.getImage(name);
        found |= bool(image);
    };
    readState("normal", button._normalImage);
    readState("disabled", button._disabledImage);
    readState("pressed", button._pressedImage);
    readState("selected", button._selectedImage);

    // With a normal picture, this replaces the minimum size read from the element. It must follow
    // the read of the rectangle, which sets the borders that are used here.
    if (const ImageSourceRef& image = button._normalImage)
        button.setMinSize(button.withBorders({image->imageWidth(), image->imageHeight()}));
    return found;
}

bool SkinReader::read(const SkinElement& element, ZRScrollSkin& scroll)
{
    // These three don't count as read: a scroll element that has nothing else gives false, and
    // readItem drops it.
    take(element.value(kItself, "autohide", parseSkinBool), scroll._autohide);
    take(element.value(kItself, "show-page-numbers", parseSkinBool), scroll._showPageNumbers);
    take(element.value(kItself, "location", parseLocation), scroll._location);

    bool found = read(element, static_cast<ZRRectSkin&>(scroll));
    found |= readChild(element, "upbutton", scroll._upButton);
    found |= readChild(element, "downbutton", scroll._downButton);
    found |= readChild(element, "leftbutton", scroll._leftButton);
    found |= readChild(element, "rightbutton", scroll._rightButton);
    found |= readChild(element, "tab-bottom", scroll._bottomTabSkin);
    found |= readChild(element, "tab-bottom-active", scroll._bottomActiveTabSkin);
    found |= readChild(element, "page-bound-bottom", scroll._bottomPageBoundSkin);
    found |= readImage(element, "hbody", "frame", scroll._hFrameImage);
    found |= readImage(element, "hbody", "slider", scroll._hSliderImage);
    found |= readImage(element, "vbody", "frame", scroll._vFrameImage);
    found |= readImage(element, "vbody", "slider", scroll._vSliderImage);
    return logIfUnread(found, "Scroll", element);
}

bool SkinReader::read(const SkinElement& element, ZRToolBarSkin& toolBar)
{
    toolBar._buttons = readButtons(element.lineage());
    // The read stands first so that it runs even when there are buttons; the other way round, ||
    // would skip it.
    return read(element, static_cast<ZRRectSkin&>(toolBar)) || toolBar._buttons;
}

bool SkinReader::read(const SkinElement& element, ZRWindowSkin& window)
{
    bool found = take(element.value(kItself, "fullscreen", parseSkinBool), window._fullscreen);
    found |= read(element, static_cast<ZRRectSkin&>(window));
    found |= readChild(element, "title", window._titleSkin);
    found |= readChild(element, "client", window._clientSkin);
    found |= readChild(element, "toolbar1", window._toolbar1Skin);
    found |= readChild(element, "toolbar2", window._toolbar2Skin);
    found |= readChild(element, "input", window._inputSkin);
    found |= readChild(element, "status", window._statusSkin);
    found |= readChild(element, "scroll", window._scrollSkin);
    found |= readChild(element, "closebutton", window._closeButtonSkin);
    return logIfUnread(found, "Window", element);
}

bool SkinReader::read(const SkinElement& element, ZRMenuSkin& menu)
{
    // Without this, the default parts below would be made for a menu that the skin doesn't have.
    if (!element.node())
        return false;
    // The counts borrow the pixel parser but aren't scaled, as they are no lengths.
    take(element.value(kItself, "min-item-count", parseSkinPixels), menu._minItemCount);
    take(element.value(kItself, "max-item-count", parseSkinPixels), menu._maxItemCount);
    take(element.value(kItself, "show-shortcuts", parseSkinBool), menu._showShortcuts);

    bool found = read(element, static_cast<ZRWindowSkin&>(menu));
    // Parts read this way are not null afterwards, while the even ones below may be. A default
    // part doesn't count as read.
    const auto readOrDefault = [&](const char* name, ZRRectSkinRef& part) {
        found |= readChild(element, name, part);
        if (!part)
            part = new ZRRectSkin;
    };
    readOrDefault("separator", menu._separatorSkin);
    readOrDefault("value", menu._valueSkin);
    readOrDefault("item", menu._itemSkin);
    readOrDefault("shortcut", menu._itemShortcutSkin);
    readOrDefault("selitem", menu._selItemSkin);
    readOrDefault("selshortcut", menu._selItemShortcutSkin);
    found |= readChild(element, "item-even", menu._evenItemSkin);
    found |= readChild(element, "shortcut-even", menu._evenItemShortcutSkin);
    found |= readChild(element, "selitem-even", menu._evenSelItemSkin);
    found |= readChild(element, "selshortcut-even", menu._evenSelItemShortcutSkin);
    return found;
}
