// The picture that the device shows for a book.
#pragma once

#include "core/text/string_classes.h"
#include "graphics/images/image_source.h"

class LVDrawBuf;

// Fills the buffer with the image. Without one it makes a cover of the texts, in colours that a series keeps.
void paintBookCover(LVDrawBuf& buffer, const ImageSourceRef& image, bool keepAspect, const String8& fontFaces,
                    const String32& title, const String32& authors, const String32& series);
