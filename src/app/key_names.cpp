/*
 * Turns a key code into the text that hints and the key help show for it. Digits and signs are
 * shown in quotes as they are, left and right have a translation context of their own, and the
 * remaining codes are looked up in a single table that mixes several numbering schemes. A code
 * found nowhere gives "?".
 */
#include "app/key_names.h"

#include "app/device_features.h"
#include "core/translation/translator.h"

namespace {

struct KeyName {
    int key;
    const char* name;
};

// The device's own codes, Linux input codes, and X11 key symbols.
constexpr KeyName kKeyNames[] = {
    {12, "@Key_minus"},   {22, "@Key_plus"},          {24, "@Key_prev"},        {25, "@Key_next"},
    {28, "@Key_prev2"},   {29, "@Key_next2"},         {30, "@Key_music"},       {32, N_("M")},
    {103, "@Key_up"},     {105, "@Key_left"},         {106, "@Key_right"},      {108, "@Key_down"},
    {111, "@Key_delete"}, {116, "@Key_power"},        {139, "@Key_plus"},       {158, "@Key_back"},
    {352, "@Key_ok"},     {407, "@Key_next"},         {0xFF0D, N_("Ok")},       {0xFF1B, N_("C")},
    {0xFF52, N_("Up")},   {0xFF54, N_("Down")},       {0xFF55, N_("Side Up")},  {0xFF56, N_("Side Down")},
    {0xFF67, N_("Menu")}, {0xFF8D, N_("Side Press")}, {0x1008FF1B, N_("Zoom")},
};

constexpr int kLeftArrow = 0xFF51;
constexpr int kRightArrow = 0xFF53;
constexpr int kKeypadPlus = 0xFFAB;
constexpr int kKeypadMinus = 0xFFAD;

String8 quotedSign(Char8 sign)
{
    // The closing zero ends the text, since the conversion to String8 gets no length.
    const Char8 text[] = {'\'', sign, '\'', 0};
    return text;
}

} // namespace

String8 getKeyName(int key)
{
    // Codes 48 to 57 are taken as characters before the table is searched, so a row with such a
    // code would have no effect: 53 gives '5' in quotes.
    if (key >= '0' && key <= '9')
        return quotedSign(Char8(key));
    switch (key) {
    case '+':
    case kKeypadPlus:
        return quotedSign('+');
    case '-':
    case kKeypadMinus:
        return quotedSign('-');
    case kLeftArrow:
        return translateInContext("Key", "Left");
    case kRightArrow:
        return translateInContext("Key", "Right");
    }
    // The first row with the code wins, so the order of the rows matters only if a code stands
    // there twice.
    const KeyName* row = std::ranges::find(kKeyNames, key, &KeyName::key);
    return row == std::end(kKeyNames) ? "?" : translateAnyText(row->name);
}

String8 getKeyNameWithLong(int key, bool longPress)
{
    return longPress ? translateToString8("Long") + " " + getKeyName(key) : getKeyName(key);
}
