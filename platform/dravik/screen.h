// The screen's buffer, which the program draws into, and the panel, which holds what updates took from it.
#pragma once

#include "picture.h"

namespace dravik {

Picture& screenBuffer();

// What a person sees: the panel and, over it, the open boxes. They leave the pixels under them as they are.
Picture visiblePicture();

} // namespace dravik
