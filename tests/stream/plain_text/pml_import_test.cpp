#include "stream/plain_text/pml_import.h"

#include <gtest/gtest.h>

#include <initializer_list>

#include "stream/plain_text/text_parser.h"
#include "stream/stream_tools.h"
#include "support/event_log.h"

namespace {

std::string import(std::initializer_list<const char*> lines)
{
    EventLog events;
    PmlImporter importer{TagWriter(events)};
    for (const char* line : lines)
        importer.importLine(String32(line));
    importer.finish();
    return events.text;
}

} // namespace

TEST(PmlImportTest, WritesWhatCommandsMean)
{
    struct {
        std::initializer_list<const char*> lines;
        const char* events;
    } cases[] = {
        {{"a \\ib\\i c", " \t", "d"}, "<p>[a ]<i>[b]</i>[ c]</p><p>[d]</p>"},
        {{"\\Ba", "b\\B c"}, "<p><b>[a]</b></p><p><b>[b]</b>[ c]</p>"},
        {{"\\ua\\ob\\uc\\od"},
         "<p><u>[a]<strikethrough>[b]</strikethrough></u><strikethrough>[c]</strikethrough>[d]</p>"},
        {{"\\c\\Bone\\B", "\\ctwo"},
         "<p style=\"text-align: center; text-indent: 0px; \"><b>[one]</b></p><p>[two]</p>"},
        {{"\\t\\rone", "\\r\\ttwo"}, "<p style=\"margin-left: 15%; text-align: right; \">[one]</p><p>[two]</p>"},
        {{"end\\pstart"}, "<p>[end]</p><section id=\"_section1\"><p>[start]</p></section>"},
        {{"\\xOne\\xtext", "\\X2Two\\X2", "\\x"},
         "<section id=\"_section1\"><title><p>[One]</p></title><p>[text]</p><title><p>[Two]</p></title></section>"
         "<section id=\"_section2\"><title></title></section>"},
        {{"see \\q=\"#n1\"this\\q."}, "<p>[see ]<a href=\"#n1\">[this]</a>[.]</p>"},
        {{"\\Q=\"n1\"a\\m=\"b.png\"c\\w=\"50%\"d"},
         "<p><a name=\"n1\"></a>[a]<img src=\"b.png\"></img/>[c]</p><hr></hr/><p>[d]</p>"},
        {{"\\C1=\"One\"a\\T=\"50%\"b\\vhidden \\icomment\\vc"}, "<p>[ab]<i>[c]</i></p>"},
        {{"\\a233\\a065\\a999\\U0416\\Uxyz\\-\\\\\\k\\"}, "<p>[éA\\a999Ж\\Uxyz\u00AD\\\\k\\]</p>"},
        {{"\\m=\"cut off", "\\Q", "\\C", "\\X", "\\a1"},
         "<p><img src=\"cut off\"></img/></p><title><p>[\\a1]</p></title>"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(import(c.lines), c.events);
}

TEST(PmlImportTest, TakesOverTextsFullOfCommands)
{
    std::string text;
    for (int i = 0; i < 25; ++i)
        text += "\\pcaf\xE9\n";
    EventLog events;
    LVTextParser parser(LVMemoryStreamFor(text.data(), uint32_t(text.size()), false, OpenRead), &events, false);
    parser.selectEncoding(U"windows-1251");
    EXPECT_TRUE(parser.parseDocument());
    EXPECT_NE(events.text.find("<section id=\"_section25\"><p>[café]</p></section></body>"), std::string::npos);
}
