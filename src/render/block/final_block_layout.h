// A paragraph in the enhanced block layout: its text is formatted between the floats, and its lines go to the flow.
#pragma once

class BlockFlowState;
struct BlockElement;

// The element's render box has its position and width already.
void layoutFinalBlockElement(BlockFlowState& flow, const BlockElement& element);
