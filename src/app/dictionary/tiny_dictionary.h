// One dictd dictionary: an index file and a data file of the same name, both kept open.
#pragma once

#include "app/dictionary/dict_data.h"

struct TinyDictionary {
    static std::optional<TinyDictionary> open(const String32& indexPath, const String32& dataPath);

    String32 name; // of its files
    TinyDictIndexFile index;
    TinyDictDataFile data;
};

using TinyDictionaryList = std::vector<TinyDictionary>;

// Every "NAME.index" of the folder that has a "NAME.dict" or a "NAME.dict.dz" beside it, and opens.
TinyDictionaryList openDictionariesIn(const String32& path);
