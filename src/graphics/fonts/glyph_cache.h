// The glyphs that were drawn, so that FreeType renders each of them once.
// Every font has a FaceGlyphCache. The GlobalGlyphCache behind them all keeps their bitmaps within one budget of
// memory: when it runs out, the glyphs go that were not used for the longest time.
#pragma once

#include <cstddef>
#include <cstdint>

#include "core/bucket_map.h"
#include "graphics/draw_buf.h"

class FaceGlyphCache;

// A rendered glyph: one piece of memory, the pixels behind the record.
class GlyphBitmap {
public:
    static constexpr uint32_t kRecordCost = 40; // about its size, but alike on every platform

    // Null when memory is refused. The caller fills the fields and hands the glyph to a cache, which destroys it.
    static GlyphBitmap* create(Char32 code, size_t byteCount);
    static void destroy(GlyphBitmap* glyph);

    uint8_t* bytes() { return reinterpret_cast<uint8_t*>(this + 1); }
    const uint8_t* bytes() const { return reinterpret_cast<const uint8_t*>(this + 1); }
    GlyphPixels pixels() const { return {bytes(), kind, width, rows, pitch}; }
    uint32_t cost() const { return kRecordCost + byteCount; } // in the budget

    const Char32 code; // it is kept under; its picture may be that of a default character
    const uint32_t byteCount;
    GlyphBitmapKind kind = GlyphBitmapKind::Gray;
    uint16_t width = 0; // in pixels
    uint16_t rows = 0;
    int16_t pitch = 0;
    int16_t originX = 0; // from the pen to the left edge
    int16_t originY = 0; // from the baseline up to the top edge
    uint16_t advance = 0;

private:
    friend class FaceGlyphCache;
    friend class GlobalGlyphCache;

    GlyphBitmap(Char32 code_, uint32_t byteCount_) : code(code_), byteCount(byteCount_) {}
    ~GlyphBitmap() = default;

    FaceGlyphCache* _owner = nullptr;
    GlyphBitmap* _previous = nullptr; // used more lately
    GlyphBitmap* _next = nullptr;
};

class GlobalGlyphCache {
public:
    explicit GlobalGlyphCache(uint32_t budget) : _budget(budget) {}
    ~GlobalGlyphCache() { clear(); }
    GlobalGlyphCache(const GlobalGlyphCache&) = delete;
    GlobalGlyphCache& operator=(const GlobalGlyphCache&) = delete;

    void clear(); // the glyphs of all fonts
    uint32_t size() const { return _size; }

private:
    friend class FaceGlyphCache;

    void put(GlyphBitmap* glyph);     // discards old glyphs until there is room; one above the whole budget stays alone
    void touch(GlyphBitmap* glyph);   // it was used just now
    void discard(GlyphBitmap* glyph); // takes it out of its owner's table, too
    void link(GlyphBitmap* glyph);
    void unlink(GlyphBitmap* glyph);

    GlyphBitmap* _head = nullptr; // used last
    GlyphBitmap* _tail = nullptr;
    uint32_t _size = 0;
    uint32_t _budget;
};

class FaceGlyphCache {
public:
    explicit FaceGlyphCache(GlobalGlyphCache& global) : _global(global) {}
    ~FaceGlyphCache() { clear(); }
    FaceGlyphCache(const FaceGlyphCache&) = delete;
    FaceGlyphCache& operator=(const FaceGlyphCache&) = delete;

    GlyphBitmap* find(Char32 code); // null when it must be rendered; good until the next put
    void put(GlyphBitmap* glyph);   // takes it over, in the place of one with the same code
    void clear(); // leaves the global cache alone when there is nothing to clear: it may be gone by then

private:
    friend class GlobalGlyphCache;

    GlobalGlyphCache& _global;
    LVBucketMap<uint32_t, GlyphBitmap*> _glyphs{256};
};
