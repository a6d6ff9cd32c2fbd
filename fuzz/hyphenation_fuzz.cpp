// A hyphenation dictionary of either kind; the end of the input is also the word that every method must break.
#include <numeric>
#include <vector>

#include "harness.h"
#include "style/language/hyphenation_manager.h"
#include "style/language/tex_hyph.h"

namespace {

constexpr size_t kMaxWordBytes = 3000;

void hyphenate(HyphMethod& method, const String32& word)
{
    const std::vector<Char32> text(word.begin(), word.end()); // nothing may be read behind its end
    std::vector<uint16_t> widths(text.size());
    std::iota(widths.begin(), widths.end(), 1);
    std::vector<uint8_t> flags(text.size());
    method.markHyphenationPoints(text.data(), int(text.size()), widths.data(), flags.data(), 1, UINT16_MAX);
}

} // namespace

int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    const std::string ending(data + size - std::min(size, kMaxWordBytes), data + size);
    const String32 word(ending.c_str());
    HyphenationManager::setHonourSoftHyphens(size % 2 == 0);

    TexHyph patterns(U"input");
    if (patterns.load(inputStream(data, size)))
        hyphenate(patterns, word);
    hyphenate(HyphenationManager::algoHyph(), word);
    return 0;
}
