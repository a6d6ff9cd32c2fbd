// A page list as one line of text: "0-60[1000-1020] 60-100" is a page with one footnote, and a page without.
#pragma once

#include <string>

#include "render/pages/page_list.h"

inline std::string pageDump(const PageList& pages)
{
    const auto band = [](int start, int height) {
        return std::to_string(start) + "-" + std::to_string(start + height);
    };
    std::string dump;
    for (const PageEntry& page : pages) {
        dump += (dump.empty() ? "" : " ") + band(page.start, page.height);
        for (const FootnoteFragment& fragment : page.footnotes)
            dump += "[" + band(fragment.start, fragment.height) + "]";
    }
    return dump;
}
