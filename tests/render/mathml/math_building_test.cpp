/*
 * Checks what a parsed formula looks like once the builder has reworked its markup, before styles
 * or layout come in. Each case parses a `math` element and compares either the dumped tree or the
 * bare text. `built` strips the dump down to the tags and a few chosen attributes, so a case
 * states just the notes it is about. `textOf` sees the characters after variants, trimming,
 * escapes and fences have been applied. The last two tests read attributes that are worked out for
 * nested elements.
 */
#include "render/mathml/math_building.h"

#include <gtest/gtest.h>

#include <regex>

#include "dom/tree/node.h"
#include "support/parsed_document.h"
#include "support/texts.h"

namespace {

// What becomes of the content of a `math` element; of the attributes only those are shown that `kept` matches.
std::string built(const std::string& content, const std::string& kept = "src|colspan",
                  const std::string& display = "inline")
{
    // The content sits inside single-quoted markup, so cases may use either kind of quote in their
    // own attributes.
    const std::string dump = xmlDump(parseXml("<math display='" + display + "'>" + content + "</math>"));
    // The first lookahead spares attributes whose whole name matches `kept`; the last one demands
    // a `>` before the next `<`, so words in the text between tags survive. With the default, `
    // src="a.png"` stays and any other attribute goes, with or without a value.
    const std::string plain =
        std::regex_replace(dump, std::regex(" (?!(" + kept + ")\\b)[\\w-]+(=\"[^\"]*\")?(?=[^<]*>)"), "");
    // Cuts off the outer `math` tags: the content starts after the first `>` and ends before the
    // last `<`.
    const size_t start = plain.find('>') + 1;
    return plain.substr(start, plain.rfind('<') - start);
}

std::string textOf(const std::string& content)
{
    return utf8(parseXml("<math>" + content + "</math>")->rootElement()->textContent());
}

} // namespace

TEST(MathText, TakesTheLettersOfItsVariant)
{
    // A single letter in `mi` turns italic, while `sin`, digits and `mn` stay upright. Some
    // letters lie outside the regular alphabets of Unicode, such as ℎ, ℝ, ℬ and ℭ, so adding an
    // offset to the letter would give wrong characters there. Names of variants match in any case,
    // and an unknown one leaves the inherited variant in force, here bold, which has no form for
    // `+`.
    const std::pair<std::string, std::string> cases[] = {
        {"<mi>x</mi><mi>h</mi><mi>α</mi>", "𝑥ℎ𝛼"},
        {"<mi>sin</mi><mi mathvariant='normal'>x</mi><mi>2</mi><mn>x</mn>", "sinx2x"},
        {"<mi mathvariant='Double-Struck'>RA1</mi>", "ℝ𝔸𝟙"},
        {"<mi mathvariant='script'>ABl</mi><mi mathvariant='fraktur'>Cg</mi>", "𝒜ℬ𝓁ℭ𝔤"},
        {"<mi mathvariant='bold-sans-serif'>aΩϑ∇</mi><mi mathvariant='tailed'>ج</mi>", "𝗮𝝮𝞋𝝯\U0001EE42"},
        {"<mstyle mathvariant='bold'><mi mathvariant='unheard-of'>v+</mi></mstyle>", "𝐯+"},
    };
    for (const auto& [content, text] : cases)
        EXPECT_EQ(textOf(content), text);
}

TEST(MathText, StaysOnlyInTokensAndIsTidiedThere)
{
    // Text directly in `math`, `mrow` or `msqrt` is dropped. A hyphen becomes a minus sign where
    // it is the whole content of an `mo`, so `--` and `mtext` keep theirs. Outer blanks of `mtext`
    // become no-break spaces. In `ms` a backslash goes before the element's own quote characters:
    // `"` is escaped with the default quotes but not between `[` and `]`.
    const std::pair<std::string, std::string> cases[] = {
        {"a<mrow>b<mn> 1 </mn></mrow><msqrt>c</msqrt>", "1"},
        {"<mo>-</mo><mo>--</mo><mtext>-</mtext>", "−---"},
        {"<mo>&#x302;</mo><mo>&#x305;</mo><mo>&#x301;</mo><mo>&#x307;</mo>", "ˆ¯´˙"},
        {"<mtext> if </mtext><mtext>so</mtext>", "\u00A0if\u00A0so"},
        {"<mi>f</mi><mi>′</mi>", "𝑓\u200A\u2060′"},
        {"<ms>a\"b</ms><ms lquote='[' rquote=']'>[\"]</ms><ms lquote=''>c</ms>", "a\\\"b\\[\"\\]c"},
    };
    for (const auto& [content, text] : cases)
        EXPECT_EQ(textOf(content), text);
}

TEST(MathBuilding, GivesEachPartOfAConstructItsBox)
{
    // Parts with a place of their own get a `mathBox` each, whereas the children of `msqrt` share
    // one and an empty one follows. `mprescripts` stays unboxed because it is a divider and no
    // part.
    const std::pair<std::string, std::string> cases[] = {
        {"<mfrac> <mn>1</mn> <msup><mn>2</mn><mn>3</mn></msup> </mfrac>",
         "<mfrac><mathBox><mn>1</mn></mathBox><mathBox><msup><mathBox><mn>2</mn></mathBox>"
         "<mathBox><mn>3</mn></mathBox></msup></mathBox></mfrac>"},
        {"<msqrt><mn>1</mn><mn>2</mn></msqrt>", "<msqrt><mathBox><mn>1</mn><mn>2</mn></mathBox><mathBox/></msqrt>"},
        {"<mmultiscripts><mn>1</mn><mprescripts/><none/></mmultiscripts>",
         "<mmultiscripts><mathBox><mn>1</mn></mathBox><mprescripts/><mathBox><none/></mathBox></mmultiscripts>"},
        {"<mfenced><mn>1</mn><mn>2</mn></mfenced>",
         "<mfenced><mo>(</mo><mrow><mn>1</mn><mo>,</mo><mn>2</mn></mrow><mo>)</mo></mfenced>"},
        {"<mglyph src='a.png'/>", "<mglyph src=\"a.png\"><img src=\"a.png\"/></mglyph>"},
        {"<mtd columnspan='2'/>", "<mtd colspan=\"2\"/>"},
    };
    for (const auto& [content, tree] : cases)
        EXPECT_EQ(built(content), tree);
}

TEST(MathBuilding, RepeatsTheLastSeparatorOfAFence)
{
    const std::string five = "<mn>1</mn><mn>2</mn><mn>3</mn><mn>4</mn><mn>5</mn></mfenced>";
    // Blanks in the list don't count, so the separators are `;`, `;` and `,`; four gaps need four,
    // and the comma serves twice. An empty `close` gives no fence, and a list of blanks gives no
    // separators.
    EXPECT_EQ(textOf("<mfenced separators='; ; ,' open='[' close=''>" + five), "[1;2;3,4,5");
    EXPECT_EQ(textOf("<mfenced separators=' '>" + five), "(12345)");
}

TEST(MathBuilding, CountsScriptLevels)
{
    const auto levelsIn = [](const std::string& content, const std::string& display = "inline") {
        // Once `built` has left no attribute but MN, the first alternative swaps an opening tag
        // for its value and the second deletes the other tags. An empty element that closes itself
        // falls to the second, so its value doesn't show. The commas are the text of tokens and
        // mark where the values before them end.
        return std::regex_replace(built(content, "MN", display), std::regex("<\\w+ MN=\"([^\"]*)\">|<[^>]*>"), "$1");
    };
    EXPECT_EQ(levelsIn("<msup><mi/><msub><mi>,</mi><msub><mi>,</mi><mi/></msub></msub></msup>"), "0+1,1+1,+1");
    EXPECT_EQ(levelsIn("<msub><mi/><mroot><mi>,</mi><mi/></mroot></msub>"), "0+1,1+2");
    EXPECT_EQ(levelsIn("<mfrac><mi>,</mi><mi/></mfrac>"), "0+1,0+1");
    // In block display the halves of a fraction bring no new values, which leaves the bare comma.
    EXPECT_EQ(levelsIn("<mfrac><mi>,</mi><mi/></mfrac>", "block"), ",");
    EXPECT_EQ(levelsIn("<munderover accent='true'><mi/><mi>,</mi><mi/></munderover>"), "0+1,");
}

TEST(MathBuilding, HandsDisplayStyleAndNormalShiftDownToBasesOnly)
{
    const auto tokensWith = [](uint16_t note, const std::string& content) {
        const auto document = parseXml("<math display='block'>" + content + "</math>");
        String32 tokens;
        document->rootElement()->visitElements([&](ldomNode* element) {
            // Just the numbers are gathered, so the digits that come out name the places in the
            // formula that carry the note.
            if (element->nameId() == ElementId::mn && element->hasAttribute(note))
                tokens += element->textContent();
        });
        return utf8(tokens);
    };
    const std::string formula = "<msubsup><mn>1</mn><mn>2</mn><mn>3</mn></msubsup><mfrac><mn>4</mn><mn>5</mn></mfrac>"
                                "<msqrt><mn>6</mn></msqrt><mtable><mtr><mtd><mn>7</mn></mtd></mtr></mtable>"
                                "<mstyle displaystyle='false'><mn>8</mn><mn displaystyle='true'>9</mn></mstyle>";
    // Scripts (2, 3), halves of a fraction (4, 5) and table cells (7) lose it, and 8 has it
    // switched off. The 9 gets it back through its own attribute, though its parent says false.
    EXPECT_EQ(tokensWith(AttributeId::MD, formula), "169");
    // Missing are the subscript 2, the denominator 5 and the radicand 6; `displaystyle` has no say
    // here, as 8 and 9 show.
    EXPECT_EQ(tokensWith(AttributeId::MS, formula), "134789");
}
