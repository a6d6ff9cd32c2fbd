// Remembers in a property file what was read from each font file, so that at the next start unchanged files are
// registered without being opened. The file describes the fonts of the last run; whatever is wrong with it only means
// that the font files are read again.
#pragma once

#include <map>
#include <vector>

#include "core/properties/properties.h"
#include "graphics/fonts/font_definition.h"

class FontMetadataCache {
public:
    // Begins a run with what the file holds from the last one. An empty path switches the cache off. The schema names
    // the version of the format and of the library that read the fonts; another one makes the old content void.
    void load(const String8& path, const String8& schema);
    bool isEnabled() const { return !_path.isEmpty(); }

    // The faces of a file whose stamp is the same as then.
    bool lookup(const String8& fileName, const String8& stamp, std::vector<FontDefinition>& faces);
    void store(const String8& fileName, const String8& stamp, const std::vector<FontDefinition>& faces);

    [[nodiscard]] bool save(); // writes only what changed

    int hits() const { return _hits; }

private:
    String8 _path;
    PropsHandle _old;
    PropsHandle _new;
    std::map<String8, int> _oldEntries; // the number of each file's entry in _old
    int _storedEntries = 0;
    int _hits = 0;
};

// Changes whenever the file does; empty when it is no regular file.
String8 fontFileStamp(const String8& path);
