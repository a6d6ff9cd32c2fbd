/*
 * Keeps font entries in the order they were added, looked up by linear search, and writes them to
 * a PackBuffer or reads them back. URL and face together identify an entry when adding; bold and
 * italic are what an update can change.
 */
#include "graphics/fonts/document_font_list.h"

#include <algorithm>
#include <utility>

#include "core/pack_buffer.h"

// Gives the first of the entries with this URL. The pointer goes into the vector, so adding to the
// list or clearing it can leave it dangling.
const DocumentFontEntry* DocumentFontList::entryForUrl(const String32& url) const
{
    const auto found = std::find_if(begin(), end(), [&](const DocumentFontEntry& entry) { return entry.url == url; });
    return found == end() ? nullptr : &*found;
}

bool DocumentFontList::addOrUpdate(const String32& url, const String8& face, bool bold, bool italic)
{
    const auto present = std::ranges::find_if(
        _entries, [&](const DocumentFontEntry& entry) { return entry.url == url && entry.face == face; });
    if (present == _entries.end()) {
        _entries.push_back({url, face, bold, italic});
        return false;
    }
    // Compared before the entry is overwritten. A new font returned false above: only a changed
    // style counts.
    const bool changes = present->bold != bold || present->italic != italic;
    *present = {url, face, bold, italic};
    return changes;
}

bool DocumentFontList::mergeFrom(const DocumentFontList& other)
{
    bool hasChanged = false;
    for (const DocumentFontEntry& entry : other)
        hasChanged |= addOrUpdate(entry.url, entry.face, entry.bold, entry.italic);
    return hasChanged;
}

bool DocumentFontList::serialize(PackBuffer& buffer) const
{
    buffer.putMagic("FNTL").putUInt32(uint32_t(count()));
    for (const DocumentFontEntry& entry : _entries)
        buffer.putMagic("FNTD").putString32(entry.url).putString8(entry.face).putBool(entry.bold).putBool(entry.italic);
    return !buffer.hasError();
}

bool DocumentFontList::deserialize(PackBuffer& buffer)
{
    uint32_t count = 0;
    if (!buffer.checkMagic("FNTL"))
        return false;
    buffer.getUInt32(count);
    for (uint32_t i = 0; i < count && !buffer.hasError(); ++i) {
        DocumentFontEntry entry;
        if (buffer.checkMagic("FNTD"))
            buffer.getString32(entry.url).getString8(entry.face).getBool(entry.bold).getBool(entry.italic);
        // Appended without the search of addOrUpdate, so reading into a filled list can leave the
        // same URL and face twice.
        if (!buffer.hasError())
            _entries.push_back(std::move(entry));
    }
    return !buffer.hasError();
}
