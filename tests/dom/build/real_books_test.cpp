// Whole books, and markup that nobody would write, through the writers.
#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <random>

#include "core/text/char_classes.h"
#include "dom/build/html_filter.h"
#include "stream/encoding/ascii_chars.h"
#include "stream/parser/html_parser.h"
#include "support/parsed_document.h"
#include "support/shared_files.h"
#include "support/texts.h"

namespace {

// Files ending in .fb2 go through the XML parser and the plain writer, all others through the HTML
// parser and the filter.
std::unique_ptr<ldomDocument> openBook(const std::string& name)
{
    auto document = emptyDocument();
    const LVStreamRef stream = streamOf(readFile(sharedFile("books/" + name)), text32(name).data());
    // The format has to be detected before the parsing, which the && ensures. Parser and writer
    // are both gone when the document is returned.
    const auto parse = [&](LVXMLParser&& parser) {
        EXPECT_TRUE(parser.detectFormat() && parser.parseDocument()) << name;
    };
    if (name.ends_with(".fb2")) {
        ldomDocumentWriter writer(document.get());
        parse(LVXMLParser(stream, &writer, false, true));
    } else {
        ldomDocumentWriterFilter writer(document.get());
        parse(LVHTMLParser(stream, &writer));
    }
    return document;
}

void appendWords(const String32& text, std::vector<std::u32string>& words)
{
    // Each round skips the break characters and then runs to the next one. Breaks at the end of
    // the text leave start and next equal, and no empty word is added.
    for (const Char32* next = text.begin(); next != text.end();) {
        const Char32* start = std::find_if_not(next, text.end(), isWordBreakChar);
        next = std::find_if(start, text.end(), isWordBreakChar);
        if (start != next)
            words.emplace_back(start, next);
    }
}

// The share of the words that the other text has too, behind the same word.
double shareFoundInOrder(const std::vector<std::u32string>& words, const std::vector<std::u32string>& other)
{
    std::map<std::pair<std::u32string, std::u32string>, int> pairs;
    for (size_t i = 1; i < other.size(); ++i)
        ++pairs[{other[i - 1], other[i]}];
    int found = 0;
    // Each pair found is used up, so a repeated pair counts only as often as the other text has
    // it. For "a b a b" against "a b", the first "a b" is found, "b a" and the second "a b" are
    // not, and the share is 1/3.
    for (size_t i = 1; i < words.size(); ++i)
        found += pairs[{words[i - 1], words[i]}]-- > 0;
    // A text of n words has n - 1 pairs. A single word would make the divisor zero, hence the
    // ASSERT_GT before the calls.
    return double(found) / double(words.size() - 1);
}

// Every child knows its parent, nothing is left open or lies too deep, and no node is outside the tree.
void expectSoundTree(ldomDocument& document)
{
    int nodeCount = 0;
    document.rootElement()->visitNodes([&](const ldomNode* node) {
        ++nodeCount;
        // A failed ASSERT here only leaves the lambda, so the walk goes on with the next node.
        ASSERT_LE(node->nodeLevel(), ldomDocumentWriter::kMaxDepth + 2);
        for (int i = 0; i < node->childCount(); ++i)
            ASSERT_EQ(node->childAt(i)->parentNode(), node);
    });
    // A node that was created but is no longer reachable from the root would make the live count
    // larger.
    EXPECT_EQ(nodeCount, document.liveNodeCount());
    EXPECT_EQ(document.mutableElementCount(), 0);
}

TEST(BuiltBooks, HaveTheExpectedWordsAndPathsThatLeadBack)
{
    SKIP_WITHOUT_SHARED_FILES();
    for (const std::string name :
         {"fb2/epigraph.fb2", "fb2/formatting-ru.fb2", "fb2/notes.fb2", "fb2/poem.fb2", "fb2/short.fb2",
          "fb2/titles.fb2", "fb2/sherlock-holmes.fb2", "html/sherlock-holmes.html"}) {
        SCOPED_TRACE(name);
        const auto document = openBook(name);
        expectSoundTree(*document);

        std::vector<std::u32string> words;
        for (ldomXPointerEx text(document->rootElement(), 0); text.stepToNextText();) {
            // Only text within a body is compared with the expected words, but the path of every
            // text is checked.
            if (text.ancestorLevel(ElementId::body) > 0)
                appendWords(text.nodeText(), words);
            // An offset in the middle of the text shows that the path carries the offset as well
            // as the node.
            text.setOffset(text.nodeText().length() / 2);
            ASSERT_TRUE(document->positionFromString(text.toPathString()) == text) << utf8(text.toPathString());
        }

        const std::string file = name.substr(name.find('/') + 1);
        const bool isNovel = file.starts_with("sherlock-holmes");
        // Both formats of the novel are compared with the same expected text.
        const std::string expectedFile = (isNovel ? "sherlock-holmes" : file) + ".txt";
        std::vector<std::u32string> expected;
        appendWords(text32(readFile(sharedFile("books/expected/" + expectedFile))), expected);
        ASSERT_GT(words.size(), 1u);
        // The converter moves notes and adds contents and annotation, which weighs only in the short books.
        EXPECT_GE(shareFoundInOrder(words, expected), isNovel ? 0.999 : 0.9);
        // The shares are taken both ways: the first finds words that the tree has too many or in
        // the wrong order, this one finds words that it lost.
        EXPECT_GE(shareFoundInOrder(expected, words), isNovel ? 0.999 : 0.6);
    }
}

TEST(BuiltBooks, KeepEveryCharacterThatTheParserReads)
{
    SKIP_WITHOUT_SHARED_FILES();
    // Takes the text straight from the parser, before any writer can drop or move it.
    struct TextCollector : LVXMLParserCallback {
        void OnTextData(const Char32* chars, int length, uint32_t) override { text.append(chars, size_t(length)); }
        std::u32string text;
    };
    for (const std::string name : {"fb2/formatting-ru.fb2", "fb2/short.fb2", "fb2/notes.fb2", "damaged/cut.fb2"}) {
        TextCollector read;
        LVXMLParser parser(streamOf(readFile(sharedFile("books/" + name))), &read, false, true);
        ASSERT_TRUE(parser.detectFormat() && parser.parseDocument());
        std::u32string kept(openBook(name)->rootElement()->textContent().view());
        // Writers may drop blank text between elements, so only the other characters have to
        // match, in the same order.
        std::erase_if(read.text, isWhitespace);
        std::erase_if(kept, isWhitespace);
        EXPECT_TRUE(kept == read.text) << name;
    }
}

TEST(BuiltBooks, DamagedOnesGiveASoundTree)
{
    SKIP_WITHOUT_SHARED_FILES();
    for (const char* name : {"damaged/cut.fb2", "damaged/deep.html"}) {
        SCOPED_TRACE(name);
        const auto document = openBook(name);
        expectSoundTree(*document);
        EXPECT_FALSE(document->rootElement()->textContent().isEmpty());
    }
}

TEST(BuiltBooks, RandomTagsGiveASoundTreeAndLoseNoText)
{
    const char* const names[] = {"html",  "head", "body", "title", "p",       "div",     "b",
                                 "table", "tr",   "td",   "col",   "tbody",   "caption", "br",
                                 "img",   "li",   "ul",   "h1",    "section", "select",  "option",
                                 "rt",    "dd",   "pre",  "form",  "?pi",     "link",    "noscript"};
    // The fixed seed gives the same markup in every run, so a failure can be repeated.
    std::mt19937 random(1);
    for (int round = 0; round < 1500; ++round) {
        // Every fifth round starts with the tags that make the filter read its input as plain
        // text.
        std::string markup = round % 5 == 0 ? "<div align=right><form>" : "";
        // Rounds 1, 51, 101 and so on start five levels short of the depth limit, so that the
        // random tags can cross it.
        for (int i = 0; round % 50 == 1 && i < ldomDocumentWriter::kMaxDepth - 5; ++i)
            markup += "<div>";
        for (int i = 0; i < 60; ++i) {
            const std::string name = names[random() % std::size(names)];
            // The start tag is listed twice and comes up in two of five draws, against one for the
            // end tag, so elements tend to stay open and nest.
            const std::string tokens[] = {"<" + name + ">", "<" + name + ">", "</" + name + ">", "<" + name + "/>",
                                          "x"};
            markup += tokens[random() % std::size(tokens)];
        }
        SCOPED_TRACE(markup);
        const auto document = parseHtml(markup);
        expectSoundTree(*document);
        // No tag name contains an "x", so the count in the markup is the number of text tokens,
        // and none may be lost or doubled.
        ASSERT_EQ(std::ranges::count(document->rootElement()->textContent(), U'x'), std::ranges::count(markup, 'x'));

        const auto older = emptyDocument();
        // The version just below the current one gets the same markup, but only the shape of its
        // tree is checked, not its text.
        older->setRequestedDomVersion(kCurrentDomVersion - 1);
        parseHtmlInto(*older, markup);
        expectSoundTree(*older);
    }
}

} // namespace
