/*
 * Finds the method that breaks the words of a language. A tag is looked up in the list of
 * dictionaries, and the kind of the entry decides between the shared built-in methods and
 * patterns, which are loaded on first use and then kept by id. setupDictionaries has to come
 * first, since without a list each lookup ends at the method that breaks nothing. It and
 * addDictionary also make TextLanguageManager forget its methods, which were chosen from the list
 * as it was before.
 */
#include "style/language/hyphenation_manager.h"

#include <map>

#include "core/log.h"
#include "core/text/string_convert.h"
#include "style/language/hyph_dictionary.h"
#include "style/language/tex_hyph.h"
#include "style/language/text_language.h"

namespace {

constexpr int kLargestMinimum = 10;

// Where dictionaries are known to go by a full tag only.
struct UsualVariety {
    const Char32* language;
    const Char32* tag;
};
constexpr UsualVariety kUsualVarieties[] = {{U"en", U"en-US"}, {U"ru", U"ru-RU"}};

std::unique_ptr<HyphDictionaryList> dictionaries;
std::unique_ptr<HyphDataLoader> dataLoader;
// Owns the methods behind the pointers that getMethodForDictionary hands out for files, so nothing
// but shutdown() clears it.
std::map<String32, std::unique_ptr<TexHyph>> methodCache; // by dictionary id

bool setMinimum(int& minimum, int letters)
{
    // A value out of range leaves the old setting in place.
    if (letters < 0 || letters > kLargestMinimum)
        return false;
    minimum = letters;
    return true;
}

std::unique_ptr<TexHyph> loadPatterns(const String32& id)
{
    auto method = std::make_unique<TexHyph>(id);
    const LVStreamRef stream = dataLoader->openDictionaryStream(id);
    if (!stream || !method->load(stream)) {
        ZRLog::writeError("Cannot open hyphenation dictionary %s", string32ToUtf8(id).data());
        return nullptr;
    }
    // The method is still used without them; the size given is that of the longest one.
    if (method->maxOverflowSize() > 0)
        ZRLog::writeWarn("%s: some hyphenation patterns were too long and have been ignored: increase "
                         "MAX_PATTERN_SIZE from %d to %d\n",
                         string32ToUtf8(id).data(), MAX_PATTERN_SIZE, method->maxOverflowSize());
    return method;
}

// A failure is not remembered: the next request tries the file again.
HyphMethod* patternMethod(const String32& id)
{
    // Adds an empty entry for a new id, which a failed load leaves empty. noHyph() is returned but
    // not stored, or the file would not be tried again.
    std::unique_ptr<TexHyph>& method = methodCache[id];
    if (!method)
        method = loadPatterns(id);
    return method ? method.get() : &HyphenationManager::noHyph();
}

} // namespace

bool HyphenationManager::setupDictionaries(const String32& directory, bool clear)
{
    if (!dictionaries)
        dictionaries = std::make_unique<HyphDictionaryList>();
    // A loader given earlier through setDataLoader stays.
    if (!dataLoader)
        dataLoader = std::make_unique<HyphDataLoaderFromFile>();

    const bool opened = dictionaries->open(directory, clear);
    TextLanguageManager::forgetHyphMethods();
    if (!opened || !dictionaries->activate(kDefaultHyphDictionaryId))
        dictionaries->activate(kHyphIdAlgorithm);
    return opened;
}

void HyphenationManager::shutdown()
{
    // Goes before the cache, because the configurations may still point to methods in it.
    TextLanguageManager::clearConfigs();
    methodCache.clear();
    dictionaries.reset();
    dataLoader.reset();
}

HyphDictionaryList* HyphenationManager::dictionaryList()
{
    return dictionaries.get();
}

const HyphDictionary* HyphenationManager::findDictionary(const String32& id)
{
    return dictionaries ? dictionaries->findById(id) : nullptr;
}

bool HyphenationManager::addDictionary(const HyphDictionary& dictionary)
{
    if (!dictionaries || !dictionaries->add(dictionary))
        return false;
    TextLanguageManager::forgetHyphMethods();
    return true;
}

void HyphenationManager::setDataLoader(std::unique_ptr<HyphDataLoader> loader)
{
    dataLoader = std::move(loader);
}

bool HyphenationManager::setLeftMinimum(int letters)
{
    return setMinimum(_leftMinimum, letters);
}

bool HyphenationManager::setRightMinimum(int letters)
{
    return setMinimum(_rightMinimum, letters);
}

bool HyphenationManager::hyphenateMainLanguage(const Char32* text, int length, const uint16_t* widths,
                                               CharFlagsRef flags, uint16_t hyphenWidth, uint16_t maxWidth)
{
    return TextLanguageManager::getMainHyphMethod()->markHyphenationPoints(text, length, widths, flags, hyphenWidth,
                                                                           maxWidth);
}

HyphMethod* HyphenationManager::getMethodForDictionary(const String32& id)
{
    // loadPatterns uses dataLoader without a check, so a missing loader is caught here.
    const HyphDictionary* dictionary = dataLoader ? findDictionary(id) : nullptr;
    if (!dictionary || dictionary->kind == HyphDictionary::Kind::none)
        return &noHyph();
    if (dictionary->isFile())
        return patternMethod(id);
    return dictionary->kind == HyphDictionary::Kind::algorithm ? &algoHyph() : &softHyphensHyph();
}

HyphMethod* HyphenationManager::getMethodForLanguage(const String32& tag)
{
    HyphMethod* method = findMethodForLanguage(tag);
    // Applies to the bare language only: "en" tries "en-US", while "en-GB" has already tried "en"
    // in the first lookup. A dictionary that is listed but fails to load gives noHyph() rather
    // than null, so it ends the search too.
    for (const UsualVariety& variety : kUsualVarieties) {
        if (!method && tag == variety.language)
            method = findMethodForLanguage(variety.tag);
    }
    return method ? method : &noHyph();
}

HyphMethod* HyphenationManager::findMethodForLanguage(const String32& tag)
{
    if (!dictionaries)
        return nullptr;
    const HyphDictionary* dictionary = dictionaries->findByLanguage(tag);
    // For "de-AT" the dash is at 2 and "de" is tried. A dash at 0 would leave an empty language.
    if (const int dash = tag.findChar('-'); !dictionary && dash > 0)
        dictionary = dictionaries->findByLanguage(tag.substr(0, dash));
    return dictionary ? getMethodForDictionary(dictionary->id) : nullptr;
}

HyphMethod& HyphenationManager::noHyph()
{
    // Made on first use and not part of the cache, so pointers to it stay good after shutdown().
    static NoHyph method;
    return method;
}

HyphMethod& HyphenationManager::softHyphensHyph()
{
    static SoftHyphensHyph method;
    return method;
}

HyphMethod& HyphenationManager::algoHyph()
{
    static AlgoHyph method;
    return method;
}
