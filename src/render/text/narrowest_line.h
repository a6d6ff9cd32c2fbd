// What is too narrow for text: in a line that holds only a few letters it runs down the page. Text then goes below the
// floats in its way, and margins and paddings beside it give way.
#pragma once

constexpr int narrowestLine(int lineHeight)
{
    return 3 * lineHeight;
}
