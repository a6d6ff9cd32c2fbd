// The complex part is a sequence of entries, each named by its first byte: fillers, groups of modifiers with a 16-bit
// length, and last the piece table with a 32-bit length. That is a PLCF of character positions whose entries hold
// 16 bits of flags, the stream offset of the piece's text and its modifier value.
#include "worddoc/storage/piece_table.h"

#include "worddoc/formatting/modifiers.h"
#include "worddoc/word_document.h"

namespace {

constexpr uint32_t kComplexPartField6 = 352;
constexpr uint32_t kComplexPartField8 = 418;
constexpr uint32_t kPieceEntrySize = 8;
constexpr uint32_t kOneByteMark = 0x40000000; // Word 97: in the offset of 8-bit text, which is stored doubled
constexpr uint64_t kMaxTextReuse = 4;         // pieces may share bytes, but not blow a file up without end

enum class EntryType : uint8_t { Filler, Modifiers, PieceTable };

struct Piece {
    uint32_t streamOffset;
    uint32_t characters;
    uint16_t modifier;
};

struct ComplexPart {
    std::vector<std::vector<uint8_t>> modifiers; // the groups
    std::vector<Piece> pieces;
};

bool readPieces(const WordSource& source, WordBytes entry, std::vector<Piece>& pieces)
{
    const uint32_t length = source.version == Word97 ? entry.u32(1) : entry.u16(1);
    if (length < 4 || !entry.holds(5, length))
        return false;

    const WordPositionTable table(entry.part(5, length), kPieceEntrySize);
    uint64_t total = 0;
    for (uint32_t i = 0; i < table.count(); ++i) {
        pieces.push_back({table.entry(i).u32(2), table.position(i + 1) - table.position(i), table.entry(i).u16(6)});
        total += pieces.back().characters;
    }
    return total <= kMaxTextReuse * source.document.size();
}

std::optional<ComplexPart> readComplexPart(const WordSource& source)
{
    const std::vector<uint8_t> bytes =
        source.tableAt(source.version == Word97 ? kComplexPartField8 : kComplexPartField6);
    if (bytes.empty())
        return std::nullopt;

    ComplexPart part;
    for (WordBytes rest = bytes; rest.size() > 0;) {
        switch (EntryType(rest.u8(0))) {
        case EntryType::Filler:
            rest = rest.from(2);
            break;
        case EntryType::Modifiers:
            part.modifiers.push_back(rest.part(3, rest.u16(1)).copy());
            rest = rest.from(3 + rest.u16(1));
            break;
        case EntryType::PieceTable:
            if (!readPieces(source, rest, part.pieces))
                return std::nullopt;
            return part;
        default:
            wordErrorMessage("Unknown type of 'fastsaved' format");
            return std::nullopt;
        }
    }
    return part;
}

// An odd value numbers a group of the complex part; an even one is itself a modifier in the code of Word 6: seven bits
// of code, an operand.
WordPieceChange changeBehind(uint16_t value, WordVersion version, const ComplexPart& part)
{
    if (value % 2 == 0)
        return {Word6, {uint8_t((value & 0xFF) >> 1), uint8_t(value >> 8)}};
    if (value / 2u >= part.modifiers.size())
        return {version, {}};
    const std::vector<uint8_t>& group = part.modifiers[value / 2];
    WordRowInfo row;
    return {version, group, wordApplyRowModifiers(version, group, row) == WordRowKind::RowEnd};
}

template <class AddPiece>
bool readPieceTable(WordDocument& document, const WordSource& source, AddPiece addPiece)
{
    const std::optional<ComplexPart> part = readComplexPart(source);
    if (!part)
        return false;
    for (const Piece& piece : part->pieces)
        if (piece.modifier != 0 && !document.pieceChanges.contains(piece.modifier))
            document.pieceChanges.emplace(piece.modifier, changeBehind(piece.modifier, source.version, *part));
    return std::ranges::all_of(part->pieces, addPiece);
}

} // namespace

bool wordAddTextChain(WordDocument& document, const WordStream& stream, uint32_t streamOffset, uint64_t characters,
                      bool twoByte, uint16_t modifier)
{
    if (characters == 0)
        return true;
    const auto extents = stream.locate(streamOffset, twoByte ? 2 * characters : characters);
    return extents && std::ranges::all_of(*extents, [&](const WordExtent& extent) {
               return wordAddTextBlock(document,
                                       {extent.fileOffset, extent.streamOffset, extent.length, twoByte, modifier});
           });
}

bool wordAddDataChain(WordData& data, const WordStream& stream, uint32_t dataPosition, uint32_t length)
{
    const auto extents = stream.locate(dataPosition, length);
    return extents && std::ranges::all_of(*extents, [&](const WordExtent& extent) {
               return wordAddDataBlock(data, {extent.fileOffset, extent.streamOffset, extent.length});
           });
}

bool wordReadPieceTable6(WordDocument& document, const WordSource& source, bool twoByte)
{
    return readPieceTable(document, source, [&](const Piece& piece) {
        return wordAddTextChain(document, source.document, piece.streamOffset, piece.characters, twoByte,
                                piece.modifier);
    });
}

bool wordReadPieceTable8(WordDocument& document, const WordSource& source)
{
    return readPieceTable(document, source, [&](const Piece& piece) {
        const bool twoByte = !(piece.streamOffset & kOneByteMark);
        const uint32_t offset = twoByte ? piece.streamOffset : (piece.streamOffset & ~kOneByteMark) / 2;
        return wordAddTextChain(document, source.document, offset, piece.characters, twoByte, piece.modifier);
    });
}

bool wordAddFastSavedData(WordData& data, const WordSource& source)
{
    const std::optional<ComplexPart> part = readComplexPart(source);
    return part && std::ranges::all_of(part->pieces, [&](const Piece& piece) {
               return wordAddDataChain(data, source.document, piece.streamOffset, piece.characters);
           });
}

const WordPieceChange* wordGetModifierList(const WordDocument& document, uint16_t value)
{
    const auto found = value == 0 ? document.pieceChanges.end() : document.pieceChanges.find(value);
    return found == document.pieceChanges.end() ? nullptr : &found->second;
}
