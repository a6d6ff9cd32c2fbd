// A book's stylesheets as they come out of the parser. Every chapter of a book names the same few files, so the last
// ones are kept by the document's DocStyleSheet and are neither read nor parsed again.
#pragma once

#include <algorithm>
#include <memory>
#include <vector>

#include "core/text/string_classes.h"
#include "style/css/css_conditions.h"
#include "style/css/style_rule_set.h"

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
        _files.push_back({path, environment, sheet});
        _selectorCount += sheet.rules->size();
        while (_files.size() > 1 && (_selectorCount > kMaxSelectors || _files.size() > kMaxFiles)) {
            _selectorCount -= _files.front().sheet.rules->size();
            _files.erase(_files.begin());
        }
    }

private:
    static constexpr size_t kMaxFiles = 1024;
    static constexpr size_t kMaxSelectors = 1 << 15; // in all files together, unless the last has more

    struct File {
        String32 path;
        CssEnvironment environment;
        ParsedStyleSheet sheet;
    };

    std::vector<File> _files;  // the one used last comes last
    size_t _selectorCount = 0; // in all of them
};
