// The ".pattern" files of hyphenation, which are XML:
//   <HyphenationDescription title="English" lang="en" lefthyphenmin="2" righthyphenmin="3"/>
//   <pattern> ach4</pattern>        letters with digits between them; a space is the boundary of the word
// HyphPatternReader reads all of one into a TexHyph, or only its description for the list of dictionaries.
#pragma once

#include <string>
#include <vector>

#include "stream/parser/parser_callback.h"
#include "stream/stream.h"

class TexHyph;

struct HyphDescription {
    String32 title;
    String32 language;
    int32_t leftMinimum = -1;
    int32_t rightMinimum = -1;

    bool isValid() const { return !title.isEmpty() && !language.isEmpty() && leftMinimum > 0 && rightMinimum > 0; }
};

class HyphPatternReader : public LVXMLParserCallback {
public:
    explicit HyphPatternReader(TexHyph* patterns = nullptr) : _patterns(patterns) {} // null: up to the first pattern

    bool read(const LVStreamRef& stream); // false when it is no XML
    // The same for a whole file. Its first run of plain patterns in UTF-8, which usually are all, bypasses the parser.
    bool readWhole(LVStream& file);
    const HyphDescription& description() const { return _description; }
    bool hasMetPattern() const { return _hasMetPattern; }

private:
    ldomNode* OnTagOpen(const Char32* prefix, const Char32* name) override;
    void OnTagAttribute(const Char32* prefix, const Char32* name, const Char32* value) override;
    void OnTextData(const Char32* text, int length, uint32_t flags) override;
    void OnTagClose(const Char32*, const Char32*, bool) override { _insidePattern = false; }

    size_t addPlainPatterns(std::string_view bytes); // gives how many bytes they took
    void addPattern(std::u32string_view text);

    TexHyph* const _patterns;
    HyphDescription _description;
    bool _insideDescription = false;
    bool _insidePattern = false;
    bool _hasMetPattern = false;
    std::u32string _letters; // like the digits, of the last pattern; kept for their memory
    std::vector<uint8_t> _digits;
};
