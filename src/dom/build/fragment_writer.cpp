/*
 * Passes a part's events to the parent writer in two phases. Before the base tag, tags and text
 * are held back and only language, direction, stylesheet links and style text are gathered. At the
 * base tag openWrapper() writes these out, if there is a wrapper tag, and from then on events go
 * through with ids and links rewritten. The prefix map serves all parts, so it has to be filled
 * before the first one, or links to later parts would not be recognised.
 */
#include "dom/build/fragment_writer.h"

#include <algorithm>

#include "core/log.h"
#include "core/paths.h"
#include "core/text/string_convert.h"
#include "core/text/text_tools.h"
#include "dom/build/head_styles.h"
#include "stream/encoding/ascii_chars.h"

namespace {

constexpr int kExpectedPartCount = 100;
constexpr int kMaxHeadStyles = 1024 * 1024; // characters; those of real books have thousands

// With the prefix "p3", the id "n5" becomes "p3_ n5". Ids and links both take this form, so they
// match only while they share this function.
String32 idInPart(const String32& partPrefix, const String32& id)
{
    return partPrefix + U"_ " + id;
}

bool isOutsideBook(const String32& link)
{
    return link.findAscii("://") >= 0 || link.startsWithAscii("data:image/") || link.startsWithAscii("mailto:");
}

} // namespace

ldomDocumentFragmentWriter::ldomDocumentFragmentWriter(LVXMLParserCallback* parentWriter, const String32& baseTag,
                                                       const String32& wrapperTag, const String32& path)
    : _parentWriter(parentWriter), _baseTag(baseTag), _wrapperTag(wrapperTag), _partPrefixMap(kExpectedPartCount)
{
    setFragmentPath(path);
}

// The first stylesheet is forgotten here and not in OnParseStart(). Without this call a part would
// keep the sheet of the part before and file its own as imports.
void ldomDocumentFragmentWriter::setFragmentPath(const String32& path)
{
    _filePath = path;
    _codeBase = LVPathDirectoryPart(path, true);
    _codeBasePrefix = _partPrefixMap.get(path);
    if (_codeBasePrefix.isEmpty())
        ZRLog::writeTrace("codeBasePrefix is empty for path %s", string32ToUtf8(path).data());
    _stylesheetFile.clear();
}

// -- ids and links ----------------------------------------------------------------------------------------------------

String32 ldomDocumentFragmentWriter::prefixedId(const String32& id) const
{
    return _codeBasePrefix.isEmpty() ? id : idInPart(_codeBasePrefix, id);
}

// If the linked part has the prefix "p4", "ch4.html#n5" becomes "#p4_ n5" and "ch4.html" becomes
// "#p4", the id that openWrapper() gives to the wrapper.
String32 ldomDocumentFragmentWriter::resolveHref(const String32& link) const
{
    if (isOutsideBook(link))
        return link;

    const int numberSign = link.findChar('#');
    const String32 file = numberSign < 0 ? link : link.substr(0, numberSign);
    const String32 id = numberSign < 0 ? String32() : link.substr(numberSign + 1);
    if (numberSign == 0) {
        const String32 ownPrefix = _partPrefixMap.get(_filePath);
        return ownPrefix.isEmpty() ? link : String32(U"#") + idInPart(ownPrefix, id);
    }

    // Only an empty link gets here without a file; it means the current part.
    const String32 partPrefix = file.isEmpty() ? _codeBasePrefix : prefixOfLinkedPart(file);
    if (partPrefix.isEmpty())
        return LVJoinRelativePath(_codeBase, link); // a picture or another resource
    return String32(U"#") + (id.isEmpty() ? partPrefix : idInPart(partPrefix, id));
}

String32 ldomDocumentFragmentWriter::resolveFile(const String32& link) const
{
    return link.isEmpty() || link[0] == '#' || isOutsideBook(link) ? resolveHref(link)
                                                                   : LVJoinRelativePath(_codeBase, link);
}

// The path is tried as written first, so that a name with a real percent sign is found, and then
// decoded: "my%20page.html" finds the part "my page.html". resolveHref() takes an empty result for
// a file that is no part.
String32 ldomDocumentFragmentWriter::prefixOfLinkedPart(const String32& file) const
{
    if (const String32* prefix = _partPrefixMap.find(LVJoinRelativePath(_codeBase, file)))
        return *prefix;
    return _partPrefixMap.get(LVJoinRelativePath(_codeBase, percentDecode(file)));
}

// -- events -----------------------------------------------------------------------------------------------------------

void ldomDocumentFragmentWriter::OnEncodingDetected(const Char32* name, const Char32* byteTable)
{
    _parentWriter->OnEncodingDetected(name, byteTable);
}

void ldomDocumentFragmentWriter::OnParseStart(LVFileFormatParser* parser)
{
    LVXMLParserCallback::OnParseStart(parser);
    _insideContent = false;
    _innerBaseTags = 0;
    _headElement = HeadElement::Other;
    _importHrefs.clear();
    _headStyleText.clear();
    _htmlDir.clear();
    _htmlLang.clear();
}

void ldomDocumentFragmentWriter::OnParseEnd()
{
    // A start tag has to be completed before an end tag follows; ldomDocumentWriterFilter, for
    // one, raises a fatal error otherwise.
    if (_parentAwaitsTagBody) // the part was cut off inside a tag
        OnTagBody();
    // OnTagClose() has held back the end tag of the base element, so the wrapper's is the only one
    // sent for the part's frame.
    if (_insideContent && !_wrapperTag.isEmpty())
        _parentWriter->OnTagClose(U"", _wrapperTag.data(), false);
    _insideContent = false;
}

ldomNode* ldomDocumentFragmentWriter::OnTagOpen(const Char32* prefix, const Char32* name)
{
    const std::u32string_view tag = name;
    _isPictureTag = tag == U"img" || tag == U"image";
    _isBehindBase = false;
    if (_insideContent) {
        // A base tag inside the content is passed on like other elements, but counted, so that
        // OnTagClose() can tell its end tag from the part's own.
        _innerBaseTags += tag == _baseTag.view();
        _parentAwaitsTagBody = true;
        return _parentWriter->OnTagOpen(prefix, name);
    }

    _headElement = HeadElement::Other;
    if (tag == _baseTag.view()) {
        _insideContent = true;
        return _wrapperTag.isEmpty() ? nullptr : openWrapper();
    }
    if (tag == U"link") {
        _headElement = HeadElement::Link;
        // Each link starts afresh, or one without a type or relation would inherit those of the
        // link before.
        _link = {};
    } else if (tag == U"style") {
        _headElement = HeadElement::Style;
    } else if (tag == U"html") {
        _headElement = HeadElement::Html;
        _htmlDir.clear();
        _htmlLang.clear();
    }
    return nullptr;
}

void ldomDocumentFragmentWriter::OnTagAttribute(const Char32* prefix, const Char32* name, const Char32* value)
{
    const std::u32string_view attribute = name ? name : U"";
    if (!_insideContent)
        readHeadAttribute(attribute, value);
    else if (attribute == U"href" || attribute == U"src")
        _parentWriter->OnTagAttribute(prefix, name, (_isPictureTag ? resolveFile(value) : resolveHref(value)).data());
    else if (attribute == U"id" || attribute == U"name")
        _parentWriter->OnTagAttribute(prefix, name, prefixedId(value).data());
    else
        _parentWriter->OnTagAttribute(prefix, name, value);
}

void ldomDocumentFragmentWriter::OnTagBody()
{
    // openWrapper() completes the wrapper's start tag itself and leaves the base element's to this
    // call. For tags of the head the parent hears nothing.
    if (std::exchange(_parentAwaitsTagBody, false))
        _parentWriter->OnTagBody();
    if (_headElement == HeadElement::Link)
        fileStylesheetLink();
    // A style element stays current because its text is still to come; the others have given all
    // they have with their attributes.
    if (_headElement != HeadElement::Style)
        _headElement = HeadElement::Other;
}

// End tags of base elements are matched by count. With one page pasted inside, the first end tag
// finds the count at 1, goes to the parent and lowers it to 0. The second is the part's own and is
// held back, so that content after it still gets through.
void ldomDocumentFragmentWriter::OnTagClose(const Char32* prefix, const Char32* name, bool selfClosing)
{
    _headElement = HeadElement::Other;
    if (!_insideContent)
        return;
    const bool isBaseTag = name && _baseTag == name;
    if (isBaseTag && _innerBaseTags == 0) {
        _isBehindBase = true;
        return;
    }
    _innerBaseTags -= isBaseTag;
    _parentWriter->OnTagClose(prefix, name, selfClosing);
}

void ldomDocumentFragmentWriter::OnTextData(const Char32* text, int length, uint32_t flags)
{
    // The text held never exceeds the limit, so the room left is at least 0 and whatever goes
    // beyond it is cut off.
    if (_headElement == HeadElement::Style)
        _headStyleText.appendCharsN(text, std::min(length, kMaxHeadStyles - _headStyleText.length()));
    else if (_insideContent && !(_isBehindBase && std::all_of(text, text + length, isWhitespace)))
        _parentWriter->OnTextData(text, length, flags);
}

bool ldomDocumentFragmentWriter::OnBinaryObject(const String32& name, const uint8_t* bytes, int size)
{
    return _parentWriter->OnBinaryObject(name, bytes, size);
}

void ldomDocumentFragmentWriter::OnDocumentProperty(const Char8* name, const Char8* value)
{
    _parentWriter->OnDocumentProperty(name, value);
}

// -- what the head contributes ----------------------------------------------------------------------------------------

void ldomDocumentFragmentWriter::readHeadAttribute(std::u32string_view name, const Char32* value)
{
    if (_headElement == HeadElement::Html) {
        if (name == U"dir")
            _htmlDir = value;
        else if (name == U"lang")
            _htmlLang = value;
    } else if (_headElement == HeadElement::Link) {
        if (name == U"rel")
            _link.isStylesheet = isStylesheetRelation(value);
        else if (name == U"type")
            _link.isCss = isCssType(value);
        else if (name == U"href")
            _link.href = value;
    }
}

// The first sheet becomes an attribute of the wrapper, as a joined path. Later ones stay as
// written, because writeHeadStyles() names the part's directory as their base.
void ldomDocumentFragmentWriter::fileStylesheetLink()
{
    if (!_link.isStylesheet || !_link.isCss || _link.href.isEmpty())
        return;
    if (_stylesheetFile.isEmpty())
        _stylesheetFile = LVJoinRelativePath(_codeBase, _link.href);
    else
        _importHrefs.add(_link.href);
    ZRLog::writeTrace("CSS file href: %s", string32ToUtf8(_stylesheetFile).data());
}

// The start tag of the base element stays open for the attributes that follow, so that it is styled with them.
ldomNode* ldomDocumentFragmentWriter::openWrapper()
{
    const auto addIfAny = [this](const Char32* name, const String32& value) {
        if (!value.isEmpty())
            _parentWriter->OnTagAttribute(U"", name, value.data());
    };
    if (!_stylesheetFile.isEmpty()) {
        ZRLog::writeDebug("Setting StyleSheet attribute to %s for document fragment",
                          string32ToUtf8(_stylesheetFile).data());
    }

    // Attributes must come between OnTagOpen() and OnTagBody(). The id is the bare prefix, which
    // is the target of links to the part as a whole.
    ldomNode* wrapper = _parentWriter->OnTagOpen(U"", _wrapperTag.data());
    addIfAny(U"StyleSheet", _stylesheetFile);
    addIfAny(U"id", _codeBasePrefix);
    addIfAny(U"dir", _htmlDir);
    addIfAny(U"lang", _htmlLang);
    if (_nonLinear)
        _parentWriter->OnTagAttribute(U"", U"NonLinear", U"");
    _parentWriter->OnTagBody();
    // Needs the wrapper's start tag to be complete, and comes ahead of the base element so that
    // the styles stand before the content.
    writeHeadStyles();

    _parentWriter->OnTagOpen(U"", _baseTag.data());
    _parentAwaitsTagBody = true;
    return wrapper;
}

void ldomDocumentFragmentWriter::writeHeadStyles()
{
    const String32 css = stylesheetWithImports(_importHrefs, _headStyleText);
    _importHrefs.clear();
    if (css.isEmpty())
        return;
    _parentWriter->OnTagOpen(U"", U"stylesheet");
    _parentWriter->OnTagAttribute(U"", U"href", _codeBase.data());
    _parentWriter->OnTagBody();
    _parentWriter->OnTextData(css.data(), css.length(), 0);
    _parentWriter->OnTagClose(U"", U"stylesheet", false);
}
