// Turns the events of a parser or an importer into a document. Every book that is not taken from its cache file comes
// this way. When the document has a default style, elements are styled while they are built.
// The document is complete only when the writer has been destroyed.
#pragma once

#include <cstdint>
#include <deque>
#include <string_view>
#include <vector>

#include "core/book_budget.h"
#include "core/text/string_list.h"
#include "dom/build/element_builder.h"
#include "stream/parser/parser_callback.h"
#include "style/running_text.h"

// Of HTML: it has no content, and often no end tag.
bool isVoidElement(uint16_t nameId);

BookBudget budgetFor(const ldomDocument& document); // by the size of the book's file

class ldomDocumentWriter : public LVXMLParserCallback {
public:
    // Styling and layout recurse over the tree. An element that would lie deeper ends its parent and stands beside it.
    static constexpr int kMaxDepth = 200;

    // `headerOnly` stops the parser behind the "description" of an FB2 book.
    explicit ldomDocumentWriter(ldomDocument* document, bool headerOnly = false);
    ~ldomDocumentWriter() override;
    ldomDocumentWriter(const ldomDocumentWriter&) = delete;
    ldomDocumentWriter& operator=(const ldomDocumentWriter&) = delete;

    uint32_t getCallbackFlags() const override { return _callbackFlags; }
    void setCallbackFlags(uint32_t flags) override { _callbackFlags = flags; }

    void OnParseStart(LVFileFormatParser* parser) override; // the parser may be null
    void OnParseEnd() override;
    ldomNode* OnTagOpen(const Char32* prefix, const Char32* name) override;
    void OnTagAttribute(const Char32* prefix, const Char32* name, const Char32* value) override;
    void OnTagBody() override;
    // Closes the nearest open element of that name with all inside it; nothing when there is none.
    void OnTagClose(const Char32* prefix, const Char32* name, bool selfClosing) override;
    void OnTextData(const Char32* chars, int length, uint32_t flags) override;
    bool OnBinaryObject(const String32& name, const uint8_t* bytes, int size) override;
    void OnDocumentProperty(const Char8* name, const Char8* value) override;

    BookBudget& budget() { return _budget; } // of the nodes and objects that the book is made of
    // Whether that is used up. The book then ends here, with a paragraph that says so.
    bool hasEnded();

    ldomDocument* document() const { return _document; }
    ldomElementBuilder* currentElement() const { return _current; } // the innermost that is open
    ldomNode* currentNode() const { return _current ? _current->builtNode() : nullptr; }

protected:
    uint16_t currentId() const { return _current ? _current->nameId() : 0; }
    bool isInMath() const { return _current && _current->isMath(); }
    bool isInHeadElement(uint16_t nameId) const; // the current element has that name, and "head" for its parent

    ldomNode* pushElement(const Char32* prefix, uint16_t nameId, bool beforeLast);
    virtual void closeCurrent();
    void popUpTo(const ldomElementBuilder* record); // that one too; nothing for null
    void popElementsUpTo(uint16_t nameId);

    uint16_t elementIdForTag(const Char32* name) const;
    uint16_t closingId(const Char32* name) const;
    void beforeStartTag(uint16_t nameId);
    void beforeEndTag(uint16_t nameId);
    void afterEndTag(uint16_t nameId);

    bool captureHeadStyle(std::u32string_view text);
    bool isDroppedWhiteSpace(std::u32string_view text, uint32_t flags) const;
    void addMathText(std::u32string_view text);

    ldomDocument* _document;
    BookBudget _budget;
    LetterCensus _letters;
    ldomElementBuilder* _current = nullptr;
    uint32_t _callbackFlags = 0;

private:
    uint16_t namespaceId(const Char32* prefix) const;
    void openRoot();
    void closeUnendedElement();
    void assignBodyRole();
    String32 storePictureOfUrl(std::u32string_view url);
    void noteStylesheetLink();
    void completeBodyWithHeadStyles();
    void completeStartTag();
    bool pushBookStylesheet();
    void finishStyles();
    bool restyleFiles();
    void endBook();

    std::deque<ldomElementBuilder> _openElements; // in the order of their start tags
    std::vector<ldomNode*> _unsettledFiles;       // of those joined in a book: they are styled once more at the end
    bool _headerOnly;
    bool _hasEnded = false;
    uint16_t _stopElementId = 0;
    bool _firstBodyPending = true;
    int _stylesheetsPushed = 0;
    String32 _headStyleText;
    String32List _stylesheetLinks;
    uint8_t _mathmlSkipNext = 0;
};
