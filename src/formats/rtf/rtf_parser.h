// Rich Text Format: text between control words ("\b", "\fs24") in nested groups. The parser cuts the bytes into these,
// and RtfInterpreter makes a FictionBook of them.
#pragma once

#include <string>

#include "core/book_budget.h"
#include "stream/parser/file_parser_base.h"

class LVXMLParserCallback;
class RtfInterpreter;

class LVRtfParser : public LVFileParserBase {
public:
    LVRtfParser(LVStreamRef stream, LVXMLParserCallback* callback)
        : LVFileParserBase(std::move(stream)), _callback(callback)
    {
    }

    void setBudget(BookBudget budget) { _budget = budget; } // of what is held back

    bool detectFormat() override;
    bool parseDocument() override; // always true: a document that is cut off ends early

    // The document names its code pages itself.
    void selectEncoding(const Char32*) override {}
    void setByteTable(const Char32*) override {}
    const Char32* getByteTable() const override { return nullptr; }

private:
    static constexpr int kEnd = -1;

    int peekByte();
    int takeByte();
    void readText(RtfInterpreter& interpreter);
    void readControl(RtfInterpreter& interpreter);
    void readControlWord(RtfInterpreter& interpreter);
    void readBinary(RtfInterpreter& interpreter, int length);

    LVXMLParserCallback* _callback; // not owned
    BookBudget _budget{};
};
