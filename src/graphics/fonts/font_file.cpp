/*
 * Lets FreeType read fonts through the program's own streams. Both entry points open the file,
 * wrap it in a stream object and hand that to FreeType, which from then on calls its read and
 * close callbacks. Small reads are served from a few recently used blocks, larger ones go straight
 * to the file.
 */
#include "graphics/fonts/font_file.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <list>

#include "stream/open_path.h"
#include "stream/recent_blocks.h"

namespace {

// FreeType reads a font's tables whole, but the width of a glyph and the head of its outline value by value.
class FontFileStream : public FT_StreamRec {
public:
    explicit FontFileStream(LVStreamRef file) : FT_StreamRec{}, _file(std::move(file))
    {
        size = _file->GetLength();
        // FreeType takes plain function pointers, so the lambdas capture nothing and get the
        // object back from the base pointer they are given.
        read = [](FT_Stream stream, unsigned long offset, unsigned char* buffer, unsigned long count) {
            return static_cast<FontFileStream*>(stream)->readAt(offset, buffer, count);
        };
        close = [](FT_Stream stream) { delete static_cast<FontFileStream*>(stream); };
    }

private:
    static constexpr uint32_t kBlockSize = 1024;
    static constexpr size_t kMaxBlocks = 8;
    struct Block {
        uint32_t start;
        uint32_t length;
        std::array<uint8_t, kBlockSize> bytes;
    };

    // Gives the number of bytes. Without a count it is asked whether there is such a place: 0 means yes.
    unsigned long readAt(unsigned long offset, unsigned char* buffer, unsigned long count)
    {
        // Asking for the place right at the end succeeds, one byte further gives 1. A real read at
        // the end or beyond gives 0 bytes.
        if (count == 0 || offset >= size)
            return count == 0 && offset > size;
        const auto position = uint32_t(offset);
        // A read that crosses a block's border bypasses the blocks: at offset 1000, 24 bytes still
        // fit, 25 don't.
        if (position % kBlockSize + count > kBlockSize)
            return _file->MoveTo(position) == position ? _file->ReadFully(buffer, uint32_t(count)) : 0;
        const Block& block = blockAt(position);
        const uint32_t skipped = position - block.start;
        // The last block of a file can be short. With 100 bytes in it and 90 skipped, a request
        // for 20 gets 10; with 300 skipped, the inner minimum keeps the unsigned difference at 0
        // instead of wrapping around.
        const uint32_t available = std::min(uint32_t(count), block.length - std::min(skipped, block.length));
        memcpy(buffer, block.bytes.data() + skipped, available);
        return available;
    }

    const Block& blockAt(uint32_t position)
    {
        // A block of length 0 comes from a failed read and isn't reused, so the file gets another
        // try.
        if (const Block* block = findRecentBlock(_blocks, position, kBlockSize); block && block->length > 0)
            return *block;
        if (_blocks.size() == kMaxBlocks)
            _blocks.pop_back();
        Block& block = _blocks.emplace_front();
        // Rounds down to the block's border: position 5000 gives 4096.
        block.start = position / kBlockSize * kBlockSize;
        block.length = _file->MoveTo(block.start) == block.start ? _file->ReadFully(block.bytes.data(), kBlockSize) : 0;
        return block;
    }

    const LVStreamRef _file;
    std::list<Block> _blocks; // the most recently used first
};

// FreeType closes the stream in any case, which deletes it.
template <class Open>
FT_Error openThroughStream(const char* utf8Path, Open open)
{
    const LVStreamRef file = LVOpenPathStreamUtf8(utf8Path, OpenRead);
    if (!file)
        return FT_Err_Cannot_Open_Resource;
    FT_Open_Args arguments = {};
    arguments.flags = FT_OPEN_STREAM;
    arguments.stream = new FontFileStream(file);
    return open(arguments);
}

} // namespace

FT_Error openFontFile(FT_Library library, const char* utf8Path, FT_Long faceIndex, FT_Face* face)
{
    return openThroughStream(
        utf8Path, [&](const FT_Open_Args& arguments) { return FT_Open_Face(library, &arguments, faceIndex, face); });
}

FT_Error attachFontFile(FT_Face face, const char* utf8Path)
{
    return openThroughStream(utf8Path, [&](FT_Open_Args& arguments) { return FT_Attach_Stream(face, &arguments); });
}
