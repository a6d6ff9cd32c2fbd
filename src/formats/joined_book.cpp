/*
 * Joins the parts of a book into one document and finds places in it again. The constructor opens
 * the common body and gives each path a prefix of its own, beginPart hands out the receiver for
 * the markup of one part, and finish closes the body. Links of a table of contents are then
 * followed with the help of the same prefixes. A filter for loosely written pages supplies a
 * missing body tag and passes the rest on, and a part is opened for reading with a limit to its
 * length.
 */
#include "formats/joined_book.h"

#include <algorithm>
#include <set>

#include "core/docview_callback.h"
#include "core/log.h"
#include "core/text/string_convert.h"
#include "core/text/text_tools.h"
#include "dom/build/document_writer.h"
#include "dom/document.h"
#include "formats/book_parts.h"
#include "stream/encoding/ascii_chars.h"
#include "stream/stream_fragment.h"
#include "stream/stream_tools.h"

namespace {

constexpr uint32_t kMaxPartInMemory = 256 * 1024;

// Inside an open body, tags of these names are dropped.
constexpr std::u32string_view kFrameTags[] = {U"html", U"head", U"body"};
// These may stand before the body without opening it.
constexpr std::u32string_view kHeadTags[] = {U"html", U"head", U"base", U"link", U"meta", U"object", U"param"};
// The same, but the text within them doesn't open the body either.
constexpr std::u32string_view kHeadTextTags[] = {U"title", U"style", U"script", U"noscript", U"xml"};

bool isAmong(std::span<const std::u32string_view> tags, std::u32string_view name)
{
    return std::ranges::count(tags, name) > 0;
}

// Also the id by which the part's element is looked up later. It counts places in the list, so
// after a repeated path a number is left out.
String32 prefixOfPart(size_t index)
{
    return U"_doc_fragment_" + String32::fromUInt(uint32_t(index));
}

} // namespace

JoinedBook::JoinedBook(const BookImport& book, ldomDocumentWriter& writer, std::span<const String32> paths)
    : _book(book), _writer(writer), _paths(paths), _fragments(&writer, U"body", U"DocFragment", {})
{
    std::set<String32> known;
    for (size_t i = 0; i < paths.size(); ++i) {
        // The first of several equal paths gets the prefix; the later ones are just marked, and
        // beginPart refuses them.
        _isRepeated.push_back(!known.insert(paths[i]).second);
        if (!_isRepeated.back())
            _fragments.addPartPrefix(paths[i], prefixOfPart(i));
    }
    _writer.OnParseStart(nullptr);
    _writer.OnTagOpenBare(U"", U"body");
}

// A null result tells the caller to leave this part out.
LVXMLParserCallback* JoinedBook::beginPart(size_t index, bool isLinear)
{
    reportProgress(index);
    if (_writer.hasEnded())
        return nullptr;
    if (_isRepeated[index]) {
        ZRLog::writeWarn("The part %s is listed twice", string32ToUtf8(_paths[index]).data());
        return nullptr;
    }
    _fragments.setNonLinearFlag(!isLinear);
    _fragments.setFragmentPath(_paths[index]);
    return &_fragments;
}

void JoinedBook::reportProgress(size_t index)
{
    const auto now = std::chrono::steady_clock::now();
    // At most one report a second, however short the parts are.
    if (!_book.progress || now - _lastReport < std::chrono::seconds(1))
        return;
    _lastReport = now;
    // The share of parts already done: index 3 of 12 gives 25.
    _book.progress->OnLoadFileProgress(int(index * 100 / _paths.size()));
}

bool JoinedBook::finish()
{
    _writer.OnTagClose(U"", U"body", false);
    _writer.OnParseEnd();
    // One part that has reached the document is enough for success.
    for (size_t i = 0; i < _paths.size(); ++i) {
        if (_book.document.elementById(prefixOfPart(i).data()))
            return true;
    }
    return false;
}

// Tries the link as it stands, then percent-decoded, then without what follows the number sign, so
// that a lost anchor still leads to its part. "a%20b.html#x%20y" is followed by "a b.html#x y" and
// "a%20b.html". The place is unset if all fail.
ldomXPointerBase JoinedBook::findPlace(const String32& path, const String32& link)
{
    _fragments.setFragmentPath(path);
    const auto follow = [this](const String32& href) {
        const String32 target = _fragments.resolveHref(href);
        // A target that doesn't begin with a number sign lies outside the joined document.
        return target.startsWithAscii("#") ? _book.document.positionFromString(target) : ldomXPointerBase();
    };
    ldomXPointerBase place = follow(link);
    const int numberSign = link.findChar('#');
    if (!place.isSet() && numberSign >= 0)
        place = follow(percentDecode(link));
    if (!place.isSet() && numberSign >= 0)
        place = follow(link.substr(0, numberSign));
    return place;
}

// The function called is the global one of the same name; it gets each link resolved as seen from
// this path.
void JoinedBook::addContents(const String32& path, std::span<const ContentsEntry> entries)
{
    ::addContents(_book.document, entries, [&](const String32& link) { return findPlace(path, link); });
}

void JoinedBook::addContentsOfParts()
{
    for (size_t i = 0; i < _paths.size(); ++i) {
        // Parts that were left out have no element.
        if (ldomNode* fragment = _book.document.elementById(prefixOfPart(i).data()))
            fragment->addFragmentTocEntry();
    }
}

// -- LooseHtmlPage ----------------------------------------------------------------------------------------------------

ldomNode* LooseHtmlPage::OnTagOpen(const Char32* prefix, const Char32* name)
{
    const std::u32string_view tag = name;
    // Remembered for the attributes and the body event of the same tag, which follow in calls of
    // their own. The page's first body tag passes, as _isInBody is set only after this test.
    _isTagDropped = tag.starts_with('?') || (_isInBody && isAmong(kFrameTags, tag));
    if (_isTagDropped)
        return nullptr;

    if (tag == U"body")
        _isInBody = true;
    else if (!_isInBody && isAmong(kHeadTextTags, tag))
        _isInHeadText = true;
    else if (!_isInBody && !_isInHeadText && !isAmong(kHeadTags, tag))
        openBody();
    ldomNode* element = _part.OnTagOpen(prefix, name);
    // Kept so that OnTagBody can close it at once: an element such as br may come without an end
    // tag.
    _voidElement = element && isVoidElement(element->nameId()) ? element : nullptr;
    return element;
}

void LooseHtmlPage::OnTagAttribute(const Char32* prefix, const Char32* name, const Char32* value)
{
    if (!_isTagDropped)
        _part.OnTagAttribute(prefix, name, value);
}

void LooseHtmlPage::OnTagBody()
{
    if (_isTagDropped)
        return;
    _part.OnTagBody();
    if (_voidElement)
        _part.OnTagClose(U"", _voidElement->elementName().data(), true);
}

void LooseHtmlPage::OnTagClose(const Char32* prefix, const Char32* name, bool selfClosing)
{
    if (isAmong(kHeadTextTags, name))
        _isInHeadText = false;
    // Ends of html, head and body are not passed on, so what a page has after its body tag is
    // closed still goes into the body.
    if (name[0] != '?' && !isAmong(kFrameTags, name))
        _part.OnTagClose(prefix, name, selfClosing);
}

void LooseHtmlPage::OnTextData(const Char32* text, int length, uint32_t flags)
{
    // White space between the tags of the head is no reason to open the body.
    if (!_isInBody && !_isInHeadText && !std::all_of(text, text + length, isWhitespace))
        openBody();
    _part.OnTextData(text, length, flags);
}

void LooseHtmlPage::openBody()
{
    // From here on, a body tag of the page itself is dropped as a second one.
    _isInBody = true;
    _part.OnTagOpenBare(U"", U"body");
}

LVStreamRef openPartForParsing(LVContainer& parts, const String32& path)
{
    const LVStreamRef part = parts.OpenItemStream(path, OpenRead);
    if (!part) {
        ZRLog::writeError("The book has no part %s", string32ToUtf8(path).data());
        return nullptr;
    }
    // A longer part is cut and not refused, so its beginning can be read.
    if (part->GetLength() > BookBudget::kBytes)
        return new LVStreamFragment(part, 0, BookBudget::kBytes);
    // Larger parts are read straight from the container, and smaller ones from a copy in memory.
    if (part->GetLength() > kMaxPartInMemory)
        return part;
    const LVStreamRef copy = LVMemoryCopyOfStream(part);
    return copy ? copy : part; // one that is cut short has its beginning
}
