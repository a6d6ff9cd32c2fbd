/*
 * Reads the description of a FictionBook by fixed paths into the document's tree and makes plain
 * texts of what it finds. Paths become elements, elements become trimmed texts, and these are put
 * together with separators and labels. A missing element is an unset pointer, which turns into an
 * empty text, and the joining helpers drop empty texts along with their separators and labels. So
 * the readers need few checks of their own, and a sparse description leaves no stray commas or
 * bare labels.
 */
#include "dom/fb2_metadata.h"

#include "dom/document.h"

namespace {

// It bounds the path lookups that descriptionParts makes for one list.
constexpr int kMaxListed = 16;

using Elements = std::vector<ldomXPointerBase>;

ldomXPointerBase descriptionPart(ldomDocument* document, const Char32* path)
{
    return document->positionFromString(String32(U"/FictionBook/description/") + path);
}

// The first elements of the path's last name.
Elements descriptionParts(ldomDocument* document, const Char32* path)
{
    Elements elements;
    // Numbers in paths start at 1, and the first one that finds nothing ends the list. With three
    // authors, [1] to [3] are found and [4] stops the loop.
    for (int n = 1; n <= kMaxListed; ++n) {
        const String32 numberedPath = String32(path) + U"[" + String32::fromInt(n) + U"]";
        const ldomXPointerBase element = descriptionPart(document, numberedPath.data());
        if (!element.isSet())
            break;
        elements.push_back(element);
    }
    return elements;
}

String32 textOf(const ldomXPointerBase& element)
{
    String32 text = element.isSet() ? element.node()->textContent() : String32();
    text.trim();
    return text;
}

String32 textOf(const ldomXPointerBase& parent, const Char32* childName)
{
    // An unset parent is caught here, so callers can pass on what descriptionPart returned without
    // testing it.
    return parent.isSet() ? textOf(parent.resolveRelativePath(String32(U"/") + childName)) : String32();
}

// An empty part is left out, with its separator.
void appendPart(String32& text, const Char32* separator, const String32& part)
{
    if (!text.isEmpty() && !part.isEmpty())
        text += separator;
    text += part;
}

String32 joined(const Char32* separator, std::initializer_list<String32> parts)
{
    String32 text;
    for (const String32& part : parts)
        appendPart(text, separator, part);
    return text;
}

String32 labelled(const Char32* label, const String32& text)
{
    // An empty text stays empty instead of becoming a bare label, and this is what lets joined and
    // appendPart leave it out.
    return text.isEmpty() ? text : String32(label) + text;
}

String32 personName(const ldomXPointerBase& person, bool shortenMiddleName)
{
    String32 middleName = textOf(person, U"middle-name");
    // Only the first character is kept: "Maria" becomes "M.". The test for an empty name prevents
    // a lone full stop.
    if (shortenMiddleName && !middleName.isEmpty())
        middleName = middleName.substr(0, 1) + U".";
    return joined(U" ", {textOf(person, U"first-name"), middleName, textOf(person, U"last-name")});
}

String32 personNames(const Elements& persons, const Char32* separator, bool shortenMiddleNames)
{
    String32 names;
    for (const ldomXPointerBase& person : persons)
        appendPart(names, separator, personName(person, shortenMiddleNames));
    return names;
}

String32 labelledPersons(const Elements& persons, const Char32* labelOfOne, const Char32* labelOfSeveral)
{
    // The label goes by the number of elements, not of names that have text. With no persons at
    // all the names are empty, and labelled drops the label too.
    return labelled(persons.size() < 2 ? labelOfOne : labelOfSeveral, personNames(persons, U"\n", false));
}

String32 publicationText(ldomDocument* document)
{
    const ldomXPointerBase info = descriptionPart(document, U"publish-info");
    // The inner joins make the lines and the outer one stacks them. With a publisher "P", no city
    // and the year 1999 the result is "P", a line break and "1999".
    return joined(U"\n", {joined(U", ", {textOf(info, U"publisher"), textOf(info, U"city")}),
                          joined(U", ", {textOf(info, U"year"), textOf(info, U"isbn")}), textOf(info, U"book-name")});
}

String32 documentInfoText(ldomDocument* document)
{
    struct Field {
        const Char32* element;
        const Char32* label;
    };
    static constexpr Field kFields[] = {
        {U"publisher", U"Publisher: "}, {U"id", U"Id: "},
        {U"version", U"Version: "},     {U"date", U"Date: "},
        {U"history", U"History: "},     {U"src-url", U"URL: "},
        {U"src-ocr", U"OCR: "},         {U"program-used", U"Application: "},
    };

    const ldomXPointerBase info = descriptionPart(document, U"document-info");
    // The authors stand apart from the table because there can be several of them, with a label
    // that depends on their number. If there are none, the text starts with the first field that
    // is filled, without a line break before it.
    String32 text = labelledPersons(descriptionParts(document, U"document-info/author"), U"Author: ", U"Authors:\n");
    for (const Field& field : kFields)
        appendPart(text, U"\n", labelled(field.label, textOf(info, field.element)));
    return text;
}

} // namespace

String32 readFb2Title(ldomDocument* document)
{
    return textOf(descriptionPart(document, U"title-info/book-title"));
}

String32 readFb2Language(ldomDocument* document)
{
    return textOf(descriptionPart(document, U"title-info/lang"));
}

String32 readFb2Genres(ldomDocument* document)
{
    String32 genres;
    for (const ldomXPointerBase& genre : descriptionParts(document, U"title-info/genre"))
        appendPart(genres, U"\n", textOf(genre));
    return genres;
}

String32 readFb2Authors(ldomDocument* document, String32& delimiter, bool shortenMiddleNames)
{
    if (delimiter.isEmpty())
        delimiter = U", ";
    return personNames(descriptionParts(document, U"title-info/author"), delimiter.data(), shortenMiddleNames);
}

String32 readFb2Series(ldomDocument* document, int& number)
{
    const ldomNode* sequence = descriptionPart(document, U"title-info/sequence").node();
    if (!sequence)
        return {};
    String32 name = sequence->attributeValueByName(nullptr, U"name");
    name.trim();
    // The number is read only along with a name, so a sequence without one leaves the caller's
    // value untouched.
    if (!name.isEmpty())
        number = sequence->attributeValueByName(nullptr, U"number").toInt();
    return name;
}

String32 readFb2DescriptionText(ldomDocument* document)
{
    const Elements translators = descriptionParts(document, U"title-info/translator");
    // An empty line parts the four blocks, while the lines within a block are parted by single
    // breaks. A block in which nothing was found disappears together with its heading.
    return joined(U"\n\n", {textOf(descriptionPart(document, U"title-info/annotation")),
                            labelledPersons(translators, U"Translator: ", U"Translators:\n"),
                            labelled(U"Publication:\n", publicationText(document)),
                            labelled(U"Document:\n", documentInfoText(document))});
}
