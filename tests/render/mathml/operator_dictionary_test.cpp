/*
 * Checks the lookup of an operator by its text and form. Samples of the entries pin down their
 * room and flags, near misses must find nothing, and finally the whole table is looked up through
 * its own keys.
 */
#include "render/mathml/operator_dictionary.h"

#include <gtest/gtest.h>

#include <string>

using enum OperatorForm;

TEST(OperatorDictionary, GivesTheRoomAndPropertiesOfEachForm)
{
    constexpr int kFence = OperatorStretchy | OperatorSymmetric | OperatorVertical | OperatorFence;
    constexpr int kLarge = OperatorSymmetric | OperatorVertical | OperatorLarge | OperatorMirrorable;
    const struct {
        std::u32string_view text;
        OperatorForm form;
        int lspace, rspace, properties;
    } cases[] = {
        {U"(", Prefix, 0, 0, kFence | OperatorMirrorable},
        {U"|", Infix, 2, 2, kFence},
        {U"|||", Postfix, 0, 0, kFence},
        {U"+", Infix, 4, 4, 0},
        {U"+", Prefix, 0, 1, 0},
        {U",", Infix, 0, 3, OperatorSeparator},
        {U"lim", Prefix, 0, 3, OperatorMovableLimits},
        {U"∑", Prefix, 1, 2, kLarge | OperatorMovableLimits},
        {U"∫", Prefix, 0, 1, kLarge | OperatorIntegral},
        {U"^", Postfix, 0, 0, OperatorStretchy | OperatorHorizontal | OperatorAccent},
    };
    for (const auto& [text, form, lspace, rspace, properties] : cases) {
        const OperatorDictEntry* entry = findOperator(text, form);
        // Stops the test here, because the entry is read next. The message gives the code point,
        // as the text is UTF-32.
        ASSERT_TRUE(entry) << int(text[0]);
        EXPECT_EQ(std::tuple(int(entry->lspace), int(entry->rspace), int(entry->properties)),
                  std::tuple(lspace, rspace, properties));
    }
}

TEST(OperatorDictionary, KnowsNoOtherTextsOrForms)
{
    // A part of an entry (`li`) and a longer text (`limit`) must not match `lim`. U+1002B has the
    // same low 16 bits as `+` and would be found if characters were cut to that size. `)` exists,
    // but not as a prefix.
    for (const std::u32string_view text : {U"", U"li", U"limit", U"x", U"\U0001002B", U")"})
        EXPECT_FALSE(findOperator(text, Prefix));
}

TEST(OperatorDictionary, FindsEveryOneOfItsEntries)
{
    for (const OperatorDictEntry& entry : operatorDictionary) {
        std::u32string text(std::begin(entry.text), std::end(entry.text));
        // Short texts are filled up with zeros in the entry, and these are no part of the key.
        std::erase(text, 0);
        // Comparing addresses also shows up two entries with the same text and form, since the
        // lookup can return just one of them.
        EXPECT_EQ(findOperator(text, entry.form), &entry) << int(text[0]);
    }
}
