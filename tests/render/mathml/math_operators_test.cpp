/*
 * Checks which notes operators and the elements around them receive when a formula is set up. Each
 * case marks one element with the id `it`, and `notesIn` turns its attributes into a line of text
 * to compare. The notes depend on the place of the operator in its row, on the operator dictionary
 * and on attributes in the markup, and the three tests take these in turn, ending with elements
 * that wrap an operator.
 */
#include "render/mathml/math_operators.h"

#include <gtest/gtest.h>

#include "dom/tree/node.h"
#include "support/styled_document.h"
#include "support/texts.h"

namespace {

// What the set-up has noted on the element with the id "it".
std::string notesIn(const std::string& content)
{
    const StyledDocument book("<p><math>" + content + "</math></p>");
    const ldomNode* element = book.byId("it");
    std::string notes;
    // Walking the ids in their numeric order makes the text independent of the order in which the
    // notes were set. It relies on the ids of all notes lying between these two. A note without a
    // value is shown by its name alone.
    for (uint16_t id = AttributeId::ML; id <= AttributeId::Maccentunder; ++id) {
        for (int i = 0; i < element->attributeCount(); ++i) {
            if (element->attributeAt(i)->nameId != id)
                continue;
            const std::string value = utf8(element->attributeValueAt(i));
            notes +=
                (notes.empty() ? "" : " ") + utf8(element->attributeNameAt(i)) + (value.empty() ? "" : "=" + value);
        }
    }
    return notes;
}

using Cases = std::initializer_list<std::pair<std::string, std::string>>;

} // namespace

TEST(MathOperators, TakeTheFormOfTheirPlace)
{
    // First in a row means prefix, last postfix and anything else infix; a table cell counts as a
    // row. If the dictionary lacks the form of the place, another form is taken and marked with
    // `-f`: a closing `=` is postfix by place but has just an infix entry. An unknown text like
    // `snark` gets no form at all.
    for (const auto& [content, notes] : Cases{
             {"<mi>a</mi><mo id='it'>-</mo><mi>b</mi>", "ML=4 MR=4 Mform=infix"},
             {"<mo id='it'>-</mo><mi>b</mi>", "MR=1 Mform=prefix"},
             {"<mtable><mtr><mtd><mo id='it'>-</mo><mn>2</mn></mtd></mtr></mtable>", "MR=1 Mform=prefix"},
             {"<mi>a</mi><mo id='it'>=</mo>", "ML=5 MR=5 Mform=infix-f"},
             {"<mi>a</mi><mo id='it'>)</mo>", "Mform=postfix Mtransform=vstretch Msymmetric"},
             {"<mi>a</mi><mo id='it'>\u232A</mo>", "Mform=postfix Mtransform=vstretch Msymmetric"},
             {"<mi>a</mi><mo id='it'>snark</mo><mi>b</mi>", "ML=5 MR=5"},
             {"<msub><mi>a</mi><mrow><mi>i</mi><mo id='it'>+</mo><mn>1</mn></mrow></msub>", "Mform=infix"},
         })
        EXPECT_EQ(notesIn(content), notes) << content;
}

TEST(MathOperators, ObeyTheirAttributes)
{
    // An operator alone in its row counts as infix, hence the `-f` for `(` and `∫`, which are
    // found as prefix. Values match in any case. A negative `rspace` is refused, so the 4 from the
    // dictionary stays.
    for (const auto& [content, notes] : Cases{
             {"<mo id='it' form='Prefix'>+</mo>", "MR=1 Mform=prefix"},
             {"<mo id='it' lspace='2PX' rspace='negativethinmathspace'>+</mo>", "ML=2px MR=4 Mform=infix"},
             {"<mo id='it' stretchy='false' symmetric='false'>(</mo>", "Mform=prefix-f"},
             {"<mo id='it' displaystyle='true'>∫</mo>", "MR=1 Mform=prefix-f Mlargeop=integral Msymmetric"},
             {"<mo id='it' displaystyle='true' largeop='false'>∫</mo>", "MR=1 Mform=prefix-f Msymmetric"},
         })
        EXPECT_EQ(notesIn(content), notes) << content;
}

TEST(MathOperators, PassTheirRoleToWhatEmbellishesThem)
{
    // An `mrow` whose other content is just space-like, such as `mtext`, acts as the operator
    // inside it. `msup` passes the stretching on and `mfrac` doesn't. Outside display style the
    // limits of `∑` are noted to go beside it. `^` is an accent by the dictionary unless `accent`
    // says no, and that leaves its stretching alone.
    for (const auto& [content, notes] : Cases{
             {"<mrow id='it'><mo>-</mo><mtext>t</mtext></mrow><mi>a</mi>", "MR=1 Memb=top"},
             {"<munder id='it'><mo>∑</mo><mi>i</mi></munder><mi>a</mi>", "ML=1 MR=2 Memb=top Msubsup"},
             {"<munder id='it' displaystyle='true'><mo>∑</mo><mi>i</mi></munder><mi>a</mi>", "ML=1 MR=2 Memb=top"},
             {"<mi>a</mi><msup id='it'><mo>)</mo><mn>2</mn></msup>", "Memb=top Mtransform=vstretch"},
             {"<mi>a</mi><mfrac id='it'><mo>)</mo><mn>2</mn></mfrac>", "Memb=top"},
             {"<mover id='it'><mi>a</mi><mo>^</mo></mover>", "has-hstretch Maccent"},
             {"<mover id='it' accent='false'><mi>a</mi><mo>^</mo></mover>", "has-hstretch"},
         })
        EXPECT_EQ(notesIn(content), notes) << content;
}
