// The last step of computing a style: what the cascade left open is taken from the parent, and what is relative to the
// parent is resolved. Used by computeNodeStyle.
#pragma once

class ldomNode;
class LVFont;
struct StyleRecord;

// Of the node only its name and its document's settings count, so elements of equal name, cascade and parent get equal
// results.
void completeStyleFromParent(StyleRecord& style, const StyleRecord& parent, const LVFont& parentFont, ldomNode* node);
