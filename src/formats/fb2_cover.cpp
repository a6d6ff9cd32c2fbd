/*
 * Runs the XML parser over a book just far enough to collect the Base64 text of its cover, then
 * decodes it. The description gives the id of the picture, and the binary with that id gives the
 * text, so the reference has to be read before the binary. The current element is the state that
 * the callbacks share: it is set by a start tag, refined by the attributes, and tells whether text
 * is kept.
 */
#include "formats/fb2_cover.h"

#include "core/log.h"
#include "core/text/string_convert.h"
#include "stream/base64_stream.h"
#include "stream/parser/xml_parser.h"
#include "stream/stream_tools.h"

ldomNode* FB2CoverpageParserCallback::OnTagOpen(const Char32* /*prefix*/, const Char32* name)
{
    const std::u32string_view tag = name;
    _element = Element::Other;
    if (tag == U"title-info")
        _referenceOfInfo = &_reference;
    else if (tag == U"src-title-info")
        _referenceOfInfo = &_sourceReference;
    else if (tag == U"coverpage")
        _isInCoverPage = true;
    else if (tag == U"image" && _isInCoverPage)
        _element = Element::CoverImage;
    else if (tag == U"binary" && _encoded.empty())
        _element = Element::Binary;
    return nullptr;
}

void FB2CoverpageParserCallback::OnTagAttribute(const Char32* /*prefix*/, const Char32* name, const Char32* value)
{
    const std::u32string_view attribute = name;
    // The first reference in each info block is kept, without its "#": "#cover.jpg" becomes
    // "cover.jpg", to be compared with the ids of the binaries.
    if (_element == Element::CoverImage && attribute == U"href" && _referenceOfInfo && _referenceOfInfo->isEmpty()) {
        *_referenceOfInfo = value[0] == '#' ? value + 1 : value;
    } else if (_element == Element::Binary && attribute == U"id") {
        // The cover of the original serves only when the book names none of its own.
        const String32& wanted = _reference.isEmpty() ? _sourceReference : _reference;
        if (!wanted.isEmpty() && wanted == value)
            _element = Element::CoverBinary;
    }
}

void FB2CoverpageParserCallback::OnTagClose(const Char32* /*prefix*/, const Char32* name, bool /*selfClosing*/)
{
    const std::u32string_view tag = name;
    // Once the description ends without a reference, no binary can match, so the rest of the book
    // needn't be parsed. The end of the cover's own binary stops the parser too.
    const bool hasNoCover = tag == U"description" && _reference.isEmpty() && _sourceReference.isEmpty();
    if (_parser && (hasNoCover || _element == Element::CoverBinary))
        _parser->requestStop();
    _element = Element::Other;
    if (tag == U"title-info" || tag == U"src-title-info")
        _referenceOfInfo = nullptr;
    else if (tag == U"coverpage")
        _isInCoverPage = false;
}

void FB2CoverpageParserCallback::OnTextData(const Char32* text, int length, uint32_t /*flags*/)
{
    // The text may come in several pieces, so each is appended.
    if (_element == Element::CoverBinary)
        _encoded += chars32ToUtf8(text, length).view();
}

LVStreamRef FB2CoverpageParserCallback::openImageStream() const
{
    if (_encoded.empty())
        return LVMemoryStreamFor("", 0, /*copy=*/false, OpenRead);
    ZRLog::writeTrace("encoded data: %d bytes", int(_encoded.size()));
    return LVMemoryCopyOfStream(new LVBase64Stream(String8(_encoded.c_str())));
}

LVStreamRef openFb2CoverImageStream(const LVStreamRef& stream)
{
    if (!stream)
        return nullptr;
    FB2CoverpageParserCallback cover;
    LVXMLParser parser(stream, &cover, /*allowXhtml=*/false, /*fb2Only=*/true);
    const LVStreamRef image = parser.detectFormat() && parser.parseDocument() ? cover.openImageStream() : nullptr;
    if (image)
        ZRLog::writeTrace("FB2 Cover stream size = %d", int(image->GetLength()));
    // The picture is a copy in memory, so moving the book's stream doesn't disturb it.
    stream->MoveTo(0);
    return image;
}
