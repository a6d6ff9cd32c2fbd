// The two parts that say how a Word document's paragraphs look: its named styles, and its numbered and bulleted lists.
#pragma once

#include "formats/element_reader.h"
#include "formats/fiction_book_builder.h"

// Styles and paragraphs give their properties by the same elements.
class DocxPropertyReader : public ElementReader {
protected:
    void readProperty(std::u32string_view name, Formatting& formatting) const;
    String32 value() const { return attribute(U"val"); }
    bool isOn() const; // a switch

private:
    void readTypeface(Formatting& formatting) const;
    void readIndents(Formatting& formatting) const;
};

// The style without a name is that of the paragraphs that name none.
NamedStyles readDocxStyles(const LVStreamRef& stream);

class DocxNumbering : private DocxPropertyReader {
public:
    DocxNumbering(const LVStreamRef& stream, const NamedStyles& styles);

    // Counts the paragraph; nothing for one that is in no list.
    std::optional<ListItem> nextItem(const Formatting& paragraph);

private:
    // Lists of one definition count on from each other, unless they say where they start.
    struct List {
        int definition = 0;
        ByListLevel<std::optional<int>> restarts;
    };

    void startElement(std::u32string_view name) override;

    std::map<int, ListCounter> _definitions;
    std::map<int, String32> _definingStyles; // of the definitions that leave all to the list of a style
    std::map<int, List> _lists;
    int _definitionId = 0; // those that are being read
    ListCounter* _definition = nullptr;
    List* _list = nullptr;
    size_t _level = 0;
};
