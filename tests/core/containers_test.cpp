/*
 * Tests the reference-counting handles, the value array, the list that owns its objects and the
 * hash map. Tracked counts its living instances in a global, so a test can tell when an object was
 * deleted and whether one was left over. Tests that expect exact counts rely on the ones before
 * them having brought that global back to zero.
 */
#include <gtest/gtest.h>

#include "core/arrays.h"
#include "core/bucket_map.h"
#include "core/ref.h"

namespace {

int livingObjects = 0;

struct Tracked {
    explicit Tracked(int number = 0) : number(number) { ++livingObjects; }
    Tracked(const Tracked&) = delete;
    virtual ~Tracked() { --livingObjects; }
    int number;
};

struct CountedTracked : LVRefCounter, Tracked {};

// Carries its count in a member of its own instead of inheriting LVRefCounter. LVCountedRef has to
// work with both.
struct PlainRecord {
    int32_t refCount = 0;
    Tracked content;
};

// Takes each kind of handle through copying, clearing, assigning and moving. The object must
// outlive the first clear() and go with the last handle at the end of the block.
template <class Handle, class Object>
void expectSharing()
{
    {
        Handle first(new Object);
        Handle second(first);
        EXPECT_EQ(1, livingObjects);
        first.clear();
        EXPECT_TRUE(first.isNull());
        EXPECT_EQ(1, livingObjects);
        first = second;
        // An assignment to itself must not drop the last reference. The *& keeps compilers from
        // warning about it.
        first = *&first;
        Handle moved(std::move(second));
        EXPECT_EQ(first, moved);
    }
    EXPECT_EQ(0, livingObjects);
}

std::string numbersOf(const LVOwnedPtrList<Tracked>& list)
{
    std::string text;
    for (const Tracked* object : list)
        text += std::to_string(object->number) + ' ';
    return text;
}

int lastFatalCode = 0;

} // namespace

TEST(Handles, DeleteTheObjectWithTheLastOfThem)
{
    expectSharing<LVRef<Tracked>, Tracked>();
    expectSharing<LVCountedRef<CountedTracked>, CountedTracked>();
    expectSharing<LVCountedRef<PlainRecord>, PlainRecord>();
    expectSharing<LVGuardedRef<CountedTracked>, CountedTracked>();
}

TEST(Handles, EmptyOnesShareACellThatStays)
{
    // Other empty handles may exist already, so just the difference counts.
    const int32_t before = nullRefCell.count;
    {
        std::vector<LVRef<Tracked>> empty(1000);
        EXPECT_EQ(before + 1000, nullRefCell.count);
    }
    EXPECT_EQ(before, nullRefCell.count);
}

TEST(ValueArray, GrowsByHalf)
{
    LVValueArray<int> values;
    for (int i = 0; i < 9; ++i)
        values.add(i);
    EXPECT_EQ(20, values.capacity());
    LVValueArray<int> copy(values);
    copy[8] = 80;
    EXPECT_EQ(8, values[8]);
    // The second argument is a count: of nine values seven go, and the 80 from index 8 moves to
    // index 1.
    copy.removeRange(1, 7);
    EXPECT_EQ(2, copy.count());
    EXPECT_EQ(80, copy[1]);
}

TEST(OwnedPtrList, OwnsItsObjects)
{
    {
        LVOwnedPtrList<Tracked> list;
        for (int i = 0; i < 8; ++i)
            list.add(new Tracked(i));
        list.insert(2, new Tracked(20));
        EXPECT_EQ(20, list.capacity());
        // An index of -1 appends. The list is then 0 1 20 2 3 4 5 6 7 9, and removing index 0 puts
        // the 20 at index 1.
        list.insert(-1, new Tracked(9));
        list.remove(0);
        // take() hands the object over to the caller, while remove() deletes it.
        std::unique_ptr<Tracked> taken(list.take(1));
        EXPECT_EQ(20, taken->number);
        EXPECT_EQ("1 2 3 4 5 6 7 9 ", numbersOf(list));
        // Index 7 is the last one, so this drops nothing. The next call keeps indexes 0 to 2.
        list.dropAfter(7);
        list.dropAfter(2);
        EXPECT_EQ("1 2 3 ", numbersOf(list));
        // Three are in the list and one is held by taken.
        EXPECT_EQ(4, livingObjects);
    }
    EXPECT_EQ(0, livingObjects);
}

TEST(OwnedPtrList, AnIndexOutsideIsFatal)
{
    setFatalHandler([](int code, const char*) { lastFatalCode = code; });
    LVOwnedPtrList<Tracked> list;
    list.add(new Tracked);
    // The handler returns instead of ending the process, so the access goes on and must yield
    // null.
    EXPECT_EQ(nullptr, list[1]);
    EXPECT_EQ(-1, lastFatalCode);
    lastFatalCode = 0;
    list.remove(-1);
    EXPECT_EQ(-1, lastFatalCode);
    setFatalHandler(nullptr);
}

TEST(BucketMap, FindsWhatWasSet)
{
    LVBucketMap<int, int> map(2);
    for (int key = -500; key < 500; ++key)
        map.set(key, key * key);
    // Replaces the value of an existing key, so the count stays at 1000.
    map.set(3, 33);
    EXPECT_EQ(1000, map.count());
    EXPECT_EQ(1024, map.bucketCount());
    EXPECT_EQ(33, map.get(3));
    EXPECT_EQ(250000, map.get(-500));
    EXPECT_EQ(-1, map.get(500, -1));

    EXPECT_TRUE(map.remove(3));
    EXPECT_FALSE(map.remove(3));
    EXPECT_EQ(nullptr, map.find(3));
    int64_t sum = 0;
    map.forEach([&](int key, int) { sum += key; });
    // The keys -500 to 499 add up to -500, and the removed 3 is missing.
    EXPECT_EQ(-500 - 3, sum);

    LVBucketMap<int, int> copy(map);
    map.clear();
    EXPECT_EQ(0, map.count());
    EXPECT_EQ(16, copy.get(4));
}

TEST(BucketMap, TakesTexts)
{
    LVBucketMap<String32, String8> map;
    map.set(String32(U"Ключ"), String8("value"));
    EXPECT_STREQ("value", map.get(String32(U"Ключ")).data());
    EXPECT_TRUE(map.get(String32(U"ключ")).isEmpty());
}

TEST(ValueArray, AppendsItsOwnValuesAndGrowsInSteps)
{
    LVValueArray<int> array;
    array.add(7);
    // The source is the array's own storage, which may move when it grows. Six doublings make 64
    // out of one value.
    for (int i = 0; i < 6; ++i)
        array.append(array.data(), array.count());
    EXPECT_EQ(std::count(array.begin(), array.end(), 7), 64);

    int growths = 0;
    for (int i = 0; i < 1000; ++i) {
        const int capacity = array.capacity();
        array.append(array.data(), 3);
        growths += array.capacity() != capacity;
    }
    EXPECT_LT(growths, 20);
}
