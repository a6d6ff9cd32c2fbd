// Tables of layout cases: markup and CSS, and the boxes or pages that they must give on a page of 200 x 100.
#pragma once

#include <string>
#include <vector>

#include "dom/tree/render_box.h"
#include "support/styled_document.h"

class LaidOut : public StyledDocument {
public:
    LaidOut(const std::string& html, const std::string& css, uint32_t flags = BRF_FULL_FEATURED);

    // A paragraph as drawing formats it: "80+110 0+170" is the x and the width of two lines.
    std::string linesOf(std::string_view id) const;
};

struct LayoutCase {
    const char* name;
    std::string html;
    std::string css;
    std::string expected;
    uint32_t flags = BRF_FULL_FEATURED;
};

// Both take from each case's flags only those that are allowed.
void expectBoxes(const std::vector<LayoutCase>& cases, uint32_t allowedFlags = BRF_FULL_FEATURED); // "id x,y WxH; ..."
void expectPages(const std::vector<LayoutCase>& cases, uint32_t allowedFlags = BRF_FULL_FEATURED); // see pageDump
