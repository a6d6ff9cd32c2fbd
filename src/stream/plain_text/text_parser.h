// Plain text as a book: measures how its lines are laid out, chooses a way to find paragraphs and headings, and tells
// the receiver the same events that a FictionBook file gives.
#pragma once

#include "stream/parser/parser_callback.h"
#include "stream/parser/text_file_base.h"

class LVTextParser : public LVTextFileBase {
public:
    // preformatted: every line stays a line of its own.
    LVTextParser(LVStreamRef stream, LVXMLParserCallback* callback, bool preformatted);

    bool detectFormat() override;
    bool parseDocument() override;

    // In characters. Longer lines and paragraphs are cut at a blank: a page cannot wait until a whole book is laid out.
    static constexpr int kMaxParaLength = 20000;

    bool isStopRequested() const { return _stopRequested; }

protected:
    // Up to the description, for the derived class to go on with the title, and from the closed body on.
    void writeBookStart();
    void writeBookEnd();

    LVXMLParserCallback* _callback; // not owned
    bool _preformatted;
};
