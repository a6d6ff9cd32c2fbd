// Makes one document of a book in many files (EPUB, CHM). It stands in front of the book's writer and passes on each
// part from its body on, inside a wrapper element that also carries what the part's head said of styles and language.
// Ids get the part's prefix and links are rewritten, so that both hold in the joined document.
#pragma once

#include "core/bucket_map.h"
#include "core/text/string_list.h"
#include "stream/parser/parser_callback.h"

class ldomDocumentFragmentWriter : public LVXMLParserCallback {
public:
    // The importers give "body" and "DocFragment". Without a wrapper tag the content goes straight into the parent.
    ldomDocumentFragmentWriter(LVXMLParserCallback* parentWriter, const String32& baseTag, const String32& wrapperTag,
                               const String32& path);

    // For all parts, before the first one is parsed.
    void addPartPrefix(const String32& path, const String32& prefix) { _partPrefixMap.set(path, prefix); }

    // Before each part.
    void setFragmentPath(const String32& path);
    void setNonLinearFlag(bool nonLinear) { _nonLinear = nonLinear; }

    // An id and a link of the current part, as they are in the joined document.
    String32 prefixedId(const String32& id) const;
    String32 resolveHref(const String32& link) const;

    uint32_t getCallbackFlags() const override { return _parentWriter->getCallbackFlags(); }
    void setCallbackFlags(uint32_t flags) override { _parentWriter->setCallbackFlags(flags); }
    void OnEncodingDetected(const Char32* name, const Char32* byteTable) override;
    void OnParseStart(LVFileFormatParser* parser) override; // of a part: the parent hears of neither start nor end
    void OnParseEnd() override;
    ldomNode* OnTagOpen(const Char32* prefix, const Char32* name) override;
    void OnTagAttribute(const Char32* prefix, const Char32* name, const Char32* value) override;
    void OnTagBody() override;
    void OnTagClose(const Char32* prefix, const Char32* name, bool selfClosing) override;
    void OnTextData(const Char32* text, int length, uint32_t flags) override;
    bool OnBinaryObject(const String32& name, const uint8_t* bytes, int size) override;
    void OnDocumentProperty(const Char8* name, const Char8* value) override;

private:
    // The element outside the content whose attributes or text are being read.
    enum class HeadElement { Other, Html, Link, Style };

    struct Link {
        String32 href;
        bool isStylesheet = false;
        bool isCss = true; // unless its type says otherwise
    };

    void readHeadAttribute(std::u32string_view name, const Char32* value);
    void fileStylesheetLink();
    ldomNode* openWrapper();
    void writeHeadStyles();
    String32 resolveFile(const String32& link) const;
    String32 prefixOfLinkedPart(const String32& file) const;

    LVXMLParserCallback* _parentWriter; // not owned
    String32 _baseTag;
    String32 _wrapperTag;
    LVBucketMap<String32, String32> _partPrefixMap;

    String32 _filePath;
    String32 _codeBase; // the part's directory
    String32 _codeBasePrefix;
    bool _nonLinear = false;
    bool _insideContent = false;
    int _innerBaseTags = 0;     // open ones of whole pages that were pasted into the content
    bool _isBehindBase = false; // and in no element there: white space is no part of the content
    bool _parentAwaitsTagBody = false;
    bool _isPictureTag = false; // the last one opened: it names a file, even one that is also a part of the book

    HeadElement _headElement = HeadElement::Other;
    Link _link;
    String32 _stylesheetFile;  // the first one linked, from the book's root
    String32List _importHrefs; // the others, as the part names them
    String32 _headStyleText;
    String32 _htmlDir;
    String32 _htmlLang;
};
