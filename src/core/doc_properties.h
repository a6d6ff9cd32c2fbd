// The names of a document's properties: what importers and the view know about a book and its file.
#pragma once

namespace DocProperty {

constexpr char kTitle[] = "doc.title";
constexpr char kAuthors[] = "doc.authors";
constexpr char kLanguage[] = "doc.language";
constexpr char kDescription[] = "doc.description";
constexpr char kKeywords[] = "doc.keywords";
constexpr char kSeriesName[] = "doc.series.name";
constexpr char kSeriesNumber[] = "doc.series.number";
constexpr char kCoverFile[] = "doc.cover.file";
constexpr char kTextSize[] = "doc.text.size"; // of the running text, where the book gives it: see style/running_text.h
constexpr char kTextFamily[] = "doc.text.family"; // likewise: a GenericFontFamily

constexpr char kFileName[] = "doc.file.name";
constexpr char kFilePath[] = "doc.file.path"; // its folder; for a member of an archive, the folder in there
constexpr char kFileSize[] = "doc.file.size";
constexpr char kPackedSize[] = "doc.packed.size"; // of the file that it lies in, as that is on the card
constexpr char kFileCrc[] = "doc.file.crc32";
constexpr char kFormatName[] = "doc.file.format";
constexpr char kFormatId[] = "doc.file.format.id";
constexpr char kCodeBase[] = "doc.file.code.base"; // stands in front of the names of pictures and stylesheets

constexpr char kArchiveName[] = "doc.archive.name";
constexpr char kArchivePath[] = "doc.archive.path";
constexpr char kArchiveSize[] = "doc.archive.size";
constexpr char kArchiveFileCount[] = "doc.archive.file.count";

} // namespace DocProperty
