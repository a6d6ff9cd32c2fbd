/*
 * Guesses the language of a text by counting its small words. makeWordTable turns the word lists
 * into a map from each word to its languages, and guessLanguage gives a hit to all of these for
 * each such word in the text. The language with the most hits wins if they are enough, both in
 * number and in proportion to the length of the text. The lists and the text are cut up by the
 * same splitWords, so that their words agree.
 */
#include "style/language/language_guess.h"

#include <algorithm>
#include <array>
#include <string>
#include <unordered_map>

#include "core/text/char_case.h"
#include "core/text/char_classes.h"

namespace {

struct LanguageWords {
    const Char32* tag;
    std::u32string_view words;
};

// Those that have hyphenation patterns, and some that would else pass for one of them.
constexpr LanguageWords kLanguages[] = {
    {U"be", U"і не на што з ў да як ён яго гэта але быў па"},
    {U"bg", U"и да не на се е от за че си като беше той това"},
    {U"ca", U"de la i el que els les per amb és al dels aquest més va"},
    {U"cs", U"a se v na je že to s z do ve si jsem nebo když ale"},
    {U"da", U"og at i det er en til af ikke jeg som han de der på med for var hun den"},
    {U"de", U"und der die das ist nicht zu in den ein er sie es mit von ich"},
    {U"el", U"και το να η του της με την τον που ο δεν από είναι"},
    {U"en", U"the and of to a in is that was it he his i with for"},
    {U"es", U"de la que el y en los las por con su es como más lo"},
    {U"et", U"ja on ei et see ta oli ma kui aga oma või mis ning"},
    {U"fi", U"ja on ei että hän oli se en mutta kun joka niin mitä minä"},
    {U"fr", U"de la le et les des que il en un une dans est ne pas qui"},
    {U"hr", U"i je u se na da su za od ne nije što tko ili prije poslije gdje uvijek ovdje vrijeme čovjek čovjeka"},
    {U"hu", U"a az és hogy nem egy volt is meg de ez csak van azt"},
    {U"it", U"di e che la il non un in per una si è del le con"},
    {U"ja", U"のにはをたがでてとしれさいるも"},
    {U"ko", U"이는을의에가은를고다하지도로한"},
    {U"lt", U"ir kad į iš su buvo ne yra bet jis kaip tai ar o"},
    {U"lv", U"un ir ka no ar viņš bija par kas uz tas bet vai nav"},
    {U"nb", U"og at i det er en til av ikke jeg som han de på med for var hun den ble"},
    {U"nl", U"de het een van en in is dat niet ik te hij die met op"},
    {U"nn", U"og at i det er ein til av ikkje eg som han dei på med for var ho den vart"},
    {U"pl", U"i w się na nie z że do to jest jak ale po co"},
    {U"pt", U"de a que o e do da em um não uma os com se as dos no"},
    {U"ro", U"și de a în nu o că la se cu pe din un mai să"},
    {U"ru", U"и в не на что он с как я это но его по же"},
    {U"sk", U"a sa v na je že to s z do vo si som alebo keď ale"},
    {U"sl", U"in je v se na da so za ne ki bil pa ni kot po"},
    {U"sr", U"и је у се на да су за од не није што био али"},
    {U"sr-Latn", U"i je u se na da su za od ne nije što ko ili pre posle gde uvek ovde vreme čovek čoveka"},
    {U"sv", U"och att i det är en till av inte jag som han de på med för var hon den"},
    {U"tr", U"bir ve bu da de için ne o çok ama gibi değil olarak daha"},
    {U"uk", U"і не на що в він з я до як це його але та"},
    {U"zh", U"的一是不了在人有我他这个们来国会为对"},
    {U"zh-Hant", U"的一是不了在人有我他這個們來國會為對"},
};
// The index of a language serves as its row in kLanguages, its bit in the word table and its place
// among the hits.
constexpr size_t kLanguageCount = std::size(kLanguages);

constexpr int kLeastHits = 5;
// A text of 300 words needs at least 15 hits; below 100 words kLeastHits is the stricter limit.
constexpr int kMaxWordsPerHit = 20; // the words of the table make up a tenth to a third of a text

// Chinese and Japanese are written without spaces, and the small words of Korean are endings.
bool isWordOfItsOwn(Char32 c)
{
    // From the start of Hiragana to the last Hangul syllable, with the common Chinese characters
    // in between.
    return c >= 0x3040 && c <= 0xD7A3;
}

// Calls `visit` with each word.
template <class Visitor>
void splitWords(std::u32string_view text, Visitor visit)
{
    const auto endsWord = [](Char32 c) { return isWordBreakChar(c) || isWordOfItsOwn(c); };
    while (!text.empty()) {
        const bool isAlone = isWordOfItsOwn(text.front());
        // A word also ends before a character that stands alone, so Latin letters directly in
        // front of Japanese stay one word.
        const size_t length = isAlone ? 1 : size_t(std::ranges::find_if(text, endsWord) - text.begin());
        if (length > 0)
            visit(text.substr(0, length));
        // A break character at the front gives length 0. It is no word, but it must still go, or
        // the loop wouldn't end.
        text.remove_prefix(std::max<size_t>(length, 1));
    }
}

// To each word the languages that have it, as bits.
std::unordered_map<std::u32string_view, uint64_t> makeWordTable()
{
    static_assert(kLanguageCount <= 64);
    // The keys are views of the literals in kLanguages, which last as long as the program, so the
    // table may be returned.
    std::unordered_map<std::u32string_view, uint64_t> table;
    for (size_t i = 0; i < kLanguageCount; ++i)
        splitWords(kLanguages[i].words, [&](std::u32string_view word) { table[word] |= uint64_t(1) << i; });
    return table;
}

} // namespace

String32 guessLanguage(std::u32string_view text)
{
    // A copy, as lowerCaseChars32 works in place; the words of the table are in lower case.
    std::u32string lowerCase(text);
    lowerCaseChars32(lowerCase.data(), int(lowerCase.size()));

    const auto table = makeWordTable();
    std::array<int, kLanguageCount> hits{};
    int wordCount = 0;
    splitWords(lowerCase, [&](std::u32string_view word) {
        ++wordCount;
        const auto found = table.find(word);
        // A shared word counts for each of its languages: "og" gives a hit to da, nb and nn, "und"
        // only to de.
        for (size_t i = 0; found != table.end() && i < kLanguageCount; ++i)
            hits[i] += found->second >> i & 1;
    });
    // Of equal counts the first in the table wins: a Chinese text with only characters common to
    // both lists gives "zh", not "zh-Hant".
    const auto best = std::ranges::max_element(hits);
    if (*best < kLeastHits || *best * kMaxWordsPerHit < wordCount)
        return {};
    return kLanguages[best - hits.begin()].tag;
}
