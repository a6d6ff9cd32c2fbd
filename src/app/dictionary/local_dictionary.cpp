/*
 * Looks a word up in the dictionaries of a folder and joins the articles into one FB2 text.
 * translate() lowers the case and asks the member articlesOf(), then asks again with plain
 * apostrophes if that found nothing. The member goes over the dictionaries twice, first for the
 * word's own entries and then for longer ones. For each dictionary the free articlesOf() reads the
 * entries, unwraps them and turns them into markup.
 */
#include "app/dictionary/local_dictionary.h"

#include <algorithm>
#include <span>

#include "app/dictionary/unwrapped_text.h"
#include "app/fb2_fragment.h"
#include "core/device_path.h"
#include "core/files.h"
#include "core/log.h"
#include "core/text/string_convert.h"
#include "core/translation/translator.h"

LVRef<ZRDictionary> localDictionary;

// Those of the device's own storage, or else those of its card.
ZRDictionary& openLocalDictionary()
{
    // The folder is chosen and its dictionaries are opened only while the reference is empty.
    // Files copied later are not seen until it has been released.
    if (!localDictionary) {
        const String32 internal = devicePath32("/mnt/ext1/system/share/zrq/dict");
        const String32 card = devicePath32("/mnt/ext2/system/share/zrq/dict");
        localDictionary = LVRef<ZRDictionary>(new ZRTinyDict(LVIsExistingDirectory(internal) ? internal : card));
    }
    return *localDictionary;
}

String32 withPlainApostrophes(String32 word)
{
    word.replaceChar(U'’', U'\'');
    return word;
}

namespace {

// Articles are plain text, where "<n>" stands for a noun, or markup in some dictionaries: that closes its tags.
String8 asMarkup(const String8& article)
{
    return article.findChars("</") >= 0 ? article : fb2Text(article);
}

// Of one dictionary. One letter finds megabytes of longer words in a large one, all to be laid out.
constexpr size_t kEnoughOfTheWord = 64 * 1024;
constexpr size_t kEnoughOfLongerWords = 16 * 1024;
constexpr size_t kLeastSize = 16; // even an article without text takes its time

// Empty without entries.
std::string articlesOf(TinyDictionary& dictionary, std::span<const TinyDictEntry> entries, size_t enoughBytes)
{
    std::vector<std::string> articles;
    size_t size = 0;
    for (const TinyDictEntry& entry : entries) {
        // Checked before an entry is read, so the first article gets in whatever its size, and the
        // last one may pass the limit. As an article counts for at least 16 bytes, a limit of
        // 16384 lets through 1025 at most.
        if (size > enoughBytes)
            break;
        articles.emplace_back(
            dictionary.data.readArticle(entry).value_or(translateUiText("[cannot read article]")).view());
        size += std::max(articles.back().size(), kLeastSize);
    }

    std::string text;
    const int wrapWidth = findWrapWidth(articles);
    for (const std::string& article : articles) {
        text += text.empty() ? "" : "<hr/>";
        text += "<code style=\"text-align: left; text-indent: 0; font-size: 22\">";
        text += asMarkup(unwrapped(article, wrapWidth).c_str()).view();
        text += "</code>";
    }
    // Fewer articles than entries means that the limit cut the list, and the ellipsis tells the
    // reader so.
    return articles.size() < entries.size() ? text + "<hr/><p>…</p>" : text;
}

} // namespace

ZRTinyDict::ZRTinyDict(const String32& folder) : _dictionaries(openDictionariesIn(folder))
{
    ZRLog::writeInfo("%d dictionaries opened", int(_dictionaries.size()));
}

String8 ZRTinyDict::articlesOf(const String32& word)
{
    const String8 key = string32ToUtf8(word);
    std::string text;
    const TinyDictionary* latest = nullptr;
    const auto add = [&](TinyDictionary& dictionary, std::span<const TinyDictEntry> entries, size_t enoughBytes) {
        const std::string articles = ::articlesOf(dictionary, entries, enoughBytes);
        if (articles.empty())
            return;
        // A title is written when the dictionary differs from the one before, else a rule. If A
        // and B both have the word and A also has longer ones, the titles run A, B, A. With A
        // alone there is one title.
        if (std::exchange(latest, &dictionary) == &dictionary)
            text += "<hr/>";
        else
            text += fb2Title(translateToString8("From dictionary ") + string32ToUtf8(dictionary.name) + ":").view();
        text += articles;
    };

    for (TinyDictionary& dictionary : _dictionaries)
        add(dictionary, dictionary.index.find(key.view(), true), kEnoughOfTheWord);
    for (TinyDictionary& dictionary : _dictionaries) {
        const std::vector<TinyDictEntry> entries = dictionary.index.find(key.view(), false);
        const size_t ownCount = dictionary.index.find(key.view(), true).size(); // they stand first
        add(dictionary, std::span(entries).subspan(ownCount), kEnoughOfLongerWords);
    }
    return text.c_str();
}

String8 ZRTinyDict::translate(const String8& word)
{
    if (isEmpty())
        return fb2Title(translateUiText("No dictionaries found"));
    String32 lowerCase = utf8String8ToString32(word);
    lowerCase.toLowerCase();

    String8 text = articlesOf(lowerCase);
    if (text.isEmpty())
        text = articlesOf(withPlainApostrophes(lowerCase));
    if (!text.isEmpty())
        return text;
    String32 message = translateToString32("Article for word $1 not found");
    message.substituteParam(1, lowerCase);
    return fb2Title(string32ToUtf8(message));
}
