/*
 * Opens a skin from a folder, an archive or a text, and answers for its items and pictures from
 * then on. openSkin finds the files, parses zrqskin.xml and reads the scale before it hands all
 * three to ZRSkinImpl; openDefaultSkin has a document alone to hand over. A request for an item
 * goes through the cache of its kind, and on a miss findElement locates the element and SkinReader
 * fills a new item from it and its bases. Pictures have a cache of their own, filled by loadImage.
 */
#include "gui/skin/skin_file.h"

#include "core/log.h"
#include "core/paths.h"
#include "core/text/string_convert.h"
#include "dom/build/parse_document.h"
#include "dom/document.h"
#include "dom/place/position.h"
#include "gui/skin/built_in_skin.h"
#include "gui/skin/skin_cache.h"
#include "gui/skin/skin_reader.h"
#include "stream/open_path.h"
#include "stream/stream_tools.h"
#include "stream/zip/zip_archive.h"

namespace {

constexpr uint32_t kMaxCopiedImageBytes = 9999; // larger files are read when they are drawn
constexpr int kMaxUnpackedImagePixels = 25600;

// Compares whole parts between path delimiters: images/../a.png is refused at its second part,
// though it would end up inside, while a..b.png passes.
bool leavesItsFolder(const String32& fileName)
{
    for (String32 rest = fileName; !rest.isEmpty();) {
        const int length = int(std::find_if(rest.begin(), rest.end(), isPathDelimiter) - rest.begin());
        if (rest.substr(0, length) == "..")
            return true;
        rest = rest.substr(length + 1);
    }
    return false;
}

// A skin in its parsed XML, of which an item is read when it is first asked for.
class ZRSkinImpl : public ZRSkinContainer {
public:
    ZRSkinImpl(std::unique_ptr<ldomDocument> document, const LVContainerRef& files, const SkinScale& scale)
        : _files(files), _document(std::move(document)), _scale(scale)
    {
    }

    bool hasItem(const String32& name) override { return findElement(name) != nullptr; }
    const SkinScale& scale() const override { return _scale; }

    ZRRectSkinRef getRectSkin(const String32& name) override { return getItem(_rectSkins, name); }
    ZRScrollSkinRef getScrollSkin(const String32& name) override { return getItem(_scrollSkins, name); }
    ZRWindowSkinRef getWindowSkin(const String32& name) override { return getItem(_windowSkins, nameOrMain(name)); }
    ZRMenuSkinRef getMenuSkin(const String32& name) override { return getItem(_menuSkins, nameOrMain(name)); }
    ZRToolBarSkinRef getToolBarSkin(const String32& name) override { return getItem(_toolBarSkins, name); }
    LVRef<ZRIconSkin> getIconSkin(const String32& name) override { return getItem(_iconSkins, name); }

    ImageSourceRef getImage(const String32& fileName) override
    {
        return _images.get(fileName, [&] { return loadImage(fileName); });
    }
    LVStreamRef openStream(const String32& fileName) override;
    void clearImageCache() override { _images.clear(); }

private:
    template <class Handle>
    Handle getItem(ZRSkinCache<Handle>& cache, const String32& name)
    {
        // Runs on a miss only. The type of the handle decides what is made, so ZRMenuSkinRef gets
        // a new ZRMenuSkin. A name without an element gives an item with its defaults, and that is
        // cached too.
        return cache.get(name, [&] {
            Handle item(new std::remove_reference_t<decltype(*Handle())>);
            SkinReader(*this).read(SkinElement(findElement(name)), *item);
            return item;
        });
    }

    // A window that the skin says nothing of looks like the menus: nobody could see it otherwise.
    String32 nameOrMain(const String32& name) const
    {
        // A path that leads nowhere doesn't fall back, an id does. The item is then cached under
        // #main, so windows without an element of their own share it, while hasItem still answers
        // false for their names.
        return name.startsWithAscii("#") && !findElement(name) ? String32(U"#main") : name;
    }

    ldomNode* findElement(const String32& name) const;
    ImageSourceRef loadImage(const String32& fileName);
    ImageSourceRef fitToPanel(const ImageSourceRef& image) const;

    LVContainerRef _files; // null for a skin that was made from a text
    std::unique_ptr<ldomDocument> _document;
    const SkinScale _scale;
    ZRSkinCache<ImageSourceRef> _images{8};
    ZRSkinCache<ZRRectSkinRef> _rectSkins{8};
    // Room for one: two names asked for in turn would push each other out and be read anew each
    // time.
    ZRSkinCache<ZRScrollSkinRef> _scrollSkins{1};
    ZRSkinCache<ZRWindowSkinRef> _windowSkins{8};
    ZRSkinCache<ZRMenuSkinRef> _menuSkins{8};
    ZRSkinCache<ZRToolBarSkinRef> _toolBarSkins{2};
    ZRSkinCache<LVRef<ZRIconSkin>> _iconSkins{8};
};

ldomNode* ZRSkinImpl::findElement(const String32& name) const
{
    // The lookup by id wants the name without its #. A path may end at something other than an
    // element, hence the check below.
    ldomNode* node = name.startsWithAscii("#") ? _document->elementById(name.data() + 1)
                                               : _document->positionFromString(name).node();
    return node && node->isElement() ? node : nullptr;
}

LVStreamRef ZRSkinImpl::openStream(const String32& fileName)
{
    if (!_files || fileName.isEmpty() || leavesItsFolder(fileName))
        return nullptr;
    return _files->OpenItemStream(fileName, OpenRead);
}

ImageSourceRef ZRSkinImpl::loadImage(const String32& fileName)
{
    // These win over a file of the same name in the skin, and they skip fitToPanel, so they keep
    // their own size whatever the scale.
    if (const ImageSourceRef builtIn = makeBuiltInSkinImage(fileName))
        return builtIn;
    const LVStreamRef stream = openStream(fileName);
    if (!stream)
        return {};
    // A file of 9999 bytes is still copied, one of 10000 is not.
    const ImageSourceRef image = stream->GetLength() > kMaxCopiedImageBytes ? makeImageSourceFromStream(stream)
                                                                            : makeImageSourceFromStreamCopy(stream);
    // Fitted before it is unpacked, so the pixel limit is set against the size on the panel. A
    // picture of 160 by 160 has just 25600 pixels.
    return makeUnpackedImageSource(fitToPanel(image), kMaxUnpackedImagePixels, true);
}

ImageSourceRef ZRSkinImpl::fitToPanel(const ImageSourceRef& image) const
{
    if (!image || !_scale.changesSizes())
        return image;
    return makeSmoothImageSource(image, _scale(image->imageWidth()), _scale(image->imageHeight()));
}

SkinScale readScale(ldomDocument& document, int panelWidth)
{
    const String32 designWidth = skinAttribute(document.positionFromString(U"/ZRQSkin").node(), "panel-width");
    // A skin without the attribute, or with one that doesn't parse, gets a design width of 0.
    return {parseSkinPixels(designWidth).value_or(0), panelWidth};
}

LVContainerRef openFolderOrArchive(const String32& path)
{
    // A path that doesn't open as a folder is tried as an archive; null means that it is neither.
    if (const LVContainerRef folder = LVOpenDirectoryAt(path))
        return folder;
    const LVStreamRef file = LVOpenPathStream(path, OpenRead);
    return file ? LVOpenArchiveFromStream(file) : nullptr;
}

ZRSkinRef failToOpen(const char* cause)
{
    ZRLog::writeError("cannot open skin: %s", cause);
    return nullptr;
}

} // namespace

ZRSkinRef openSkin(const String32& path, int panelWidth)
{
    const LVContainerRef files = openFolderOrArchive(path);
    if (!files)
        return failToOpen("specified archive or directory not found");
    const LVStreamRef xml = files->OpenItemStream(U"zrqskin.xml", OpenRead);
    if (!xml)
        return failToOpen("zrqskin.xml not found");
    std::unique_ptr<ldomDocument> document = parseXmlStreamToDocument(xml);
    if (!document)
        return failToOpen("error while parsing zrqskin.xml");

    ZRLog::writeTrace("skin container %s opened ok", string32ToUtf8(path).data());
    // Read before the document is moved away. Inside the argument list below, the order of the two
    // would not be fixed, and the pointer could already be null.
    const SkinScale scale = readScale(*document, panelWidth);
    return new ZRSkinImpl(std::move(document), files, scale);
}

ZRSkinRef openDefaultSkin(const String8& xml)
{
    std::unique_ptr<ldomDocument> document = parseXmlStreamToDocument(LVMemoryStreamFromArray(xml));
    if (!document)
        return failToOpen("error while parsing skin xml");
    // Without files openStream gives null for every name, which leaves the built-in pictures. The
    // scale is the default one, so a panel-width in the text has no effect here.
    return new ZRSkinImpl(std::move(document), nullptr, SkinScale());
}
