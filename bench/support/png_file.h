// To look at what was drawn.
#pragma once

#include <string>

class LVDrawBuf;

[[nodiscard]] bool savePng(const LVDrawBuf& picture, const std::string& path);
