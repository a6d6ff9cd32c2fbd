// Turns what stands inside a final block into the sources of its formatter: text runs with their fonts and flags,
// images, inline boxes, floats, list markers and generated text. Called by ldomNode::formatFinalBlock.
#pragma once

#include <cstdint>
#include <span>

#include "core/basic_types.h"
#include "style/style_codes.h"

class FormattedText;
class TextLanguageConfig;
class ldomNode;
class ldomRenderBoxAccess;

// Adds the node with all below it. `flags` (LSRC_) come from the enclosing element with the paragraph start and the
// clears that wait for a source, and keep what still waits afterwards. For the block itself: its getTextAlignFlags,
// indent 0 and line height -1.
void layoutFinalBlock(ldomNode* node, FormattedText& formatter, ldomRenderBoxAccess& blockBox, uint32_t* flags,
                      int indent, int lineHeight, TextLanguageConfig* language, int verticalOffset = 0,
                      bool* firstTextOfLink = nullptr);

// The element's line-height in pixels, with the reader's line spacing unless the book gives device pixels.
int lineHeightOf(ldomNode* element, bool mayEnlarge = true);

void applyTextTransform(TextTransform transform, std::span<Char32> text);
