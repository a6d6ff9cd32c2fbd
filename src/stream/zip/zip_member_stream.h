// LVZipDecodeStream: a deflated member of a ZIP archive, unpacked as it is read.
// The window covers what the detection of a text's encoding looks at, so that most chapters are unpacked once although
// they are read from the start twice.
#pragma once

#include "stream/container.h"
#include "stream/decoded_stream.h"
#include "stream/zip/inflater.h"

class LVZipDecodeStream : public LVDecodedStream {
public:
    // Any member, stored ones included. Null when its data don't fit the archive or the method is unknown.
    static LVStreamRef openMember(const LVStreamRef& archive, const LVCommonContainerItemInfo& member);

    StreamStatus ReadData(void* bytes, uint32_t count, uint32_t* countRead) override;
    StreamStatus ComputeCrc32(uint32_t* crc) override; // what the archive has recorded, without reading

protected:
    uint32_t decodeNext(uint8_t* bytes, uint32_t room) override;
    void restartAt(uint32_t /*start*/) override { _inflater.restart(); }
    StreamStatus statusWithoutBytes() override { return _inflater.hasFailed() ? StreamFailed : StreamOk; }

private:
    LVZipDecodeStream(LVStreamRef packed, uint32_t size, uint32_t recordedCrc);

    Inflater _inflater;
    const uint32_t _recordedCrc; // 0: none
    bool _isCutLogged = false;
};
