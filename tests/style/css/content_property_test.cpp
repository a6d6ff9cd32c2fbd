/*
 * Runs values of the content property through parsing, resolving and display, and compares the
 * text that an element would show. generatedText() takes this whole path with a new style, while
 * the tests of length and of missing ends call the parser alone and look at where its cursor
 * stops.
 */
#include "style/css/content_property.h"

#include <gtest/gtest.h>

#include "style/language/text_language.h"
#include "style/style_record.h"
#include "support/parsed_document.h"
#include "support/texts.h"

namespace {

// Gives the element a style with this content and returns what it shows.
std::string generatedText(ldomNode* element, const std::string& value, Display display = Display::Inline)
{
    const StyleRef style(new StyleRecord);
    style->display = display;
    // The parser refuses a value without an end, so a semicolon is added.
    const std::string declaration = value + ";";
    const char* cursor = declaration.c_str();
    EXPECT_TRUE(parseContentProperty(cursor, style->content)) << value;
    resolveContentProperty(*style, element);
    element->assignStyle(style);
    return utf8(element->getContentPropertyText());
}

} // namespace

TEST(ContentProperty, GivesTheTextOfItsItems)
{
    const auto document = parseXml("<p id='p' title='T'/>");
    ldomNode* paragraph = document->elementById(U"p");
    // The pseudo-element shows the text, but attr() has to find the title on the paragraph around
    // it.
    paragraph->addPseudoElementChild(true);
    // A blank after a hexadecimal escape belongs to it: "\41 B" gives AB, while "\41B" is the
    // single code 41B. Codes that are no character become replacement characters, and none empties
    // the whole value wherever it stands.
    const std::pair<const char*, const char*> cases[] = {
        {R"("Chapter " attr( title ) '"')", "Chapter T\""},
        {R"("\41 B" "\41B" "\000041 B" "\0\110000")", "ABЛA B��"},
        {"'§\\'\\\r\na\\\nb'", "§'ab"},
        {"' a   b '", " a b "},
        {"counter(x) url(a;b.png) attr(gone) attr() 'X'", "⬦X"},
        {"'a' NONE", ""},
        {"'' 'b'", "b"},
    };
    for (const auto& [value, text] : cases)
        EXPECT_EQ(generatedText(paragraph->firstChildNode(), value), text) << value;
}

TEST(ContentProperty, KeepsNoMoreThanItShows)
{
    const std::string text = "open-quote '" + std::string(1'000'000, 'x') + "' 'y' 'z';";
    const char* cursor = text.data();
    String32 content;
    ASSERT_TRUE(parseContentProperty(cursor, content));
    EXPECT_LT(content.length(), 10'100);
    EXPECT_EQ(*cursor, ';');
}

TEST(ContentProperty, NeedsAnEnd)
{
    for (const char* text : {"'a'", "'a;", "attr(a;", "'a\\"}) {
        const char* cursor = text;
        String32 content;
        EXPECT_FALSE(parseContentProperty(cursor, content)) << text;
        EXPECT_EQ(cursor, text);
    }
}

TEST(ContentProperty, QuotesNestOnlyInDisplayedElements)
{
    const auto document = parseXml("<p><q id='q'/></p>");
    ldomNode* q = document->elementById(U"q");
    TextLanguageManager::setMainLanguage(U"en");
    // The nesting depth is shared between elements and would otherwise carry over from earlier
    // tests.
    TextLanguageManager::resetQuoteNesting();
    EXPECT_EQ(generatedText(q, "open-quote 'Q'"), "“\u2060Q");
    // If this counted, the next quote would be at the third level instead of the second.
    generatedText(q, "open-quote", Display::None);
    EXPECT_EQ(generatedText(q, "open-quote no-close-quote close-quote"), "‘\u2060\u2060”");
}
