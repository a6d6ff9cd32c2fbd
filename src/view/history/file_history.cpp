#include "view/history/file_history.h"

#include <ctime>

#include "core/files.h"
#include "core/paths.h"
#include "dom/document.h"
#include "view/history/position_texts.h"

ZRHistoryBookmark::ZRHistoryBookmark(BookmarkKind kind, const ldomXPointerBase& position)
    : kind(kind), startText(position.toStoredPathString()),
      percent(bookPercent(position.screenPoint().y, position.document()->totalRenderedHeight())),
      headerText(positionHeaderText(position)), timestamp(time(nullptr))
{
}

// -- one book ---------------------------------------------------------------------------------------------------------

void ZRHistoryEntry::setFile(const String32& path, uint32_t size)
{
    fileName = LVPathFileName(path);
    filePath = LVPathDirectoryPart(path, false);
    fileSize = size;
}

ZRHistoryBookmark* ZRHistoryEntry::findShortcutBookmark(int number) const
{
    for (ZRHistoryBookmark* bookmark : bookmarks) {
        if (bookmark->kind == BookmarkKind::Position && bookmark->shortcut == number)
            return bookmark;
    }
    return nullptr;
}

int ZRHistoryEntry::firstFreeShortcut() const
{
    for (int number = 1; number <= kMaxShortcut; ++number) {
        if (!findShortcutBookmark(number))
            return number;
    }
    return -1;
}

int ZRHistoryEntry::lastUsedShortcut() const
{
    for (int number = kMaxShortcut; number >= 1; --number) {
        if (findShortcutBookmark(number))
            return number;
    }
    return -1;
}

ZRHistoryBookmark* ZRHistoryEntry::setShortcutBookmark(int number, const ldomXPointerBase& position)
{
    ZRHistoryBookmark* bookmark = findShortcutBookmark(number);
    if (!bookmark) {
        bookmark = new ZRHistoryBookmark;
        bookmarks.insert(0, bookmark);
    }
    *bookmark = ZRHistoryBookmark(BookmarkKind::Position, position);
    bookmark->shortcut = number;
    return bookmark;
}

bool ZRHistoryEntry::hasNotes() const
{
    return std::ranges::any_of(bookmarks, &ZRHistoryBookmark::isNote);
}

// -- all books --------------------------------------------------------------------------------------------------------

void ZRFileHist::followFile(const String32& path, uint32_t fileSize, const String32& title)
{
    if (indexOf(path, fileSize) >= 0)
        return;
    const auto isSameBook = [&](const ZRHistoryEntry* entry) {
        const bool isReplaced = entry->fullPath() == path;
        const bool isRenamed = entry->fileSize == fileSize && !LVIsExistingFile(entry->fullPath());
        return (isReplaced || isRenamed) && entry->title == title;
    };
    if (const auto entry = std::ranges::find_if(_entries, isSameBook); entry != _entries.end())
        (*entry)->setFile(path, fileSize);
}

ZRHistoryEntry* ZRFileHist::savePosition(const String32& path, uint32_t fileSize, const String32& title,
                                         const String32& author, const String32& series,
                                         const ldomXPointerBase& position)
{
    const int index = indexOf(path, fileSize);
    if (index < 0)
        _entries.insert(0, new ZRHistoryEntry);
    ZRHistoryEntry* entry = moveToFront(std::max(index, 0));
    entry->setFile(path, fileSize);
    entry->title = title;
    entry->author = author;
    entry->series = series;
    if (position.isSet())
        entry->lastPosition = ZRHistoryBookmark(BookmarkKind::LastPosition, position);
    return entry;
}

ldomXPointerBase ZRFileHist::restorePosition(ldomDocument* document, const String32& path, uint32_t fileSize)
{
    const int index = indexOf(path, fileSize);
    return index < 0 ? ldomXPointerBase() : document->positionFromString(moveToFront(index)->lastPosition.startText);
}

ZRHistoryEntry* ZRFileHist::getRecord(const String32& path, uint32_t fileSize) const
{
    const int index = indexOf(path, fileSize);
    return index < 0 ? nullptr : _entries[index];
}

int ZRFileHist::indexOf(const String32& path, uint32_t fileSize) const
{
    const String32 name = LVPathFileName(path);
    for (int i = 0; i < _entries.count(); ++i) {
        if (_entries[i]->fileSize == fileSize && _entries[i]->fileName == name)
            return i;
    }
    return -1;
}

ZRHistoryEntry* ZRFileHist::moveToFront(int index)
{
    _entries.insert(0, _entries.take(index));
    return _entries[0];
}
