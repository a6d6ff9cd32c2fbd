/*
 * Exercises a sorted store of named texts: typed reading and writing, correction of invalid
 * values, prefix views, set operations, the line-based file format and the packed binary form.
 * Most tests fill a store from a list, act on it and compare a one-line dump, which checks order
 * along with content. Views share the entries of the store behind them, so changes on either side
 * show on the other. The file tests go through memory streams and compare exact bytes.
 */
#include "core/properties/properties.h"

#include <gtest/gtest.h>

#include "core/pack_buffer.h"
#include "core/text/string_convert.h"
#include "stream/stream_tools.h"
#include "support/faulty_device.h"

namespace {

using Entries = std::vector<std::pair<const char*, const char*>>;

// Entries are put one after another, so a name listed twice keeps its last value.
PropsHandle propsOf(const Entries& entries)
{
    PropsHandle props = createEmptyProps();
    for (const auto& [name, value] : entries)
        props->putCharsText(name, value);
    return props;
}

// Follows the index order of the store and ends each entry with a space, which is why the expected
// texts end in one too.
std::string dump(const PropsHandle& props)
{
    std::string text;
    for (int i = 0; i < props->entryCount(); ++i)
        text += std::string(props->nameAt(i)) + "=" + string32ToUtf8(props->valueAt(i)).data() + " ";
    return text;
}

// The fallback "(none)" tells an absent name from one stored with an empty value.
std::string textOf(const PropsHandle& props, const char* name)
{
    return string32ToUtf8(props->textOr(name, "(none)")).data();
}

// Writing leaves the stream position behind the last byte, so it must go back to 0 before the
// bytes are read. The checks are EXPECT, since the ASSERT macros cannot be used in a function that
// returns a value.
std::string written(const PropsHandle& props)
{
    const LVStreamRef stream = LVMemoryStreamFor(nullptr, 0, false, OpenReadWrite);
    EXPECT_TRUE(props->writeToStream(stream.get()));
    std::string bytes(stream->GetLength(), 0);
    stream->MoveTo(0);
    EXPECT_EQ(bytes.size(), stream->ReadFully(bytes.data(), uint32_t(bytes.size())));
    return bytes;
}

// The length is passed explicitly, so a zero byte inside the text reaches the reader too.
bool readInto(const PropsHandle& props, const std::string& bytes)
{
    return props->readFromStream(LVMemoryStreamFromArray(bytes.data(), uint32_t(bytes.size())).get());
}

} // namespace

TEST(Properties, AreSortedByName)
{
    // Names compare as signed bytes: "ä" starts with 0xC3, which is negative and comes before
    // ASCII, and 'B' (66) comes before 'a' (97). The second "a" replaces the value 2 with 6.
    const PropsHandle props = propsOf({{"b", "1"}, {"a", "2"}, {"ä", "3"}, {"B", "4"}, {"a ", "5"}, {"a", "6"}});
    EXPECT_EQ("ä=3 B=4 a=6 a =5 b=1 ", dump(props));
}

TEST(Properties, ReadOnlyTextsOfTheirType)
{
    // A text that does not fit the type as a whole yields the caller's default. Blanks around a
    // number are accepted, and 12345678901 is too large for 32 bits but fine for 64. A rectangle
    // may lack its closing brace, yet a blank before a comma spoils it.
    const PropsHandle props = propsOf({{"text", "42x"},
                                       {"number", " 42 "},
                                       {"hex", "0x1F"},
                                       {"large", "12345678901"},
                                       {"yes", "YES"},
                                       {"True", "True"},
                                       {"colour", "0xFfA0"},
                                       {"bad colour", "#12g"},
                                       {"rect", "{ 1, -2, 3, 4"},
                                       {"bad rect", "{1 ,2,3,4}"},
                                       {"point", "{5,6}"}});
    EXPECT_EQ(7, props->intOr("text", 7));
    EXPECT_EQ(42, props->intOr("number", 7));
    EXPECT_EQ(31, props->intOr("hex", 7));
    EXPECT_EQ(7, props->intOr("large", 7));
    EXPECT_EQ(12345678901, props->int64Or("large", 7));
    EXPECT_TRUE(props->boolOr("yes", false));
    EXPECT_FALSE(props->boolOr("True", false));
    EXPECT_EQ(0xFFA0u, props->colorOr("colour", 1));
    EXPECT_EQ(1u, props->colorOr("bad colour", 1));
    EXPECT_EQ((Rect{1, -2, 3, 4}), props->rectOr("rect", Rect()));
    EXPECT_EQ((Rect{9, 9, 9, 9}), props->rectOr("bad rect", Rect{9, 9, 9, 9}));
    EXPECT_EQ((Point{5, 6}), props->pointOr("point", Point()));
}

TEST(Properties, WriteTheTextsThatFilesHold)
{
    // Hex numbers are written as their 32-bit pattern in capitals, so -1 becomes 0xFFFFFFFF.
    // Colours use small letters, with six digits when the top byte is zero and eight otherwise.
    const PropsHandle props = createEmptyProps();
    props->putInt("int", -12);
    props->putHex("hex", -1);
    props->putBool("bool", true);
    props->putColor("green", 0x00FF00);
    props->putColor("glass", 0x80FFFFFF);
    props->putRect("rect", Rect{1, 2, 3, 4});
    props->putPoint("point", Point{-1, 0});
    EXPECT_EQ("bool=1 glass=#80ffffff green=#00ff00 hex=0xFFFFFFFF int=-12 point={-1,0} rect={1,2,3,4} ", dump(props));
}

TEST(Properties, KeepValuesValid)
{
    // The index 5 lies past the three sizes and selects the last one, 30, as the default. The list
    // of modes ends at its null, and its first text is the default.
    const int sizes[] = {10, 20, 30};
    const Char8* const modes[] = {"page", "scroll", nullptr};
    struct {
        const char* stored; // null: absent
        const char* clamped;
        const char* size;
        const char* mode;
    } const cases[] = {
        {nullptr, "12", "30", "page"}, {"5", "10", "30", "page"},  {"15", "15", "30", "page"},
        {"20", "20", "20", "page"},    {"99", "20", "30", "page"}, {"scroll", "12", "30", "scroll"},
    };
    for (const auto& c : cases) {
        const PropsHandle props = createEmptyProps();
        // For a null the loop stores nothing, so the three corrections also have to fill in absent
        // names.
        for (const char* name : {"clamped", "size", "mode"}) {
            if (c.stored)
                props->putCharsText(name, c.stored);
        }
        // A number outside the range moves to the nearer bound, 5 to 10 and 99 to 20, while an
        // absent value or one that is no number becomes 12.
        props->clampInt("clamped", 10, 20, 12);
        props->restrictToInts("size", sizes, 3, 5);
        props->restrictToTexts("mode", modes);
        EXPECT_EQ(c.clamped, textOf(props, "clamped"));
        EXPECT_EQ(c.size, textOf(props, "size"));
        EXPECT_EQ(c.mode, textOf(props, "mode"));
    }
}

TEST(PropertyView, ShowsAndChangesTheNamesBehindItsPrefix)
{
    // The view cuts its prefix off the names, so "window." itself appears with an empty name.
    // "windows" lacks the dot and stays outside.
    const PropsHandle props = propsOf({{"font", "0"}, {"window.a", "1"}, {"window.", "2"}, {"windows", "3"}});
    const PropsHandle view = props->subAccessor("window.");
    EXPECT_EQ("=2 a=1 ", dump(view));

    // Writing through the view adds the prefix, and an entry put into the store shows in the view
    // at once. A view of a view joins both prefixes.
    view->putInt("status.clock", 5);
    props->putInt("window.b", 6);
    EXPECT_EQ("=2 a=1 b=6 status.clock=5 ", dump(view));
    EXPECT_EQ("clock=5 ", dump(view->subAccessor("status.")));
    EXPECT_EQ("=2 a=1 b=6 status.clock=5 ", dump(view->cloneAll()));
    EXPECT_TRUE(view->contains("b"));
    EXPECT_FALSE(view->contains("font"));

    // Such a name sorts outside the view, but must not be stored twice.
    view->putInt("é", 1);
    view->putInt("é", 2);
    EXPECT_EQ("2", textOf(props, "window.é"));
    // The seven are font, windows and five names that begin with "window."; a second "window.é"
    // would make eight.
    EXPECT_EQ(7, props->entryCount());

    // This clears just the range that the view shows. "window.é" sorts before "window." because
    // its next byte is negative, so it survives.
    view->removeAll();
    EXPECT_EQ("font=0 window.é=2 windows=3 ", dump(props));
}

TEST(Properties, AssigningAStoreToItselfKeepsIt)
{
    // The source may be the target itself or a view of it. Clearing the target before reading the
    // source would lose the entries in both calls. Assigning from the view stores "p.b" under its
    // short name "b".
    const PropsHandle props = propsOf({{"a", "1"}, {"p.b", "2"}});
    props->assignFrom(props);
    EXPECT_EQ("a=1 p.b=2 ", dump(props));
    props->assignFrom(props->subAccessor("p."));
    EXPECT_EQ("b=2 ", dump(props));
}

TEST(PropertySets, CompareTwoStores)
{
    // Difference and intersection go by name alone: "c" is in both stores, so it is missing from
    // the first and present in the second despite its two values. Where values differ, union and
    // intersection keep that of the first store. The changed entries are those of the second store
    // that are new or different, so the lost "a" is not reported.
    const PropsHandle a = propsOf({{"a", "1"}, {"b", "1"}, {"c", "1"}});
    const PropsHandle b = propsOf({{"b", "1"}, {"c", "2"}, {"d", "2"}});
    EXPECT_EQ("a=1 ", dump(propsDifference(a, b)));
    EXPECT_EQ("a=1 b=1 c=1 d=2 ", dump(propsUnion(a, b)));
    EXPECT_EQ("b=1 c=1 ", dump(propsIntersection(a, b)));
    EXPECT_EQ("c=2 d=2 ", dump(propsChangedEntries(a, b)));
    EXPECT_EQ(0, propsChangedEntries(a, a)->entryCount());
}

TEST(PropertyFiles, AreWrittenAsLines)
{
    // CR, LF and backslash are escaped to keep each value on one line, while a tab and a further
    // '=' are written as they are. A view writes its names with the prefix, unlike its dump.
    const PropsHandle props = propsOf({{"view.b", "a\r\n\\b\tc"}, {"view.a", "é=1"}, {"c", ""}});
    EXPECT_EQ("\xEF\xBB\xBF"
              "c=\r\nview.a=é=1\r\nview.b=a\\r\\n\\\\b\tc\r\n",
              written(props));
    EXPECT_EQ("\xEF\xBB\xBFview.a=é=1\r\nview.b=a\\r\\n\\\\b\tc\r\n", written(props->subAccessor("view.")));

    // Reading merges into the store: "kept" stays, and the empty value in the file replaces the 2
    // of "c".
    const PropsHandle back = propsOf({{"kept", "1"}, {"c", "2"}});
    EXPECT_TRUE(readInto(back, written(props)));
    EXPECT_EQ("c= kept=1 view.a=é=1 view.b=a\r\n\\b\tc ", dump(back));
}

TEST(PropertyFiles, ChangingOneValueLeavesEveryOtherByte)
{
    // The lines are already in name order, so an unchanged store can reproduce them exactly. The
    // values carry blanks at their ends, escapes, a further '=' and characters outside ASCII,
    // which must all survive.
    const std::string before = "\xEF\xBB\xBF"
                               "css= \tbody { a: \"b\" }\\n\\r\\\\\r\n"
                               "doc.last=/mnt/Книги/Война и мир 😀=1.fb2\r\n"
                               "font.face=Noto Serif \r\n"
                               "font.size=24\r\n"
                               "window.title=\r\n";
    const PropsHandle props = createEmptyProps();
    ASSERT_TRUE(readInto(props, before));
    EXPECT_EQ(before, written(props));

    props->putInt("font.size", 26);
    std::string after(before);
    after.replace(after.find("24"), 2, "26");
    EXPECT_EQ(after, written(props));
}

TEST(PropertyFiles, AreReadAsTheyCome)
{
    // Lines end at LF with an optional CR before it, so a lone CR stays inside the value. Blanks
    // around names and values are kept. Lines without a name or without '=' are skipped, but '#'
    // starts an ordinary name. A backslash before an unknown character is dropped, as is one at
    // the end. A zero byte ends the reading, so "d=3" is lost; the length 13 carries the text past
    // that zero.
    const std::pair<std::string, const char*> cases[] = {
        {"a=1\r\n\r\n\n b =2 ", " b =2  a=1 "},
        {"a=1\rb=2", "a=1\rb=2 "},
        {"=1\nplain\n#c=3\r\n", "#c=3 "},
        {"a=1\\x\\=\\", "a=1x= "},
        {std::string("a=1\nb=2\0c\nd=3", 13), "a=1 b=2 "},
        {"\xEF\xBB\xBF", ""},
        {"a=1\na=2", "a=2 "},
    };
    for (const auto& [bytes, entries] : cases) {
        const PropsHandle props = createEmptyProps();
        EXPECT_TRUE(readInto(props, bytes)) << bytes;
        EXPECT_EQ(entries, dump(props)) << bytes;
    }
    // A lone byte order mark above is a valid file without entries, but no bytes at all count as a
    // failure.
    const PropsHandle props = propsOf({{"a", "1"}});
    EXPECT_FALSE(props->readFromStream(nullptr));
    EXPECT_FALSE(readInto(props, ""));
    EXPECT_FALSE(props->writeToStream(LVMemoryStreamFromArray(String8("x")).get()));
}

// Half of the settings would later be saved in the place of all.
TEST(PropertyFiles, AreReadWholeOrNotAtAll)
{
    // Handing out at most four bytes per read makes the reader ask repeatedly, so it already holds
    // whole entries when the failure comes.
    class BadCard : public FaultyDevice {
    public:
        using FaultyDevice::FaultyDevice;
        StreamOpenMode GetOpenMode() const override { return OpenRead; }
        StreamStatus ReadData(void* target, uint32_t count, uint32_t* countRead) override
        {
            return FaultyDevice::ReadData(target, std::min(count, 4u), countRead);
        }
    };
    // The reference keeps the device alive to the end of the test, while the raw pointer gives
    // access to the fields that steer its faults.
    auto* card = new BadCard("a=1\nb=2\nc=3\n");
    const LVStreamRef file(card);
    // Bytes 8 to 11 are the third line, "c=3\n". The first two lines arrive intact, yet neither
    // may be stored.
    card->unreadableStart = 8;
    card->unreadableEnd = 12;
    const PropsHandle props = createEmptyProps();
    EXPECT_FALSE(props->readFromStream(card));
    EXPECT_EQ(0, props->entryCount());

    // An end before the start leaves no unreadable bytes. The failed attempt may have moved the
    // position, so it is set back before the second try.
    card->unreadableEnd = 0;
    card->MoveTo(0);
    EXPECT_TRUE(props->readFromStream(card));
    EXPECT_EQ("a=1 b=2 c=3 ", dump(props));
}

TEST(PackedProperties, ComeBackWhole)
{
    // The position after packing is the packed size. Unpacking replaces the old content, so "old"
    // must be gone, whereas reading a file merges.
    const PropsHandle props = propsOf({{"doc.title", "Война и мир"}, {"empty", ""}});
    PackBuffer buffer(0, true);
    props->packInto(buffer);
    const int size = buffer.position();

    const PropsHandle back = propsOf({{"old", "1"}});
    buffer.rewind();
    EXPECT_TRUE(back->unpackFrom(buffer));
    EXPECT_EQ(dump(props), dump(back));

    // Each round takes a fresh copy and flips one bit of a single byte. Unpacking has to refuse
    // the damage wherever it lies, be it in a length, a text or elsewhere.
    for (int i = 0; i < size; ++i) {
        std::vector<uint8_t> bytes(buffer.data(), buffer.data() + size);
        bytes[size_t(i)] ^= 0x10;
        PackBuffer damaged(bytes.data(), size);
        EXPECT_FALSE(back->unpackFrom(damaged)) << i;
    }
}
