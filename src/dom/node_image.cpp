// The pictures of a book. Layout needs only their sizes, so what it gets is a proxy that holds neither pixels nor a
// stream, and opens the picture again each time it is drawn.

#include "core/log.h"
#include "core/text/string_convert.h"
#include "core/text/text_tools.h"
#include "dom/document.h"
#include "graphics/images/image_factory.h"

namespace {

// Must not outlive its document.
class NodeImageProxy : public LVImageSource {
public:
    NodeImageProxy(ldomDocument& document, const String32& reference, int width, int height)
        : _document(document), _reference(reference), _width(width), _height(height)
    {
    }

    int imageWidth() const override { return _width; }
    int imageHeight() const override { return _height; }

    bool decodeTo(LVImageDecoderCallback* callback) override
    {
        const ImageSourceRef source = _document.imageSourceByRef(_reference);
        return source && _document.mayDecode(*source) && source->decodeTo(callback);
    }
    bool promisesRowsInOrder() const override { return true; } // the pictures of a book are never tiled

private:
    ldomDocument& _document;
    const String32 _reference;
    const int _width;
    const int _height;
};

ImageSourceRef makeProxy(ldomDocument& document, const String32& reference)
{
    const ImageSourceRef source = document.imageSourceByRef(reference);
    if (!source || isDummyImageSource(*source))
        return source;
    return ImageSourceRef(new NodeImageProxy(document, reference, source->imageWidth(), source->imageHeight()));
}

} // namespace

ImageSourceRef ldomDocument::imageSourceByRef(const String32& name)
{
    ImageSourceRef image = makeImageSourceFromStream(openObjectStream(name));
    if (!image && name.findChar('%') >= 0) // a stylesheet escapes the blanks of a name
        image = makeImageSourceFromStream(openObjectStream(percentDecode(name)));
    return image;
}

// By its pixels and by the bytes of its file, which may be much more than them.
bool ldomDocument::mayDecode(const LVImageSource& picture)
{
    constexpr uint64_t kMaxCostOfScreen = 512 * 1024 * 1024; // twenty photographs as a camera makes them
    LVStream* file = picture.sourceStream();
    const uint64_t cost =
        uint64_t(picture.imageWidth()) * uint64_t(picture.imageHeight()) + (file ? file->GetLength() : 0);
    if (cost > kMaxCostOfScreen - _decodingCostOfScreen) {
        ZRLog::writeWarn("The pictures of this screen are too large: one is left out");
        return false;
    }
    _decodingCostOfScreen += cost;
    return true;
}

ImageSourceRef ldomNode::openImageSource()
{
    const String32 reference = imageReferenceName(true);
    if (reference.isEmpty())
        return {};
    ObjectImageCache& knownImages = document()->objectImageCache();
    if (const ImageSourceRef* known = knownImages.find(reference))
        return *known;

    // A "%20" may also be a part of the file's name.
    const String32 rawReference = imageReferenceName(false);
    ImageSourceRef image = makeProxy(*document(), reference);
    if (!image && rawReference != reference)
        image = makeProxy(*document(), rawReference);

    if (image)
        knownImages.set(reference, image);
    else
        ZRLog::writeError("ObjectImageSource cannot be opened by name %s", string32ToUtf8(rawReference).data());
    return image;
}
