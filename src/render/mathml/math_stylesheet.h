// The built-in stylesheet that turns MathML elements into inline blocks and inline tables, and the faces for formulas.
#pragma once

class DocStyleSheet;
class ldomDocument;

extern const char MATHML_CSS[];
extern const char kMathFaceList[]; // as the value of font-family, the best first

// The document's own parsed copy of MATHML_CSS, made when it is first asked for: the ids of names differ between
// documents.
DocStyleSheet& mathStyleSheetOf(ldomDocument& document);
