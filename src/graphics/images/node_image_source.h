// Base of the images that are decoded from a stream: JPEG, PNG and GIF.
#pragma once

#include "graphics/images/image_source.h"
#include "stream/stream.h"

class LVNodeImageSource : public LVImageSource {
public:
    LVNodeImageSource(ldomNode* node, const LVStreamRef& stream) : _node(node), _stream(stream) {}

    int imageWidth() const override { return _width; }
    int imageHeight() const override { return _height; }
    ldomNode* sourceNode() const override { return _node; }
    LVStream* sourceStream() const override { return _stream.get(); }

protected:
    ldomNode* _node;
    LVStreamRef _stream;
    int _width = 0; // both 0 until the first decodeTo has read the header
    int _height = 0;
};
