// The file of the reading history: what was read is written, and read again.
#include "harness.h"
#include "view/history/file_history.h"

int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    ZRFileHist history;
    if (!history.readFromStream(inputStream(data, size)))
        return 0;
    const LVStreamRef file = LVMemoryStreamFor(nullptr, 0, false, OpenReadWrite);
    if (!history.writeToStream(file.get()) || !history.readFromStream(file))
        std::abort();
    return 0;
}
