// Palm Markup Language: text with commands such as "\i" for italics and "\x" for a chapter. The plain-text import hands
// the book over line by line; every line becomes a paragraph.
#pragma once

#include <string>

#include "stream/plain_text/tag_writer.h"

class PmlImporter {
public:
    explicit PmlImporter(TagWriter tags);

    void importLine(const String32& line);
    void finish();

private:
    // Each gives the index behind the command, or `pos`, where its backslash stands, when it turns out to be text.
    int importCommand(const String32& line, int pos);
    int importCharacter(const String32& line, int pos);
    int importValueCommand(const String32& line, int pos);
    bool importToggle(Char32 letter);

    void addText(const String32& text);
    void writeText();

    void toggleStyle(Char32 letter);
    void openStyles(size_t first);
    void closeStyles(size_t first);
    void toggleTitle(bool startsSection);

    void openParagraph();
    void endParagraph();
    void startSection();
    void closeSection();

    TagWriter _tags;
    const Char32* _byteTable; // for the command that names a character by its byte

    String32 _text; // read, but not written yet
    // The open styles as their command letters, the innermost last. They stay open until they are toggled off: each new
    // paragraph opens their elements again.
    std::u32string _styles;
    Char32 _alignment = 0; // 'c', 'r' or 0
    bool _isIndented = false;
    bool _isInvisible = false;
    bool _inTitle = false;
    bool _inSection = false;
    bool _inParagraph = false;
    int _sectionCount = 0;
};
