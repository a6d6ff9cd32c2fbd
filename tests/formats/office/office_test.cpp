// DOCX, ODT, FB3 and RTF: small documents against the FictionBook that they become.
#include <gtest/gtest.h>

#include <functional>

#include "bench/support/book_viewer.h"
#include "dom/document.h"
#include "formats/fiction_book_builder.h"
#include "support/texts.h"
#include "support/zip_writer.h"

namespace {

// The length is given because the literal holds zero bytes. Without it the string would end at the
// first of them, after seven bytes.
const std::string kGif("GIF89a\1\0\1\0\x80\0\0\0\0\0\xFF\xFF\xFF!\xF9\4\0\0\0\0\0,\0\0\0\0\1\0\1\0\0\2\2D\1\0;", 43);

// Walks the tree depth first and appends to one string, so a text node ends the recursion and an
// element writes its tag, its children and its end in that order. Nothing is escaped: a "<" or a
// quote in the text would look like markup in the result.
void appendMarkup(const ldomNode& node, std::string& markup)
{
    if (node.isText())
        return void(markup += node.textView());
    const std::string name = utf8(node.elementName());
    // A box that the layout put in leaves no tags, but its children are still written, as if they
    // stood directly in the parent. This keeps the expected strings free of what rendering adds to
    // the tree.
    const bool isShown = !node.isInternalBox();
    if (isShown) {
        markup += "<" + name;
        // Attributes come in the order in which the node stores them, so the expected strings
        // depend on that order, as in a cell whose style stands before its colspan.
        for (int i = 0; i < node.attributeCount(); ++i)
            markup += " " + utf8(node.attributeNameAt(i)) + "='" + utf8(node.attributeValueAt(i)) + "'";
        markup += ">";
    }
    for (int i = 0; i < node.childCount(); ++i)
        appendMarkup(*node.childAt(i), markup);
    if (isShown)
        markup += "</>";
}

// One row of a table of cases: the name is printed when the comparison fails, since the cases of a
// test run in one loop and a line number would not tell them apart.
struct Case {
    const char* what;
    std::string source;
    std::string expected; // end tags are written "</>"
};

// Each test gets its own viewer, but the imports within a test share it. What is asked of the
// viewer after a loop therefore concerns the last case that was opened.
class Office : public testing::Test {
protected:
    // What the bodies hold, a "|" between them.
    std::string import(const std::string& bytes, DocFormat format)
    {
        // These are EXPECT and not ASSERT because an ASSERT can't be used in a function that
        // returns a value.
        EXPECT_TRUE(viewer.open(streamOf(bytes), U"book"));
        EXPECT_EQ(viewer.view.docFormat(), format);
        // The book is the first child of the root. The loop below starts at its child 1, so what
        // precedes the first body never gets into the result.
        const ldomNode* book = viewer.view.document()->rootElement()->childAt(0);
        std::string markup;
        for (int body = 1; body < book->childCount(); ++body) {
            // The separator goes before the second body and later ones. A document with one body
            // has none, and one with notes ends in "|<section id=...".
            markup += body > 1 ? "|" : "";
            for (int i = 0; i < book->childAt(body)->childCount(); ++i)
                appendMarkup(*book->childAt(body)->childAt(i), markup);
        }
        // Drawing the first page makes each import go through layout and painting too, so markup
        // that is right but can't be rendered fails here.
        EXPECT_TRUE(viewer.view.pageImageFor(0));
        return markup;
    }

    BookViewer viewer{400, 600, 20};
};

// The root is written into both the start and the end tag, so it must be a bare name without
// attributes. The prefixes used in these documents are declared nowhere, and the importers have to
// recognise the names without declarations.
std::string xml(const std::string& root, const std::string& content)
{
    return "<?xml version=\"1.0\" encoding=\"UTF-8\"?><" + root + ">" + content + "</" + root + ">";
}

// Only the last segment of the type is like the one in real packages, so the importer has to tell
// the kind of a relationship by that segment.
std::string relationship(const std::string& id, const std::string& type, const std::string& target)
{
    return "<Relationship Id='" + id + "' Type='http://schemas/relationships/" + type + "' Target='" + target + "'/>";
}

// Packs a whole DOCX around the given body, with the same styles, numbering and notes for each
// case. Targets are relative to the folder of the main part: "styles.xml" is word/styles.xml, and
// "../a.gif" is the a.gif at the top, which is why the pictures come out as href='a.gif'.
std::string docx(const std::string& body, const std::string& moreStyles = "")
{
    // The main part and the properties have unusual paths on purpose. They can be found only by
    // their content types, not by a fixed name such as word/document.xml.
    const std::string types =
        "<Override PartName='/word/main.xml' "
        "ContentType='application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml'/>"
        "<Override PartName='/core.xml' ContentType='application/vnd.openxmlformats-package.core-properties+xml'/>";
    // Titre is a heading by its name, not its id. Sub inherits from it, but its own outline level
    // 1, counted from 0, puts it one section deeper. Loud and Ring are based on each other:
    // following the chain must end, and text in Loud becomes both bold and italic. List carries no
    // level of its own, only the number 3 that leads to its definition.
    const std::string styles =
        "<w:style w:styleId='Titre'><w:name w:val='Heading 1'/></w:style>"
        "<w:style w:styleId='Sub'><w:basedOn w:val='Titre'/><w:pPr><w:outlineLvl w:val='1'/></w:pPr></w:style>"
        "<w:style w:styleId='Top'><w:name w:val='Title'/></w:style>"
        "<w:style w:styleId='Loud'><w:basedOn w:val='Ring'/><w:rPr><w:b/></w:rPr></w:style>"
        "<w:style w:styleId='Ring'><w:basedOn w:val='Loud'/><w:rPr><w:i/></w:rPr></w:style>"
        "<w:style w:styleId='Signs'><w:rPr><w:rFonts w:ascii='Wingdings'/></w:rPr></w:style>"
        "<w:style w:styleId='List'><w:pPr><w:numPr><w:numId w:val='3'/></w:numPr></w:pPr></w:style>";
    // Definition 0 starts at 3 and has bullets on its second level. Definition 1 has labels of its
    // own, where %9 names a level that isn't there and adds nothing. Definition 2 is only a link:
    // number 4 leads to it, from there to the style List, and through number 3 to definition 3.
    // There isLgl turns the upper number in "%1.%2" into a decimal, so under the second item,
    // "б)", the label is 2.01 and not б.01.
    const std::string numbering = "<w:abstractNum w:abstractNumId='0'><w:lvl w:ilvl='0'><w:start w:val='3'/><w:numFmt "
                                  "w:val='lowerRoman'/></w:lvl>"
                                  "<w:lvl w:ilvl='1'><w:numFmt w:val='bullet'/></w:lvl></w:abstractNum>"
                                  "<w:abstractNum w:abstractNumId='1'><w:lvl w:ilvl='0'><w:numFmt w:val='upperRoman'/>"
                                  "<w:lvlText w:val='Book %1'/></w:lvl><w:lvl w:ilvl='1'><w:numFmt w:val='decimal'/>"
                                  "<w:lvlText w:val='%1.%2%9'/></w:lvl></w:abstractNum>"
                                  "<w:num w:numId='1'><w:abstractNumId w:val='0'/></w:num>"
                                  "<w:num w:numId='2'><w:abstractNumId w:val='1'/></w:num>"
                                  "<w:abstractNum w:abstractNumId='2'><w:numStyleLink w:val='List'/></w:abstractNum>"
                                  "<w:abstractNum w:abstractNumId='3'><w:styleLink w:val='List'/><w:lvl w:ilvl='0'>"
                                  "<w:numFmt w:val='russianLower'/><w:lvlText w:val='%1)'/></w:lvl><w:lvl w:ilvl='1'>"
                                  "<w:numFmt w:val='decimalZero'/><w:isLgl/><w:lvlText w:val='%1.%2'/></w:lvl>"
                                  "</w:abstractNum><w:num w:numId='3'><w:abstractNumId w:val='3'/></w:num>"
                                  "<w:num w:numId='4'><w:abstractNumId w:val='2'/></w:num>";
    // Note 0 has no reference in the text and must not show up. Note 7 is shown as 1, as notes are
    // numbered by their order in the book and not by id.
    const std::string notes = "<w:footnote w:id='0'><w:p><w:r><w:t>separator</w:t></w:r></w:p></w:footnote>"
                              "<w:footnote w:id='7'><w:p><w:r><w:t>note</w:t></w:r></w:p></w:footnote>";
    return makeZip({
        {"[Content_Types].xml", xml("Types", types)},
        {"core.xml", xml("cp:coreProperties", "<dc:title>Tides</dc:title><dc:creator>Ann Lee</dc:creator>")},
        {"word/main.xml", xml("w:document", "<w:body>" + body + "</w:body>")},
        {"word/_rels/main.xml.rels",
         xml("Relationships",
             relationship("s", "styles", "styles.xml") + relationship("n", "numbering", "numbering.xml") +
                 relationship("f", "footnotes", "footnotes.xml") + relationship("i", "image", "../a.gif") +
                 relationship("h", "hyperlink", "https://e.org/"))},
        {"word/styles.xml", xml("w:styles", styles + moreStyles)},
        {"word/numbering.xml", xml("w:numbering", numbering)},
        {"word/footnotes.xml", xml("w:footnotes", notes)},
        {"a.gif", kGif},
    });
}

// The text goes in unescaped, so it must not hold "<" or "&". In the case "runs", b has bold and
// italic from Loud and loses the italic to its own w:i, so it has the same marks as the plain bold
// c and both share one strong element.
std::string run(const std::string& text, const std::string& properties = "")
{
    return "<w:r><w:rPr>" + properties + "</w:rPr><w:t>" + text + "</w:t></w:r>";
}

// The content isn't wrapped in a run, so links, fields, anchors and text boxes can stand directly
// in the paragraph. The properties keep the order given: one case puts the numbering before the
// style, and the result must still have both.
std::string paragraph(const std::string& content, const std::string& properties = "")
{
    return "<w:p><w:pPr>" + properties + "</w:pPr>" + content + "</w:p>";
}

// Packs an ODT whose styles come from two parts: the shared ones in styles.xml, to which a test
// can add, and those of the text itself in content.xml. The manifest is empty unless a test puts
// something in it.
std::string odt(const std::string& text, const std::string& manifest = "", const std::string& moreStyles = "")
{
    // L defines levels 1 and 3 only, so a list on level 2 comes out with bullets. Level 3 asks for
    // two levels to be displayed, but its format "(%3%)" names just the third, and the result is a
    // plain decimal list.
    const std::string styles = "<style:style style:name='Base' style:family='paragraph'><style:text-properties "
                               "fo:font-weight='bold'/></style:style>"
                               "<text:list-style style:name='L'><text:list-level-style-number text:level='1' "
                               "style:num-format='a'/><text:list-level-style-number text:level='3' "
                               "style:num-format='1' text:display-levels='2' loext:num-list-format='(%3%)'/>"
                               "</text:list-style>";
    // P has its parent in the other part, so bold comes from Base and the alignment from P itself.
    // T takes the bold away again, and its negative text position makes it a subscript. S names a
    // font face whose family is written in quotes of its own, which have to be removed before
    // Wingdings is recognised.
    const std::string own =
        "<style:font-face style:name='Signs1' svg:font-family=\"'Wingdings'\"/><style:style style:name='S' "
        "style:family='text'><style:text-properties style:font-name='Signs1'/></style:style>"
        "<style:style style:name='P' style:family='paragraph' "
        "style:parent-style-name='Base'><style:paragraph-properties fo:text-align='end'/></style:style>"
        "<style:style style:name='Far' style:family='paragraph'><style:paragraph-properties fo:margin-left='1cm' "
        "fo:text-indent='-0.5in'/><style:text-properties fo:font-variant='small-caps'/></style:style>"
        "<style:style style:name='T' style:family='text'><style:text-properties fo:font-weight='normal' "
        "style:text-position='-33% 58%'/></style:style>";
    return makeZip({
        {"mimetype", "application/vnd.oasis.opendocument.text"},
        {"META-INF/manifest.xml", xml("manifest:manifest", manifest)},
        {"meta.xml", xml("office:meta", "<dc:title>Tides</dc:title>")},
        {"styles.xml", xml("office:styles", styles + moreStyles)},
        {"content.xml",
         xml("office:document-content", own + "<office:body><office:text>" + text + "</office:text></office:body>")},
    });
}

// The marks and ids are made by the import, counted from 1, whatever the source used: DOCX note 7
// and the ODT mark "*" both become 1.
const std::string kNoteLink = "<a type='note' href='#_note_1'>1</>";
// It begins with "|" because the notes are in a body of their own after the text, and it repeats
// the number as a title.
const std::string kNote = "|<section id='_note_1'><title><p>1</></><p>note</></>";

} // namespace

// The helpers below build the fragments that several cases share. Each case is imported as a
// document of its own, so counters of lists and notes start afresh.
TEST_F(Office, Docx)
{
    // Items of number 1. In the case "lists", a gets 3 from the start value, b is a bullet inside
    // it, and c interrupts the list. The count survives the interruption: d opens a new list
    // element but has the value 4.
    const auto item = [](const char* text, const std::string& level) {
        return paragraph(run(text), "<w:numPr><w:ilvl w:val='" + level + "'/><w:numId w:val='1'/></w:numPr>");
    };
    // Items of number 2, whose labels are text. A heading moves the first level on and restarts
    // the second, so after I.1 and I.2 the next heading gives II.1. If the deeper level comes
    // first, the upper one counts as begun: a is I.1 and the heading after it is Book II. An empty
    // heading uses up a number, except where it only carries the end of a section: there B is
    // still Book III.
    const auto numbered = [](const std::string& text, const std::string& level, const std::string& properties) {
        return paragraph(run(text),
                         properties + "<w:numPr><w:ilvl w:val='" + level + "'/><w:numId w:val='2'/></w:numPr>");
    };
    const std::string heading = "<w:pStyle w:val='Titre'/>";
    // A cell holds one paragraph, even if it is empty, and an empty one becomes an empty-line. In
    // "spans", the cell with a bare vMerge disappears into the one above it with "restart", which
    // gets rowspan 2. A row with gridBefore 2 is filled up with one cell without a border, two
    // columns wide.
    const auto cell = [](const std::string& content, const std::string& properties) {
        return "<w:tc><w:tcPr>" + properties + "</w:tcPr>" + paragraph(content) + "</w:tc>";
    };
    // A field is begin, instruction, separate, result, end, and only the result is shown. The
    // switch \l "m" makes the link "#m", and the tip after \o is not taken for a target. A field
    // can stand within the instruction of another; its result x belongs to that instruction and
    // must not appear.
    const auto field = [](const std::string& type) { return "<w:r><w:fldChar w:fldCharType='" + type + "'/></w:r>"; };
    const std::string roman = "<ol style='list-style-type: lower-roman'>";
    // Indents are in twentieths of a point, and 400 of them make one em: 1000 gives 2.5em and 800
    // gives 2.0em. A left indent of 9000 would be 22.5em and is held at 8.0em. The hanging indent
    // of -2147483648 can't be negated in 32 bits, and must neither overflow nor reach the result.
    // For symbols, only the low byte counts in a typeface such as Wingdings, so U+F0FC and ü,
    // which is U+00FC, both give ✓, and a sign of an unknown font gives □.
    const Case cases[] = {
        {"runs",
         paragraph(run("a") + run(" ") + run("b", "<w:rStyle w:val='Loud'/><w:i w:val='0'/>") + run("c", "<w:b/>") +
                       run("x", "<w:vanish/>") + "<w:del>" + run("x") + "</w:del>",
                   "<w:tabs><w:tab/></w:tabs><w:rPr><w:u w:val='single'/></w:rPr>"),
         "<p>a <strong>bc</></>"},
        {"capitals", paragraph(run("Ab c", "<w:smallCaps/>") + run("d", "<w:caps/>")),
         "<p><span style='font-variant: small-caps'>Ab c</><span style='text-transform: uppercase'>d</></>"},
        {"symbols",
         paragraph("<w:r><w:sym w:font='Wingdings' w:char='F0E0'/><w:sym w:font='Symbol' w:char='0061'/><w:sym "
                   "w:font='Own' w:char='F061'/></w:r>"),
         "<p>→α□</>"},
        {"text typed in a typeface of symbols",
         paragraph(run("a\uF0B7", "<w:rFonts w:ascii='Symbol'/>") + run("\uF0FCü", "<w:rStyle w:val='Signs'/>") +
                   run("a", "<w:rStyle w:val='Signs'/><w:rFonts w:asciiTheme='minorHAnsi'/>") + run("\uF0B7")),
         "<p>α•✓✓a•</>"},
        {"separators of lines", paragraph(run("a\u2028b")), "<p>a<br></>b</>"},
        {"indents",
         paragraph(run("a"), "<w:ind w:left='1000' w:right='800'/>") +
             paragraph(run("b"), "<w:ind w:left='600' w:hanging='600'/>") +
             paragraph(run("c"), "<w:ind w:left='9000' w:firstLine='400' w:hanging='-2147483648'/>"),
         "<p style='margin-left: 2.5em; margin-right: 2.0em; text-indent: 0; '>a</><p style='margin-left: 1.5em; "
         "text-indent: -1.5em; "
         "'>b</><p style='margin-left: 8.0em; '>c</>"},
        {"the title", paragraph(run("A"), "<w:pStyle w:val='Top'/>"),
         "<p style='font-size: 150%; hyphens: none; '>A</>"},
        {"headings",
         paragraph(run("A"), "<w:pStyle w:val='Titre'/>") + paragraph(run("B"), "<w:pStyle w:val='Sub'/>") +
             paragraph(run("C"), "<w:pStyle w:val='Titre'/>"),
         "<section><title><p>A</></><section><title><p>B</></></></><section><title><p>C</></></>"},
        {"lists", item("a", "0") + item("b", "1") + paragraph(run("c")) + item("d", "0"),
         roman + "<li value='3'><p>a</><ul><li><p>b</></></></></><p>c</>" + roman + "<li value='4'><p>d</></></>"},
        {"numbered headings and labels",
         numbered("A", "0", heading) + numbered("a", "1", "") + numbered("b", "1", "") + numbered("", "0", heading) +
             numbered("c", "1", ""),
         "<section><title><p>Book I A</></><ol type='labelled'><li><p>I.1 a</></><li><p>I.2 b</></></></>"
         "<section><title><p>Book II </></><ol type='labelled'><li><p>II.1 c</></></></>"},
        {"a list that a style defines",
         paragraph(run("A"), "<w:numPr><w:numId w:val='4'/></w:numPr>") +
             paragraph(run("B"), "<w:numPr><w:numId w:val='4'/></w:numPr>") +
             paragraph(run("C"), "<w:numPr><w:ilvl w:val='1'/><w:numId w:val='4'/></w:numPr>"),
         "<ol type='labelled'><li><p>а) A</></><li><p>б) B</><ol type='labelled'><li><p>2.01 C</></></></></>"},
        {"a deeper level first, and the end of a section",
         numbered("a", "1", "") + numbered("A", "0", heading) + numbered("", "0", heading + "<w:sectPr/>") +
             numbered("B", "0", heading),
         "<ol type='labelled'><li><p>I.1 a</></></><section><title><p>Book II A</></></><section><title><p>Book III "
         "B</></></>"},
        {"spans",
         "<w:tbl><w:tr>" + cell(run("a"), "<w:gridSpan w:val='2'/>") + cell(run("b"), "<w:vMerge w:val='restart'/>") +
             "</w:tr><w:tr>" + cell(run("c"), "") + cell("", "") + cell("", "<w:vMerge/>") + "</w:tr></w:tbl>",
         "<table><tr><td colspan='2'><p>a</></><td "
         "rowspan='2'><p>b</></></><tr><td><p>c</></><td><empty-line></></></></>"},
        {"a table to fill in", "<w:tbl><w:tr>" + cell("", "") + "</w:tr></w:tbl>",
         "<table style='width: 100%; '><tr><td><empty-line></></></></>"},
        {"links",
         paragraph("<w:bookmarkStart w:name='m'/><w:hyperlink r:id='h'>" + run("a") + "</w:hyperlink>" +
                   field("begin") + "<w:r><w:instrText> HYPERLINK \\l \"m\" \\o \"tip\"</w:instrText></w:r>" +
                   field("separate") + run("b") + field("end") + run("c")),
         "<p><span id='m'></><a href='https://e.org/'>a</><a href='#m'>b</>c</>"},
        {"a text box, once",
         paragraph(run("a") + "<mc:Choice>" + run("x") + "</mc:Choice><w:txbxContent>" + paragraph(run("box")) +
                       "</w:txbxContent>" + run("b"),
                   "<w:jc w:val='right'/>"),
         "<p style='text-align: right; '>ab</><p>box</>"},
        {"a page break",
         paragraph(run("a") + "<w:r><w:br w:type='page'/></w:r>") + paragraph("") + paragraph("<a:blip r:embed='i'/>"),
         "<p>a </><p style='text-align: center; text-indent: 0; page-break-before: always; '><image "
         "href='a.gif'></></>"},
        {"empty lines that end a section",
         paragraph(run("a")) + paragraph("") + paragraph(run("b")) + paragraph("") +
             paragraph(run("A"), "<w:pStyle w:val='Titre'/>") + paragraph(run("c")) + paragraph(""),
         "<p>a</><empty-line></><p>b</><section><title><p>A</></><p>c</></>"},
        {"a page break before a table",
         paragraph("", "<w:pageBreakBefore/>") + "<w:tbl><w:tr>" + cell(run("a"), "") + "</w:tr></w:tbl>" +
             paragraph(run("b")),
         "<table style='page-break-before: always; '><tr><td><p>a</></></></><p>b</>"},
        {"a field within an instruction",
         paragraph(field("begin") + field("begin") + field("separate") + run("x") + field("end") + field("separate") +
                   run("a") + field("end")),
         "<p>a</>"},
        {"a number before the style",
         paragraph(run("a"), "<w:numPr><w:numId w:val='1'/></w:numPr><w:jc w:val='right'/><w:pStyle w:val='Loud'/>"),
         roman + "<li value='3'><p style='text-align: right; '><strong><emphasis>a</></></></></>"},
        {"a drop cap",
         paragraph(run("O"), "<w:framePr w:dropCap='drop'/>") + paragraph(run("nce")) + paragraph(run("b")),
         "<p>Once</><p>b</>"},
        {"a row that begins further in",
         "<w:tbl><w:tr>" + cell(run("a"), "") + cell(run("b"), "") + cell(run("c"), "") +
             "</w:tr><w:tr><w:trPr><w:gridBefore w:val='2'/></w:trPr>" + cell(run("d"), "") + "</w:tr></w:tbl>",
         "<table><tr><td><p>a</></><td><p>b</></><td><p>c</></></><tr><td style='border: none; padding: 0; ' "
         "colspan='2'><empty-line></></><td><p>d</></></></>"},
        {"empty paragraphs in cells",
         "<w:tbl><w:tr><w:tc>" + paragraph("") + paragraph(run("a")) + paragraph("") + "</w:tc></w:tr></w:tbl>",
         "<table><tr><td><p>\u00A0</><p>a</></></></>"},
        {"a floating picture, which takes the page break",
         paragraph("<wp:anchor><a:blip r:embed='i'/></wp:anchor>" + run("a"), "<w:pageBreakBefore/>") +
             paragraph("<wp:anchor><a:blip r:embed='i'/></wp:anchor>") + paragraph(run("b")),
         "<p style='page-break-before: always; text-align: center; text-indent: 0; '><image href='a.gif'></></>"
         "<p>a</><p style='text-align: center; text-indent: 0; '><image href='a.gif'></></><p>b</>"},
        {"notes", paragraph(run("a") + "<w:r><w:footnoteReference w:id='7'/></w:r>"),
         "<p>a" + kNoteLink + "</>" + kNote},
    };
    // Text boxes come after the paragraph that holds them, while a floating picture comes before
    // its text and takes the page break along. Empty paragraphs at the end of a section or a cell
    // are dropped; one at the start of a cell stays as a no-break space.
    for (const Case& c : cases)
        EXPECT_EQ(import(docx(c.source), DocFormatDocx), c.expected) << c.what;
    // The viewer still shows the last case, so "notes" has to stay at the end of the table. The
    // note must be placed on the page of its reference, not only exist in the markup.
    EXPECT_EQ(viewer.view.pages()[0].footnotes.size(), 1u);
    // Title and author are joined without a space, so one comparison checks both of them against
    // core.xml.
    EXPECT_EQ(utf8(viewer.view.bookTitle() + viewer.view.bookAuthors()), "TidesAnn Lee");
}

// An instruction can be as long as the file allows. The result has to stay far below the 100,000
// characters that went in, although a link is made from it.
TEST_F(Office, OnlyTheStartOfAFieldInstructionIsKept)
{
    // Begin, instruction and separate share one run, and there is no end. The run with "link"
    // after it is thus the result of a field that is still open when the document ends.
    const std::string field = "<w:r><w:fldChar w:fldCharType='begin'/><w:instrText>HYPERLINK " +
                              std::string(100'000, 'x') + "</w:instrText><w:fldChar w:fldCharType='separate'/></w:r>";
    EXPECT_LT(import(docx(paragraph(field + run("link"))), DocFormatDocx).size(), 5000u);
}

// The default style applies only where a paragraph names none. Loud isn't based on Normal, so b
// isn't aligned to the right; its italic comes from Ring.
TEST_F(Office, DocxParagraphsWithoutAStyleHaveTheDefaultOne)
{
    const std::string styles = "<w:style w:type='paragraph' w:default='1' w:styleId='Normal'><w:pPr><w:jc "
                               "w:val='right'/></w:pPr><w:rPr><w:i/></w:rPr></w:style>";
    EXPECT_EQ(
        import(docx(paragraph(run("a")) + paragraph(run("b"), "<w:pStyle w:val='Loud'/>"), styles), DocFormatDocx),
        "<p style='text-align: right; '><emphasis>a</></><p><strong><emphasis>b</></></>");
}

// The content type is given for the extension xml as a whole, so it fits every such part and can't
// single out the main one. The target begins with a slash and is counted from the top of the
// package. The package also has no styles, numbering or notes, and has to open without them.
TEST_F(Office, DocxFindsItsMainPartByTheRelationshipOfThePackage)
{
    const std::string type = "application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml";
    const std::string book = makeZip({
        {"[Content_Types].xml", xml("Types", "<Default Extension='xml' ContentType='" + type + "'/>")},
        {"_rels/.rels", xml("Relationships", relationship("o", "officeDocument", "/word/document.xml"))},
        {"word/document.xml", xml("w:document", "<w:body>" + paragraph(run("a")) + "</w:body>")},
    });
    EXPECT_EQ(import(book, DocFormatDocx), "<p>a</>");
}

// Covers the same ground as the DOCX cases, with styles looked up in both parts of the package.
// Comments and titles of pictures are left out of the text, and a text box moves behind its
// paragraph.
TEST_F(Office, Odt)
{
    // The start of a list on level 1 of L. Number formats that CSS knows become a style of the
    // list with a value on each item; others become written labels.
    const std::string alpha = "<ol style='list-style-type: lower-alpha'>";
    // 1cm is 28.35 points, or 1.4em at 20 points to the em. The indent of -0.5in would be -1.8em,
    // but is held at -1.4em so that the line doesn't begin outside the margin. The header of a
    // list has no mark but counts, so the item after it is 2. Items that hold nothing but a deeper
    // list produce no list of their own: after two of them d is still 2, while the count on level
    // 3 goes on from 1 to 2.
    const Case cases[] = {
        {"styles",
         "<text:p text:style-name='P'>a<text:s/><text:span "
         "text:style-name='T'>b</text:span><office:annotation><text:p>x</text:p></office:annotation></text:p>",
         "<p style='text-align: right; '><strong>a </><sub>b</></>"},
        {"text typed in a typeface of symbols", "<text:p>a<text:span text:style-name='S'>\uF0FC</text:span></text:p>",
         "<p>a✓</>"},
        {"capitals and indents", "<text:p text:style-name='Far'>aB</text:p>",
         "<p style='margin-left: 1.4em; text-indent: -1.4em; '><span style='font-variant: small-caps'>aB</></>"},
        {"lists",
         "<text:list "
         "text:style-name='L'><text:list-item><text:p>a</text:p><text:list><text:list-item><text:p>b</text:p></"
         "text:list-item></text:list><text:p>c</text:p></text:list-item></text:list>"
         "<text:h text:outline-level='2'>H</text:h><text:list text:style-name='L' "
         "text:continue-numbering='true'><text:list-item><text:p>d</text:p></text:list-item></text:list>",
         alpha + "<li value='1'><p>a</><ul><li><p>b</></></><p>c</></></><section><title><p>H</></>" + alpha +
             "<li value='2'><p>d</></></></>"},
        {"the header of a list",
         "<text:list text:style-name='L'><text:list-header><text:p>a</text:p><text:list><text:list-item><text:p>b"
         "</text:p></text:list-item></text:list></text:list-header><text:list-item><text:p>c</text:p></text:list-item>"
         "</text:list>",
         alpha + "<li style='list-style-type: none'><p>a</><ul><li><p>b</></></></><li value='2'><p>c</></></>"},
        {"a picture and its caption",
         "<text:p><draw:frame text:anchor-type='paragraph'><draw:text-box><text:p><draw:frame "
         "text:anchor-type='char'><draw:image xlink:href='p.png'/></draw:frame>a</text:p></draw:text-box></draw:frame>"
         "</text:p>",
         "<p style='text-align: center; text-indent: 0; '><image href='p.png'></></>"
         "<p style='text-align: center; text-indent: 0; '>a</>"},
        {"a deeper list that goes on",
         "<text:list "
         "text:style-name='L'><text:list-item><text:list><text:list-item><text:list><text:list-item><text:p>a</"
         "text:p></text:list-item></text:list></text:list-item>"
         "</text:list></text:list-item></text:list><text:p>b</text:p><text:list text:style-name='L' "
         "text:continue-list='x'><text:list-item><text:list><text:list-item><text:list><text:list-item><text:p>c</"
         "text:p></text:list-item></text:list></text:list-item>"
         "</text:list></text:list-item><text:list-item><text:p>d</text:p></text:list-item></text:list>",
         "<ol style='list-style-type: decimal'><li value='1'><p>a</></></><p>b</><ol style='list-style-type: decimal'>"
         "<li value='2'><p>c</></></>" +
             alpha + "<li value='2'><p>d</></></>"},
        {"tables",
         "<table:table><table:table-row><table:table-cell "
         "table:number-columns-spanned='2'><text:p>a</text:p></table:table-cell><table:covered-table-cell/></"
         "table:table-row></table:table>",
         "<table><tr><td colspan='2'><p>a</></></></>"},
        {"frames",
         "<text:p>a<draw:frame><draw:image "
         "xlink:href='p.png'/><svg:title>x</svg:title></draw:frame><draw:frame><draw:text-box><text:p>box</text:p></"
         "draw:text-box></draw:frame>b</text:p>",
         "<p>a<image href='p.png'></>b</><p>box</>"},
        {"notes",
         "<text:p>a<text:note><text:note-citation>*</text:note-citation><text:note-body><text:p>note</text:p></"
         "text:note-body></text:note></text:p>",
         "<p>a" + kNoteLink + "</>" + kNote},
    };
    for (const Case& c : cases)
        EXPECT_EQ(import(odt(c.source), DocFormatOdt), c.expected) << c.what;

    // The entry in the manifest alone makes the book count as protected, though its parts could be
    // read. The reader must be told this reason rather than get a general failure.
    EXPECT_FALSE(viewer.open(streamOf(odt("", "<manifest:encryption-data/>")), U"book"));
    EXPECT_EQ(utf8(viewer.failure), "This book has copy protection and can't be opened.");
}

// A heading without a level is on level 1. Plain takes its heading out of the numbering, so P has
// no number and A is Day 1. B displays two levels and gets 1.a, without the prefix that belongs to
// level 1 alone. In the list only the first paragraph of an item carries the label, and the count
// begins at 4.
TEST_F(Office, OdtNumbersItsHeadingsAndLabelsItsLists)
{
    const std::string styles =
        "<style:style style:name='Plain' style:family='paragraph' style:list-style-name=''/>"
        "<text:outline-style><text:outline-level-style text:level='1' style:num-format='1' style:num-prefix='Day '/>"
        "<text:outline-level-style text:level='2' style:num-format='a' text:display-levels='2'/></text:outline-style>"
        "<text:list-style style:name='M'><text:list-level-style-number text:level='1' style:num-format='1' "
        "style:num-prefix='No. ' text:start-value='4'/></text:list-style>";
    const std::string text =
        "<text:h text:style-name='Plain'>P</text:h><text:h>A</text:h><text:h text:outline-level='2'>B</text:h>"
        "<text:list "
        "text:style-name='M'><text:list-item><text:p>a</text:p><text:p>b</text:p></text:list-item></text:list>";
    EXPECT_EQ(import(odt(text, "", styles), DocFormatOdt),
              "<section><title><p>P</></></><section><title><p>Day 1 A</></><section><title><p>1.a B</></>"
              "<ol type='labelled'><li><p>No. 4 a</><p>b</></></></></>");
}

// The parts are found by content type and by relationship. The image i is resolved from the folder
// of the body, which gives fb3/a.gif.
TEST_F(Office, Fb3)
{
    const std::string book = makeZip({
        {"[Content_Types].xml",
         xml("Types", "<Override PartName='/fb3/body.xml' ContentType='application/fb3-body+xml'/><Override "
                      "PartName='/d.xml' ContentType='application/fb3-description+xml'/>")},
        {"_rels/.rels", xml("Relationships", relationship("t", "thumbnail", "fb3/a.gif"))},
        {"d.xml",
         xml("fb3-description", "<title><main>Tides</main></title><sequence "
                                "number='2'><title><main>Sea</main></title></sequence><fb3-relations>"
                                "<subject link='translator'><title><main>Bo</main></title></subject><subject "
                                "link='author'><title><main>Ann Lee</main></title></subject></fb3-relations>")},
        {"fb3/body.xml",
         xml("fb3-body", "<section><poem><stanza><p><em>a</em><note href='n'>*</note></p></stanza></poem><p><img "
                         "src='i'/></p></section><notes><notebody id='n'><p>note</p></notebody></notes>")},
        {"fb3/_rels/body.xml.rels", xml("Relationships", relationship("i", "image", "a.gif"))},
        {"fb3/a.gif", kGif},
    });
    // Unlike in DOCX and ODT, the note keeps its id and its mark "*". The paragraph within the
    // stanza has become a verse line.
    EXPECT_EQ(import(book, DocFormatFb3),
              "<section><poem><stanza><v><emphasis>a</><a type='note' href='#n'>*</></></></><p><image "
              "href='fb3/a.gif'></></></>|<section id='n'><p>note</></>");
    // The translator stands before the author in the description and must not be taken for one.
    // The title within the sequence belongs to the series, not to the book.
    EXPECT_EQ(utf8(viewer.view.bookTitle() + viewer.view.bookAuthors() + viewer.view.bookSeries()),
              "TidesAnn LeeSea #2");
    // The cover comes from the thumbnail relationship of the package, as the description names no
    // picture.
    EXPECT_TRUE(viewer.view.getCoverImageSource());
}

TEST_F(Office, Rtf)
{
    const std::string head =
        R"({\rtf1\ansi\ansicpg1251{\fonttbl{\f0 Times;}{\f1\fcharset128 Mincho;}{\f2\fcharset2 Symbol;}{\f3\fcharset78 Osaka;}{\f4\fcharset89 Geneva CY;}}{\stylesheet{\s1\outlinelevel0 H;}{\s2 Title;}}{\info{\upr{\title T?des}{\*\ud{\title Tides}}}{\operator x}})";
    const Case cases[] = {
        {"marks", R"(a {\b b\i c\b0 d}e{\v x}{\*\unknown x}{\header x\par}\par)",
         "<p>a <strong>b<emphasis>c</></><emphasis>d</>e</>"},
        {"characters", R"(\'e0{\f1 \'82\'a0}\u8212?\uc2\u-10179??\u-8704\'3f\'3f\emdash\{\par)", "<p>аあ—😀—{</>"},
        {"characters of the Macintosh", R"({\f3 \'82\'a0}{\f4 \'df\'e0}\par)", "<p>あяа</>"},
        {"line separators of the Macintosh", R"(a\uc0\u8232 b\u8233 c)", "<p>a<br></>b<br></>c</>"},
        {"text typed in a typeface of symbols", R"({\f2 a\'b7\u-3913?}a)", "<p>α••a</>"},
        {"substitutes", R"(\u8212\emdash a\u8212\b b\b0\u97\par ?)", "<p>—a—<strong>b</>a</><p>?</>"},
        {"stars", R"({\b0\*\cs7 a}{\*\cs7 b}{\*\unknown x})", "<p>ab</>"},
        {"a drop cap", R"({\pard\dropcapli2\dropcapt1 O\par}\pard nce\par b)", "<p>Once</><p>b</>"},
        {"headings", R"(\s1 A\par\pard\qr b\par)", "<section><title><p>A</></><p style='text-align: right; '>b</></>"},
        {"the title", R"(\s2 A\par)", "<p style='font-size: 150%; hyphens: none; '>A</>"},
        {"tables", R"(\trowd\intbl a\par b\cell\cell\row\intbl c\cell\row\pard d)",
         "<table><tr><td><p>a</><p>b</></><td><empty-line></></></><tr><td><p>c</></></></><p>d</>"},
        {"empty paragraphs in cells", R"(\trowd\intbl\par a\par b\cell c\par\par d\par\cell\row)",
         "<table><tr><td><p>\u00A0</><p>a</><p>b</></><td><p>c</><p>\u00A0</><p>d</></></></>"},
        {"merged cells",
         R"(\trowd\cellx1000\clvmgf\cellx3000\intbl a\cell b\cell\row)"
         R"(\trowd\clmgf\cellx500\clmrg\cellx990\clvmrg\cellx3000\intbl c\cell\cell\cell\row)"
         R"(\trowd\cellx500\cellx3000\intbl d\cell e\cell\row)",
         "<table><tr><td colspan='2'><p>a</></><td rowspan='2'><p>b</></></><tr><td colspan='2'><p>c</></></>"
         "<tr><td><p>d</></><td colspan='2'><p>e</></></></>"},
        {"fields", R"({\field{\*\fldinst{HYPERLINK "https://e.org/"}}{\fldrslt a}}b)",
         "<p><a href='https://e.org/'>a</>b</>"},
        {"symbols", R"({\field{\*\fldinst SYMBOL 252 \\f "Wingdings" \\s 10}{\fldrslt}}b)", "<p>✓b</>"},
        {"pictures", R"({\*\shppict{\pict\pngblip\bin3 }\{}}{\nonshppict{\pict\jpegblip 00}}{\pict\wmetafile8 00})",
         "<p style='text-align: center; text-indent: 0; '><image href='@blob#image1'></></>"},
        {"a text box, once",
         R"(a{\shp{\*\shpinst{\sp{\sn x}{\sv 0}}{\shptxt\pard box\par}}{\shprslt{\*\do{\dptxbxtext box\par}}}}b\par)"
         R"({\*\do{\dptxbxtext old\par}}c)",
         "<p>ab</><p>box</><p>old</><p>c</>"},
        {"a floating picture, once",
         R"({\shp{\*\shpinst{\sp{\sn fillBlip}{\sv{\pict\pngblip 00}}}{\sp{\sn pib}{\sv{\pict\pngblip 00}}}})"
         R"({\shprslt{\pict\pngblip 00}}}a)",
         "<p style='text-align: center; text-indent: 0; '><image href='@blob#image1'></></><p>a</>"},
        {"list items in cells",
         R"(\intbl a\cell{\listtext\pard\u-3913?\tab}b\cell\row{\listtext 1.\tab}\pard c{\deleted x})",
         "<table><tr><td><p>a</></><td><ul><li><p>b</></></></></></><ol style='list-style-type: decimal'><li "
         "value='1'><p>c</></></>"},
        {"a number in a font of symbols", R"({\listtext{\f2 1)\tab}}a\par{\listtext{\f2 \'a7\tab}}b)",
         "<ol style='list-style-type: decimal'><li value='1'><p>a</></></><ul><li><p>b</></></>"},
        {"nested lists", R"({\listtext\bullet\tab}\pard a\par{\listtext 2.1\tab}\pard\ilvl1 b\par\pard c)",
         "<ul><li><p>a</><ol type='labelled'><li><p>2.1 b</></></></></><p>c</>"},
        {"a list of its own within another",
         R"({\listtext 1.\tab}\pard\li700\ilvl1 a\par{\listtext -\tab}\pard\li900 b\par{\listtext 2.\tab}\pard\li700\ilvl1 c\par)",
         "<ol style='list-style-type: decimal'><li value='1'><p>a</><ul><li><p>b</></></></><li "
         "value='2'><p>c</></></>"},
        {"notes", R"(a{\super\chftn{\*\footnote\pard{\chftn} note}}b)", "<p>a" + kNoteLink + "b</>" + kNote},
        {"a note on a note", R"(a{\footnote b{\footnote c}})",
         "<p>a" + kNoteLink +
             "</>|<section id='_note_1'><title><p>1</></><p>b<a type='note' href='#_note_2'>2</></></>"
             "<section id='_note_2'><title><p>2</></><p>c</></>"},
        {"wild", std::string(5000, '{') + R"(a\bin2000000000 x)", "<p>a</>"},
    };
    // Shapes, pictures and titles are often stored twice, for newer and older readers, and one
    // copy has to be chosen. The kind of a list is read from its written mark: "1." is a number, a
    // bullet sign gives ul, and "2.1" stays as a label. The last case leaves thousands of groups
    // open and announces more binary data than there is.
    for (const Case& c : cases)
        EXPECT_EQ(import(head + c.source + "}", DocFormatRtf), c.expected) << c.what;
    // The head is the same in each case, so the title can be read from whichever was opened last.
    EXPECT_EQ(utf8(viewer.view.bookTitle()), "Tides");

    import(R"({\rtf1\ansicpg1251\deff0{\fonttbl{\f0\fcharset0 Times;}}{\info{\title \'df}}a})", DocFormatRtf);
    // The font has charset 0, but the byte 0xDF in the title is read by the code page 1251 of the
    // document and gives Я.
    EXPECT_EQ(utf8(viewer.view.bookTitle()), "Я");
}

// The letter is the two bytes 82 A0 in code page 932. If a long text is decoded in pieces, no cut
// may fall between the two.
TEST_F(Office, ALongTextInRtfKeepsItsTwoByteCharacters)
{
    // With the x in front, the first byte of each pair is at an odd offset, both in the file and
    // in the text. A block of even length would therefore end in the middle of a pair.
    std::string bytes = "{\\rtf1\\ansicpg932 x";
    std::string text = "x";
    for (int i = 0; i < 50'000; ++i) {
        bytes += "\x82\xA0";
        text += "あ";
    }
    // The text has to be found in one stretch, so a single damaged letter or a break between
    // paragraphs is enough to fail.
    EXPECT_NE(import(bytes + "}", DocFormatRtf).find(text), std::string::npos);
}

// A count of repetitions below one must be treated as one. Taken literally, it would drop the cell
// together with its text.
TEST_F(Office, CellsRepeatedLessThanOnceKeepTheirText)
{
    const std::string cell = "<table:table-cell table:number-columns-repeated='-2147483648'><text:p>one</text:p>"
                             "</table:table-cell>";
    const std::string table = "<table:table><table:table-row>" + cell + "</table:table-row></table:table>";
    EXPECT_NE(import(odt(table), DocFormatOdt).find("one"), std::string::npos);
}

// Three ways to end up with nothing: a paragraph that is never closed, an empty text, and a font
// table that is never closed and so swallows "lost" as the name of a font. Opening has to fail
// rather than show a book without content.
TEST_F(Office, ADocumentOfWhichNothingIsLeftSaysSo)
{
    for (const std::string& bytes : {docx("<w:p>"), odt(""), std::string(R"({\rtf1{\fonttbl lost})")})
        EXPECT_FALSE(viewer.open(streamOf(bytes), U"book"));
}

// None of the 3000 tables is closed, and the text is in the innermost cell. However the import
// limits the depth, it may give up tables but not the text.
TEST_F(Office, TablesNestedWithoutEndKeepTheirText)
{
    std::string tables;
    for (int i = 0; i < 3000; ++i)
        tables += "<w:tbl><w:tr><w:tc>";
    EXPECT_NE(import(docx(tables + paragraph(run("deep"))), DocFormatDocx).find("deep"), std::string::npos);
}

// Notes are held back to the end of the book, paragraphs only until the next one.
TEST(FictionBookBuilder, ADocumentIsCutOnlyWhereTooMuchIsHeldBack)
{
    // Adds up the text that the builder passes on, without keeping it. The sum is 64-bit, while
    // the length of a single piece is an int.
    struct Counter : LVXMLParserCallback {
        void OnTextData(const Char32*, int length, uint32_t) override { count += uint64_t(length); }
        uint64_t count = 0;
    };
    const std::u32string text(1'000'000, 'x');
    // Both rounds send 80 texts of a million characters. As paragraphs they are released one after
    // another, and all 80 million arrive. As notes they would have to wait together until the end,
    // which is too much, so some are lost.
    for (const bool isNote : {false, true}) {
        Counter counter;
        FictionBookBuilder builder(counter);
        builder.addNoteReference(U"n");
        for (int i = 0; i < 80; ++i) {
            if (isNote)
                builder.beginNote(U"n");
            builder.addText(text, 0);
            builder.endParagraph({});
            if (isNote)
                builder.endNote();
        }
        builder.finish();
        // The comparison is >= and not ==, because the mark of the reference can be counted as
        // text as well.
        EXPECT_EQ(counter.count >= 80 * text.size(), !isNote);
    }
}

// Tags, names and marks take memory even without text, so they have to be charged to the budget.
// Otherwise a document of nothing but line breaks could grow without limit.
TEST(FictionBookBuilder, WhatHasNoTextIsHeldBackWithinTheBudgetToo)
{
    struct Counter : LVXMLParserCallback {
        // The comma expression counts the tag and returns null, so the builder gets no node back
        // and has to work without one.
        ldomNode* OnTagOpen(const Char32*, const Char32*) override { return ++count, nullptr; }
        int count = 0;
    };
    const String32 longName(std::u32string(10'000, 'x').c_str());
    // Each addition leads to at least one tag of its own. The anchor is also charged for its long
    // name, and the change between marked and plain text keeps the pieces from being joined. The
    // last one keeps its counter between calls, so each reference has a new id and can't share an
    // entry.
    const std::function<void(FictionBookBuilder&)> additions[] = {
        [&](FictionBookBuilder& builder) { builder.addAnchor(longName); },
        [&](FictionBookBuilder& builder) { builder.addLineBreak(); },
        [&](FictionBookBuilder& builder) { builder.addText(U"x", MarkBold | MarkItalic), builder.addText(U"y", 0); },
        [&, i = 0](FictionBookBuilder& builder) mutable { builder.addNoteReference(String32::fromInt(++i)); },
    };
    for (const auto& add : additions) {
        Counter counter;
        BookBudget budget;
        // All but a million bytes are used up beforehand, so the limit is reached with little
        // data.
        budget.take(BookBudget::kBytes - 1'000'000);
        FictionBookBuilder builder(counter, budget);
        builder.addText(U"x", 0);
        // No paragraph is ended in this loop, so nothing can be passed on early and everything
        // waits in the builder until finish.
        for (int i = 0; i < 10'000; ++i)
            add(builder);
        builder.finish();
        // If nothing were dropped, 10,000 additions would open at least 10,000 tags. Fewer than
        // 8000 shows that the budget has stopped them.
        EXPECT_LT(counter.count, 8000);
    }
}

// The counterpart of the test above: ordinary content in very small portions must not be charged
// so much that a real book loses text.
TEST(FictionBookBuilder, WordsInPiecesAndCellsOfALetterTakeLittleOfTheBudget)
{
    struct Counter : LVXMLParserCallback {
        void OnTextData(const Char32*, int length, uint32_t) override { count += length; }
        int count = 0;
    };
    constexpr int kCells = 2000;
    constexpr int kPieces = 20'000;
    Counter counter;
    BookBudget budget;
    // A million bytes remain for 22,000 letters, about 45 for each. A fixed charge of 500 bytes
    // for a cell would use up everything on the 2000 cells alone.
    budget.take(BookBudget::kBytes - 1'000'000);
    FictionBookBuilder builder(counter, budget);
    builder.beginTable();
    for (int i = 0; i < kCells; ++i) {
        builder.beginCell();
        builder.addText(U"x", 0);
        builder.endCell({});
    }
    builder.beginCell();
    // All pieces have the same marks, so they can be joined into one run. Charged as separate
    // runs, they would soon exceed what is left.
    for (int i = 0; i < kPieces; ++i)
        builder.addText(U"x", MarkBold | MarkItalic);
    builder.endCell({});
    builder.endTable();
    builder.finish();
    // The count has to be exact: 2000 + 20,000 letters, with none dropped.
    EXPECT_EQ(counter.count, kCells + kPieces);
}
