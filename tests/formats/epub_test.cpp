/*
 * Zips small EPUB books together from strings, opens them and checks text, contents, metadata and
 * fonts. A test changes the fields of an Epub, and bytes() then puts them into the package file
 * and the archive, so changes made after that call do not reach the book already opened. The tests
 * at the end leave books aside and give style sheets straight to addFontFaces.
 */
#include "core/doc_properties.h"
#include "formats/book_parts.h"
#include "formats/epub/epub_import.h"
#include "opened_book.h"
#include "style/css/font_face_rules.h"
#include "support/shared_files.h"
#include "support/zip_writer.h"

namespace {

using Numbers = std::vector<int>;

const std::string kDeclaration = R"(<?xml version="1.0" encoding="utf-8"?>)";

// The title in the head is there to be noticed: it would show up in the visible text if a head
// were taken for content.
std::string page(const std::string& body)
{
    return kDeclaration + "<html><head><title>unseen</title></head><body>" + body + "</body></html>";
}

// The href is relative to the package file and percent-encoded, as in a real manifest. `more`
// takes further attributes, such as a fallback or properties.
std::string item(const std::string& id, const std::string& href, const std::string& type = "application/xhtml+xml",
                 const std::string& more = "")
{
    return "<opf:item id='" + id + "' href='" + href + "' media-type='" + type + "' " + more + "/>";
}

// A valid book of two parts, from which each test departs by a field or two. The second part is
// stored as "Text/Part Two.xhtml" but named "text/part%20two.xhtml", so each use of it also tries
// decoding and a difference in case. Both parts have an element with the id "same", so a link
// resolved in the wrong part gives another page.
struct Epub {
    std::string metadata = "<dc:title>Title</dc:title>";
    std::string manifest = item("one", "text/one.xhtml") + item("two", "text/part%20two.xhtml");
    std::string spine = "<opf:itemref idref='one'/><opf:itemref idref='two'/>";
    std::vector<ZipMember> files = {
        {"OPS/text/one.xhtml", page("<p id='same'>First <a href='part%20two.xhtml#same'>on</a></p>")},
        {"OPS/Text/Part Two.xhtml", page("<p>Second</p><p id='same' style='page-break-before: always'>Third</p>")},
    };

    std::string bytes() const
    {
        // The mimetype goes first in the archive. The container names two packages, and the second
        // does not exist, so the first one has to be taken.
        std::vector<ZipMember> members = {
            {"mimetype", "application/epub+zip", 0},
            {"META-INF/container.xml", "<container><rootfiles><rootfile full-path='OPS/book.opf'/>"
                                       "<rootfile full-path='other.opf'/></rootfiles></container>"},
            {"OPS/book.opf", kDeclaration + "<opf:package unique-identifier='uid'><opf:metadata>" + metadata +
                                 "</opf:metadata><opf:manifest>" + manifest + "</opf:manifest><opf:spine>" + spine +
                                 "</opf:spine></opf:package>"},
        };
        members.insert(members.end(), files.begin(), files.end());
        return makeZip(members);
    }

    // Declares one file as encrypted without changing its bytes. The path counts from the root of
    // the archive, not from the package. Call it once for a book, since each call adds another
    // file of the same name.
    void encrypt(const std::string& path, const std::string& algorithm)
    {
        files.push_back({"META-INF/encryption.xml", "<encryption><EncryptedData><EncryptionMethod Algorithm='" +
                                                        algorithm + "'/><CipherData><CipherReference URI='" + path +
                                                        "'/></CipherData></EncryptedData></encryption>"});
    }
};

// Its elements are styled before the book's language reaches them.
TEST(EpubBook, HasTheQuotationMarksOfItsLanguage)
{
    Epub epub;
    epub.metadata += "<dc:language>de</dc:language>";
    epub.files[0].content = page("<p><q>a <q>b</q></q></p>");
    OpenedBook book(epub.bytes());
    std::string marks;
    book.view.document()->rootElement()->visitElements([&](ldomNode* element) {
        if (element->nameId() == ElementId::pseudoElem)
            marks += utf8(element->getContentPropertyText());
    });
    // German marks: „ and ‚ open, ‘ and “ close. The word joiner stands on the inner side of each,
    // behind an opening mark and before a closing one, so that no line breaks between a mark and
    // its text.
    EXPECT_EQ(marks, "„\u2060‚\u2060\u2060‘\u2060“");
}

TEST(EpubBook, JoinsItsPartsWithLinksBetweenThem)
{
    OpenedBook book(Epub().bytes());
    ASSERT_TRUE(book.isOpen);
    EXPECT_EQ(book.visibleText(), "First on\nSecond\nThird\n");
    // "same" exists on page 0 as well; page 2 shows that the link was followed into the second
    // part, behind its page break.
    EXPECT_EQ(book.linkedPages(), Numbers{2});
    // Without a list of contents each part gives one entry with no title.
    EXPECT_EQ(book.contents(), "@0 @1");
}

TEST(EpubBook, TellsWhatItIs)
{
    Epub epub;
    // Line breaks and spaces in the title shrink to single spaces, and the second title is
    // ignored. Of the two collections Best is a set, so Saga gives the series. Its position comes
    // before the element it refines, which means that the two can be matched only after both are
    // read.
    epub.metadata = "<dc:title>\n Tom &amp;\n Jerry </dc:title><dc:title>Second title</dc:title>"
                    "<dc:creator>A</dc:creator><dc:creator>Б</dc:creator><dc:language>ru</dc:language>"
                    "<dc:description>About</dc:description><dc:subject>x</dc:subject><dc:subject>y</dc:subject>"
                    "<meta property='belongs-to-collection' id='s'>Best</meta>"
                    "<meta property='collection-type' refines='#s'>set</meta>"
                    "<meta property='group-position' refines='#c'>3</meta>"
                    "<meta property='belongs-to-collection' id='c'>Saga</meta><meta name='cover' content='pic'/>";
    epub.manifest += item("pic", "../cover.gif", "image/gif");
    OpenedBook book(epub.bytes());
    EXPECT_EQ(book.property(DocProperty::kTitle), "Tom & Jerry");
    EXPECT_EQ(book.property(DocProperty::kAuthors), "A, Б");
    EXPECT_EQ(book.property(DocProperty::kLanguage), "ru");
    EXPECT_EQ(book.property(DocProperty::kDescription), "About");
    EXPECT_EQ(book.property(DocProperty::kKeywords), "x\ny");
    // "../cover.gif" counts from OPS/ and so lands in the root. Just the path is reported; the
    // archive has no such file.
    EXPECT_EQ(book.property(DocProperty::kCoverFile), "cover.gif");
    EXPECT_EQ(utf8(book.view.bookSeries()), "Saga #3");
}

TEST(EpubBook, TakesContentsAndPagesFromTheNavigationDocumentElseFromTheNcx)
{
    Epub epub;
    epub.manifest += item("ncx", "toc.ncx", "application/x-dtbncx+xml");
    epub.files.push_back({"OPS/toc.ncx",
                          "<ncx><docTitle><text>no</text></docTitle><navMap><navPoint><navLabel><text>Old</text>"
                          "</navLabel><content src='text/one.xhtml'/><navPoint><navLabel><text>Inner</text></navLabel>"
                          "<content src='text/part%20two.xhtml#same'/></navPoint></navPoint></navMap><pageList>"
                          "<pageTarget><navLabel><text>7</text></navLabel><content src='text/one.xhtml'/></pageTarget>"
                          "</pageList></ncx>"});
    OpenedBook older(epub.bytes());
    // The title of the NCX itself is not an entry. Inner is nested under Old and leads to "same"
    // in the second part, on page 2.
    EXPECT_EQ(older.contents(), "Old@0 [Inner@2]");
    ASSERT_EQ(older.view.document()->pageMap()->itemCount(), 1);
    EXPECT_EQ(utf8(older.view.document()->pageMap()->itemAt(0)->label()), "7");

    // The NCX stays in the book, so the result below shows which of the two wins. The properties
    // are a list of words, and "nav" is not the first.
    epub.manifest += item("nav", "nav/nav.xhtml", "application/xhtml+xml", "properties='scripted nav'");
    epub.files.push_back(
        {"OPS/nav/nav.xhtml",
         page("<nav epub:type='landmarks'><ol><li><a href='../text/one.xhtml'>no</a></li></ol></nav>"
              "<nav epub:type='toc'><h1>Contents</h1><ol><li><a href='../text/one.xhtml'><b>I</b>: One</a></li>"
              "<li><a href='gone.xhtml'>Gone</a></li><li><span>Heading</span><ol>"
              "<li><a href='../text/part%20two.xhtml#same'>Three</a></li>"
              "<li><a href='../text/part%20two.xhtml#lost'>Two</a></li></ol></li></ol></nav>"
              "<nav epub:type='page-list'><ol><li><a href='../text/one.xhtml#same'>iv</a></li></ol></nav>")});
    OpenedBook newer(epub.bytes());
    // The landmarks are no contents, and the entry for the missing file is dropped. Heading has no
    // link and takes the page of its first child. The lost anchor falls back to the start of its
    // part, page 1. Links count from nav/, and the title is joined across the bold element.
    EXPECT_EQ(newer.contents(), "I: One@0 Heading@2 [Three@2 Two@1]");
    ASSERT_EQ(newer.view.document()->pageMap()->itemCount(), 1);
    EXPECT_EQ(utf8(newer.view.document()->pageMap()->itemAt(0)->label()), "iv");
}

TEST(EpubBook, ShowsEveryKindOfItemOnceAndPassesOverMissingOnes)
{
    Epub epub;
    // The PDF cannot be shown and hands over to h.html. The item named loop has itself as
    // fallback, and following it must come to an end.
    epub.manifest += item("gif", "a%20b.gif", "image/gif") + item("svg", "svg/s.svg", "image/svg+xml") +
                     item("pdf", "x.pdf", "application/pdf", "fallback='html'") + item("html", "h.html", "text/html") +
                     item("loop", "y.pdf", "application/pdf", "fallback='loop'") + item("gone", "gone.xhtml") +
                     item("bare", "bare.xhtml");
    epub.spine = "";
    // gone has no file, unknown has no manifest entry, and one is listed twice but shown once. The
    // itemref elements have no prefix here, unlike those of the default spine.
    for (const std::string id : {"gif", "svg", "pdf", "loop", "gone", "unknown", "bare", "one", "one"})
        epub.spine += "<itemref idref='" + id + "'/>";
    epub.files.push_back({"OPS/a b.gif", kSmallGif});
    epub.files.push_back({"OPS/svg/s.svg", "<svg><text>no</text><image xlink:href='../a b.gif'/></svg>"});
    // Loose HTML: capital tags, paragraphs without a body and text behind its end. It is still
    // read through to "goes on".
    epub.files.push_back({"OPS/h.html", "<TITLE>no</TITLE><P>Loose<BR>page</P></BODY><p>goes on"});
    epub.files.push_back(
        {"OPS/bare.xhtml", kDeclaration + "<html><head><title>no</title></head><p>No body</p></html>"});
    OpenedBook book(epub.bytes());
    EXPECT_EQ(book.visibleText(), "Loose\npage\ngoes on\nNo body\nFirst on\n");
    // The same picture twice, once as an item of its own and once through the SVG, whose text is
    // not shown.
    EXPECT_EQ(book.pictureWidths(), (Numbers{3, 3}));
}

TEST(EpubBook, IsRefusedWithoutAnyPart)
{
    Epub epub;
    epub.files.clear();
    // The package lists two parts, but neither is in the archive. The second archive has a page
    // but no container that would lead to it.
    EXPECT_FALSE(OpenedBook(epub.bytes()).isOpen);
    EXPECT_FALSE(OpenedBook(makeZip({{"mimetype", "application/epub+zip\n"}, {"a.html", page("text")}})).isOpen);
}

TEST(EpubBook, WithProtectedTextSaysSo)
{
    Epub epub;
    // One protected part is enough for the notice to replace the whole text: the second part is
    // readable and is still not shown. The metadata is read as usual.
    epub.encrypt("OPS/text/one.xhtml", "http://www.w3.org/2001/04/xmlenc#aes128-cbc");
    OpenedBook book(epub.bytes());
    EXPECT_TRUE(book.isOpen);
    EXPECT_EQ(book.visibleText(), "Title\nThis book is protected, and its text cannot be shown.\n");
    EXPECT_EQ(book.property(DocProperty::kTitle), "Title");
}

TEST(EpubBook, UnmanglesFontsWithItsUniqueIdentifier)
{
    std::string mangled(1030, 'f');
    // The key is the identifier's sixteen bytes, 00, 11, 22 up to ff, and i % 16 * 0x11 gives the
    // same row: 3 gives 0x33, 15 gives 0xff. The first 1024 bytes are mangled with it and the last
    // six are left plain, so unmangling too much shows as well.
    for (size_t i = 0; i < 1024; ++i)
        mangled[i] = char('f' ^ (i % 16 * 0x11));
    Epub epub;
    // The first identifier is a decoy. The package points to the one with the id "uid", and its
    // prefix and dashes are not part of the key.
    epub.metadata = "<dc:identifier>ffffffffffffffffffffffffffffffff</dc:identifier>"
                    "<dc:identifier id='uid'>urn:uuid:00112233-4455-6677-8899-aabbccddeeff</dc:identifier>";
    epub.files.push_back({"OPS/f.otf", mangled});
    // Copied before either call of encrypt(), so that each book declares one rule and not both.
    Epub otherRule = epub;
    epub.encrypt("OPS/f.otf", "http://ns.adobe.com/pdf/enc#RC");
    otherRule.encrypt("OPS/f.otf", "http://www.idpf.org/2008/embedding");

    const auto fontOf = [](const Epub& book) {
        return readStreamBytes(openEpubParts(streamOf(book.bytes()))->OpenItemStream(U"OPS/f.otf", OpenRead), 2000);
    };
    EXPECT_EQ(fontOf(epub), std::string(1030, 'f'));
    // A font under a rule that is not undone reads as empty, and the book's text is shown all the
    // same.
    EXPECT_EQ(fontOf(otherRule), "");
    EXPECT_EQ(OpenedBook(otherRule.bytes()).visibleText(), "First on\nSecond\nThird\n");
}

TEST(EpubBook, SetsItsTextInItsOwnFonts)
{
    SKIP_WITHOUT_SHARED_FILES();
    OpenedBook book(readFile(sharedFile("books/epub/wasteland-otf-adobe.epub")));
    ldomNode* fragment = book.view.document()->elementById(U"_doc_fragment_0");
    ASSERT_NE(fragment, nullptr);
    // The part's last child is the one looked at, as a part may hold other elements before its
    // text.
    EXPECT_EQ(fragment->childAt(fragment->childCount() - 1)->font()->typefaceName().view(), "OldStandard");
}

TEST(EpubFonts, AreFoundInFontFaceRules)
{
    // Each case gives a style sheet in the directory "css" and the fonts found, written as
    // "url=family" with bold and italic behind it. Paths are resolved against that directory, and
    // queries and fragments are cut off. The .eot is passed over for the .ttf after it, and a
    // local name serves when a rule has no url. A url that the end of the sheet cuts off still
    // counts.
    const std::pair<const char*, const char*> cases[] = {
        {"p{} @font-face{font-family:'A B';src:url(../f/a%20b.ttf)}", "f/a b.ttf=A B;"},
        {"@FONT-FACE { src: local(X), url( \"a;.otf?#x\" ) format('opentype'); font-weight: 700; font-family: A }",
         "css/a;.otf=A bold;"},
        {"@font-face{font-family:A;font-style:oblique;font-weight:bold;src:url(a.eot);src:url('a.ttf')}",
         "css/a.ttf=A bold italic;"},
        {"@font-face{font-family:A;src:local('Georgia')}", "Georgia=A;"},
        {"/* @font-face{font-family:A;src:url(a.ttf)} */ @font-face{src:url(b.ttf)}", ""},
        {"@font-face{font-family:A;src:url('a", "css/a=A;"},
        {"@font-face{font-family:A;font-weight:900;src:url(black)} "
         "@font-face{font-family:A;font-weight:300;src:url(light)}"
         "@font-face{font-family:A;font-weight:700;src:url(bold)} @font-face{font-family:A;src:url(book)}",
         "css/book=A;css/light=A;css/bold=A bold;css/black=A bold;"},
        {"@font-face{font-family:A;font-weight:bold;src:url(a)} @font-face{font-family:A;src:url(a)}", "css/a=A;"},
        {"@font-face{font-family:A;src:url(a)} @font-face{font-family:B;font-weight:bold;src:url(a)}",
         "css/a=A;css/a=B bold;"},
    };
    for (const auto& [css, expected] : cases) {
        DocumentFontList fonts;
        addFontFaces(css, U"css", fonts);
        std::string found;
        for (const DocumentFontEntry& font : fonts)
            found += utf8(font.url) + "=" + font.face.data() + (font.bold ? " bold" : "") +
                     (font.italic ? " italic" : "") + ";";
        EXPECT_EQ(found, expected) << css;
    }
}

TEST(EpubFonts, AreNoMoreThanABookCanUse)
{
    std::string css;
    // Each rule names a different file, so none of them is dropped as a repetition and just the
    // limit of 512 can shorten the list.
    for (int i = 0; i < 2000; ++i)
        css += "@font-face{font-family:A;src:url(" + std::to_string(i) + ")}";
    DocumentFontList fonts;
    addFontFaces(css.c_str(), U"css", fonts);
    EXPECT_EQ(fonts.count(), 512);
}

} // namespace
