/*
 * Keeps rendered glyphs in a table per font, by code, and across all fonts in one doubly linked
 * list ordered by last use. A lookup moves its glyph to the head; an insertion discards from the
 * tail until the new cost fits. A cached glyph stands in both, and its owner pointer leads from
 * the list back to the table. The public methods of both caches lock glyphCacheMutex before they
 * touch the list; the private ones rely on their caller holding it.
 */
#include "graphics/fonts/glyph_cache.h"

#include <new>

#include "core/concurrency.h"
#include "graphics/pixel_memory.h"

GlyphBitmap* GlyphBitmap::create(Char32 code, size_t byteCount)
{
    PixelArray<uint8_t> memory = allocatePixels<uint8_t>(int64_t(sizeof(GlyphBitmap)) + int64_t(byteCount), 1);
    return memory ? new (memory.release()) GlyphBitmap(code, uint32_t(byteCount)) : nullptr;
}

void GlyphBitmap::destroy(GlyphBitmap* glyph)
{
    glyph->~GlyphBitmap();
    PixelDeleter()(glyph);
}

void GlobalGlyphCache::clear()
{
    const EngineMutexLock lock(glyphCacheMutex);
    while (_tail)
        discard(_tail);
}

void GlobalGlyphCache::put(GlyphBitmap* glyph)
{
    // A glyph of 200 bytes costs 240: with a budget of 1000, old ones go until at most 760 are
    // taken.
    while (_tail && _budget < _size + glyph->cost())
        discard(_tail);
    link(glyph);
}

void GlobalGlyphCache::touch(GlyphBitmap* glyph)
{
    if (glyph == _head)
        return;
    unlink(glyph);
    link(glyph);
}

void GlobalGlyphCache::discard(GlyphBitmap* glyph)
{
    unlink(glyph);
    glyph->_owner->_glyphs.remove(glyph->code);
    GlyphBitmap::destroy(glyph);
}

void GlobalGlyphCache::link(GlyphBitmap* glyph)
{
    glyph->_previous = nullptr;
    glyph->_next = _head;
    (_head ? _head->_previous : _tail) = glyph;
    _head = glyph;
    _size += glyph->cost();
}

void GlobalGlyphCache::unlink(GlyphBitmap* glyph)
{
    (glyph->_previous ? glyph->_previous->_next : _head) = glyph->_next;
    (glyph->_next ? glyph->_next->_previous : _tail) = glyph->_previous;
    _size -= glyph->cost();
}

GlyphBitmap* FaceGlyphCache::find(Char32 code)
{
    const EngineMutexLock lock(glyphCacheMutex);
    GlyphBitmap* const* glyph = _glyphs.find(code);
    if (!glyph)
        return nullptr;
    _global.touch(*glyph);
    return *glyph;
}

void FaceGlyphCache::put(GlyphBitmap* glyph)
{
    const EngineMutexLock lock(glyphCacheMutex);
    // Must come before set(): discard() removes by code and would otherwise drop the new entry.
    if (GlyphBitmap* const* replaced = _glyphs.find(glyph->code))
        _global.discard(*replaced);
    glyph->_owner = this;
    _global.put(glyph);
    _glyphs.set(glyph->code, glyph);
}

void FaceGlyphCache::clear()
{
    if (_glyphs.count() == 0)
        return;
    const EngineMutexLock lock(glyphCacheMutex);
    // Unlinks instead of calling discard(), which would remove entries from the table during this
    // walk over it.
    _glyphs.forEach([this](uint32_t, GlyphBitmap* glyph) {
        _global.unlink(glyph);
        GlyphBitmap::destroy(glyph);
    });
    _glyphs.clear();
}
