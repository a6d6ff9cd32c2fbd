// A stream in memory that tells what was written to it and fails when a test wants it to.
#pragma once

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "stream/seek_target.h"
#include "stream/stream.h"

// Backs a stream with a string and one position that reading, writing and seeking share. A test
// sets the fault fields at any time, and the next call obeys them; a call that fails leaves the
// bytes and the position as they were. Afterwards the test looks at bytes, reads and writes to see
// what reached the device.
class FaultyDevice : public LVStream {
public:
    struct Write {
        uint32_t position;
        uint32_t count;
        bool operator==(const Write& other) const { return position == other.position && count == other.count; }
    };

    explicit FaultyDevice(std::string content = "") : bytes(std::move(content)) {}

    StreamStatus ReadData(void* target, uint32_t count, uint32_t* countRead) override
    {
        ++reads;
        // SetSize can leave the position behind the end. The inner minimum then gives 0 bytes
        // instead of a wrapped difference: length 10 and position 15 give 10 - 10.
        const uint32_t available = std::min(length() - std::min(position, length()), count);
        // One unreadable byte fails the whole read. With the range 10 to 20, reading 5 bytes from
        // 5 succeeds and reading 6 fails.
        if (position < unreadableEnd && position + available > unreadableStart)
            return StreamFailed;
        memcpy(target, bytes.data() + position, available);
        position += available;
        reportValue(countRead, available);
        return StreamOk;
    }
    StreamStatus WriteData(const void* source, uint32_t count, uint32_t* countWritten) override
    {
        // A write beyond the room is cut short, not refused: with room 4, 10 bytes store 4 and
        // report 4. The room applies to each write anew and isn't used up.
        count = std::min(count, room);
        if (count == 0)
            return StreamFailed;
        writes.push_back({position, count});
        // Grows the string only when the write passes its end; a gap before the position is filled
        // with zeros.
        bytes.resize(std::max(length(), position + count));
        memcpy(bytes.data() + position, source, count);
        position += count;
        reportValue(countWritten, count);
        return StreamOk;
    }
    StreamStatus Seek(int32_t offset, SeekOrigin origin, uint32_t* newPosition) override
    {
        const int64_t target = seekTarget(offset, origin, position, length());
        // Even a stuck device accepts a seek to where it stands, so asking for the position still
        // works.
        if (target < 0 || (stuck && target != position))
            return StreamFailed;
        position = uint32_t(target);
        reportValue(newPosition, position);
        return StreamOk;
    }
    StreamStatus SetSize(uint32_t size) override
    {
        bytes.resize(size);
        return StreamOk;
    }
    uint32_t GetLength() override { return length(); }
    bool AtEnd() override { return position >= length(); }
    StreamOpenMode GetOpenMode() const override { return OpenAppend; }
    StreamStatus FlushData(bool sync) override { return sync && losesData ? StreamFailed : StreamOk; }

    std::string bytes;
    uint32_t position = 0;
    int reads = 0;
    std::vector<Write> writes;

    uint32_t unreadableStart = 0;
    uint32_t unreadableEnd = 0;
    uint32_t room = UINT32_MAX; // the most that one write takes
    bool stuck = false;         // can't be moved
    bool losesData = false;     // syncing fails

private:
    uint32_t length() const { return uint32_t(bytes.size()); }
};
