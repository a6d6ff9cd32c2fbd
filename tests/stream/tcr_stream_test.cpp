/*
 * Builds small TCR files in memory and checks that the wrapping stream shows their unpacked text,
 * can be read from different places, refuses unsound files and limits the unpacked length. makeTcr
 * puts together a signature, a table of 256 phrases and the packed bytes, each of which stands for
 * one phrase. The expected text comes from phrase, so packing and checking share one rule.
 */
#include "stream/tcr_stream.h"

#include <gtest/gtest.h>

#include <string>

#include "core/book_budget.h"
#include "stream/open_path.h"
#include "stream/stream_tools.h"
#include "support/shared_files.h"

namespace {

// Phrase 0 is empty, phrase 255 the longest there is, the others are their own number and a dot.
std::string phrase(int number)
{
    if (number == 0)
        return "";
    return number == 255 ? std::string(255, '#') : std::to_string(number) + ".";
}

std::string makeTcr(const std::string& packed, int emptyPhrase = 0)
{
    std::string file = "!!8-Bit!!";
    for (int i = 0; i < 256; ++i) {
        const std::string text = i == emptyPhrase ? "" : phrase(i);
        // Each phrase follows a byte with its length; 255 is the largest that fits.
        file += char(text.size()) + text;
    }
    return file + packed;
}

LVStreamRef openTcr(const std::string& file)
{
    return LVWrapTcrStream(LVMemoryStreamFromArray(file.data(), uint32_t(file.size())));
}

TEST(TcrStream, ReadsAndFindsEveryPlaceOfTheText)
{
    std::string packed;
    std::string text;
    // 8193 is twice 4096 and one more. The first 4096 bytes run through all phrases, the next 4096
    // unpack to nothing, and the last one alone adds "7.", so finding it means getting past a
    // block without text.
    for (int i = 0; i < 8193; ++i) {
        const int number = i < 4096 ? i % 256 : i < 8192 ? 0 : 7; // the second of three blocks holds nothing
        packed += char(number);
        text += phrase(number);
    }
    const LVStreamRef book = openTcr(makeTcr(packed));
    ASSERT_TRUE(book);
    ASSERT_EQ(book->GetLength(), text.size());

    const auto length = uint32_t(text.size());
    std::string content(length, 0);
    uint32_t count = 0;
    EXPECT_EQ(book->ReadData(content.data(), length, &count), StreamOk);
    EXPECT_EQ(count, length);
    EXPECT_EQ(content, text);
    EXPECT_TRUE(book->AtEnd());
    EXPECT_EQ(book->ReadData(content.data(), 1, &count), StreamAtEnd);
    EXPECT_EQ(count, 0u);

    // The places jump back and forth between the end, the start and the middle, so that reading on
    // from the last place isn't enough.
    for (const uint32_t place : {length - 1, 5u, length - 3, 0u, length / 2, length / 3}) {
        ASSERT_EQ(book->MoveTo(place), place);
        ASSERT_EQ(book->GetByte(), text[place]) << place;
    }
    // The end can be reached by reading but not by moving there.
    EXPECT_EQ(book->MoveTo(length), kInvalidStreamPosition);
}

TEST(TcrStream, RefusesWhatIsNoSoundFile)
{
    // Ten packed bytes are accepted and nine are not. Below, an empty phrase 5 is refused although
    // an empty phrase 0 is fine, and 500 bytes end inside the phrase table.
    EXPECT_TRUE(openTcr(makeTcr(std::string(10, 'x'))));
    EXPECT_FALSE(openTcr(makeTcr(std::string(9, 'x'))));
    EXPECT_FALSE(openTcr(makeTcr(std::string(10, 'x'), 5)));
    EXPECT_FALSE(openTcr(makeTcr("").substr(0, 500)));
    EXPECT_FALSE(openTcr("!!8-Bit?!"));
    EXPECT_FALSE(LVWrapTcrStream(nullptr));
}

TEST(TcrStream, CutsOnlyWhatNoBookCanHold)
{
    // 200,000 phrases of 255 bytes make 51,000,000, which stays whole. 2,000,000 of them would
    // make 510,000,000 and are cut at the budget or less than 2,000,000 bytes beyond it.
    EXPECT_EQ(openTcr(makeTcr(std::string(200'000, '\xFF')))->GetLength(), 51'000'000u);
    const uint32_t length = openTcr(makeTcr(std::string(2'000'000, '\xFF')))->GetLength();
    EXPECT_GE(length, BookBudget::kBytes);
    EXPECT_LT(length, BookBudget::kBytes + 2'000'000);
}

TEST(TcrStream, ReadsARealBook)
{
    SKIP_WITHOUT_SHARED_FILES();
    const auto read = [](const char* name) {
        const LVStreamRef file = LVOpenPathStreamUtf8(sharedFile(name).c_str(), OpenRead);
        const LVStreamRef book = LVWrapTcrStream(file);
        // Falls back to the raw file if it isn't accepted as TCR; the searches and comparisons
        // below would then see packed bytes.
        const LVStreamRef source = book ? book : file;
        std::string text(source->GetLength(), 0);
        text.resize(source->ReadFully(text.data(), uint32_t(text.size())));
        return text;
    };
    const std::string whole = read("books/tcr/sherlock-holmes.tcr");
    EXPECT_NE(whole.find("Sherlock Holmes"), whole.npos);
    EXPECT_GT(whole.size(), 500000u);
    const std::string cut = read("books/damaged/cut.tcr");
    EXPECT_GT(cut.size(), 30000u);
    // A damaged file must give the true beginning of the text, without anything wrong at its end.
    EXPECT_EQ(cut, whole.substr(0, cut.size()));
}

} // namespace
