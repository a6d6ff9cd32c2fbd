/*
 * Supplies the default look of formulas as CSS text and parses it once for each document that
 * asks. Fractions, scripts and roots become inline tables, with the mathBox elements around their
 * parts as rows or cells, while rows and operators become inline blocks. What depends on font
 * metrics, such as the thickness of rules, the size of scripts and the radical sign, is left to
 * mathmlApplyStyle, which applies this sheet first and then overrides it. The selectors rely on
 * mathBox elements and on attributes such as Mlargeop and Msubsup, so these must be in the tree
 * before styles are computed.
 */
#include "render/mathml/math_stylesheet.h"

#include "dom/document.h"
#include "style/css/style_sheet.h"

// chooseMathFaces puts this list into a style whose family is still open. The adjacent literals
// are joined into one string, so a piece that isn't the last must end with a comma and a space, or
// two names would run together. Names containing spaces are quoted, as is usual in CSS.
const char kMathFaceList[] =
    R"("Latin Modern Math", "STIX Two Math", "XITS Math", "Libertinus Math", "TeX Gyre Termes Math", )"
    R"("TeX Gyre Bonum Math", "TeX Gyre Schola Math", "TeX Gyre Pagella Math", "DejaVu Math TeX Gyre", )"
    R"("Asana Math", "Cambria Math", "Lucida Bright Math", "Minion Math", "FreeSerif")";

// Among selectors of equal weight the later rule wins, so the order matters: an integral gets 2em
// rather than 1.41em, and prescripts end-align, only because those rules come second. Adding `+
// mathBox` leaves out the first box, so scripts get their own alignment while the base stays
// centred. The bar of a fraction and the lines between table rows are borders of rows, which CSS
// draws only with collapsed borders; with `separate` they would vanish. In menclose, `~=` matches
// single words of a list, so "top left" draws both sides.
const char MATHML_CSS[] = R"css(
math {
    font-style: normal; font-weight: normal; letter-spacing: normal; line-height: normal;
    text-indent: 0; direction: ltr; hyphens: none;
}
math[display="block"] { display: block; text-align: center; margin: 0.5em 0; page-break-inside: avoid; }

/* An operator is a block so that the room around it can be margins; a row, so that operators stretch to it alone. */
mo { display: inline-block; }
mo[Mlargeop] { font-size: 1.41em; }
mo[Mlargeop="integral"] { font-size: 2em; }
mrow, mfenced { display: inline-block; white-space: nowrap; }

mfrac { display: inline-table; white-space: nowrap; border-collapse: collapse; margin: 0 1px; }
mfrac > mathBox { display: table-row; text-align: center; }
mfrac[numalign="left"] > mathBox:first-child, mfrac[denomalign="left"] > mathBox:nth-child(2) { text-align: left; }
mfrac[numalign="right"] > mathBox:first-child, mfrac[denomalign="right"] > mathBox:nth-child(2) { text-align: right; }

msub, msup, msubsup, mmultiscripts, munder, mover, munderover, msqrt, mroot { display: inline-table; }
msub > mathBox, msup > mathBox, msubsup > mathBox, mmultiscripts > mathBox, mmultiscripts > mprescripts,
munder > mathBox, mover > mathBox, munderover > mathBox { display: table-cell; text-align: center; }
msub > mathBox + mathBox, msup > mathBox + mathBox, msubsup > mathBox + mathBox,
mmultiscripts > mathBox + mathBox { text-align: start; }
mmultiscripts > mprescripts ~ mathBox { text-align: end; }
munder[align="left"] > mathBox + mathBox, mover[align="left"] > mathBox + mathBox,
munderover[align="left"] > mathBox + mathBox { text-align: left; }
munder[align="right"] > mathBox + mathBox, mover[align="right"] > mathBox + mathBox,
munderover[align="right"] > mathBox + mathBox { text-align: right; }
munder[Msubsup] > mathBox + mathBox, mover[Msubsup] > mathBox + mathBox,
munderover[Msubsup] > mathBox + mathBox { text-align: start; }
msqrt > mathBox, mroot > mathBox { display: table-cell; white-space: nowrap; }

mpadded { display: inline-block; }
menclose { display: inline-block; padding: 0.5ex 0.4em; margin: 1px; }
menclose[notation~="top"], menclose[notation~="actuarial"] { border-top: thin solid; }
menclose[notation~="bottom"], menclose[notation~="madruwb"] { border-bottom: thin solid; }
menclose[notation~="right"], menclose[notation~="actuarial"], menclose[notation~="madruwb"] { border-right: thin solid; }
menclose[notation~="left"] { border-left: thin solid; }
menclose[notation~="box"], menclose[notation~="roundedbox"], menclose[notation~="circle"] { border: thin solid; }
menclose[notation~="roundedbox"] { border-radius: 15%; }
menclose[notation~="circle"] { border-radius: 50%; }
menclose[notation~="horizontalstrike"] { text-decoration: line-through; }

mtable { display: inline-table; vertical-align: middle; border-collapse: separate; border-spacing: 0; text-indent: 0; }
mtr, mlabeledtr { display: table-row; vertical-align: baseline; }
mtd { display: table-cell; text-align: center; vertical-align: inherit; padding: 0.2em 0.3em; }
/* The two sides of an equation stand closer than the columns of a matrix. */
mtd[columnalign="right"] + mtd[columnalign="left"] { padding-left: 0; }

/* A cell's own wish, which names its attribute twice, outweighs that of its row, and that comes behind the table's. */
mtable[columnalign="left"] > * > mtd { text-align: left; }
mtable[columnalign="right"] > * > mtd { text-align: right; }
mtr[columnalign="left"] > mtd, mlabeledtr[columnalign="left"] > mtd { text-align: left; }
mtr[columnalign="right"] > mtd, mlabeledtr[columnalign="right"] > mtd { text-align: right; }
mtr[columnalign="center"] > mtd, mlabeledtr[columnalign="center"] > mtd { text-align: center; }
mtd[columnalign][columnalign="left"] { text-align: left; }
mtd[columnalign][columnalign="right"] { text-align: right; }
mtd[columnalign][columnalign="center"] { text-align: center; }
mtable[rowalign="top"] > * > mtd { vertical-align: top; }
mtable[rowalign="center"] > * > mtd { vertical-align: middle; }
mtable[rowalign="bottom"] > * > mtd { vertical-align: bottom; }
mtr[rowalign="top"] > mtd, mlabeledtr[rowalign="top"] > mtd { vertical-align: top; }
mtr[rowalign="center"] > mtd, mlabeledtr[rowalign="center"] > mtd { vertical-align: middle; }
mtr[rowalign="bottom"] > mtd, mlabeledtr[rowalign="bottom"] > mtd { vertical-align: bottom; }
mtd[rowalign][rowalign="top"] { vertical-align: top; }
mtd[rowalign][rowalign="center"] { vertical-align: middle; }
mtd[rowalign][rowalign="bottom"] { vertical-align: bottom; }

mtable[frame="solid"] { border: thin solid; }
mtable[frame="dashed"] { border: thin dashed; }
mtable[rowlines="solid"], mtable[rowlines="dashed"],
mtable[columnlines="solid"], mtable[columnlines="dashed"] { border-collapse: collapse; }
mtable[rowlines="solid"] > * + mtr, mtable[rowlines="solid"] > * + mlabeledtr { border-top: thin solid; }
mtable[rowlines="dashed"] > * + mtr, mtable[rowlines="dashed"] > * + mlabeledtr { border-top: thin dashed; }
mtable[columnlines="solid"] > * > mtd + mtd { border-left: thin solid; }
mtable[columnlines="dashed"] > * > mtd + mtd { border-left: thin dashed; }

mspace[linebreak="newline"]::before, mspace[linebreak="indentingnewline"]::before { content: "\A"; white-space: pre; }
mspace[linebreak="indentingnewline"]::after { content: ""; display: inline-block; width: 1em; }
mphantom { visibility: hidden; }
ms::before, ms::after { content: '"'; }
ms[lquote]::before { content: attr(lquote); }
ms[rquote]::after { content: attr(rquote); }
merror { display: inline-block; border: 1px solid red; background-color: yellow; }
merror::before { content: "Error: "; }

/* Elementary mathematics, no more than legible. */
mstack, mlongdiv { display: inline-table; font-family: monospace; }
mstack[align="top"], mlongdiv[align="top"] { vertical-align: top; }
mstack[align="center"], mlongdiv[align="center"] { vertical-align: middle; }
mstack[align="bottom"], mlongdiv[align="bottom"] { vertical-align: bottom; }
mstack { text-align: right; border-collapse: collapse; }
msline { display: block; border-bottom: thin solid; }
mstack > *, mlongdiv > mn:first-child { display: table-row; }
mlongdiv > * { display: block; }
mlongdiv > *:first-child::before { display: table-cell; content: "\A0"; }
mlongdiv > *:nth-child(2) { display: table-cell; }
mlongdiv > *:nth-child(2)::after { content: ")"; }
mlongdiv > *:nth-child(3) { border-top: thin solid; }

maction > *:nth-child(n+2), annotation, annotation-xml, mscarry { display: none; }
)css";

// The document owns the sheet, so the reference must not be kept longer than the document.
DocStyleSheet& mathStyleSheetOf(ldomDocument& document)
{
    // Has to be a reference to the document's own pointer: the sheet made below is stored through
    // it, and later calls find it there instead of parsing again.
    std::unique_ptr<DocStyleSheet>& sheet = document.mathStyleSheet();
    if (!sheet) {
        sheet = std::make_unique<DocStyleSheet>(&document);
        // The sheet is already stored at this point, so a call for the same document from within
        // the parse would get it half filled.
        sheet->parseText(MATHML_CSS);
    }
    return *sheet;
}
