// A dictd dictionary: the input is its index up to the first 0 byte, and its data file behind that.
#include "app/dictionary/dict_data.h"
#include "harness.h"

int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    constexpr size_t kArticlesToRead = 64;
    const size_t indexSize = size_t(std::find(data, data + size, 0) - data);
    const size_t dataStart = std::min(indexSize + 1, size);
    const LVStreamRef indexFile = inputStream(data, indexSize);
    const LVStreamRef dataFile = inputStream(data + dataStart, size - dataStart);
    if (!indexFile || !dataFile)
        return 0;

    const TinyDictIndexFile index(indexFile);
    std::optional<TinyDictDataFile> articles = TinyDictDataFile::open(dataFile);
    const std::vector<TinyDictEntry> entries = index.find("", false);
    for (size_t i = 0; articles && i < std::min(entries.size(), kArticlesToRead); ++i) {
        index.find(entries[i].word, true);
        articles->readArticle(entries[i]);
    }
    return 0;
}
