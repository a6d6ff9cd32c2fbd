// LVFontManager: all that the reader knows about fonts: the registered faces, the live fonts, and the modes they are
// drawn in. One manager serves the process, from engine start-up to its end; fonts that are still held then stay safe
// to release and answer 0.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "graphics/fonts/font.h"

class LVContainer;
class String32List;
enum LanguageSupport : uint8_t;

class LVFontManager {
public:
    LVFontManager() = default;
    virtual ~LVFontManager() = default;
    LVFontManager(const LVFontManager&) = delete;
    LVFontManager& operator=(const LVFontManager&) = delete;

    // Relative font file names are looked for in the directory. False when no font can ever be loaded.
    virtual bool initWithDataDir(const String8& /*directory*/) { return true; }

    // -- fonts to use -------------------------------------------------------------------------------------------------

    // The font that suits best, made or shared; empty when there is none at all. `typefaces` is a list as in
    // stylesheets. A documentId lets the fonts of that document take part; withBias prefers the reader's chosen
    // typeface.
    virtual FontRef findOrCreateFont(int size, int weight, bool italic, GenericFontFamily family,
                                     const String8& typefaces, int features = 0, int documentId = -1,
                                     bool withBias = false) = 0;
    virtual void collectGarbage() = 0; // drops the fonts that nobody holds
    virtual void flushGlyphCache() {}

    // -- registering --------------------------------------------------------------------------------------------------
    // False when the file is refused, or offers a face like one that was registered before.

    virtual bool addFontFileCached(const String8& /*fileName*/) { return false; }
    // A file named by a document's stylesheet, and a file in the document's container.
    virtual bool RegisterExternalFont(int /*documentId*/, const String32& /*path*/, const String8& /*face*/,
                                      bool /*bold*/, bool /*italic*/)
    {
        return false;
    }
    virtual bool RegisterDocumentFont(int /*documentId*/, LVContainer* /*container*/, const String32& /*path*/,
                                      const String8& /*face*/, bool /*bold*/, bool /*italic*/)
    {
        return false;
    }
    // Offers a registered face under another name, to one document.
    virtual bool registerAlias(const String8& /*alias*/, const String8& /*face*/, int /*documentId*/, bool /*bold*/,
                               bool /*italic*/)
    {
        return false;
    }
    virtual void dropDocumentFonts(int /*documentId*/) {}
    // False when no face has that name.
    virtual bool setTypefaceBias(const String8& /*typeface*/, int /*bias*/, bool /*clearOthers*/) { return false; }

    // The file that remembers what was read from the font files. It is set before they are registered and written
    // after.
    virtual void setMetadataCacheDir(const String8& /*filePath*/) {}
    virtual bool syncMetadataCache() { return true; }
    virtual int metadataCacheHits() const { return 0; }

    // -- what there is ------------------------------------------------------------------------------------------------
    // Names and files are the system's, sorted, each once.

    virtual int registeredFontCount() const { return 0; }
    virtual void typefaceNameList(String32List& /*names*/) const {}
    virtual void fontFileList(String32List& /*files*/) const {}
    virtual std::vector<int> availableWeights(const String8& /*typeface*/) const { return {}; }
    virtual uint32_t fontListHash(int /*documentId*/) const { return 0; } // changes with the fallback faces
    virtual LanguageSupport checkFontLangCompat(const String8& /*typeface*/, const String8& /*languageTag*/)
    {
        return LanguageSupport(0);
    }
    // The first registered typeface of a list as in stylesheets, else one of the generic family.
    String8 resolveFamilyList(const String8& typefaces, GenericFontFamily family);

    // -- fallback faces, asked in their order for characters that a font lacks ----------------------------------------

    // Names parted by ";", 32 at most; unknown ones are left out. False when nothing changed or none is left.
    virtual bool setFallbackFaceList(const String8& /*names*/) { return false; }
    virtual String8 fallbackFaceListText() const { return {}; }
    virtual int fallbackFaceCount() const { return 0; }
    virtual String8 fallbackFaceAt(int /*index*/) const { return {}; }
    virtual FontRef fallbackFontForSize(int /*index*/, int /*size*/) { return {}; }
    virtual FontRef fallbackFontForStyle(int /*index*/, int /*size*/, int /*weight*/, bool /*italic*/,
                                         int /*features*/ = 0)
    {
        return {};
    }

    // -- modes of all fonts; a change reaches the live ones -----------------------------------------------------------

    AntialiasMode antialiasMode() const { return _antialiasMode; }
    virtual void changeAntialiasMode(AntialiasMode mode);
    KerningMode kerningMode() const { return _kerningMode; }
    virtual void changeKerningMode(KerningMode mode);
    ShapingMode shapingMode() const { return _shapingMode; }
    virtual void changeShapingMode(ShapingMode mode);
    HintingMode hintingMode() const { return _hintingMode; }
    virtual void changeHintingMode(HintingMode mode);

    // -- gamma of the glyphs' grays, one for the process --------------------------------------------------------------

    std::span<const double> gammaLevels() const;
    int gammaIndex() const;
    double gammaValue() const;
    void changeGammaIndex(int index);    // the nearest one that exists
    void changeGammaValue(double value); // the nearest level

protected:
    // Stores a mode and drops what was drawn in the old one.
    template <class Mode>
    void replaceMode(Mode& mode, Mode newMode);

    AntialiasMode _antialiasMode = AntialiasAll;
    KerningMode _kerningMode = KerningOff;
    ShapingMode _shapingMode = ShapingSimple;
    HintingMode _hintingMode = HintingAutomatic;
};

extern constinit LVFontManager* globalFontManager;

// True when there is a manager that can load fonts, whether or not this call made it.
bool createGlobalFontManager(const String8& fontDirectory);
bool destroyGlobalFontManager();
