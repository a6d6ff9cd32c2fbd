// Turns what word processors write, a row of paragraphs, into the tree of a FictionBook: sections by the levels of the
// headings, nested lists, tables, and a body of notes. That gives DOCX, ODT and RTF books contents, chapter marks and
// footnotes. Only the last block is held back; any order of calls gives a sound tree.
#pragma once

#include <map>
#include <vector>

#include "core/book_budget.h"
#include "formats/office/formatting.h"
#include "formats/office/list_numbering.h"
#include "stream/parser/parser_callback.h"

// Starts the document and writes all that stands before the body. The cover may be empty.
void writeFictionBookHead(LVXMLParserCallback& receiver, const String32& title, const String32& coverImage);

struct CellSpan {
    int columns = 1;
    int rows = 1;
    bool continuesCellAbove = false;
    int rightEdge = 0; // where a document tells places in any measure instead of columns
};

class FictionBookBuilder {
public:
    explicit FictionBookBuilder(LVXMLParserCallback& receiver, BookBudget budget = BookBudget());

    void setTitle(const String32& title) { _title = title; } // before the first paragraph
    void finish();
    bool isEmpty() const { return _isEmpty; } // once finished: the body holds nothing

    // -- a paragraph, which begins with whatever is added -------------------------------------------------------------

    void addText(std::u32string_view text, uint16_t marks, SymbolFont font = SymbolFont::None); // marks of TextMark
    void addLineBreak();
    void addImage(const String32& name);
    void addFloatingImage(const String32& name); // beside which no text stands
    void addAnchor(const String32& id);
    void addNoteReference(const String32& key); // notes are numbered in the order of their first references
    void setLink(const String32& target);       // of what follows; empty ends it
    void breakPage();                           // before this paragraph while it is empty, else behind it
    bool isParagraphEmpty() const;              // it shows nothing yet
    void endParagraph(Formatting formatting, const ListItem* item = nullptr);

    // -- places that hold paragraphs of their own ---------------------------------------------------------------------

    void beginTable() { begin(Place::Table); }
    void skipColumns(int count); // at the start of a row
    void beginCell() { begin(Place::Cell); }
    void endCell(const CellSpan& span);
    void addEmptyCells(int count, const CellSpan& span);
    void endRow();
    void endTable() { end(Place::Table); }

    // It stands before the paragraph that it is in while that is empty, else behind it.
    void beginTextBox() { begin(Place::TextBox); }
    void endTextBox() { end(Place::TextBox); }

    void beginNote(const String32& key); // one that nothing refers to is dropped
    void endNote() { end(Place::Note); }

private:
    struct Element {
        explicit Element(const Char32* name = nullptr) : name(name) {}
        bool is(std::u32string_view other) const { return name && name == other; }
        bool hasText() const;
        bool isEmptyParagraph() const; // of a cell
        Element& add(const Char32* childName) { return children.emplace_back(childName); }
        Element& with(const Char32* attribute, const String32& value);
        void addStyle(const String32& style);
        Element& lastOrNew(const Element& like); // the last child when it has the same name and attributes
        void write(LVXMLParserCallback& receiver) const;

        const Char32* name; // null for a text
        String32 text;
        std::vector<std::pair<std::u32string_view, String32>> attributes;
        std::vector<Element> children;
        int listLevel = 0; // of a list: that of its last item
    };

    enum class Place { Body, Table, Cell, TextBox, Note };

    // A cell of a table that tells the places of its cells.
    struct MeasuredCell {
        size_t row;
        size_t cell;
        int left;
        int right;
    };

    struct CellAbove {
        size_t row;
        size_t cell;
        int rows;
    };

    struct Frame {
        Place place = Place::Body;
        Element blocks; // of a table: its rows
        Element paragraph{U"p"};
        bool hasContent = false;        // the paragraph shows something
        size_t passedAnchors = 0;       // at its start, from empty paragraphs before it
        std::vector<Element> preceding; // text boxes that wait for the paragraph's end, and go before it
        std::vector<Element> following; // blocks that wait for the paragraph's end
        String32 link;
        size_t noteIndex = SIZE_MAX;
        CellSpan span;
        int column = 0;                      // in the table's open row, or the place; 0 when none is open
        std::map<int, CellAbove> cellsAbove; // by column
        std::vector<MeasuredCell> measuredCells;
    };

    Frame& top() { return _frames.back(); }
    bool hold(uint64_t bytes); // false when the budget is spent
    Element& lastOrNew(Element& parent, const Element& like);
    Element& inlineParent(uint16_t marks);
    void addLine(std::u32string_view text, uint16_t marks, SymbolFont font);
    void begin(Place place);
    void end(Place place);
    void closeTop();
    void addCell(Frame& table, Element cell, const CellSpan& span);
    void addBlock(Element block);
    void finishParagraph();
    bool addPreceding(Formatting& formatting);
    void addLabel(const String32& label);
    void addParagraph(Element paragraph, Formatting formatting, const ListItem* item);
    void addTable(Element table);
    static void spanColumns(Frame& table);
    void addListItem(Element paragraph, const ListItem& item);
    void beginSection(int level, Element heading);
    void dropEmptyLine();
    void closeSectionsFrom(int level);
    void flush(size_t keptBlocks);
    void writeNotes();

    LVXMLParserCallback& _receiver;
    BookBudget _budget;       // of what is held back, since a paragraph or a table may be as long as the book
    uint64_t _heldBlocks = 0; // of that, up to the last flush, and since; the rest are notes
    uint64_t _heldSince = 0;
    String32 _title;
    bool _isBodyOpen = false;
    bool _isEmpty = true;
    std::vector<Frame> _frames;
    int _refusedFrames = 0; // nested too deeply: their paragraphs stay in the place around them
    std::vector<int> _sectionLevels;
    bool _breaksBefore = false; // the page, before this paragraph and before the next
    bool _breaksAfter = false;
    std::map<String32, size_t> _noteIndexes;
    std::vector<Element> _notes;
};
