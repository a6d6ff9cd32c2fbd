// A ".mo" catalogue, in the byte order of its magic number:
//   0 magic 0x950412DE   4 revision   8 number of texts N   12 offset of the messages' table   16 of the translations'
// A table has N pairs of length and offset; the text stands there in the file, followed by a NUL.

#include <algorithm>
#include <vector>

#include "core/log.h"
#include "core/text/char_buffers.h"
#include "core/translation/translator.h"
#include "stream/cached_stream.h"
#include "stream/open_path.h"

namespace {

constexpr uint32_t kMagic = 0x950412DE;
constexpr uint32_t kMostTexts = 10000;
constexpr uint32_t kLongestText = 16383;
constexpr int kBufferSize = 64 * 1024; // a catalogue is read in thousands of small steps

struct TextPlace {
    uint32_t length;
    uint32_t offset;
};

// Call readMagic first and once: it finds the byte order by which readNumber turns the numbers
// that follow. One object must read both tables, because they draw on the same _textRoom.
class MoFile {
public:
    explicit MoFile(const LVStreamRef& stream) : _stream(stream), _textRoom(stream->GetLength()) {}

    bool readMagic()
    {
        uint32_t magic = 0;
        if (!_stream->ReadU32(magic))
            return false;
        // A catalogue of the other byte order gives 0xDE120495 here, and from then on readNumber
        // swaps what it reads.
        _isSwapped = magic == __builtin_bswap32(kMagic);
        return magic == kMagic || _isSwapped;
    }

    bool readNumber(uint32_t& number)
    {
        if (!_stream->ReadU32(number))
            return false;
        if (_isSwapped)
            number = __builtin_bswap32(number);
        return true;
    }

    // The whole table is read before the first text, since readText moves the stream away from it.
    // The places are allocated before anything is read, so the caller has to limit the count. On
    // failure the vector may be left partly filled.
    bool readTexts(uint32_t tableOffset, uint32_t count, std::vector<String8>& texts)
    {
        std::vector<TextPlace> places(count);
        if (_stream->MoveTo(tableOffset) != tableOffset)
            return false;
        for (TextPlace& place : places) {
            if (!readNumber(place.length) || !readNumber(place.offset))
                return false;
        }
        texts.resize(count);
        for (uint32_t i = 0; i < count; ++i) {
            if (!readText(places[i], texts[i]))
                return false;
        }
        return true;
    }

private:
    bool readText(const TextPlace& place, String8& text)
    {
        // The sum needs 64 bits: offset 0xFFFFFFF0 and length 0x20 would wrap to 0x10 in 32 and
        // pass the check below. An end equal to the file's length is refused too, as the NUL must
        // still lie within the file.
        const uint64_t end = uint64_t(place.offset) + place.length; // where the NUL stands
        if (place.length > kLongestText || place.offset == 0 || end >= _stream->GetLength())
            return false;
        if (place.length > _textRoom)
            return false;
        // In a file of 1000 bytes, texts of 600 and 300 leave room for 100, so a further one of
        // 200 is refused. This bounds the memory taken when many entries name the same place.
        _textRoom -= place.length;
        if (place.length == 0)
            return true;
        text.resize(int(place.length), 0);
        return _stream->MoveTo(place.offset) == place.offset &&
               _stream->ReadFully(text.mutableData(), place.length) == place.length;
    }

    LVStreamRef _stream;
    uint32_t _textRoom; // all texts together are no longer than the file, unless the tables name one many times
    bool _isSwapped = false;
};

} // namespace

bool ZRMoFileTranslator::openMoFile(const char* utf8Path)
{
    const LVStreamRef stream = LVWrapCachedStream(LVOpenPathStreamUtf8(utf8Path, OpenRead), kBufferSize);
    if (!stream) {
        ZRLog::writeError("ZRMoFileTranslator::openMoFile() - Cannot open .mo file");
        return false;
    }
    MoFile file(stream);
    if (!file.readMagic()) {
        ZRLog::writeError("Magic number doesn't match for MO file");
        return false;
    }
    // The four numbers follow the magic without a gap, so they are read in this order without
    // moving. The revision is read only to get past it.
    uint32_t revision, count, messagesOffset, translationsOffset;
    if (!file.readNumber(revision) || !file.readNumber(count) || !file.readNumber(messagesOffset) ||
        !file.readNumber(translationsOffset)) {
        ZRLog::writeError("Error reading MO file");
        return false;
    }
    std::vector<String8> messages, translations;
    // The count is checked before readTexts allocates by it. Entries are added only after both
    // tables have been read, so a damaged catalogue adds none.
    if (count < 1 || count > kMostTexts || !file.readTexts(messagesOffset, count, messages) ||
        !file.readTexts(translationsOffset, count, translations)) {
        ZRLog::writeError("%s: the tables of the catalogue's %u texts are damaged", utf8Path, unsigned(count));
        return false;
    }
    for (uint32_t i = 0; i < count; ++i)
        addEntry(messages[i], translations[i]);
    sortEntries();
    return true;
}

void ZRMoFileTranslator::addEntry(const String8& message, const String8& translation)
{
    _entries.add(Entry{message, translation});
}

void ZRMoFileTranslator::sortEntries()
{
    // Being stable, the sort keeps equal messages in the order of the file, and lookup finds the
    // first of them.
    std::stable_sort(_entries.begin(), _entries.end(),
                     [](const Entry& a, const Entry& b) { return a.message < b.message; });
}

// A binary search, so sortEntries must have run after the last addEntry. The result points into
// the entry or is the argument itself, and lives no longer than either. An entry with an empty
// translation gives an empty text, not the message.
const char* ZRMoFileTranslator::lookup(const char* message) const
{
    const Entry* found =
        std::lower_bound(_entries.begin(), _entries.end(), message, [](const Entry& entry, const char* sought) {
            return cstrCompare8(entry.message.data(), sought) < 0;
        });
    return found != _entries.end() && found->message == message ? found->translation.data() : message;
}
