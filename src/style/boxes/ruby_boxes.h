// Ruby is laid out as small tables that stand in the line: one for each base with its annotations, in an inlineBox.
// rubyBox elements supply the table ("rseg"), and the rows ("rbc", "rtc") and cells ("rb", "rt") that the book left
// out.
#pragma once

class ldomNode;

// Boxes the children of an element of display ruby, unless that was done before, and gives the parts their methods.
void boxRuby(ldomNode* ruby);

bool isRubyAnnotation(const ldomNode* node); // by its name, and so are the parentheses for those who show no ruby
