/*
 * Recognises HTML and finds the encoding it declares, by plain searches in a sample of the text.
 * detectFormat() puts the sample in lower case, which the searches rely on, tests it, offers the
 * declared encoding for selection and only then rewinds, so that the characters are decoded anew.
 * Nothing is parsed here; that is left to the XML reader underneath.
 */
#include "stream/parser/html_parser.h"

#include <algorithm>

#include "core/text/char_case.h"
#include "stream/encoding/ascii_chars.h"

namespace {

constexpr size_t kMaxDoctypeStart = 32; // "<!doctype html" and nearly nothing before it
constexpr std::u32string_view kTagNameChars = U"abcdefghijklmnopqrstuvwxyz0123456789";
constexpr std::u32string_view kEncodingNameChars = U"abcdefghijklmnopqrstuvwxyz0123456789_-";

// The text is in lower case, here and below.
bool hasHtmlStart(std::u32string_view text)
{
    const auto has = [text](std::u32string_view part) { return text.find(part) != text.npos; };
    if (has(U"<html") && (has(U"<head") || has(U"<body")))
        return true;
    const size_t doctype = text.find(U"<!doctype ");
    // In "<!doctype html" the "html" stands at 10. A missing one gives npos, which fails the
    // comparison too.
    return doctype != text.npos && text.find(U"html", doctype) < kMaxDoctypeStart;
}

// The text behind a "<": not that of "a < b", "a<b" or "<name@host>".
bool isTag(std::u32string_view text)
{
    if (text.starts_with(U"!--"))
        return true;
    text.remove_prefix(text.starts_with('/'));
    // Stops at the next "<", so that a ">" found below belongs to this tag.
    text = text.substr(0, text.find('<'));
    const size_t end = text.find_first_not_of(kTagNameChars);
    // Finding the ">" first proves that text[0] exists and that end is not npos, since ">" is no
    // name character.
    return text.find('>') != text.npos && isAsciiLetter(text[0]) &&
           (isWhitespace(text[end]) || text[end] == '/' || text[end] == '>');
}

bool hasHtmlTags(std::u32string_view text)
{
    size_t start = text.find('<');
    while (start != text.npos && !isTag(text.substr(start + 1)))
        start = text.find('<', start + 1);
    return start != text.npos;
}

bool isHtmlFileName(const String32& name)
{
    return name.endsWithAscii(".htm") || name.endsWithAscii(".html") || name.endsWithAscii(".hhc") ||
           name.endsWithAscii(".xhtml");
}

// What the first meta element with a charset says, in its own attribute or within "content"; empty without one.
std::u32string metaEncoding(std::u32string_view text)
{
    for (size_t tag = text.find(U"<meta"); tag != text.npos; tag = text.find(U"<meta", tag + 1)) {
        const std::u32string_view meta = text.substr(tag, text.find('>', tag) - tag);
        // Without "charset" the search starts at the element's end and finds nothing, and the next
        // meta is tried.
        const size_t equals = meta.find('=', std::min(meta.find(U"charset"), meta.size()));
        const size_t name = equals == meta.npos ? equals : meta.find_first_not_of(U" \t\r\n\"'", equals + 1);
        if (name != meta.npos)
            return std::u32string(meta.substr(name, meta.find_first_not_of(kEncodingNameChars, name) - name));
    }
    return {};
}

} // namespace

LVHTMLParser::LVHTMLParser(LVStreamRef stream, LVXMLParserCallback* callback)
    : LVXMLParser(std::move(stream), callback, true, false)
{
    _lowerCaseNames = true;
}

bool LVHTMLParser::detectFormat()
{
    std::u32string sample = readSample(!_encodingName.isEmpty());
    lowerCaseChars32(sample.data(), int(sample.size()));
    String32 fileName = streamFileName();
    fileName.toLowerCase();

    bool isHtml = false;
    if (sample.size() >= kMinSampleLength) {
        // Content alone can decide; a file name counts only together with a tag.
        isHtml = hasHtmlStart(sample) || (isHtmlFileName(fileName) && hasHtmlTags(sample));
        selectDeclaredEncoding(metaEncoding(sample).c_str());
    }
    rewind();
    return isHtml;
}
