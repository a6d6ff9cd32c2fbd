// The reading history: for each book that was opened, where the reader stopped and what they marked.
// The view keeps the open book's entry up to date; its window reads and writes the file (history_file.cpp).
#pragma once

#include <cstdint>
#include <unordered_map>
#include <unordered_set>

#include "core/arrays.h"
#include "dom/place/position.h"
#include "stream/stream.h"

constexpr int kWholeBook = 10000; // places in a book are given in hundredths of a percent

// The share of `whole` that lies before `part`, from 0 to kWholeBook.
constexpr int bookPercent(int part, int whole)
{
    return whole > 0 ? int(std::clamp<int64_t>(int64_t(part) * kWholeBook / whole, 0, kWholeBook)) : 0;
}

enum class BookmarkKind : int32_t { LastPosition = 0, Position = 1, Comment = 2, Correction = 3 };

struct ZRHistoryBookmark {
    ZRHistoryBookmark() = default;
    ZRHistoryBookmark(BookmarkKind kind, const ldomXPointerBase& position); // of a laid-out document, made now

    bool operator==(const ZRHistoryBookmark&) const = default;
    bool isNote() const { return kind == BookmarkKind::Comment || kind == BookmarkKind::Correction; }

    BookmarkKind kind = BookmarkKind::LastPosition;
    String32 startText; // positions in their text form; only comments and corrections have an end
    String32 endText;
    int32_t percent = 0;
    int32_t shortcut = 0; // 0: none
    String32 headerText;  // the titles of the sections around it
    String32 selectionText;
    String32 commentText;
    int64_t timestamp = 0; // seconds since 1970
    int32_t page = 0;
    uint32_t correctedFingerprint = 0; // of what stands at its place, where that is not its own text
};

class ZRHistoryMemory;

struct ZRHistoryEntry {
    static constexpr int kMaxShortcut = 63;

    ZRHistoryBookmark* findShortcutBookmark(int number) const;
    int firstFreeShortcut() const; // like the next, -1 when there is none
    int lastUsedShortcut() const;
    ZRHistoryBookmark* setShortcutBookmark(int number, const ldomXPointerBase& position);

    bool hasNotes() const; // comments or corrections

    String32 fullPath() const { return filePath + fileName; }
    void setFile(const String32& path, uint32_t size, uint32_t checkSum);
    // See ZRFileHist::takeOver.
    void takeOver(const ZRHistoryEntry& other, const ZRHistoryMemory& seen, bool isOpen);
    void takeOverMarks(const ZRHistoryEntry& other, const ZRHistoryMemory& seen);
    void dropDoubleMarks();
    void dropMarksDeletedIn(const ZRHistoryEntry& other, const ZRHistoryMemory& seen);

    String32 fileName;
    String32 filePath; // the folder, with its delimiter
    String32 title;
    String32 author;
    String32 series;
    uint32_t fileSize = 0;
    uint32_t checkSum = 0; // the CRC-32 of the book; 0 when it isn't known, as in older files
    ZRHistoryBookmark lastPosition;
    LVOwnedPtrList<ZRHistoryBookmark> bookmarks;
    String32 sampleText; // passages by which a corrected edition is known, each of kPlaceTextLength
};

// A book is known by the name and the size of its file, so it keeps its place when it moves to another folder. Where
// the check sums of two files are known, they must agree, too.
class ZRFileHist {
public:
    // Gives the book the entry that it had before its file was renamed. When it has one already, joins what was saved
    // under its old name since.
    void followFile(const String32& path, uint32_t fileSize, uint32_t checkSum, const String32& title,
                    const String32& author);

    // Another file may take the path of a book: the rest of a broken copy, a corrected edition, or another text of that
    // name. Each has an entry of its own, for the old one may come back.
    bool isReplaced(const ZRHistoryEntry& entry) const; // there is a later one under its path
    void removeBook(int index);                         // and the files that it has replaced
    // Makes an entry for the new file, with the place and the marks of the earlier one.
    void goOnFrom(const ZRHistoryEntry& earlier, const String32& path, uint32_t fileSize, uint32_t checkSum);
    void keepLatest(int count); // books, and as many replaced files besides

    // The book's entry comes to the front. An unset position leaves the stored one as it is.
    ZRHistoryEntry* savePosition(const String32& path, uint32_t fileSize, const String32& title, const String32& author,
                                 const String32& series, const ldomXPointerBase& position, uint32_t checkSum = 0);
    ldomXPointerBase restorePosition(ldomDocument* document, const String32& path, uint32_t fileSize,
                                     uint32_t checkSum = 0);
    // Null for a new book.
    ZRHistoryEntry* getRecord(const String32& path, uint32_t fileSize, uint32_t checkSum = 0) const;

    // Takes over what another process has written to the history file. `seen` is what this one saw there before, and
    // learns what is new. The entry in front is the open book's, and keeps its place.
    void takeOver(ZRFileHist written, ZRHistoryMemory& seen);

    LVOwnedPtrList<ZRHistoryEntry>& entries() { return _entries; } // the most recent first
    const LVOwnedPtrList<ZRHistoryEntry>& entries() const { return _entries; }
    void removeAllEntries() { _entries.clear(); }

    // Replaces the entries. False, and nothing changed, unless the file is whole.
    [[nodiscard]] bool readFromStream(const LVStreamRef& stream);
    [[nodiscard]] bool writeToStream(LVStream* stream) const;

private:
    int indexOf(const String32& path, uint32_t fileSize, uint32_t checkSum) const;
    ZRHistoryEntry* moveToFront(int index);
    void moveReplacedFiles(const ZRHistoryEntry& book, const String32& path);
    void joinFormerNames(ZRHistoryEntry& book, const String32& path, uint32_t checkSum);

    LVOwnedPtrList<ZRHistoryEntry> _entries;
};

// What a process has seen in the history file, a few bytes for each book and mark. What is there and was never seen is
// another's; what was seen and is here no more was deleted here. No clock could tell that: the device's may jump.
class ZRHistoryMemory {
public:
    void learn(const ZRFileHist& history); // all that is in the file
    void learn(const ZRHistoryEntry& book);

    bool knowsFile() const { return _knowsFile; } // it could be read, or was missing
    bool knowsBook(const ZRHistoryEntry& book) const;
    bool knowsPlace(const ZRHistoryEntry& book) const; // the last position that was seen is the book's
    bool knowsMark(const ZRHistoryEntry& book, const ZRHistoryBookmark& mark) const;

private:
    std::unordered_map<uint64_t, uint64_t> _places; // by book
    std::unordered_set<uint64_t> _marks;
    bool _knowsFile = false;
};
