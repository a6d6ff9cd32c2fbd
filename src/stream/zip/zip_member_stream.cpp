/*
 * Opens members of a ZIP archive and unpacks the deflated ones on demand. openMember reads the
 * local header again, settles the sizes and cuts the packed data out as a fragment; a stored
 * member is that fragment, a deflated one gets an LVZipDecodeStream around it. The base class then
 * calls decodeNext for more bytes.
 */
#include "stream/zip/zip_member_stream.h"

#include <algorithm>

#include "core/log.h"
#include "core/text/string_convert.h"
#include "stream/stream_fragment.h"
#include "stream/zip/zip_headers.h"

namespace {

constexpr uint32_t kMaxWindowSize = 128 * 1024;
constexpr uint32_t kStep = 16 * 1024; // who reads only the head of a picture pays for no more

LVStreamRef refuse(const LVCommonContainerItemInfo& member, const char* cause)
{
    ZRLog::writeError("ZIP member %s can't be opened: %s", string32ToUtf8(member.name).data(), cause);
    return nullptr;
}

} // namespace

LVStreamRef LVZipDecodeStream::openMember(const LVStreamRef& archive, const LVCommonContainerItemInfo& member)
{
    ZipLocalHeader header;
    if (!header.read(*archive, member.sourcePosition))
        return refuse(member, "its header lies outside the archive");
    if (header.isEncrypted())
        return refuse(member, "it is encrypted");
    // The local header comes first; where it has 0 or 0xFFFFFFFF, the size found while listing the
    // archive steps in.
    const uint32_t packedSize = header.isKnown(header.packedSize) ? header.packedSize : member.sourceSize;
    const uint32_t size = header.isKnown(header.size) ? header.size : member.size;
    const uint64_t dataStart = uint64_t(member.sourcePosition) + header.lengthInFile();
    // Added in 64 bits, as two offsets below 4 GiB can add up to more than 32 bits hold.
    if (dataStart + packedSize > archive->GetLength() || size > INT32_MAX)
        return refuse(member, "its data lie outside the archive");

    LVStreamRef stream = new LVStreamFragment(archive, uint32_t(dataStart), packedSize);
    if (header.method == ZipDeflated) {
        stream = new LVZipDecodeStream(stream, size, header.crc);
    } else if (header.method != ZipStored) {
        ZRLog::writeError("Unimplemented compression method: 0x%02X", unsigned(header.method));
        // Sizes are compared for stored members only; in a deflated one they normally differ.
        return nullptr;
    } else if (packedSize != size) {
        return refuse(member, "it is stored, but has two sizes");
    }
    stream->SetObjectName(member.name.data());
    return stream;
}

LVZipDecodeStream::LVZipDecodeStream(LVStreamRef packed, uint32_t size, uint32_t recordedCrc)
    : LVDecodedStream(std::min(size, kMaxWindowSize)), _inflater(packed), _recordedCrc(recordedCrc)
{
    _mode = OpenRead;
    // Callers make room for the size: a false one must not promise more than the data can hold.
    setDecodedSize(uint32_t(std::min<uint64_t>(size, packed->GetLength() * kMaxDeflateRatio)));
}

StreamStatus LVZipDecodeStream::ReadData(void* bytes, uint32_t count, uint32_t* countRead)
{
    uint32_t got = 0;
    const StreamStatus status = LVDecodedStream::ReadData(bytes, count, &got);
    if (status == StreamOk && got < count)
        ZRLog::writeTrace("ZIP stream: %d bytes read instead of %d", int(got), int(count));
    reportValue(countRead, got);
    return status;
}

StreamStatus LVZipDecodeStream::ComputeCrc32(uint32_t* crc)
{
    // Without a recorded value the base class has to work it out.
    if (_recordedCrc == 0)
        return LVDecodedStream::ComputeCrc32(crc);
    *crc = _recordedCrc;
    return StreamOk;
}

uint32_t LVZipDecodeStream::decodeNext(uint8_t* bytes, uint32_t room)
{
    const uint32_t count = _inflater.inflate(bytes, std::min(room, kStep));
    // The exchange runs only when nothing came, so a stream logs its cut once, however often it is
    // read again.
    if (count == 0 && !std::exchange(_isCutLogged, true)) // only bytes within the member's size are asked for
        ZRLog::writeError("ZIP member %s is cut short: %s", nameForLog().data(), _inflater.whyEnded());
    return count;
}
