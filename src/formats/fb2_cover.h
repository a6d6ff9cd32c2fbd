// The cover of a FictionBook file, taken out without building a document. Nothing in the reader calls it.
#pragma once

#include <string>

#include "stream/parser/parser_callback.h"
#include "stream/stream.h"

// Gathers the Base64 text of the cover while an XML parser runs over the book.
class FB2CoverpageParserCallback : public LVXMLParserCallback {
public:
    // The decoded picture: an empty stream for a book without one, null for one that is damaged or too large.
    LVStreamRef openImageStream() const;

    uint32_t getCallbackFlags() const override { return TF_PRE; }
    ldomNode* OnTagOpen(const Char32* prefix, const Char32* name) override;
    void OnTagAttribute(const Char32* prefix, const Char32* name, const Char32* value) override;
    void OnTagClose(const Char32* prefix, const Char32* name, bool selfClosing) override;
    void OnTextData(const Char32* text, int length, uint32_t flags) override;

private:
    enum class Element { Other, CoverImage, Binary, CoverBinary };

    String32* _referenceOfInfo = nullptr; // inside "title-info" and "src-title-info": one of the next two
    String32 _reference;
    String32 _sourceReference; // the cover of the original that the book was translated from
    bool _isInCoverPage = false;
    Element _element = Element::Other;
    std::string _encoded;
};

// Null when the stream holds no FictionBook. It is left at its start.
LVStreamRef openFb2CoverImageStream(const LVStreamRef& stream);
