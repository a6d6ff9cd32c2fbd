/*
 * Reads the description of FB2 books and checks the plain text made from it. Small helpers wrap a
 * piece of XML into a whole book, which is parsed and handed to one reading function at a time.
 * The cases centre on untidy input: empty elements, spaces around values, missing parts of names
 * and long lists.
 */
#include "dom/fb2_metadata.h"

#include <gtest/gtest.h>

#include "support/parsed_document.h"
#include "support/texts.h"

namespace {

std::unique_ptr<ldomDocument> bookWith(const std::string& description)
{
    return parseXml("<FictionBook><description>" + description + "</description><body/></FictionBook>");
}

std::unique_ptr<ldomDocument> bookWithTitleInfo(const std::string& content)
{
    return bookWith("<title-info>" + content + "</title-info>");
}

// Writes all three name elements even for empty strings, so the tests cover names that are present
// but empty.
std::string person(const std::string& role, const std::string& first, const std::string& middle,
                   const std::string& last)
{
    return "<" + role + "><first-name>" + first + "</first-name><middle-name>" + middle + "</middle-name><last-name>" +
           last + "</last-name></" + role + ">";
}

} // namespace

TEST(Fb2Metadata, ReadsTitleLanguageGenresAndSeries)
{
    const auto book =
        bookWithTitleInfo("<genre>sf</genre><genre/><genre> prose </genre><book-title> Война </book-title>"
                          "<lang>ru</lang><sequence name=' Saga ' number='3'/>");
    int number = -1;
    EXPECT_EQ(utf8(readFb2Title(book.get())), "Война");
    EXPECT_EQ(utf8(readFb2Language(book.get())), "ru");
    // The empty genre is skipped and the spaces around the last one are cut off, leaving one genre
    // per line.
    EXPECT_EQ(utf8(readFb2Genres(book.get())), "sf\nprose");
    EXPECT_EQ(utf8(readFb2Series(book.get(), number)), "Saga");
    EXPECT_EQ(number, 3);

    // A series without a name does not count. Its number is not stored either: the variable keeps
    // the 3 from the call before instead of taking the 9.
    EXPECT_EQ(utf8(readFb2Series(bookWithTitleInfo("<sequence number='9'/>").get(), number)), "");
    EXPECT_EQ(number, 3);
}

TEST(Fb2Metadata, JoinsTheNamesOfAuthors)
{
    const auto book =
        bookWithTitleInfo(person("author", "Лев", "Николаевич", "Толстой") + person("author", "", "", "") +
                          person("author", "Mark", "", "Twain") + person("author", "", "", "Homer"));
    // An empty delimiter is filled in by the call with a comma and a space; one that is already
    // set, as below, is used as it is.
    String32 delimiter;
    // The flag cuts the middle name to its initial. The author without names is left out along
    // with its delimiter, and a missing middle name leaves no double space.
    EXPECT_EQ(utf8(readFb2Authors(book.get(), delimiter, true)), "Лев Н. Толстой, Mark Twain, Homer");
    EXPECT_EQ(utf8(delimiter), ", ");
    delimiter = U"|";
    EXPECT_EQ(utf8(readFb2Authors(book.get(), delimiter, false)), "Лев Николаевич Толстой|Mark Twain|Homer");
}

TEST(Fb2Metadata, ListsSixteenAtMost)
{
    std::string genres;
    for (char name = 'a'; name <= 'z'; ++name)
        genres += std::string("<genre>") + name + "</genre>";
    // The genres run from a to z, and the 16th letter is p.
    EXPECT_EQ(readFb2Genres(bookWithTitleInfo(genres).get()).lastChar(), U'p');
}

TEST(Fb2Metadata, DescribesTheBookInParagraphs)
{
    // Empty parts leave no heading behind. One translator stands on the line of the heading, while
    // two get a plural heading and a line each. The order of the output is fixed: the ISBN comes
    // before the book name and the author before the id, although the XML has them the other way
    // round.
    const std::pair<std::string, std::string> cases[] = {
        {"", ""},
        {"<publish-info><city>Oslo</city></publish-info>", "Publication:\nOslo"},
        {"<title-info>" + person("translator", "A", "", "B") + "</title-info>", "Translator: A B"},
        {"<title-info><annotation><p>About.</p></annotation>" + person("translator", "A", "B", "C") +
             person("translator", "D", "", "") +
             "</title-info><document-info><program-used>ed</program-used><id>7</id>" + person("author", "E", "", "F") +
             "</document-info><publish-info><book-name>Name</book-name><publisher>House</publisher><city>Oslo</city>"
             "<isbn>123</isbn></publish-info>",
         "About.\n\nTranslators:\nA B C\nD\n\nPublication:\nHouse, Oslo\n123\nName\n\n"
         "Document:\nAuthor: E F\nId: 7\nApplication: ed"},
    };
    for (const auto& [description, text] : cases)
        EXPECT_EQ(utf8(readFb2DescriptionText(bookWith(description).get())), text);
}
