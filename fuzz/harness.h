// What the harnesses share: libFuzzer's entry point, and the input as a stream or as a file.
#pragma once

#include <sys/mman.h>
#include <unistd.h>

#include <cstdint>
#include <cstdlib>
#include <string>

#include "stream/stream_tools.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size);

inline LVStreamRef inputStream(const uint8_t* data, size_t size)
{
    return LVMemoryStreamFor(data, uint32_t(size), true, OpenRead);
}

// For code that opens by path; it lies in memory.
class InputFile {
public:
    InputFile(const uint8_t* data, size_t size) : _descriptor(memfd_create("input", 0))
    {
        if (write(_descriptor, data, size) != ssize_t(size))
            std::abort();
    }
    ~InputFile() { close(_descriptor); }
    InputFile(const InputFile&) = delete;
    InputFile& operator=(const InputFile&) = delete;

    std::string path() const { return "/proc/self/fd/" + std::to_string(_descriptor); }

private:
    const int _descriptor;
};
