// The bytes of everything that is kept in binary files: little-endian values behind one cursor, in blocks that open
// with a four-letter tag and close with a CRC-32. A failure sets a lasting error flag and turns every later operation
// into nothing, so a caller writes or reads a whole record and asks once at the end.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

#include "core/text/string_classes.h"

class PackBuffer {
public:
    PackBuffer(int size, bool growable);
    PackBuffer(void* bytes, int size); // works on the caller's bytes and never grows
    ~PackBuffer();
    PackBuffer(const PackBuffer&) = delete;
    PackBuffer& operator=(const PackBuffer&) = delete;

    bool hasError() const { return _error; }
    void setError() { _error = true; }
    const uint8_t* data() const { return _data; }
    uint8_t* data() { return _data; }
    int size() const { return _size; }         // bytes of storage
    int position() const { return _position; } // the cursor; after writing, the bytes written
    void moveTo(int position) { _position = position; }
    void rewind() { moveTo(0); }
    void reset();                                 // position 0, no error
    void adopt(uint8_t* mallocedBytes, int size); // owns them from now on: position 0, no error, growable
    void swap(PackBuffer& other);

    bool copyTo(void* destination, int capacity) const; // the bytes written; false when they don't fit
    void append(const PackBuffer& other);
    bool ensureRoom(int count);

    PackBuffer& putUInt8(uint8_t value);
    PackBuffer& putInt8(int8_t value) { return putUInt8(uint8_t(value)); }
    PackBuffer& putChar8(Char8 value) { return putUInt8(uint8_t(value)); }
    PackBuffer& putBool(bool value) { return putUInt8(value); }
    PackBuffer& putUInt16(uint16_t value);
    PackBuffer& putInt16(int16_t value) { return putUInt16(uint16_t(value)); }
    PackBuffer& putUInt32(uint32_t value);
    PackBuffer& putInt32(int32_t value) { return putUInt32(uint32_t(value)); }
    // A 16-bit length and the bytes. 0xFFFF says that the length follows in 32 bits: pictures may stand in attributes.
    PackBuffer& putText(std::string_view bytes);
    PackBuffer& putString8(const String8& text) { return putText({text.data(), size_t(text.length())}); }
    PackBuffer& putString32(const String32& text); // as UTF-8
    PackBuffer& putMagic(const char* tag);

    // Past the end of a growable buffer zeros are read, past the end of a fixed one the value stays as it is.
    PackBuffer& getUInt8(uint8_t& value);
    PackBuffer& getInt8(int8_t& value);
    PackBuffer& getBool(bool& value);
    PackBuffer& getUInt16(uint16_t& value);
    PackBuffer& getInt16(int16_t& value);
    PackBuffer& getUInt32(uint32_t& value);
    PackBuffer& getInt32(int32_t& value);
    std::string_view getText(); // as it lies in the buffer, until that changes
    PackBuffer& getString8(String8& text);
    PackBuffer& getString32(String32& text);
    bool checkMagic(const char* tag);

    // The check sum of the `length` bytes before the cursor. A block remembers the position before its tag:
    // putCrc(position() - start).
    void putCrc(int length);
    bool checkCrc(int length);
    uint32_t contentsCrc() const;

private:
    uint8_t* _data;
    bool _ownsData;
    bool _error = false;
    bool _growable;
    int _size;
    int _position = 0;
};
