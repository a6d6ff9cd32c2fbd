#include "formats/chm/chm_unpacker.h"

#include <algorithm>

#include <chm_lib.h>
#include <malloc.h>
#include <sys/mman.h>
#include <unistd.h>

#include "core/text/string_convert.h"
#include "stream/file_stream.h"
#include "stream/open_path.h"
#include "stream/stream_tools.h"

namespace {

// The library never clears the window that packed data refer back to, and damaged data refer to what was never in it.
// As long as this lives, memory from malloc is all zeros.
class ClearedMemory {
public:
    ClearedMemory() { mallopt(M_PERTURB, 0xFF); } // the complement is what fills it
    ~ClearedMemory() { mallopt(M_PERTURB, 0); }
};

} // namespace

ChmUnpacker::ChmUnpacker(const LVStreamRef& file, ChmCompression compression)
    : _library(nullptr, chm_close), _compression(std::move(compression))
{
    // The library opens nothing but paths, so a book that is no file of its own becomes one in memory.
    if (dynamic_cast<LVFileStream*>(file.get())) {
        _path = string32ToUtf8(file->GetObjectName());
    } else {
        _copy = memfd_create("book.chm", MFD_CLOEXEC);
        _path = "/proc/self/fd/" + String8::fromInt(_copy);
        const LVStreamRef copy = _copy < 0 ? nullptr : LVOpenPathStreamUtf8(_path.data(), OpenWrite);
        if (!copy || LVCopyStreamData(copy, file) != file->GetLength())
            return;
    }
    openLibrary();
}

ChmUnpacker::~ChmUnpacker()
{
    if (_copy >= 0)
        close(_copy);
}

void ChmUnpacker::openLibrary()
{
    _library.reset(chm_open(_path.data()));
}

uint32_t ChmUnpacker::read(bool isCompressed, uint32_t position, uint8_t* bytes, uint32_t count)
{
    if (!isCompressed)
        return retrieve(false, position, bytes, count);
    const uint32_t block = position / kChmBlockSize;
    if (isLost(block))
        return 0;
    const uint32_t got = retrieve(true, position, bytes, std::min(count, kChmBlockSize - position % kChmBlockSize));
    if (got == 0)
        noteLostBlock(block);
    return got;
}

uint32_t ChmUnpacker::retrieve(bool isCompressed, uint32_t position, uint8_t* bytes, uint32_t count)
{
    const std::vector<bool>& isSoundBlock = _compression.isSoundBlock;
    const uint32_t block = position / kChmBlockSize;
    if (isCompressed && (block >= isSoundBlock.size() || !isSoundBlock[block]))
        return 0;
    const ClearedMemory window;
    chmUnitInfo unit = {};
    unit.space = isCompressed ? CHM_COMPRESSED : CHM_UNCOMPRESSED;
    unit.length = INT32_MAX;
    return uint32_t(
        std::clamp<LONGINT64>(chm_retrieve_object(_library.get(), &unit, bytes, position, count), 0, count));
}

bool ChmUnpacker::isLost(uint32_t block) const
{
    const auto lost = _lostBlocks.find(block / _compression.blocksPerReset);
    return lost != _lostBlocks.end() && block >= lost->second;
}

// A block needs all those before it back to the last reset: the damage may lie in any of them.
void ChmUnpacker::noteLostBlock(uint32_t block)
{
    uint8_t byte;
    uint32_t lost = block - block % _compression.blocksPerReset;
    openLibrary();
    while (lost < block && retrieve(true, lost * kChmBlockSize, &byte, 1) > 0)
        ++lost;
    openLibrary();
    _lostBlocks[block / _compression.blocksPerReset] = lost;
}
