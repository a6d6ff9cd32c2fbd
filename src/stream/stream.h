// LVStream: the seekable byte stream through which everything is read and written, and what all streams share.
// Streams travel in LVStreamRef handles. Positions and sizes are 32-bit; every operation tells by its status whether it
// did what it was asked.
#pragma once

#include <cstdint>
#include <memory>

#include "core/ref.h"
#include "core/text/string_classes.h"
#include "stream/deadline_timer.h"

class LVContainer;
class LVStream;

using LVStreamRef = LVCountedRef<LVStream>;

enum StreamStatus : int32_t {
    StreamOk = 0,
    StreamFailed = 1,
    StreamAtEnd = 2,
    StreamNotImplemented = 4,
};

// Only the low three bits are the mode; streams ignore the others.
enum StreamOpenMode : int32_t {
    OpenNone = 0,
    OpenClosed = 1,
    OpenRead = 2,
    OpenWrite = 3,     // creates or empties the file
    OpenAppend = 4,    // reads and writes, keeping what is there
    OpenReadWrite = 5, // reads and writes
};

constexpr StreamOpenMode openModeOf(int32_t flags)
{
    return StreamOpenMode(flags & 7);
}

enum SeekOrigin : int32_t { SeekFromStart = 0, SeekFromCurrent = 1, SeekFromEnd = 2 };

constexpr uint32_t kInvalidStreamPosition = 0xFFFFFFFF;

// The counts and positions that streams report are optional: a caller who needs none passes null.
inline void reportValue(uint32_t* target, uint32_t value)
{
    if (target)
        *target = value;
}

// What streams and containers have in common.
class LVStorageObject : public LVRefCounter {
public:
    virtual bool IsContainerObject() const { return false; }
    virtual const Char32* GetObjectName() const { return nullptr; } // null when it has none
    String8 nameForLog() const;
    virtual void SetObjectName(const Char32* /*name*/) {}
    virtual LVContainer* GetOwnerContainer() const { return nullptr; }
    virtual StreamStatus QuerySize(uint32_t* size) = 0;
    virtual uint32_t GetLength() = 0;
};

// A window onto a range of a stream. Writable bytes go back to the stream with Commit, at the latest when the window
// dies.
class LVStreamBuffer : public LVRefCounter {
public:
    virtual const uint8_t* GetReadableData() const = 0; // null when the window is write-only
    virtual uint8_t* GetWritableData() = 0;             // null when it is read-only
    virtual uint32_t GetBufferLength() const = 0;
    virtual bool Commit() = 0;
};

using LVStreamBufferRef = LVCountedRef<LVStreamBuffer>;

class LVStream : public LVStorageObject {
public:
    // Fewer bytes than asked for are no failure: the caller looks at the count, which it presets to 0, and stops on any
    // status but StreamOk or when no byte came.
    virtual StreamStatus ReadData(void* bytes, uint32_t count, uint32_t* countRead) = 0;
    [[nodiscard]] virtual StreamStatus WriteData(const void* bytes, uint32_t count, uint32_t* countWritten) = 0;
    virtual StreamStatus Seek(int32_t offset, SeekOrigin origin, uint32_t* newPosition) = 0;
    [[nodiscard]] virtual StreamStatus SetSize(uint32_t size) = 0;
    virtual bool AtEnd() = 0;

    // For callers who need all of it: they repeat until it's done, an error comes or nothing more moves, and give the
    // number of bytes.
    uint32_t ReadFully(void* bytes, uint32_t count);
    [[nodiscard]] uint32_t WriteFully(const void* bytes, uint32_t count);

    virtual StreamStatus TellPosition(uint32_t* position) { return Seek(0, SeekFromCurrent, position); }
    virtual uint32_t MoveTo(uint32_t position); // kInvalidStreamPosition on failure
    virtual uint32_t GetPosition();             // kInvalidStreamPosition on failure
    StreamStatus QuerySize(uint32_t* size) override;
    uint32_t GetLength() override;

    // One value in the byte order of the files the engine reads, little-endian; false unless all of it was there.
    bool ReadU8(uint8_t& value);
    bool ReadU16(uint16_t& value);
    bool ReadU32(uint32_t& value);
    int GetByte(); // -1 at the end

    virtual StreamOpenMode GetOpenMode() const { return OpenRead; }
    virtual StreamStatus SetOpenMode(StreamOpenMode /*mode*/) { return StreamNotImplemented; }
    [[nodiscard]] virtual StreamStatus FlushData(bool /*sync*/)
    {
        return StreamOk;
    } // sync: to the device, not just to the system
    [[nodiscard]] virtual StreamStatus FlushDataWithin(bool sync, const DeadlineTimer& /*timer*/)
    {
        return FlushData(sync);
    }
    virtual void SetAutoFlushThreshold(uint32_t /*byteCount*/) {}

    // zlib's crc32 of the whole stream; only of streams opened for reading or appending.
    virtual StreamStatus ComputeCrc32(uint32_t* crc);

    // Null when the stream's mode or size doesn't allow the window. A write window begins with what is there.
    virtual LVStreamBufferRef AcquireReadBuffer(uint32_t position, uint32_t length);
    virtual LVStreamBufferRef AcquireWriteBuffer(uint32_t position, uint32_t length);
};

// A full name and its parts: the file name after the last delimiter, the path up to and including it. The last
// character never splits a name.
class NameParts {
public:
    void set(const Char32* name);
    const String32& name() const { return _name; }
    const String32& fileName() const { return _fileName; }
    const String32& path() const { return _path; }

private:
    String32 _name;
    String32 _fileName;
    String32 _path;
};

// Base of the concrete streams: a name, an open mode, the check sum kept once it's computed, and flushing after a
// number of written bytes.
class LVNamedStream : public LVStream {
public:
    const Char32* GetObjectName() const override;
    void SetObjectName(const Char32* name) override { _name.set(name); }
    const String32& fileName() const { return _name.fileName(); }
    const String32& path() const { return _name.path(); }
    StreamOpenMode GetOpenMode() const override { return openModeOf(_mode); }
    StreamStatus ComputeCrc32(uint32_t* crc) override;
    void SetAutoFlushThreshold(uint32_t byteCount) override { _autoFlushThreshold = byteCount; }

protected:
    // Writers that support flushing by themselves call this after each write and pass its result on: the system tells
    // only once that written data did not reach the device.
    [[nodiscard]] StreamStatus NoteBytesWritten(uint32_t count);

    int32_t _mode = OpenNone;

private:
    NameParts _name;
    uint32_t _crc = 0; // 0 while unknown
    bool _crcFailed = false;
    uint32_t _autoFlushThreshold = 0; // 0: never
    uint32_t _bytesSinceFlush = 0;
};

// The window every stream can give: a copy of its bytes.
class LVDefStreamBuffer : public LVStreamBuffer {
public:
    static LVStreamBufferRef create(LVStream* stream, uint32_t position, uint32_t length, bool forReading);
    ~LVDefStreamBuffer() override { Commit(); }

    const uint8_t* GetReadableData() const override { return _writeOnly ? nullptr : _bytes.get(); }
    uint8_t* GetWritableData() override { return _readOnly ? nullptr : _bytes.get(); }
    uint32_t GetBufferLength() const override { return _length; }
    bool Commit() override;

private:
    LVStreamRef _stream;
    std::unique_ptr<uint8_t[]> _bytes;
    uint32_t _position = 0;
    uint32_t _length = 0;
    bool _readOnly = false;
    bool _writeOnly = false;
};
