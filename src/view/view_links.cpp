// Following links, within the book and to files beside it, and stepping back and forth through the places left.
#include "view/doc_view.h"

#include "core/log.h"
#include "core/text/string_convert.h"
#include "core/text/text_tools.h"
#include "dom/document.h"
#include "dom/page/shown_place.h"
#include "stream/encoding/ascii_chars.h"

namespace {

// "http:", "mailto:", "file:"
bool hasScheme(const String32& link)
{
    const auto isSchemeChar = [](Char32 c) {
        return isAsciiLetter(c) || (c >= '0' && c <= '9') || c == '+' || c == '-';
    };
    const int colon = link.findChar(':');
    return colon > 0 && std::all_of(link.begin(), link.begin() + colon, isSchemeChar);
}

// Pages often link to their pictures at full size, whose bytes would be shown as text.
bool isPictureName(String32 name)
{
    constexpr const Char8* kExtensions[] = {".jpg", ".jpeg", ".png", ".gif", ".bmp", ".svg", ".webp"};
    name.toLowerCase();
    return std::ranges::any_of(kExtensions, [&](const Char8* extension) { return name.endsWithAscii(extension); });
}

struct LinkedFile {
    String32 path; // empty when the link leads to no file that can be read
    String32 anchor;
};

// A name may hold "#" and "%" themselves, so the link is first taken as it stands.
LinkedFile findLinkedFile(const BookFile& book, const String32& link)
{
    const int sign = link.findChar('#') > 0 ? link.findChar('#') : link.length();
    const String32 name = link.substr(0, sign);
    const String32 anchor = link.substr(sign);
    if (hasScheme(link) || isPictureName(name))
        return {};
    for (const LinkedFile& reading : {LinkedFile{link, {}}, {name, anchor}, {percentDecode(name), anchor}}) {
        if (const String32 path = book.findLinkedFile(reading.path); !path.isEmpty())
            return {path, reading.anchor};
    }
    return {};
}

struct NavigationEntry {
    String32 file; // empty for a bare position
    String32 position;
};

// File names may hold colons; positions begin with "/".
NavigationEntry splitNavigationEntry(const String32& entry, const String32& currentFile)
{
    const int colon = entry.startsWith(currentFile + U":") ? currentFile.length() : entry.findLastChars(U":/");
    if (colon < 0)
        return {{}, entry};
    return {entry.substr(0, colon), entry.substr(colon + 1)};
}

} // namespace

// -- links ------------------------------------------------------------------------------------------------------------

bool LVDocView::goLink(const String32& link, bool storePosition)
{
    if (!_document || link.isEmpty())
        return false;
    return link[0] == '#' ? goToAnchor(link, storePosition) : goToFile(link, storePosition);
}

bool LVDocView::goToAnchor(const String32& anchor, bool storePosition)
{
    const ldomXPointerBase target = _document->positionFromString(anchor);
    if (!target.isSet())
        return false;
    if (storePosition)
        saveCurrentPosToNavigationHistory();
    checkRender();
    jumpToPointer(targetOfAnchor(target));
    return true;
}

bool LVDocView::goToFile(const String32& link, bool storePosition)
{
    const auto [path, anchor] = findLinkedFile(_book, link);
    if (path.isEmpty()) {
        if (_callback)
            _callback->OnOutsideLink(link, nullptr);
        return false;
    }

    if (storePosition)
        saveCurrentPosToNavigationHistory();
    savePosition();
    const NavigationHistory wayBack = _navigation;
    const BookFile bookBefore = _book;
    const bool isLoaded = LoadDocumentFromArchive(path);
    // A link to a damaged file must not cost the reader their book.
    if (!isLoaded && !hasOpenDocument() && loadBook(bookBefore, false))
        restorePosition();
    _navigation = wayBack;
    if (isLoaded && !anchor.isEmpty())
        goToAnchor(anchor, false);
    return isLoaded;
}

bool LVDocView::followSelectedLink()
{
    const ldomXRange* link = currentLinkSelection();
    return link && goLink(link->getLinkHref(), true);
}

// -- back and forth ---------------------------------------------------------------------------------------------------

bool LVDocView::saveCurrentPosToNavigationHistory()
{
    return savePosToNavigationHistory(topPositionPointer().toStoredPathString());
}

bool LVDocView::savePosToNavigationHistory(const String32& positionText)
{
    if (positionText.isEmpty())
        return false;
    const String32 entry = _book.linkName() + U":" + positionText;
    ZRLog::writeDebug("savePosToNavigationHistory(%s)", string32ToUtf8(entry).data());

    auto& [entries, index] = _navigation;
    if (_navigation.isAtLiveEnd() && index > 0 && entries.back() == entry)
        return false;
    if (_navigation.isAtLiveEnd() || !(entries[index] == entry)) {
        entries.resize(index);
        entries.push_back(entry);
    }
    ++index;
    return true;
}

bool LVDocView::navigateBack()
{
    // The place that is left becomes an entry too, for a step forward to return to.
    if (_navigation.isAtLiveEnd() && saveCurrentPosToNavigationHistory())
        --_navigation.index;
    return _navigation.index > 0 && navigateTo(_navigation.entries[--_navigation.index]);
}

bool LVDocView::navigateForward()
{
    return _navigation.index + 1 < _navigation.entries.size() && navigateTo(_navigation.entries[++_navigation.index]);
}

bool LVDocView::navigateTo(String32 entry)
{
    ZRLog::writeDebug("navigateTo(%s)", string32ToUtf8(entry).data());
    const String32 currentFile = _book.linkName();
    const auto [file, positionText] = splitNavigationEntry(entry, currentFile);
    if (!file.isEmpty() && !(file == currentFile)) {
        ZRLog::writeDebug("navigateTo() : file name doesn't match: current=%s, new=%s",
                          string32ToUtf8(currentFile).data(), string32ToUtf8(file).data());
        if (!goLink(file, false))
            return false;
    }
    const ldomXPointerBase position = _document->positionFromString(positionText);
    if (position.isSet())
        jumpToPointer(position);
    return position.isSet();
}
