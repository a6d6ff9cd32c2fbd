/*
 * Serves reads from a list of pages and fills gaps with one longer read of the base stream. When
 * `ReadData` misses a page, `loadPage` chooses a run of pages around it, `loadRun` reads the run,
 * and `storePage` reuses the page at the back of the list once the limit is reached. `_size` is
 * taken once at construction and Seek keeps `_position` within it, so `_size - start` can't wrap.
 */
#include "stream/cached_stream.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <vector>

#include "stream/recent_blocks.h"
#include "stream/seek_target.h"

namespace {

// The buffer size is rounded up to whole pages, but not below this: 512 bytes give 3 pages, 20000
// give 5.
constexpr uint32_t kMinPages = 3;

} // namespace

LVCachedStream::LVCachedStream(LVStreamRef base, uint32_t bufferSize)
    : _base(std::move(base)), _size(_base->GetLength()),
      _pageLimit(std::max(bufferSize / kPageSize + (bufferSize % kPageSize != 0), kMinPages))
{
    _mode = OpenRead;
    SetObjectName(_base->GetObjectName());
}

StreamStatus LVCachedStream::ReadData(void* bytes, uint32_t count, uint32_t* countRead)
{
    const uint32_t start = _position;
    const uint32_t end = start + std::min(count, _size - start);
    StreamStatus status = start < end ? StreamOk : StreamFailed;
    while (_position < end) {
        const Page* page = findPage(_position);
        if (!page)
            page = loadPage(_position, end);
        if (!page) {
            status = StreamFailed;
            break;
        }
        const uint32_t offset = _position - page->start;
        const uint32_t piece = std::min(kPageSize - offset, end - _position);
        memcpy(static_cast<uint8_t*>(bytes) + (_position - start), page->bytes.data() + offset, piece);
        _position += piece;
    }
    reportValue(countRead, _position - start);
    return status;
}

StreamStatus LVCachedStream::Seek(int32_t offset, SeekOrigin origin, uint32_t* newPosition)
{
    return seekWithin(_size, seekTarget(offset, origin, _position, _size), _position, newPosition);
}

LVCachedStream::Page* LVCachedStream::findPage(uint32_t position)
{
    return findRecentBlock(_pages, position, kPageSize);
}

// Reads all that the caller wants up to `end`, as far as the buffer allows, and fills the rest of the buffer with the
// pages before it.
LVCachedStream::Page* LVCachedStream::loadPage(uint32_t position, uint32_t end)
{
    const uint32_t page = position / kPageSize;
    // With a limit of 5, a read that needs pages 10 and 11 loads 7 to 11; one that needs 10 to 20
    // loads 10 to 14 and comes back for the rest.
    const uint32_t last = std::min((end - 1) / kPageSize, page + _pageLimit - 1);
    const uint32_t first = last - std::min(last, _pageLimit - 1);
    // A neighbour that can't be read must not cost the page itself.
    if (!loadRun(first, last) && !loadRun(page, page)) {
        fprintf(stderr, "cannot fill fragment %u .. %u\n", unsigned(first), unsigned(last));
        return nullptr;
    }
    return findPage(position);
}

// One read for all missing pages of the run; it is never longer than the buffer, so it is there as a whole afterwards.
bool LVCachedStream::loadRun(uint32_t first, uint32_t last)
{
    // Cached pages are trimmed at both ends, but one page always remains, so the run is never
    // empty. Those in the middle are read again and not stored twice.
    while (first < last && findPage(first * kPageSize))
        ++first;
    while (first < last && findPage(last * kPageSize))
        --last;

    const uint32_t start = first * kPageSize;
    // The last page may be short: of 10000 bytes, pages 0 to 2 take 10000, not 12288.
    std::vector<uint8_t> run(std::min((last - first + 1) * kPageSize, _size - start));
    const uint32_t length = uint32_t(run.size());
    if (_base->MoveTo(start) != start || _base->ReadFully(run.data(), length) != length)
        return false;
    for (uint32_t offset = 0; offset < length; offset += kPageSize) {
        if (!findPage(start + offset))
            storePage(start + offset, run.data() + offset, std::min(kPageSize, length - offset));
    }
    return true;
}

void LVCachedStream::storePage(uint32_t start, const uint8_t* bytes, uint32_t count)
{
    if (_pages.size() < _pageLimit)
        _pages.emplace_front();
    else
        _pages.splice(_pages.begin(), _pages, std::prev(_pages.end()));
    _pages.front().start = start;
    memcpy(_pages.front().bytes.data(), bytes, count);
}

LVStreamRef LVWrapCachedStream(const LVStreamRef& stream, int bufferSize)
{
    constexpr int kMinBufferSize = 512;
    if (!stream || bufferSize < kMinBufferSize)
        return stream;
    return new LVCachedStream(stream, uint32_t(bufferSize));
}
