// The styles of an OpenDocument text. They stand in styles.xml and at the head of content.xml, so the reader of the
// text derives from their reader.
#pragma once

#include "formats/element_reader.h"
#include "formats/fiction_book_builder.h"

class OdtStyleReader : public ElementReader {
protected:
    void startElement(std::u32string_view name) override;

    Formatting paragraphStyle(const String32& name) const { return _paragraphStyles.resolve(name); }
    Formatting textStyle(const String32& name) const { return _textStyles.resolve(name); }
    ListItem firstItemOf(const String32& listStyle, int level) const;
    std::optional<ListItem> nextHeadingNumber(const Formatting& heading); // of the heading that has just started
    int listNumber(std::u32string_view attributeName, int absent) const;

private:
    using ListStyle = ByListLevel<ListItem>;

    void readTextProperties(Formatting& formatting) const;
    void readParagraphProperties(Formatting& formatting) const;
    void readNumberedLevel(ListStyle& list) const;

    NamedStyles _paragraphStyles;
    NamedStyles _textStyles;
    std::map<String32, ListStyle> _listStyles;
    ListCounter _outline;
    std::map<String32, SymbolFont> _typefaces; // by the names that styles give them
    Formatting* _style = nullptr;              // those that are being read
    ListStyle* _listStyle = nullptr;
};
