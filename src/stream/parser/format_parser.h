// The interface of every parser that turns a book's stream into events.
// Whoever opens books asks each parser in turn detectFormat(), then the first one that says yes parseDocument().
#pragma once

#include "core/basic_types.h"

class LVDocViewCallback;

class LVFileFormatParser {
public:
    virtual ~LVFileFormatParser() = default;

    virtual bool detectFormat() = 0; // leaves the parser rewound
    virtual bool parseDocument() = 0;
    virtual void requestStop() = 0; // parsing ends after the current event, and still counts as done
    virtual void rewind() = 0;
    virtual bool atEnd() const = 0;

    virtual void selectEncoding(const Char32* name) = 0;
    // The characters of the bytes 0x80 to 0xFF in a one-byte code page; null when the text is in no such code page.
    virtual void setByteTable(const Char32* table) = 0;
    virtual const Char32* getByteTable() const = 0;

    virtual LVDocViewCallback* getProgressListener() const = 0;
    virtual void setProgressListener(LVDocViewCallback* listener) = 0; // not owned
    virtual int progressPercent() const = 0;
};
