// The articles of a dictd dictionary, one after another in a plain or a dictzip file; its index tells where each lies.
#pragma once

#include <optional>

#include "app/dictionary/dict_index.h"
#include "app/dictionary/dictzip_reader.h"

class TinyDictDataFile {
public:
    static std::optional<TinyDictDataFile> open(const LVStreamRef& file); // nothing for a gzip file that is no dictzip

    std::optional<String8> readArticle(const TinyDictEntry& entry); // as it is stored; nothing when it can't be read

private:
    LVStreamRef _file;
    std::unique_ptr<DictZipReader> _packed; // null for a plain file
};
