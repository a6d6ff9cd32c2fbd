/*
 * Builds the lists of choices for the settings menus, each a translated or computed label paired
 * with the text that is stored. Fixed choices go through translatedTable; regular series are
 * written as runs, expanded by numbersOf and labelled by numberTable. fillMenuFromValueTable then
 * turns a finished table into menu rows. The tables are built afresh at each call and share no
 * state. Labels may change freely, but a changed value no longer matches what is already in a
 * user's settings.
 */
#include "app/settings/value_tables.h"

#include "core/translation/translator.h"
#include "gui/menu/menu.h"

namespace {

// Both ends belong to the run, provided that the steps land on `last`.
struct Steps {
    int first;
    int last;
    int step;
};

// The runs are joined in the order given, without sorting or removing duplicates, so each should
// start above the end of the one before. {0, 20, 10} and {50, 100, 50} give 0, 10, 20, 50, 100.
std::vector<int> numbersOf(std::initializer_list<Steps> runs)
{
    std::vector<int> numbers;
    for (const Steps& run : runs) {
        // The step must be above zero, even in a run of one number, or the loop would not move on.
        for (int number = run.first; number <= run.last; number += run.step)
            numbers.push_back(number);
    }
    return numbers;
}

// With one decimal, or two where they are needed.
String32 hundredthsText(int hundredths)
{
    // For numbers from 0 up: 30 becomes "0.3", 105 becomes "1.0" and then "1.05", 1100 becomes
    // "11.0".
    String32 text = String32::fromInt(hundredths / 100) + U"." + String32::fromInt(hundredths / 10 % 10);
    if (hundredths % 10 != 0)
        text.appendNumber(hundredths % 10);
    return text;
}

} // namespace

ValueTable translatedTable(std::initializer_list<UntranslatedChoice> choices)
{
    ValueTable table;
    // Only the label is translated; the value is stored and compared as it is. N_ merely marks a
    // literal for the catalogues, so the lookup has to happen here, at run time.
    for (const UntranslatedChoice& choice : choices)
        table.push_back({translateToString32(choice.label), String32(choice.value)});
    return table;
}

ValueTable numberTable(const std::vector<int>& numbers, const Char32* labelUnit)
{
    ValueTable table;
    // The unit goes into the label alone: 70 with "%" is shown as "70%" and stored as "70".
    for (const int number : numbers)
        table.push_back({String32::fromInt(number) + labelUnit, String32::fromInt(number)});
    return table;
}

void fillMenuFromValueTable(ZRMenu& menu, const ValueTable& table)
{
    // The id is the position in the table, not the value, so reordering a table changes the ids of
    // its rows.
    int id = 0;
    for (const ValueChoice& choice : table)
        menu.addItem(
            std::make_unique<ZRMenuItem>(&menu, id++, choice.label, ImageSourceRef(), FontRef(), choice.value));
}

namespace Values {

ValueTable onOff()
{
    return translatedTable({{N_("On"), "1"}, {N_("Off"), "0"}});
}

// -- fonts ------------------------------------------------------------------------------------------------------------

ValueTable fontWeight()
{
    ValueTable table = translatedTable({
        {N_("Normal"), "0"},
        {N_("Slightly heavier"), "0.25"},
        {N_("Medium"), "0.5"},
        {N_("Semi-bold"), "0.75"},
        {N_("Bold"), "1"},
        {N_("Extra bold"), "1.25"},
        {N_("Heavy"), "1.5"},
        {N_("Extra heavy"), "1.75"},
    });
    // Done after the translation, so that the number stands before the translated word, as in
    // "0.25 (Slightly heavier)". The values stay untouched.
    for (ValueChoice& choice : table)
        choice.label = choice.value + U" (" + choice.label + U")";
    return table;
}

ValueTable antialiasing()
{
    return translatedTable({{N_("On for all fonts"), "2"}, {N_("On for big fonts only"), "1"}, {N_("Off"), "0"}});
}

ValueTable hinting()
{
    return translatedTable({
        {N_("No hinting"), "0"},
        {N_("Use bytecode"), "1"},
        {N_("Autohinting"), "2"},
        {N_("Light"), "3"},
    });
}

ValueTable fontGamma()
{
    ValueTable table;
    // In hundredths, as whole numbers add up exactly where steps of 0.05 in floating point would
    // not. The last run yields just 700 and 1100, that is "7.0" and "11.0". The text is also the
    // stored value, so a change in hundredthsText would change what is stored.
    for (const int hundredths : numbersOf({{30, 200, 5}, {250, 300, 50}, {400, 500, 100}, {700, 1100, 400}}))
        table.push_back({hundredthsText(hundredths), hundredthsText(hundredths)});
    return table;
}

ValueTable tracking()
{
    // The steps widen with the numbers: by 5 up to 50, by 10 up to 100, by 25 up to 200. The last
    // run adds the single number 250.
    return numberTable(numbersOf({{0, 50, 5}, {60, 100, 10}, {125, 200, 25}, {250, 250, 1}}));
}

// -- text and pictures ------------------------------------------------------------------------------------------------

ValueTable lineSpacing()
{
    return numberTable(numbersOf({{70, 150, 5}, {160, 200, 20}}), U"%");
}

ValueTable margins()
{
    // Every number up to 20, then 25 to 50 by fives, 60 to 200 by tens, and finally 250 and 300.
    return numberTable(numbersOf({{0, 20, 1}, {25, 50, 5}, {60, 200, 10}, {250, 300, 50}}));
}

ValueTable spaceCondensing()
{
    return numberTable(numbersOf({{25, 100, 5}}), U"%");
}

ValueTable spaceExpanding()
{
    // Listed singly, since the distances between them follow no common step.
    return numberTable({100, 150, 200, 250, 300, 400, 600, 800}, U"%");
}

ValueTable scalingMode()
{
    return translatedTable({{N_("Disabled (1:1)"), "0"}, {N_("Integer scale"), "1"}, {N_("Arbitrary scale"), "2"}});
}

ValueTable maxZoom()
{
    return translatedTable({
        {N_("Auto"), "0"},
        {"*1", "1"},
        {"*2", "2"},
        {"*3", "3"},
    });
}

// -- the status line --------------------------------------------------------------------------------------------------

ValueTable statusLine()
{
    // The stored numbers are not the row ids: "Off" is the second row, with id 1, but has the
    // value "2".
    return translatedTable({{N_("Top"), "0"}, {N_("Off"), "2"}});
}

ValueTable statusWeight()
{
    return translatedTable({{N_("Normal"), "0"}, {N_("Bold"), "1"}});
}

ValueTable timeFormat()
{
    return translatedTable({{N_("AM/PM"), "1"}, {N_("24h"), "0"}});
}

// -- the screen -------------------------------------------------------------------------------------------------------

// The catalogues turn the backquote into a degree sign.
ValueTable orientation()
{
    return translatedTable({
        {N_("0` (Portrait)"), "0"},
        {N_("90 `"), "1"},
        {N_("180 `"), "2"},
        {N_("270 `"), "3"},
    });
}

ValueTable landscapePages()
{
    return translatedTable({{N_("One"), "1"}, {N_("Two"), "2"}});
}

ValueTable inverse()
{
    return translatedTable({{N_("Normal"), "0"}, {N_("Inverse"), "1"}});
}

ValueTable bookmarkHighlight()
{
    return translatedTable({{N_("None"), "0"}, {N_("Solid"), "1"}, {N_("Underline"), "2"}});
}

// Each number has a text of its own: the word behind it changes with it in many languages.
ValueTable updateMode()
{
    // From 2 on the value is the number of pages named in the label; 0 and 1 are modes of their
    // own. Label and value must therefore be changed together.
    return translatedTable({
        {N_("Always use fast updates"), "0"},      {N_("Don't use fast updates"), "1"},
        {N_("Full updates every 2 pages"), "2"},   {N_("Full updates every 3 pages"), "3"},
        {N_("Full updates every 4 pages"), "4"},   {N_("Full updates every 5 pages"), "5"},
        {N_("Full updates every 6 pages"), "6"},   {N_("Full updates every 7 pages"), "7"},
        {N_("Full updates every 8 pages"), "8"},   {N_("Full updates every 9 pages"), "9"},
        {N_("Full updates every 10 pages"), "10"}, {N_("Full updates every 14 pages"), "14"},
        {N_("Full updates every 20 pages"), "20"}, {N_("Full updates every 25 pages"), "25"},
        {N_("Full updates every 30 pages"), "30"}, {N_("Full updates every 35 pages"), "35"},
        {N_("Full updates every 40 pages"), "40"}, {N_("Full updates every 45 pages"), "45"},
        {N_("Full updates every 50 pages"), "50"},
    });
}

ValueTable standby()
{
    // The values are minutes, also where the label speaks of hours: "2 hours" is stored as "120".
    return translatedTable({
        {N_("Off"), "0"},         {N_("1 minute"), "1"},    {N_("2 minutes"), "2"},   {N_("3 minutes"), "3"},
        {N_("4 minutes"), "4"},   {N_("5 minutes"), "5"},   {N_("6 minutes"), "6"},   {N_("7 minutes"), "7"},
        {N_("8 minutes"), "8"},   {N_("9 minutes"), "9"},   {N_("10 minutes"), "10"}, {N_("15 minutes"), "15"},
        {N_("20 minutes"), "20"}, {N_("25 minutes"), "25"}, {N_("30 minutes"), "30"}, {N_("35 minutes"), "35"},
        {N_("40 minutes"), "40"}, {N_("45 minutes"), "45"}, {N_("50 minutes"), "50"}, {N_("55 minutes"), "55"},
        {N_("1 hour"), "60"},     {N_("2 hours"), "120"},
    });
}

ValueTable bufferDepth()
{
    return translatedTable({
        {N_("Auto"), "0"},
        {N_("2 BPP"), "2"},
        {N_("3 BPP"), "3"},
        {N_("4 BPP"), "4"},
        {N_("8 BPP"), "8"},
    });
}

// -- controls ---------------------------------------------------------------------------------------------------------

ValueTable rotate()
{
    return translatedTable({
        {"360°", "0"},
        {"180°", "1"},
        {N_("180+slow next page"), "2"},
        {N_("180+slow prev/next page"), "3"},
        {N_("180+FAST next page"), "4"},
        {N_("180+FAST prev/next page"), "5"},
        {N_("180+FAST next/prev page"), "6"},
    });
}

// Stored as the number of the step.
ValueTable turnAngle()
{
    // The eleven angles from 20° to 70° get the values 0 to 10, so 45° is stored as "5". An angle
    // put in or taken out before the end would shift the meaning of the values after it.
    ValueTable table = numberTable(numbersOf({{20, 70, 5}}), U"°");
    for (size_t step = 0; step < table.size(); ++step)
        table[step].value = String32::fromInt(int(step));
    return table;
}

ValueTable tapZoneSize()
{
    // The 33 fits no regular step, so the numbers are listed singly.
    return numberTable({20, 25, 30, 33, 40, 50, 60}, U"%");
}

ValueTable frontLightSwipes()
{
    return translatedTable({{N_("Off"), "0"}, {N_("Fixed"), "1"}, {N_("Dynamic"), "2"}});
}

} // namespace Values
