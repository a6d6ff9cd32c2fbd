// Joins the files of a book (EPUB, CHM) into one document, each in a "DocFragment" of its own, and finds the places
// that the book's contents point to.
#pragma once

#include <chrono>
#include <span>

#include "dom/build/fragment_writer.h"
#include "formats/book_contents.h"
#include "formats/book_formats.h"

class ldomDocumentWriter;

class JoinedBook {
public:
    // The paths of all parts in their order. One that comes again keeps the number of its first place.
    JoinedBook(const BookImport& book, ldomDocumentWriter& writer, std::span<const String32> paths);

    // Gives the receiver of that part's markup; null, and a line in the log, for a part that has come before.
    LVXMLParserCallback* beginPart(size_t index, bool isLinear = true);
    bool finish(); // false when no part gave anything

    // Of a link in the file at `path`. An id that isn't there gives the start of its part.
    ldomXPointerBase findPlace(const String32& path, const String32& link);
    void addContents(const String32& path, std::span<const ContentsEntry> entries);
    void addContentsOfParts(); // for a book that has no others

private:
    void reportProgress(size_t index);

    const BookImport& _book;
    ldomDocumentWriter& _writer;
    const std::span<const String32> _paths;
    ldomDocumentFragmentWriter _fragments;
    std::vector<bool> _isRepeated;
    std::chrono::steady_clock::time_point _lastReport = std::chrono::steady_clock::now();
};

// Stands between the parser of an HTML page and a joined book, which takes only what is inside "body": it says the tags
// that such a page may leave out, and keeps back those that would end it too early.
class LooseHtmlPage : public LVXMLParserCallback {
public:
    explicit LooseHtmlPage(LVXMLParserCallback& part) : _part(part) {}

    uint32_t getCallbackFlags() const override { return _part.getCallbackFlags(); }
    void OnParseStart(LVFileFormatParser* parser) override { _part.OnParseStart(parser); }
    void OnParseEnd() override { _part.OnParseEnd(); }
    ldomNode* OnTagOpen(const Char32* prefix, const Char32* name) override;
    void OnTagAttribute(const Char32* prefix, const Char32* name, const Char32* value) override;
    void OnTagBody() override;
    void OnTagClose(const Char32* prefix, const Char32* name, bool selfClosing) override;
    void OnTextData(const Char32* text, int length, uint32_t flags) override;

private:
    void openBody();

    LVXMLParserCallback& _part;
    const ldomNode* _voidElement = nullptr; // its start tag is being read
    bool _isInBody = false;
    bool _isInHeadText = false;
    bool _isTagDropped = false;
};

// A part in memory, where it is small enough: recognising its encoding and parsing it then unpack it once, not twice.
LVStreamRef openPartForParsing(LVContainer& parts, const String32& path);
