// How fonts come into the list that matching chooses from. The faces of a file are described first and then registered
// in their order, whether they were read from the font file or from the metadata cache.

#include "graphics/fonts/freetype_font_manager.h"

#include <ft2build.h>
#include FT_FREETYPE_H

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <utility>

#include "core/concurrency.h"
#include "core/log.h"
#include "core/text/string_convert.h"
#include "graphics/fonts/face_description.h"
#include "graphics/fonts/font_file.h"
#include "stream/container.h"

namespace {

constexpr FT_Long kMaxFaces = 256; // of one file; a book's may claim any number
constexpr uint32_t kMinDocumentFontSize = 100;
constexpr uint32_t kMaxDocumentFontSize = 5000000;
constexpr size_t kMaxDocumentFontBytes = 64 * 1024 * 1024; // of all its fonts, which stay in memory

struct FaceCloser {
    void operator()(FT_Face face) const { FT_Done_Face(face); }
};
using OpenFace = std::unique_ptr<FT_FaceRec_, FaceCloser>;

struct FontFile {
    String8 name;       // that it is registered under
    String8 path;       // where it is opened,
    FontBytesRef bytes; // unless it is in memory
    int documentId = -1;
};

// What a stylesheet says about a font, instead of the file itself; nothing when it has no name for it.
struct GivenStyle {
    String8 typeface;
    bool bold = false;
    bool italic = false;
};

// Null on failure, which is an error only for the first face: that there are no more is no news.
OpenFace openFace(FT_Library library, const FontFile& file, int index)
{
    FT_Face face = nullptr;
    const FT_Error error =
        file.bytes ? FT_New_Memory_Face(library, file.bytes->data(), FT_Long(file.bytes->size()), index, &face)
                   : openFontFile(library, file.path.data(), index, &face);
    if (error != 0 && index == 0)
        ZRLog::writeError("%s returned error %d", file.bytes ? "FT_New_Memory_Face" : "FT_New_Face", error);
    return OpenFace(face);
}

// Null for a face that text can be set in. A symbol font has its characters at places of its own, so that no space is
// asked of it.
const char* reasonToRefuse(FT_Face face)
{
    if (!hasMandatoryChars(face) &&
        (FT_Select_Charmap(face, FT_ENCODING_UNICODE) == 0 || FT_Select_Charmap(face, FT_ENCODING_MS_SYMBOL) != 0))
        return "no mandatory characters in charset";
    if (!FT_IS_SCALABLE(face) && !FT_HAS_COLOR(face))
        return "font nor scalable nor color";
    return nullptr;
}

FontDefinition describeFace(const FontFile& file, FT_Face face, int index)
{
    FontDefinition definition;
    definition.weight = weightFromFaceStyle(face);
    definition.italic = italicFromFace(face);
    definition.family = familyFromFace(face);
    definition.typeface = typefaceNameFromFace(face);
    definition.fileName = file.name;
    definition.faceIndex = index;
    definition.documentId = file.documentId;
    definition.fontData = file.bytes;
    return definition;
}

void applyStyle(FontDefinition& definition, bool bold, bool italic)
{
    definition.weight = bold ? kBoldWeight : kRegularWeight;
    definition.italic = italic;
}

// An upright face also serves as its own italic, slanted.
void appendWithSlanted(std::vector<FontDefinition>& faces, const FontDefinition& face)
{
    faces.push_back(face);
    if (face.italic == 0) {
        faces.push_back(face);
        faces.back().italic = kSlanted;
    }
}

// The faces of a file up to the first that is of no use. With a given style only the first: it would make the others
// its duplicates.
std::vector<FontDefinition> readFaces(FT_Library library, const FontFile& file, const GivenStyle& style = {})
{
    std::vector<FontDefinition> faces;
    int count = 1;
    for (int index = 0; index < count; ++index) {
        const OpenFace face = openFace(library, file, index);
        if (!face)
            break;
        if (const char* reason = file.bytes ? nullptr : reasonToRefuse(face.get())) {
            ZRLog::writeDebug("    won't register font %s: %s", file.name.data(), reason);
            break;
        }

        FontDefinition definition = describeFace(file, face.get(), index);
        if (style.typeface.isEmpty()) {
            count = int(std::min(face->num_faces, kMaxFaces));
        } else {
            definition.typeface = style.typeface;
            applyStyle(definition, style.bold, style.italic);
        }
        if (file.bytes && (definition.typeface == "Times" || definition.typeface == "Times New Roman"))
            definition.family = GenericFontFamily::Serif;

        if (file.bytes || FT_IS_SCALABLE(face))
            appendWithSlanted(faces, definition);
        else
            faces.push_back(definition);
    }
    return faces;
}

// Stops at a face that is registered already; false then, and when there is none.
bool registerFaces(LVFontCache& cache, const std::vector<FontDefinition>& faces)
{
    for (const FontDefinition& face : faces) {
        if (!cache.findDuplicate(face)) {
            cache.update(face, {});
        } else if (face.italic != kSlanted) {
            ZRLog::writeTrace("font definition is duplicate");
            return false;
        }
    }
    return !faces.empty();
}

size_t bytesInMemory(const LVFontCache& cache, int documentId)
{
    size_t bytes = 0;
    const void* latest = nullptr; // the faces of a file follow each other
    for (const FontCacheItem& item : cache.registeredFaces()) {
        const FontBytesRef& data = item.definition.fontData;
        if (item.definition.documentId == documentId && data && std::exchange(latest, data.get()) != data.get())
            bytes += data->size();
    }
    return bytes;
}

// The whole file, or nothing.
FontBytesRef readFontBytes(LVContainer& container, const String32& path)
{
    const LVStreamRef stream = container.OpenItemStream(path, OpenRead);
    const uint32_t size = stream ? stream->GetLength() : 0;
    if (size < kMinDocumentFontSize || size > kMaxDocumentFontSize)
        return {};
    const FontBytesRef bytes(new std::vector<uint8_t>(size));
    return stream->ReadFully(bytes->data(), size) == size ? bytes : FontBytesRef();
}

} // namespace

// -- the system's fonts -----------------------------------------------------------------------------------------------

String8 LVFreeTypeFontManager::resolveFontPath(const String8& fileName) const
{
    if (_fontDirectory.isEmpty() || fileName.startsWithChars("/"))
        return fileName;
    return _fontDirectory + (_fontDirectory.endsWithChars("/") ? "" : "/") + fileName;
}

bool LVFreeTypeFontManager::addFontFileCached(const String8& fileName)
{
    const EngineMutexLock lock(fontManagerMutex);
    const String8 path = resolveFontPath(fileName);
    const String8 stamp = _metadataCache.isEnabled() ? fontFileStamp(path) : String8();
    std::vector<FontDefinition> faces;
    bool isCurrent = _metadataCache.lookup(fileName, stamp, faces);
    if (!isCurrent) {
        faces = readFaces(_library, {fileName, path, {}});
        isCurrent = !stamp.isEmpty() && fontFileStamp(path) == stamp; // nobody replaced the file meanwhile
    }
    // Also of a file that turns out to offer nothing new: it needn't be opened to know that again.
    if (isCurrent)
        _metadataCache.store(fileName, stamp, faces);
    return registerFaces(_cache, faces);
}

void LVFreeTypeFontManager::setMetadataCacheDir(const String8& filePath)
{
    const EngineMutexLock lock(fontManagerMutex);
    FT_Int version[3];
    FT_Library_Version(_library, &version[0], &version[1], &version[2]);
    String8 schema("font-headers-v1");
    for (FT_Int number : version) {
        schema.append(':');
        schema.appendNumber(number);
    }
    _metadataCache.load(getenv("ZRQ_DISABLE_FONT_METADATA_CACHE") ? String8() : filePath, schema);
}

bool LVFreeTypeFontManager::syncMetadataCache()
{
    const EngineMutexLock lock(fontManagerMutex);
    return _metadataCache.save();
}

bool LVFreeTypeFontManager::setTypefaceBias(const String8& typeface, int bias, bool clearOthers)
{
    const EngineMutexLock lock(fontManagerMutex);
    return _cache.setTypefaceBias(typeface, bias, clearOthers);
}

// -- a document's fonts -----------------------------------------------------------------------------------------------

bool LVFreeTypeFontManager::RegisterExternalFont(int documentId, const String32& path, const String8& face, bool bold,
                                                 bool italic)
{
    const EngineMutexLock lock(fontManagerMutex);
    String8 fileName = string32ToUtf8(path);
    for (const String32& scheme : {String32(U"res://"), String32(U"file://")}) {
        if (path.startsWithIgnoreCase(scheme))
            fileName = string32ToUtf8(path.substr(scheme.length()));
    }
    ZRLog::writeDebug("RegisterExternalFont(documentId=%d, path=%s)", documentId, fileName.data());
    const FontFile file{fileName, resolveFontPath(fileName), {}, documentId};
    return registerFaces(_cache, readFaces(_library, file, {face, bold, italic}));
}

bool LVFreeTypeFontManager::RegisterDocumentFont(int documentId, LVContainer* container, const String32& path,
                                                 const String8& face, bool bold, bool italic)
{
    const EngineMutexLock lock(fontManagerMutex);
    const String8 fileName = string32ToUtf8(path);
    ZRLog::writeDebug("RegisterDocumentFont(documentId=%d, path=%s)", documentId, fileName.data());
    if (!container)
        return false;
    const FontDefinition* known = _cache.findDocumentFontFile(documentId, fileName); // under another name
    if (!known && bytesInMemory(_cache, documentId) > kMaxDocumentFontBytes) {
        ZRLog::writeError("The book has too many fonts: %s is left out", fileName.data());
        return false;
    }
    const FontFile file{fileName, {}, known ? known->fontData : readFontBytes(*container, path), documentId};
    return file.bytes && registerFaces(_cache, readFaces(_library, file, {face, bold, italic}));
}

bool LVFreeTypeFontManager::registerAlias(const String8& alias, const String8& face, int documentId, bool bold,
                                          bool italic)
{
    const EngineMutexLock lock(fontManagerMutex);
    FontDefinition request;
    applyStyle(request, bold, italic);
    request.typeface = face;
    request.documentId = documentId;
    const FontCacheItem* match = _cache.find(request, false);
    if (!match)
        return false;

    const FontDefinition& original = match->definition;
    const FontFile file{original.fileName, resolveFontPath(original.fileName), original.fontData, documentId};
    const OpenFace openedFace = openFace(_library, file, original.faceIndex);
    if (!openedFace)
        return false;
    FontDefinition definition = describeFace(file, openedFace.get(), original.faceIndex);
    definition.typeface = alias;
    if (!face.isEmpty())
        applyStyle(definition, bold, italic);
    std::vector<FontDefinition> faces;
    appendWithSlanted(faces, definition);
    if (!registerFaces(_cache, faces))
        return false;

    request.typeface = alias;
    match = _cache.find(request, false);
    return match && match->definition.typeface == alias;
}

void LVFreeTypeFontManager::dropDocumentFonts(int documentId)
{
    const EngineMutexLock lock(fontManagerMutex);
    _cache.dropDocumentFonts(documentId);
}
