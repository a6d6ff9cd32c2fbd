// A document as its set-up hands it to the readers of its tables, whatever its generation.
#pragma once

#include "worddoc/storage/word_stream.h"
#include "worddoc/word_reader.h"

struct WordSource {
    const WordStream& document; // text and property pages; before Word 6 the file itself
    const WordStream& tables;   // the same stream before Word 97
    const WordStream& data;     // of Word 97: pictures, and modifiers that are too long for a page
    WordBytes header;
    WordVersion version;

    uint32_t textStart() const
    {
        constexpr uint32_t kDosTextStart = 128;
        constexpr uint32_t kTextStartField = 24;
        return version == WordDos ? kDosTextStart : header.u32(kTextStartField);
    }

    // Of a value that differs by generation, this document's.
    template <class Value>
    Value pick(Value word2, Value word6, Value word97) const
    {
        return version == Word97 ? word97 : version >= Word6 ? word6 : word2;
    }

    // The table whose offset and length stand at that place of the header; empty when it cannot be read.
    std::vector<uint8_t> tableAt(uint32_t field) const
    {
        const uint32_t length = version >= Word6 ? header.u32(field + 4) : header.u16(field + 4);
        return tables.readTable(header.u32(field), length).value_or(std::vector<uint8_t>());
    }
};

// Most tables are a PLCF: n + 1 positions of 32 bits, then n entries of one size.
class WordPositionTable {
public:
    WordPositionTable(WordBytes table, uint32_t entrySize) : _table(table), _entrySize(entrySize) {}

    uint32_t count() const { return _table.size() < 4 ? 0 : (_table.size() - 4) / (4 + _entrySize); }
    uint32_t position(uint32_t index) const { return _table.u32(4 * index); }
    WordBytes entry(uint32_t index) const { return _table.part(4 * (count() + 1) + index * _entrySize, _entrySize); }

private:
    WordBytes _table;
    uint32_t _entrySize;
};
