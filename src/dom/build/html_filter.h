// The writer for HTML as it is found: end tags missing, void elements never closed, content where no tree allows it.
// It repairs the tree while it builds it and turns old presentational attributes into CSS.
// Stored positions depend on the tree's shape, so a book first read under an older DOM version keeps the older rules.
#pragma once

#include <array>
#include <span>

#include "dom/build/document_writer.h"

// One of the older rules: a start tag closes the nearest open element among `closes`. Without any, it is void.
struct AutoCloseRule {
    uint16_t opening;
    std::array<uint16_t, 4> closes;
};

extern const std::span<const AutoCloseRule> defaultAutoCloseRules;

class ldomDocumentWriterFilter : public ldomDocumentWriter {
public:
    // The document has the built-in names.
    explicit ldomDocumentWriterFilter(ldomDocument* document, bool headerOnly = false,
                                      std::span<const AutoCloseRule> rules = defaultAutoCloseRules);
    ~ldomDocumentWriterFilter() override;

    // Every OnTagOpen must have its OnTagBody before the next tag opens or closes.
    ldomNode* OnTagOpen(const Char32* prefix, const Char32* name) override;
    void OnTagAttribute(const Char32* prefix, const Char32* name, const Char32* value) override;
    void OnTagBody() override;
    void OnTagClose(const Char32* prefix, const Char32* name, bool selfClosing) override;
    void OnTextData(const Char32* chars, int length, uint32_t flags) override;

    void appendStyleAttribute(const String32& css); // of the start tag that is open
    void handleClassAttribute(const String32& value, bool overwrite);

    // How far up a tag looks for the element that it closes.
    enum class Scope {
        Everything,
        Block,
        ListItem,
        Table,
        Select,
        Phrasing,
        OpenListItem,
        OpenDefinition,
        Heading,
        TableChild,
        TableCell,
    };

private:
    enum class Placement { Dropped, Here, BeforeTable };

    bool checkStartTagComplete(const char* event, const Char32* name) const;
    uint16_t htmlNameFor(uint16_t nameId) const;
    void noteHeadTitle();

    // -- the rules of today (html_rules.cpp) --
    void closeCurrent() override;
    Placement placeStartTag(uint16_t nameId);
    bool isRepeatedFrameTag(uint16_t nameId) const;
    void buildFrameFor(uint16_t nameId);
    void buildFrameForText();
    void noteOpened(Placement placement);
    bool applyHtmlOpenRules(uint16_t nameId);
    bool enterTable(uint16_t nameId);
    void closeOpenSiblings(uint16_t nameId);
    void applyHtmlCloseRules(uint16_t nameId, bool selfClosing);
    bool endsWithItsPart(uint16_t nameId) const;
    bool checkFosterParenting(uint16_t nameId);
    ldomElementBuilder* fosterParent() const;
    void addPlainText(std::u32string_view text);
    uint16_t popUpTo(uint16_t nameId, Scope scope);
    using ldomDocumentWriter::popUpTo;

    // -- the older rules (html_rules.cpp) --
    const AutoCloseRule* findAutoCloseRule(uint16_t nameId) const;
    void applyAutoCloseRule(uint16_t nameId);
    void closeOpenVoidElement();

    // -- plain text that an online library has wrapped in a page (html_legacy_page.cpp) --
    bool startsLegacyPage(uint16_t nameId);
    uint16_t legacyNameFor(uint16_t nameId);
    void markPreAsDiv();
    bool isInPreAsDiv() const;
    void noteLegacyPageEndTag(uint16_t nameId);
    void addLegacyPageText(std::u32string_view text, uint32_t flags);
    void addLegacyPageLine(std::u32string_view line);

    std::span<const AutoCloseRule> _autoCloseRules;
    bool _usesHtmlRules;

    // Of the open start tag. Set as one attribute at its end, since the document keeps every value that one has had.
    String32 _styleText;
    bool _tagBodySeen = true;
    bool _tagSwallowed = false;
    bool _closeAtOnce = false;
    bool _htmlOpened = false;
    bool _headOpened = false;
    bool _bodyOpened = false;
    ldomElementBuilder* _openParagraph = nullptr;
    ldomElementBuilder* _fosteredRecord = nullptr; // an element that was met in a table and put before it
    ldomElementBuilder* _savedTablePart = nullptr; // where the table goes on when that element ends

    bool _noFormSeen = true;
    bool _legacyPageMode = false;
    bool _convertedToParagraph = false;
    bool _preAsDivOpen = false;
};
