/*
 * Gathers what a book says of itself in plain strings and then copies those that aren't empty into
 * the document's properties. Importers fill the fields directly, through the add methods, or from
 * an XML file with readDublinCore; nothing reaches the document before writeTo is called.
 */
#include "formats/book_metadata.h"

#include <map>

#include "core/doc_properties.h"
#include "dom/document.h"
#include "formats/element_reader.h"

namespace {

constexpr int kMaxListLength = 4000;

void appendListed(String32& list, const Char32* separator, const String32& item)
{
    // An item that doesn't fit is left out whole, and a shorter one after it may still go in.
    // Separators aren't counted: 3990 characters and an item of 10 pass, and with ", " the list
    // has 4002.
    if (item.isEmpty() || list.length() + item.length() > kMaxListLength)
        return;
    if (!list.isEmpty())
        list += separator;
    list += item;
}

} // namespace

void BookMetadata::addAuthor(const String32& author)
{
    appendListed(authors, U", ", author);
}

void BookMetadata::addKeyword(const String32& keyword)
{
    appendListed(keywords, U"\n", keyword);
}

void BookMetadata::writeTo(ldomDocument& document) const
{
    const std::pair<const Char8*, const String32&> properties[] = {
        {DocProperty::kTitle, title},
        {DocProperty::kAuthors, authors},
        {DocProperty::kLanguage, language},
        {DocProperty::kDescription, description},
        {DocProperty::kKeywords, keywords},
        {DocProperty::kSeriesName, seriesName},
        {DocProperty::kSeriesNumber, seriesNumber},
        {DocProperty::kCoverFile, coverFile},
    };
    for (const auto& [name, text] : properties) {
        // An empty field leaves the property as it was and doesn't erase it.
        if (!text.isEmpty())
            document.docProps()->putText(name, text);
    }
}

void BookMetadata::readDublinCore(const LVStreamRef& stream)
{
    struct Reader : ElementReader {
        void startElement(std::u32string_view) override { gatherText(); }
        void endElement(std::u32string_view name) override
        {
            // For a name that isn't in the map, the lookup adds a null pointer, which the
            // condition then skips. A known field is replaced, not appended to.
            if (String32* field = fields[String32(name.data(), int(name.size()))])
                *field = takeText();
        }

        std::map<String32, String32*> fields;
    } reader;
    reader.fields = {
        {U"title", &title}, {U"creator", &authors}, {U"language", &language}, {U"description", &description}};
    reader.readXml(stream);
}
