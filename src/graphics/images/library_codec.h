// What the decoders built on a C library share: the way out of an error inside the library, and the largest picture
// they take on.
#pragma once

#include <csetjmp>
#include <type_traits>

#include "core/basic_types.h"
#include "graphics/pixel_memory.h"

// These libraries report an error by calling a function that must not return. It jumps out of the failed call, past
// frames whose destructors would not run: so each call goes through attempt(), and only the library's own frames lie
// between.
class LibraryErrorExit {
public:
    // False when the step ended with leave().
    template <class Step>
    bool attempt(const Step& step)
    {
        static_assert(std::is_trivially_destructible_v<Step>);
        if (setjmp(_wayOut))
            return false;
        step();
        return true;
    }
    [[noreturn]] void leave() { longjmp(_wayOut, 1); }

private:
    jmp_buf _wayOut;
};

// A picture that is decoded a row at a time needs little memory, but time for each pixel that its header promises.
constexpr bool isDecodableSize(uint32_t width, uint32_t height)
{
    constexpr uint64_t kMaxPixels = 256u << 20; // a large map
    return uint64_t(width) * height <= kMaxPixels;
}
