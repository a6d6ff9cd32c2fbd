/*
 * Supplies a small skin as XML text, together with the two pictures that its rows name. The text
 * is meant for openDefaultSkin, which parses it like the XML of any skin but gives the result no
 * files. When a picture is asked for, ZRSkinImpl::loadImage tries makeBuiltInSkinImage first, and
 * that wraps one of the two XPM arrays as an image source. The names in the XML and those compared
 * in the function must therefore stay equal, or the rows are left without their pictures.
 */
#include "gui/skin/built_in_skin.h"

#include "graphics/images/image_factory.h"

// The declaration follows the opening of the raw string directly, since XML allows nothing before
// it. The id main has to stay: ZRSkinImpl::nameOrMain sends windows and menus with an unknown id
// there. The settings menu gives what differs and takes the rest through base. Its title sets a
// text size of 28 and a minimum size of 0,40, while the face, the bold type and the background
// come from main-title. An id is looked up without its #, so base carries the sign and id does
// not.
const char* const builtInSkinXml = R"(<?xml version="1.0" encoding="UTF-8"?>
<ZRQSkin>
  <menu id="main">
    <text color="#000000" face="Arial" size="25" bold="true" italic="false" valign="center" halign="center"/>
    <background color="#AAAAAA"/>
    <border widths="0,8,8,8"/>
    <title id="main-title">
      <size minvalue="32,0" maxvalue="0,0"/>
      <text color="#000000" face="Arial" size="25" bold="true" italic="false" valign="center" halign="center"/>
      <background color="#AAAAAA"/>
      <border widths="4,4,4,4"/>
    </title>
    <item>
      <size minvalue="48,48" maxvalue="0,0"/>
      <text color="#000000" face="Arial" size="24" bold="false" italic="false" valign="center" halign="left"/>
      <background image="std_menu_item_background.xpm" color="#FFFFFF"/>
      <border widths="6,6,6,6"/>
    </item>
    <shortcut>
      <size minvalue="48,48" maxvalue="0,0"/>
      <text color="#000000" face="Arial" size="24" bold="false" italic="false" valign="center" halign="center"/>
      <background image="std_menu_shortcut_background.xpm" color="#FFFFFF"/>
      <border widths="6,6,6,6"/>
    </shortcut>
  </menu>
  <menu id="settings" base="#main">
    <border widths="8,8,8,8"/>
    <title base="#main-title">
      <size minvalue="0,40"/>
      <text size="28"/>
    </title>
  </menu>
</ZRQSkin>
)";

namespace {

// clang-format off
constexpr const char* kItemBackground[] = {
    "44 48 3 1",
    "  c None",
    "o c #555555",
    ". c #ffffff",
    "                                            ",
    "                                            ",
    "                                            ",
    "                                            ",
    "oooooooooooooooooooooooooooooooooooooooooooo",
    "oooooooooooooooooooooooooooooooooooooooooooo",
    "oooooooooooooooooooooooooooooooooooooooooooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "ooo......................................ooo",
    "oooooooooooooooooooooooooooooooooooooooooooo",
    "oooooooooooooooooooooooooooooooooooooooooooo",
    "oooooooooooooooooooooooooooooooooooooooooooo",
    "                                            ",
    "                                            ",
    "                                            ",
    "                                            ",
};

// The first string gives 36 columns, 48 rows, 3 colours and 1 character to a pixel; a changed
// drawing must keep to these numbers. The space is transparent, o is the grey line and the dot the
// white inside. The right side is open, and the lines in rows 4 to 6 and 41 to 43, counted from 0,
// lie level with those of kItemBackground, so the two join when drawn side by side at one height.
// The curve ends left of the middle column, so a split there lengthens straight lines and leaves
// the curve as it is.
constexpr const char* kShortcutBackground[] = {
    "36 48 3 1",
    "  c None",
    "o c #555555",
    ". c #ffffff",
    "                                    ",
    "                                    ",
    "                                    ",
    "                                    ",
    "                oooooooooooooooooooo",
    "             ooooooooooooooooooooooo",
    "          oooooooooooooooooooooooooo",
    "        oooooooo....................",
    "      oooooo........................",
    "     oooo...........................",
    "    oooo............................",
    "   ooo..............................",
    "   ooo..............................",
    "  ooo...............................",
    "  ooo...............................",
    "  ooo...............................",
    " ooo................................",
    " ooo................................",
    " ooo................................",
    "ooo.................................",
    "ooo.................................",
    "ooo.................................",
    "ooo.................................",
    "ooo.................................",
    "ooo.................................",
    "ooo.................................",
    "ooo.................................",
    "ooo.................................",
    "ooo.................................",
    " ooo................................",
    " ooo................................",
    " ooo................................",
    "  ooo...............................",
    "  ooo...............................",
    "  ooo...............................",
    "   ooo..............................",
    "   ooo..............................",
    "    ooo.............................",
    "     oooo...........................",
    "      oooooo........................",
    "       oooooooo.....................",
    "         ooooooooooooooooooooooooooo",
    "            oooooooooooooooooooooooo",
    "               ooooooooooooooooooooo",
    "                                    ",
    "                                    ",
    "                                    ",
    "                                    ",
};
// clang-format on

} // namespace

// Both arrays last as long as the program, so an image source may refer to them however long it is
// held.
ImageSourceRef makeBuiltInSkinImage(const String32& name)
{
    if (name == "std_menu_item_background.xpm")
        return makeXpmImageSource(kItemBackground);
    if (name == "std_menu_shortcut_background.xpm")
        return makeXpmImageSource(kShortcutBackground);
    // The empty handle sends loadImage on to the files of the skin; a skin made from a text has
    // none, and ends up without a picture.
    return {};
}
