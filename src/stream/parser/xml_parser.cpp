/*
 * Recognizes XML by a sample from the start of the stream and reads a document, XML or HTML, in
 * one pass as a row of calls to the receiver. parseDocument() goes back and forth between
 * readMarkup() and readText(); the Next that each returns says how the following characters are to
 * be read, and Markup means that the "<" is already used up. They share the character buffer with
 * its position _charPos, and the tag, attribute, value and text being gathered, which are used
 * over again. A complete start tag gives OnTagOpen, its attributes, then OnTagBody, and for "/>"
 * OnTagClose as well.
 */
#include "stream/parser/xml_parser.h"

#include <algorithm>
#include <vector>

#include "core/text/char_case.h"
#include "core/text/char_classes.h"
#include "core/text/text_tools.h"
#include "stream/encoding/ascii_chars.h"
#include "stream/encoding/encoding_detector.h"
#include "stream/parser/text_references.h"

namespace {

constexpr int kSampleLength = 8191;
constexpr int kDeclarationLength = 255;
// The byte limit of a sample is its length times this, enough for the widest characters of UTF-8,
// UTF-16 and UTF-32.
constexpr int kMaxBytesPerChar = 4;
constexpr size_t kMaxPieceLength = 8192;            // a longer text is sent in pieces
constexpr size_t kMaxValueLength = 8 * 1024 * 1024; // of an attribute: a picture of six megabytes; the rest is left out

constexpr std::u32string_view kFictionBookTag = U"<FictionBook";
constexpr std::u32string_view kXhtmlTag = U"<html xmlns=\"http://www.w3.org/1999/xhtml\"";
constexpr std::u32string_view kCDataEnd = U"]]>";
constexpr std::u32string_view kScriptEnd = U"</script";
constexpr std::u32string_view kStyleEnd = U"</style";
constexpr std::u32string_view kPageStarts[] = {U"!doctype", U"?xml", U"html", U"head"};

// Neither ":" nor 0 belongs to a name: readNamePart() stops at the first between prefix and name,
// at the second behind the last buffered character.
constexpr bool isNameChar(Char32 c)
{
    return isAsciiLetter(c) || isAsciiDigit(c) || c == '_' || c == '-' || c == '.';
}

constexpr bool isNameEnd(Char32 c)
{
    return c == 0 || isWhitespace(c) || c == '/' || c == '=' || c == '>' || c == '?';
}

bool contains(std::u32string_view text, std::u32string_view part)
{
    return text.find(part) != text.npos;
}

// What the XML declaration says; it is in ASCII.
String32 declaredEncoding(std::u32string_view sample)
{
    // Without a "?>" the whole sample counts as the declaration. The subtraction needs two
    // characters, which isDeclaredXml() has ensured by finding "<?xml".
    const std::u32string_view declaration = sample.substr(0, std::min(sample.find(U"?>"), sample.size() - 2) + 2);
    const std::vector<uint8_t> bytes(declaration.begin(), declaration.end());
    String8 name;
    parseDeclaredEncoding(bytes.data(), int(bytes.size()), name);
    return String32(name.data());
}

bool isDeclaredXml(std::u32string_view sample)
{
    return contains(sample, U"<?xml") && sample.find(U"version=", 6) != sample.npos;
}

// The expected text is in lower case.
bool startsWithIgnoringCase(const Char32* text, std::u32string_view expected)
{
    // all_of() stops at the first difference, so the 0 behind the buffered characters ends the
    // comparison and nothing past it is read.
    return std::ranges::all_of(expected, [&](Char32 c) {
        const Char32 unit = *text++;
        return unit == c || (isAsciiLetter(unit) && (unit | 0x20) == c);
    });
}

// Where a piece of a longer text ends: between two words, or else anywhere but inside a character reference.
size_t findCut(std::u32string_view text)
{
    // The caller has more than kMaxPieceLength characters, so text[cut] exists. A run of white
    // space stays whole in the first piece: split, it would leave a space on both sides, as pieces
    // are decoded separately.
    for (size_t cut = kMaxPieceLength; cut > 0; --cut) {
        if (isWhitespace(text[cut - 1]) && !isWhitespace(text[cut]))
            return cut;
    }
    // Without white space, go back over what may be a reference. If the last three of 8192
    // characters are "&am", the cut moves to 8189 and the reference opens the next piece. The
    // result is at least 1, so sendFinishedPieces() gets on.
    size_t cut = kMaxPieceLength;
    while (cut > 1 && (isAsciiLetter(text[cut - 1]) || isAsciiDigit(text[cut - 1]) || text[cut - 1] == '#'))
        --cut;
    return cut > 1 && text[cut - 1] == '&' ? cut - 1 : kMaxPieceLength;
}

// Old pages hide their styles in a comment, from browsers that would have shown them as text.
void blankCommentMarks(std::u32string& styles)
{
    for (const std::u32string_view mark : {std::u32string_view(U"<!--"), std::u32string_view(U"-->")}) {
        for (size_t i = styles.find(mark); i != styles.npos; i = styles.find(mark, i))
            styles.replace(i, mark.size(), mark.size(), ' ');
    }
}

// Where the first indented line after the opening one begins; the length of the text when there is none.
size_t findIndentedLine(std::u32string_view text)
{
    // Begins at 1, so that a piece starting with its own indentation is not cut at 0, which would
    // send nothing for ever.
    for (size_t i = 1; i < text.size(); ++i) {
        const bool isBlank = text[i] == ' ' || text[i] == '\t' || text[i] == kNoBreakSpace;
        if (isBlank && isLineEnd(text[i - 1]))
            return i;
    }
    return text.size();
}

} // namespace

LVXMLParser::LVXMLParser(LVStreamRef stream, LVXMLParserCallback* callback, bool allowXhtml, bool fb2Only)
    : LVTextFileBase(std::move(stream)), _callback(callback), _allowXhtml(allowXhtml), _fb2Only(fb2Only)
{
}

void LVXMLParser::selectEncoding(const Char32* name)
{
    // The base class goes first, so that the receiver hears of the encoding now in force.
    LVTextFileBase::selectEncoding(name);
    _callback->OnEncodingDetected(_encodingName.data(), getByteTable());
}

// -- recognition ------------------------------------------------------------------------------------------------------

void LVXMLParser::detectEncoding(bool utfOnly)
{
    rewind();
    autodetectEncoding(utfOnly);
    rewind();
}

std::u32string LVXMLParser::readSample(bool utfOnly)
{
    detectEncoding(utfOnly);
    return readStart(kSampleLength);
}

std::u32string LVXMLParser::readStart(int length)
{
    std::u32string sample(size_t(length), 0);
    sample.resize(size_t(ReadTextBytes(0, uint32_t(length * kMaxBytesPerChar), sample.data(), length)));
    // hasXmlRoot() wants nothing but white space before the first tag, so the byte order mark has
    // to go.
    if (sample.starts_with(0xFEFF))
        sample.erase(0, 1);
    return sample;
}

bool LVXMLParser::detectFormat()
{
    detectEncoding(false);
    std::u32string sample = readStart(kDeclarationLength); // which mostly tells all
    // The short sample will do when it holds a complete declaration. _fb2Only needs the long one,
    // since the root tag it asks for comes behind that.
    if (_fb2Only || !isDeclaredXml(sample) || !contains(sample, U"?>"))
        sample = readStart(kSampleLength);

    bool isXml = false;
    if (sample.size() >= kMinSampleLength) {
        const bool isDeclared = isDeclaredXml(sample);
        // A declaration is enough unless _fb2Only asks for the FictionBook tag too; without one,
        // hasXmlRoot() decides. The declared encoding is selected just for an accepted file.
        isXml = isDeclared ? !_fb2Only || contains(sample, kFictionBookTag) : hasXmlRoot(sample);
        if (isXml && isDeclared)
            selectDeclaredEncoding(declaredEncoding(sample).data());
    }
    rewind();
    return isXml;
}

bool LVXMLParser::hasXmlRoot(std::u32string_view sample) const
{
    if (contains(sample, kFictionBookTag))
        return true;
    // Has to come before the general test, which this tag would pass by its "xmlns" whatever
    // _allowXhtml says.
    if (contains(sample, kXhtmlTag))
        return _allowXhtml;
    const size_t firstTag = sample.find('<');
    return !_fb2Only && firstTag != sample.npos && std::ranges::all_of(sample.substr(0, firstTag), isWhitespace) &&
           contains(sample.substr(firstTag), U"xmlns");
}

// -- the document -----------------------------------------------------------------------------------------------------

bool LVXMLParser::parseDocument()
{
    rewind();
    _isBodySeen = false;
    _callback->OnParseStart(this);
    // Stops behind a "<" that opens markup: in "x < 3 <p>" the first one is passed over.
    do // no element holds the text before the first tag
        skipPast(U"<");
    while (hasChar() && !startsMarkup(_chars[_charPos]));
    Next next = Next::Markup;
    if (_lowerCaseNames && !isAtPageStart()) { // an HTML text of mere tags may begin with its words
        rewind();
        next = Next::Text;
    }
    // A requested stop takes effect between two of these steps or between two attributes;
    // OnParseEnd() follows all the same.
    while (!_stopRequested && hasChar())
        next = next == Next::Markup ? readMarkup() : readText(next);
    _callback->OnParseEnd();
    return true;
}

// In front of a whole page stand headers of a mail and stray marks; with them as its text it would lose its head.
bool LVXMLParser::isAtPageStart()
{
    // Filled up first, so that a start word is not cut off by the end of the buffer.
    fillCharBuffer();
    return std::ranges::any_of(kPageStarts,
                               [this](auto start) { return startsWithIgnoringCase(_chars + _charPos, start); });
}

LVXMLParser::Next LVXMLParser::readMarkup()
{
    if (take(U"/"))
        return readEndTag();
    if (take(U"!"))
        return readDeclaration();
    return readStartTag(take(U"?"));
}

LVXMLParser::Next LVXMLParser::readDeclaration()
{
    if (take(U"[CDATA["))
        return Next::CData;
    if (take(U"--")) {
        skipComment();
        return Next::Text;
    }
    while (hasChar() && !isAt(U"[") && !isAt(U">"))
        ++_charPos;
    if (take(U"[")) { // the declarations within a document type
        // Inner declarations are skipped with their own ">", which would otherwise end the
        // document type too early. The loop stops at the "]", and the last skipPast() takes the
        // "]>". Nothing they declare is kept.
        while (skipWhitespace() && take(U"<!")) {
            if (take(U"--"))
                skipComment();
            else
                skipPast(U">");
        }
    }
    skipPast(U">");
    return Next::Text;
}

// "<!-->" is a whole comment, and "--!>" ends one too.
void LVXMLParser::skipComment()
{
    bool isEnded = take(U">") || take(U"->");
    while (!isEnded && hasChar()) {
        skipPast(U"--");
        // Further dashes belong to the end mark, so "--->" closes the comment. Behind a "--" in
        // its middle the search goes on.
        while (take(U"-"))
            continue;
        isEnded = take(U">") || take(U"!>");
    }
}

LVXMLParser::Next LVXMLParser::readEndTag()
{
    // No list of open tags is kept, so matching them is up to the receiver. An end tag without a
    // readable name is skipped silently.
    if (readTagName())
        _callback->OnTagClose(_tag.prefix.c_str(), _tag.local.c_str(), false);
    skipPast(U">");
    return Next::Text;
}

LVXMLParser::Next LVXMLParser::readStartTag(bool isInstruction)
{
    if (!readTagName()) {
        skipPast(U">");
        return Next::Text;
    }
    // Sets an instruction apart from a tag of the same name; readAttribute() relies on it when it
    // looks for "?xml".
    if (isInstruction)
        _tag.local.insert(0, 1, '?');
    _callback->OnTagOpen(_tag.prefix.c_str(), _tag.local.c_str());
    _isBodySeen = _isBodySeen || _tag.local == U"body";

    // The ends of a tag are tried before attributes. If the text ends or a stop is requested
    // within the tag, OnTagBody() is not called.
    while (!_stopRequested && skipWhitespace()) {
        if (take(U">")) {
            _callback->OnTagBody();
            return kindOfContent();
        }
        if (take(U"/>") || take(U"?>")) {
            _callback->OnTagBody();
            _callback->OnTagClose(_tag.prefix.c_str(), _tag.local.c_str(), true);
            return Next::Text;
        }
        // The "<" is used up here, so Markup comes next: "<p <b>" opens p, then b.
        if (take(U"<")) { // the tag was never closed
            _callback->OnTagBody();
            return Next::Markup;
        }
        if (!readAttribute())
            skipAttribute();
    }
    return Next::Text;
}

LVXMLParser::Next LVXMLParser::kindOfContent() const
{
    // The comparison looks at the beginning alone, so without the length "script1" would pass too.
    // Case is ignored because names in XML keep theirs.
    if (_tag.local.size() == 6 && startsWithIgnoringCase(_tag.local.c_str(), U"script"))
        return Next::Script;
    const bool isHtml = _lowerCaseNames; // in XML a comment is one everywhere
    return isHtml && _tag.local == U"style" ? Next::Style : Next::Text;
}

void LVXMLParser::skipAttribute()
{
    // Takes what is no attribute, such as a stray quote. Where this loop stops at once, the "=" is
    // taken below and the other marks by readStartTag(), so its loop can't stand still.
    while (hasChar() && !isWhitespace(_chars[_charPos]) && !isAt(U"=") && !isAt(U">") && !isAt(U"/>") && !isAt(U"?>") &&
           !isAt(U"<"))
        ++_charPos;
    if (take(U"="))
        readAttributeValue();
}

// -- attributes and names ---------------------------------------------------------------------------------------------

bool LVXMLParser::readAttribute()
{
    if (!readQualifiedName(_attribute))
        return false;
    // An attribute without "=" gets an empty value, not the one of the attribute before it.
    _value.clear();
    if (skipWhitespace() && take(U"=") && skipWhitespace())
        readAttributeValue();
    const Char32* value = decodeAttributeValue();

    _callback->OnTagAttribute(_attribute.prefix.c_str(), _attribute.local.c_str(), value);
    if (_tag.local == U"?xml" && _attribute.local == U"encoding")
        selectDeclaredEncoding(value);
    return true;
}

void LVXMLParser::readAttributeValue()
{
    _value.clear();
    const Char32 quote = isAt(U"\"") || isAt(U"'") ? _chars[_charPos++] : 0;
    // A ">" stops even a quoted value; whether it belongs to the value is settled further down by
    // readValueBehindBracket().
    auto isEnd = [quote](Char32 c) { return c == '>' || c == 0 || (quote ? c == quote : isWhitespace(c)); };
    while (hasChar()) {
        const Char32* start = _chars + _charPos;
        const Char32* end = start;
        while (!isEnd(*end)) // as the 0 behind the last character does
            ++end;
        // Beyond the limit nothing is added, but the loop reads on to find the end of the value.
        _value.append(start, std::min(size_t(end - start), kMaxValueLength - _value.size()));
        _charPos = int(end - _chars);
        // At _charCount the buffer has ended, not the value: hasChar() gets more and the loop goes
        // on.
        if (_charPos < _charCount)
            break;
    }
    if (quote && isAt(U">"))
        readValueBehindBracket(quote);
    if (quote && hasChar() && _chars[_charPos] == quote)
        ++_charPos;
}

// Within quotes a ">" belongs to the value. Only where the next quote is no closing one does it end the tag: then a
// forgotten quote costs one tag, not the book.
void LVXMLParser::readValueBehindBracket(Char32 quote)
{
    // The search goes no further than the characters buffered now; a quote behind them counts as
    // missing.
    fillCharBuffer(kCharBufferSize / 2);
    const Char32* start = _chars + _charPos;
    const Char32* end = _chars + _charCount;
    const Char32* next = std::find(start, end, quote);
    // A quote behind "=" opens another value, and a closing one is followed by white space, "/",
    // ">", "?" or the end. In title="a>b" the second quote passes, and the value is a>b. In
    // href="x><i id="y" the next quote stands behind "=", so the position stays at the ">" and the
    // tag ends there.
    if (next == end || next[-1] == '=' || !isNameEnd(next[1]) || next[1] == '=')
        return;
    _value.append(start, next);
    _charPos = int(next - _chars);
}

const Char32* LVXMLParser::decodeAttributeValue()
{
    const Char32* byteTable = _callback->getCallbackFlags() & TF_ENTITY_CODEPAGE ? getByteTable() : nullptr;
    // TF_ATTRIBUTE keeps runs of spaces as they are; with a byte table the flags are 0, and they
    // are joined.
    const uint32_t flags = byteTable ? 0u : uint32_t(TF_ATTRIBUTE);
    _value.resize(decodeTextRunInPlace(_value.data(), int(_value.size()), flags, byteTable));
    // For a value of mere blanks the search gives npos, and npos + 1 is 0, so the value becomes
    // empty.
    _value.resize(_value.find_last_not_of(U" \t") + 1);
    // Points into _value and so holds until the next attribute is read.
    return _value.c_str() + std::min(_value.find_first_not_of(U" \t"), _value.size());
}

// False as well for "name=", which no tag begins with.
bool LVXMLParser::readTagName()
{
    return readQualifiedName(_tag) && !isAt(U"=");
}

bool LVXMLParser::readQualifiedName(QualifiedName& name)
{
    name.prefix.clear();
    name.local.clear();
    if (!hasChar() || !isAsciiLetter(_chars[_charPos]))
        return false;
    readNamePart(name.local);
    // "l:href" is first read as the name "l"; the ":" turns that into the prefix, and "href"
    // becomes the name.
    if (take(U":")) {
        name.prefix.swap(name.local);
        readNamePart(name.local);
    }
    // After a failure the position stays behind what was read, and the callers skip on from there.
    return !name.local.empty() && isNameEnd(_chars[_charPos]);
}

void LVXMLParser::readNamePart(std::u32string& part)
{
    while (hasChar()) {
        const Char32* start = _chars + _charPos;
        const Char32* end = start;
        while (isNameChar(*end))
            ++end;
        part.append(start, end);
        _charPos = int(end - _chars);
        if (_charPos < _charCount)
            break;
    }
    if (_lowerCaseNames)
        lowerCaseChars32(part.data(), int(part.size()));
}

// -- text -------------------------------------------------------------------------------------------------------------

LVXMLParser::Next LVXMLParser::readText(Next kind)
{
    const bool hasReferences = kind == Next::Text || kind == Next::Script;
    const uint32_t flags = _callback->getCallbackFlags() | (hasReferences ? 0u : uint32_t(TF_NO_ENTITIES));
    _text.clear();
    // The quick way for white space between two tags: _text becomes one space and the loop below
    // is left out. Preformatted text needs its white space and takes the loop.
    bool isEnded = kind == Next::Text && !(flags & (TF_PRE | TF_PRE_PARA_SPLIT)) && takeIndentation();
    if (isEnded && (flags & TF_NO_INDENTATION))
        _text.clear();
    while (!isEnded && hasChar()) {
        // The last characters of a block wait for the next one, so that an end mark is always seen whole.
        const bool isLastBlock = fillCharBuffer() < kMinUnreadChars;
        const Char32* start = _chars + _charPos;
        // As many characters are held back as the longest end mark has, so findTextEnd() may look
        // past the limit.
        const Char32* limit = _chars + _charCount - (isLastBlock ? 0 : kScriptEnd.size());
        const Char32* end = findTextEnd(start, limit, kind);
        isEnded = end != limit;
        _text.append(start, end);
        _charPos = int(end - _chars);
        if (kind == Next::Style)
            blankCommentMarks(_text);
        sendFinishedPieces(flags);
    }
    // In front of a tag even a lone space is sent, since it may part two words. White space at the
    // end of the file is dropped.
    if (isEnded ? !_text.empty() : !std::ranges::all_of(_text, isWhitespace))
        sendText(_text.data(), _text.size(), flags);
    // CDATA leaves its whole mark behind. The other kinds pass just the "<", so that readMarkup()
    // finds the "/script" and reports the end tag.
    if (isEnded)
        _charPos += kind == Next::CData ? int(kCDataEnd.size()) : 1;
    if (_isBodySeen)
        reportProgress();
    return kind == Next::CData ? Next::Text : Next::Markup;
}

// Half of a neatly written file is white space between two tags, which comes to one space.
bool LVXMLParser::takeIndentation()
{
    const Char32* start = _chars + _charPos;
    const Char32* end = skipWhitespaceRun(start, _chars + _charCount);
    // At the end of the buffer *end is 0 and the test fails. Nothing has been used up then, and
    // readText() gathers the white space in its loop.
    if (end == start || *end != '<' || !startsMarkup(end[1]) || size_t(end - start) > kMaxPieceLength)
        return false;
    _text.push_back(' ');
    _charPos = int(end - _chars);
    return true;
}

// What stands behind a "<" tells a tag from "x < 3". A name in XML may begin with any letter.
bool LVXMLParser::startsMarkup(Char32 next) const
{
    const bool isHtml = _lowerCaseNames;
    return isAsciiLetter(next) || next == '/' || next == '!' || next == '?' ||
           (!isHtml && (next == '_' || isAlphaChar(next)));
}

const Char32* LVXMLParser::findTextEnd(const Char32* text, const Char32* limit, Next kind) const
{
    const Char32 firstOfMark = kind == Next::CData ? ']' : '<';
    auto isEndMark = [this, kind](const Char32* mark) {
        if (kind == Next::CData)
            return mark[1] == ']' && mark[2] == '>';
        if (kind == Next::Text)
            return startsMarkup(mark[1]);
        // Within a script or style no other tag counts, so "a<b" in a script stays text.
        return startsWithIgnoringCase(mark, kind == Next::Style ? kStyleEnd : kScriptEnd);
    };
    text = std::find(text, limit, firstOfMark);
    while (text != limit && !isEndMark(text))
        text = std::find(text + 1, limit, firstOfMark);
    return text;
}

void LVXMLParser::sendFinishedPieces(uint32_t flags)
{
    size_t sent = 0;
    for (;;) {
        const std::u32string_view rest = std::u32string_view(_text).substr(sent);
        size_t length = flags & TF_PRE_PARA_SPLIT ? findIndentedLine(rest) : rest.size();
        if (length > kMaxPieceLength)
            length = findCut(rest);
        // The last part waits in _text, since the next block may continue it; readText() sends it
        // when the text is over.
        if (length == rest.size())
            break;
        sendText(_text.data() + sent, length, flags);
        sent += length;
    }
    _text.erase(0, sent);
}

// The character behind the text stays, but is a 0 for the receiver.
void LVXMLParser::sendText(Char32* text, size_t size, uint32_t flags)
{
    // Pieces lie side by side in _text, so text[size] may be the first character of the next one
    // and has to be put back. The receiver's text holds just for the call, since the buffer is
    // changed afterwards.
    const Char32 next = std::exchange(text[size], 0);
    int length = decodeTextRunInPlace(text, int(size), flags, flags & TF_ENTITY_CODEPAGE ? getByteTable() : nullptr);
    if ((flags & TF_TRIM) && (flags & (TF_PRE | TF_PRE_PARA_SPLIT)) != TF_PRE) {
        text[length] = 0;
        length = compactSpacesChars32(text, length, flags & (TF_TRIM_KEEP_START_SPACE | TF_PRE_PARA_SPLIT),
                                      flags & TF_TRIM_KEEP_END_SPACE, flags & TF_TRIM_REMOVE_EOL_HYPHENS);
    }
    // With its tabs expanded the text may outgrow its place in _text and run into the next piece,
    // hence the separate string.
    if ((flags & TF_PRE) && std::find(text, text + length, U'\t') != text + length) {
        String32 expanded;
        appendExpandingTabs(expanded, text, length);
        _callback->OnTextData(expanded.data(), expanded.length(), flags);
    } else {
        text[length] = 0;
        _callback->OnTextData(text, length, flags);
    }
    text[size] = next;
}

// -- looking ahead and skipping ---------------------------------------------------------------------------------------

inline bool LVXMLParser::isAt(std::u32string_view expected)
{
    // Filling may change the buffer and _charPos, so take pointers into _chars afterwards. At the
    // end of the text the shorter rest simply doesn't match.
    if (_charCount - _charPos < int(expected.size()))
        fillCharBuffer();
    return std::u32string_view(_chars + _charPos, _charCount - _charPos).starts_with(expected);
}

inline bool LVXMLParser::take(std::u32string_view expected)
{
    const bool isThere = isAt(expected);
    // A failed take() uses up nothing, so callers can try several marks in turn.
    if (isThere)
        _charPos += int(expected.size());
    return isThere;
}

bool LVXMLParser::skipWhitespace()
{
    while (hasChar() && isWhitespace(_chars[_charPos]))
        ++_charPos;
    // Tells whether text is left, not whether something was skipped; callers chain it with take()
    // on the strength of that.
    return !_endOfText;
}

void LVXMLParser::skipPast(std::u32string_view mark)
{
    while (hasChar()) {
        _charPos = int(std::find(_chars + _charPos, _chars + _charCount, mark[0]) - _chars);
        // hasChar() then gets the next block or ends the loop. A missing mark thus costs the whole
        // rest of the text.
        if (_charPos == _charCount)
            continue;
        if (take(mark))
            return;
        // One character on, not the length of the mark, which may begin at the very next one.
        ++_charPos;
    }
}
