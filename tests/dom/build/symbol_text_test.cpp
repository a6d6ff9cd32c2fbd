/*
 * Builds small styled books and compares their text, to show when letters in a symbol typeface are
 * replaced by the characters they stand for. What counts is the typeface in force at each text,
 * whether it comes from an attribute, a class or an outer element.
 */
#include "dom/build/symbol_text.h"

#include <gtest/gtest.h>

#include "support/styled_document.h"
#include "support/texts.h"

TEST(SymbolText, TextsInMissingTypefacesOfSymbolsShowWhatIsMeant)
{
    // In the second case the inner Times span keeps its b between a changed a and c. In the fourth
    // Times comes first, so the letter stays.
    const std::pair<const char*, const char*> cases[] = {
        {"<span style='font-family: Wingdings; mso-char-type: symbol'><b>\u00FC</b></span>\u00FC", "✓\u00FC"},
        {"<i class='s'>\u00B7a\u00A0<span style='font-family: Times'>b</span>c</i>", "•α\u00A0bχ"},
        {"<font face='symbol'>\u00A3</font><font face='Wingdings'>\u0178<font face='Arial'>a</font></font>", "≤•a"},
        {"<span style='font-family: Times, Symbol'>a</span>", "a"},
        {"<font face='Symbol'>'A@•…</font><font face='Symbol'>α-helix·</font>", "∋Α≅•…α-helix·"},
    };
    for (const auto& [markup, expected] : cases) {
        const StyledDocument book(std::string("<style>.s { font-family: Symbol, serif }</style><p id='p'>") + markup);
        EXPECT_EQ(utf8(book.byId("p")->textContent()), expected) << markup;
    }
}

TEST(SymbolText, TheStylesOfABookAreNoText)
{
    const StyledDocument book("<style>p { color: red }</style><body id='b' style='font-family: Symbol'><p>a");
    EXPECT_EQ(utf8(book.byId("b")->textContent()), "p { color: red }α");
}

TEST(SymbolText, ABookMayBringATypefaceOfThatName)
{
    const StyledDocument book("<style>@font-face { font-family: Symbol; src: url(s.ttf) }</style><p id='p' "
                              "style='font-family: Symbol'>a");
    EXPECT_EQ(utf8(book.byId("p")->textContent()), "a");
}
