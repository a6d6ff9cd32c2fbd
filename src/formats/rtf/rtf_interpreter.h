// What the groups, control words and bytes of an RTF document mean. Each group has its own copy of the formatting and
// of the destination, which says where its text goes.
#pragma once

#include <span>
#include <string>

#include "formats/fiction_book_builder.h"
#include "stream/encoding/text_decoder.h"

class RtfInterpreter {
public:
    RtfInterpreter(LVXMLParserCallback& receiver, BookBudget budget) : _receiver(receiver), _builder(receiver, budget)
    {
    }

    void beginGroup();
    bool endGroup(); // false at the end of the outermost one
    void control(std::string_view word, std::optional<int> parameter);
    void addBytes(std::string_view bytes); // of text in the present code page, or of a picture as hexadecimal digits
    void addBinary(std::span<const uint8_t> bytes);
    void finish();
    bool isEmpty() const { return _builder.isEmpty(); }

    enum class Destination {
        Text,
        Nowhere,
        Fonts,
        Styles,
        Info,
        Title,
        Author,
        Instruction,
        Bookmark,
        Marker,
        Picture,
        Shape,
        ShapeProperty
    };

private:
    struct Group {
        Destination destination = Destination::Text;
        Formatting formatting;
        int font = 0;
        int style = 0;
        int language = 0;
        int substituteLength = 1; // of what stands behind a Unicode character for readers that lack it
        bool isDropCap = false;   // this paragraph is the first letter of the next one
        bool isInTable = false;
        bool isShapeResult = false; // it shows a shape once more, for older readers
        int asides = 0;             // the notes and text boxes around the text
        bool isNote = false;        // the innermost of these
        bool isInField = false;
    };

    struct CellDefinition {
        int rightEdge = 0; // in twips
        bool continuesCellAbove = false;
        bool continuesCellBefore = false;
    };

    bool isPartOfSubstitute(std::string_view word);
    bool isInPlace(Destination destination) const;
    bool controlDestination(std::string_view word, bool isOptional);
    bool controlCharacters(std::string_view word, std::optional<int> parameter);
    bool controlParagraph(std::string_view word, int parameter);
    bool controlIndents(std::string_view word, int parameter);
    bool controlRow(std::string_view word, int parameter);
    void controlTables(std::string_view word, int parameter);
    void leave(const Group& inner);

    int codePage() const;
    void decodeBytes(bool moreFollows = false);
    void addUnicode(int code);
    SymbolFont symbolFont() const;
    void addText(std::u32string_view text, SymbolFont font = SymbolFont::None);
    void noteFontName();
    void gatherMarker(std::u32string_view text);
    void addPictureDigits(std::string_view digits);
    void addPicture();
    void beginNote();
    void beginTextBox();
    bool beginAside(Destination place);
    void enterParagraph();
    void endParagraph();
    int levelOfItem(const Formatting& paragraph);
    void endCell();
    void endRow();
    void defineCell(int rightEdge);
    void enterTable(bool isInTable);

    LVXMLParserCallback& _receiver;
    FictionBookBuilder _builder;
    Group _now;
    std::vector<Group> _outer;
    int _refusedGroups = 0; // nested too deeply: they share the state around them
    bool _isAtGroupStart = false;
    bool _isOptional = false; // it began with "\*": the next word, unless it is known, names something to pass over

    std::map<int, int> _fontCodePages;
    std::map<int, SymbolFont> _symbolFonts; // no other fonts
    std::map<int, int> _styleHeadingLevels;
    int _titleStyle = -1;
    int _defaultFont = 0;
    int _documentCodePage = 0;

    std::string _bytes; // a character may take two, so they are decoded together
    TextDecoder _decoder;
    int _decoderCodePage = 0;
    int _bytesToSkip = 0;
    Char32 _highSurrogate = 0;
    String32 _gathered;          // the text of the destinations that name something
    String32 _marker;            // of a list item; it waits for the end of its paragraph
    bool _hasSymbolFont = false; // the marker that is being read
    int _markerAsides = 0;
    std::vector<std::pair<int, int>> _listPlaces; // indent and level of the last item and of those around it

    std::vector<uint8_t> _picture;
    int _highDigit = -1;
    bool _isPictureReadable = false;
    int _pictureCount = 0;
    String32 _shapeProperty; // the name of the last one
    bool _hasShapePicture = false;
    int _noteCount = 0;
    bool _isTableOpen = false;
    bool _isCellOpen = false;

    std::vector<CellDefinition> _row; // as the words before the row, or the row before it, define its cells
    CellDefinition _nextDefinition;
    size_t _cellIndex = 0;
    std::vector<int> _cellEdges; // of the open table
};
