// A book's comments and corrections as a text file that can be read without the reader, and that the reader opens as a
// book (LVTextBookmarkParser). UTF-8 behind a byte-order mark, lines ending in CR LF:
//
//   # Lorivanter 3 - exported bookmarks
//   # file name: ...              and file path, book title, author, series; then an empty line
//   ## 12.34% - comment           for each bookmark, with an empty line behind it
//   ## the titles around it
//   << the marked text
//   >> the comment
//
// What else somebody writes into the file stays there (exported_notes.h).
#include "view/doc_view.h"

#include <optional>

#include "core/doc_properties.h"
#include "core/files.h"
#include "core/log.h"
#include "core/paths.h"
#include "core/text/string_convert.h"
#include "formats/book_parts.h"
#include "stream/file_stream.h"
#include "stream/open_path.h"
#include "stream/stream_tools.h"
#include "view/history/position_texts.h"

namespace {

constexpr Char32 kNotesExtension[] = U".bmk.txt";
constexpr int kMaxFilesOfOneName = 99;

// A file name has up to 255 characters, and a save adds some to "-99.bmk.txt". Volumes differ at the end.
String32 shortened(const String32& name)
{
    constexpr int kKeptAtEachEnd = 115;
    return name.length() <= 2 * kKeptAtEachEnd
               ? name
               : name.substr(0, kKeptAtEachEnd) + U"-" + name.substr(name.length() - kKeptAtEachEnd);
}

void addLine(String8& text, const Char8* label, const String32& value = {})
{
    text += String8(label) + string32ToUtf8(value) + "\r\n";
}

void addLineUnlessEmpty(String8& text, const Char8* label, const String32& value)
{
    if (!value.isEmpty())
        addLine(text, label, value);
}

void addHead(String8& text, const ZRHistoryEntry& book)
{
    addLine(text, "\xEF\xBB\xBF# Lorivanter 3 - exported bookmarks");
    addLine(text, "# file name: ", book.fileName);
    addLine(text, "# file path: ", book.filePath);
    addLine(text, "# book title: ", book.title);
    addLine(text, "# author: ", book.author);
    addLineUnlessEmpty(text, "# series: ", book.series);
    addLine(text, "");
}

String8 exportTextOf(const ZRHistoryEntry& book)
{
    String8 text;
    addHead(text, book);
    for (const ZRHistoryBookmark* note : book.bookmarks) {
        if (!note->isNote())
            continue;
        text += String8("## ") + formatBookPercent(note->percent, '.');
        addLine(text, note->kind == BookmarkKind::Comment ? " - comment" : " - correction");
        addLineUnlessEmpty(text, "## ", note->headerText);
        addLineUnlessEmpty(text, "<< ", note->selectionText);
        addLineUnlessEmpty(text, ">> ", note->commentText);
        addLine(text, "");
    }
    return text;
}

// "book.fb2-2.bmk.txt"
String32 numberedPath(const String32& path, int number)
{
    if (number == 1)
        return path;
    const int extension = path.endsWith(kNotesExtension) ? int(std::size(kNotesExtension)) - 1 : 0;
    const int end = path.length() - extension;
    return path.substr(0, end) + U"-" + String32::fromInt(number) + path.substr(end);
}

// Nothing when the device refuses it just now. A missing file holds the empty text.
std::optional<std::string> readNotesFile(const String32& path)
{
    if (LVIsMissingFile(path))
        return "";
    const LVStreamRef file = LVOpenPathStream(path, OpenRead);
    std::string text = file ? readStreamBytes(file, file->GetLength()) : "";
    return file && LVFailedReadCount(file) == 0 ? std::optional(std::move(text)) : std::nullopt;
}

bool replaceNotesFile(const String32& path, std::string_view old, const std::string& text)
{
    if (text == old)
        return true;
    if (text.empty())
        return LVUnlinkFile(path);
    return LVSaveFileAtomically(path, LVMemoryStreamFromArray(text.data(), uint32_t(text.size())),
                                /*keepBackup=*/false);
}

// The name of an archive's member may hold what no name on a memory card can.
String32 withoutRefusedCharacters(String32 name)
{
    const auto isRefused = [](Char32 unit) {
        return unit < ' ' || std::u32string_view(U"\"*:<>?|").find(unit) != std::u32string_view::npos;
    };
    std::replace_if(name.mutableData(), name.mutableData() + name.length(), isRefused, U'_');
    return name;
}

} // namespace

String32 LVDocView::exportFileName() const
{
    String32 name = _docProps->textOr(DocProperty::kFileName, "");
    if (_book.isInArchive()) {
        const bool isAlone = _docProps->intOr(DocProperty::kArchiveFileCount, 0) < 2;
        name = _docProps->textOr(DocProperty::kArchiveName, "") +
               (isAlone ? String32() : String32(U".") + withoutRefusedCharacters(name));
    }
    return shortened(name) + kNotesExtension;
}

bool LVDocView::exportBookmarks(const String32& target)
{
    const ZRHistoryEntry* entry = currentHistoryRecord();
    if (!entry)
        return true;
    ZRLog::writeTrace("exportBookmarks(%s)", string32ToUtf8(target).data());
    String32 path = target;
    if (target.isEmpty()) {
        path = _docProps->textOr(_book.isInArchive() ? DocProperty::kArchivePath : DocProperty::kFilePath, "") +
               exportFileName();
    } else if (isPathDelimiter(target.lastChar())) {
        ZRLog::writeDebug("Creating directory, if not exist %s", string32ToUtf8(target).data());
        LVCreateDirectory(target);
        path += exportFileName();
    }
    ZRLog::writeDebug("Exported bookmark filename: %s", string32ToUtf8(path).data());

    const String8 text = exportTextOf(*entry);
    _exportedNotes.learn(text.view());
    const std::string_view notes = entry->hasNotes() ? text.view() : std::string_view();
    const DirectoryLock lock(path);
    // Books of the same name in other folders have files of their own, and so has whatever else bears the name.
    for (int number = 1; number <= kMaxFilesOfOneName; ++number) {
        const String32 numbered = numberedPath(path, number);
        const std::optional<std::string> file = readNotesFile(numbered);
        if (!file)
            return false;
        if (file->empty() || _exportedNotes.isOfThisBook(*file))
            return replaceNotesFile(numbered, *file, _exportedNotes.updated(*file, notes));
    }
    return false;
}

void LVDocView::learnExportedNotes(const ZRHistoryEntry& book)
{
    _exportedNotes.learn(exportTextOf(book).view());
}
