// Base of the readers of the XML files inside books: package, contents, office documents. They hear of whole start
// tags, and no tree is built. Names come without their prefixes.
#pragma once

#include <string_view>
#include <vector>

#include "stream/parser/parser_callback.h"
#include "stream/stream.h"

class ElementReader : public LVXMLParserCallback {
public:
    // Nothing for null. A list that unpacks to more than this is read so far; the text of a book goes on to its end.
    static constexpr uint32_t kMaxListSize = 8 * 1024 * 1024;
    void readXml(const LVStreamRef& stream, uint32_t limit = kMaxListSize);

protected:
    virtual void startElement(std::u32string_view name) = 0;
    virtual void endElement(std::u32string_view /*name*/) {}
    virtual void characters(std::u32string_view /*text*/) {} // those that are not gathered

    const String32& prefix() const { return _prefix; }  // of the last start tag
    void skipElement() { _skippedDepth = 1; }           // the one that has just started; not even its end is told
    String32 attribute(std::u32string_view name) const; // of the last start tag; empty when it has none
    bool hasAttribute(std::u32string_view name) const;

    void gatherText();   // from here on
    String32 takeText(); // what was gathered, its white space collapsed; ends the gathering

private:
    ldomNode* OnTagOpen(const Char32* prefix, const Char32* name) final;
    void OnTagAttribute(const Char32* prefix, const Char32* name, const Char32* value) final;
    void OnTagBody() final;
    void OnTagClose(const Char32* prefix, const Char32* name, bool selfClosing) final;
    void OnTextData(const Char32* text, int length, uint32_t flags) final;

    String32 _prefix;
    String32 _name;
    std::vector<std::pair<String32, String32>> _attributes;
    String32 _text;
    bool _isGathering = false;
    int _skippedDepth = 0;
};
