/*
 * Keeps texts as UTF-8, joined in pieces of up to 1024 texts, and finds their indexes again
 * through chained hash buckets. Adding a text encodes it, hashes it once and uses that hash both
 * for the lookup and, when nothing is found, for the append. An append stores the bytes first and
 * then brings the index up to date, by recording one item or by rebuilding the whole. Unpacking a
 * block goes straight to the append, without a lookup. Hashes aren't stored, so a rebuild computes
 * them again from the texts.
 */
#include "core/text/indexed_list.h"

#include <array>
#include <functional>

#include "core/pack_buffer.h"
#include "core/text/char_buffers.h"
#include "core/text/string_convert.h"

namespace {

constexpr int kNone = -1;
constexpr size_t kTextsPerPiece = 1024;

// At least twice as many buckets as items, in powers of two.
int wantedBuckets(int itemCount)
{
    // 16 items get 32 buckets, 17 get 64 and 33 get 128. The result is at least twice the item
    // count, so a rebuild that append asks for really changes the size.
    int buckets = 32;
    while (buckets < itemCount)
        buckets *= 2;
    return itemCount <= 16 ? 32 : buckets * 2;
}

size_t hashOf(std::string_view utf8)
{
    return std::hash<std::string_view>()(utf8);
}

// A text as UTF-8. All attributes of a book come by here, and most are short: those take no memory.
class Utf8Key {
public:
    explicit Utf8Key(const Char32* text)
    {
        constexpr size_t kLongestSequence = 4;
        char* out = _short.data();
        const char* const end = out + _short.size() - kLongestSequence;
        const Char32* next = text;
        // Stops when fewer than four bytes are free, so no sequence can run over the end. 253
        // ASCII characters still fit; with a 254th the whole text is encoded anew on the heap. The
        // text is read at once and must not be null.
        for (; *next && out <= end; ++next) {
            if (*next < 0x80)
                *out++ = char(*next);
            else
                out = encodeUtf8Units(next, 1, out);
        }
        _view = {_short.data(), size_t(out - _short.data())};
        if (*next) {
            _long = chars32ToUtf8(text, cstrLength32(text));
            _view = {_long.data(), size_t(_long.length())};
        }
    }
    // The view may point into the object's own array, so a copy would look into the original.
    Utf8Key(const Utf8Key&) = delete;

    operator std::string_view() const { return _view; }

private:
    std::array<char, 256> _short;
    String8 _long;
    std::string_view _view;
};

} // namespace

String32IndexedList::String32IndexedList(int bucketCount) : _firstInBucket(size_t(bucketCount), kNone) {}

String32 String32IndexedList::operator[](int index) const
{
    const std::string_view utf8 = utf8At(index);
    return utf8ToString32N(utf8.data(), int(utf8.size()));
}

std::string_view String32IndexedList::utf8At(int index) const
{
    const size_t item = size_t(index);
    // Ends count from the start of the piece: item 1024 begins at 0 in the second piece, item 1025
    // at _ends[1024].
    const uint32_t start = item % kTextsPerPiece == 0 ? 0 : _ends[item - 1];
    return std::string_view(_pieces[item / kTextsPerPiece]).substr(start, _ends[item] - start);
}

int String32IndexedList::add(const Char32* text)
{
    const Utf8Key utf8(text);
    const size_t hash = hashOf(utf8);
    const int present = findUtf8(utf8, hash);
    return present != kNone ? present : append(utf8, hash);
}

int String32IndexedList::append(std::string_view utf8, size_t hash)
{
    // The last piece is full, or there is none yet. A full piece gets no more texts, so its spare
    // room can go.
    if (_ends.size() % kTextsPerPiece == 0) {
        if (!_pieces.empty())
            _pieces.back().shrink_to_fit();
        _pieces.emplace_back();
    }
    _pieces.back() += utf8;
    _ends.push_back(uint32_t(_pieces.back().size()));

    const int item = count() - 1;
    // The new text already counts here, so a rebuild records it too. Recording it once more would
    // push a second link and shift all later ones.
    if (bucketCount() < count() * 2)
        resizeIndex(wantedBuckets(count()));
    else
        record(item, hash);
    return item;
}

int String32IndexedList::find(const Char32* text) const
{
    const Utf8Key utf8(text);
    return findUtf8(utf8, hashOf(utf8));
}

int String32IndexedList::findUtf8(std::string_view utf8, size_t hash) const
{
    // Without buckets the modulo below would divide by zero.
    if (_firstInBucket.empty())
        return kNone;
    int item = _firstInBucket[hash % _firstInBucket.size()];
    while (item != kNone && utf8At(item) != utf8)
        item = _nextInBucket[size_t(item)];
    return item;
}

void String32IndexedList::clear()
{
    _pieces.clear();
    _ends.clear();
    _firstInBucket.clear();
    _nextInBucket.clear();
}

void String32IndexedList::resizeIndex(int bucketCount)
{
    if (bucketCount != this->bucketCount())
        rebuildIndex(bucketCount);
}

void String32IndexedList::rebuildIndex(int bucketCount)
{
    _firstInBucket.assign(size_t(bucketCount), kNone);
    _nextInBucket.clear();
    if (bucketCount > 0) {
        for (int item = 0; item < count(); ++item)
            record(item, hashOf(utf8At(item)));
    }
}

// Items are recorded in their order, so the chain links grow with the list.
void String32IndexedList::record(int item, size_t hash)
{
    int& first = _firstInBucket[hash % _firstInBucket.size()];
    // The link lands at position `item` only because items come in order without gaps. New items
    // go to the front: with 3 and then 7 in one bucket, the bucket leads to 7, 7 to 3, and 3 to
    // -1.
    _nextInBucket.push_back(first);
    first = item;
}

void String32IndexedList::packRangeInto(PackBuffer& buffer, int first, int end) const
{
    const int start = buffer.position();
    buffer.putMagic("STRS").putInt32(end - first);
    for (int item = first; item < end; ++item)
        buffer.putText(utf8At(item));
    buffer.putCrc(buffer.position() - start);
}

bool String32IndexedList::unpackFrom(PackBuffer& buffer)
{
    if (buffer.hasError())
        return false;
    const int start = buffer.position();
    int32_t itemCount = 0;
    if (!buffer.checkMagic("STRS"))
        return false;
    buffer.getInt32(itemCount);
    constexpr int kMinItemSize = 2; // its length
    if (itemCount > (buffer.size() - buffer.position()) / kMinItemSize)
        buffer.setError(); // a growable buffer would give empty items without end
    for (int32_t i = 0; i < itemCount && !buffer.hasError(); ++i) {
        const std::string_view utf8 = buffer.getText();
        // A text whose reading failed isn't added, but those before it stay in the list even when
        // the result is false.
        if (!buffer.hasError())
            append(utf8, hashOf(utf8));
    }
    return buffer.checkCrc(buffer.position() - start);
}
