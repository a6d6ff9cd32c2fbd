// DeviceDictionary: the dictionaries of the device's library, of which one is open at a time.
// The library has one open dictionary and one cursor for the whole process, so there must be only one of these.
#pragma once

#include <optional>
#include <vector>

#include "device/dictionary/article.h"

class DeviceDictionary {
public:
    struct Result {
        String32 word; // what was looked up last: another than was asked for when a reference was followed
        DictionaryEntry entry;
        bool isNearestOnly = false; // the dictionary lacks the word, and the entry stands near its place
    };

    DeviceDictionary();
    ~DeviceDictionary();
    DeviceDictionary(const DeviceDictionary&) = delete;
    DeviceDictionary& operator=(const DeviceDictionary&) = delete;

    const std::vector<String32>& installedNames() const { return _names; }
    bool open(const String32& name); // after a failure none is open
    bool isOpen() const { return !_openName.isEmpty(); }
    const String32& openName() const { return _openName; }

    std::optional<Result> lookUp(const String32& word) const;
    Result followReferences(Result result) const;

    // The neighbours of an entry, the nearest first; fewer at the dictionary's ends.
    std::vector<DictionaryEntry> entriesAfter(const DictionaryEntry& entry, int count) const;
    std::vector<DictionaryEntry> entriesBefore(const DictionaryEntry& entry, int count) const;

private:
    void close();

    std::vector<String32> _names;
    String32 _openName;
};
