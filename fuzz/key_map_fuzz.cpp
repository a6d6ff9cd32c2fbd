// Key maps: the input serves as the file of definitions and as the map, so that its names are known to it.
#include "gui/key_accelerators.h"
#include "harness.h"

int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    KeyAcceleratorTableList tables;
    tables.openFromStreams(inputStream(data, size).get(), inputStream(data, size).get());

    KeyAcceleratorTableList merged;
    merged.merge(tables);

    const PropsHandle overrides = createEmptyProps();
    overrides->readFromStream(inputStream(data, size).get());
    merged.findWithPropOverrides("main", overrides);
    return 0;
}
