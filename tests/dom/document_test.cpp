/*
 * Tests what a document keeps for itself: how many pictures it may decode for a screen, which
 * warnings it has given, what a copy takes over, its place among a limited number of documents,
 * and the fonts its book embeds. Most tests call a bare document directly and need no layout. The
 * font test puts a recording font manager in place first, lets the document register its faces,
 * and reads the record before and after the document is destroyed.
 */
#include "dom/document.h"

#include <gtest/gtest.h>

#include "support/fixed_font.h"
#include "support/parsed_document.h"
#include "support/synthetic_image.h"
#include "support/texts.h"

namespace {

// Has the typefaces "Georgia Bold" and "PT Serif"; of a book's files only "good.ttf" is a font.
class RecordingFontManager : public FixedFontManager {
public:
    bool RegisterExternalFont(int, const String32& path, const String8& face, bool, bool) override
    {
        return note("outside " + utf8(path), face);
    }
    bool RegisterDocumentFont(int, LVContainer*, const String32& path, const String8& face, bool, bool) override
    {
        // The comparison comes first, so a refused file leaves no record and the document goes on
        // looking elsewhere.
        return path == U"good.ttf" && note("inside " + utf8(path), face);
    }
    bool registerAlias(const String8& alias, const String8& face, int, bool, bool) override
    {
        return note(std::string("installed ") + face.data(), alias);
    }
    void typefaceNameList(String32List& names) const override
    {
        names.add(U"Georgia Bold");
        names.add(U"PT Serif");
    }
    // Emptying the record makes the call visible: the list is empty at the end only if the
    // document asked for its fonts to be dropped.
    void dropDocumentFonts(int) override { registered.clear(); }

    std::vector<std::string> registered;

private:
    // Returns true so that a caller can record a font and report success in one expression.
    bool note(const std::string& source, const String8& face)
    {
        registered.push_back(source + " as " + face.data());
        return true;
    }
};

} // namespace

TEST(DocumentTest, DecodesNoThousandLargePicturesForOneScreen)
{
    ldomDocument document;
    const SyntheticImage photograph(4000, 3000, {});
    for (int screen = 0; screen < 2; ++screen) {
        // Starts a new allowance. Without it the second round would find the first one's used up
        // and fall below 20.
        document.beginScreen();
        int decoded = 0;
        // Each picture has 12 million pixels. Of a thousand requests 20 to 49 may be granted,
        // which is 240 to 588 million pixels for one screen.
        for (int i = 0; i < 1000; ++i)
            decoded += document.mayDecode(photograph);
        EXPECT_GE(decoded, 20);
        EXPECT_LT(decoded, 50);
    }
}

TEST(DocumentTest, WarnsOnceUnderEachNumber)
{
    ldomDocument document;
    testing::internal::CaptureStdout();
    // Numbers 1 and 32 are remembered and print once each. The neighbours 0 and 33 lie outside
    // that range and print every time.
    for (const int number : {1, 32, 1, 32, 0, 0, 33, 33})
        document.warnOnce(std::to_string(number).c_str(), number);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "ZRE WARNING: 1\nZRE WARNING: 32\nZRE WARNING: 0\n"
                                                      "ZRE WARNING: 0\nZRE WARNING: 33\nZRE WARNING: 33\n");
}

TEST(DocumentTest, ACopyHasTheNamesAndSettingsButNoNodes)
{
    const auto original = parseXml("<custom/>");
    original->setInterlineScale(2000);
    ldomDocument copy(*original);
    // The name is not a built-in one; it got its number when the original was parsed, and the copy
    // must give the same number.
    EXPECT_EQ(copy.findElementId8("custom"), original->findElementId8("custom"));
    EXPECT_EQ(copy.interlineScale(), 2000);
    EXPECT_NE(copy.registryIndex(), original->registryIndex());
    EXPECT_EQ(copy.rootElement(), nullptr);
}

TEST(DocumentDeathTest, OneDocumentTooManyIsAFatalError)
{
    std::vector<std::unique_ptr<ldomDocument>> documents;
    // The vector keeps the documents alive, so their places stay taken until canCreate() says no.
    while (ldomDocument::canCreate())
        documents.push_back(std::make_unique<ldomDocument>());
    EXPECT_EQ(documents.size(), size_t(kMaxDocuments));
    // The death test runs the constructor in a child process, so the fatal error does not end the
    // test program.
    EXPECT_DEATH(ldomDocument(), "Too many open documents");
}

TEST(EmbeddedFonts, ComeFromTheBookFromOutsideOrFromWhatIsInstalled)
{
    // Declared before the document, so it is still there when the document is destroyed and drops
    // its fonts.
    RecordingFontManager fonts;
    auto document = emptyDocument();
    const std::pair<const Char32*, const char*> rules[] = {
        {U"geor gia", ""}, {U"other.ttf", "Old Style"}, {U"ptserif", "Old Style"}, {U"good.ttf", "Style"},
        {U"", "Nothing"},  {U"FILE://a.ttf", "Far"},    {U"lost.ttf", "Lost"},
    };
    for (const auto& [url, face] : rules)
        document->embeddedFonts().addOrUpdate(url, face, false, false);

    document->loadEmbeddedFontFaces();
    // Seven rules give three fonts. Only "geor gia" resembles Georgia Bold, with case and spaces
    // ignored; its own face is empty, yet the typeface is expected under Old Style, the name in
    // the next two rules. As that name is then served, "ptserif" adds nothing. The rules for
    // Nothing and Lost leave no record.
    EXPECT_EQ(fonts.registered, (std::vector<std::string>{"installed Georgia Bold as Old Style",
                                                          "inside good.ttf as Style", "outside FILE://a.ttf as Far"}));
    document.reset();
    EXPECT_TRUE(fonts.registered.empty());
}
