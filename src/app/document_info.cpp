// The information page: where the reader is, what the book and its file are, and what program and device show it.
#include "app/document_window.h"

#include "app/device_features.h"
#include "app/fb2_fragment.h"
#include "core/doc_properties.h"
#include "core/setting_keys.h"
#include "core/text/string_convert.h"
#include "core/translation/translator.h"
#include "core/version.h"
#include "dom/document.h"
#include "dravik.h"
#include "view/doc_view.h"

namespace {

#ifdef NDEBUG
constexpr Char32 kBuildName[] = U"release";
#else
constexpr Char32 kBuildName[] = U"debug";
#endif

// -- the table --------------------------------------------------------------------------------------------------------

struct InfoRow {
    // Only a pointer, so the text must outlive the row. The rows here are used up within the call
    // that they are passed to.
    const char* label; // translated already
    String32 value;
};

void appendInfoRow(String8& table, const InfoRow& row)
{
    // Dropping empty values here lets callers list every fact that a book might have, without
    // asking first which ones it does have.
    if (!row.value.isEmpty())
        table += String8("<tr><td>") + fb2Text(row.label) + "</td><td>" + fb2Text(row.value) + "</td></tr>\n";
}

void appendInfoSection(String8& table, const char* heading, std::initializer_list<InfoRow> rows)
{
    // The rows are gathered apart from the table, because only after the last one is it clear
    // whether the section needs a heading. If all values are empty, the table stays as it was.
    String8 filled;
    for (const InfoRow& row : rows)
        appendInfoRow(filled, row);
    if (filled.isEmpty())
        return;
    table += "<tr><td colspan=\"2\" style=\"font-weight: bold; text-align: center\">";
    table += fb2Text(heading) + "</td></tr>" + filled;
}

// -- the description of an FB2 book -----------------------------------------------------------------------------------

void appendSeparated(String32& list, const String32& item, const Char32* separator)
{
    // The separator goes in only between two texts that are not empty. "Anna", an empty middle
    // name and "Lee" give "Anna Lee" with a single space, and an empty first item leaves no
    // separator in front.
    if (!list.isEmpty() && !item.isEmpty())
        list += separator;
    list += item;
}

// Joins what `textOf` makes of each element at the path below the description, given the element and its own path.
template <class TextOf>
String32 collect(const ldomDocument& document, const String32& path, const Char32* separator, TextOf textOf)
{
    // Bounds the loop, which otherwise ends at the first number without an element. Numbers start
    // at 1, as in XPath.
    constexpr int kMaxElements = 100;
    String32 list;
    for (int number = 1; number <= kMaxElements; ++number) {
        // For "title-info/genre" the first position asked for is
        // "/FictionBook/description/title-info/genre[1]". The path given to `textOf` lacks the
        // part up to the description, so that it can be extended and passed to collect() again,
        // which adds that part itself.
        const String32 itsPath = path + U"[" + String32::fromInt(number) + U"]";
        const ldomXPointerBase element = document.positionFromString(String32(U"/FictionBook/description/") + itsPath);
        // A book without such an element ends here at number 1 and gives an empty string, which
        // later drops the row.
        if (!element.isSet())
            break;
        appendSeparated(list, textOf(*element.node(), itsPath), separator);
    }
    return list;
}

String32 collectNodeTexts(const ldomDocument& document, const String32& path, const Char32* separator = U" ")
{
    return collect(document, path, separator,
                   [](const ldomNode& node, const String32&) { return node.textContent(' '); });
}

String32 collectAuthorNames(const ldomDocument& document, const String32& path, const Char32* separator)
{
    // Each author is collected in turn from the elements below. For the second translator the path
    // is "title-info/translator[2]", and the first name is looked for at
    // "title-info/translator[2]/first-name[1]". The separator given stands between people, while
    // the parts of one name are joined by a space.
    return collect(document, path, separator, [&](const ldomNode&, const String32& author) {
        String32 name;
        for (const Char32* part :
             {U"/first-name", U"/middle-name", U"/last-name", U"/nickname", U"/homepage", U"/email"})
            appendSeparated(name, collectNodeTexts(document, author + part), U" ");
        return name;
    });
}

// -- the sections -----------------------------------------------------------------------------------------------------

String32 batteryText(const PageHeader& header)
{
    // While charging, the word takes the place of the percentage. An unknown state gives an empty
    // string, so the row is left out instead of showing a level that means nothing.
    if (header.batteryState() == BatteryCharging)
        return translateToString32("charging...");
    return header.batteryState() == BatteryUnknown ? String32() : String32::fromInt(header.batteryLevel()) + U"%";
}

void appendStatus(String8& table, LVDocView& view)
{
    // Called before the rows are made, since the chapter is read from the entry that it returns.
    // It may return null, and then the chapter's row is left out. This call is also why the view
    // is not const here.
    const ZRHistoryEntry* entry = view.savePosition();
    // The page index counts from 0, so index 11 is shown as page 12.
    appendInfoSection(table, translateUiText("Status"),
                      {
                          {translateUiText("Current page"), String32::fromInt(view.currentPageIndex() + 1)},
                          {translateUiText("Total pages"), String32::fromInt(view.totalPages())},
                          {translateUiText("Battery state"), batteryText(view.header())},
                          {translateUiText("Current Time"), view.header().formatClockText()},
                          {translateUiText("Current chapter"), entry ? entry->lastPosition.headerText : String32()},
                      });
}

void appendFileInfo(String8& table, const ZRPropAccessor& facts)
{
    // A property that is not set comes back as the empty default, so its row is left out, and the
    // whole section with its heading if none is set.
    appendInfoSection(table, translateUiText("File info"),
                      {
                          {translateUiText("Archive name"), facts.textOr(DocProperty::kArchiveName, "")},
                          {translateUiText("Archive path"), facts.textOr(DocProperty::kArchivePath, "")},
                          {translateUiText("Archive size"), facts.textOr(DocProperty::kArchiveSize, "")},
                          {translateUiText("File name"), facts.textOr(DocProperty::kFileName, "")},
                          {translateUiText("File path"), facts.textOr(DocProperty::kFilePath, "")},
                          {translateUiText("File size"), facts.textOr(DocProperty::kFileSize, "")},
                          {translateUiText("File format"), facts.textOr(DocProperty::kFormatName, "")},
                      });
}

void appendBookInfo(String8& table, const ZRPropAccessor& facts, const ldomDocument& book)
{
    // Title, authors, series and language come from the document's properties, the rest from the
    // elements of its description. Repeated elements share a row: the genres "prose" and "history"
    // become "prose, history".
    appendInfoSection(table, translateUiText("Book info"),
                      {
                          {translateInContext("Book", "Title"), facts.textOr(DocProperty::kTitle, "")},
                          {translateUiText("Author(s)"), facts.textOr(DocProperty::kAuthors, "")},
                          {translateUiText("Series name"), facts.textOr(DocProperty::kSeriesName, "")},
                          {translateUiText("Series number"), facts.textOr(DocProperty::kSeriesNumber, "")},
                          {translateUiText("Date"), collectNodeTexts(book, U"title-info/date", U", ")},
                          {translateUiText("Genres"), collectNodeTexts(book, U"title-info/genre", U", ")},
                          {translateUiText("Language"), facts.textOr(DocProperty::kLanguage, "")},
                          {translateUiText("Translator"), collectAuthorNames(book, U"title-info/translator", U", ")},
                          {translateUiText("Source language"), collectNodeTexts(book, U"title-info/src-lang", U", ")},
                      });
}

void appendOrigin(String8& table, const ldomDocument& book)
{
    // Without a separator of their own, repeated elements are joined by a space, so two source
    // addresses stand in one row with a space between them.
    appendInfoSection(table, translateUiText("Document info"),
                      {
                          {translateUiText("Document author"), collectAuthorNames(book, U"document-info/author", U" ")},
                          {translateUiText("Document date"), collectNodeTexts(book, U"document-info/date")},
                          {translateUiText("Document source URL"), collectNodeTexts(book, U"document-info/src-url")},
                          {translateUiText("OCR by"), collectNodeTexts(book, U"document-info/src-ocr")},
                          {translateUiText("Document version"), collectNodeTexts(book, U"document-info/version")},
                          {translateUiText("Change history"), collectNodeTexts(book, U"document-info/history")},
                          {translateUiText("ID"), collectNodeTexts(book, U"document-info/id")},
                          {translateUiText("Program used"), collectNodeTexts(book, U"document-info/program-used")},
                      });
    appendInfoSection(table, translateUiText("Publication info"),
                      {
                          {translateUiText("Publication name"), collectNodeTexts(book, U"publish-info/book-name")},
                          {translateUiText("Publisher"), collectNodeTexts(book, U"publish-info/publisher")},
                          {translateUiText("Publisher city"), collectNodeTexts(book, U"publish-info/city")},
                          {translateUiText("Publication year"), collectNodeTexts(book, U"publish-info/year")},
                          {translateUiText("ISBN"), collectNodeTexts(book, U"publish-info/isbn")},
                      });
    // Added as a row of its own, outside a section. It has no heading and stands directly below
    // the last section that had something to show.
    appendInfoRow(table, {translateUiText("Custom info"), collectNodeTexts(book, U"custom-info")});
}

void appendProgramInfo(String8& table, const ZRGUIWindowManager& windowManager, const String32& settingsFile)
{
    // These values come from the build and not from the book, so they do not change from one book
    // to another.
    appendInfoSection(table, translateUiText("About program"),
                      {
                          {translateUiText("Lorivanter for Quorvel"), utf8ToString32(kApplicationVersion)},
                          {translateUiText("Build date"), utf8ToString32(kApplicationDate)},
                          {translateUiText("Build type"), kBuildName},
                      });
    // The device is asked anew whenever the page is opened. A path that is empty gives no row,
    // like any other empty value.
    appendInfoSection(table, translateUiText("Debug information"),
                      {
                          {translateUiText("Hardware type"), utf8ToString32(GetHardwareType())},
                          {translateUiText("Firmware version"), utf8ToString32(GetSoftwareVersion())},
                          {translateUiText("Keyboard type"), String32::fromInt(deviceKeyboardType())},
                          {translateUiText("Screen type"), String32::fromInt(deviceDisplayType())},
                          {translateUiText("Config file"), settingsFile},
                          {translateUiText("Keymap file"), windowManager.getKeyMapPath()},
                          {translateUiText("Skin file"), windowManager.getSkinPath()},
                      });
}

} // namespace

void V3DocViewWin::showDocumentInfo()
{
    // A hyphen would look like a part of a path or an id.
    String8 table = "<table style=\"hyphenate: none\"><col width=\"30%\"/><col width=\"70%\"/>\n";
    // The calls put the sections on the page in this order, from the reader's place in the book to
    // the program. They append to one string, so moving a call moves its section.
    appendStatus(table, *_docview);
    appendFileInfo(table, *_docview->docProps());
    // The view must hold a document by now, as the sections take it and its properties by
    // reference.
    appendBookInfo(table, *_docview->docProps(), *_docview->document());
    appendOrigin(table, *_docview->document());
    appendProgramInfo(table, *_wm, _settingsFile);
    table += "</table>\n";

    LVDocView& page = showTextPage(String32(U"Lorivanter ") + utf8ToString32(kEngineVersion), wrapTextAsFb2(table));
    // The size goes to the view that showTextPage() returned, so it is set after the page has been
    // made. It has a setting of its own, apart from the font size that the manual uses.
    page.requestFontSize(_props->valueOf(Setting::kFilePropsFontSize));
}
