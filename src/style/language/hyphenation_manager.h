// HyphenationManager: the hyphenation of the process: the list of dictionaries, the methods loaded from them, and the
// reader's settings for all methods. A method that it hands out lives until shutdown().
#pragma once

#include <memory>

#include "style/language/hyph_method.h"

class HyphDataLoader;
class HyphDictionaryList;
struct HyphDictionary;

class HyphenationManager {
public:
    // Lists the directory's dictionaries and activates the default one, or else the algorithm. False when there is no
    // such directory.
    static bool setupDictionaries(const String32& directory, bool clear = true);
    static void shutdown();                                          // also ends every TextLanguageConfig
    static HyphDictionaryList* dictionaryList();                     // null before the set-up
    static const HyphDictionary* findDictionary(const String32& id); // null when it is not listed
    static bool addDictionary(const HyphDictionary& dictionary);     // false when its id is listed, or there is no list
    static void setDataLoader(std::unique_ptr<HyphDataLoader> loader);

    // The fewest letters before and after a break, up to 10; with 0 each method has its own. False for other values.
    static bool setLeftMinimum(int letters);
    static bool setRightMinimum(int letters);
    static int leftMinimum() { return _leftMinimum; }
    static int rightMinimum() { return _rightMinimum; }

    // A word that has soft hyphens is broken only there.
    static void setHonourSoftHyphens(bool trust) { _trustSoftHyphens = trust; }
    static bool trustSoftHyphens() { return _trustSoftHyphens; }

    // HyphMethod::markHyphenationPoints of the method for the main language.
    static bool hyphenateMainLanguage(const Char32* text, int length, const uint16_t* widths, CharFlagsRef flags,
                                      uint16_t hyphenWidth, uint16_t maxWidth);

    // Load the dictionary when it is asked for first. Never null: where there is none, the method breaks no word.
    static HyphMethod* getMethodForDictionary(const String32& id);
    static HyphMethod* getMethodForLanguage(const String32& tag);
    // By the whole tag, else by its language alone; null when no dictionary is listed for either.
    static HyphMethod* findMethodForLanguage(const String32& tag);

    static HyphMethod& noHyph();
    static HyphMethod& softHyphensHyph();
    static HyphMethod& algoHyph();

private:
    static inline int _leftMinimum = 0;
    static inline int _rightMinimum = 0;
    static inline bool _trustSoftHyphens = false;
};
