// Writes down what a parser tells its receiver, so that a test can compare it with one line of text:
// <p class="x">[text]</p>, and <br></br/> for a tag that closes itself.
#pragma once

#include <string>

#include "core/text/string_convert.h"
#include "stream/parser/parser_callback.h"

class EventLog : public LVXMLParserCallback {
public:
    explicit EventLog(uint32_t flags = 0) : _flags(flags) {}

    uint32_t getCallbackFlags() const override { return _flags; }
    ldomNode* OnTagOpen(const Char32* prefix, const Char32* name) override
    {
        text += "<" + qualified(prefix, name);
        return nullptr;
    }
    void OnTagAttribute(const Char32* prefix, const Char32* name, const Char32* value) override
    {
        text += " " + qualified(prefix, name) + "=\"" + utf8(value) + "\"";
    }
    void OnTagBody() override { text += ">"; }
    void OnTagClose(const Char32* prefix, const Char32* name, bool selfClosing) override
    {
        text += "</" + qualified(prefix, name) + (selfClosing ? "/>" : ">");
    }
    void OnTextData(const Char32* characters, int length, uint32_t) override
    {
        text += "[" + utf8(String32(characters, length)) + "]";
    }

    std::string text;

private:
    static std::string utf8(const String32& text) { return string32ToUtf8(text).data(); }
    static std::string qualified(const Char32* prefix, const Char32* name)
    {
        return *prefix ? utf8(prefix) + ":" + utf8(name) : utf8(name);
    }

    uint32_t _flags;
};
