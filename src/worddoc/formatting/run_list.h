// The runs into which a document's formatting cuts its stream. A piece table may bring the text into another order, so
// the conversion needs them as the text meets them: each piece begins them again.
#pragma once

#include <functional>

#include "worddoc/word_bytes.h"

struct WordDocument;

struct WordPropertyRun {
    uint32_t start; // stream offsets
    uint32_t end;
    WordBytes block; // empty for a run with the default properties
};

// What one stretch of the text has of a run.
struct WordRunPart {
    uint32_t position; // file offsets
    uint32_t end;
    uint16_t pieceModifier;
    bool endsRun;
    WordBytes block;
};

class WordRunList {
public:
    // The blocks of the runs added from now on may lie in the page.
    WordBytes keepPage(std::vector<uint8_t> page);
    void add(const WordPropertyRun& run) { _runs.push_back(run); }

    // Of runs of paragraphs. A paragraph looks as the run says that holds its end.
    void forEachParagraph(const WordDocument& document,
                          const std::function<void(uint32_t position, const WordRunPart& end)>& visit);
    // Of runs of characters, once the records of the paragraphs are there: the conversion falls back on the style of
    // each, so a run begins again there, too.
    void forEachCharacterRun(
        const WordDocument& document,
        const std::function<void(uint32_t position, uint16_t styleIndex, const WordRunPart& part)>& visit);

private:
    void bringIntoOrder();
    template <class Visitor>
    void forEachPart(const WordDocument& document, Visitor visit);

    std::vector<std::vector<uint8_t>> _pages;
    std::vector<WordPropertyRun> _runs;
};
