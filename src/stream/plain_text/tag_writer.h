// What the plain-text importers say to a receiver: they make up their own elements, so nothing has a namespace.
#pragma once

#include <string_view>

#include "stream/parser/parser_callback.h"

class TagWriter {
public:
    explicit TagWriter(LVXMLParserCallback& receiver) : _receiver(receiver) {}

    void open(const Char32* name) { _receiver.OnTagOpenBare(U"", name); }
    void openWith(const Char32* name, const Char32* attribute, const String32& value)
    {
        _receiver.OnTagOpen(U"", name);
        _receiver.OnTagAttribute(U"", attribute, value.data());
        _receiver.OnTagBody();
    }
    void close(const Char32* name) { _receiver.OnTagClose(U"", name, false); }

    void empty(const Char32* name) { _receiver.OnEmptyTag(U"", name); }
    void emptyWith(const Char32* name, const Char32* attribute, const String32& value)
    {
        openWith(name, attribute, value);
        _receiver.OnTagClose(U"", name, true);
    }

    void text(std::u32string_view text, uint32_t flags = 0)
    {
        if (!text.empty())
            _receiver.OnTextData(text.data(), int(text.size()), flags);
    }
    void element(const Char32* name, std::u32string_view content, uint32_t flags = 0)
    {
        open(name);
        text(content, flags);
        close(name);
    }

private:
    LVXMLParserCallback& _receiver;
};
