// A table of contents as books list it, entry after entry, and its way into the document's tree of entries.
#pragma once

#include <functional>
#include <span>

#include "dom/place/position.h"

struct ContentsEntry {
    String32 title;
    String32 link; // empty for one that only heads others
    int depth = 0; // an entry belongs to the last one before it that is less deep
};

using LinkResolver = std::function<ldomXPointerBase(const String32& link)>; // unset when it leads nowhere

// An entry that leads nowhere takes the place of the first one below it that does, or else is left out.
void addContents(ldomDocument& document, std::span<const ContentsEntry> entries, const LinkResolver& resolve);

// In place of the sections that the writer has listed: most PML books mark their chapters with titles that start none.
void listAllTitles(ldomDocument& document);
