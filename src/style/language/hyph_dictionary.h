// The ways to hyphenate that the reader can choose from: three built in, and the dictionary files of a directory.
// The process's list is HyphenationManager::dictionaryList(); the settings menu shows it in its order.
#pragma once

#include <memory>
#include <vector>

#include "core/text/string_classes.h"
#include "stream/stream.h"

struct HyphDictionary {
    enum class Kind { none, algorithm, softHyphens, palmDatabase, patternFile };

    Kind kind = Kind::none;
    String32 title;
    String32 id; // the file's name; the built-in ones have their id as language and path too
    String32 language;
    String32 filePath;

    bool isFile() const { return kind == Kind::palmDatabase || kind == Kind::patternFile; }
    uint32_t nameHash() const { return title.hashCode(); }
    bool activate() const; // for the main text, whose language it sets
};

// The built-in methods come first, then the files by their titles. An entry stays where it is until the list is
// cleared.
class HyphDictionaryList {
public:
    HyphDictionaryList() { addBuiltIns(); }

    // Adds the files of a directory, whose path ends with a delimiter. False when there is no such directory.
    bool open(const String32& directory, bool clear = true);
    bool add(HyphDictionary dictionary); // false when its id is listed already

    int count() const { return int(_entries.size()); }
    const HyphDictionary& operator[](int index) const { return *_entries[size_t(index)]; }
    const HyphDictionary* findById(const String32& id) const;
    const HyphDictionary* findByLanguage(const String32& tag) const; // whatever the case

    bool activate(const String32& id) const;             // false when it is not listed
    const HyphDictionary* getSelectedDictionary() const; // the one that hyphenates the main language

private:
    void addBuiltIns();

    std::vector<std::unique_ptr<HyphDictionary>> _entries;
};

// Where the bytes of dictionaries come from.
class HyphDataLoader {
public:
    virtual ~HyphDataLoader() = default;
    virtual LVStreamRef openDictionaryStream(const String32& id) = 0; // null when it can't be opened
};

class HyphDataLoaderFromFile : public HyphDataLoader {
public:
    LVStreamRef openDictionaryStream(const String32& id) override;
};
