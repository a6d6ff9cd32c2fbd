// A forgiving reader of XML: tells its receiver every tag, attribute and text in the order of the stream, refuses
// nothing and repairs nothing. FB2, the parts of EPUB books, office formats and the system's own XML files are read
// with it.
#pragma once

#include <string>

#include "stream/parser/parser_callback.h"
#include "stream/parser/text_file_base.h"

class LVXMLParser : public LVTextFileBase {
public:
    // allowXhtml: an XHTML root is XML even without an XML declaration. fb2Only: nothing but FictionBook is accepted.
    LVXMLParser(LVStreamRef stream, LVXMLParserCallback* callback, bool allowXhtml, bool fb2Only);

    bool detectFormat() override;
    bool parseDocument() override;                    // always true: a truncated document ends early
    void selectEncoding(const Char32* name) override; // also tells the receiver
    bool isBodySeen() const { return _isBodySeen; }   // a page can lack that element

protected:
    static constexpr size_t kMinSampleLength = 31; // a shorter text is no document

    // Detects the encoding and gives the first characters of the text. rewind() afterwards.
    std::u32string readSample(bool utfOnly);

    LVXMLParserCallback* _callback; // not owned
    bool _lowerCaseNames = false;   // HTML: names of elements and attributes

private:
    // What stands at the read position: markup is what follows a "<", and every tag is followed by text.
    enum class Next { Markup, Text, CData, Script, Style };

    struct QualifiedName {
        std::u32string prefix;
        std::u32string local;
    };

    void detectEncoding(bool utfOnly);
    std::u32string readStart(int length); // that many characters, or the whole text; rewind() afterwards
    bool hasXmlRoot(std::u32string_view sample) const;

    bool isAtPageStart();
    Next readMarkup();
    Next readDeclaration();
    void skipComment();
    Next readEndTag();
    Next readStartTag(bool isInstruction);
    Next kindOfContent() const;
    void skipAttribute(); // one that can't be read
    bool readAttribute();
    void readAttributeValue();
    void readValueBehindBracket(Char32 quote);
    const Char32* decodeAttributeValue();
    bool readTagName();
    bool readQualifiedName(QualifiedName& name);
    void readNamePart(std::u32string& part);

    Next readText(Next kind);
    bool startsMarkup(Char32 next) const;
    const Char32* findTextEnd(const Char32* text, const Char32* limit, Next kind) const;
    bool takeIndentation();
    void sendFinishedPieces(uint32_t flags);
    void sendText(Char32* text, size_t size, uint32_t flags);

    bool isAt(std::u32string_view expected); // a few characters at most
    bool take(std::u32string_view expected);
    bool skipWhitespace(); // false at the end of the text
    void skipPast(std::u32string_view mark);

    bool _allowXhtml;
    bool _fb2Only;
    bool _isBodySeen = false;

    // Kept between tags and texts so that they need no new memory.
    QualifiedName _tag;
    QualifiedName _attribute;
    std::u32string _value;
    std::u32string _text; // read and not yet sent
};
