// CHM books, down into the library that unpacks them: every file in them is read, from its middle first.
#include "formats/chm/chm_container.h"
#include "harness.h"

int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static uint8_t bytes[64 * 1024];
    const LVContainerRef parts = ChmContainer::open(inputStream(data, size));
    for (int i = 0; parts && i < parts->GetItemCount(); ++i) {
        const LVStreamRef part = parts->OpenItemStream(parts->GetItemInfo(i)->GetItemName(), OpenRead);
        part->MoveTo(part->GetLength() / 2);
        part->ReadFully(bytes, sizeof bytes);
        part->MoveTo(0);
        part->ReadFully(bytes, sizeof bytes);
    }
    return 0;
}
