// The dictd dictionaries that the reader has copied onto the device, as opposed to those that the device comes with.
#pragma once

#include "app/dictionary/tiny_dictionary.h"

class ZRDictionary {
public:
    virtual ~ZRDictionary() = default;

    virtual bool isEmpty() const = 0;
    // What there is to say about a word, also when that is nothing, as the content of an FB2 body. Both are UTF-8.
    virtual String8 translate(const String8& word) = 0;
};

// Gives the word's own articles from every dictionary of a folder, and then those of longer words that begin with it.
class ZRTinyDict : public ZRDictionary {
public:
    explicit ZRTinyDict(const String32& folder);

    bool isEmpty() const override { return _dictionaries.empty(); }
    String8 translate(const String8& word) override;

private:
    String8 articlesOf(const String32& word); // empty when no dictionary has any

    TinyDictionaryList _dictionaries;
};

// Opened by the first look-up, and released when the book's window closes.
extern LVRef<ZRDictionary> localDictionary;
ZRDictionary& openLocalDictionary();

// Books write "don’t" where most dictionaries have "don't".
String32 withPlainApostrophes(String32 word);
