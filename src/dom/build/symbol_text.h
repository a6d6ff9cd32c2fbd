// Texts that a page sets in a typeface of symbols, as Word writes them into HTML: "ü" in Wingdings is a check mark.
#pragma once

class ldomNode;

// For an element that has its style and its content. Where the reader has no such typeface, the element's texts become
// the characters that are meant, up to elements with typefaces of their own.
void showTextInSymbols(ldomNode& element);
