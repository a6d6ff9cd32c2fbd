// The page-break values that reach a node from its own style and from its ancestors, and the break rules
// (LINE_BREAK_AUTO, LINE_BREAK_AVOID, LINE_BREAK_ALWAYS) that they mean to the page splitter.
#pragma once

#include "style/style_codes.h"

class ldomNode;

// The node's own value, or that of an ancestor whose content begins with it. The value is used up: the style that had
// it gets Auto, so that the ancestor does not break again.
PageBreak getPageBreakBefore(ldomNode* node);
// The node's own value, or that of an ancestor that ends with it.
PageBreak getPageBreakAfter(ldomNode* node);
// The value of the nearest element around the node that has one.
PageBreak getPageBreakInside(ldomNode* node);

int pageBreakRuleOf(PageBreak value);

// Whether only empty or tiny blocks stand before the child.
bool isFirstContentChild(ldomNode* parent, ldomNode* child);

// The rule before a block's first line in the legacy layout; uses the value up as getPageBreakBefore does.
int legacyBreakBeforeRule(ldomNode* node, int baseWidth);
