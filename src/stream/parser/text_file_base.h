// The text side of every parser: finds out the encoding, decodes block by block, reads lines.
// The derived parsers loop over a plain array of characters, _chars, and ask for more when it runs low: no call is made
// for a single character.
#pragma once

#include "stream/encoding/encoding_detector.h"
#include "stream/encoding/text_decoder.h"
#include "stream/parser/file_parser_base.h"

// What readLine() tells of a line.
enum TextLineFlags : uint32_t {
    TEXT_LINE_ENDED = 0x1,      // the line ended by itself; without it, it was cut for its length
    TEXT_LINE_HEADING = 0x2000, // marked as a heading, or a rule of "*", "-" or "=" (then it reads "* * *")
};

class LVTextFileBase : public LVFileParserBase {
public:
    explicit LVTextFileBase(LVStreamRef stream) : LVFileParserBase(std::move(stream)) {}

    void rewind() override; // skips a byte-order mark
    bool atEnd() const override { return _endOfText; }

    // Finds encoding and language in the first 128 KiB and selects them; the position stays. With utfOnly only UTF
    // texts are recognised, and the result is always true.
    bool autodetectEncoding(bool utfOnly);
    // An unknown name changes nothing. Up to kCharBufferSize characters are decoded ahead and stay as they are, so
    // whoever changes the encoding of a whole text calls rewind() after this, not before.
    void selectEncoding(const Char32* name) override;
    void setByteTable(const Char32* table) override { _decoder.setByteTable(table); }
    const Char32* getByteTable() const override { return _decoder.byteTable(); }

    bool hasByteOrderMark() const { return _hasByteOrderMark; }
    const String32& encodingName() const { return _encodingName; }

    // The next line without its end. After maxLength characters it is cut behind the next blank, or somewhere when that
    // is far away. Heading marks are only looked for when the caller takes the flags.
    String32 readLine(int maxLength, uint32_t* flags = nullptr);

protected:
    static constexpr int kCharBufferSize = 4096;
    static constexpr int kMinUnreadChars = 512;        // enough to look ahead for any fixed text
    static constexpr uint32_t kMinDetectableSize = 16; // in bytes

    // Refills _chars, moving the unread characters to its front, and gives their number: at least `wanted` unless the
    // text ends before. No more than half of the buffer can be wanted.
    int fillCharBuffer(int wanted = kMinUnreadChars);
    // True while there is a character at _chars[_charPos]; sets the end flag when the text is over.
    bool hasChar() { return _charPos < _charCount || refillAtEnd(); }

    // The same as readLine() without heading marks. False when the line goes on.
    bool readLinePiece(int maxLength, String32& piece);

    // Decodes `size` bytes from a position of the stream on, at most maxChars characters. For looking at a text's
    // start: rewind() afterwards.
    int ReadTextBytes(uint32_t position, uint32_t size, Char32* out, int maxChars);

    // For an encoding that the text itself declares. A byte-order mark knows better, and so do the letters that
    // autodetectEncoding() has seen: they are in UTF-8 or not.
    void selectDeclaredEncoding(const Char32* name);

    // Unread characters are [_charPos, _charCount); a 0 stands behind the last one, so that a scan may stop there.
    Char32 _chars[kCharBufferSize + 1] = {};
    int _charCount = 0;
    int _charPos = 0;
    bool _endOfText = false;

    TextDecoder _decoder;
    String32 _encodingName;

private:
    bool refillAtEnd();
    void decideEncoding();
    int decodeTextChars(Char32* out, int room);

    bool _hasByteOrderMark = false;
    Utf8Evidence _utf8Evidence = Utf8Evidence::None;
    bool _isEncodingOpen = false; // nothing but ASCII was found: the first other byte will decide
};
