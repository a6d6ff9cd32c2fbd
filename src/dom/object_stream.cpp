// Opens what a book refers to by name, wherever the book keeps it.

#include "dom/object_stream.h"

#include <optional>
#include <string_view>

#include "core/doc_properties.h"
#include "core/log.h"
#include "core/paths.h"
#include "core/text/string_convert.h"
#include "dom/document.h"
#include "stream/base64_stream.h"
#include "stream/stream_tools.h"

namespace {

constexpr uint32_t kWindowSize = 4096;

constexpr std::u32string_view kPictureUrlStart = U"data:image/";
constexpr std::u32string_view kBase64Marker = U";base64,";

// What follows the marker in the head of a data URL; nothing without the marker.
std::optional<std::u32string_view> urlDataBehind(std::u32string_view marker, std::u32string_view url)
{
    // The whole marker must lie within the first 50 characters, so a long picture is not searched
    // through when it has none. In "data:image/png;base64,iVBO" the marker begins at 14 and is 8
    // long, so the data begins at 22.
    constexpr size_t kMaxHeadLength = 50;
    const size_t found = url.substr(0, kMaxHeadLength).find(marker);
    if (found == marker.npos)
        return std::nullopt;
    // A view into the URL's own characters: it is valid only as long as they are.
    return url.substr(found + marker.size());
}

LVStreamRef openDataUrl(const String32& url)
{
    const auto inUtf8 = [](std::u32string_view data) { return chars32ToUtf8(data.data(), int(data.size())); };
    if (const auto data = urlDataBehind(kBase64Marker, url.view()))
        return new LVBase64Stream(inUtf8(*data));
    if (const auto data = urlDataBehind(U";-zr-plain,", url.view()))
        return LVMemoryStreamFromArray(inUtf8(*data));
    return nullptr;
}

// Some converters put the pictures of "book.html" into "book_img" without saying so in the text.
LVStreamRef openInContainer(LVContainer& container, const String32& codeBase, const String32& bookFileName,
                            const String32& name)
{
    // The base is put before the name as it stands, with no separator added. With base "text/",
    // book "book.html" and name "a.png", "text/a.png" is tried first and then
    // "text/book_img/a.png".
    const String32 path = codeBase + name;
    LVStreamRef stream = container.OpenItemStream(path, OpenRead);
    if (!stream && !bookFileName.isEmpty())
        stream =
            container.OpenItemStream(codeBase + LVPathNameWithoutExtension(bookFileName) + U"_img/" + name, OpenRead);
    if (!stream)
        ZRLog::writeError("Cannot open stream by name %s", string32ToUtf8(path).data());
    return stream;
}

} // namespace

std::vector<uint8_t> pictureBytesOfUrl(std::u32string_view url)
{
    const auto data = url.starts_with(kPictureUrlStart) ? urlDataBehind(kBase64Marker, url) : std::nullopt;
    if (!data || data->find(U'%') != data->npos)
        return {};
    // Four characters make three bytes, and the extra three leave room for an unfinished group: 10
    // characters hold at most 7 bytes and get 9. The decoder's count then cuts the buffer to what
    // was really written.
    std::vector<uint8_t> bytes(data->size() / 4 * 3 + 3);
    const Char32* text = data->data();
    bytes.resize(Base64Decoder().decode(text, text + data->size(), bytes.data(), uint32_t(bytes.size())));
    return bytes;
}

// The form of the name decides where to look. A blob name or a "#" reference that finds nothing
// ends the search with null, but a data URL with neither marker goes on to the container like a
// file name.
LVStreamRef ldomDocument::openObjectStream(const String32& name)
{
    if (name.startsWithChars(kBlobNamePrefix))
        return _blobCache.getBlob(name);
    if (name.startsWithChars(U"#")) {
        ldomNode* element = elementById(name.data() + 1);
        return element ? element->openBase64Stream() : nullptr;
    }
    if (const LVStreamRef stream = name.view().starts_with(kPictureUrlStart) ? openDataUrl(name) : nullptr)
        return stream;
    if (!_container)
        return nullptr;
    return openInContainer(*_container, codeBase(), docProps()->textOr(DocProperty::kFileName, ""), name);
}

LVStreamRef ldomNode::openImageStream()
{
    const String32 name = imageReferenceName();
    return name.isEmpty() ? nullptr : document()->openObjectStream(name);
}

LVStreamRef ldomNode::openBase64Stream()
{
    if (!isElement())
        return nullptr;
    // The constructor measures the decoded length, so an element without usable Base64 text gives
    // null here and not an empty stream.
    const LVStreamRef stream = new LVBase64NodeStream(this);
    return stream->GetLength() > 0 ? stream : nullptr;
}

// -- LVBase64NodeStream -----------------------------------------------------------------------------------------------

LVBase64NodeStream::LVBase64NodeStream(ldomNode* element) : LVDecodedStream(kWindowSize)
{
    element->visitNodes([this](ldomNode* node) {
        if (node->isText())
            _textNodes.push_back(node);
    });
    // Has to follow the visit, since decodeNext takes its bytes from the nodes collected there.
    measureDecodedSize();
}

// Returns as soon as one node yields bytes, so a result smaller than the room does not mean the
// end; only 0 does. The place within the node is kept for the next call, and the decoder is not
// reset between nodes, because a group of four characters may be split over two of them.
uint32_t LVBase64NodeStream::decodeNext(uint8_t* bytes, uint32_t room)
{
    for (; _nodeNumber < _textNodes.size(); ++_nodeNumber, _offset = 0) {
        // Asked for anew each time: reading other nodes may have swapped the text out.
        const std::string_view text = _textNodes[_nodeNumber]->textView();
        const Char8* next = text.data() + _offset;
        const uint32_t count = _decoder.decode(next, text.data() + text.size(), bytes, room);
        _offset = size_t(next - text.data());
        if (count > 0)
            return count;
    }
    return 0;
}

// Goes back to the first node whatever the start is, as no places in between are recorded. The
// three fields belong together: a decoder kept from the old place would mix its state into the
// first bytes.
void LVBase64NodeStream::restartAt(uint32_t /*start*/)
{
    _nodeNumber = 0;
    _offset = 0;
    _decoder = Base64Decoder();
}
