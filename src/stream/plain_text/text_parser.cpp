#include "stream/plain_text/text_parser.h"

#include <algorithm>
#include <vector>

#include "core/log.h"
#include "stream/encoding/ascii_chars.h"
#include "stream/plain_text/tag_writer.h"
#include "stream/plain_text/text_lines.h"

namespace {

constexpr int kFirstPagesLines = 300;
constexpr int kSampleSize = 16384;
constexpr int kMinSampleChars = 17;
constexpr int kCharsPerBlank = 16; // text without line ends has at least so many blanks

// Controls that no text holds; the others are left over from printers and word processors.
constexpr bool isIllegalInText(Char32 c)
{
    return c < 7 || c == 11 || (c >= 14 && c < 20) || (c >= 22 && c < 30) || c == 31;
}

} // namespace

LVTextParser::LVTextParser(LVStreamRef stream, LVXMLParserCallback* callback, bool preformatted)
    : LVTextFileBase(std::move(stream)), _callback(callback), _preformatted(preformatted)
{
    _firstPagesCountdown = kFirstPagesLines;
}

bool LVTextParser::detectFormat()
{
    rewind();
    if (!autodetectEncoding(false))
        return false;

    std::vector<Char32> sample(kSampleSize);
    sample.resize(ReadTextBytes(0, kSampleSize, sample.data(), kSampleSize));
    rewind();
    if (sample.size() < kMinSampleChars)
        return false;

    int illegal = int(std::count_if(sample.begin(), sample.end(), isIllegalInText));
    if (illegal > 0) {
        ZRLog::writeError("illegal characters detected: count=%d", illegal);
        return false;
    }
    size_t blanks = std::count(sample.begin(), sample.end(), U' ') + std::count(sample.begin(), sample.end(), U'\t');
    return std::any_of(sample.begin(), sample.end(), isLineEnd) || blanks >= sample.size() / kCharsPerBlank;
}

bool LVTextParser::parseDocument()
{
    rewind();
    TextLineQueue lines(*this, *_callback, _preformatted);
    TagWriter tags(*_callback);
    writeBookStart();
    lines.writeTitleInfo();
    tags.close(U"title-info");
    tags.close(U"description");
    tags.open(U"body");
    lines.importBody();
    tags.close(U"body");
    writeBookEnd();
    return true;
}

void LVTextParser::writeBookStart()
{
    TagWriter tags(*_callback);
    _callback->OnParseStart(this);
    _callback->OnTagOpen(U"", U"?xml");
    _callback->OnTagAttribute(U"", U"version", U"1.0");
    _callback->OnTagAttribute(U"", U"encoding", encodingName().data());
    _callback->OnEncodingDetected(encodingName().data(), getByteTable());
    _callback->OnTagBody();
    tags.close(U"?xml");
    tags.open(U"FictionBook");
    tags.open(U"description");
    tags.open(U"title-info");
}

void LVTextParser::writeBookEnd()
{
    TagWriter(*_callback).close(U"FictionBook");
    _callback->OnParseEnd();
}
