// Articles of many dictionaries are broken into lines for a terminal of some 70 columns. On a page those lines would be
// broken again, each into a long and a short one; so they are joined into the paragraphs that they were.
#pragma once

#include <span>
#include <string>
#include <string_view>

inline constexpr int kNotWrapped = 0;

// The columns that the lines of a dictionary's articles were broken to.
int findWrapWidth(std::span<const std::string> articles);

std::string unwrapped(std::string_view article, int wrapWidth);
