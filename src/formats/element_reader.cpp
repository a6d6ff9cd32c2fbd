/*
 * Turns the parser's callbacks into calls of startElement(), endElement() and characters(), for
 * readers that need no document tree. A tag's name and attributes are collected first and reported
 * together once the tag is complete. Between gatherText() and takeText() text is collected instead
 * of being reported, and while the skipped depth is above 0 elements are only counted.
 */
#include "formats/element_reader.h"

#include "stream/parser/xml_parser.h"
#include "stream/stream_fragment.h"

namespace {

// At up to 4 bytes a character this is at most 64000 bytes.
constexpr int kMaxTextLength = 16000; // of a title or a description; also in UTF-8 it fits a text of the cache file
constexpr size_t kMaxAttributes = 64;

} // namespace

void ElementReader::readXml(const LVStreamRef& stream, uint32_t limit)
{
    if (!stream)
        return;
    // A longer file is read up to the limit rather than refused.
    const bool isTooLong = stream->GetLength() > limit;
    LVXMLParser parser(isTooLong ? new LVStreamFragment(stream, 0, limit) : stream, this, /*allowXhtml=*/true,
                       /*fb2Only=*/false);
    parser.detectFormat(); // for the encoding: what the file is, the book has said
    parser.parseDocument();
}

// A missing attribute looks like an empty one; hasAttribute() tells them apart. The values stay
// until the next tag opens.
String32 ElementReader::attribute(std::u32string_view name) const
{
    for (const auto& [attributeName, value] : _attributes) {
        if (attributeName.view() == name)
            return value;
    }
    return {};
}

bool ElementReader::hasAttribute(std::u32string_view name) const
{
    return std::ranges::any_of(_attributes, [=](const auto& attribute) { return attribute.first.view() == name; });
}

void ElementReader::gatherText()
{
    _text.clear();
    _isGathering = true;
}

String32 ElementReader::takeText()
{
    _isGathering = false;
    _text.compactSpaces(false, false, false);
    return std::exchange(_text, {});
}

ldomNode* ElementReader::OnTagOpen(const Char32* prefix, const Char32* name)
{
    _prefix.assignChars(prefix);
    _name.assignChars(name);
    _attributes.clear();
    // Keeps words apart: "One<br>Two" is gathered as "One Two".
    if (_isGathering && _name == U"br")
        OnTextData(U" ", 1, 0);
    return nullptr;
}

void ElementReader::OnTagAttribute(const Char32* /*prefix*/, const Char32* name, const Char32* value)
{
    if (_attributes.size() < kMaxAttributes)
        _attributes.emplace_back(name, value);
}

void ElementReader::OnTagBody()
{
    // Nested elements raise the depth and their ends lower it, so the end that brings it to 0 is
    // not reported either.
    if (_skippedDepth > 0)
        ++_skippedDepth;
    else
        startElement(_name.view());
}

void ElementReader::OnTagClose(const Char32* /*prefix*/, const Char32* name, bool /*selfClosing*/)
{
    if (_skippedDepth > 0)
        --_skippedDepth;
    else
        endElement(name);
}

void ElementReader::OnTextData(const Char32* text, int length, uint32_t /*flags*/)
{
    // Gathering goes before skipping, so text in skipped elements is gathered too. Once the limit
    // is reached, the rest adds 0 characters.
    if (_isGathering)
        _text.appendCharsN(text, std::min(length, kMaxTextLength - _text.length()));
    else if (_skippedDepth == 0)
        characters({text, size_t(length)});
}
