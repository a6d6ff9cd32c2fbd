#include "core/text/string_literals.h"

#include <cstdint>
#include <new>

#include "core/fatal_error.h"

namespace {

// An open hash table from a literal's address to its string. Strings are made at their first use and live until the
// process ends: other static objects may use them in their destructors.
template <class String>
class LiteralTable {
public:
    template <class Literal>
    const String& stringFor(const Literal* literal)
    {
        const auto address = reinterpret_cast<uintptr_t>(literal);
        for (uint32_t index = uint32_t(address) * 31 % kSlots;; index = (index + 1) % kSlots) {
            Slot& slot = _slots[index];
            if (slot.literal == literal)
                return *slot.string();
            if (!slot.literal) {
                slot.literal = literal;
                ++_count;
                return *new (slot.storage) String(literal);
            }
            if (_count > kMostLiterals) {
                raiseFatalError(-1, "out of memory for const string8");
                return *slot.string();
            }
        }
    }

private:
    static constexpr uint32_t kSlots = 4096;
    static constexpr int kMostLiterals = 1024;

    struct Slot {
        const void* literal;
        alignas(String) unsigned char storage[sizeof(String)];

        String* string() { return std::launder(reinterpret_cast<String*>(storage)); }
    };

    Slot _slots[kSlots];
    int _count;
};

constinit LiteralTable<String8> table8 = {};
constinit LiteralTable<String32> table32 = {};

} // namespace

const String8& constString8(const Char8* literal)
{
    return table8.stringFor(literal);
}

const String32& constString32(const Char32* literal)
{
    return table32.stringFor(literal);
}

const String32& constString32FromUtf8(const Char8* literal)
{
    return table32.stringFor(literal);
}
