// The boxes around one element each: a floatBox around a float, an inlineBox around an inline block, a ruby segment or
// a block inside an inline element. Such a box stands in for its child towards the parent, and so takes its style from
// it. Also the small steps that all boxing shares.
#pragma once

#include <cstdint>

#include "style/render_method.h"
#include "style/style_codes.h"

class ldomNode;
struct StyleRecord;

bool isImageElement(const ldomNode* node);
Display displayOf(const ldomNode* node); // Inherit for a node without a style

// Puts a new element in the place of this one, around it. It has no style yet.
ldomNode* wrapElement(ldomNode* element, uint16_t boxId);
// Gives a new box, which is in the tree, its style and its method.
void completeBox(ldomNode* box, RenderMethod method);

// Wrap the element if it floats, or is an inline block, unless it has its box already.
void boxFloat(ldomNode* element);
void boxInlineBlock(ldomNode* element);

// Brings the style and method of a floatBox or inlineBox up to date with its child. False for any other element, for a
// box that the document's flags don't call for any more, and for one that a book wrote itself with other content.
bool followWrappedChild(ldomNode* box);

// Whether an inlineBox stands for what takes part in its line, not for a block between lines.
bool holdsInlineBlock(const ldomNode* inlineBox);

// Set what a box's style takes from its child, as far as that has a style yet.
void takeRoleOfFloat(StyleRecord& style, const ldomNode* floatBox);
void takeRoleOfInlineBlock(StyleRecord& style, const ldomNode* inlineBox);
