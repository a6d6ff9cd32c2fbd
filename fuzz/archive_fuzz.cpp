// ZIP archives and TCR books: every member is read, then read again from its middle.
#include "harness.h"
#include "stream/tcr_stream.h"
#include "stream/zip/zip_archive.h"

namespace {

void readTwice(const LVStreamRef& stream)
{
    static uint8_t bytes[256 * 1024];
    if (!stream)
        return;
    stream->MoveTo(stream->ReadFully(bytes, sizeof bytes) / 2);
    stream->ReadFully(bytes, sizeof bytes);
}

} // namespace

int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    readTwice(LVWrapTcrStream(inputStream(data, size)));
    if (const LVContainerRef archive = LVOpenArchiveFromStream(inputStream(data, size))) {
        for (int i = 0; i < archive->GetItemCount(); ++i) {
            if (const Char32* name = archive->GetItemInfo(i)->GetItemName())
                readTwice(archive->OpenItemStream(name, OpenRead));
        }
    }
    return 0;
}
