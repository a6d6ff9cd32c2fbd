/*
 * Finds the entries of a word while keeping only a sample of the index in memory. The constructor
 * reads the index once, stores the position of every 16th line, and learns which order the lines
 * are in. A search picks a sample by its key and reads on from there until the keys have passed
 * the one looked for. Samples, entries and the word must all be compared by keyOf, whose result
 * depends on the order found.
 */
#include "app/dictionary/dict_index.h"

#include <algorithm>
#include <array>

#include "core/log.h"

namespace {

constexpr int kSampleStep = 16;
constexpr size_t kLongestLine = 1023;
constexpr size_t kMostFound = 5000; // more than anybody looks through, and a damaged index may repeat a word for ever

bool parseEntry(std::string_view line, TinyDictEntry& entry)
{
    const size_t firstTab = line.find('\t');
    const size_t secondTab = firstTab == line.npos ? line.npos : line.find('\t', firstTab + 1);
    if (secondTab == line.npos)
        return false;
    entry.word = line.substr(0, firstTab);
    entry.articleOffset = decodeBase64Number(line.substr(firstTab + 1, secondTab - firstTab - 1));
    entry.articleSize = decodeBase64Number(line.substr(secondTab + 1));
    return entry.articleOffset >= 0 && entry.articleSize >= 0;
}

// A byte of a letter beyond ASCII counts as it is.
std::string printedOrderKey(std::string_view word)
{
    // "Dr. No-1" becomes "dr no1": the full stop and the hyphen are dropped, the blank stays.
    std::string key;
    for (const char c : word) {
        if (c >= 'A' && c <= 'Z')
            key += char(c - 'A' + 'a');
        else if ((c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == ' ' || uint8_t(c) >= 0x80)
            key += c;
    }
    return key;
}

// Reads entry after entry, from the start of a line on.
class EntryReader {
public:
    EntryReader(LVStream& file, uint32_t position) : _file(file), _position(position) {}

    uint32_t position() const { return _position; }

    bool next(TinyDictEntry& entry)
    {
        // With more than the longest line unread, a line within the limit is never cut by the end
        // of the buffer.
        if (_unread.size() <= kLongestLine)
            refill();
        // Without a newline find gives npos, the largest value, so the limit applies. At the end
        // of the file the line is empty, and having no tabs it makes parseEntry return false.
        const std::string_view line = _unread.substr(0, std::min(_unread.find('\n'), kLongestLine));
        const size_t used = std::min(line.size() + 1, _unread.size());
        _unread.remove_prefix(used);
        _position += uint32_t(used);
        return parseEntry(line, entry);
    }

private:
    void refill()
    {
        if (_hasRest)
            return;
        // The position is that of the first unread byte, so what was left in the buffer is read
        // again together with what follows it. Moving there each time also makes the reader
        // independent of where others left the file.
        const bool isThere = _file.MoveTo(_position) == _position;
        _unread = {_buffer.data(), isThere ? _file.ReadFully(_buffer.data(), uint32_t(_buffer.size())) : 0};
        // A failed move or a short read counts as the end of the file, and nothing more is read.
        _hasRest = _unread.size() < _buffer.size();
    }

    LVStream& _file;
    uint32_t _position;
    std::array<char, 16 * 1024> _buffer;
    std::string_view _unread;
    bool _hasRest = false; // the buffer reaches the end of the file
};

} // namespace

int decodeBase64Number(std::string_view digits)
{
    constexpr std::string_view kDigits = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    int64_t number = 0;
    for (const char digit : digits) {
        const size_t value = kDigits.find(digit);
        if (value == kDigits.npos)
            return -1;
        number = number * 64 + int64_t(value);
        // Tested after each digit, so the number never outgrows 64 bits, however long the text.
        // "BA" gives 1 * 64 + 0 = 64, and an empty text gives 0.
        if (number > INT32_MAX)
            return -1;
    }
    return int(number);
}

TinyDictIndexFile::TinyDictIndexFile(const LVStreamRef& file) : _file(file)
{
    EntryReader reader(*file, 0);
    TinyDictEntry entry;
    std::string lastKey;
    // The position is taken before the next entry is read, so it is where that entry's line
    // starts.
    for (uint32_t position = 0; reader.next(entry); position = reader.position(), ++_count) {
        if (_count % kSampleStep == 0)
            _samples.push_back({entry.word, position});
        if (_isPrintedOrder) {
            std::string key = printedOrderKey(entry.word);
            // A single key below the one before it rules out the printed order for good, and the
            // keys are no longer built.
            _isPrintedOrder = lastKey <= key;
            lastKey = std::move(key);
        }
    }
    // Until here the samples hold the plain words, because the order is certain only after the
    // last line.
    for (Sample& sample : _samples)
        sample.key = keyOf(sample.key);
    ZRLog::writeDebug("%d words read from index", _count);
}

std::string TinyDictIndexFile::keyOf(std::string_view word) const
{
    return _isPrintedOrder ? printedOrderKey(word) : std::string(word);
}

std::vector<TinyDictEntry> TinyDictIndexFile::find(std::string_view word, bool exact) const
{
    const std::string key = keyOf(word);
    // In printed order "?!" has an empty key, and every entry would begin with that. An empty word
    // is let through and does match them all when exact is false.
    if (key.empty() && !word.empty())
        return {}; // no letter to look for

    // From the last sample before the word: one that equals it may have entries of the same word in front of it.
    const auto notBefore = std::ranges::lower_bound(_samples, key, {}, &Sample::key);
    // With the samples "ant", "dog", "dog" and the key "dog", reading starts at "ant".
    EntryReader reader(*_file, notBefore == _samples.begin() ? 0 : std::prev(notBefore)->linePosition);

    std::vector<TinyDictEntry> found;
    for (TinyDictEntry entry; found.size() < kMostFound && reader.next(entry);) {
        const std::string itsKey = keyOf(entry.word);
        // The match is tested before the order, since "dogma" is above "dog" and yet begins with
        // it. Smaller keys are passed over.
        if (exact ? itsKey == key : itsKey.starts_with(key))
            found.push_back(entry);
        else if (itsKey > key)
            break;
    }
    return found;
}
