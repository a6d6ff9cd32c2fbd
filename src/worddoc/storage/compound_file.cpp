// After a header of 512 bytes come numbered blocks of that size. The Big Block Depot names for each block the next of
// its chain; the header lists the depot's own blocks, and beyond 109 of them a chain of extra blocks does. One chain is
// the directory: entries of 128 bytes, linked into a tree, each with the start and size of a stream. The first entry's
// stream is cut into the small blocks of 64 bytes, which the Small Block Depot chains in the same way.
#include "worddoc/storage/compound_file.h"

#include <array>
#include <climits>
#include <string>

#include "stream/encoding/ascii_chars.h"
#include "worddoc/word_output.h"
#include "worddoc/word_reader.h"

namespace {

constexpr uint32_t kDepotBlockCountField = 44;
constexpr uint32_t kDirectoryStartField = 48;
constexpr uint32_t kSmallDepotStartField = 60;
constexpr uint32_t kExtraDepotStartField = 68;
constexpr uint32_t kDepotBlocksField = 76;

constexpr uint32_t kMinBigStreamSize = 4096; // a shorter stream lies in small blocks
constexpr uint32_t kSmallBlockSize = 64;
constexpr uint32_t kSmallBlocksPerBig = kWordBigBlockSize / kSmallBlockSize;
constexpr uint32_t kNumbersPerBlock = kWordBigBlockSize / 4;
constexpr uint32_t kLinkOfExtraBlock = kWordBigBlockSize - 4;
constexpr uint32_t kEndOfChain = 0xFFFFFFFE;
constexpr uint32_t kNoEntry = 0xFFFFFFFF;
constexpr uint32_t kEntrySize = 128;
constexpr int kMaxTreeSteps = 26;

constexpr char kBigDepotDamaged[] = "The Big Block Depot is damaged";
constexpr char kSmallDepotDamaged[] = "The Small Block Depot is damaged";

using Block = std::array<uint8_t, kWordBigBlockSize>;
using BlockNumbers = std::vector<uint32_t>;

enum class EntryType : uint8_t { Stream = 2, Root = 5 };

struct WordPpsEntry {
    std::string name;
    EntryType type;
    uint32_t left, right, child;
    uint32_t start, size;
    int level = INT_MAX; // depth in the tree
};

struct Chain {
    BlockNumbers blocks;
    bool damaged = false; // after these blocks it leaves the depot or leads back into itself
};

Chain followChain(uint32_t start, const BlockNumbers& depot)
{
    Chain chain;
    std::vector<bool> seen(depot.size());
    for (uint32_t block = start; block != kEndOfChain; block = depot[block]) {
        chain.damaged = block >= depot.size() || seen[block];
        if (chain.damaged)
            break;
        seen[block] = true;
        chain.blocks.push_back(block);
    }
    return chain;
}

uint64_t wordBlockOffset(uint32_t block)
{
    return (uint64_t(block) + 1) * kWordBigBlockSize;
}

void appendNumbers(BlockNumbers& numbers, WordBytes bytes, uint32_t wanted)
{
    for (uint32_t offset = 0; offset < bytes.size() && numbers.size() < wanted; offset += 4)
        numbers.push_back(bytes.u32(offset));
}

WordPpsEntry parseEntry(WordBytes bytes)
{
    constexpr uint32_t kNameBytes = 64;
    std::string name;
    const uint32_t lengthWithEnd = std::min<uint32_t>(bytes.u16(kNameBytes), kNameBytes);
    for (uint32_t offset = 0; offset + 2 < lengthWithEnd && bytes.u8(offset) != 0; offset += 2)
        name += char(bytes.u8(offset));
    return {.name = name,
            .type = EntryType(bytes.u8(66)),
            .left = bytes.u32(68),
            .right = bytes.u32(72),
            .child = bytes.u32(76),
            .start = bytes.u32(116),
            .size = bytes.u32(120)};
}

// Siblings share a level. An entry that is marked already ends the walk, and with it the circles of a damaged tree.
void wordMarkTreeLevels(std::vector<WordPpsEntry>& entries, uint32_t index, int level, int steps)
{
    while (index != kNoEntry && ++steps <= kMaxTreeSteps && entries[index].level > level) {
        WordPpsEntry& entry = entries[index];
        entry.level = level;
        wordMarkTreeLevels(entries, entry.child, level + 1, steps);
        wordMarkTreeLevels(entries, entry.right, level, steps);
        index = entry.left;
    }
}

class CompoundFileReader {
public:
    CompoundFileReader(WordFile& file, uint32_t size) : _file(file), _size(size) {}

    std::optional<WordCompoundFile> open()
    {
        if (!readHeader())
            return std::nullopt;
        readBigDepot();
        if (!readDirectory())
            return std::nullopt;
        readSmallDepot();
        const bool isProtectedPackage = findStream("EncryptedPackage") != nullptr;
        if (!isProtectedPackage && !hasWordDocument())
            return std::nullopt;
        return WordCompoundFile{openStream("WordDocument"), openStream("Data"), openStream("0Table"),
                                openStream("1Table"), isProtectedPackage};
    }

private:
    bool readHeader();
    void readBigDepot();
    bool readDirectory();
    void linkDirectory();
    void readSmallDepot();
    bool hasWordDocument() const;

    WordBytes header() const { return WordBytes(_header); }
    uint32_t bytesThere(uint64_t offset, uint32_t length) const;
    bool readBlock(uint32_t number, Block& block) const;
    bool wordReadDepotBlock(uint32_t number, Block& block) const;
    BlockNumbers wordReadDepot(const BlockNumbers& blocks, uint32_t count) const;
    BlockNumbers listDepotBlocks(uint32_t wanted) const;
    std::optional<BlockNumbers> soundChain(uint32_t start) const;

    const WordPpsEntry* findStream(std::string_view name) const;
    WordStream openStream(std::string_view name) const;
    void appendBigBlocks(WordStream& stream, uint32_t start) const;
    void appendSmallBlocks(WordStream& stream, uint32_t start) const;
    bool appendBlock(WordStream& stream, uint64_t fileOffset, uint32_t length) const;

    WordFile& _file;
    uint32_t _size;
    Block _header{};
    BlockNumbers _bigDepot;
    BlockNumbers _smallDepot;
    BlockNumbers _smallBlockList; // the big blocks that hold the small ones
    std::vector<WordPpsEntry> _entries;
};

bool CompoundFileReader::readHeader()
{
    if (wordFileReadAt(_header, 0, _file))
        return true;
    wordErrorMessage("Read long 0x%x not possible", kDepotBlockCountField);
    return false;
}

uint32_t CompoundFileReader::bytesThere(uint64_t offset, uint32_t length) const
{
    return offset < _size ? uint32_t(std::min<uint64_t>(length, _size - offset)) : 0;
}

// What the file's last block lacks counts as unused. False when nothing of the block is there.
bool CompoundFileReader::readBlock(uint32_t number, Block& block) const
{
    constexpr uint8_t kUnused = 0xFF;
    block.fill(kUnused);
    const uint32_t length = bytesThere(wordBlockOffset(number), kWordBigBlockSize);
    return length > 0 && wordFileReadAt(std::span(block).first(length), wordBlockOffset(number), _file);
}

bool CompoundFileReader::wordReadDepotBlock(uint32_t number, Block& block) const
{
    if (readBlock(number, block))
        return true;
    wordErrorMessage("Reading big block from 0x%llx is not possible",
                     static_cast<unsigned long long>(wordBlockOffset(number)));
    return false;
}

// As much of it as is there: whatever chain needs the rest is found to be damaged.
BlockNumbers CompoundFileReader::wordReadDepot(const BlockNumbers& blocks, uint32_t count) const
{
    BlockNumbers depot;
    Block block;
    for (size_t i = 0; i < blocks.size() && depot.size() < count && wordReadDepotBlock(blocks[i], block); ++i)
        appendNumbers(depot, WordBytes(block), count);
    return depot;
}

BlockNumbers CompoundFileReader::listDepotBlocks(uint32_t wanted) const
{
    BlockNumbers blocks;
    appendNumbers(blocks, header().from(kDepotBlocksField), wanted);
    Block extra;
    for (uint32_t next = header().u32(kExtraDepotStartField); blocks.size() < wanted && next != kEndOfChain;
         next = WordBytes(extra).u32(kLinkOfExtraBlock)) {
        if (!wordReadDepotBlock(next, extra))
            break;
        appendNumbers(blocks, WordBytes(extra).part(0, kLinkOfExtraBlock), wanted);
    }
    return blocks;
}

void CompoundFileReader::readBigDepot()
{
    const uint32_t blocksOfFile = (_size - 1) / kWordBigBlockSize;
    const uint32_t needed = (blocksOfFile + kNumbersPerBlock - 1) / kNumbersPerBlock;
    _bigDepot = wordReadDepot(listDepotBlocks(std::min(needed, header().u32(kDepotBlockCountField))), blocksOfFile);
}

std::optional<BlockNumbers> CompoundFileReader::soundChain(uint32_t start) const
{
    Chain chain = followChain(start, _bigDepot);
    if (!chain.damaged)
        return std::move(chain.blocks);
    wordErrorMessage(kBigDepotDamaged);
    return std::nullopt;
}

bool CompoundFileReader::readDirectory()
{
    const uint32_t start = header().u32(kDirectoryStartField);
    if (start == kEndOfChain) {
        wordErrorMessage("No Rootlist found");
        return false;
    }
    const auto blocks = soundChain(start);
    if (!blocks)
        return false;

    Block block;
    for (const uint32_t number : *blocks) {
        if (!readBlock(number, block)) {
            wordErrorMessage("Reading PPS %d is not possible", int(_entries.size()));
            return false;
        }
        for (uint32_t offset = 0; offset < kWordBigBlockSize; offset += kEntrySize)
            _entries.push_back(parseEntry(WordBytes(block).part(offset, kEntrySize)));
    }
    linkDirectory();
    return true;
}

// A link that leads nowhere costs no more than what stood behind it.
void CompoundFileReader::linkDirectory()
{
    bool isDamaged = false;
    uint32_t root = 0;
    for (uint32_t index = 0; index < _entries.size(); ++index) {
        WordPpsEntry& entry = _entries[index];
        for (uint32_t* link : {&entry.left, &entry.right, &entry.child})
            if (*link != kNoEntry && *link >= _entries.size()) {
                *link = kNoEntry;
                isDamaged = true;
            }
        if (entry.type == EntryType::Root)
            root = index;
    }
    if (isDamaged)
        wordErrorMessage("The Property Set Storage is damaged");
    wordMarkTreeLevels(_entries, root, 0, 0);
}

// A document can do without it: only short streams lie in small blocks.
void CompoundFileReader::readSmallDepot()
{
    const WordPpsEntry& holder = _entries.front();
    const uint32_t count = (std::min(holder.size, _size) + kSmallBlockSize - 1) / kSmallBlockSize;
    const auto depotBlocks = soundChain(header().u32(kSmallDepotStartField));
    if (depotBlocks)
        _smallDepot = wordReadDepot(*depotBlocks, count);
    if (!_smallDepot.empty())
        _smallBlockList = soundChain(holder.start).value_or(BlockNumbers());
}

bool CompoundFileReader::hasWordDocument() const
{
    if (findStream("WordDocument"))
        return true;
    if (findStream("Book") || findStream("Workbook"))
        wordErrorMessage("Sorry, but this is an Excel spreadsheet");
    else
        wordErrorMessage("This OLE file does not contain a Word document");
    return false;
}

// Deeper in the tree lie the streams of embedded documents, under the same names. Some programs write them in capitals.
const WordPpsEntry* CompoundFileReader::findStream(std::string_view name) const
{
    const auto found = std::ranges::find_if(_entries, [&](const WordPpsEntry& entry) {
        return entry.level == 1 && entry.type == EntryType::Stream && entry.size > 0 &&
               equalIgnoringCase(entry.name, name);
    });
    return found == _entries.end() ? nullptr : &*found;
}

WordStream CompoundFileReader::openStream(std::string_view name) const
{
    const WordPpsEntry* entry = findStream(name);
    if (!entry)
        return {};
    WordStream stream(_file, std::min(entry->size, _size));
    if (entry->size < kMinBigStreamSize)
        appendSmallBlocks(stream, entry->start);
    else
        appendBigBlocks(stream, entry->start);
    return stream;
}

void CompoundFileReader::appendBigBlocks(WordStream& stream, uint32_t start) const
{
    const Chain chain = followChain(start, _bigDepot);
    const bool isCut = !std::ranges::all_of(
        chain.blocks, [&](uint32_t block) { return appendBlock(stream, wordBlockOffset(block), kWordBigBlockSize); });
    if (isCut || chain.damaged)
        stream.breakOff(kBigDepotDamaged);
}

void CompoundFileReader::appendSmallBlocks(WordStream& stream, uint32_t start) const
{
    const Chain chain = followChain(start, _smallDepot);
    for (const uint32_t block : chain.blocks) {
        if (block / kSmallBlocksPerBig >= _smallBlockList.size())
            return stream.breakOff(kSmallDepotDamaged);
        const uint64_t holderOffset = wordBlockOffset(_smallBlockList[block / kSmallBlocksPerBig]);
        if (!appendBlock(stream, holderOffset + block % kSmallBlocksPerBig * kSmallBlockSize, kSmallBlockSize))
            return stream.breakOff(kSmallDepotDamaged);
    }
    if (chain.damaged)
        stream.breakOff(kSmallDepotDamaged);
}

// False where the file ends within the block: what follows has no place any more.
bool CompoundFileReader::appendBlock(WordStream& stream, uint64_t fileOffset, uint32_t length) const
{
    const uint32_t there = bytesThere(fileOffset, length);
    stream.append(uint32_t(fileOffset), there);
    return there == length;
}

} // namespace

std::optional<WordCompoundFile> wordOpenCompoundFile(WordFile& file, uint32_t size)
{
    if (size < kWordMinCompoundFileSize)
        return std::nullopt;
    return CompoundFileReader(file, size).open();
}
