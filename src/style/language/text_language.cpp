/*
 * Keeps the reader's language settings and a map of one configuration per language tag, both
 * shared by the whole process. A lookup by tag or by node first decides whether the tag counts at
 * all, then finds the configuration or makes it, which settles its quotation marks at once but
 * leaves its hyphenation method until it is asked for. The settings are read at each call and not
 * copied into configurations, so a change takes effect without clearing anything. Pointers handed
 * out stay good while others are added, since the map does not move its entries.
 */
#include "style/language/text_language.h"

#include <map>

#include "core/log.h"
#include "core/text/char_classes.h"
#include "core/text/string_convert.h"
#include "dom/tree/node.h"
#include "graphics/fonts/language_tag.h"
#include "style/language/hyph_dictionary.h"
#include "style/language/hyphenation_manager.h"
#include "style/language/quote_marks.h"

namespace {

// Only a book that invents them names more; those then count as the main one.
constexpr size_t kMaxLanguages = 1000;

struct LanguageSettings {
    String32 mainLanguage = U"en";
    bool embeddedLanguages = false;
    bool hyphenation = true;
    bool softHyphensOnly = false;
    bool algorithmForced = false;
};

LanguageSettings settings;
std::map<String32, TextLanguageConfig> configs; // by their tags

// Takes two characters of one mark, in reading order, as a string of length 2 without a
// terminating zero.
String32 joined(Char32 first, Char32 second)
{
    const Char32 both[] = {first, second};
    return String32(both, 2);
}

// Books also write "ger", "German" and "en_US".
String32 standardTag(const String32& tag)
{
    // A tag that can't be parsed is kept as it stands, so that it still gets a configuration of
    // its own.
    const LanguageTag parsed(string32ToUtf8(tag));
    return parsed.valid ? utf8String8ToString32(parsed.toString()) : tag;
}

TextLanguageConfig* findOrMakeConfig(const String32& tag)
{
    // The search comes before the limit, so a tag that is already known keeps its own
    // configuration even when the map is full.
    if (const auto known = configs.find(tag); known != configs.end())
        return &known->second;
    const String32& served = configs.size() < kMaxLanguages ? tag : settings.mainLanguage;
    // With a full map the main language may still be added, which takes the map slightly past the
    // limit. An entry that exists is returned as it is, for try_emplace does not overwrite.
    return &configs.try_emplace(served, served).first->second;
}

// The node itself or the nearest one above it that names a language; null when only the main language counts.
const ldomNode* languageElementOf(const ldomNode* node)
{
    // With the books' languages off, no element is looked at, and callers fall back to the main
    // configuration.
    if (!settings.embeddedLanguages)
        return nullptr;
    for (; node; node = node->parentNode()) {
        // An empty attribute is passed over and the climb goes on. The first that is not empty
        // ends it, and if the top node has it, the main language counts instead.
        if (node->hasAttribute(AttributeId::lang) && !node->attributeValue(AttributeId::lang).isEmpty())
            return node->isTopNode() ? nullptr : node;
    }
    return nullptr;
}

} // namespace

bool langTagMatches(std::u32string_view tag, std::u32string_view name)
{
    // The character after the name must be a hyphen: "de-at" matches "de", but "deu" does not.
    // Case counts, so both should be in the same case.
    return tag.starts_with(name) && (tag.size() == name.size() || tag[name.size()] == '-');
}

TextLanguageConfig::TextLanguageConfig(const String32& tag) : _tag(tag), _lowerCaseTag(standardTag(tag))
{
    // Must come before the view is taken, as the view points into this string. The search for "#"
    // starts at 1, so that a tag beginning with it does not become empty. The string itself keeps
    // the suffix for the choice of a dictionary.
    _lowerCaseTag.toLowerCase();
    // What follows a "#" only tells several dictionaries of one language apart.
    const std::u32string_view language = _lowerCaseTag.view().substr(0, _lowerCaseTag.view().find('#', 1));
    _isCjk = langTagMatches(language, U"ja") || langTagMatches(language, U"zh");

    const QuoteMarks marks = quoteMarksOf(language);
    _primaryQuotes = {joined(marks.open, kWordJoiner), joined(kWordJoiner, marks.close)};
    _secondaryQuotes = {joined(marks.nestedOpen, kWordJoiner), joined(kWordJoiner, marks.nestedClose)};
}

HyphMethod& TextLanguageConfig::hyphMethodInEffect() const
{
    // The order ranks the settings: hyphenation off beats soft hyphens, and these beat the
    // algorithm. Only when none applies is hyphMethod() called, so an override loads no
    // dictionary.
    if (!settings.hyphenation)
        return HyphenationManager::noHyph();
    if (settings.softHyphensOnly)
        return HyphenationManager::softHyphensHyph();
    return settings.algorithmForced ? HyphenationManager::algoHyph() : hyphMethod();
}

HyphMethod& TextLanguageConfig::hyphMethod() const
{
    if (!_hyphMethod) {
        // The answer is kept, the English fallback too, so the search is not repeated until
        // forgetHyphMethods().
        _hyphMethod = HyphenationManager::getMethodForLanguage(_lowerCaseTag);
        if (_hyphMethod == &HyphenationManager::noHyph())
            _hyphMethod = HyphenationManager::getMethodForDictionary(kDefaultHyphDictionaryId);
    }
    return *_hyphMethod;
}

const String32& TextLanguageConfig::getOpeningQuote(bool update)
{
    // The count goes up before the test: levels 1 and 3 get the primary marks, level 2 the
    // secondary. Without an update the count stays and the primary mark is returned.
    const bool isNested = update && ++_quoteNesting % 2 == 0;
    return (isNested ? _secondaryQuotes : _primaryQuotes).open;
}

const String32& TextLanguageConfig::getClosingQuote(bool update)
{
    // The test sees the count before it goes down, so a mark closes with the pair that opened it:
    // at level 2 the secondary one, then at level 1 the primary.
    const bool isNested = update && _quoteNesting-- % 2 == 0;
    return (isNested ? _secondaryQuotes : _primaryQuotes).close;
}

bool TextLanguageConfig::hasQuotesOf(const TextLanguageConfig& other) const
{
    return _primaryQuotes == other._primaryQuotes && _secondaryQuotes == other._secondaryQuotes;
}

TextLanguageConfig* TextLanguageManager::getMainConfig()
{
    return findOrMakeConfig(settings.mainLanguage);
}

TextLanguageConfig* TextLanguageManager::getConfigForLang(const String32& tag)
{
    return settings.embeddedLanguages ? findOrMakeConfig(tag) : getMainConfig();
}

TextLanguageConfig* TextLanguageManager::getConfigForNode(const ldomNode* node)
{
    const ldomNode* element = languageElementOf(node);
    return element ? findOrMakeConfig(element->attributeValue(AttributeId::lang)) : getMainConfig();
}

int TextLanguageManager::langNodeIndexFor(const ldomNode* node)
{
    const ldomNode* element = languageElementOf(node);
    return element ? int(element->dataIndex()) : 0;
}

HyphMethod* TextLanguageManager::getMainHyphMethod()
{
    return &getMainConfig()->hyphMethodInEffect();
}

const String32& TextLanguageManager::mainLanguage()
{
    return settings.mainLanguage;
}

void TextLanguageManager::setMainLanguage(const String32& tag)
{
    // Configurations made before remain, and a pointer from getMainConfig() still means the former
    // language. It has to be asked for again.
    settings.mainLanguage = tag;
}

bool TextLanguageManager::areEmbeddedLanguagesEnabled()
{
    return settings.embeddedLanguages;
}

void TextLanguageManager::setEmbeddedLanguagesEnabled(bool enabled)
{
    settings.embeddedLanguages = enabled;
}

bool TextLanguageManager::isHyphenationEnabled()
{
    return settings.hyphenation;
}

void TextLanguageManager::setHyphenationEnabled(bool enabled)
{
    settings.hyphenation = enabled;
}

bool TextLanguageManager::isSoftHyphensOnly()
{
    return settings.softHyphensOnly;
}

void TextLanguageManager::setSoftHyphensOnly(bool only)
{
    settings.softHyphensOnly = only;
}

bool TextLanguageManager::isAlgorithmForced()
{
    return settings.algorithmForced;
}

void TextLanguageManager::setAlgorithmForced(bool forced)
{
    settings.algorithmForced = forced;
}

void TextLanguageManager::applyHyphenationDictionary(const String32& id)
{
    // The books' languages are turned off so that every text falls to the main language, which
    // becomes the dictionary's. With an unknown id the flags are set all the same, but the main
    // language stays.
    settings.embeddedLanguages = false;
    settings.hyphenation = id != kHyphIdNone;
    settings.softHyphensOnly = id == kHyphIdSoftHyphens;
    settings.algorithmForced = id == kHyphIdAlgorithm;
    if (const HyphDictionary* dictionary = HyphenationManager::findDictionary(id))
        settings.mainLanguage = dictionary->language;
    else
        ZRLog::writeWarn("lang not found for hyphenation dict: %s\n", string32ToUtf8(id).data());
}

uint32_t TextLanguageManager::settingsHash()
{
    // Each flag moves the hash up by one bit: with the default settings the result is the
    // language's hash times 16, plus 1. Another order of the flags would give other hashes for the
    // same settings.
    uint32_t hash = settings.mainLanguage.hashCode();
    for (const bool flag :
         {settings.embeddedLanguages, settings.softHyphensOnly, settings.algorithmForced, settings.hyphenation})
        hash = hash * 2 + flag;
    return hash;
}

void TextLanguageManager::resetQuoteNesting()
{
    for (auto& [tag, config] : configs)
        config._quoteNesting = 0;
}

void TextLanguageManager::forgetHyphMethods()
{
    // The configurations themselves stay, with their addresses and quote levels; the next
    // hyphMethod() searches anew.
    for (auto& [tag, config] : configs)
        config._hyphMethod = nullptr;
}

void TextLanguageManager::clearConfigs()
{
    // Destroys the configurations, so no pointer or quote reference taken from them may be used
    // afterwards.
    configs.clear();
}
