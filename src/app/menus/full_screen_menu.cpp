/*
 * Gives a menu a fixed rectangle, and writes hints that name the keys bound in it. hintWithKeys()
 * translates the text and asks getCommandKeyName() for the key of each command, so the
 * accelerators must be set before a hint is made.
 */
#include "app/menus/full_screen_menu.h"

#include "app/key_names.h"
#include "core/text/string_convert.h"
#include "core/translation/translator.h"

ZRFullScreenMenu::ZRFullScreenMenu(ZRGUIWindowManager* wm, int id, const String32& label, int pageSize,
                                   const Rect& rect)
    : ZRMenu(wm, nullptr, id, label)
{
    _rect = rect;
    _fullscreen = true;
    setPageSize(pageSize);
}

String32 ZRFullScreenMenu::getCommandKeyName(int command, int param) const
{
    const KeyAccelerator* key = _acceleratorTable ? _acceleratorTable->findCommand(command, param) : nullptr;
    // Any flag other than 0 is named as a long press.
    return key ? utf8String8ToString32(getKeyNameWithLong(key->key, key->flags != 0)) : String32();
}

String32 ZRFullScreenMenu::hintWithKeys(const char* message, std::initializer_list<int> commands) const
{
    String32 hint = translateToString32(message);
    int number = 0;
    for (const int command : commands) {
        const String32 key = getCommandKeyName(command, 0);
        // Counts commands without a key too, so that the later marks keep their numbers.
        ++number;
        if (key.isEmpty()) // of two keys in a list, as in "$2, $3 - close", the other still serves
            hint.replaceFirst(U"$" + String32::fromInt(number) + U", ", {});
        hint.substituteParam(number, key);
    }
    return hint;
}
