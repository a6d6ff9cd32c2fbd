// What typography must know of a language: how its words break, which marks quote, how far punctuation may hang.
// TextLanguageManager holds the reader's settings and one TextLanguageConfig for every language tag that was met.
#pragma once

#include <string_view>

#include "style/language/hyph_method.h"

class ldomNode;

// True for "de" and "de-AT" with the name "de".
bool langTagMatches(std::u32string_view tag, std::u32string_view name);

class TextLanguageConfig {
public:
    explicit TextLanguageConfig(const String32& tag);

    const String32& tag() const { return _tag; }
    bool isCjk() const { return _isCjk; } // Chinese or Japanese

    // The language's method, unless the reader's settings put another in its place.
    HyphMethod& hyphMethodInEffect() const;
    // Its dictionary is loaded by the first call. A language without one has the English patterns.
    HyphMethod& hyphMethod() const;

    // With `update` the mark opens or closes a level, and every second level has the secondary marks. A word joiner
    // ties each mark to the text it encloses.
    const String32& getOpeningQuote(bool update);
    const String32& getClosingQuote(bool update);
    bool hasQuotesOf(const TextLanguageConfig& other) const;

    static constexpr int maxHangingPercent() { return 70; }
    // How much of the width of text[index] may stand in the margin when it begins a line, or ends it.
    int hangingPercentFor(bool lineEnd, bool& notPunctuation, const Char32* text, int index, int charsAfter) const;

private:
    friend class TextLanguageManager;

    struct QuotePair {
        String32 open;
        String32 close;

        bool operator==(const QuotePair&) const = default;
    };

    String32 _tag;
    String32 _lowerCaseTag;
    mutable HyphMethod* _hyphMethod = nullptr;
    QuotePair _primaryQuotes;
    QuotePair _secondaryQuotes;
    int _quoteNesting = 0;
    bool _isCjk = false;
};

class TextLanguageManager {
public:
    // Never null; a configuration lives until clearConfigs(). While embedded languages are off, all are the main one.
    static TextLanguageConfig* getMainConfig();
    static TextLanguageConfig* getConfigForLang(const String32& tag);
    static TextLanguageConfig* getConfigForNode(const ldomNode* node); // by the nearest "lang" attribute
    static int langNodeIndexFor(const ldomNode* node); // the data index of the element that has it; 0 for none
    static HyphMethod* getMainHyphMethod();

    static const String32& mainLanguage();
    static void setMainLanguage(const String32& tag);
    static bool areEmbeddedLanguagesEnabled(); // the "lang" attributes of books count
    static void setEmbeddedLanguagesEnabled(bool enabled);
    static bool isHyphenationEnabled();
    static void setHyphenationEnabled(bool enabled);
    static bool isSoftHyphensOnly();
    static void setSoftHyphensOnly(bool only);
    static bool isAlgorithmForced();
    static void setAlgorithmForced(bool forced);
    // Sets all of the above so that this dictionary hyphenates everything.
    static void applyHyphenationDictionary(const String32& id);
    static uint32_t settingsHash();

    static void resetQuoteNesting(); // before the styles of a document are computed
    static void forgetHyphMethods(); // the list of dictionaries has changed
    static void clearConfigs();
};
