// From Word 97 documents to books: text, formatting, lists, tables, notes and pictures.
#include <gtest/gtest.h>

#include "core/text/string_convert.h"
#include "worddoc/word_files.h"

using namespace word_files;

namespace {

const Bytes kBold = modifier(0x0835, 1);
const Bytes kItalic = modifier(0x0836, 1);
const Bytes kInTable = modifier(0x2416, 1);

// Works for whatever can be built empty and appended to, here strings and Bytes. A count of zero
// or less gives an empty result.
template <class Text>
Text repeated(const Text& text, int count)
{
    Text all;
    while (count-- > 0)
        all += text;
    return all;
}

// The run is set before the paragraph is added, because the text takes the look that is current
// when it comes in.
std::string bodyOf(std::u16string_view text, const Bytes& paragraph = {}, const Bytes& run = {})
{
    return body(Word97File().run(run).paragraph(text, paragraph));
}

// -- text

TEST(WordText, ControlCharactersAndFields)
{
    // In a field, \x13 begins the code, \x14 the result and \x15 ends both; the result alone is
    // shown. In the nested case the PAGE field lies in the code of IF and vanishes with its 7,
    // while DATE lies in the result and leaves "now". Some literals are cut in two because a hex
    // escape would take a following 7 or b as one more digit.
    const std::pair<std::u16string, std::string> cases[] = {
        {u"one\rtwo\r", "<p>one</p><p>two</p>"},
        {u"a\t\t b\vc\r", "<p>a b<br/>c</p>"},
        {u"page \x13 PAGE \x14"
         u"7\x15.\r",
         "<p>page 7.</p>"},
        {u"\x13 IF \x13 PAGE \x14"
         u"7\x15 = 1 \x14then \x13 XE \x15\x13 DATE \x14now\x15\x15.\r",
         "<p>then now.</p>"},
        {u"non\x1Estop\x1Fping\u2027\r", "<p>non-stopping</p>"},
        {u"\x80\x81\xE9\uF041\uF061\uF0B7\r", "<p>€?éΑα•</p>"},
        {u"one\ftwo\r", "<p>one two</p>"},
        {u"a\x0E"
         u"b\r",
         "<p>a</p><p>b</p>"},
        {u"a\x07"
         u"b\x02\x01\r",
         "<p>a</p><p>b[?][pic]</p>"},
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(bodyOf(text), expected);
}

TEST(WordText, OfAnEquationWithoutAResultItsPlainTextIsShown)
{
    // These fields have no \x14, so there is no result to show. Of characters set over each other
    // the base remains, a fraction becomes a slash, and "\," is a comma that does not separate
    // arguments. XE is no equation and leaves nothing.
    const std::pair<std::u16string, std::string> cases[] = {
        {uR"( EQ \* jc2 \* "Font:MS Mincho" \* hps10 \o\ad(\s\up 9(かんじ),漢字))", "漢字"},
        {uR"(eq \o\ac(○,1))", "1"},
        {uR"( EQ \f(a\,b,\r(2,c)))", "a,b/2 c"},
        {u" XE (word)", ""},
    };
    for (const auto& [code, expected] : cases)
        EXPECT_EQ(bodyOf(u"(\x13" + code + u"\x15)\r"), "<p>(" + expected + ")</p>");
}

TEST(WordText, CuttingLinesChangesNoText)
{
    // The long texts offer different places for a cut: spaces, hyphens, none at all, and a space
    // right behind 76 letters. In the last one the x shifts the surrogate pairs by one unit, so a
    // cut after an even number of units would split an emoji.
    const std::u16string texts[] = {
        repeated<std::u16string>(u"word ", 60) + u"end",
        repeated<std::u16string>(u"well-known", 30),
        std::u16string(200, u'x'),
        std::u16string(76, u'x') + u" y",
        std::u16string(100, u'漢'),
        u"x" + repeated<std::u16string>(u"😀", 100),
    };
    for (const std::u16string& text : texts)
        for (const int alignment : {0, 1, 3}) {
            // The alignment changes the attributes of the paragraph, so the comparison begins
            // behind the first ">".
            const std::string shown = bodyOf(text + u"\r", modifier(0x2403, alignment));
            EXPECT_EQ(shown.substr(shown.find('>') + 1), utf8(utf16ToString32(text.c_str())) + "</p>");
        }
}

TEST(WordText, ASpaceThatBeginsARunAndFillsTheLineStays)
{
    // more() goes on in the paragraph that paragraph() began. The space is the first character of
    // the bold run and has to stay inside its tags.
    const auto file = Word97File().run().paragraph(std::u16string(75, u'x')).run(kBold).more(u" y\r");
    EXPECT_EQ(body(file), "<p>" + std::string(75, 'x') + "<b> y</b></p>");
}

TEST(WordText, ASpanHoldsAllTextOfOneLook)
{
    const std::u16string line(70, u'x');
    const std::string text(70, 'x');
    // The two runs differ in a modifier that has no effect on the output, so they have to share
    // one span. A size of 40 is shown as 200%.
    const auto file = Word97File()
                          .run(modifier(0x4A43, 40))
                          .paragraph(line + u" ")
                          .run(modifier(0x4A43, 40) + modifier(0x2A42, 2)) // in another colour, which no book shows
                          .more(line + u"\r");
    EXPECT_EQ(body(file), "<p><span style=\"font-size: 200%; \">" + text + " " + text + "</span></p>");
}

TEST(WordText, TheEndOfASectionEndsItsParagraph)
{
    // The first paragraph has no \r. If \f did not end it, "end" would run into the title and
    // become centred with it.
    EXPECT_EQ(body(Word97File().paragraph(u"end\f").paragraph(u"Title\r", modifier(0x2403, 1))),
              "<p>end</p><p style=\"text-align: center; \">Title</p>");
}

TEST(WordText, PiecesAreReadInTheirOrderAndNoFurther)
{
    // An entry has 8 bytes: two of flags, four for the place of the text in the file and two for a
    // modifier, which is 0 for none.
    const auto piece = [](size_t offset) { return le(0, 2) + le(offset, 4) + le(0, 2); };
    const size_t start = Word97File::kTextStart;
    Word97File file;
    file.more(u"\x6261"
              u"cd\r"); // "ab" as 8-bit text, and right behind it two-byte text
    // The positions 0, 2, 3 and 4 give pieces of two, one and one characters. The bit 0x40000000
    // marks 8-bit text, whose place is stored doubled. Unit 0 of the text is "ab", c lies at start
    // + 2 and d at start + 4, so the order is "ab", "d", "c". The \r belongs to no piece and must
    // not be read.
    const Bytes table =
        le(0, 4) + le(2, 4) + le(3, 4) + le(4, 4) + piece(0x40000000 + 2 * start) + piece(start + 4) + piece(start + 2);
    // Tag 1 brings a group of modifiers with a two-byte length, tag 2 the table of pieces with a
    // four-byte one. No piece refers to the bold group, so it has to be skipped without effect.
    file.complexPart = "\1" + le(3, 2) + kBold + "\2" + le(table.size(), 4) + table;
    EXPECT_EQ(body(file), "<p>abdc</p>");
}

// -- formatting

TEST(WordFormatting, Paragraphs)
{
    // Values outside the range come out at its bounds: an indent of 9000 as 40%, one of -720 as 0%
    // and a space of 5000 as 20px.
    const std::pair<Bytes, std::string> cases[] = {
        {modifier(0x2403, 2), "text-align: right; "},
        {modifier(0x2403, 3), "text-align: justify; text-indent: 1.3em; "},
        {modifier(0x840F, 500) + modifier(0x4610, 250), "text-align: left; margin-left: 15%; "},
        {modifier(0x840F, 9000), "text-align: left; margin-left: 40%; "},
        {modifier(0x840E, -720), "text-align: left; margin-right: 0%; "},
        {modifier(0xA413, 100) + modifier(0xA414, 5000), "text-align: left; margin-top: 12px; margin-bottom: 20px; "},
    };
    for (const auto& [modifiers, style] : cases)
        EXPECT_EQ(bodyOf(u"a\r", modifiers), "<p style=\"" + style + "\">a</p>");
}

TEST(WordFormatting, Characters)
{
    const auto sized = [](int percent, const std::string& text) {
        return "<span style=\"font-size: " + std::to_string(percent) + "%; \">" + text + "</span>";
    };
    // Modifiers apply in their order, so 0x2A33 takes away the bold before it but not the italic
    // behind it. Sizes are kept between 40% and 300%. The operand of 0xCA4A has its own length
    // byte in front, and its steps of 2 and -2 change the size by 10%. The last two modifiers hide
    // the text.
    const std::pair<Bytes, std::string> cases[] = {
        {kBold + kItalic, "<b><i>éÿя</i></b>"},
        {kBold + modifier(0x2A33, 0) + kItalic, "<i>éÿя</i>"},
        {modifier(0x083B, 1), "ÉŸЯ"},
        {modifier(0x083A, 1), sized(80, "ÉŸЯ")},
        {modifier(0x2A48, 1), sized(65, "éÿя")},
        {modifier(0x4A43, 300), sized(300, "éÿя")},
        {modifier(0x4A43, 0), sized(40, "éÿя")},
        {le(0xCA4A, 2) + "\2" + le(2, 2), sized(110, "éÿя")},
        {le(0xCA4A, 2) + "\2" + le(-2, 2), sized(90, "éÿя")},
        {modifier(0x083C, 1), ""},
        {modifier(0x0800, 1), ""},
    };
    // The parentheses are in plain runs, which shows that a look neither begins too early nor
    // outlasts its run.
    for (const auto& [modifiers, expected] : cases)
        EXPECT_EQ(body(Word97File().paragraph(u"(").run(modifiers).more(u"éÿя").run().more(u")\r")),
                  "<p>(" + expected + ")</p>");
}

TEST(WordFormatting, ASymbolTakesThePlaceOfAParenthesis)
{
    // The modifier names a font and a character. The parenthesis in the text merely holds the
    // place where that character is shown.
    const Bytes alpha = le(0x6A09, 2) + le(3, 2) + le(0xF061, 2);
    EXPECT_EQ(body(Word97File().run().paragraph(u"(").run(alpha).more(u"(").run().more(u")\r")), "<p>(α)</p>");
}

// Builds a count followed by the fonts, each behind a byte with its length. The name begins at
// byte 39 and ends with a two-byte zero, so at most 107 characters fit into that length: 39 + 2 *
// 107 + 2 = 255.
Bytes fontTable(const std::vector<std::u16string>& symbolFonts)
{
    Bytes table = le(symbolFonts.size(), 4);
    for (const std::u16string& name : symbolFonts) {
        const Bytes font = padded(le(0, 3) + "\2", 39) + twoByteText(name) + le(0, 2);
        table += le(font.size(), 1) + font;
    }
    return table;
}

TEST(WordFormatting, ASymbolIsThatOfItsFont)
{
    // The same character is asked for in three fonts. Symbol and Wingdings have their own signs
    // for it, while in "Letters" it stays the ü of code 0xFC.
    const auto symbol = [](int font) { return le(0x6A09, 2) + le(uint64_t(font), 2) + le(0xF0FC, 2); };
    Word97File file;
    file.table(0x112, fontTable({u"Symbol", u"Wingdings", u"Letters"}));
    file.run(symbol(0)).paragraph(u"(").run(symbol(1)).more(u"(").run(symbol(2)).more(u"(");
    // Here the font is set for the run instead, and the characters from 0xF000 on are those of
    // Wingdings. The x is an ordinary letter and stays one.
    file.run(modifier(0x4A4F, 1)).more(u"\uF0FC\uF020x\r");
    EXPECT_EQ(body(file), "<p>⎫✓ü✓ x</p>");
}

TEST(WordFormatting, ADropCapBeginsTheNextParagraph)
{
    Word97File file;
    // The single letter is a paragraph of its own with a frame modifier. It has to join "his"
    // without a break, without its large size and with the alignment of that paragraph.
    file.run(modifier(0x4A43, 100)).paragraph(u"T\r", modifier(0x442C, 0x31));
    file.run().paragraph(u"his\r", modifier(0x2403, 2)).paragraph(u"next\r");
    EXPECT_EQ(body(file), "<p style=\"text-align: right; \">This</p><p>next</p>");
}

TEST(WordFormatting, ARunGoesOnInTheNextParagraph)
{
    // No run() stands between the two paragraphs, so the italic reaches over the paragraph mark up
    // to the empty run() before "c".
    EXPECT_EQ(body(Word97File().run(kItalic).paragraph(u"a\r").paragraph(u"b").run().more(u"c\r")),
              "<p><i>a</i></p><p><i>b</i>c</p>");
}

TEST(WordFormatting, TheFirstRunMayBeginBeforeTheText)
{
    // The finished bytes are changed, so the start of the run and of the paragraph has to be
    // written over wherever it is stored. Both pages have 512 bytes, hence 4096 and 4608.
    Bytes file = Word97File().run(kBold).paragraph(u"a\r", modifier(0x2403, 1)).bytes();
    for (const size_t field : {24, 4096, 4608}) // in the header and in both pages
        put(file, kFirstStreamOffset + field, le(0x600, 4));
    EXPECT_EQ(body(file), "<p style=\"text-align: center; \"><b>a</b></p>");
}

// "abc" and "last" have been changed to "new", "a-mid-bc" and "last"; what is new lies behind the old text.
TEST(WordFormatting, AfterAFastSaveItFollowsTheText)
{
    Word97File file;
    file.run().paragraph(u"abc\r", modifier(0x2403, 2)).run(kItalic).paragraph(u"last\r");
    file.run().paragraph(u"new\r", modifier(0x2403, 1)).run(kBold).paragraph(u"-mid-\r");

    // A stretch of the stored text, counted in characters from its beginning, with the two-byte
    // modifier that its entry gets.
    struct Piece {
        size_t start;
        size_t length;
        int modifier;
    };
    // An even value is one short modifier: the operation lies in bits 1 to 7 and its operand in
    // the byte above. An odd value refers to a group, with its index above the lowest bit, so 1 is
    // group 0.
    constexpr int kItalicInWord6 = 86 << 1 | 1 << 8;
    constexpr int kFirstGroup = 1;
    // The stored text is "abc\r" at 0, "last\r" at 4, "new\r" at 9 and "-mid-\r" at 13. The pieces
    // therefore read "new\r", "a", "-mid-", "bc\r" and "last\r". The mark behind "-mid-" is left
    // out, so the second paragraph ends with the mark of "abc" and is aligned to the right like
    // it.
    const Piece pieces[] = {{9, 4, 0}, {0, 1, 0}, {13, 5, 0}, {1, 3, kItalicInWord6}, {4, 5, kFirstGroup}};
    size_t position = 0;
    // The table has one position more than pieces, 0, 4, 5, 10, 13 and 18 here, and the entries
    // follow behind all of them.
    Bytes positions = le(0, 4);
    Bytes entries;
    for (const Piece& piece : pieces) {
        positions += le(position += piece.length, 4);
        entries += le(0, 2) + le(Word97File::kTextStart + 2 * piece.start, 4) + le(uint64_t(piece.modifier), 2);
    }
    // The group is added to what "last" already has: its italic comes from its run, the bold and
    // the alignment from here.
    const Bytes group = kBold + modifier(0x2403, 2);
    file.complexPart =
        "\1" + le(group.size(), 2) + group + "\2" + le(positions.size() + entries.size(), 4) + positions + entries;
    EXPECT_EQ(body(file), R"(<p style="text-align: center; ">new</p>)"
                          R"(<p style="text-align: right; ">a<b>-mid-</b><i>bc</i></p>)"
                          R"(<p style="text-align: right; "><b><i>last</i></b></p>)");
}

// The kind is 1 for a paragraph style and 2 for a character style. It shares two bytes with the
// base, which therefore has 12 bits; 0xFFF stands for no base. A block is filled up to an even
// length, but its stored length does not count the filling.
Bytes styleDescription(int kind, uint16_t base, const std::vector<Bytes>& blocks)
{
    Bytes description =
        le(0, 2) + le(base << 4 | kind, 2) + le(blocks.size(), 2) + le(0, 4) + le(1, 2) + twoByteText(u"N") + le(0, 2);
    for (const Bytes& block : blocks)
        description += padded(le(block.size(), 2) + block, 2);
    return le(description.size(), 2) + description;
}

// A paragraph style has two blocks, and the first begins with the index of the style. Paragraphs
// name it by this index: the tests use 20 although that style may be the first in the sheet.
Bytes style(uint16_t index, uint16_t base, const Bytes& paragraph, const Bytes& character)
{
    return styleDescription(1, base, {le(index, 2) + paragraph, character});
}

// The header has 18 bytes behind its own length. The count has to match the descriptions that are
// passed in.
Bytes styleSheet(int count, const Bytes& styles)
{
    return padded(le(18, 2) + le(count, 2) + le(10, 2), 20) + styles;
}

TEST(WordFormatting, StylesInheritInAnyOrderButNotInACircle)
{
    // Style 20 comes before its base 21 and still gets its centring and bold. Styles 22 and 23 are
    // built on each other; the reader has to come to an end, and "c" is shown plain.
    const Bytes sheet = styleSheet(4, style(20, 21, {}, kItalic) + style(21, 0xFFF, modifier(0x2403, 1), kBold) +
                                          style(22, 23, {}, kBold) + style(23, 22, {}, kBold));
    Word97File file;
    // With the operand 0x81 the bold is the opposite of that of the style, so "b" loses the bold
    // that "a" has.
    file.table(0xA2, sheet).run().paragraph(u"a", {}, 20).run(modifier(0x0835, 0x81)).more(u"b\r");
    file.run().paragraph(u"c\r", {}, 22);
    EXPECT_EQ(body(file), "<p style=\"text-align: center; \"><b><i>a</i></b><i>b</i></p><p>c</p>");
}

TEST(WordFormatting, AStyleBuiltOnACharacterStyleKeepsItsOwnLook)
{
    // The paragraph style names the character style at place 0 as its base. It must not take the
    // bold from there, but its own centring and italic have to stay.
    const Bytes sheet = styleSheet(2, styleDescription(2, 0xFFF, {kBold}) + style(20, 0, modifier(0x2403, 1), kItalic));
    Word97File file;
    file.table(0xA2, sheet).run().paragraph(u"a\r", {}, 20);
    EXPECT_EQ(body(file), "<p style=\"text-align: center; \"><i>a</i></p>");
}

TEST(WordFormatting, ARunLooksLikeItsCharacterStyle)
{
    const auto characterStyle = [](uint16_t base, const Bytes& group) { return styleDescription(2, base, {group}); };
    Word97File file;
    file.table(0xA2, styleSheet(3, characterStyle(1, kBold) + characterStyle(0xFFF, kItalic) +
                                       characterStyle(2, kItalic))); // built on itself
    // The operand is the place of the style in the sheet. Style 0 is bold and gets italic from
    // style 1; "b" takes the bold away again. Style 2 gives "c" the same look as "b", so both
    // share one tag.
    file.run(modifier(0x4A30, 0)).paragraph(u"a").run(modifier(0x4A30, 0) + modifier(0x0835, 0)).more(u"b");
    file.run(modifier(0x4A30, 2)).more(u"c").run().more(u"d\r");
    EXPECT_EQ(body(file), "<p><b><i>a</i></b><i>bc</i>d</p>");
}

// -- lists

Bytes item(int list, int level)
{
    // Levels count from 0, but lists from 1, in the order of the overrides in the file.
    return modifier(0x260A, level) + modifier(0x460B, list);
}

// The row stores the boundaries of its cells, not their widths: {1000, 3000} becomes 0, 1000 and
// 4000, one more than there are cells. The stored length is one more than the bytes that follow
// it, 8 for the 7 bytes of this example.
Bytes rowEnd(const std::vector<int>& widths)
{
    Bytes definition = le(widths.size(), 1) + le(0, 2);
    int boundary = 0;
    for (const int width : widths)
        definition += le(boundary += width, 2);
    return kInTable + modifier(0x2417, 1) + le(0xD608, 2) + le(definition.size() + 1, 2) + definition;
}

// The number begins at 1, and the label follows a head of 28 bytes. Its length counts characters,
// so it may hold the character 0.
Bytes listLevel(int format, std::u16string_view text)
{
    return padded(le(1, 4) + le(uint64_t(format), 2), 28) + le(text.size(), 2) + twoByteText(text);
}

// List 1 counts from 1 on its first two levels and has bullets on the others; list 2 has only bullets.
// Lists 3 and 4 are list 1 with a change to its first level: bullets, and a start at 7.
Word97File fileWithLists()
{
    // In a label the character 1 is no digit but the place for the number of the second level,
    // just as the character 0 is for the first.
    const auto level = [](int format) { return listLevel(format, format == 23 ? u"\uF0B7" : u"\x1."); };
    Word97File file;
    const auto listOverride = [](int id, int changes) { return padded(le(id, 4), 12) + le(changes, 4); };
    // The four overrides have their changes one behind the other. The first eight bytes are those
    // of lists 1 and 2, which change nothing. List 3 has the flag 0x20 and brings a whole level;
    // list 4 has 0x10 and brings just the start 7.
    const Bytes changes = le(0, 8) + le(0, 4) + le(1, 4) + le(0x20, 4) + level(23) + le(0, 4) + le(7, 4) + le(0x10, 4);
    file.table(0x2EA,
               le(4, 4) + listOverride(71, 0) + listOverride(72, 0) + repeated(listOverride(71, 1), 2) + changes);
    // Ten levels follow the two lists: nine belong to list 71 and the last one to list 72, whose
    // final field says that it has a single level. The label of the first level needs its length
    // given, as it begins with a zero.
    file.table(0x2E2, le(2, 2) + padded(le(71, 4), 28) + padded(le(72, 4), 26) + le(1, 2),
               listLevel(0, std::u16string_view(u"\0.", 2)) + level(0) + repeated(level(23), 8));
    return file;
}

TEST(WordLists, NumbersGoOnBehindTextAndRestartBelowAnItem)
{
    Word97File file = fileWithLists();
    // The plain paragraph closes the list but not its count, so "c" is 2. The second level begins
    // again at 1 below it.
    file.paragraph(u"a\r", item(1, 0)).paragraph(u"b\r", item(1, 1)).paragraph(u"text\r");
    file.paragraph(u"c\r", item(1, 0)).paragraph(u"d\r", item(1, 1));
    EXPECT_EQ(body(file), R"(<ol><li value="1">a</li><li value="1">b</li></ol><p>text</p>)"
                          R"(<ol><li value="2">c</li><li value="1">d</li></ol>)");
}

TEST(WordLists, ADeeperLevelBeginsTheOnesAbove)
{
    // The item of the second level comes first and counts as if the level above had begun with 1,
    // so "b" is 2.
    EXPECT_EQ(body(fileWithLists().paragraph(u"a\r", item(1, 1)).paragraph(u"b\r", item(1, 0))),
              R"(<ol><li value="1">a</li><li value="2">b</li></ol>)");
}

TEST(WordLists, TheEndOfASectionTakesNoNumber)
{
    Word97File file = fileWithLists();
    // Both \f carry the list modifiers of an item, one alone and one in front of "b". If either
    // took a number, "b" would not be 2.
    file.paragraph(u"a\r", item(1, 0)).paragraph(u"\f", item(1, 0)).paragraph(u"\fb\r", item(1, 0));
    const std::string shown = body(file);
    EXPECT_NE(shown.find(R"(<li value="2">b</li>)"), shown.npos) << shown;
}

TEST(WordLists, BulletsAmongNumbers)
{
    Word97File file = fileWithLists();
    // "b", "c" and "d" come from two lists and different levels but are all bullets, so they share
    // one list. "d" asks for level 5 although list 2 has one level. The bullets leave the count of
    // the first level alone, and "e" is 2.
    file.paragraph(u"a\r", item(1, 0)).paragraph(u"b\r", item(1, 2)).paragraph(u"c\r", modifier(0x460B, 2));
    file.paragraph(u"d\r", item(2, 5)).paragraph(u"e\r", item(1, 0));
    EXPECT_EQ(body(file), R"(<ol><li value="1">a</li></ol><ul><li>b</li><li>c</li><li>d</li></ul>)"
                          R"(<ol><li value="2">e</li></ol>)");
}

TEST(WordLists, AnOverrideChangesALevel)
{
    EXPECT_EQ(body(fileWithLists().paragraph(u"a\r", item(3, 0)).paragraph(u"b\r", item(4, 0))),
              R"(<ul><li>a</li></ul><ol><li value="7">b</li></ol>)");
}

// Chapters "II.", items "(b)", a level without a mark, items "II.b", and sections "2.01".
Word97File fileWithLabels()
{
    constexpr int kTwoDigits = 22, kAllInDigits = 0x400;
    const auto text = [](std::u16string text) {
        // Lets labels be written readably: the digits 1, 2 and 5 become the characters 0, 1 and 4
        // that stand for the numbers of those levels. Such a label can therefore not hold these
        // digits as text.
        std::ranges::replace(text, u'1', u'\0');
        std::ranges::replace(text, u'2', u'\1');
        std::ranges::replace(text, u'5', u'\4');
        return text;
    };
    Word97File file;
    file.table(0x2EA, le(1, 4) + padded(le(71, 4), 16) + le(0, 4));
    // The nine levels are four of their own and five equal ones. The flag turns the numbers of
    // other levels in the label into digits too, so chapter II gives "2.01".
    file.table(0x2E2, le(1, 2) + padded(le(71, 4), 28),
               listLevel(1, text(u"1.")) + listLevel(4, text(u"(2)")) + listLevel(255, u"") +
                   listLevel(2, text(u"1.2")) + repeated(listLevel(kTwoDigits | kAllInDigits, text(u"1.5")), 5));
    return file;
}

TEST(WordLists, LabelsAreShownAsTheDocumentHasThem)
{
    Word97File file = fileWithLabels();
    // The paragraph with style 1 is a heading: it takes the number II but stays outside the list.
    // "d" repeats the current numbers of the first two levels, II and b, and the level of "plain"
    // has no label at all.
    file.paragraph(u"a\r", item(1, 0)).paragraph(u"Title\r", item(1, 0), 1).paragraph(u"b\r", item(1, 1));
    file.paragraph(u"c\r", item(1, 1)).paragraph(u"d\r", item(1, 3)).paragraph(u"e\r", item(1, 4));
    file.paragraph(u"plain\r", item(1, 2));
    const std::string heading = "margin-top: 14px; margin-bottom: 14px; ";
    EXPECT_EQ(body(file), "<ol type=\"labelled\"><li><p>I. a</p></li></ol><p style=\"text-align: left; " + heading +
                              "\">II. Title</p><ol type=\"labelled\"><li><p>(a) b</p></li><li><p>(b) c</p></li>"
                              "<li><p>II.b d</p></li><li><p>2.01 e</p></li></ol><p>plain</p>");
}

TEST(WordLists, InACellTheMarksAreText)
{
    Word97File file = fileWithLabels();
    // Inside a cell \r ends a paragraph and \a the cell. The numbers go on over the empty
    // paragraph, which has no label and leaves an empty line.
    file.paragraph(u"a\r", kInTable + item(1, 1)).paragraph(u"\r", kInTable).paragraph(u"b\a", kInTable + item(1, 1));
    file.paragraph(u"\a", rowEnd({100}));
    EXPECT_TRUE(body(file).ends_with("<td>(a) a<br/><br/>(b) b</td></tr></table></p>")) << body(file);
}

// -- tables

TEST(WordTables, RowsBetweenParagraphs)
{
    Word97File file = fileWithLists();
    file.paragraph(u"a\a", kInTable).paragraph(u"b\r", kInTable + item(2, 0)).paragraph(u"c\a", kInTable);
    // The columns get their shares from the first row, 1000 and 3000 of 4000; the equal widths of
    // the second row change nothing. The double \a makes an empty second cell.
    file.paragraph(u"\a", rowEnd({1000, 3000})).paragraph(u"d\a\a", kInTable).paragraph(u"\a", rowEnd({1, 1}));
    file.paragraph(u"after\r", modifier(0x2403, 1));
    EXPECT_EQ(body(file), R"(<p><table><col width="25%"/><col width="75%"/><tr><td>a</td><td>• b<br/>c</td></tr>)"
                          R"(<tr><td>d</td><td/></tr></table></p><p style="text-align: center; ">after</p>)");
}

TEST(WordTables, TheLastOf31CellsTakesTheRest)
{
    Word97File file;
    // Of 33 cells the first 30 stand alone, and the 31st holds the text of the last three.
    file.paragraph(repeated<std::u16string>(u"x\a", 33), kInTable).paragraph(u"\a", rowEnd(std::vector(33, 100)));
    EXPECT_TRUE(
        body(file).ends_with("<tr>" + repeated<std::string>("<td>x</td>", 30) + "<td>x x x</td></tr></table></p>"));
}

TEST(WordTables, ARowKeepsTheTextThatItsColumnsDoNotMatch)
{
    Word97File file;
    // Three cells meet two columns, so the last column takes "b" and "c". The next row has one
    // cell and is filled up with an empty one.
    file.paragraph(u"a\ab\ac\a", kInTable).paragraph(u"\a", rowEnd({100, 100}));
    file.paragraph(u"d\a", kInTable).paragraph(u"\a", rowEnd({100, 100}));
    EXPECT_TRUE(body(file).ends_with("<tr><td>a</td><td>b c</td></tr><tr><td>d</td><td/></tr></table></p>"));
}

TEST(WordTables, TheColumnsOfAWideRowLieBesideThePictures)
{
    // The modifiers of such a row lie in the data stream behind a two-byte length, and the row has
    // just their place. Four bytes in front make 4 the right place. The place 99999 is behind the
    // end of the data, so the cells have to be kept as paragraphs.
    const auto file = [](int place) {
        Word97File file;
        const Bytes columns = rowEnd({100, 100});
        file.data = le(0, 4) + le(columns.size(), 2) + columns;
        file.paragraph(u"a\ab\a", kInTable).paragraph(u"\a", modifier(0x6646, place)).paragraph(u"text\r");
        return file.paragraph(u"c\a", kInTable).paragraph(u"\a", rowEnd({100}));
    };
    const std::string end = R"(<p>text</p><p><table><col width="100%"/><tr><td>c</td></tr></table></p>)";
    EXPECT_TRUE(body(file(4)).ends_with("<tr><td>a</td><td>b</td></tr></table></p>" + end)) << body(file(4));
    EXPECT_EQ(body(file(99999)), "<p>a</p><p>b</p>" + end);
}

TEST(WordTables, ARowThatBeginsWithinAParagraphCutsNoWord)
{
    Word97File file;
    // "wo" has no paragraph mark, so the table begins in the middle of a word, which has to stay
    // whole.
    file.paragraph(u"wo").paragraph(u"rd\r", kInTable).paragraph(u"\a", rowEnd({100})).paragraph(u"text\r");
    EXPECT_EQ(body(file), "<p>word</p><p>text</p>");
}

TEST(WordTables, ARowThatAFastSaveEndsEarlyKeepsItsTextAndTheRowsBehindIt)
{
    Word97File file;
    file.paragraph(u"ab\a", kInTable).paragraph(u"\a", kInTable).paragraph(u"\a", rowEnd({1, 1})).paragraph(u"text\r");
    file.paragraph(u"c\a", kInTable).paragraph(u"\a", rowEnd({100}));
    const auto piece = [](size_t start, int modifierValue) {
        return le(0, 2) + le(Word97File::kTextStart + 2 * start, 4) + le(modifierValue, 2);
    };
    // The cuts at 3 and 4 put the second \a into a piece of its own, whose modifier is the group
    // with a row end. The row thus ends one mark before the end that the text has for it.
    const Bytes table = le(0, 4) + le(3, 4) + le(4, 4) + le(13, 4) + piece(0, 0) + piece(3, 1) + piece(4, 0);
    file.complexPart = "\1" + le(rowEnd({100}).size(), 2) + rowEnd({100}) + "\2" + le(table.size(), 4) + table;
    EXPECT_EQ(body(file), R"(<p>ab </p><p>text</p><p><table><col width="100%"/><tr><td>c</td></tr></table></p>)");
}

// -- notes

TEST(WordNotes, EndnotesAndTextBoxesFollowWithTheirFormatting)
{
    Word97File file;
    // The text is "a\2b\2c\2\r": the note marks stand at 1, 3 and 5, and 7 is its length. The
    // first belongs to the footnote, the others to endnotes. Only the endnotes are shown and
    // numbered.
    file.table(0xAA, le(1, 4) + le(7, 4) + le(0, 2)).table(0x20A, le(3, 4) + le(5, 4) + le(7, 4) + le(0, 4));
    file.run().paragraph(u"a\2b\2c\2\r");
    // The parts lie one behind the other in the text, so the formatting of the later ones has to
    // be found behind the footnote although that is left out.
    file.kind(1).run(kBold).paragraph(u"\2 foot\r");
    file.kind(5).run(kItalic).paragraph(u"\2 one\r").paragraph(u"\2 two").run().more(u"\r");
    file.table(0xA2, styleSheet(1, style(20, 0xFFF, {}, kBold)));
    file.kind(6).run().paragraph(u"box\r", {}, 20).kind(7).more(u" \r");
    const std::string rule = "<p>" + std::string(23, '-') + "</p>";
    EXPECT_EQ(body(file),
              "<p>ab[i]c[ii]</p>" + rule + "<p><i>[i] one</i></p><p><i>[ii] two</i></p>" + rule + "<p><b>box</b></p>");
}

// -- pictures

Bytes jpeg(char frameMarker = '\xC0')
{
    // The lengths in Bytes are needed because the literal holds zeros. It describes a picture of
    // one pixel with one component, and the filling spreads the file over several blocks.
    return Bytes("\xFF\xD8\xFF") + frameMarker + Bytes("\0\x08\x08\0\1\0\1\1", 8) + Bytes(5000, 'j') + "\xFF\xD9";
}

// The first 24 bytes end with the width and the height, so the bits stand at 24 and the colour
// type at 25. The header chunk ends at 33, which is where a palette can be put in.
Bytes png(char bits)
{
    return Bytes("\x89PNG\r\n\x1A\n\0\0\0\x0DIHDR\0\0\0\1\0\0\0\1", 24) + bits + le(2, 8) + le(0, 4) + "IEND" +
           le(0, 4);
}

// Builds a header of 68 bytes and two records. The reader has to step over the first by its
// length; in the second the image begins behind 17 bytes.
Bytes picture(uint16_t recordType, const Bytes& image, int twips = 1000)
{
    const Bytes records = le(0, 2) + le(0xF00B, 2) + le(600, 4) + Bytes(600, 0) + // longer than a block of the file
                          le(0, 2) + le(recordType, 2) + le(17 + image.size(), 4) + Bytes(17, 0) + image;
    Bytes header = padded(le(68 + records.size(), 4) + le(68, 2) + le(100, 2), 68);
    // Width and height are in twips, twentieths of a point, and are followed by their scales.
    put(header, 28, le(twips, 2) + le(twips, 2) + le(1000, 2) + le(1000, 2));
    return header + records;
}

Word97File fileWithPicture(const Bytes& data)
{
    Word97File file;
    file.data = data;
    // The character \1 marks the place of the picture, and the modifier of its run says where in
    // the data the picture begins.
    file.paragraph(u"before ").run(modifier(0x6A03, 0)).more(u"\1").run().more(u"after\r");
    return file;
}

TEST(WordPictures, WhatIsShown)
{
    // The length in the header claims almost 4 GB, far more than there is, so nothing but a mark
    // may come of it.
    Bytes endless = picture(0xF01E, png(8));
    put(endless, 0, le(0xFFFFFFF0, 4));
    // A mark replaces a JPEG with the frame marker C2, a PNG with 16 bits, a picture of 40 twips,
    // which is two points, and a record that holds neither kind of image.
    const std::pair<Bytes, std::string> cases[] = {
        {picture(0xF01D, jpeg()), "<img src=\"@blob#image0.jpg\"/>"},
        {picture(0xF01E, png(8)), "<img src=\"@blob#image0.png\"/>"},
        {picture(0xF01D, jpeg('\xC2')), "[pic]"},
        {picture(0xF01E, png(16)), "[pic]"},
        {picture(0xF01E, png(8), 40), "[pic]"},
        {picture(0xF01B, Bytes(100, 0)), "[pic]"},
        {endless, "[pic]"},
    };
    for (const auto& [data, expected] : cases)
        EXPECT_EQ(body(fileWithPicture(data)), "<p>before " + expected + "after</p>");
}

TEST(WordPictures, APngWithAPaletteOrFewGraysIsShown)
{
    const auto withPalette = [](char bits, char colourType, int paletteBytes) {
        // The palette goes in right behind the header chunk: a length with its high bytes first,
        // the name, and the colours with four more bytes for the checksum.
        Bytes image = png(bits);
        image[25] = colourType;
        if (paletteBytes > 0)
            image.insert(33, le(0, 3) + char(paletteBytes) + "PLTE" + Bytes(size_t(paletteBytes) + 4, 'p'));
        return image;
    };
    const std::string shown = "<img src=\"@blob#image0.png\"/>";
    // A colour takes three bytes, so 6 bytes are two colours, 30 are ten, which is more than one
    // bit can tell apart, and 7 are no whole number of them.
    const std::pair<Bytes, std::string> cases[] = {
        {withPalette(8, 3, 6), shown},
        {withPalette(1, 3, 30), shown}, // more colours than its bits can name
        {withPalette(2, 0, 0), shown},
        {withPalette(8, 3, 7), "[pic]"},
    };
    for (const auto& [image, expected] : cases)
        EXPECT_EQ(body(fileWithPicture(picture(0xF01E, image))), "<p>before " + expected + "after</p>");
}

TEST(WordPictures, AWindowsBitmapLeavesAMarkWhicheverOfItsBytesIsDamaged)
{
    // The header has 40 bytes. One pixel with one bit needs two colours of four bytes and a row
    // that is filled up to four, which are the 12 bytes at the end.
    const Bytes bitmap = le(40, 4) + le(1, 4) + le(1, 4) + le(1, 2) + le(1, 2) + Bytes(24, 0) + Bytes(12, 'c');
    // Records give their size in words of two bytes: 4 for the first with its 8 bytes, and 40 for
    // the second, whose 28 bytes and the 52 of the bitmap make 80.
    const Bytes metafile = le(0x00090001, 4) + le(0x0300, 2) + Bytes(12, 0) + le(4, 4) + le(0x0103, 2) + le(8, 2) +
                           le(40, 4) + le(0x0F43, 2) + Bytes(22, 0) + bitmap;
    Bytes data = picture(0, {}).substr(0, 68) + metafile;
    // The header was made for an empty picture, so its total length is written again, together
    // with the 8 that tells this kind of picture from the others.
    put(data, 0, le(data.size(), 4) + le(68, 2) + le(8, 2));
    for (size_t i = 67; i < data.size(); ++i) { // the first is padding
        Bytes damaged = data;
        // Flips all bits of one byte, so lengths, sizes and counts take wild values in turn. The
        // text around the picture has to survive each of them.
        damaged[i] = char(~damaged[i]);
        EXPECT_EQ(body(fileWithPicture(damaged)), "<p>before [pic]after</p>") << i;
    }
}

// Each one reaches up to the end of the data, with all that follow it inside.
TEST(WordPictures, PicturesInsideEachOtherDoNotGrowWithoutEnd)
{
    constexpr int kCount = 30;
    Word97File file;
    Bytes inside = Bytes(1 << 20, 'x');
    for (int i = 0; i < kCount; ++i)
        inside = picture(0xF01E, png(8) + inside);
    // A picture without content is as long as what stands before the next inner one, so picture i
    // begins at step * i.
    const size_t step = picture(0xF01E, png(8)).size();
    file.data = inside;
    file.paragraph(u"");
    for (int i = 0; i < kCount; ++i)
        file.run(modifier(0x6A03, int(step) * i)).more(u"\1");
    const std::string shown = body(file.more(u"\r"));
    // Taken separately, the 30 pictures would hold more than 30 MB from about one. The first has
    // to be shown, while the last is left as a mark.
    EXPECT_TRUE(shown.starts_with("<p><img src=\"@blob#image0.png\"/>"));
    EXPECT_TRUE(shown.ends_with("[pic]</p>"));
}

TEST(WordPictures, AnImageIsGatheredFromScatteredBlocks)
{
    const auto document = emptyDocument();
    // The image is compared byte for byte with the original, so a block that is missing or in the
    // wrong order would show.
    ASSERT_TRUE(importWordBinary(streamOf(fileWithPicture(picture(0xF01D, jpeg())).bytes(true)), *document));
    const LVStreamRef blob = document->openObjectStream(U"@blob#image0.jpg");
    ASSERT_TRUE(blob);
    Bytes stored(blob->GetLength(), 0);
    blob->ReadFully(stored.data(), uint32_t(stored.size()));
    EXPECT_EQ(stored, jpeg());
}

} // namespace
