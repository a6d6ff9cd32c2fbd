#include "stream/parser/text_loading.h"

#include "stream/open_path.h"
#include "stream/parser/text_file_base.h"

namespace {

constexpr int kPieceLength = 4096;
constexpr int kMaxTextLength = 4 * 1024 * 1024; // a packed file may have any length; the rest is left out

// The text side of a parser, without anything to parse.
class WholeTextReader final : public LVTextFileBase {
public:
    using LVTextFileBase::LVTextFileBase;

    bool detectFormat() override;
    bool parseDocument() override;

    const String32& text() const { return _text; }

private:
    String32 _text;
};

// A text too short for the encoding detection, a stylesheet of one rule say, counts as UTF-8.
bool WholeTextReader::detectFormat()
{
    if (_streamSize < kMinDetectableSize)
        selectEncoding(U"utf-8");
    else if (!autodetectEncoding(false))
        return false;
    rewind();
    return true;
}

bool WholeTextReader::parseDocument()
{
    bool isLineEnded = true;
    while (hasChar() && _text.length() < kMaxTextLength) {
        String32 piece;
        bool isAtLineStart = isLineEnded;
        isLineEnded = readLinePiece(kPieceLength, piece);
        int length = _text.length() + piece.length() + 1;
        if (_text.capacity() < length)
            _text.reserve(length + length / 2);
        if (isAtLineStart && !_text.isEmpty())
            _text += U'\n';
        _text += piece;
    }
    _text.shrinkToFit();
    return true;
}

} // namespace

String32 loadStreamText(LVStreamRef stream)
{
    WholeTextReader reader(std::move(stream));
    return reader.detectFormat() && reader.parseDocument() ? reader.text() : String32();
}

String32 loadFileText(const String32& path)
{
    return loadStreamText(LVOpenPathStream(path.data(), OpenRead));
}
