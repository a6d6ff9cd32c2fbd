/*
 * Checks how a style sheet gathers rules, decides between them for an element and copes with
 * broken or huge text, and how imported files join it. Many tests parse css into the document's
 * own sheet, then ask for the width of one paragraph or for the number of rules that match it.
 * parseText adds to the rules already there, so the tables of cases clear the sheet before each
 * text. The import tests write real files into a temporary directory, which serves as the
 * container of the document.
 */
#include "style/css/style_sheet.h"

#include <gtest/gtest.h>

#include <map>
#include <set>
#include <string>

#include "stream/open_path.h"
#include "style/css/style_sheet_import.h"
#include "style/style_record.h"
#include "support/parsed_document.h"
#include "support/temporary_directory.h"
#include "support/texts.h"

namespace {

// A rule tells by the width it sets that it was the last to apply.
class StyleSheetTest : public testing::Test {
protected:
    // Asked of the document each time, because some tests replace the document and a kept
    // reference would then dangle.
    DocStyleSheet& sheet() { return document->styleSheet(); }

    StyleRecord styleOf(ldomNode* element)
    {
        StyleRecord style;
        sheet().applyToNode(element, style);
        return style;
    }
    // Whole units only: the fraction is dropped and the unit is not looked at. An element whose
    // width no rule sets gives 0.
    int width() { return styleOf(paragraph).width.value / StyleLength::kOne; }

    // Counts the rules before their declarations are weighed against each other, so a rule taken
    // in twice shows here even where the width stays the same.
    size_t matchCount()
    {
        std::vector<MatchedRule> matches;
        sheet().findMatchingRules(paragraph, matches);
        return matches.size();
    }

    // The class attribute names a twice. A rule for .a must still match once, or the count of 3 in
    // StatesAndCopiesKeepTheirOwnRules would be 4.
    std::unique_ptr<ldomDocument> document = parseXml("<div><p id='i' class='a b c a'>text</p></div>");
    // Points into document and must stay declared after it. A test that replaces document has to
    // look the paragraph up again before it calls width or matchCount.
    ldomNode* paragraph = document->elementById(U"i");
};

class StyleSheetImportTest : public StyleSheetTest {
protected:
    void write(std::initializer_list<std::pair<const char*, std::string>> files)
    {
        // An existing folder is no error here, so write can be called again and again, as
        // ManyFilesAreParsedOnce does.
        std::filesystem::create_directory(folder.file("css"));
        for (const auto& [name, text] : files)
            writeFile(folder.file(name), text);
        document->setContainer(LVOpenDirectoryAt(text32(folder.path())));
    }
    // Each call has a context of its own, so importing the same file a second time adds its rules
    // a second time.
    bool import(const Char32* path) { return StyleSheetImportContext(document.get()).importFile(path); }

    TemporaryDirectory folder;
};

} // namespace

TEST_F(StyleSheetTest, TheMostSpecificAndThenTheLastRuleWins)
{
    // Classes and attributes weigh the same, so the last of the four in the second case wins. No
    // number of classes outweighs an id. In a list the part that matches gives the weight: "h1,
    // #i, p" counts as #i and beats .a. In the last case p:-x-hover does not parse and takes its
    // whole rule along, and p:hover does not match, so 1 remains.
    const std::pair<const char*, int> cases[] = {
        {"p {width: 1px} p {width: 2px}", 2},
        {".c {width: 1px} .a {width: 2px} [id] {width: 3px} .b {width: 4px}", 4},
        {"p {width: 1px} * {width: 2px}", 1},
        {"div p {width: 1px} p {width: 2px}", 1},
        {".a {width: 1px} div > p {width: 2px}", 1},
        {"#i {width: 1px} p.a.b.c {width: 2px}", 1},
        {"#i#i#i#i {width: 1px} #i {width: 2px}", 1},
        {"* {width: 1px !important} #i {width: 2px}", 1},
        {"h1, #i, p {width: 1px} .a {width: 2px}", 1},
        {"p {width: 1px} div.a, .z p, p#j, p::before {width: 2px} p {}", 1},
        {"a:link, p::first-line , p::before , p {width: 1px} p:hover {width: 2px} p:-x-hover, p {width: 3px}", 1},
    };
    for (const auto& [css, expected] : cases) {
        sheet().clear();
        EXPECT_TRUE(sheet().parseText(css));
        EXPECT_EQ(width(), expected) << css;
    }
}

TEST_F(StyleSheetTest, ElementsOfOneNameAndClassMayHaveDifferentRules)
{
    document =
        parseXml("<x><ul><li id='1' class='a'/></ul><ol><li id='2' class='a'/><li id='3' class='a' t=''/></ol></x>");
    // The three items share the name li and the class a and differ only in their parent and in t.
    // Whatever is remembered for that name and class can therefore be no more than a list of
    // candidates. Item 2 fails "ul > .a" by its parent and li[t] by the missing attribute, which
    // leaves 1px.
    sheet().parseText(".a {width: 1px} ul > .a {width: 2px} ol > li[t] {width: 3px} li.b {width: 4px}");
    const auto widthOf = [this](const Char32* id) { return styleOf(document->elementById(id)).width.value; };
    EXPECT_EQ(widthOf(U"1"), 2 * StyleLength::kOne);
    EXPECT_EQ(widthOf(U"2"), 1 * StyleLength::kOne);
    EXPECT_EQ(widthOf(U"3"), 3 * StyleLength::kOne);
}

TEST_F(StyleSheetTest, PartsAreFoundByTheWordsOfTheirType)
{
    document = parseXml("<x><ul epub:type='list of-notes'><li id='1' epub:type='note'/><li id='2'/></ul>"
                        "<ol type='A'><li id='3' epub:type='Note'/></ol></x>");
    // The operator ~= compares whole words, so notes does not find "list of-notes" while of-notes
    // does, and ^= compares the start of the whole value. Case counts unless the selector ends in
    // i, which is why "note i" also finds item 3 with its Note.
    const std::pair<const char*, const char*> cases[] = {
        {"[epub|type~=note]", "1"},  {"li[type~=note i]", "13"},          {"[epub|type~=of-notes] li", "12"},
        {"[type~=list] > li", "12"}, {"[type~='list of-notes'] *", "12"}, {"[type~=notes] li", ""},
        {"[type^=li] li", "12"},     {"ol[type=A] [type]", "3"},          {"[type~=list] [type~=note]", "1"},
    };
    for (const auto& [selector, expected] : cases) {
        sheet().clear();
        sheet().parseText((std::string(selector) + " {width: 1px}").c_str());
        std::string found;
        // A width that was set at all means a match. The ids are joined in this order, so "13"
        // says that 1 and 3 matched and 2 did not.
        for (const Char32* id : {U"1", U"2", U"3"})
            found += styleOf(document->elementById(id)).width.isUnspecified() ? "" : utf8(id);
        EXPECT_EQ(found, expected) << selector;
    }
}

TEST_F(StyleSheetTest, AnAttributeOfATableStylesItsCells)
{
    document = parseXml("<table border='1' class='a'><tr><td id='i'/></tr></table>");
    paragraph = document->elementById(U"i");
    sheet().parseText("table[border='1'] td {width: 1px} table.a[border] > tr td {height: 1px} "
                      "table[rules] td, table[border='2'] td {width: 2px}");
    // The first two rules match. If either half of the third did, it would raise the count and,
    // coming last with no less weight than the first, make the width 2.
    EXPECT_EQ(matchCount(), 2u);
    EXPECT_EQ(width(), 1);
}

// What is remembered from element to element must not change an answer, in whatever order they are asked about.
TEST_F(StyleSheetTest, RemembersOnlyWhatIsTrue)
{
    document = parseXml("<r/>");
    std::vector<ldomNode*> elements{document->rootElement()->childAt(0)};
    for (uint32_t i = 0, random = 1; i < 600; ++i) {
        // Unsigned arithmetic wraps around, so the fixed start value builds the same tree in each
        // run. The choices below use the higher bits, as the low bits of such a generator repeat
        // after a few steps.
        random = random * 1664525 + 1013904223;
        // Every fifth element goes under the first one, which makes a long row of siblings; the
        // others go under one of the three newest, which makes deep chains. The minimum keeps the
        // index in range while there are fewer than three.
        ldomNode* parent =
            elements[i % 5 ? elements.size() - 1 - (random >> 8) % std::min<size_t>(elements.size(), 3) : 0];
        elements.push_back(parent->appendChildElement((random >> 16) % 2 ? ElementId::div : ElementId::p));
        const String32 name = U"k" + String32::fromUInt((random >> 20) % 40);
        elements.back()->assignAttribute(NamespaceId::none, AttributeId::classAttribute, name);
    }

    std::string css;
    for (const char* form : {".kA .kB p", ".kA ~ p", "div.kA > .kB ~ div", ".kA ~ .kB p", ".kA p ~ .kB div + p"}) {
        // For i = 3 the form ".kA .kB p" becomes ".k3 .k21 p". As 7 and 40 have no common factor,
        // the 40 values of i put each class in the place of B once.
        for (int i = 0; i < 40; ++i) {
            std::string selector = form;
            selector.replace(selector.find("A"), 1, std::to_string(i));
            if (const size_t second = selector.find("B"); second != selector.npos)
                selector.replace(second, 1, std::to_string(i * 7 % 40));
            css += selector + " {width: 1px} ";
        }
    }
    sheet().parseText(css.c_str());

    const auto rulesOf = [this](ldomNode* element) {
        std::vector<MatchedRule> matches;
        sheet().findMatchingRules(element, matches);
        std::vector<uint32_t> serials;
        std::ranges::transform(matches, std::back_inserter(serials), &MatchedRule::serial);
        // The serials keep the order in which the rules were found, so a changed order fails the
        // comparison as well.
        return serials;
    };
    std::map<const ldomNode*, std::vector<uint32_t>> expected;
    size_t count = 0;
    for (ldomNode* element : elements) {
        // Forgetting before each question makes these answers the reference, worked out with
        // nothing remembered.
        sheet().forgetTree();
        expected[element] = rulesOf(element);
        count += expected[element].size();
    }
    // Makes sure the comparison below is not one of empty lists.
    EXPECT_GT(count, 1000u);
    // From here on nothing is forgotten between elements. This pass goes in document order; the
    // one after it goes from the newest element back, so children are asked about before their
    // parents.
    document->rootElement()->visitElements([&](ldomNode* element) {
        if (expected.contains(element)) {
            EXPECT_EQ(rulesOf(element), expected[element]);
        }
    });
    std::ranges::reverse(elements);
    for (ldomNode* element : elements)
        EXPECT_EQ(rulesOf(element), expected[element]);
}

TEST_F(StyleSheetTest, WhatMakesNoSenseCostsNoOtherRule)
{
    // Several entries hold a character that could end the skipping too early: a quote and a
    // semicolon inside a url, a brace inside a string or a comment, a block within a block.
    const char* const nonsense[] = {
        "x! {width: 2px}",
        "p, a! {width: 2px}",
        "#i {width: 2px; -zr-ignore-if-dom-version-greater-or-equal: 1; color: red}",
        "}",
        "<!--",
        "@charset \"utf-8\";",
        "@namespace epub \"http://www.idpf.org/2007/ops\";",
        "@import url(http://example.org/it's?a=1;2) screen;",
        "@font-face {font-family: '}'; src: url(a.ttf)}",
        "@page :first {margin: 0}",
        "@media print {q {color: red} #i {width: 2px} /* } */ @supports (a: b) {#i {width: 2px}}}",
    };
    for (const std::string css : nonsense) {
        sheet().clear();
        // The closing brace of the last rule is missing, so that rule is dropped. The width then
        // tells what went wrong: 2 if the nonsense applied, 3 if the unclosed rule did, 0 if the
        // good rule was swallowed.
        sheet().parseText((css + " p {width: 1px} #i {width: 3px").c_str());
        EXPECT_EQ(width(), 1) << css;
    }
}

TEST_F(StyleSheetTest, EveryCutOfATextParsesToAnEnd)
{
    // The escaped quote after @import does not close its string, so the p rule behind it is still
    // part of the string and the width stays 0 even for the whole text.
    const std::string css = R"(@media x{a{b:c}} /* c */ p[a="b" i]:nth-child(2n+1), q::after {content: "\41 \
        " attr(x) url(y) z; font-family: 'A B', serif !important; background: red url(a) top; -zr-only-if: -never;
        font-variant: sub x; margin: -1.5em auto} @import "a\"; p {width: 1px})";
    // Each prefix lets the text end in another state of the parser, such as inside a comment, a
    // string, an escape or a bracket.
    for (size_t length = 0; length <= css.size(); ++length) {
        sheet().clear();
        sheet().parseText(css.substr(0, length).c_str());
        EXPECT_EQ(width(), 0);
    }
}

TEST_F(StyleSheetTest, StatesAndCopiesKeepTheirOwnRules)
{
    sheet().parseText(".a {width: 1px}");
    const uint32_t hash = sheet().contentHash();
    // Taken before the sheet changes; the rules added to the original below must not reach it,
    // which its unchanged hash shows.
    const DocStyleSheet copy = sheet();

    sheet().saveState();
    sheet().parseText("p {width: 3px} .b {width: 2px}");
    EXPECT_EQ(width(), 2);
    EXPECT_EQ(matchCount(), 3u);
    EXPECT_NE(sheet().contentHash(), hash);
    EXPECT_EQ(copy.contentHash(), hash);

    // The second round restores a sheet that is already restored and must leave it as it is.
    for (int i = 0; i < 2; ++i) {
        sheet().restoreState();
        EXPECT_EQ(width(), 1);
        EXPECT_EQ(sheet().contentHash(), hash);
    }
}

TEST_F(StyleSheetTest, TheHashTellsEveryChange)
{
    // The texts differ by little: a value, a unit, a property, the importance, a name, a class, a
    // pseudo-element or just a font name. The empty sheet needs a hash of its own too.
    const char* const sheets[] = {"",
                                  "p {width: 1px}",
                                  "p {width: 2px}",
                                  "p {width: 1em}",
                                  "p {height: 1px}",
                                  "p {width: 1px !important}",
                                  "q {width: 1px}",
                                  "p.a {width: 1px}",
                                  "p.b {width: 1px}",
                                  "p:before {width: 1px}",
                                  "p {font-family: A}",
                                  "p {font-family: B}"};
    std::set<uint32_t> hashes;
    for (const char* css : sheets) {
        sheet().clear();
        sheet().parseText(css);
        EXPECT_TRUE(hashes.insert(sheet().contentHash()).second) << css;
    }
}

TEST_F(StyleSheetTest, AHugeSheetIsParsedHashedAndFreed)
{
    // One rule gets 100001 selectors. Code that followed such a list by recursion while hashing or
    // freeing it could run out of stack. The paragraph has none of the numbered classes, so only
    // the final p matches it.
    std::string css;
    for (int i = 0; i < 100000; ++i)
        css += "p.c" + std::to_string(i) + ",";
    sheet().parseText((css + "p {width: 1px}").c_str());
    EXPECT_NE(sheet().contentHash(), 0u);
    EXPECT_EQ(matchCount(), 1u);
}

TEST_F(StyleSheetTest, PseudoElementsGetTheirOwnStyles)
{
    sheet().parseText("p {width: 1px} .a::before {width: 2px} p:after {display: block} div > p:after {width: 3px}");
    const StyleRecord own = styleOf(paragraph);
    // Both styles are dereferenced below, so the test has to stop here if one is missing.
    ASSERT_TRUE(own.beforeStyle && own.afterStyle);
    EXPECT_EQ(own.beforeStyle->width.value, 2 * StyleLength::kOne);
    EXPECT_EQ(own.afterStyle->display, Display::Block);

    paragraph->addPseudoElementChild(true);
    StyleRecord before;
    // Set to none beforehand, so the Inline found at the end must come from applyToNode and not
    // from a default.
    before.display = Display::None;
    sheet().applyToNode(paragraph->firstChildNode(), before);
    EXPECT_EQ(before.width.value, 2 * StyleLength::kOne);
    EXPECT_EQ(before.display, Display::Inline);
}

TEST_F(StyleSheetTest, SelectorsThatLookAheadAskForARestyle)
{
    document->setStylesReinitNeeded(false);
    // Counting from the front needs only the siblings already there. Whether an element is the
    // last child can change with the next one to arrive, and this holds even where that part of
    // the selector speaks of an ancestor, as in "p:last-child b".
    sheet().parseText("p:nth-of-type(2) {width: 1px}");
    EXPECT_FALSE(document->stylesReinitNeeded());
    sheet().parseText("p:last-child b {width: 1px}");
    EXPECT_TRUE(document->stylesReinitNeeded());
}

TEST(StyleSheetImport, ReadsOneRule)
{
    struct Case {
        const char* text;
        const char* url;
        const char* rest;
    };
    // The cursor ends up behind the semicolon, or before the media words, which stay with theirs
    // for the caller. A string left open runs to the end of the text, whereas an empty or unclosed
    // url( is no import, and the cursor then goes back to the very start, blanks included.
    const Case cases[] = {
        {" @import url(a.css) screen;", "a.css", "screen;"},
        {"@import url ( \"a b.css\" ) ; p", "a b.css", " p"},
        {"@import'b.css';p", "b.css", "p"},
        {"@import 'open", "open", ""},
        {"@import url();", "", "@import url();"},
        {"@import url(a.css", "", "@import url(a.css"},
        {" p {}", "", " p {}"},
    };
    for (const Case& c : cases) {
        const char* cursor = c.text;
        // Filled beforehand, so that a refused rule is seen to empty it.
        String8 url = "old";
        EXPECT_EQ(parseImportRule(cursor, url), *c.url != 0) << c.text;
        EXPECT_STREQ(url.data(), c.url);
        EXPECT_STREQ(cursor, c.rest);
    }
}

TEST_F(StyleSheetImportTest, AnApplicationFileBeginsWithItsImport)
{
    write({{"common.css", "a {}"}, {"css/main.css", "@charset \"utf-8\"; @import '../common.css'; b {}"}});
    String8 text;
    EXPECT_TRUE(readStyleSheetFile(text32(folder.file("css/main.css")), text));
    // The charset rule is gone, and the import is replaced by the text of its file and a line
    // break. Its path counts from the folder css, not from the root.
    EXPECT_STREQ(text.data(), "a {}\r\n b {}");
    EXPECT_FALSE(readStyleSheetFile(text32(folder.file("missing.css")), text));
}

TEST_F(StyleSheetImportTest, ImportsComeFirstAndOnceInACircle)
{
    write({{"css/a.css", "@charset \"utf-8\";\n@import 'gone.css' all; @import url(../b.css); p {width: 1px}"},
           {"b.css", "@import 'css/a.css'; p {width: 2px; background-image: url(i.png)}"}});
    EXPECT_FALSE(import(U"missing.css"));
    EXPECT_TRUE(import(U"css/a.css"));
    // b.css is taken in before the rules of a.css, so its 2px loses to the later 1px. Its own
    // import of a.css is not followed again, which leaves two matching rules, and the missing
    // gone.css stops nothing.
    EXPECT_EQ(width(), 1);
    EXPECT_EQ(matchCount(), 2u);
    // The image counts from the folder of b.css; resolved against the importing file it would be
    // css/i.png.
    EXPECT_STREQ(styleOf(paragraph).backgroundImage.data(), "i.png");
}

TEST_F(StyleSheetImportTest, ALinkMayEscapeTheNameOfItsFile)
{
    // The link my%20style.css stands for "my style.css", and 100%25.css for "100%.css".
    write({{"my style.css", "@import '100%25.css';"}, {"100%.css", "p {width: 1px}"}});
    EXPECT_TRUE(import(U"my%20style.css"));
    EXPECT_EQ(width(), 1);
}

TEST_F(StyleSheetImportTest, AChaptersOwnStylesBringTheirFonts)
{
    write({{"css/a.css", "@font-face {font-family: A; src: url(a.ttf)}"}});
    StyleSheetImportContext(document.get())
        .parseWithImports(U"text/", U"@import '../css/a.css'; @font-face {font-family: B; src: url(../b%20b.ttf)}");
    // Each font url counts from the sheet that holds it: a.ttf from css/, and ../b%20b.ttf from
    // text/, which leads to the root.
    EXPECT_TRUE(document->embeddedFonts().entryForUrl(U"css/a.ttf"));
    EXPECT_TRUE(document->embeddedFonts().entryForUrl(U"b b.ttf"));
}

TEST_F(StyleSheetImportTest, ImportsDoNotMultiplyWithoutEnd)
{
    // An empty list only makes the folder and sets the container. Files written afterwards are
    // still found.
    write({});
    for (int level = 0; level < 20; ++level) {
        std::string css;
        // Ten imports on each level would make 10^19 ways from 0.css to 19.css. Each file holds
        // one rule for p, so the number of matches tells how many times files were taken in.
        for (int i = 0; i < 10; ++i)
            css += "@import '" + std::to_string(level + 1) + ".css';";
        writeFile(folder.file(std::to_string(level) + ".css"), css + "p {width: " + std::to_string(level) + "px}");
    }
    EXPECT_TRUE(import(U"0.css"));
    EXPECT_LT(matchCount(), 1000u);
}

TEST_F(StyleSheetImportTest, TheFilesOfABookAreLimitedTogether)
{
    std::string css;
    for (int i = 0; i < 50'000; ++i)
        css += ".c {width: 1px}";
    write({{"a.css", "@import 'b.css'; @import 'c.css'; p.a.b {width: 2px}"}, {"b.css", css}, {"c.css", css}});
    EXPECT_TRUE(import(U"a.css"));
    EXPECT_EQ(width(), 2);
    // One import of a.css brings 100001 small rules and still leaves room. The files b.css and
    // c.css give .c less weight than p.a.b, hence the width of 2.
    EXPECT_GT(sheet().room(), 0u);
    import(U"b.css");
    import(U"a.css");
    // The room belongs to the sheet and not to one import. Some 250000 rules have been asked for
    // by now, and the room stops at 0.
    EXPECT_EQ(sheet().room(), 0u);
}

TEST_F(StyleSheetImportTest, ManyFilesAreParsedOnce)
{
    std::string imports;
    for (int i = 0; i < 40; ++i) {
        const std::string name = std::to_string(i) + ".css";
        write({{name.c_str(), "p {width: 1px}"}});
        imports += "@import '" + name + "';";
    }
    const auto importAll = [&] {
        StyleSheetImportContext(document.get()).parseWithImports(U"", text32(imports));
        return matchCount();
    };
    EXPECT_EQ(importAll(), 40u);
    // With the files gone, the second round can only use what was remembered from the first. It
    // adds the 40 rules again, which makes 80.
    for (int i = 0; i < 40; ++i)
        std::filesystem::remove(folder.file(std::to_string(i) + ".css"));
    EXPECT_EQ(importAll(), 80u);
}

TEST_F(StyleSheetImportTest, AFileIsParsedAgainOnlyForOtherSettings)
{
    write({{"a.css", "p:last-child {width: 1px; -zr-only-if: legacy; width: 2px}"}});
    import(U"a.css");
    // The condition in the file depends on these flags, so rules remembered under the earlier ones
    // must not serve here. With flags of 0 the width behind the condition counts.
    document->setBlockRenderingFlags(0);
    import(U"a.css");
    EXPECT_EQ(width(), 2);

    std::filesystem::remove(folder.file("a.css"));
    // The third import comes from memory, as the file is gone. It must still ask for the restyle
    // that p:last-child needs, although nothing is parsed.
    document->setStylesReinitNeeded(false);
    EXPECT_TRUE(import(U"a.css"));
    EXPECT_EQ(matchCount(), 3u);
    EXPECT_TRUE(document->stylesReinitNeeded());
}
