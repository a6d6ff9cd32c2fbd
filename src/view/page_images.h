// The finished images of the screen and its two neighbours, so that turning a page only copies one.
#pragma once

#include <array>
#include <cstdint>

#include "graphics/draw_buf.h"

// A prepared image; it stays good while it is held, even when the view has dropped it.
class PageImageHolder {
public:
    explicit PageImageHolder(LVRef<LVDrawBuf> buffer) : _buffer(std::move(buffer)) {}

    LVDrawBuf* drawBuffer() const { return _buffer.get(); }

private:
    LVRef<LVDrawBuf> _buffer;
};

// What a screen shows: its first page in page mode, else its top in the document. The other is kNone.
struct ScreenKey {
    static constexpr int kNone = -1;

    bool isSet() const { return position != kNone || page != kNone; }
    bool operator==(const ScreenKey&) const = default;

    int position = kNone;
    int page = kNone;
};

class PageImageCache {
public:
    // Takes the place of the page that lies farthest away, or else of the image that was used longest ago.
    void store(ScreenKey key, LVRef<LVDrawBuf> buffer, bool isHeaderStale);
    // Empty when the screen isn't there. Who asks whether the header is stale must repaint it.
    LVRef<PageImageHolder> find(ScreenKey key, bool* isHeaderStale = nullptr);

    void markHeadersStale();
    void clear() { _entries = {}; }

private:
    struct Entry {
        LVRef<LVDrawBuf> buffer; // empty in a free entry
        ScreenKey key;
        uint64_t lastUse = 0;
        bool isHeaderStale = false;
    };

    Entry& entryToReplace(int page);

    std::array<Entry, 3> _entries;
    uint64_t _useCount = 0;
};

// True when the slot holds a buffer of that size already; otherwise it gets a new one of 16-bit colours.
bool ensureDrawBufSize(LVRef<LVDrawBuf>& slot, int width, int height);
