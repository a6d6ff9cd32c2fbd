// Word documents are shown without their own titles.
#pragma once

#include "core/basic_types.h"

inline constexpr Char32 kWordDocumentTitle[] = U"Word document";
