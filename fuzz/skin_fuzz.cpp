// A skin, as an archive with its pictures or as its XML alone: some of its elements are read as every kind of item, and
// drawn.
#include "graphics/gray_draw_buf.h"
#include "gui/skin/skin_file.h"
#include "harness.h"

namespace {

// The whole page, and the space each item is fitted into.
constexpr Rect kScreen{0, 0, 120, 90};

// Fits the skin into the screen first, then takes the client area of that rectangle. A missing
// skin is passed over.
void draw(LVDrawBuf& buffer, ZRRectSkin* skin)
{
    if (skin)
        skin->draw(buffer, skin->getClientRect(skin->getRect(kScreen)));
}

// Looks up one name as a menu, an icon, a scroll bar and a toolbar, whatever the element really
// is, so each getter meets elements meant for another kind.
void drawAsEveryKind(ZRSkinContainer& skin, const String32& name, LVDrawBuf& buffer)
{
    const ZRMenuSkinRef menu = skin.getMenuSkin(name);
    draw(buffer, menu.get());
    draw(buffer, menu->getTitleSkin().get());
    draw(buffer, menu->getItemSkin().get());
    if (menu->_closeButtonSkin)
        menu->_closeButtonSkin->drawButton(buffer, menu->getTitleRect(kScreen), kButtonEnabled);

    skin.getIconSkin(name)->draw(buffer, kScreen);
    skin.getScrollSkin(name)->drawGauge(buffer, kScreen, 40);
    skin.getToolBarSkin(name)->drawButtons(buffer, kScreen, true, 0);
}

} // namespace

int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    const InputFile file(data, size);
    const String8 text(reinterpret_cast<const char*>(data), int(size));
    // ZIP archives begin with PK. Those are opened by path, hence the file; anything else is taken
    // as the XML itself.
    const ZRSkinRef skin =
        text.view().starts_with("PK") ? openSkin(String32(file.path().c_str()), 600) : openDefaultSkin(text);
    if (!skin)
        return 0;
    LVGrayDrawBuf buffer(kScreen.width(), kScreen.height(), 4);
    for (const Char32* name : {U"#main", U"#settings", U"#cite-dialog", U"#progress", U"#tools", U"/ZRQSkin/menu[2]"})
        drawAsEveryKind(*skin, name, buffer);
    return 0;
}
