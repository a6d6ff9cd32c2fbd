// Makes HTML of a MOBI text. Its links name byte offsets of the text, so that has to happen before it is decoded.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// From the body on, with an anchor at each offset that a link or `targets` names. The picture `cover`, unless that is
// empty, becomes the first page.
std::string mobiTextAsHtml(std::string_view text, std::vector<uint32_t> targets, std::string_view cover);

std::string mobiAnchorId(uint32_t offset);
