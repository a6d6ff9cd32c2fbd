// Turns what stands inside a final block into the sources of its formatter: text runs with their fonts and flags,
// images, inline boxes, floats, list markers and generated text. Called by ldomNode::formatFinalBlock.
#pragma once

#include <cstdint>
#include <span>

#include "core/basic_types.h"
#include "style/style_codes.h"

class FormattedText;
class ldomNode;
class ldomRenderBoxAccess;
struct TextSource;

// Adds the node with all below it. `outer` is what its text inherits. The flags (LSRC_) come from the enclosing element
// with the paragraph start and the clears that wait for a source, and keep what still waits afterwards. For the block
// itself: its getTextAlignFlags and kLineHeightOfStyle.
void layoutFinalBlock(ldomNode* node, FormattedText& formatter, ldomRenderBoxAccess& blockBox, TextSource& outer,
                      bool* firstTextOfLink = nullptr);

// The element's line-height in pixels, with the reader's line spacing unless the book gives device pixels.
int lineHeightOf(ldomNode* element, bool mayEnlarge = true);

void applyTextTransform(TextTransform transform, std::span<Char32> text);
