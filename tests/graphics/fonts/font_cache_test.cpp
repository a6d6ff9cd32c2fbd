/*
 * Checks how the font cache finds, lists and drops fonts. It keeps registered faces, which have no
 * font object, and live fonts made from them at some size; both enter through update(), the former
 * with an empty reference. A search weighs names, weight, slant, family and document, and answers
 * with a live font if one fits or else with the registered face. The tests about dropping count
 * living objects through a global, which has to be back at 0 when a test ends.
 */
#include "graphics/fonts/font_cache.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "core/text/string_list.h"
#include "support/recording_log.h"

namespace {

// Raised and lowered by EmptyFont, so a leak or an early deletion shows as a wrong number.
int livingFonts = 0;

// A font that can only be held and have a fallback.
class EmptyFont : public LVFont {
public:
    EmptyFont() { ++livingFonts; }
    ~EmptyFont() override { --livingFonts; }

    int fontSize() const override { return 0; }
    int fontHeight() const override { return 0; }
    int fontBaseline() const override { return 0; }
    int measureChars(const Char32*, int, uint16_t*, uint8_t*, int, Char32, const TextMeasuring&) override { return 0; }
    int drawText(LVDrawBuf&, int, int, const Char32*, int, Char32, const TextDrawing&) override { return 0; }
    bool glyphMetrics(Char32, GlyphMetrics&, Char32, uint32_t) override { return false; }
    // Holds a counted reference, so fonts that are each other's fallback keep each other alive.
    void attachFallbackFont(const FontRef& font) override { _fallback = font; }
    LVFont* attachedFallbackFont() const override { return _fallback.get(); }

private:
    FontRef _fallback;
};

// A face as it is registered, with no size yet; sized() turns it into the definition of a live
// font. The document number -1 means that it belongs to no document.
FontDefinition face(const char* typeface, int weight = 400, int italic = 0, int documentId = -1)
{
    FontDefinition definition;
    definition.typeface = typeface;
    definition.fileName = String8(typeface) + ".ttf";
    definition.weight = weight;
    definition.italic = italic;
    definition.family = GenericFontFamily::SansSerif;
    definition.faceIndex = 0;
    definition.documentId = documentId;
    return definition;
}

FontDefinition sized(FontDefinition definition, int size, int features = 0)
{
    definition.size = size;
    definition.features = features;
    return definition;
}

FontDefinition request(const char* typefaces, int size = 16, int weight = 400, int italic = 0)
{
    FontDefinition definition;
    definition.typeface = typefaces;
    definition.size = size;
    definition.weight = weight;
    definition.italic = italic;
    definition.features = 0;
    return definition;
}

} // namespace

TEST(FontMatching, ChoosesTheBestFace)
{
    LVFontCache cache;
    // An empty cache has nothing to fall back on and answers null; once faces are registered, an
    // unknown name still gets one of them.
    EXPECT_FALSE(cache.find(request("A"), false));

    FontDefinition serif = face("Serif");
    serif.family = GenericFontFamily::Serif;
    FontDefinition mono = face("Mono");
    mono.family = GenericFontFamily::Monospace;
    // The order is meant to mislead: the monospace face comes first, and "A" is registered in bold
    // before regular. Taking the first entry would fail several cases below.
    const FontDefinition faces[] = {
        mono,  face("A", 700),          face("A", 400),     face("A", 400, 1), face("B", 400), face("B", 400, 2),
        serif, face("Book", 400, 0, 3), face("Ann's, thin")};
    for (const FontDefinition& definition : faces)
        cache.update(definition, {});

    struct Case {
        const char* typefaces;
        int weight;
        int italic;
        GenericFontFamily family;
        int documentId;
        const char* typeface;
        int foundWeight;
        int foundItalic;
    };
    using enum GenericFontFamily;
    // At weight 550 both faces of "A" are 150 away. "Book" belongs to document 3, so documents 5
    // and -1 pass over it and get the next name in the list.
    const Case cases[] = {
        {"A", 400, 0, Any, -1, "A", 400, 0},
        {"A", 900, 0, Any, -1, "A", 700, 0},
        {"A", 550, 0, Any, -1, "A", 400, 0}, // of two that are equally far the lighter one
        {"A", 400, 1, Any, -1, "A", 400, 1},
        {"B", 400, 1, Any, -1, "B", 400, 2}, // slanted for want of an italic face
        {"Unknown, 'B', A", 400, 0, Any, -1, "B", 400, 0},
        {"Ann's, thin", 400, 0, Any, -1, "Ann's, thin", 400, 0}, // a name, though it looks like a list
        {"A, B", 400, 0, Any, -1, "A", 400, 0},
        {"B, A", 400, 0, Any, -1, "B", 400, 0},
        {"Unknown", 400, 0, Serif, -1, "Serif", 400, 0},
        {"Unknown", 400, 0, Monospace, -1, "Mono", 400, 0},
        {"Unknown", 400, 0, Cursive, -1, "A", 400, 0}, // anything but monospace
        {"", 700, 0, SansSerif, -1, "A", 700, 0},
        {"Book, B", 400, 0, Any, 3, "Book", 400, 0},
        {"Book, B", 400, 0, Any, 5, "B", 400, 0},
        {"Book, B", 400, 0, Any, -1, "B", 400, 0},
    };
    for (const Case& c : cases) {
        FontDefinition wanted = request(c.typefaces, 16, c.weight, c.italic);
        wanted.family = c.family;
        wanted.documentId = c.documentId;
        const FontDefinition& found = cache.find(wanted, false)->definition;
        const std::string asked = std::string(c.typefaces) + " " + std::to_string(c.weight);
        EXPECT_STREQ(found.typeface.data(), c.typeface) << asked;
        EXPECT_EQ(found.weight, c.foundWeight) << asked;
        EXPECT_EQ(found.italic, c.foundItalic) << asked;
    }

    // The reader's own typeface wins where its bias counts.
    EXPECT_TRUE(cache.setTypefaceBias("B", 1000000, true));
    // The bias outweighs even a matching name, but just in searches that ask for it to count.
    EXPECT_STREQ(cache.find(request("A"), true)->definition.typeface.data(), "B");
    EXPECT_STREQ(cache.find(request("A"), false)->definition.typeface.data(), "A");
    // Failing for an unknown name still removes the bias set before, so "A" wins again.
    EXPECT_FALSE(cache.setTypefaceBias("Unknown", 1, true));
    EXPECT_STREQ(cache.find(request("A"), true)->definition.typeface.data(), "A");
}

TEST(FontMatching, SharesLiveFontsThatFit)
{
    LVFontCache cache;
    cache.update(face("A"), {});
    const FontRef font(new EmptyFont);
    const FontRef bold(new EmptyFont);
    cache.update(sized(face("A"), 16), font);
    FontDefinition emboldened = sized(face("A", 700), 16);
    // Marks a weight of 700 that was made by emboldening and not by the face itself.
    emboldened.realWeight = false;
    cache.update(emboldened, bold);

    struct Case {
        FontDefinition request;
        LVFont* font; // null: the registered face
    };
    FontDefinition otherFeatures = request("A");
    otherFeatures.features = 7;
    // A live font must match in size and features; otherwise the registered face is returned,
    // whose font is null. A weight of 720 is close enough to 700 to share the emboldened font.
    const Case cases[] = {
        {request("A"), font.get()},
        {request("A", 17), nullptr},
        {request("A", 16, 700), bold.get()},
        {request("A", 16, 720), bold.get()},
        {request("A", 16, 750), font.get()}, // nearer than what was emboldened to 700: a base for a new one
        {otherFeatures, nullptr},
    };
    for (const Case& c : cases)
        EXPECT_EQ(cache.find(c.request, false)->font.get(), c.font) << c.request.size << ' ' << c.request.weight;

    EXPECT_EQ(cache.findByTypefaceAndSize("A", 16)->font, font);
    // An entry is found here, but it is the registered face without a font; for an unknown
    // typeface there is no entry at all.
    EXPECT_FALSE(cache.findByTypefaceAndSize("A", 17)->font);
    EXPECT_FALSE(cache.findByTypefaceAndSize("Unknown", 16));
}

TEST(FontCache, ListsEachFaceOnce)
{
    LVFontCache cache;
    // The second regular "B" is merged with the first. Another set of features makes an entry of
    // its own, so there are five: "B" three times, "A" and "C".
    for (const FontDefinition& definition : {face("B", 700), face("A"), face("B"), face("B"), face("C", 400, 0, 3)})
        cache.update(definition, {});
    FontDefinition otherFeatures = face("B");
    otherFeatures.features = 1;
    cache.update(otherFeatures, {});
    EXPECT_EQ(cache.registeredFaces().size(), 5u);
    // Sorted and without repeats, though two of the entries have weight 400.
    EXPECT_EQ(cache.availableWeights("B"), (std::vector{400, 700}));

    String32List names;
    names.add(U"old");
    cache.typefaceNames(names);
    // The list is emptied first, so "old" is gone. Names come sorted, and "C" is left out because
    // it belongs to a document.
    ASSERT_EQ(names.count(), 2);
    EXPECT_TRUE(names[0] == U"A" && names[1] == U"B");
    cache.fontFileNames(names);
    EXPECT_TRUE(names.count() == 2 && names[0] == U"A.ttf");

    FontDefinition otherFile = face("A");
    otherFile.fileName = "copy.ttf";
    // The same face from another file is a duplicate. Entries stay in the order of registration,
    // so "A" is the second.
    EXPECT_EQ(cache.findDuplicate(otherFile), &cache.registeredFaces()[1].definition);
    otherFile.documentId = 3; // a document may bring its own
    EXPECT_FALSE(cache.findDuplicate(otherFile));
    EXPECT_TRUE(cache.findDocumentFontFile(3, "C.ttf"));
    EXPECT_FALSE(cache.findDocumentFontFile(3, "A.ttf"));
}

TEST(FontCache, DropsWhatNobodyUses)
{
    {
        RecordingLog log;
        LVFontCache cache;
        FontRef held(new EmptyFont);
        std::vector<FontRef> sizes{new EmptyFont, new EmptyFont, new EmptyFont};
        cache.update(sized(face("held"), 10), held);
        for (int i = 0; i < 3; ++i)
            cache.update(sized(face("A"), 11 + i), sizes[size_t(i)]);
        // After the references in the vector are cleared, font 11 is held by the cache and by this
        // fallback link. Fonts 12 and 13 hold each other, so their reference counts alone would
        // never reach zero.
        held->attachFallbackFont(sizes[0]);     // in use through the one that is held
        sizes[1]->attachFallbackFont(sizes[2]); // a ring of its own
        sizes[2]->attachFallbackFont(sizes[1]);
        sizes.clear();

        cache.gc();
        // What remains is the held font and its fallback; the ring goes, though its members refer
        // to each other.
        EXPECT_EQ(livingFonts, 2);
        EXPECT_TRUE(log.has("TRACE dropping font instance A[13] by gc()"));
        EXPECT_TRUE(log.has("DEBUG LVFontCache::gc() : 2 fonts still used, 2 fonts dropped"));
        held.clear();
        // One call is enough for both, even though font 11 is free only once the font that refers
        // to it counts as unused.
        cache.gc();
        EXPECT_EQ(livingFonts, 0);

        // A font that is its own fallback. No gc() follows, so the destructor of the cache has to
        // break the ring at the end of the block.
        FontRef ring(new EmptyFont);
        ring->attachFallbackFont(ring);
        cache.update(sized(face("A"), 11), ring);
    }
    // Checked outside the block, when the cache and all local references are gone.
    EXPECT_EQ(livingFonts, 0);
}

TEST(FontCache, ForgetsTheFontsOfADocument)
{
    LVFontCache cache;
    cache.update(face("A"), {});
    cache.update(face("Book", 400, 0, 3), {});
    const FontRef held(new EmptyFont);
    cache.update(sized(face("A"), 16), new EmptyFont);
    cache.update(sized(face("Book", 400, 0, 3), 16), held);
    cache.update(sized(face("Book", 400, 0, 3), 17), new EmptyFont);

    // -1 stands for no document, so this call must not drop the ordinary fonts that carry that
    // number.
    cache.dropDocumentFonts(-1);
    EXPECT_EQ(livingFonts, 3);
    cache.dropDocumentFonts(3);
    EXPECT_EQ(cache.registeredFaces().size(), 1u);
    // Size 17 of "Book" is deleted. Size 16 leaves the cache but lives on through the reference
    // held here, next to the live font of "A".
    EXPECT_EQ(livingFonts, 2);

    // The next document may get the same number.
    FontDefinition wanted = request("Book");
    wanted.documentId = 3;
    // Nothing of the old "Book" may turn up under the number it had, so the search ends at the
    // remaining face.
    EXPECT_STREQ(cache.find(wanted, false)->definition.typeface.data(), "A");
}
