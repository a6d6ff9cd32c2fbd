/*
 * Lays out small documents and turns the result into text, so that a whole case is one string
 * comparison. The constructor of LaidOut does the layout, and the table functions make a new page
 * for every case, which keeps cases apart. A mismatch is reported under the case's name and
 * doesn't stop the rest.
 */
#include "support/layout_cases.h"

#include <gtest/gtest.h>

#include <sstream>

#include "render/text/formatted_text.h"
#include "support/page_dump.h"

LaidOut::LaidOut(const std::string& html, const std::string& css, uint32_t flags)
    : StyledDocument(html, css, {.blockRenderingFlags = flags})
{
    layOut();
}

std::string LaidOut::linesOf(std::string_view id) const
{
    ldomRenderBoxAccess box(byId(id));
    LVRef<FormattedText> text;
    // Formats the paragraph anew at the inner width of its box, which needs the layout that the
    // constructor made.
    byId(id)->formatFinalBlock(text, box, box.getInnerBoxWidth());

    std::ostringstream dump;
    for (const FormattedLine& line : text->lines())
        dump << (dump.tellp() > 0 ? " " : "") << line.x << '+' << line.width;
    return dump.str();
}

void expectBoxes(const std::vector<LayoutCase>& cases, uint32_t allowedFlags)
{
    for (const LayoutCase& c : cases) {
        const LaidOut page(c.html, c.css, c.flags & allowedFlags);
        std::istringstream expected(c.expected);
        std::ostringstream dump;
        // The expected text also says which boxes to look up: each id is read, its numbers are
        // skipped up to the semicolon, and the real ones are written in the same form. For "a 0,0
        // 200x20; b 0,20 200x30" the ids are a and b.
        for (std::string id, rest; expected >> id && std::getline(expected, rest, ';');) {
            const Rect rect = page.rectOf(id);
            dump << (dump.tellp() > 0 ? "; " : "") << id << ' ' << rect.left << ',' << rect.top << ' ' << rect.width()
                 << 'x' << rect.height();
        }
        EXPECT_EQ(dump.str(), c.expected) << c.name;
    }
}

void expectPages(const std::vector<LayoutCase>& cases, uint32_t allowedFlags)
{
    for (const LayoutCase& c : cases)
        EXPECT_EQ(pageDump(LaidOut(c.html, c.css, c.flags & allowedFlags).pages()), c.expected) << c.name;
}
