// The size and the colours of the JPEG, PNG or Windows bitmap (DIB) inside a picture.
#pragma once

#include "worddoc/storage/picture_bytes.h"
#include "worddoc/storage/picture_header.h"

// By the picture's kind, from the image's first byte on. False for other kinds, and for a coding that is not shown.
bool wordReadBitmapHeader(WordPictureBytes& bytes, WordPictureInfo& picture);
