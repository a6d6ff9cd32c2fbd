// The fonts that a book's stylesheets bring along or name, offered by the font manager to this document alone.

#include <algorithm>

#include "core/log.h"
#include "core/text/string_convert.h"
#include "dom/document.h"
#include "graphics/fonts/font_manager.h"

namespace {

// A rule that lists several sources names the face only with the last of them.
String8 faceNameOf(const DocumentFontList& fonts, int index)
{
    const auto named = std::find_if(fonts.begin() + index, fonts.end(),
                                    [](const DocumentFontEntry& entry) { return !entry.face.isEmpty(); });
    return named == fonts.end() ? String8() : named->face;
}

bool isOutsideBook(const String32& url)
{
    return url.startsWithIgnoreCase(U"res://") || url.startsWithIgnoreCase(U"file://");
}

String32 comparableName(const String32& name)
{
    String32 result;
    result.reserve(name.length());
    for (const Char32 unit : name) {
        if (unit != ' ')
            result += unit;
    }
    result.toLowerCase();
    return result;
}

// Takes the URL for a part of the name of an installed typeface, as in `src: local(Georgia)`.
bool aliasInstalledFace(const DocumentFontEntry& font, int documentId)
{
    const String32 wanted = comparableName(font.url);
    String32List installed;
    globalFontManager->typefaceNameList(installed);
    for (const String32& name : installed) {
        if (comparableName(name).find(wanted) < 0)
            continue;
        const String8 localName = string32ToLocalEncoding(name);
        if (globalFontManager->registerAlias(font.face, localName, documentId, font.bold, font.italic)) {
            ZRLog::writeDebug("font-face %s matches local font %s", font.face.data(), localName.data());
            return true;
        }
    }
    return false;
}

} // namespace

void ldomDocument::loadEmbeddedFontFaces()
{
    if (!globalFontManager)
        return;
    const int id = registryIndex();
    std::vector<String8> aliasedFaces;
    for (int i = 0; i < _embeddedFonts.count(); ++i) {
        DocumentFontEntry font = _embeddedFonts[i];
        font.face = faceNameOf(_embeddedFonts, i);
        if (font.url.isEmpty() || std::count(aliasedFaces.begin(), aliasedFaces.end(), font.face) > 0)
            continue;

        if (isOutsideBook(font.url))
            globalFontManager->RegisterExternalFont(id, font.url, font.face, font.bold, font.italic);
        else if (!globalFontManager->RegisterDocumentFont(id, _container.get(), font.url, font.face, font.bold,
                                                          font.italic) &&
                 aliasInstalledFace(font, id))
            aliasedFaces.push_back(font.face);
    }
}

void ldomDocument::dropEmbeddedFonts()
{
    if (globalFontManager)
        globalFontManager->dropDocumentFonts(registryIndex());
}
