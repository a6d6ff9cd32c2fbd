// The events into which every parser turns a book, in the order of the text: tags, attributes, text.
// The DOM writers receive whole books this way; small readers (history, hyphenation, cover) override what they need.
// Texts and names are valid only during the call.
#pragma once

#include "core/text/string_classes.h"

class LVFileFormatParser;
class ldomNode;

// How the receiver wants its text; the parser sends the same word along with every run.
enum TextFlags : uint32_t {
    TF_PRE = 0x1,         // preformatted: spaces kept, line ends made LF, tabs expanded to stops of 8
    TF_NO_ENTITIES = 0x2, // character references stay as written (CDATA)
    TF_TRIM = 0x4,        // white space compacted, except in TF_PRE without TF_PRE_PARA_SPLIT
    TF_TRIM_KEEP_START_SPACE = 0x8,
    TF_TRIM_KEEP_END_SPACE = 0x10,
    TF_TRIM_REMOVE_EOL_HYPHENS = 0x20, // the compaction joins words that were hyphenated at a line's end
    TF_PRE_PARA_SPLIT = 0x80,          // in preformatted text an indented line starts a new run
    TF_NO_INDENTATION = 0x100,         // white space between two tags is dropped, except in TF_PRE
    TF_ENTITY_CODEPAGE = 0x10000,      // references of 128 to 255 mean bytes of the one-byte code page
    TF_ATTRIBUTE = 0x20000,            // an attribute's value: white space kept as it is
};

class LVXMLParserCallback {
public:
    virtual ~LVXMLParserCallback() = default;

    virtual uint32_t getCallbackFlags() const { return 0; }
    virtual void setCallbackFlags(uint32_t /*flags*/) {}

    // byteTable: 128 characters for the bytes 0x80 to 0xFF, or null.
    virtual void OnEncodingDetected(const Char32* /*name*/, const Char32* /*byteTable*/) {}
    virtual void OnParseStart(LVFileFormatParser* parser) { _parser = parser; }
    virtual void OnParseEnd() {}

    // A start tag is OnTagOpen, its attributes, OnTagBody. The prefix may be empty. Gives the node made, if any.
    virtual ldomNode* OnTagOpen(const Char32* /*prefix*/, const Char32* /*name*/) { return nullptr; }
    virtual void OnTagAttribute(const Char32* /*prefix*/, const Char32* /*name*/, const Char32* /*value*/) {}
    virtual void OnTagBody() {}
    virtual void OnTagClose(const Char32* /*prefix*/, const Char32* /*name*/, bool /*selfClosing*/) {}

    // The same for a tag without attributes, and for one without attributes and content.
    virtual void OnTagOpenBare(const Char32* prefix, const Char32* name)
    {
        OnTagOpen(prefix, name);
        OnTagBody();
    }
    virtual void OnEmptyTag(const Char32* prefix, const Char32* name)
    {
        OnTagOpenBare(prefix, name);
        OnTagClose(prefix, name, true);
    }

    virtual void OnTextData(const Char32* /*text*/, int /*length*/, uint32_t /*flags*/) {}
    virtual bool OnBinaryObject(const String32& /*name*/, const uint8_t* /*bytes*/, int /*size*/) { return false; }
    virtual void OnDocumentProperty(const Char8* /*name*/, const Char8* /*value*/) {}

protected:
    LVFileFormatParser* _parser = nullptr; // the one that drives this receiver; not owned
};
