// The size in pixels that a picture gets from its own size and its element's style.
#pragma once

class ldomNode;

// maxWidth and maxHeight are what percentages refer to; against a negative one a percentage counts as not given.
// False for a node that is no `img` or `image`. A picture that can't be opened counts as 16 x 16.
bool getStyledImageSize(ldomNode* node, int& width, int& height, int maxWidth = -1, int maxHeight = -1);
