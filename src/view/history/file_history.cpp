/*
 * Keeps the list of books read, with the last place and the marks of each, and merges it with the
 * list another reader has written. The latest book is in front. Of several entries with one path,
 * the first stands for the file there now and the others for files it has replaced. Books are
 * looked up by name, size and check sum, and followFile takes an entry along when its file is
 * renamed. In a merge, the fingerprints in ZRHistoryMemory tell what one reader has deleted from
 * what the other has added.
 */
#include "view/history/file_history.h"

#include <ctime>

#include "core/files.h"
#include "core/fingerprint.h"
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

void ZRHistoryEntry::setFile(const String32& path, uint32_t size, uint32_t sum)
{
    fileName = LVPathFileName(path);
    filePath = LVPathDirectoryPart(path, false);
    fileSize = size;
    checkSum = sum;
}

ZRHistoryBookmark* ZRHistoryEntry::findShortcutBookmark(int number) const
{
    for (ZRHistoryBookmark* bookmark : bookmarks) {
        if (bookmark->kind == BookmarkKind::Position && bookmark->shortcut == number)
            return bookmark;
    }
    return nullptr;
}

// Returns -1 when all numbers are taken. Callers that still want to store the mark turn that into
// 0, which means no shortcut.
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
    int last = -1; // the list of bookmarks offers numbers beyond kMaxShortcut when all up to that are taken
    for (const ZRHistoryBookmark* bookmark : bookmarks) {
        if (bookmark->kind == BookmarkKind::Position && bookmark->shortcut > 0)
            last = std::max(last, int(bookmark->shortcut));
    }
    return last;
}

ZRHistoryBookmark* ZRHistoryEntry::setShortcutBookmark(int number, const ldomXPointerBase& position)
{
    ZRHistoryBookmark* bookmark = findShortcutBookmark(number);
    if (!bookmark) {
        bookmark = new ZRHistoryBookmark;
        bookmarks.insert(0, bookmark);
    }
    *bookmark = ZRHistoryBookmark(BookmarkKind::Position, position);
    // Has to come after the assignment, which has replaced the whole bookmark, its number
    // included.
    bookmark->shortcut = number;
    return bookmark;
}

bool ZRHistoryEntry::hasNotes() const
{
    return std::ranges::any_of(bookmarks, &ZRHistoryBookmark::isNote);
}

// -- all books --------------------------------------------------------------------------------------------------------

namespace {

// A card that takes "tides" and "Tides" for one name still finds a file under the old one.
bool isFormerName(const String32& former, const String32& path)
{
    return LVIsMissingFile(former) || lowerCased(former) == lowerCased(path);
}

// A missing or empty file proves nothing, so only a file with some content and another size
// counts.
bool isNameOfAnotherFile(const ZRHistoryEntry& entry)
{
    const int64_t size = FileStamp::of(entry.fullPath()).size;
    return size > 0 && size != entry.fileSize;
}

} // namespace

// Meant to run before the book is looked up under its new name: indexOf compares names and would
// not find the entry of a renamed file.
void ZRFileHist::followFile(const String32& path, uint32_t fileSize, uint32_t checkSum, const String32& title,
                            const String32& author)
{
    if (const int index = indexOf(path, fileSize, checkSum); index >= 0) {
        moveReplacedFiles(*_entries[index], path);
        joinFormerNames(*_entries[index], path, checkSum);
        return;
    }
    // The same content isn't enough, since the file may be a copy. The entry must also have lost
    // its name: the file there is gone, differs in name only by case, or is another one by now.
    // Without both check sums, title and author decide, and a book without a title is not
    // followed.
    const auto isRenamed = [&](const ZRHistoryEntry* entry) {
        const bool isSameBook = entry->checkSum != 0 && checkSum != 0
                                    ? entry->checkSum == checkSum
                                    : !title.isEmpty() && entry->title == title && entry->author == author;
        return isSameBook && entry->fileSize == fileSize &&
               (isFormerName(entry->fullPath(), path) || isReplaced(*entry) || isNameOfAnotherFile(*entry));
    };
    const auto entry = std::ranges::find_if(_entries, isRenamed);
    if (entry == _entries.end())
        return;
    if (!isFormerName((*entry)->fullPath(), path) && !isReplaced(**entry)) // a later edition there will look for it
        return goOnFrom(**entry, path, fileSize, checkSum);
    // Must come before setFile, because it reads the former path from the entry.
    moveReplacedFiles(**entry, path);
    (*entry)->setFile(path, fileSize, checkSum);
}

// They go where the file goes that has replaced them.
void ZRFileHist::moveReplacedFiles(const ZRHistoryEntry& book, const String32& path)
{
    const String32 former = book.fullPath();
    // A replaced book doesn't own its path, so the others there stay with the entry that does.
    if (isReplaced(book))
        return;
    for (ZRHistoryEntry* other : _entries) {
        if (other != &book && other->fullPath() == former)
            other->setFile(path, other->fileSize, other->checkSum);
    }
}

// The entry must be an element of _entries: the search then finds at least the entry itself, and
// the result can be dereferenced.
bool ZRFileHist::isReplaced(const ZRHistoryEntry& entry) const
{
    return *std::ranges::find(_entries, entry.fullPath(), &ZRHistoryEntry::fullPath) != &entry;
}

// Takes the replaced files of the same path along, as they stand behind the book. If index is that
// of a replaced one, the current book in front of it stays. Running from the end keeps the
// remaining indices valid.
void ZRFileHist::removeBook(int index)
{
    const String32 path = _entries[index]->fullPath();
    for (int i = _entries.count() - 1; i >= index; --i) {
        if (_entries[i]->fullPath() == path)
            _entries.remove(i);
    }
}

void ZRFileHist::goOnFrom(const ZRHistoryEntry& earlier, const String32& path, uint32_t fileSize, uint32_t checkSum)
{
    auto* entry = new ZRHistoryEntry;
    entry->setFile(path, fileSize, checkSum);
    entry->title = earlier.title;
    entry->author = earlier.author;
    entry->series = earlier.series;
    entry->lastPosition = earlier.lastPosition;
    // An empty memory knows no mark, so none is held to be deleted and all are copied.
    entry->takeOverMarks(earlier, {});
    _entries.insert(0, entry);
}

// Books and replaced files are counted apart, up to count of each. With a count of 2 and the list
// A, an older A, B, C, only C goes. When a current book is dropped, its replaced files become the
// first of their path, count as books beyond the limit and are dropped as well.
void ZRFileHist::keepLatest(int count)
{
    int bookCount = 0, replacedCount = 0;
    for (int i = 0; i < _entries.count();) {
        if (++(isReplaced(*_entries[i]) ? replacedCount : bookCount) > count)
            _entries.remove(i);
        else
            ++i;
    }
}

// A reader that has a book open goes on saving it under the name that it had then, also when another reader knows it by
// its new one. Only names in the same folder are joined: what is missing elsewhere may lie on a card that is out.
void ZRFileHist::joinFormerNames(ZRHistoryEntry& book, const String32& path, uint32_t checkSum)
{
    const String32 folder = LVPathDirectoryPart(path, false);
    // The loop runs from the oldest entry to the latest. What comes after the book itself stands
    // in front of it and was used later, so its place is the better one; the foremost is applied
    // last and wins.
    bool isMoreRecent = false;
    for (int i = _entries.count() - 1; i >= 0; --i) {
        const ZRHistoryEntry& other = *_entries[i];
        if (&other == &book) {
            isMoreRecent = true;
        } else if (checkSum != 0 && other.checkSum == checkSum && other.fileSize == book.fileSize &&
                   other.filePath == folder && isFormerName(other.fullPath(), path)) {
            if (isMoreRecent)
                book.lastPosition = other.lastPosition;
            book.takeOverMarks(other, {});
            _entries.remove(i);
        }
    }
}

ZRHistoryEntry* ZRFileHist::savePosition(const String32& path, uint32_t fileSize, const String32& title,
                                         const String32& author, const String32& series,
                                         const ldomXPointerBase& position, uint32_t checkSum)
{
    const int index = indexOf(path, fileSize, checkSum);
    if (index < 0)
        _entries.insert(0, new ZRHistoryEntry);
    // A new entry was inserted in front, so index -1 becomes 0.
    ZRHistoryEntry* entry = moveToFront(std::max(index, 0));
    // A check sum of 0 means that it isn't known, and must not wipe out one found earlier.
    entry->setFile(path, fileSize, checkSum != 0 ? checkSum : entry->checkSum);
    entry->title = title;
    entry->author = author;
    entry->series = series;
    if (position.isSet())
        entry->lastPosition = ZRHistoryBookmark(BookmarkKind::LastPosition, position);
    return entry;
}

// Also moves the book to the front, which changes the indices of the others. An unknown book gives
// a position that isn't set.
ldomXPointerBase ZRFileHist::restorePosition(ldomDocument* document, const String32& path, uint32_t fileSize,
                                             uint32_t checkSum)
{
    const int index = indexOf(path, fileSize, checkSum);
    return index < 0 ? ldomXPointerBase() : document->positionFromString(moveToFront(index)->lastPosition.startText);
}

ZRHistoryEntry* ZRFileHist::getRecord(const String32& path, uint32_t fileSize, uint32_t checkSum) const
{
    const int index = indexOf(path, fileSize, checkSum);
    return index < 0 ? nullptr : _entries[index];
}

// The folder is left out, so a book is still found after it was moved. With check sum 0, the first
// entry of that name and size will do. Otherwise an equal sum wins at once, and an entry without a
// sum is the second choice: asked for 7 among entries with 0, 5 and 7, the third is found; without
// the 7, the first. An entry with another sum is another book.
int ZRFileHist::indexOf(const String32& path, uint32_t fileSize, uint32_t checkSum) const
{
    const String32 name = LVPathFileName(path);
    int found = -1;
    for (int i = 0; i < _entries.count(); ++i) {
        const ZRHistoryEntry& entry = *_entries[i];
        if (entry.fileSize != fileSize || entry.fileName != name)
            continue;
        if (checkSum == 0 || entry.checkSum == checkSum)
            return i;
        if (entry.checkSum == 0 && found < 0)
            found = i;
    }
    return found;
}

ZRHistoryEntry* ZRFileHist::moveToFront(int index)
{
    _entries.insert(0, _entries.take(index));
    return _entries[0];
}

// -- two readers at once ----------------------------------------------------------------------------------------------

namespace {

void addText(Fingerprint& fingerprint, const String32& text)
{
    for (const Char32 letter : text.view())
        fingerprint.add(letter);
    // The length marks where a text ends. Otherwise "ab" followed by "c" would give the same as
    // "a" followed by "bc".
    fingerprint.add(uint64_t(text.length()));
}

// Like indexOf, it leaves out the folder, so moving a file doesn't make its marks look new.
Fingerprint fingerprintOfFile(const ZRHistoryEntry& book)
{
    Fingerprint fingerprint;
    addText(fingerprint, book.fileName);
    fingerprint.add(book.fileSize);
    return fingerprint;
}

Fingerprint fingerprintOf(const ZRHistoryEntry& book)
{
    return fingerprintOfFile(book).with(book.checkSum);
}

// Without the check sum, which the book may get later, and the shortcut: a mark may have another in each reader.
Fingerprint fingerprintOf(const ZRHistoryEntry& book, const ZRHistoryBookmark& mark)
{
    Fingerprint fingerprint = fingerprintOfFile(book);
    fingerprint.add(uint64_t(mark.kind));
    fingerprint.add(uint64_t(mark.timestamp));
    for (const String32* text : {&mark.startText, &mark.endText, &mark.commentText})
        addText(fingerprint, *text);
    return fingerprint;
}

} // namespace

void ZRHistoryMemory::learn(const ZRFileHist& history)
{
    _knowsFile = true;
    for (const ZRHistoryEntry* book : history.entries())
        learn(*book);
}

// The place is overwritten, but marks are only added: one that has since been deleted must stay
// known, or it would be taken over again from the other list.
void ZRHistoryMemory::learn(const ZRHistoryEntry& book)
{
    _places[fingerprintOf(book).bits] = fingerprintOf(book, book.lastPosition).bits;
    for (const ZRHistoryBookmark* mark : book.bookmarks)
        _marks.insert(fingerprintOf(book, *mark).bits);
}

bool ZRHistoryMemory::knowsBook(const ZRHistoryEntry& book) const
{
    return _places.contains(fingerprintOf(book).bits);
}

// True only if the place is still the one last seen, so false means that the book is new or was
// read on.
bool ZRHistoryMemory::knowsPlace(const ZRHistoryEntry& book) const
{
    const auto known = _places.find(fingerprintOf(book).bits);
    return known != _places.end() && known->second == fingerprintOf(book, book.lastPosition).bits;
}

bool ZRHistoryMemory::knowsMark(const ZRHistoryEntry& book, const ZRHistoryBookmark& mark) const
{
    return _marks.contains(fingerprintOf(book, mark).bits);
}

void ZRFileHist::takeOver(ZRFileHist written, ZRHistoryMemory& seen)
{
    // The front entry is taken for the open book and keeps its position. Books with a new place
    // line up behind it in their order: own A, B, C and written D, C become A, D, C, B.
    int nextNew = std::min(1, _entries.count());
    while (!written._entries.isEmpty()) {
        std::unique_ptr<ZRHistoryEntry> other(written._entries.take(0));
        // Must be asked before seen.learn below, after which each place would be known.
        const bool isNewPlace = !seen.knowsPlace(*other);
        const int index = indexOf(other->fullPath(), other->fileSize, other->checkSum);
        if (index >= 0)
            _entries[index]->takeOver(*other, seen, index == 0);
        // Only after the merge, which needs to know what had been seen before this list was read.
        seen.learn(*other);
        if (!isNewPlace) // what isn't here was deleted here
            continue;
        if (index < 0)
            _entries.insert(nextNew++, other.release());
        else if (index >= nextNew)
            _entries.insert(nextNew++, _entries.take(index));
    }
}

void ZRHistoryEntry::takeOver(const ZRHistoryEntry& other, const ZRHistoryMemory& seen, bool isOpen)
{
    if (!seen.knowsFile() && !seen.knowsBook(*this) && !seen.knowsBook(other)) {
        // It was opened without its stored place, which could not be read then. A bookmark leads back to it.
        if (other.lastPosition.percent > lastPosition.percent) {
            auto* way = new ZRHistoryBookmark(other.lastPosition);
            way->kind = BookmarkKind::Position;
            way->shortcut = std::max(firstFreeShortcut(), 0);
            bookmarks.insert(0, way);
        }
    } else if (!isOpen && seen.knowsPlace(*this)) {
        // The own place hasn't changed since it was last seen, so the written one is as late or
        // later. If the book was read on here, its own place stays.
        lastPosition = other.lastPosition;
    }
    // Dropping comes first, so that marks taken over can have the shortcuts this frees.
    if (!isOpen) // lists on the screen may hold marks of the open book
        dropMarksDeletedIn(other, seen);
    takeOverMarks(other, seen);
}

// Not notes: when an older copy of the file has taken its place, the later ones are missing there, too.
void ZRHistoryEntry::dropMarksDeletedIn(const ZRHistoryEntry& other, const ZRHistoryMemory& seen)
{
    std::unordered_set<uint64_t> kept;
    for (const ZRHistoryBookmark* mark : other.bookmarks)
        kept.insert(fingerprintOf(other, *mark).bits);
    for (int i = bookmarks.count() - 1; i >= 0; --i) {
        const ZRHistoryBookmark& mark = *bookmarks[i];
        // A mark that was seen before and is missing in the other list was deleted there. One not
        // seen before was added here and stays.
        if (!mark.isNote() && seen.knowsMark(other, mark) && !kept.contains(fingerprintOf(other, mark).bits))
            bookmarks.remove(i);
    }
}

void ZRHistoryEntry::takeOverMarks(const ZRHistoryEntry& other, const ZRHistoryMemory& seen)
{
    // Own marks are fingerprinted as if they belonged to the other book. The two names may differ,
    // as in goOnFrom and joinFormerNames, and equal marks would then look different.
    std::unordered_set<uint64_t> own;
    for (const ZRHistoryBookmark* mark : bookmarks)
        own.insert(fingerprintOf(other, *mark).bits);
    for (const ZRHistoryBookmark* mark : other.bookmarks) {
        // The insertion also catches a mark that the other list holds twice.
        const bool isHere = !own.insert(fingerprintOf(other, *mark).bits).second;
        if (isHere || seen.knowsMark(other, *mark)) // one that was seen before and isn't here was deleted here
            continue;
        auto* taken = new ZRHistoryBookmark(*mark);
        // If 3 is taken here and 4 is the first free number, the copy gets 4; if none is free, it
        // gets 0 and stays without a shortcut.
        if (taken->shortcut != 0 && findShortcutBookmark(taken->shortcut)) // a number leads to one place only
            taken->shortcut = std::max(firstFreeShortcut(), 0);
        bookmarks.add(taken);
    }
}

// The first of equal marks stays with its shortcut. The number isn't compared, so marks that
// differ in nothing else count as one.
void ZRHistoryEntry::dropDoubleMarks()
{
    std::unordered_set<uint64_t> kept;
    for (int i = 0; i < bookmarks.count();) {
        if (kept.insert(fingerprintOf(*this, *bookmarks[i]).bits).second)
            ++i;
        else
            bookmarks.remove(i);
    }
}
