// A book's stylesheets as they come out of the parser. Every chapter of a book names the same few files, so the last
// ones are kept by the document's DocStyleSheet and are neither read nor parsed again.
#pragma once

#include <algorithm>
#include <memory>
#include <vector>

#include "core/text/string_classes.h"
#include "style/css/css_conditions.h"

class StyleRuleSet;

struct ParsedStyleSheet {
    std::vector<String32> imports; // paths in the book's container
    std::shared_ptr<const StyleRuleSet> rules;
};

class ParsedStyleSheetFiles {
public:
    // Null when the file is not kept, or was parsed for other settings. Good until the next call.
    const ParsedStyleSheet* find(const String32& path, const CssEnvironment& environment)
    {
        const auto found = std::ranges::find_if(
            _files, [&](const File& file) { return file.path == path && file.environment == environment; });
        if (found == _files.end())
            return nullptr;
        std::rotate(found, found + 1, _files.end());
        return &_files.back().sheet;
    }

    void keep(const String32& path, const CssEnvironment& environment, const ParsedStyleSheet& sheet)
    {
        if (_files.size() == kMaxFiles)
            _files.erase(_files.begin());
        _files.push_back({path, environment, sheet});
    }

private:
    static constexpr size_t kMaxFiles = 16;

    struct File {
        String32 path;
        CssEnvironment environment;
        ParsedStyleSheet sheet;
    };

    std::vector<File> _files; // the one used last comes last
};
