// What a writer knows of one element between its start tag and its end tag.
// Making the record adds the element to the tree; finish() completes it. Records are linked to their parents.
#pragma once

#include <cstdint>
#include <string_view>

#include "core/text/string_classes.h"
#include "render/mathml/math_context.h"
#include "style/running_text.h"

class BookBudget;
class TocEntry;
class ldomDocument;
class ldomNode;

class ldomElementBuilder {
public:
    // Without a parent, the record of the root. `beforeLast` puts the element in front of the parent's last child.
    ldomElementBuilder(ldomDocument* document, BookBudget& budget, LetterCensus& letters, uint16_t namespaceId,
                       uint16_t nameId, ldomElementBuilder* parent, bool beforeLast);
    ldomElementBuilder(const ldomElementBuilder&) = delete;
    ldomElementBuilder& operator=(const ldomElementBuilder&) = delete;

    ldomElementBuilder* parentBuilder() const { return _parentBuilder; }
    ldomNode* builtNode() const { return _builtNode; }
    uint16_t nameId() const { return _nameId; }
    int depth() const { return _depth; } // 0 for the root
    bool allowsText() const { return _allowText; }
    uint32_t textFlags() const; // for the parser
    void preserveWhiteSpace();
    bool isMath() const { return _isMath; }     // a math element, or inside one
    bool isHidden() const { return _isHidden; } // it is not displayed, or lies in an element that isn't
    void leaveMath() { _isMath = false; }
    MathContext& mathContext() { return _mathContext; } // in a formula: set when the start tag is complete
    const MathContext& mathContext() const { return _mathContext; }

    // The start tag is complete: computes the style, when the document has a default style. Defined in style/.
    void initNodeStyleOnBody();
    // The element's own stylesheets hold from here to its end.
    void applyNodeStylesheet();
    // White space at the start of a block is dropped.
    void addText(std::u32string_view text, bool beforeLast = false);
    // The element ends: it enters the table of contents if it is a section, and gets its rendering method.
    void finish();

    // -- the table of contents ----------------------------------------------------------------------------------------

    void makeMainBody();  // its sections are the top-level entries
    void makeNotesBody(); // a section of its own, outside the reading order
    void addTocEntry();
    const String32& getPath();

private:
    static constexpr int kNoChild = -1;

    void applyOldTextRules();
    bool isInHugeParagraph() const; // that can't be split
    void countText(size_t length);
    void countGeneratedText(const ldomNode* pseudoElement);
    void finishParagraph();
    void finishAfterChild();

    ldomElementBuilder* _parentBuilder;
    ldomDocument* _document;
    BookBudget& _budget;
    LetterCensus& _letters;
    ldomNode* _builtNode;
    TocEntry* _tocEntry = nullptr; // the sections inside go below it
    String32 _cachedPath;
    uint16_t _nameId;
    int _depth = 0;
    int _rank = 0;         // of a section or a body among its namesakes, from 1
    int _sectionCount = 0; // of the children
    int _bodyCount = 0;
    int _tableDepth = 0;            // parts of tables that it lies in, and itself
    size_t _paragraphLength = 0;    // the text inside it since the last block
    size_t _lengthBefore = 0;       // the text of the same paragraph before the element
    bool _hasLongParagraph = false; // the one that it is in, or one before the last block
    bool _canBeSplit = true;        // its paragraphs can, into boxes
    bool _allowText = false;
    bool _isSection = false;
    bool _isMath = false;
    MathContext _mathContext;
    bool _stylesheetPushed = false;

    // Set by initNodeStyleOnBody().
    bool _isStyled = false;
    bool _isBlock = true;
    bool _isHidden = false;
    LetterLook _letterLook;
    int _afterChildIndex = kNoChild; // the "After" pseudo-element, which waits for the element's end
    uint32_t _textFlags = 0;         // TF_PRE or 0
};
