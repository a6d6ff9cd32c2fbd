/*
 * Goes through a folder, pairs an index file with the data file of the same name, and opens both
 * as one dictionary, leaving out the pairs that do not open.
 */
#include "app/dictionary/tiny_dictionary.h"

#include "core/files.h"
#include "core/paths.h"
#include "stream/open_path.h"

std::optional<TinyDictionary> TinyDictionary::open(const String32& indexPath, const String32& dataPath)
{
    const LVStreamRef indexFile = LVOpenPathStream(indexPath, OpenRead);
    const LVStreamRef dataFile = LVOpenPathStream(dataPath, OpenRead);
    std::optional<TinyDictDataFile> data = indexFile && dataFile ? TinyDictDataFile::open(dataFile) : std::nullopt;
    if (!data)
        return {};
    return TinyDictionary{LVPathNameWithoutExtension(indexPath), TinyDictIndexFile(indexFile), std::move(*data)};
}

TinyDictionaryList openDictionariesIn(const String32& path)
{
    constexpr size_t kMostDictionaries = 100; // each keeps two files open, and a program may have 1024 of them
    // The path may also name a file in the folder.
    String32 folder = LVIsExistingDirectory(path) ? path : LVPathDirectoryPart(path, true);
    LVPathAddTrailingDelimiter(folder);
    const LVContainerRef files = LVOpenDirectoryAt(folder);

    TinyDictionaryList dictionaries;
    // A folder that could not be opened gives an empty list. The limit counts opened dictionaries,
    // not files looked at.
    for (int i = 0; files && i < files->GetItemCount() && dictionaries.size() < kMostDictionaries; ++i) {
        const String32 index = folder + files->GetItemInfo(i)->GetItemName();
        if (!index.endsWithChars(U".index"))
            continue;
        // Cut at the last dot, so "en.ru.index" leads to "en.ru.dict", and to "en.ru.dict.dz" if
        // there is no such file.
        const String32 plain = index.substr(0, index.findLastChars(U".")) + U".dict";
        if (auto dictionary = TinyDictionary::open(index, LVIsExistingFile(plain) ? plain : plain + U".dz"))
            dictionaries.push_back(std::move(*dictionary));
    }
    return dictionaries;
}
