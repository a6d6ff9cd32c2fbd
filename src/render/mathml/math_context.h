// What an element's place in its formula says about its size and posture: display style, cramping and script level.
#pragma once

class ldomNode;

// Notes them in the attributes MD, MS and MN of an element whose own attributes are complete.
void noteMathContext(ldomNode* element);
